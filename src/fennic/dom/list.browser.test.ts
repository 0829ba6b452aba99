/*
 * Tests the positional and the keyed lists in a real browser: what they show, which elements they
 * keep, and when the scopes of their items end. Most tests build into a fresh detached parent and
 * write new arrays to a ref. The items note their building, index changes and end in the shared
 * `steps`, which is emptied before a change so that just its effects are compared. The last test
 * checks thousands of random changes against a simple model of the same rules.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { onCleanup } from "../../core/environment.ts";
import { replaceReport } from "../../core/uncaught.ts";
import { forEachDyn } from "../dynamic.ts";
import { newRef } from "../ref.ts";
import { dynText, runBuilder, text } from "./builder.ts";
import { dynList, dynListWithIndexResults } from "./dynList.ts";
import { keyedList } from "./keyedList.ts";

let parent: HTMLElement;
let steps: string[];
beforeEach(() => {
  parent = document.createElement("div");
  steps = [];
});
beforeAll(() => void vi.spyOn(console, "log").mockImplementation(() => {})); // the line of each refresh
afterAll(() => void vi.restoreAllMocks());

test("a list gives each position its item and changes its length at the end", () => {
  const items = newRef<readonly string[]>(["a", "b", "c"]);
  const [results, end] = runBuilder(parent, () =>
    dynListWithIndexResults(items.dynamic, (index, item) => {
      forEachDyn((now) => steps.push(`${index}: ${now}`), item);
      onCleanup(() => steps.push(`${index} ended`));
      dynText(item);
      return index * 10;
    }),
  );
  const shown = [["a", "x"], [], ["d", "e", "f"]].map((now) => {
    items.write(now);
    return `${parent.textContent} ${results.read().join(" ")}`;
  });
  expect(shown).toEqual(["ax 0 10", " ", "def 0 10 20"]);
  // The first three steps are the values at building. Then position 0 keeps "a" and notes nothing,
  // position 1 gets "x" and position 2 ends; the empty list ends the other two.
  expect(steps.slice(3, 7)).toEqual(["1: x", "2 ended", "0 ended", "1 ended"]);
  end();
  expect(items.dynamic.node.references).toBe(0);
});

test.for(["dynList", "keyedList"])(
  "a change from within an update of %s waits for its end, and the newest counts",
  (kind) => {
    const items = newRef<readonly number[]>([]);
    const show = (item: number): void => {
      text(`${item} `);
      // Item 2 writes while the update to [1, 2, 3] is still under way and 3 isn't built yet. That
      // update must finish before the list turns to the last array written, so neither 7 nor 8 may
      // be left in the text.
      if (item === 2) for (const last of [7, 8, 9]) items.write([1, 2, 3, last]);
    };
    runBuilder(parent, () => {
      if (kind === "dynList") dynList(items.dynamic, (item) => show(item.read()));
      else {
        const render = (_: unknown, item: number) => ({ tag: "i", props: [], body: () => show(item) });
        keyedList({ tag: "p", props: [], items: items.dynamic, keyOf: (item) => item, render });
      }
    });
    items.write([1, 2, 3]);
    expect(parent.textContent).toBe("1 2 3 9 ");
  },
);

/** A keyed list of texts that notes what it does; a text's first character is its key. */
function notingList(initial: readonly string[]) {
  const items = newRef(initial);
  const [, end] = runBuilder(parent, () =>
    keyedList({
      tag: "ul",
      props: [],
      items: items.dynamic,
      // An item can thus change its text and keep its key: "a!" still belongs to the element built
      // for "a".
      keyOf: (item) => item[0]!,
      render: (index, item) => ({
        tag: "li",
        props: [],
        body() {
          steps.push(`${item} built`);
          // Runs at once with the present index and again at each later one, so a new item notes
          // "built" and then "at".
          forEachDyn((now) => steps.push(`${item} at ${now}`), index);
          onCleanup(() => steps.push(`${item} ended`));
          text(item);
        },
      }),
    }),
  );
  return { items, end, container: parent.firstElementChild! };
}

