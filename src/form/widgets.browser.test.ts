import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { Day } from "../core/day.ts";
import { Money, moneyFromHundredths } from "../core/money.ts";
import { enumeration, string } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { text as showText } from "../fennic/dom/builder.ts";
import { runWidgetInSlot } from "../fennic/dom/mount.ts";
import { newRef, Ref } from "../fennic/ref.ts";
import { nonEmptyTextConverter } from "./converters.ts";
import { fieldValue, formField, touchField } from "./field.ts";
import type { FieldOptions, FormField } from "./field.ts";
import {
  checkboxInput,
  multiSelectChoiceRef,
  refLike,
  selectChoices,
  selectInput,
  selectLike,
  selectOption,
  textInput,
  fieldWithId,
  liveInput,
} from "./fieldOperations.ts";
import { makeForm, merge, queryValidated } from "./form.ts";
import { formElement, hiddenSubmitButton, onSubmitPrevent } from "./formLayout.ts";
import { addListItem, deleteListItem, listForm } from "./listForm.ts";
import { createNewListItemProps, listFormSection } from "./listWidgets.ts";
import { mdcCheckbox, mdcCheckboxListDialog, mdcSwitchField } from "./mdcCheckbox.ts";
import { mdcRadioGroupField, mdcRadioList } from "./mdcRadio.ts";
import { mdcDateSelect, mdcSelectField } from "./mdcSelect.ts";
import { mdcChipTabs, mdcChoiceChips, mdcTabBarField } from "./mdcTabs.ts";
import { mdcTextArea, mdcTextField } from "./mdcTextField.ts";
import { newTextEntry } from "./textEntry.ts";
import { validateEmail } from "./validations.ts";
import { validDyn } from "./value.ts";
import { variantForm, variantFormWidget } from "./variantForm.ts";
import { variantTagMarker } from "./widgets.ts";

const Zone = enumeration(["Garden", "Bar", "Roof"]);
type Zone = TypeOf<typeof Zone>;
const option = (zone: Zone) => selectOption(zone.toLowerCase(), zone);
const zones = validDyn([option("Garden"), option("Bar")]);

const find = <E extends HTMLElement = HTMLInputElement>(selector: string): E => document.querySelector<E>(selector)!;
const texts = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const show = (widget: () => void): (() => void) => runWidgetInSlot(document.body, widget)[1];
const zoneField = (options: FieldOptions<Zone> = {}): FormField<Zone> =>
  makeForm(["Table", "zone"], formField<Zone>(), { options: zones, ...options });
const value = <T>(field: FormField<T>) => {
  const state = queryValidated(field).read();
  return state.ok ? state.value : undefined;
};

test("a text field complains after it was left, and takes the text when the user has finished", async () => {
  const name = makeForm(["name"], formField<string>(), {});
  const end = show(() => mdcTextField({ field: textInput(name), label: "Name" }));
  const isInvalid = () => find(".mdc-text-field").classList.contains("mdc-text-field--invalid");
  expect([isInvalid(), texts(".mdc-text-field-helper-text")]).toEqual([false, []]);
  find("input").focus();
  await userEvent.tab();
  expect([isInvalid(), texts(".mdc-text-field-helper-text")]).toEqual([true, ["Required"]]);
  expect(find("input").ariaDescription).toBe("Required");
  find("input").focus();
  await userEvent.keyboard("Ada");
  expect(value(name)).toBeUndefined();
  await userEvent.tab();
  expect([isInvalid(), value(name), find(".mdc-text-field").dataset["fieldId"]]).toEqual([false, "Ada", "name"]);
  end();
});

test("a field can go under another id, and its program can write it", () => {
  const note = newRef("");
  const end = show(() => mdcTextArea({ field: fieldWithId("Order.note", textInput(note)), label: "Note" }));
  note.write("no onions");
  expect([find("textarea").value, find("label").dataset["fieldId"]]).toEqual(["no onions", "Order.note"]);
  expect(find(".mdc-floating-label").className).toContain("float-above");
  end();
});

test("a select offers a blank while there is no value, and a value that isn't among its options", async () => {
  const zone = zoneField();
  const end = show(() => mdcSelectField({ field: selectLike(zone, Zone), label: "Zone" }));
  expect(texts("option")).toEqual(["", "garden", "bar"]);
  await userEvent.selectOptions(find("select"), "bar");
  expect([value(zone), texts("option"), find<HTMLSelectElement>("select").selectedIndex]).toEqual([
    "Bar",
    ["garden", "bar"],
    1,
  ]);
  merge("Roof", zone);
  expect([texts("option"), find<HTMLSelectElement>("select").selectedIndex]).toEqual([["Roof", "garden", "bar"], 0]);
  end();
});

