/*
 * Draws the demos of form fields: a booking with validation, one choice shown by many widgets,
 * outlined selects, a single text entry and a list that grows and shrinks. The demos make their
 * forms and refs when they are drawn, and textInput, selectLike, checkboxInput and refLike turn
 * these into what the widgets take. Submitting sends nothing; it only writes a line of text under
 * the form.
 */
import type { Day } from "../../src/core/day.ts";
import { enumeration, optional, string as textSchema } from "../../src/core/schema.ts";
import type { TypeOf } from "../../src/core/schema.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import type { Dynamic } from "../../src/fennic/dynamic.ts";
import { dynText, el, text } from "../../src/fennic/dom/builder.ts";
import { attr, withClass } from "../../src/fennic/dom/props.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { showErrorsContext } from "../../src/form/context.ts";
import { emailConverter } from "../../src/form/converters.ts";
import { formField } from "../../src/form/field.ts";
import {
  checkboxInput,
  multiSelectChoiceRef,
  optionalSelectOptions,
  refLike,
  selectChoices,
  selectLike,
  selectOption,
  textInput,
} from "../../src/form/fieldOperations.ts";
import type { Field } from "../../src/form/fieldOperations.ts";
import { addContext, makeForm, queryValidated } from "../../src/form/form.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formSection,
  hiddenSubmitButton,
  onSubmitPrevent,
  sectionHeadline,
} from "../../src/form/formLayout.ts";
import { addListItem, deleteListItem, listForm } from "../../src/form/listForm.ts";
import { listFormSection } from "../../src/form/listWidgets.ts";
import { mdcCheckboxLabelled, mdcCheckboxListDialog, mdcSwitchField } from "../../src/form/mdcCheckbox.ts";
import { mdcIndeterminateProgress, mdcProgressBar } from "../../src/form/mdcProgress.ts";
import { mdcRadioGroupField, mdcRadioList } from "../../src/form/mdcRadio.ts";
import { mdcDateSelect, mdcSelectField } from "../../src/form/mdcSelect.ts";
import { mdcChipTabs, mdcChoiceChips, mdcTabBarField } from "../../src/form/mdcTabs.ts";
import { groupTextField, mdcTextArea, mdcTextField, requiredSignClass } from "../../src/form/mdcTextField.ts";
import { newTextEntry } from "../../src/form/textEntry.ts";
import { recordForm } from "../../src/form/recordForm.ts";
import { fieldTextCodecInt } from "../../src/form/textCodec.ts";
import { requireNonEmptyText, validateEmail, validatePhone, validateRange } from "../../src/form/validations.ts";
import { validDyn } from "../../src/form/value.ts";
import { iconAdd, iconDelete } from "../../src/ui/icons.ts";
import { disabledWhen } from "../../src/ui/attributes.ts";
import { iconButton, leadingIcon, mdcButton, submitButton } from "../../src/ui/buttons.ts";
import { newPageChoice } from "../../src/ui/pageChoice.ts";
import type { Demos } from "./page.ts";

/**
 * The value checks zones at run time and the type of the same name is derived from it, so the two
 * can't drift apart. The list of options below repeats the names and has to be kept in step.
 */
const Zone = enumeration(["Garden", "Bar", "Roof"]);
type Zone = TypeOf<typeof Zone>;
/**
 * "as const" keeps the names as literal types; as plain strings they wouldn't fit
 * selectOption<Zone>.
 */
const zones = (["Garden", "Bar", "Roof"] as const).map((zone) => selectOption<Zone>(zone, zone));
const occasions = ["Birthday", "Business lunch", "Wedding anniversary", "Just hungry"].map((name) =>
  selectOption(name, name),
);

/**
 * Describes only the shape of the form. Initial values, options and validations are given by
 * makeForm in the demo, so one shape could serve several forms.
 */
const booking = recordForm({
  day: formField<Day>(),
  guest: formField<string>(),
  mail: formField<string>(),
  note: formField<string>(),
  occasion: formField<string>(),
  phone: formField<string>(),
  reminder: formField<boolean>(),
  seats: formField<number>(),
  smoking: formField<boolean>(),
  zone: formField<Zone | undefined>(),
});

