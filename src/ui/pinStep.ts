import { translateText } from "../i18n/texts.ts";
import { pinEntryDialog } from "./pinEntryDialog.ts";

interface PinStep {
  /** Runs the action; on an account that several people share, with the PIN that one of them enters first. */
  readonly start: () => void;
  /** After the backend has refused the PIN: asks for another one, and runs the action again. */
  readonly refused: () => void;
}

/** Made with the page: mounts the dialog that asks. */
export function pinStep(isSharedAccount: boolean, action: (pin: number | undefined) => void): PinStep {
  const ask = pinEntryDialog();
  return {
    start: () => (isSharedAccount ? ask({ initialErrorToShow: undefined, action }) : action(undefined)),
    refused: () => ask({ initialErrorToShow: translateText("views.newOrder.authorizationFailed"), action }),
  };
}
