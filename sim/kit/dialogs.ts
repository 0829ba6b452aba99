/*
 * Draws a button for each demo that opens a dialog: questions, messages, a form, a list of values,
 * PINs and a map. The work has two steps: drawing the demo makes the dialog and gives back a
 * function that shows it, and pressing the button calls that function. State made in the first
 * step therefore lasts from one opening to the next.
 */
import { delay, hostTimer } from "../../src/core/timer.ts";
import { string as textSchema } from "../../src/core/schema.ts";
import { text } from "../../src/fennic/dom/builder.ts";
import { withClass } from "../../src/fennic/dom/props.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { mdcTextButton } from "../../src/ui/buttons.ts";
import { dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "../../src/ui/dialog.ts";
import { paragraph } from "../../src/ui/elements.ts";
import { formDialog } from "../../src/ui/formDialog.ts";
import { showMapDialog } from "../../src/ui/mapDialog.ts";
import { confirmDialog, messageBox, simpleMessage } from "../../src/ui/messageBox.ts";
import { pinEditionDialog } from "../../src/ui/pinEditionDialog.ts";
import { pinEntryDialog } from "../../src/ui/pinEntryDialog.ts";
import { valueDialog } from "../../src/ui/selectDialog.ts";
import { textInput } from "../../src/form/fieldOperations.ts";
import { mdcTextField } from "../../src/form/mdcTextField.ts";
import type { Demos } from "./page.ts";

/**
 * Calls make right away, while the button is drawn, and hands the function it returns to the
 * button; make must not open the dialog itself.
 */
const opener = (make: () => () => void) => (): void =>
  mdcTextButton(make(), [withClass("mdc-button--raised")], () => text("Open"));

const question = { header: "Remove the order?", accept: "Remove", cancel: "Keep", testId: "Kit", yes() {} };
/**
 * Kept outside the demo, so a changed PIN is still there when the demo is drawn anew.
 */
let pin = 7;

export const demos: Demos = {
  "Yes or no": opener(() => {
    const ask = confirmDialog();
    return () => ask(question);
  }),
  "Yes or no, with more to read": opener(() => {
    const ask = confirmDialog();
    return () => ask({ ...question, content: "This can't be undone." });
  }),
  "A form": opener(() => {
    // Made outside the dialog's content, so the typed name outlives a closed dialog.
    const name = newRef("Kitchen");
    return makeSimpleDialog((close) =>
      formDialog({ title: "Printer", submit: close, close, testId: "Kit" }, () =>
        mdcTextField({ field: textInput(name), label: "Name" }),
      ),
    );
  }),
  Message: opener(() => {
    const show = messageBox();
    const again = {
      label: "Print once more",
      // Shows the second message through the same message box; it has no further action, so the
      // chain ends there.
      action: () => show(simpleMessage({ title: "Printed", message: "Twice." })),
    };
    return () =>
      show({
        ...simpleMessage({ title: "No paper", message: "The kitchen printer is out of paper." }),
        mAction: again,
      });
  }),
  "Long text, nothing to press": opener(() =>
    makeSimpleDialog(() =>
      dialogSurface(() => {
        dialogTitle(() => text("Terms"));
        dialogContent(() => {
          // Makes 39 paragraphs, enough to be longer than the dialog on usual screens.
          for (let i = 1; i < 40; i++)
            paragraph(() => text(`${i}. The guest is always right, except about pineapple.`));
        });
      }),
    ),
  ),
  "One of a list": opener(() =>
    valueDialog({
      value: newRef("Today"),
      keys: textSchema,
      options: () => [
        "Today",
        "Last 12 hours",
        "Only unfinished",
        "Everything since the restaurant opened its doors for the first time",
      ],
      display: (value) => value,
      title: "Finished deliveries",
      testId: "Kit.filter",
    }),
  ),
  "PIN of a colleague": opener(() => {
    const ask = pinEntryDialog();
    // The first entry leads here whatever PIN was typed, to show the dialog with an error; the
    // second entry does nothing more.
    const again = (): void => ask({ initialErrorToShow: "Wrong PIN", action: () => {} });
    return () => ask({ initialErrorToShow: undefined, action: again });
  }),
  "Own PIN": opener(() =>
    pinEditionDialog(
      async (signal) => {
        // Stands in for a slow server: the answer comes after 800 ms, and the signal is passed on
        // so that the wait can be cancelled.
        await delay(hostTimer, 800, signal);
        return { ok: true, value: pin };
      },
      async (signal) => {
        await delay(hostTimer, 800, signal);
        // Makes the next PIN from the last and keeps it below 1000: 7 gives 222, and 222 gives
        // 6887, cut to 887.
        return { ok: true, value: (pin = (pin * 31 + 5) % 1000) };
      },
    ),
  ),
  Map: opener(() => {
    const show = showMapDialog({ embedMapApiKey: "" });
    return () => show("50.06,19.94");
  }),
};
