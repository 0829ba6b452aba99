/*
 * Times a table made with the keyed list against the same table written by hand with
 * createElement, and fails when the ratio of the two exceeds a limit. Both tables offer operations
 * that the step factories pair up into equivalent work, and the ratio is taken over such a pair.
 * The first group has the tables in the page and forces layout after each change, the second
 * leaves them detached, and the third compares a small change in our table with filling all of it.
 * The row arrays are shared by all groups and must not be changed.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { ratio } from "../../../scripts/ratio.ts";
import { newRef } from "../ref.ts";
import { el, runBuilder, text } from "./builder.ts";
import { keyedList } from "./keyedList.ts";
import { attr, dynClassWhen, onDomClickRun, withClass } from "./props.ts";
import { newSlot } from "./slot.ts";

interface Row {
  readonly id: number;
  readonly label: string;
}
/**
 * Ids go on counting across calls: the first set has 1 to 1000, the second 1001 to 2000. The two
 * share no key, so going from one to the other can't keep a row.
 */
let lastId = 0;
const newRows = (count: number): readonly Row[] =>
  Array.from({ length: count }, () => ({ id: ++lastId, label: `Pizza number ${lastId}` }));
const [first, second] = [newRows(1000), newRows(1000)];
const both = [...first, ...second];
const swapped = [...first];
// Only the order differs: the row objects are the same ones, so their keys match those of the
// first set.
[swapped[1], swapped[998]] = [swapped[998]!, swapped[1]!];
const withoutOne = first.filter((_, i) => i !== 500);
const nothing = (): void => {};

/** What a row holds. */
function cells({ id, label }: Row): void {
  // These cells and those of plainCells must stay alike in elements, classes, texts and listeners,
  // or the ratio compares different work.
  el("td", [withClass("cell narrow")], () => text(String(id)));
  el("td", [withClass("cell")], () => el("a", [onDomClickRun(nothing)], () => text(label)));
  el("td", [withClass("cell narrow")], () =>
    el("a", [onDomClickRun(nothing)], () => el("span", [withClass("icon"), attr("aria-hidden", "true")])),
  );
  el("td", [withClass("cell wide")]);
}
function ourTable() {
  const rows = newRef<readonly Row[]>([]);
  // Ids start at 1, so 0 selects no row.
  const selected = newRef(0);
  const element = document.createElement("table");
  // Each row derives its own condition from the one selected id, so a selection reaches the rows
  // without a new item array.
  const isSelected = (id: number) => selected.dynamic.map((now) => now === id);
  const render = (_: unknown, row: Row) => ({
    tag: "tr",
    props: [dynClassWhen(isSelected(row.id), "selected")],
    body: () => cells(row),
  });
  runBuilder(element, () =>
    keyedList({ tag: "tbody", props: [], items: rows.dynamic, keyOf: (row) => row.id, render }),
  );
  return { element, show: (now: readonly Row[]) => rows.write(now), select: (id: number) => selected.write(id) };
}

/** The same elements and listeners, written by hand. */
function plainCells({ id, label }: Row): readonly HTMLElement[] {
  const element = (tag: string, className: string, ...children: (Node | string)[]): HTMLElement => {
    const made = document.createElement(tag);
    if (className) made.className = className;
    for (const child of children) {
      made.appendChild(typeof child === "string" ? document.createTextNode(child) : child);
    }
    return made;
  };
  const icon = element("span", "icon");
  icon.setAttribute("aria-hidden", "true");
  const open = element("a", "", label);
  open.addEventListener("click", () => nothing());
  const remove = element("a", "", icon);
  remove.addEventListener("click", () => nothing());
  return [
    element("td", "cell narrow", String(id)),
    element("td", "cell", open),
    element("td", "cell narrow", remove),
    element("td", "cell wide"),
  ];
}
function plainRow(row: Row): HTMLElement {
  const element = document.createElement("tr");
  for (const cell of plainCells(row)) element.appendChild(cell);
  return element;
}
function plainTable() {
  const element = document.createElement("table");
  const body = element.appendChild(document.createElement("tbody"));
  const append = (rows: readonly Row[]): void => rows.forEach((row) => body.appendChild(plainRow(row)));
  const clear = (): void => void (body.textContent = "");
  const swap = (): void => {
    const [upper, lower] = [body.children[1]!, body.children[998]!];
    // Taken before anything moves. After the first insertion the node behind the lower row would
    // be the upper row itself, which would then stay at index 2 instead of going to 998. Done
    // twice, the swap restores the order.
    const below = lower.nextSibling;
    body.insertBefore(lower, upper);
    body.insertBefore(upper, below);
  };
  return { element, body, append, clear, swap };
}

beforeAll(() => void vi.spyOn(console, "log").mockImplementation(nothing)); // each change of a keyed list writes a line
afterAll(() => void vi.restoreAllMocks());

/** Steps that end where they began, with our table and with the plain one. `done` follows each change. */
type Steps = (
  our: ReturnType<typeof ourTable>,
  plain: ReturnType<typeof plainTable>,
  done: () => unknown,
) => [ours: () => void, yardstick: () => void];

/**
 * Both sides start and end empty, so a run can be repeated without any preparation.
 */
