import { text } from "../fennic/dom/builder.ts";
import { whenDyn } from "../fennic/dom/dynWidget.ts";
import { withClass } from "../fennic/dom/props.ts";
import type { Call } from "../fennic/call.ts";
import { combine } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { mdcIndeterminateProgress } from "../form/mdcProgress.ts";
import { translateText } from "../i18n/texts.ts";
import { disabledWhen } from "./attributes.ts";
import { leadingIcon, mdcButton, mdcTextButton } from "./buttons.ts";
import { alwaysTrue, fixedFooter } from "./fixedFooter.ts";
import { iconCheck } from "./icons.ts";

interface SaveFooterOptions {
  readonly cancel: () => void;
  readonly save: Call;
  /** Not before all is there that a save would replace. */
  readonly canSave: Dynamic<boolean>;
}
/** The footer of a page that edits something. It stands beside the page's main content, not in it. */
export const saveFooter = ({ cancel, save: { run, isRunning }, canSave }: SaveFooterOptions): void =>
  fixedFooter(alwaysTrue, "SpaceBetween", () => {
    whenDyn(isRunning, mdcIndeterminateProgress);
    mdcTextButton(cancel, [], () => text(translateText("generic.cancel")));
    const isDisabled = combine(canSave, isRunning, (can, runs) => !can || runs);
    const props = [withClass("mdc-button--raised"), disabledWhen(isDisabled)];
    mdcButton(run, { icons: leadingIcon(iconCheck), props }, () => text(translateText("generic.save")));
  });
