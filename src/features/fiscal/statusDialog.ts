import type { Result } from "../../core/result.ts";
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { attr, dynAttr, withClass, withClassWhen } from "../../fennic/dom/props.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { mdcIndeterminateProgress } from "../../form/mdcProgress.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalTaskError, FiscalTaskResult } from "../../printers/outcome.ts";
import { withFieldId } from "../../ui/action.ts";
import { disabledWhen } from "../../ui/attributes.ts";
import { dialogButton } from "../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogSurface, dialogTitle } from "../../ui/dialog.ts";
import { plainDiv } from "../../ui/elements.ts";
import { icon } from "../../ui/icon.ts";
import { iconError } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import "./fiscal.css";

export type FiscalOutcome = Result<FiscalTaskResult, FiscalTaskError>;

/** An action and what has become of it so far. */
export interface FiscalRun {
  readonly title: string;
  readonly status: Dynamic<string>;
  /** Of the last run, also while the next one is under way. */
  readonly outcome: Dynamic<FiscalOutcome | undefined>;
  readonly isRunning: Dynamic<boolean>;
  readonly start: () => void;
}

export const outcomeRow = (mark: Icon, content: () => void, hasFailed = false): void =>
  el("div", [withClass("fiscal-outcome"), withClassWhen(hasFailed, "fiscal-outcome--failed")], () => {
    icon(mark);
    plainDiv(content);
  });

function failureRow({ message, error }: FiscalTaskError): void {
  const detail = (): void => el("div", [withClass("fiscal-outcome__detail")], () => text(error));
  const content = (): void => {
    text(message);
    if (error !== "" && error !== message) detail();
  };
  outcomeRow(iconError, content, true);
}

/** What the fiscal device is doing, and what came of it. */
export function fiscalStatusDialog({ title, status, outcome, isRunning, start }: FiscalRun, close: () => void): void {
  const failure = outcome.map((last) => (last && !last.ok ? last.error : undefined));
  const isBusy = combine(isRunning, outcome, (runs, last) => runs || last === undefined);
  dialogSurface(() => {
    dialogTitle(() => dynText(failure.map((last) => last?.title ?? title)));
    dialogContent(
      [withClass("fiscal-status"), attr("role", "status"), dynAttr("aria-busy", isBusy.map(String))],
      () => {
        whenDyn(isBusy, mdcIndeterminateProgress);
        dynWidgetWith(outcome, (last) => {
          if (!last) plainDiv(() => dynText(status));
          else if (!last.ok) failureRow(last.error);
          else if (last.value.tag === "ResultContent") last.value.content();
        });
      },
    );
    dialogActions(() => {
      dynWidgetWith(failure, (last) => {
        if (!last) return;
        const { otherwise } = last;
        if (otherwise) {
          const choose = (): void => {
            otherwise.choose();
            start();
          };
          dialogButton(withFieldId(otherwise.testId, choose), [disabledWhen(isRunning)], () => text(otherwise.label));
        }
        // What can't be undone isn't the obvious next step.
        const tryAgain = [disabledWhen(isRunning), withClassWhen(!otherwise, "mdc-button--raised")];
        dialogButton(withFieldId("Fiscalization.runAction", start), tryAgain, () =>
          text(translateText("generic.tryAgain")),
        );
      });
      dialogButton(close, [disabledWhen(outcome.map((last) => last === undefined))], () =>
        text(translateText("generic.close")),
      );
    });
  });
}
