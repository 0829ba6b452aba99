import { el, text } from "../../../fennic/dom/builder.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { dynChanges } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText } from "../../../i18n/texts.ts";
import { withFieldId } from "../../../ui/action.ts";
import { disabledWhen } from "../../../ui/attributes.ts";
import { dialogButton, submitButton } from "../../../ui/buttons.ts";
import {
  dialogActions,
  dialogContent,
  dialogSurface,
  dialogTitle,
  dialogWhileJust,
  formDialogSurface,
  makeSimpleDialog,
} from "../../../ui/dialog.ts";
import { listCol, listItem, listItemText, mdcList, paragraph, listColMain } from "../../../ui/elements.ts";
import type { CartLine } from "../../cart/cart.ts";
import { cartItemDetailsName } from "../../cart/itemTexts.ts";
import { diagnosticIcon, errorsOnly, hasNoRelevantDiagnostic, relevantDiagnostics } from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";

// Each is made with the screen; the returned function opens it.

const raised = withClass("mdc-button--raised");

interface DiagnosticsSteps {
  readonly goOn: () => void;
  /** To what is to be mended. */
  readonly goBack: () => void;
}
/** What speaks against the order. Warnings can be passed over. */
export const diagnosticsDialog = (
  diagnostics: Dynamic<Diagnostics>,
  { goBack, goOn }: DiagnosticsSteps,
): (() => void) =>
  makeSimpleDialog((close) => {
    const canGoOn = diagnostics.map((all) => hasNoRelevantDiagnostic(errorsOnly(all)));
    function next(): void {
      if (!canGoOn.read()) return;
      close();
      goOn();
    }
    formDialogSurface(next, () => {
      dialogTitle(() => text(translateText("views.newOrder.diagnostics.title")));
      dialogContent(() =>
        mdcList([withClass("mdc-list--non-interactive list-auto-height list-auto-height--slim")], () =>
          // What settles itself while it is read stays: an empty list would tell nothing.
          relevantDiagnostics(diagnostics.read()).forEach(({ severity, summaryMessage }) =>
            listItem(() => {
              listCol(() => diagnosticIcon(severity));
              listColMain(() => listItemText(() => text(summaryMessage)));
            }),
          ),
        ),
      );
      dialogActions(() => {
        const closeAction = withFieldId("DiagnosticsDialog.close", () => {
          close();
          goBack();
        });
        dialogButton(closeAction, [], () => text(translateText("generic.close")));
        const isDisabled = disabledWhen(canGoOn.map((can) => !can));
        const props = [withClass("mdc-dialog__button"), raised, isDisabled];
        submitButton("DiagnosticsDialog", props, () => text(translateText("generic.next")));
      });
    });
  });

/** Of a placed order only the changes go. */
export const clearOrderConfirmationDialog = (isPlaced: boolean, clear: () => void): (() => void) =>
  makeSimpleDialog((close) =>
    dialogSurface(() => {
      dialogContent(() =>
        text(translateText(`views.newOrder.${isPlaced ? "discardChangesConfirmation" : "discardConfirmation"}`)),
      );
      dialogActions(() => {
        const closeAction = withFieldId("ClearOrderConfirmation.close", close);
        dialogButton(closeAction, [], () => text(translateText("generic.cancel")));
        const confirm = withFieldId("ClearOrderConfirmation.confirmClear", () => {
          close();
          clear();
        });
        dialogButton(confirm, [raised], () =>
          text(translateText(`views.newOrder.${isPlaced ? "discardChanges" : "discard"}`)),
        );
      });
    }),
  );

interface UnavailableItems {
  /** Takes them out of the cart. */
  readonly remove: (lines: readonly CartLine[]) => void;
  /** Goes back to the fulfilment method before; so does leaving the dialog. */
  readonly undo: () => void;
}
export function unavailableItemsDialog({ remove, undo }: UnavailableItems): (lines: readonly CartLine[]) => void {
  const shown = newRef<readonly CartLine[] | undefined>(undefined);
  let isAnswered = false;
  subscribeEvent((lines) => {
    if (lines) isAnswered = false;
    else if (!isAnswered) undo();
  }, dynChanges(shown.dynamic));
  dialogWhileJust(shown, (lines, close) => {
    const answer = (run: () => void) => (): void => {
      isAnswered = true;
      close();
      run();
    };
    const idOf = (name: string): string => `UnavailableInChosenFulfillmentMethod.${name}`;
    dialogSurface(() => {
      dialogTitle(() => text(translateText("generic.sureAboutChanging")));
      dialogContent(() => {
        paragraph([withClass("u-mt0")], () =>
          text(translateText("views.newOrder.someOrderItemsAreNotAvailableInFulflimentMethodHenceWillBeRemovedFrom")),
        );
        el("ul", [attr("style", "max-height: 200px; overflow-y: auto")], () => {
          for (const { details } of lines) el("li", [], () => text(cartItemDetailsName(currentLocale(), details)));
        });
      });
      dialogActions(() => {
        dialogButton(withFieldId(idOf("undo"), answer(undo)), [], () => text(translateText("generic.undo")));
        const change = withFieldId(
          idOf("change"),
          answer(() => remove(lines)),
        );
        dialogButton(change, [raised], () => text(translateText("generic.change")));
      });
    });
  });
  return (lines) => shown.write(lines);
}
