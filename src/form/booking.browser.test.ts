/*
 * Runs a small booking page in a real browser, from typing and clicking to the object that is
 * sent. The form holds the entries, the widgets edit its fields, and `submitted` goes through the
 * form's context to make errors visible. The test walks one page through failed attempts to a good
 * one, so each step builds on the entries left by the steps before it.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enumeration, optional } from "../core/schema.ts";
import type { TypeOf } from "../core/schema.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { runWidgetInSlot } from "../fennic/dom/mount.ts";
import { onDomClickRun } from "../fennic/dom/props.ts";
import { newRef } from "../fennic/ref.ts";
import { showErrorsContext } from "./context.ts";
import { formField } from "./field.ts";
import { optionalSelectOptions, selectLike, selectOption, textInput } from "./fieldOperations.ts";
import { addContext, makeForm, queryValidated } from "./form.ts";
import { mdcSelect } from "./mdcSelect.ts";
import { mdcTextField } from "./mdcTextField.ts";
import { recordForm } from "./recordForm.ts";
import { fieldTextCodecInt } from "./textCodec.ts";
import { requireNonEmptyText, validateRange } from "./validations.ts";
import { validatedDynMaybe, validDyn } from "./value.ts";

const Zone = enumeration(["Garden", "Bar"]);
type Zone = TypeOf<typeof Zone>;
const zones = (["Garden", "Bar"] as const).map((zone) => selectOption<Zone>(zone, zone));
const zoneOptions = validDyn(optionalSelectOptions("Anywhere", zones));

interface Booking {
  readonly guest: string;
  readonly seats: number;
  /**
   * Undefined is an answer of its own here, not a missing one.
   */
  readonly zone: Zone | undefined;
}

const bookingForm = recordForm({
  guest: formField<string>(),
  seats: formField<number>(),
  zone: formField<Zone | undefined>(),
});

function bookingPage(send: (booking: Booking) => void): void {
  const submitted = newRef(false);
  // `formField` looks for the key `initial`, not for what stands under it. So the zone starts with
  // undefined as a valid value; without the key it would count as not entered.
  const booking = makeForm(["Booking"], bookingForm, {
    guest: { initial: "", validations: [requireNonEmptyText] },
    seats: { initial: 2, validations: [validateRange({ min: 1, max: 20 })] },
    zone: { initial: undefined, options: zoneOptions },
  });
  addContext(showErrorsContext(submitted.dynamic), booking);
  // Holds the booking while the whole form is valid, and undefined otherwise.
  const ready = validatedDynMaybe(queryValidated(booking));

  mdcTextField({ field: textInput(booking.guest), label: "Guest" });
  mdcTextField({ field: textInput(booking.seats, fieldTextCodecInt), label: "Seats" });
  mdcSelect({ field: selectLike(booking.zone, optional(Zone)), label: "Zone" });
  const submit = () => {
    // Done whether or not the attempt succeeds, so that fields nobody has touched show their
    // errors as well.
    submitted.write(true);
    const value = ready.read();
    // A booking is an object, so this test fails only when there is none.
    if (value) send(value);
  };
  el("button", [onDomClickRun(submit)], () => text("Book"));
}

test("a whole page: it shows errors at the first attempt and sends what is valid", async () => {
  await page.viewport(360, 800);
  const sent: Booking[] = [];
  const [, end] = runWidgetInSlot(document.body, () => bookingPage((booking) => sent.push(booking)));
  // Collects the lines of text fields alone, in page order: Guest before Seats.
  const messages = () => [...document.querySelectorAll(".mdc-text-field-helper-text")].map((line) => line.textContent);
  const [guest, seats, zone] = ["Guest", "Seats", "Zone"].map((label) => page.getByLabelText(label));

  expect(messages()).toEqual([]);
  await userEvent.click(page.getByText("Book"));
  // Just Guest complains: Seats starts with 2, which lies within 1 to 20.
  expect([messages(), sent]).toEqual([["Required"], []]);

  await userEvent.fill(guest!, "Ada");
  // The second character is the letter O, not a zero, so the entry can't be read as a number.
  await userEvent.fill(seats!, "2O");
  await userEvent.tab();
  expect(messages()).toEqual(["Enter a valid number"]);
  // One above the maximum. The entry is a number now, so the message comes from the range rule
  // instead of the codec.
  await userEvent.fill(seats!, "21");
  await userEvent.tab();
  expect(messages()).toEqual(["Value should be between 1 and 20"]);
  await userEvent.click(page.getByText("Book"));
  // Seats still holds 21, so `ready` has nothing to send although Guest is filled in.
  expect(sent).toEqual([]);

  await userEvent.selectOptions(zone!, "Bar");
  await userEvent.fill(seats!, "12"); // its message goes with this click, which mustn't miss the button for that
  await userEvent.click(page.getByText("Book"));
  // Seats arrives as the number 12, not as the text typed, and the list has one entry, so none of
  // the earlier clicks sent anything.
  expect([messages(), sent]).toEqual([[], [{ guest: "Ada", seats: 12, zone: "Bar" }]]);
  end();
});
