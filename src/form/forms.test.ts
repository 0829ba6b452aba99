/*
 * Checks how form kinds combine into larger forms and what their values, errors and paths then
 * are. The tests make a form from a kind, usually change it through merge, a text input or a ref,
 * and read the outcome with a query. The parsed and the validated query part ways after a bad
 * entry, which the record test shows. The two field kinds below are shared, but each test makes
 * forms of its own.
 */
import { expect, test } from "vitest";
import { int, string } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { formField } from "./field.ts";
import { textInput } from "./fieldOperations.ts";
import { dumpState, makeEmptyForm, makeForm, merge, queryForm } from "./form.ts";
import type { Form, FormKind } from "./form.ts";
import { queryParsed, queryValidated } from "./form.ts";
import { formWithExtra } from "./formWithExtra.ts";
import { optionalForm } from "./optionalForm.ts";
import { readOnlyField } from "./readOnlyField.ts";
import { recordForm } from "./recordForm.ts";
import { subformRecord } from "./subformRecord.ts";
import { fieldTextCodecInt } from "./textCodec.ts";
import { alwaysValidDyn, errorsToArray, formErrorOf, internalFieldError, invalid, valid } from "./value.ts";
import { variantForm } from "./variantForm.ts";
import { requireNonEmptyText } from "./validations.ts";

const textField = formField(string);
const intField = formField(int);

test("a record visits its fields by label, each under its own path", () => {
  const log: string[] = [];
  const logged: FormKind<Form<string>, string> = {
    make(name) {
      log.push(`make ${name.join(".")}`);
      return textField.make(name);
    },
    init: (_, options) => void log.push(`init ${options}`),
  };
  // The labels are given out of order and visited sorted. All parts are made before the first init
  // runs, so options may refer to any part. c has no options, yet its init is called with
  // undefined.
  makeForm(["New"], recordForm({ b: logged, a: logged, c: logged }), { b: "2", a: "1" });
  expect(log).toEqual(["make New.a", "make New.b", "make New.c", "init 1", "init 2", "init undefined"]);
});

test("a record has a value while all its fields have one, with the errors of all", () => {
  const booking = makeForm(["Booking"], recordForm({ guest: textField, seats: intField }), {
    guest: { initial: "", validations: [requireNonEmptyText] },
  });
  const errors = () =>
    errorsToArray(queryForm("QueryValidated", booking).read().errors).map(({ fieldName }) => fieldName);
  // seats has no start value, and one missing part is enough to leave the record without a value.
  expect(queryParsed(booking).read().ok).toBe(false);
  // Both errors are expected at once: the empty guest breaks its rule and seats has no value. The
  // first error must not hide the second.
  expect(errors()).toEqual([
    ["Booking", "guest"],
    ["Booking", "seats"],
  ]);
  merge({ guest: "Ada", seats: 3 }, booking);
  expect(queryValidated(booking).read()).toEqual(valid({ guest: "Ada", seats: 3 }));
  // "x" is no integer, so the parsed query falls back on the last good 3 while the validated one
  // fails.
  textInput(booking.seats, fieldTextCodecInt).onChange("x");
  expect(queryParsed(booking).read()).toEqual(valid({ guest: "Ada", seats: 3 }));
  expect(queryValidated(booking).read().ok).toBe(false);
  // The dump lists the labels in the reverse of their sorted order.
  expect(Object.keys(dumpState(booking).read() as object)).toEqual(["seats", "guest"]);
});

test("an empty form has neither names nor start values", () => {
  const empty = makeEmptyForm(recordForm({ guest: textField }));
  // With an empty path for the form, a field's path is its label alone.
  expect(empty.guest.name).toEqual(["guest"]);
  expect(queryParsed(empty).read().ok).toBe(false);
});

