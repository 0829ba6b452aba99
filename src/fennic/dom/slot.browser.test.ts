/*
 * Runs slots, mounted widgets and the dynamic widgets against a real page and checks both what it
 * shows and when content is built and ended. The helper content writes each of these moments into
 * steps, together with the text that the parent holds right then. Most tests build into the parent
 * through runBuilder, which returns the result and a function that ends the scope. The parent and
 * steps are made afresh before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { onCleanup } from "../../core/environment.ts";
import { newRootEvent, subscribeEvent, subscribeEventUnscoped } from "../event.ts";
import { newRef, switchRef } from "../ref.ts";
import { dynText, el, runBuilder, text } from "./builder.ts";
import {
  dynWidgetFor,
  dynWidgetResult,
  dynWidgetSwitch,
  dynWidgetWith,
  gateEvent,
  refreshDynOn,
  renderUnlessDyn,
  unlessDyn,
  whenDyn,
  whenJustDyn,
} from "./dynWidget.ts";
import { mountInBody, runWidgetInSlot } from "./mount.ts";
import { onDomEvent } from "./props.ts";
import { newSlot } from "./slot.ts";

let parent: HTMLElement;
let steps: string[];
beforeEach(() => {
  parent = document.createElement("div");
  steps = [];
});
/** Content that notes what the page holds when it is built and when it ends. */
const content = (name: string) => (): string => {
  // The parent's text doesn't include the new content yet, because a slot builds into a fragment
  // and puts it in only at the end.
  steps.push(`${name} built beside "${parent.textContent}"`);
  el("p", [], () => text(name));
  onCleanup(() => steps.push(`${name} ended beside "${parent.textContent}"`));
  return name;
};

test("a replacement: old nodes out, new content built, old cleanup run, new content in", () => {
  const [slot, end] = runBuilder(parent, () => {
    // Made before the exclamation mark, so the slot's marks stand in front of it and whatever
    // fills the slot does too.
    const made = newSlot();
    text("!");
    return made;
  });
  expect(slot.replace(content("a"))).toBe("a");
  // The two empty texts are the slot's start and end marks around its content.
  expect([...parent.childNodes].map((node) => node.textContent)).toEqual(["", "a", "", "!"]);
  slot.replace(content("b"));
  expect(parent.textContent).toBe("b!");
  slot.destroy();
  // The slot has already ended its content, so this second ending adds no step.
  end();
  expect(parent.childNodes).toHaveLength(1);
  // The cleanup of a runs when its nodes are gone and b isn't in yet, so it sees only the
  // exclamation mark.
  expect(steps).toEqual(['a built beside "!"', 'b built beside "!"', 'a ended beside "!"', 'b ended beside "!"']);
});

test("appended slots stand in their order and go with the replacement around them, each once", () => {
  const [slot, end] = runBuilder(parent, newSlot);
  slot.replace(content("0"));
  const inner = ["1", "2", "3"].map((name) => {
    const made = slot.append();
    made.replace(content(name));
    return made;
  });
  expect(parent.textContent).toBe("0123");
  // Ends its content before steps is emptied below, which is why 2 doesn't occur in the expected
  // list.
  inner[1]!.destroy();
  expect(parent.textContent).toBe("013");
  steps = [];
  // The slot's own content ends first, then the appended slots in their order: 0, 1, 3.
  slot.replace(content("new"));
  inner[0]!.replace(content("late")); // built and released, as its place is gone
  end();
  expect(steps.map((step) => step.split(" beside")[0])).toEqual([
    "new built",
    "0 ended",
    "1 ended",
    "3 ended",
    "late built",
    "late ended",
    "new ended",
  ]);
  // Ending the scope runs the cleanups but leaves the nodes, so the text is still there.
  expect(parent.textContent).toBe("new");
});

test.for(["while it is built", "while the old content ends"])(
  "the newest content wins over one that replaces it %s",
  (when) => {
    const [slot, end] = runBuilder(parent, newSlot);
    let replaceAgain = (): void => {
      // Switches itself off before it replaces, so that it acts only once.
      replaceAgain = () => {};
      slot.replace(content("newest"));
    };
    slot.replace(() => onCleanup(() => when.includes("old") && replaceAgain()));
    slot.replace(() => {
      content("outer")();
      if (when.includes("built")) replaceAgain();
    });
    // In both cases the inner replacement takes a higher number while the outer one is still under
    // way. The outer content has been built by then, but it is released without entering the page.
    expect(parent.textContent).toBe("newest");
    expect(steps.filter((step) => step.includes("ended"))).toEqual([expect.stringContaining("outer")]);
    end();
    expect(steps.filter((step) => step.includes("newest ended"))).toHaveLength(1);
  },
);

test.for(["replaces", "destroys"])("a field that is left because its slot %s it can fill that slot", (how) => {
  // Only an element that is in the document can take the focus, and without focus there is no
  // blur.
  document.body.append(parent);
  const [slot, end] = runBuilder(parent, newSlot);
  slot.replace(() => {
    el("input", [onDomEvent("blur", () => slot.replace(content("newest")))]);
    text("old");
  });
  parent.querySelector("input")!.focus();
  if (how === "replaces") slot.replace(content("outer"));
  else slot.destroy();
  expect(parent.textContent).toBe(how === "replaces" ? "newest" : "");
  end();
  // On a replacement, outer is released because newest has overtaken it, and newest ends with the
  // scope: two. On a destruction, newest fills the slot during the removal and is taken out with
  // the rest: one.
  expect(steps.filter((step) => step.includes("ended"))).toHaveLength(how === "replaces" ? 2 : 1);
  // The body outlasts the test, and the setup only makes a new parent.
  parent.remove();
});

