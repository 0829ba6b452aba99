import { whenDyn } from "../fennic/dom/dynWidget.ts";
import { combineAll } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { PlainKey } from "../i18n/keys.ts";
import { translateText } from "../i18n/texts.ts";
import type { Icon } from "./icons.ts";
import { toolbarLabelledButton } from "./toolbar.ts";
import { moreMenu, toolbarMenuItem } from "./toolbarMenu.ts";

/** Something that staff can do on a page, from its toolbar. */
export interface PageAction {
  readonly label: PlainKey;
  readonly icon: Icon;
  /** For outside test drivers. */
  readonly testId: string;
  /** What the usage statistics call it. */
  readonly analyticsId: string;
  readonly isAvailable: Dynamic<boolean>;
  readonly run: () => void;
}
type LogAnalytics = (event: string) => void;

const logged =
  (logAnalytics: LogAnalytics, { analyticsId, run }: PageAction) =>
  (): void => {
    logAnalytics(analyticsId);
    run();
  };

/** Buttons of the toolbar for those actions that are available. */
export function actionButtons(logAnalytics: LogAnalytics, actions: readonly PageAction[]): void {
  for (const one of actions) {
    const { label, icon, testId, isAvailable } = one;
    const action = logged(logAnalytics, one);
    whenDyn(isAvailable, () => toolbarLabelledButton({ label: translateText(label), icon, testId, action }));
  }
}

/** The menu "More" of the toolbar, while it has an entry. */
export function actionMenu(testId: string, logAnalytics: LogAnalytics, actions: readonly PageAction[]): void {
  const hasEntry = combineAll(actions.map(({ isAvailable }) => isAvailable)).map((all) => all.includes(true));
  whenDyn(hasEntry, () =>
    moreMenu(testId, () => {
      for (const one of actions) {
        const { label, icon, testId: id, isAvailable } = one;
        const action = logged(logAnalytics, one);
        whenDyn(isAvailable, () => toolbarMenuItem({ testId: id, label: translateText(label), icon, action }));
      }
    }),
  );
}