test("a variant's chosen case gives the value; the others keep theirs", () => {
  // Covers three shapes of case: a tag alone, a tag with contents, and a record whose fields sit
  // beside the tag.
  const payment = variantForm({ Cash: [], Voucher: [textField], Card: recordForm({ last4: textField }) });
  const form = makeForm(["pay"], payment, { Voucher: { initial: "V1" }, Card: { last4: { initial: "4242" } } });
  // Start values for single cases don't choose one of them, so there is no value yet.
  expect(queryValidated(form).read().ok).toBe(false);
  // Changing only the tag brings out the V1 that Voucher was given at the start.
  merge("Voucher", form.tag);
  expect(queryValidated(form).read()).toEqual(valid({ tag: "Voucher", contents: "V1" }));
  // Merging a whole value sets the tag and the fields of its case together.
  merge({ tag: "Card", last4: "1111" }, form);
  expect(queryValidated(form).read()).toEqual(valid({ tag: "Card", last4: "1111" }));
  merge({ tag: "Cash" }, form);
  expect(queryValidated(form).read()).toEqual(valid({ tag: "Cash" }));
  // Card and Cash were chosen in between, and Voucher must still hold V1.
  merge("Voucher", form.tag);
  expect(queryValidated(form).read()).toEqual(valid({ tag: "Voucher", contents: "V1" }));
  expect([form.tag.name, form.subforms.Card.last4.name]).toEqual([
    ["pay", "tag"],
    ["pay", "Card", "last4"],
  ]);
  // Here the start value covers the whole variant, so it chooses the case as well as its contents.
  const started = makeForm([], payment, { initial: { tag: "Voucher", contents: "V2" } });
  expect(queryValidated(started).read()).toEqual(valid({ tag: "Voucher", contents: "V2" }));
});

test("an optional part counts only while it is switched on", () => {
  const form = makeForm(["o"], optionalForm(intField), {});
  // Switched off, the form is valid with undefined although the number inside has no value.
  expect(queryValidated(form).read()).toEqual(valid(undefined));
  merge(true, form.exists);
  // Once switched on, the missing number counts.
  expect(queryValidated(form).read().ok).toBe(false);
  merge(4, form);
  // The 4 has to survive being switched off, since switching on again must bring it back without
  // another merge.
  merge(false, form.exists);
  expect(queryValidated(form).read()).toEqual(valid(undefined));
  merge(true, form.exists);
  expect(queryValidated(form).read()).toEqual(valid(4));
});

test("an extra part steers the screen without entering the value", () => {
  const kind = formWithExtra(intField, recordForm({ unit: textField }));
  const form = makeForm(["amount"], kind, { subform: { initial: 1 }, extra: { unit: { initial: "kg" } } });
  // The unit "kg" is held by the form, yet the value is the bare 1 and not a record.
  expect(queryValidated(form).read()).toEqual(valid(1));
  // The path has no step for "extra", because both parts are made under the form's own path.
  expect(form.extra.unit.name).toEqual(["amount", "unit"]);
});

test("a read-only field reports what was computed elsewhere", () => {
  const total = newRef(1);
  const kind = recordForm({ good: readOnlyField<number>(), bad: readOnlyField<number>(), unset: readOnlyField() });
  const form = makeForm(["f"], kind, {
    good: alwaysValidDyn(total.dynamic),
    bad: constDyn(invalid(formErrorOf("no"))),
  });
  // Written after the form was made, so the field has to follow the source; a copy taken at the
  // start would still give 1.
  total.write(2);
  expect(queryValidated(form.good).read()).toEqual(valid(2));
  // good adds no error. unset was given no source and reports an error marked internal, unlike the
  // ordinary one that bad passes on.
  const errors = errorsToArray(queryForm("QueryValidated", form).read().errors);
  expect(errors.map(({ fieldName, message, internal }) => [fieldName, message, internal])).toEqual([
    [["f", "bad"], "no", false],
    [["f", "unset"], "ReadOnly not defined", true],
  ]);
});

test("a partly edited record needs its other fields merged", () => {
  const form = makeForm(["r"], subformRecord({ id: int, origin: string }, { note: textField }), {
    note: { initial: "" },
  });
  // Only note has a field. id and origin can come from nowhere but a merge, and until then the
  // error names id.
  expect(queryValidated(form).read()).toEqual(invalid(internalFieldError(["r"], "record field not defined: id")));
  merge({ id: 1, origin: "phone", note: "soon" }, form);
  // The later edit replaces the merged "soon", while id and origin stay as they were merged.
  merge("now", form.subforms.note);
  expect(queryValidated(form).read()).toEqual(valid({ id: 1, origin: "phone", note: "now" }));
});
