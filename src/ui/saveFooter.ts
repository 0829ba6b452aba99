import { text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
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
  /** On the button that saves; "Save" unless given. */
  readonly confirm?: string;
  readonly confirmProps?: readonly Prop[];
  readonly cancelProps?: readonly Prop[];
}
/** The footer of a page that edits something. It stands beside the page's main content, not in it. */
export function saveFooter(options: SaveFooterOptions): void {
  const { cancel, canSave, confirm = translateText("generic.save"), confirmProps = [], cancelProps = [] } = options;
  const { run, isRunning } = options.save;
  fixedFooter(alwaysTrue, "SpaceBetween", () => {
    whenDyn(isRunning, mdcIndeterminateProgress);
    mdcTextButton(cancel, cancelProps, () => text(translateText("generic.cancel")));
    const isDisabled = combine(canSave, isRunning, (can, runs) => !can || runs);
    const props = [withClass("mdc-button--raised"), disabledWhen(isDisabled), ...confirmProps];
    mdcButton(run, { icons: leadingIcon(iconCheck), props }, () => text(confirm));
  });
}