test("a keyed element is built once, moves with its key and ends with it", () => {
  const { items, end, container } = notingList(["a", "b", "c"]);
  const [a, b, c] = container.children;
  steps = [];
  // Here "a!" finds the element of "a", which isn't built again: it keeps its old text and notes
  // just its new index.
  items.write(["c", "a!", "b"]);
  expect([...container.children]).toEqual([c, a, b]);
  expect(steps).toEqual(["c at 0", "a at 1", "b at 2"]);
  steps = [];
  // Both c and b keep their index and note nothing. The new element is built before the old one
  // ends.
  items.write(["c", "d", "b"]);
  expect(container.textContent).toBe("cdb");
  expect(steps).toEqual(["d built", "d at 1", "a ended"]);
  steps = [];
  end();
  expect(steps).toEqual(["c ended", "d ended", "b ended"]);
  items.write(["late"]);
  expect(steps).toHaveLength(3);
});

test("an element that moves while a key is pressed on it gets the press, and keeps the focus", async () => {
  // An element can take the focus only while it is in the document.
  document.body.append(parent);
  onTestFinished(() => parent.remove());
  const items = newRef<readonly string[]>(["a", "b", "c"]);
  const render = (_: unknown, item: string) => ({
    tag: "button",
    props: [(button: HTMLElement) => button.addEventListener("click", () => steps.push(item))],
  });
  runBuilder(parent, () => keyedList({ tag: "div", props: [], items: items.dynamic, keyOf: (item) => item, render }));
  const last = parent.querySelector<HTMLElement>("button:last-child")!;
  last.focus();
  await userEvent.keyboard("{ >}");
  // The space bar is still down here, and a button clicks when it is released. Matching from both
  // ends keeps a and b in place and moves c, so it is the focused, pressed button itself that
  // changes its place.
  items.write(["c", "a", "b"]);
  await userEvent.keyboard("{/ }");
  expect([steps, document.activeElement]).toEqual([["c"], last]);
});

test("foreign children go at the next change; an element that its own cleanup takes out is reported", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const items = newRef<readonly string[]>(["a", "b"]);
  const render = (_: unknown, item: string) => ({
    tag: "li",
    props: [(element: HTMLElement) => onCleanup(() => item === "b" && element.remove())],
    body: () => text(item),
  });
  runBuilder(parent, () => keyedList({ tag: "ul", props: [], items: items.dynamic, keyOf: (item) => item, render }));
  const container = parent.firstElementChild!;
  container.prepend("foreign", document.createElement("hr"));
  // The page now holds a text, a rule, a and b. The two foreign nodes have no key, so no item can
  // claim them, and they are removed together with a.
  items.write(["b", "c"]);
  expect(container.innerHTML).toBe("<li>b</li><li>c</li>");
  expect(warn).not.toHaveBeenCalled();
  // The cleanup of b takes its element out, which leaves one child where the list expects two. So
  // the children are removed one by one, and b gives the one warning.
  items.write([]);
  expect([container.childNodes.length, warn.mock.calls.length]).toEqual([0, 1]);
  warn.mockRestore();
});

test("an item that can't be built leaves a list that the next change puts right", () => {
  const items = newRef<readonly number[]>([1, 2, 3]);
  let isBroken = false;
  const render = (_: unknown, item: number) => ({
    tag: "li",
    props: [],
    body() {
      steps.push(`${item} built`);
      // Registered before the error is thrown, so an item that fails halfway has a cleanup to run
      // as well.
      onCleanup(() => steps.push(`${item} ended`));
      if (isBroken && item === 5) throw new Error("no");
      text(`${item}`);
    },
  });
  const [, end] = runBuilder(parent, () =>
    keyedList({ tag: "ul", props: [], items: items.dynamic, keyOf: (item) => item, render }),
  );
  const reported: unknown[] = [];
  onTestFinished(replaceReport((error) => reported.push(error)));
  isBroken = true;
  // The update stops at 5: by then 3 has been moved and 4 built, 6 isn't reached, and 1 and 2 are
  // still there.
  items.write([3, 4, 5, 6]);
  expect(reported).toHaveLength(1);
  isBroken = false;
  // The same keys in a new array: 3 and 4 are found again, 5 and 6 are built, and 1 and 2 go.
  items.write([3, 4, 5, 6]);
  expect(parent.textContent).toBe("3456");
  end();
  const count = (what: string) => steps.filter((step) => step.endsWith(what)).length;
  // Each start needs its end, also that of the failed 5, which is built twice.
  expect(count("ended")).toBe(count("built"));
});

