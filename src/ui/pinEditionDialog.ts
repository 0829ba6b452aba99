import type { Result } from "../core/result.ts";
import type { Task } from "../core/task.ts";
import { asyncRequestEach } from "../fennic/asyncRequest.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { translateText } from "../i18n/texts.ts";
import { withFieldId } from "./action.ts";
import { dialogButton } from "./buttons.ts";
import { dialogActions, dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "./dialog.ts";
import { confirmDialog } from "./messageBox.ts";
import { pinLength } from "./pinEntryDialog.ts";

/** Gives the PIN as the backend has it, a plain number. */
type PinCall = Task<Result<number, unknown>>;

export type ShownPin =
  | { readonly tag: "Loading" }
  | { readonly tag: "Shown"; readonly pin: string }
  | { readonly tag: "Failed"; readonly message: string };
interface PinDisplay {
  readonly pin: Dynamic<ShownPin>;
  readonly regeneratePin: () => void;
}

/** Somebody's PIN, loaded at once; of several calls only the latest counts. */
export function pinDisplayState(load: PinCall, draw: PinCall): PinDisplay {
  const call = newRef(load);
  const pin = asyncRequestEach(call.dynamic).map((state): ShownPin => {
    if (state.tag !== "RequestDone") return { tag: "Loading" };
    const { contents: result } = state;
    if (!result.ok) return { tag: "Failed", message: translateText("views.pinEditionDialog.pinUndefined") };
    return { tag: "Shown", pin: String(result.value).padStart(pinLength, "0") };
  });
  return { pin, regeneratePin: () => call.write(draw) };
}

/** Shows a PIN, or why there is none yet. */
const showPin = (pin: Dynamic<ShownPin>): void =>
  dynWidgetWith(pin, (shown) => {
    switch (shown.tag) {
      case "Loading":
        return text(translateText("view.pinEditionDialog.gettingPIN"));
      case "Shown":
        return el("strong", [withClass("m-code")], () => text(shown.pin));
      case "Failed":
        return text(shown.message);
    }
  });

/** Made with the screen; the returned function shows the PIN, loaded anew each time. */
export const pinEditionDialog = (load: PinCall, draw: PinCall): (() => void) =>
  makeSimpleDialog((close) => {
    const { pin, regeneratePin } = pinDisplayState(load, draw);
    const changeLabel = translateText("views.pinEditionDialog.changePIN");
    const ask = confirmDialog();
    const askToChange = (): void =>
      ask({
        header: changeLabel,
        content: translateText("generic.sureAboutChanging"),
        accept: translateText("generic.yes"),
        cancel: translateText("generic.no"),
        testId: "PinDialog.change",
        yes: regeneratePin,
      });
    dialogSurface(() => {
      dialogTitle(() => text(translateText("views.pinEditionDialog.title")));
      dialogContent(() => showPin(pin));
      dialogActions(() => {
        dialogButton(withFieldId("PinDialog.close", close), [], () => text(translateText("generic.close")));
        dialogButton(withFieldId("PinDialog.change", askToChange), [], () => text(changeLabel));
      });
    });
  });