test("messages wait for the end of a press, except on a select, whose open list keeps that to itself", async () => {
  const zone = zoneField();
  const end = show(() => mdcSelectField({ field: selectLike(zone, Zone), label: "Zone" }));
  const messages = () => texts(".mdc-select-helper-text");
  const press = (target: EventTarget) => target.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  press(document.body);
  touchField(zone);
  expect(messages()).toEqual([]);
  document.body.dispatchEvent(new MouseEvent("mouseup", { bubbles: true }));
  await expect.poll(messages).toEqual(["Required"]);
  press(find("select"));
  merge("Bar", zone);
  expect(messages()).toEqual([]);
  end();
});

test.for([
  [string, "Main hall", "Main hall"],
  [Money, moneyFromHundredths(250), "2.50"],
] as const)("what isn't among a select's options shows as it is written", ([keys, chosen, label]) => {
  const field = selectChoices(newRef<unknown>(chosen), keys as Schema<unknown>, constDyn([]));
  expect(selectInput(field).displayedOptions.read()).toMatchObject([{ label }]);
});

test("the Enter key submits a form with what was just typed", async () => {
  const name = newRef("");
  const sent: string[] = [];
  const end = show(() =>
    formElement([onSubmitPrevent(() => sent.push(name.read()))], () => {
      mdcTextField({ field: textInput(name), label: "Name" });
      mdcTextField({ field: textInput(newRef("")), label: "Note" });
      hiddenSubmitButton();
    }),
  );
  find("input").focus();
  await userEvent.keyboard("Ada{Enter}");
  expect(sent).toEqual(["Ada"]);
  end();
});

test("a typed date counts once it is complete, one from the calendar at once", async () => {
  const first = "2024-03-05" as Day;
  const day = newRef(first);
  const taken: Day[] = [];
  const counted = new Ref(day.dynamic, (f) => day.write(taken[taken.push(f(day.read())) - 1]!));
  const end = show(() => mdcDateSelect({ field: refLike(counted), label: "Day" }));
  const input = find("input");
  input.focus();
  await userEvent.keyboard("11112023");
  day.write(first); // as whatever brings its value again does
  expect([input.value, taken]).toEqual(["2023-11-11", []]);
  await userEvent.keyboard("{Enter}");
  expect(taken).toEqual(["2023-11-11"]);
  await userEvent.keyboard("{ArrowUp}");
  input.blur();
  expect(taken).toEqual(["2023-11-11", "2024-11-11"]);
  input.value = "2024-12-24";
  input.dispatchEvent(new Event("change"));
  expect(taken.slice(2)).toEqual(["2024-12-24"]);
  end();
});

test("half a date stays as it was typed, and is an error once it is left", async () => {
  const day = makeForm(["day"], formField<Day>(), { initial: "2024-03-05" as Day });
  const end = show(() => mdcDateSelect({ field: refLike(day), label: "Day" }));
  find("input").focus();
  await userEvent.keyboard("{Backspace}");
  expect(value(day)).toBe("2024-03-05");
  await userEvent.keyboard("{Enter}");
  expect([value(day), day.value.read().tag]).toEqual([undefined, "Invalid"]);
  await userEvent.keyboard("07{Enter}");
  expect(value(day)).toBe("2024-07-05");
  end();
});

test("a live field takes every keystroke, and doesn't complain of a text that isn't finished", async () => {
  const mail = makeForm(["mail"], formField<string>(), { initial: "", validations: [validateEmail] });
  const end = show(() => mdcTextField({ field: liveInput(textInput(mail)), label: "E-mail" }));
  const messages = () => texts(".mdc-text-field-helper-text");
  find("input").focus();
  await userEvent.keyboard("a@b");
  expect([fieldValue(mail).read(), messages()]).toEqual([{ value: "a@b" }, []]);
  await userEvent.keyboard("{Enter}");
  expect(messages()).toHaveLength(1);
  await userEvent.keyboard(".pl");
  expect([value(mail), messages()]).toEqual(["a@b.pl", []]);
  end();
});

test("an entry is checked when it is submitted, and from then on with each keystroke", async () => {
  const reason = newTextEntry({ fieldId: "Cancel.reason", converter: nonEmptyTextConverter("Fill in") });
  const end = show(() => mdcTextField({ field: reason.input, label: "Reason" }));
  const messages = () => texts(".mdc-text-field-helper-text");
  find("input").focus();
  await userEvent.tab();
  expect([messages(), find("label").dataset["fieldId"]]).toEqual([[], "Cancel.reason"]);
  expect([reason.submit().ok, messages()]).toEqual([false, ["Fill in"]]);
  find("input").focus();
  await userEvent.keyboard("x");
  expect([reason.submit(), messages()]).toEqual([{ ok: true, value: "x" }, []]);
  end();
});