/**
 * An element in the model: the item that it was built from, and the index that it was last told.
 */
interface Child {
  readonly item: string;
  index: number;
}
/** The rule that the list's quicker way must agree with: sets aside what isn't wanted yet, and takes it up when it is. */
function reconcile(children: readonly Child[], items: readonly string[], log: string[]): readonly Child[] {
  const aside = new Map<string, Child[]>();
  const takeAside = (key: string): Child | undefined => aside.get(key)?.shift();
  const result: Child[] = [];
  const place = (child: Child): void => {
    // A new child comes with index -1, so it notes its first place too.
    if (child.index !== result.length) log.push(`${child.item} at ${result.length}`);
    child.index = result.push(child) - 1;
  };
  let cursor = 0;
  while (cursor < children.length && result.length < items.length) {
    const key = items[result.length]![0]!;
    const child = children[cursor]!;
    // Those set aside stood further ahead than the one at the cursor, so of equal keys the earlier
    // is used first.
    const known = takeAside(key);
    if (known) place(known);
    else {
      cursor++;
      if (child.item[0] === key) place(child);
      else aside.set(child.item[0]!, [...(aside.get(child.item[0]!) ?? []), child]);
    }
  }
  // Children that the cursor never reached end before those set aside. From a, b, c to just b, a
  // is set aside and c isn't reached, so c ends first and then a.
  const removed = children.slice(cursor);
  while (result.length < items.length) {
    const item = items[result.length]!;
    const known = takeAside(item[0]!);
    if (!known) log.push(`${item} built`);
    place(known ?? { item, index: -1 });
  }
  for (const { item } of [...removed, ...[...aside.values()].flat()]) log.push(`${item} ended`);
  return result;
}

test.for([false, true])("random changes follow the simple rule, with repeated keys: %s", (repeats) => {
  let seed = 1;
  const random = (below: number): number => {
    // A fixed start gives the same changes in each run, so a failure can be repeated. The product
    // stays far below 2^53 and is therefore exact.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  const { items, container } = notingList([]);
  let children: readonly Child[] = [];
  for (let turn = 0; turn < 3000; turn++) {
    const pool = "abcdefgh".split("").flatMap((key) => (repeats && random(2) ? [key, key] : [key]));
    const length = random(pool.length + 1);
    const next = random(3) ? children.map(({ item }) => item[0]!) : [];
    // A few small changes of the present list, or a new one.
    for (let i = random(3); i > 0 && next.length > 0; i--) {
      const [moved] = next.splice(random(next.length), 1);
      if (random(2)) next.splice(random(next.length + 1), 0, moved!);
    }
    // Without repeats the pool has eight different keys and the length is at most eight, so an
    // unused key can be found until the list is long enough.
    while (next.length < length) {
      const key = pool[random(pool.length)]!;
      if (repeats || !next.includes(key)) next.splice(random(next.length + 1), 0, key);
    }
    if (random(5) === 0 && container.firstChild) {
      // The user has dragged the first element to the end.
      container.append(container.firstChild);
      // The model follows the new order but keeps the old indexes, as the list hasn't told the
      // elements anything yet.
      children = [...children.slice(1), children[0]!];
    }
    // The turn in the text shows when an element was built: one kept since turn 3 still reads "a3"
    // when the item is "a5".
    const now = next.map((key) => `${key}${turn}`);
    const expected: string[] = [];
    children = reconcile(children, now, expected);
    steps = [];
    items.write(now);
    expect(container.textContent).toBe(children.map(({ item }) => item).join(""));
    // With repeated keys the order in which equal ones end is free.
    for (const log of repeats ? [steps, expected] : []) log.sort();
    expect(steps).toEqual(expected);
  }
});
