/*
 * Puts single fields through entries, program writes, rules and defaults, and reads back what they
 * report, display and dump. Text goes in through `textInput`, so that a bad entry can exist beside
 * the last good value. Rules and labels are given when a field is made, while the context is added
 * afterwards, as a whole form would do it.
 */
import { expect, test } from "vitest";
import { int } from "../core/schema.ts";
import { constDyn, forEachDyn } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import { runCleanupScope } from "../core/environment.ts";
import { showErrorsContext } from "./context.ts";
import {
  displayedErrorsFormField,
  fieldUserEdits,
  formField,
  modifyFieldValueByUser,
  setFieldValue,
  touchField,
  updateFieldValueByUser,
} from "./field.ts";
import { textInput } from "./fieldOperations.ts";
import { addContext, dumpState, makeForm, merge, queryForm, queryParsed, queryValidated } from "./form.ts";
import { fieldTextCodecInt } from "./textCodec.ts";
import { failWhen, validateRange } from "./validations.ts";
import { internalFormError, invalid, valid, validDyn } from "./value.ts";

const seats = formField<number>(int);

test("keeps the last good value behind a bad entry", () => {
  const field = makeForm(["Booking", "seats"], seats, {});
  const input = textInput(field, fieldTextCodecInt);
  input.onChange("12");
  // Can't be parsed, so the input keeps this text while the field still has 12 from the entry
  // before.
  input.onChange("12a");
  expect(input.displayedValue.read()).toBe("12a");
  expect(queryParsed(field).read()).toEqual(valid(12));
  const name = ["Booking", "seats"];
  // The codec supplies just the message; name and label are filled in when the field reports the
  // error. No label was given, hence undefined.
  const error = { fieldName: name, fieldLabel: undefined, message: "Enter a valid number", internal: false };
  expect([...queryForm("QueryValidated", field).read().errors]).toEqual([[name, [error]]]);
  // A write by the program replaces the bad entry altogether: the text "12a" goes, and its error
  // with it.
  setFieldValue(field, 5);
  expect(input.displayedValue.read()).toBe("5");
  expect(queryValidated(field).read()).toEqual(valid(5));
});

test("shows errors once it was touched, or when the whole form shows them", () => {
  const showAll = newRef(false);
  const [untouched, touched] = [makeForm(["a"], seats, {}), makeForm(["b"], seats, {})];
  const errors = [untouched, touched].map(displayedErrorsFormField);
  // Only the first field gets this context; the second one shows its message because it was
  // touched.
  addContext(showErrorsContext(showAll.dynamic), untouched);
  touchField(touched);
  expect(errors.map((messages) => messages.read())).toEqual([[], ["Required"]]);
  // The context holds a dynamic, so the change reaches the field without another `addContext`.
  showAll.write(true);
  expect(errors.map((messages) => messages.read())).toEqual([["Required"], ["Required"]]);
});

test("hears only the first rule that has messages, and shows no internal errors", () => {
  // 9 breaks both rules and 3 only the second, which shows that the second is silenced by the
  // first rather than ignored.
  const rules = [validateRange({ min: 1, max: 4 }), failWhen<number>("too many", (n) => n > 2)];
  const field = makeForm(["seats"], seats, { initial: 9, validations: rules, label: validDyn("Seats") });
  touchField(field);
  const displayed = displayedErrorsFormField(field);
  expect(displayed.read()).toEqual(["Value should be between 1 and 4"]);
  // `merge` doesn't touch the field, but the earlier `touchField` still counts, so the new message
  // shows.
  merge(3, field);
  expect(displayed.read()).toEqual(["too many"]);
  // This rule gives an invalid outcome instead of messages: it couldn't judge the value.
  const judged = makeForm(["seats"], seats, {
    initial: 1,
    validations: [() => constDyn(invalid(internalFormError("no data")))],
    label: validDyn("Seats"),
  });
  touchField(judged);
  const [found] = [...queryForm("QueryValidated", judged).read().errors.values()].flat();
  expect(found).toEqual({ fieldName: ["seats"], fieldLabel: "Seats", message: "no data", internal: true });
  // The error stays in the query's result, so the field is invalid without telling the user why.
  expect(displayedErrorsFormField(judged).read()).toEqual([]);
});

test("reports the default until something is entered, and normalises what is", () => {
  // A ref, so that the default can change after the field was made.
  const fallback = newRef(valid(2));
  const field = makeForm(["seats"], seats, {
    defaultValue: fallback.dynamic,
    normalize: constDyn((n: number) => Math.abs(n)),
  });
  const input = textInput(field, fieldTextCodecInt);
  expect(input.displayedValue.read()).toBe("2");
  fallback.write(valid(-3));
  // The default is reported as it stands: -3 isn't made positive by `normalize`.
  expect(queryValidated(field).read()).toEqual(valid(-3));
  input.onChange("-4");
  // The input keeps showing what was typed, and only the reported value is normalised.
  expect([input.displayedValue.read(), queryValidated(field).read()]).toEqual(["-4", valid(4)]);
});

test("tells the user's edits from the program's, the value first", () => {
  const seen: string[] = [];
  const field = makeForm(["seats"], seats, { initial: 1 });
  const [, end] = runCleanupScope(() => {
    // Runs at once with the present state, which gives the first of the three entries. Reading
    // `touched` here shows what a listener finds while the value is being changed.
    forEachDyn((state) => seen.push(`${state.tag} ${field.touched.read()}`), field.readValueState);
    subscribeEvent(() => seen.push("edit"), fieldUserEdits(field));
  });
  // Adds a state but no "edit", as a merge is silent.
  merge(2, field);
  setFieldValue(field, 3);
  // The third state still sees an untouched field: `setFieldValue` writes the value, then touches,
  // then tells of the edit.
  expect(seen).toEqual(["Valid false", "Valid false", "Valid false", "edit"]);
  updateFieldValueByUser(field, (n) => n + 1);
  modifyFieldValueByUser(field, (n) => (n?.value ?? 0) * 2);
  // 3 + 1 is 4, and 4 * 2 is 8; the second function gets the value in its wrapper.
  expect(queryParsed(field).read()).toEqual(valid(8));
  end();
});

test("dumps its state for developers", () => {
  const field = makeForm(["seats"], seats, { defaultValue: validDyn(1) });
  textInput(field, fieldTextCodecInt).onChange("x");
  const message = "Enter a valid number";
  // Name and label are null, as the dump takes the error from the stored state, before the field
  // puts its own name on it.
  const error = { fieldLabel: null, fieldName: null, internal: false, message };
  const dump = dumpState(field).read();
  // The default 1 doesn't stand in for a bad entry, so there is no read value although
  // `defaultValue` has one.
  expect(dump).toEqual({
    value: { lastValid: null, error: [[null, [error]]], editValue: "x", tag: "Invalid" },
    touched: true,
    readValue: "(NO READ VALUE)",
    readValidationErrors: [message],
    displayedErrors: [message],
    defaultValue: 1,
  });
});