/**
 * For widgets that want a flag instead of the messages: true while the field displays no error,
 * and it follows the field as that changes.
 */
const isWithoutErrors = ({ displayedErrors }: Field): Dynamic<boolean> =>
  displayedErrors.map((messages) => messages.length === 0);

/**
 * Ties the parts of a form together: makeForm builds the fields, queryValidated gives the checked
 * answer as a whole, and the submitted flag governs whether errors are shown. The layout below
 * only places widgets on these fields.
 */
function bookingDemo(): void {
  const submitted = newRef(false);
  const outcome = newRef("");
  // Fields that aren't listed here, such as day and smoking, have no initial value, options or
  // validations of their own.
  const form = makeForm(["Booking"], booking, {
    guest: { validations: [requireNonEmptyText] },
    mail: { initial: "", validations: [validateEmail] },
    note: { initial: "" },
    occasion: { options: validDyn(occasions) },
    phone: { initial: "", validations: [validatePhone] },
    seats: { initial: 2, validations: [validateRange({ min: 1, max: 20 })] },
    zone: { initial: undefined, options: validDyn(optionalSelectOptions("Anywhere", zones)) },
  });
  // The flag starts as false, so a fresh form isn't covered with complaints about fields that
  // nobody has filled in yet.
  addContext(showErrorsContext(submitted.dynamic), form);
  const answer = queryValidated(form);
  // Kept in a constant because the date select needs it twice, as its field and for the flag that
  // tells whether it is valid.
  const day = refLike(form.day);
  const submit = (): void => {
    // Set before the answer is read and never reset, so errors stay visible while the guest
    // corrects the fields, also after a failed attempt.
    submitted.write(true);
    outcome.write(answer.read().ok ? "Booked" : "Please check the marked fields");
  };

  // The form's submit event and the Book button below run the same function, so the keyboard and
  // the mouse have the same effect.
  formElement([onSubmitPrevent(submit)], () => {
    hiddenSubmitButton();
    formSection(() => {
      sectionHeadline(() => text("Guest"));
      formGroup(() => {
        groupTextField({ field: textInput(form.guest), label: "Name", props: [requiredSignClass] });
        groupTextField({ field: textInput(form.phone), label: "Telephone" });
        groupTextField({ field: textInput(form.mail), label: "E-mail" });
      });
    });
    formSection(() => {
      sectionHeadline(() => text("Table"));
      formGroup(() => {
        // The form holds a number while the input holds text; the codec converts between them, and
        // the range of 1 to 20 is checked on the number.
        groupTextField({ field: textInput(form.seats, fieldTextCodecInt), label: "Seats", inputMode: "numeric" });
        // The schema has to be optional as well, because "Anywhere" stands for undefined, which
        // Zone alone would refuse.
        formGroupField(() => mdcSelectField({ field: selectLike(form.zone, optional(Zone)), label: "Zone" }));
        formGroupField(() => mdcDateSelect({ field: day, label: "Day", valid: isWithoutErrors(day) }));
      });
      mdcRadioGroupField({ field: selectLike(form.occasion, textSchema), label: "Occasion" });
      formGroup(() => {
        formGroupField(() => mdcCheckboxLabelled("Smoking", checkboxInput(form.smoking)));
        formGroupField(() =>
          el("label", [withClass("mdc-form-field")], () => {
            mdcSwitchField({ field: checkboxInput(form.reminder) });
            text("Send a reminder");
          }),
        );
      });
      mdcTextArea({ field: textInput(form.note), label: "Note" });
    });
    mdcButton(submit, { props: [withClass("mdc-button--raised")] }, () => text("Book"));
    // The status role lets screen readers announce the outcome when its text changes, without
    // moving the focus.
    el("p", [attr("role", "status")], () => dynText(outcome.dynamic));
  });
}

/**
 * Gives one field to six widgets, so a choice made in one of them shows in the others. The
 * checkbox list has state of its own, because it holds several zones and not one.
 */