test("boxes and switches show and write their field", async () => {
  const smoking = makeForm(["smoking"], formField<boolean>(), {});
  const chosen = newRef<readonly Zone[]>(["Bar", "Bar"]);
  const choices = { choices: constDyn<readonly Zone[]>(["Garden", "Bar"]), currentChoices: chosen };
  const end = show(() => {
    mdcSwitchField({ field: checkboxInput(smoking) });
    mdcCheckbox({ field: checkboxInput(smoking), disabled: constDyn(true) });
    mdcCheckboxListDialog(multiSelectChoiceRef(choices, option, Zone));
  });
  expect([value(smoking), smoking.touched.read()]).toEqual([false, false]);
  await userEvent.click(find("[role=switch]"));
  expect([value(smoking), find(".mdc-checkbox input").checked]).toEqual([true, true]);
  expect(find(".mdc-switch").className).toContain("mdc-switch--checked");
  const [garden, bar] = document.querySelectorAll<HTMLElement>(".mdc-list-item input");
  await userEvent.click(garden!);
  await userEvent.click(bar!);
  expect(chosen.read()).toEqual(["Bar", "Garden"]);
  end();
});

test("radios, chips and tabs are ways to choose one option", async () => {
  const zone = zoneField();
  const field = selectLike(zone, Zone);
  const end = show(() => {
    mdcRadioGroupField({ field, label: "Zone" });
    mdcRadioList({ field, groupName: "list", testId: "Table" });
    mdcChoiceChips({ field });
    mdcChipTabs({ field });
    mdcTabBarField({ field });
  });
  const controls = [
    (index: number) => document.querySelectorAll<HTMLElement>(".form__group .mdc-radio__native-control")[index]!,
    (index: number) => document.querySelectorAll<HTMLElement>("li")[index]!,
    (index: number) => document.querySelectorAll<HTMLElement>(".mdc-chip-set .mdc-chip")[index]!,
    (index: number) => document.querySelectorAll<HTMLElement>(".chip-tabs .mdc-chip")[index]!,
    (index: number) => document.querySelectorAll<HTMLElement>(".mdc-tab")[index]!,
  ];
  const shown = () => [
    texts("label:has(:checked)"),
    texts("li:has(:checked)"),
    texts(".mdc-chip--selected[aria-pressed=true]"),
    texts(".mdc-tab--active"),
  ];
  expect(shown()).toEqual([[], [], [], []]);
  for (const [i, control] of controls.entries()) {
    const [index, label] = i % 2 === 0 ? [1, "bar"] : [0, "garden"];
    await userEvent.click(control(index as number));
    expect(shown()).toEqual([[label], [label], [label, label], [label]]);
  }
  expect(find("[role=radiogroup]").getAttribute("aria-label")).toBe("Zone");
  expect(find("li .mdc-radio").dataset["fieldId"]).toBe("Table.list-0");
  expect(value(zone)).toBe("Bar");
  end();
});

test("a list of radios shows the present choice and leaves its field alone; a touch anywhere on a row chooses", () => {
  const zone = zoneField();
  merge("Bar", zone);
  const end = show(() => mdcRadioList({ field: selectLike(zone, Zone), groupName: "list", testId: "Table" }));
  expect([texts("[data-option-selected]"), zone.touched.read()]).toEqual([["bar"], false]);
  find("li").click();
  expect([texts("[data-option-selected]"), value(zone), find("li input").checked]).toEqual([
    ["garden"],
    "Garden",
    true,
  ]);
  end();
});

test("a list shows its items under their ids, a variant its chosen case", () => {
  const line = variantForm({ Item: [formField<string>()], Discount: [] });
  const [lines, end] = runWidgetInSlot(document.body, () => {
    const made = makeForm(["lines"], listForm(line), { item: { tag: { initial: "Item" } } });
    listFormSection(made, (position, { subform }) => {
      showText(`${position}`);
      variantTagMarker(subform);
      variantFormWidget(subform, {
        Item: (name) => mdcTextField({ field: textInput(name), label: "Item" }),
        Discount: () => showText("less"),
      });
    });
    return made;
  });
  const items = () => [...document.querySelectorAll<HTMLElement>("[data-field-type=list-item]")];
  const [first, second] = [addListItem(lines), addListItem(lines)];
  merge("Discount", second.subform.tag);
  expect(items().map(({ textContent, dataset }) => [dataset["fieldId"], textContent])).toEqual([
    ["lines.1", "0Item"],
    ["lines.2", "1less"],
  ]);
  expect(find("[data-field-type=info]").dataset).toMatchObject({ fieldId: "lines.1.tag", fieldValue: "Item" });
  deleteListItem(first);
  expect(items().map(({ textContent }) => textContent)).toEqual(["0less"]);
  const add = document.createElement("button");
  for (const prop of createNewListItemProps(lines, "Item")) prop(add);
  expect(add.getAttribute("button-action-data")).toBe('{ "tag": "Item" }');
  end();
});
