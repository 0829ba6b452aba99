/*
 * Drives form controls the way a user would and checks both directions: what a ref or dynamic
 * makes the element show, and what the element's events write back. The control tests build into a
 * detached div, set a property and dispatch the matching event by hand, since a property set from
 * script fires none. The sorting test needs no elements, and the focus test works in the page
 * itself, because an element outside the document can't take the focus.
 */
import { expect, onTestFinished, test } from "vitest";
import { replaceReport } from "../../core/uncaught.ts";
import { integerId } from "../../core/schema.ts";
import { constDyn } from "../dynamic.ts";
import { newRootEvent, subscribeEventUnscoped } from "../event.ts";
import { newRef } from "../ref.ts";
import { el, runBuilder } from "./builder.ts";
import {
  bindCheckedRef,
  bindValueOnChange,
  bindValueOnInput,
  checkableInput,
  inputCheckbox,
  inputText,
  inputTextOnChange,
} from "./inputs.ts";
import { focusElementLater } from "./later.ts";
import { mountInBody } from "./mount.ts";
import { attr } from "./props.ts";
import { selectElement, selectEntryOptions, sortSelectEntries } from "./select.ts";
import type { SelectEntry, SelectedKey } from "./select.ts";

/**
 * The function that ends the scope is dropped, so the bindings stay active after the build. The
 * cast only satisfies the type checker: a textarea or select comes back under the same type.
 */
const build = <T>(content: () => T): { readonly element: HTMLInputElement; readonly result: T } => {
  const parent = document.createElement("div");
  const [result] = runBuilder(parent, content);
  return { element: parent.firstElementChild as HTMLInputElement, result };
};
/**
 * The value is set before the dispatch because listeners read it from the element. Dispatching is
 * synchronous, so callers can check the outcome at once.
 */
function enter(element: HTMLInputElement, value: string, type: "input" | "change"): void {
  element.value = value;
  element.dispatchEvent(new Event(type));
}

function tick(element: HTMLInputElement, checked: boolean): void {
  element.checked = checked;
  element.dispatchEvent(new Event("change"));
}

test("controls bound to a ref show it and write it on their event", () => {
  const name = newRef("a");
  const isOn = newRef(true);
  const onInput = build(() => el("input", [bindValueOnInput(name)])).element;
  const onChange = build(() => el("textarea", [bindValueOnChange(name)])).element;
  const box = build(() => el("input", [attr("type", "checkbox"), bindCheckedRef(isOn)])).element;
  enter(onInput, "b", "input");
  // This control writes on "change" only, so the ref stays at "b" while the textarea keeps its own
  // "c".
  enter(onChange, "c", "input");
  expect([name.read(), onChange.value]).toEqual(["b", "c"]);
  enter(onChange, "d", "change");
  expect([name.read(), onInput.value]).toEqual(["d", "d"]);
  expect(box.checked).toBe(true);
  tick(box, false);
  expect(isOn.read()).toBe(false);
});

test("inputs that give their value", () => {
  const setValue = newRootEvent<string>();
  const every = build(() =>
    inputText({ initialValue: "a", attributes: constDyn({ id: "x" }), setValue: setValue.event }),
  );
  const last = build(() => inputTextOnChange("a", {}));
  const box = build(() => inputCheckbox(true, { name: "n" }));
  expect([every.element.value, every.element.id, every.result.value.read()]).toEqual(["a", "x", "a"]);
  setValue.fire("b");
  expect([every.element.value, every.result.value.read()]).toEqual(["b", "b"]);
  enter(every.element, "c", "input");
  enter(last.element, "c", "input");
  // Both inputs were given "c" with an "input" event; the second takes its text at "change", so
  // its dynamic still has "a".
  expect([every.result.value.read(), last.result.read()]).toEqual(["c", "a"]);
  enter(last.element, "d", "change");
  expect(last.result.read()).toBe("d");
  expect([box.element.checked, box.element.name]).toEqual([true, "n"]);
  tick(box.element, false);
  expect(box.result.read()).toBe(false);
});