function choicesDemo(): void {
  const zone = makeForm(["Table", "zone"], formField<Zone>(), { initial: "Bar", options: validDyn(zones) });
  const field = selectLike(zone, Zone);
  // The choices are fixed, and the chosen ones start as an empty list.
  const chosen = { choices: constDyn(["Garden", "Bar", "Roof"] as const), currentChoices: newRef<readonly Zone[]>([]) };
  formSection(() => {
    mdcTabBarField({ field });
    mdcChipTabs({ field });
    mdcChoiceChips({ field });
    mdcChoiceChips({ field, rectangularTiles: true });
    mdcRadioList({ field, groupName: "zones", testId: "Kit" });
    mdcSelectField({ field, label: "Zone", outlined: true });
    el("div", [attr("style", "padding: 0 1.5rem")], () =>
      mdcCheckboxListDialog(multiSelectChoiceRef(chosen, (key) => selectOption(key, key), Zone)),
    );
  });
}

/** What a page covers: another choice opens it anew. */
function outlinedDemo(): void {
  // Much longer than an ordinary name, which shows how the outlined select copes with text that
  // doesn't fit.
  const long = "Restauracja Pod Złotą Kaczką przy Rynku Głównym w Krakowie";
  const restaurant = selectChoices(newRef(long), textSchema, constDyn([selectOption(long, long)]));
  // Choosing another day only logs it here, where a real page would open anew.
  const day = newPageChoice("2024-03-05" as Day, (chosen) => console.log(`The page of ${chosen} opens`));
  formSection(() =>
    formGroup(() => {
      formGroupField(() => mdcSelectField({ field: restaurant, label: "Restaurant", outlined: true }));
      formGroupField(() => mdcDateSelect({ field: refLike(day), label: "Day", outlined: true }));
    }),
  );
}

/** The button waits for the text; what is wrong with that shows once it was submitted. */
function entryDemo(): void {
  const entry = newTextEntry({
    fieldId: "Kit.mail",
    converter: emailConverter({ emptyErrorMsg: "Fill in", invalidEmailMsg: "Not an address" }),
  });
  const outcome = newRef("");
  const submit = (): void => {
    const address = entry.submit();
    // A failed submit clears the line, or "Sent to" with the former address would stay beside the
    // new error.
    outcome.write(address.ok ? `Sent to ${address.value}` : "");
  };
  formElement([onSubmitPrevent(submit)], () =>
    formSection(() => {
      mdcTextField({ field: entry.input, label: "E-mail" });
      // Only a wholly empty text disables the button; a malformed address leaves it enabled, so
      // that submitting can show the error.
      const isEmpty = entry.text.dynamic.map((entered) => entered === "");
      submitButton("Kit", [withClass("mdc-button--raised u-base-margin-top"), disabledWhen(isEmpty)], () =>
        text("Send"),
      );
      el("p", [attr("role", "status")], () => dynText(outcome.dynamic));
    }),
  );
}

/**
 * Shows a form whose number of fields changes. The options under item hold for each line, so added
 * lines start empty and must be filled in too.
 */
function listDemo(): void {
  const lines = makeForm(["Lines"], listForm(formField<string>()), {
    item: { initial: "", validations: [requireNonEmptyText] },
  });
  // Added before anything is drawn, so the list opens with one line to type in.
  addListItem(lines);
  formSection(() => {
    listFormSection(lines, (position, item) =>
      formGroup(() => {
        // Positions count from 0, so the first line is "Dish 1"; the labels depend on the position
        // and not on the item.
        formGroupField(() => mdcTextField({ field: textInput(item.subform), label: `Dish ${position + 1}` }));
        // Deletes by the item itself, so the button doesn't depend on a position that shifts when
        // other lines go.
        iconButton(() => deleteListItem(item), { icon: iconDelete, name: "Delete" });
      }),
    );
    mdcButton(
      () => void addListItem(lines),
      { icons: leadingIcon(iconAdd) },
      () => text("Add a dish"),
    );
  });
}

export const demos: Demos = {
  "A form": bookingDemo,
  "Ways to choose": choicesDemo,
  Outlined: outlinedDemo,
  "One entry": entryDemo,
  "A list of fields": listDemo,
  Progress: () => {
    mdcProgressBar(constDyn(0.4));
    mdcIndeterminateProgress();
  },
};