test("content that comes after the end of its slot, or ends it, is released at once", () => {
  const [slot, end] = runBuilder(parent, newSlot);
  slot.replace(() => {
    content("last")();
    // Ends the slot while its content is still being built, so that content is released as soon as
    // it is finished.
    end();
  });
  slot.append().replace(content("appended"));
  // The result comes back even though the content is released at once.
  expect(slot.replace(content("late"))).toBe("late");
  expect(parent.textContent).toBe("");
  expect(steps.map((step) => step.split(" beside")[0])).toEqual(
    ["last", "appended", "late"].flatMap((name) => [`${name} built`, `${name} ended`]),
  );
});

test("content that throws leaves nothing behind, and the slot can be filled again", () => {
  const [slot] = runBuilder(parent, newSlot);
  const fail = () => {
    content("broken")();
    throw new Error("no");
  };
  expect(() => slot.replace(fail)).toThrow("no");
  // One step for the building and one for the ending: cleanups registered before the throw run all
  // the same.
  expect(steps).toHaveLength(2);
  slot.replace(content("whole"));
  expect(parent.textContent).toBe("whole");
});

test("a widget mounted elsewhere goes with the scope that built it", () => {
  const before = document.body.childNodes.length;
  const [, end] = runBuilder(parent, () => mountInBody(content("dialog")));
  // The marks around the dialog are text nodes, so the last element is the dialog itself.
  expect(document.body.lastElementChild!.textContent).toBe("dialog");
  end();
  expect(document.body.childNodes).toHaveLength(before);
  expect(steps.at(-1)).toContain("dialog ended");
  const [, endWidget] = runWidgetInSlot(parent, content("x"));
  // The start mark, the paragraph and the end mark.
  expect(parent.childNodes).toHaveLength(3);
  endWidget();
  expect(parent.childNodes).toHaveLength(0);
});

test("widgets for a condition and for an optional value are built only when it comes or goes", () => {
  const value = newRef<string | undefined>(undefined);
  const isThere = value.dynamic.map((now) => now !== undefined);
  const [, end] = runBuilder(parent, () => {
    whenDyn(isThere, content("+"));
    unlessDyn(isThere, () => text("-"));
    renderUnlessDyn(value.dynamic, () => text("0"));
    whenJustDyn(value.dynamic, (now) => {
      steps.push("built");
      dynText(now);
    });
  });
  // The text is read straight after each write, so the widgets have to be up to date by the time
  // write returns.
  const shown = ["a", "b", undefined, "c"].map((now) => {
    value.write(now);
    return parent.textContent;
  });
  expect(shown).toEqual(["+a", "+b", "-0", "+c"]);
  // Once for a and once for c. Going from a to b only changes the text in place, as the value was
  // there before and after.
  expect(steps.filter((step) => step === "built")).toHaveLength(2);
  expect(steps.filter((step) => step.startsWith("+ built"))).toHaveLength(2);
  end();
  // No widget may still hold on to the source after the scope has ended.
  expect(value.dynamic.node.references).toBe(0);
});

test("widgets that are built anew at each change, and what they return", () => {
  const items = newRef<readonly string[]>(["a", "b"]);
  const maybe = newRef<string | undefined>("xyz");
  const clicks = [newRootEvent<string>(), newRootEvent<string>()];
  const shown = newRef(0);
  const heard: string[] = [];
  const [length] = runBuilder(parent, () => {
    dynWidgetFor(items.dynamic, (item) => text(`${item},`));
    dynWidgetFor(maybe.dynamic, (item) => text(item));
    subscribeEvent((x) => heard.push(x), dynWidgetSwitch(shown.dynamic.map((i) => () => clicks[i]!.event)));
    return dynWidgetResult(items.dynamic.map((now) => () => now.length));
  });
  expect([parent.textContent, length.read()]).toEqual(["a,b,xyz", 2]);
  items.write(["c"]);
  maybe.write(undefined);
  expect([parent.textContent, length.read()]).toEqual(["c,", 1]);
  shown.write(1);
  // Fired after the switch to the second event, so it must not be heard.
  clicks[0]!.fire("old");
  clicks[1]!.fire("new");
  expect(heard).toEqual(["new"]);
});

test("a gate, a refreshed value and a switched ref", () => {
  const isOpen = newRef(false);
  const tick = newRootEvent<void>();
  const refs = [newRef(1), newRef(2)];
  const which = newRef(0);
  let passed = 0;
  let looks = 0;
  // Belongs to no scope, so it has to be stopped by hand.
  const stop = subscribeEventUnscoped(() => passed++, gateEvent(isOpen.dynamic, tick.event));
  const [look] = runBuilder(parent, () => refreshDynOn(() => ++looks, tick.event));
  tick.fire();
  isOpen.write(true);
  tick.fire();
  stop();
  // The gate is closed at the first tick and open at the second, so one passes. The look is taken
  // once at the start and again at each of the two ticks, which makes three.
  expect([passed, look.read()]).toEqual([1, 3]);
  const switched = switchRef(which.dynamic.map((i) => refs[i]!));
  which.write(1);
  switched.write(9);
  // The write goes to the ref that is chosen at that moment, so the first one keeps its 1.
  expect(refs.map((ref) => ref.read())).toEqual([1, 9]);
});

test("a widget that writes its own source while it is built shows the newest value", () => {
  const count = newRef(0);
  runBuilder(parent, () =>
    dynWidgetWith(count.dynamic, (now) => {
      text(String(now));
      // Each write starts another build inside the current one, from 0 up to 3, where it stops.
      // The outer builds finish later but must not put their older numbers back.
      if (now < 3) count.write(now + 1);
    }),
  );
  expect(parent.textContent).toBe("3");
});
