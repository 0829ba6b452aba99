import { parseDecimalInt } from "../core/number.ts";
import type { Result } from "../core/result.ts";
import { text } from "../fennic/dom/builder.ts";
import { inputValidValues, mdcTextInput, newInputState, setInputError } from "../fennic/dom/mdcTextInput.ts";
import type { InputValue } from "../fennic/dom/mdcTextInput.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { translateText, translateWith } from "../i18n/texts.ts";
import { withFieldId } from "./action.ts";
import { autofocus } from "./attributes.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, makeDialog } from "./dialog.ts";

export const pinLength = 3;

function readPin(entered: string): Result<number, string> {
  if (entered === "") return { ok: false, error: translateText("views.pinDialog.pinMustNotBeEmpty") };
  const value = parseDecimalInt(entered);
  if (value !== undefined && entered.length === pinLength) return { ok: true, value };
  return { ok: false, error: translateWith("views.pinDialog.pinMustBeNDigitsLong", { digits: `${pinLength}` }) };
}

export interface PinEntry {
  /** Why the last PIN was refused. */
  readonly initialErrorToShow: string | undefined;
  readonly action: (pin: number) => void;
}

/** Made with the screen; the returned function asks for a PIN. The dialog closes by itself once there is one. */
export const pinEntryDialog = (): ((entry: PinEntry) => void) =>
  makeDialog(({ initialErrorToShow, action }, close) => {
    const entered = newInputState<string, string>("");
    if (initialErrorToShow !== undefined) setInputError(entered, initialErrorToShow);
    const pin: InputValue<string, number> = entered.dynamic.map(({ result, visibility }) => ({
      result: result?.ok ? readPin(result.value) : result,
      visibility,
    }));
    let isOver = false;
    subscribeEvent((value) => {
      if (isOver) return;
      isOver = true;
      close();
      action(value);
    }, inputValidValues(pin));

    dialogSurface(() => {
      dialogTitle(() => text(translateWith("views.pinDialog.enterPin", { digits: `${pinLength}` })));
      dialogContent([(content) => autofocus(content.querySelector("input")!)], () =>
        mdcTextInput({
          label: translateText("views.pinDialog.pin"),
          fieldId: "PinDialog.pin",
          type: "password",
          inputMode: "numeric",
          text: entered,
          validation: pin,
        }),
      );
      dialogClose(withFieldId("PinDialog.cancel", close), translateText("generic.cancel"));
    });
  });