test("a radio keeps its state until there is one to show, and tells only what the user does", () => {
  const checked = newRef<boolean | undefined>(undefined);
  const { element, result } = build(() => checkableInput("radio", checked.dynamic, constDyn({ name: "group" })));
  const heard: boolean[] = [];
  onTestFinished(subscribeEventUnscoped((now) => heard.push(now), result));
  element.checked = true;
  // An undefined state must not touch the element, so the check mark set by hand stays.
  checked.write(undefined);
  expect([element.type, element.checked]).toEqual(["radio", true]);
  checked.write(false);
  expect(element.checked).toBe(false);
  // Writing false above changed the element without an event, so this is the one occurrence heard.
  tick(element, true);
  expect(heard).toEqual([true]);
});

const option = <K>(key: K, label: string, disabled = false) => ({ key, label, disabled });

test("a select shows the choice with the selected key, also after its entries have changed", () => {
  const ZoneId = integerId("ZoneId");
  type Entries = readonly SelectEntry<SelectedKey<ReturnType<typeof ZoneId>>>[];
  const [a, b, c] = [1, 2, 3].map((id) => ({ key: ZoneId(id) }));
  const entries = newRef<Entries>([
    { tag: "Option", ...option(a, "A") },
    { tag: "OptionGroup", label: "More", disabled: true, options: [option(b, "B"), option(c, "C", true)] },
  ]);
  const selection = newRef<SelectedKey<ReturnType<typeof ZoneId>>>(b);
  const props = [attr("id", "zone")];
  const { element } = build(() => selectElement({ keys: ZoneId, props, entries: entries.dynamic, selection }));
  // An option's value is its place, not its key: "1/0" is the first choice in the group at index
  // 1. The key's id goes into the data attribute.
  expect(element.innerHTML).toBe(
    '<option value="0" data-option-id="1">A</option><optgroup label="More" disabled="disabled">' +
      '<option value="1/0" data-option-id="2">B</option>' +
      '<option disabled="disabled" value="1/1" data-option-id="3">C</option></optgroup>',
  );
  expect(element.value).toBe("1/0");
  enter(element, "1/1", "change");
  expect(selection.read()).toEqual(c);
  // The selected key moves from "1/1" to "1", and the control must follow it there. A choice with
  // an undefined key gets an empty id.
  entries.write([
    { tag: "Option", ...option(undefined, "") },
    { tag: "Option", ...option(c, "C") },
  ]);
  expect([element.value, element.querySelector("option")!.dataset["optionId"]]).toEqual(["1", ""]);
  selection.write(undefined);
  expect(element.value).toBe("0");
  // No entry has this key any more, so the control shows no choice, yet the selection keeps the
  // key.
  selection.write(b);
  expect([element.value, selection.read()]).toEqual(["", b]);
});

test("select entries in the natural order of their labels; a disabled group disables its choices", () => {
  const entries: readonly SelectEntry<string>[] = [
    { tag: "OptionGroup", label: "Table 10", disabled: true, options: [option("y", "Seat 12"), option("z", "Seat 3")] },
    { tag: "Option", ...option("x", "Table 9") },
  ];
  // Plain string order would put "Table 10" before "Table 9" and "Seat 12" before "Seat 3". The
  // result is flat, so the group's disabled state has to pass to its choices.
  expect(selectEntryOptions(sortSelectEntries(entries))).toEqual([
    option("x", "Table 9"),
    option("z", "Seat 3", true),
    option("y", "Seat 12", true),
  ]);
});

test("an element gets the focus after it has entered the page", async () => {
  const reported: unknown[] = [];
  onTestFinished(replaceReport((error) => reported.push(error)));
  const [, end] = runBuilder(document.createElement("div"), () => {
    // Both requests come before the input exists, so the lookup must wait until the build is over.
    focusElementLater("#wanted");
    focusElementLater("#missing");
    mountInBody(() => el("input", [attr("id", "wanted")]));
  });
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(document.activeElement?.id).toBe("wanted");
  // Joining the whole array into one string also proves that exactly one error was reported.
  expect(String(reported)).toBe("Error: Can't set focus on element with selector '#missing', element not found");
  end();
});