const creating: Steps = (our, plain, done) => [
  () => {
    our.show(first);
    done();
    our.show([]);
    done();
  },
  () => {
    plain.append(first);
    done();
    plain.clear();
    done();
  },
];
const replacing: Steps = (our, plain, done) => {
  let [shown, other] = [first, second];
  return [
    () => {
      // Showing the same rows again would leave the list nothing to replace, so the two sets take
      // turns. The plain side makes new elements in any case and can use one set throughout.
      [shown, other] = [other, shown];
      our.show(shown);
      done();
    },
    () => {
      plain.clear();
      plain.append(first);
      done();
    },
  ];
};
const appending: Steps = (our, plain, done) => {
  our.show(first);
  plain.append(first);
  return [
    () => {
      our.show(both);
      done();
      our.show(first);
      done();
    },
    () => {
      plain.append(second);
      done();
      for (let i = 0; i < second.length; i++) plain.body.lastChild!.remove();
      done();
    },
  ];
};
/**
 * Our table is not filled here: its first call builds all rows in swapped order. The untimed run
 * before the measurement takes in that cost, so later calls only move rows.
 */
const swapping: Steps = (our, plain, done) => {
  let isSwapped = false;
  plain.append(first);
  return [
    () => {
      isSwapped = !isSwapped;
      our.show(isSwapped ? swapped : first);
      done();
    },
    () => {
      plain.swap();
      done();
    },
  ];
};
const removing: Steps = (our, plain, done) => {
  our.show(first);
  plain.append(first);
  return [
    () => {
      our.show(withoutOne);
      done();
      our.show(first);
      done();
    },
    () => {
      plain.body.children[500]!.remove();
      done();
      // After the removal, index 500 holds the row that was at 501, so inserting before it puts
      // the new row back in its old place.
      plain.body.insertBefore(plainRow(first[500]!), plain.body.children[500]!);
      done();
    },
  ];
};

describe("1,000 rows as a multiple of createElement code, layout included", () => {
  test.for([
    ["creating and clearing", creating],
    ["replacing", replacing],
    ["appending 1,000 and removing them", appending],
    ["swapping two", swapping],
    ["removing one and putting it back", removing],
  ] as const)("%s", { timeout: 60_000 }, ([, steps], context) => {
    const [our, plain] = [ourTable(), plainTable()];
    document.body.append(our.element, plain.element);
    // Reading the box makes the browser finish the pending layout at once, so its cost falls
    // within the step that caused it.
    const [ours, yardstick] = steps(our, plain, () => document.body.getBoundingClientRect());
    for (const run of [ours, yardstick]) run(); // the first layout would count as one of few calls
    const figure = ratio(context, ours, yardstick);
    // The tables leave before the check, so that even a failed one doesn't leave 1,000 rows in the
    // next test's layout.
    document.body.replaceChildren();
    expect(figure).toBeLessThan(1.3);
  });
});

describe("1,000 rows as a multiple of createElement code, script alone", () => {
  test.for([
    ["creating and clearing", creating],
    ["replacing", replacing],
    ["appending 1,000 and removing them", appending],
  ] as const)("%s", { timeout: 60_000 }, ([, steps], context) => {
    const [ours, yardstick] = steps(ourTable(), plainTable(), nothing);
    // The limit is wider than with layout, which adds a like amount to both sides and so hides
    // part of the difference: script times of 2 and 1 give a ratio of 2, but with 4 of layout on
    // each side it is 6 to 5, or 1.2.
    expect(ratio(context, ours, yardstick)).toBeLessThan(2);
  });

  test("filling a slot", (context) => {
    const [place, plainPlace] = [document.createElement("tr"), document.createElement("tr")];
    // The slot is made once, directly in the row element; each run then replaces its content, as
    // replaceChildren does on the plain side.
    const [slot] = runBuilder(place, newSlot);
    const ours = () => slot.replace(() => cells(first[0]!));
    const yardstick = () => plainPlace.replaceChildren(...plainCells(first[0]!));
    expect(ratio(context, ours, yardstick)).toBeLessThan(2);
  });
});

describe("one of 1,000 rows as a part of creating them", () => {
  // Each turn must differ from the one before, or there would be nothing to do. Turns count from
  // 1: the first selects the row at index 1, turn 1000 wraps round to index 0, and odd turns swap
  // or remove while even ones restore.
  test.for([
    ["selecting", (table, turn) => table.select(first[turn % 1000]!.id)],
    ["swapping", (table, turn) => table.show(turn % 2 ? swapped : first)],
    ["removing or putting back", (table, turn) => table.show(turn % 2 ? withoutOne : first)],
  ] as const satisfies readonly [string, (table: ReturnType<typeof ourTable>, turn: number) => void][])(
    "%s",
    ([, change], context) => {
      const [changed, created] = [ourTable(), ourTable()];
      // Filled beforehand, so that the first turn is a small change and not a full build.
      changed.show(first);
      let turn = 0;
      const create = (): void => {
        // Without clearing first, the rows would keep their keys and showing them again would
        // create nothing.
        created.show([]);
        created.show(first);
      };
      // If creating the rows took 10 ms, one change would have to stay under 0.5 ms.
      expect(ratio(context, () => change(changed, ++turn), create)).toBeLessThan(1 / 20);
    },
  );
});
