import { text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { whenDyn } from "../fennic/dom/dynWidget.ts";
import { withClass } from "../fennic/dom/props.ts";
import { combine, combineAll } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { PlainKey } from "../i18n/keys.ts";
import { translateText } from "../i18n/texts.ts";
import { withFieldId } from "./action.ts";
import { testIdAttr } from "./attributes.ts";
import { leadingIcon, mdcButton, noButtonIcons } from "./buttons.ts";
import { listDivider } from "./elements.ts";
import { filler } from "./fixedFooter.ts";
import type { Icon } from "./icons.ts";
import { toolbarLabelledButton } from "./toolbar.ts";
import { moreMenu, toolbarMenuItem } from "./toolbarMenu.ts";

interface Action {
  readonly label: PlainKey;
  /** For outside test drivers. */
  readonly testId: string;
  readonly isAvailable: Dynamic<boolean>;
  readonly run: () => void;
}
/** Something that staff can do on a page, from its toolbar. */
export interface PageAction extends Action {
  readonly icon: Icon;
  /** What the usage statistics call it. */
  readonly analyticsId: string;
  /** A button of its own, a "WideToolbar" one only from 768 pixels on. All others are entries of the menu "More". */
  readonly place?: "Toolbar" | "WideToolbar";
}
/** The same from its footer. The next step has an icon, and stands at the right, under the thumb. */
export interface FooterAction extends Action {
  readonly place: "Footer";
  readonly icon?: Icon;
  readonly fieldId?: string;
  readonly analyticsId?: string;
  readonly props?: readonly Prop[];
}
/** All that staff can do on a page, in groups that the menu divides by lines. */
export type ActionTable = readonly (readonly (PageAction | FooterAction)[])[];

type LogAnalytics = (event: string) => void;

const logged =
  (logAnalytics: LogAnalytics, { analyticsId, run }: PageAction | FooterAction) =>
  (): void => {
    if (analyticsId !== undefined) logAnalytics(analyticsId);
    run();
  };

const isAnyAvailable = (actions: readonly Action[]): Dynamic<boolean> =>
  combineAll(actions.map(({ isAvailable }) => isAvailable)).map((all) => all.includes(true));

const both = (a: Dynamic<boolean>, b: Dynamic<boolean>): Dynamic<boolean> =>
  combine(a, b, (one, other) => one && other);

/** Buttons of the toolbar for those actions that are available. */
function actionButtons(logAnalytics: LogAnalytics, actions: readonly PageAction[]): void {
  for (const one of actions) {
    const { label, icon, testId, isAvailable } = one;
    const action = logged(logAnalytics, one);
    whenDyn(isAvailable, () => toolbarLabelledButton({ label: translateText(label), icon, testId, action }));
  }
}

/** The menu "More" of the toolbar, while it has an entry. */
export function actionMenu(
  testId: string,
  logAnalytics: LogAnalytics,
  ...groups: readonly (readonly PageAction[])[]
): void {
  whenDyn(isAnyAvailable(groups.flat()), () =>
    moreMenu(testId, () => {
      for (const [i, group] of groups.entries()) {
        const above = groups.slice(0, i).flat();
        if (above.length > 0) whenDyn(both(isAnyAvailable(above), isAnyAvailable(group)), listDivider);
        for (const one of group) {
          const { label, icon, testId: id, isAvailable } = one;
          const action = logged(logAnalytics, one);
          whenDyn(isAvailable, () => toolbarMenuItem({ testId: id, label: translateText(label), icon, action }));
        }
      }
    }),
  );
}

interface ActionToolbar {
  readonly menuId: string;
  /** The window is at least 768 pixels wide. */
  readonly isTablet: Dynamic<boolean>;
  readonly logAnalytics: LogAnalytics;
}
/** The table's buttons and menu for the end of the toolbar. */
export function actionToolbar({ menuId, isTablet, logAnalytics }: ActionToolbar, table: ActionTable): void {
  const isNarrow = isTablet.map((isWide) => !isWide);
  const onlyWhen = (condition: Dynamic<boolean>, action: PageAction): PageAction => ({
    ...action,
    isAvailable: both(condition, action.isAvailable),
  });
  const buttons = table.flat().flatMap((one) => {
    if (one.place === "WideToolbar") return onlyWhen(isTablet, one);
    return one.place === "Toolbar" ? one : [];
  });
  const entries = table.map((group) =>
    group.flatMap((one) => {
      if (one.place === "WideToolbar") return onlyWhen(isNarrow, one);
      return one.place === undefined ? one : [];
    }),
  );
  actionButtons(logAnalytics, buttons);
  actionMenu(menuId, logAnalytics, ...entries.filter(({ length }) => length > 0));
}

const inFooter = (table: ActionTable): readonly FooterAction[] =>
  table.flat().flatMap((one) => (one.place === "Footer" ? one : []));
export const hasFooterAction = (table: ActionTable): Dynamic<boolean> => isAnyAvailable(inFooter(table));

/** The table's buttons for a fixed footer. */
export function actionFooter(logAnalytics: LogAnalytics, table: ActionTable): void {
  const actions = inFooter(table);
  const button = (one: FooterAction): void => {
    const { label, icon, fieldId = "", testId, props = [], isAvailable } = one;
    const look = icon ? [withClass("mdc-button--raised")] : [];
    const options = {
      icons: icon ? leadingIcon(icon) : noButtonIcons,
      props: [testIdAttr(testId), ...look, ...props],
    };
    whenDyn(isAvailable, () =>
      mdcButton(withFieldId(fieldId, logged(logAnalytics, one)), options, () => text(translateText(label))),
    );
  };
  actions.filter(({ icon }) => !icon).forEach(button);
  filler();
  actions.filter(({ icon }) => icon).forEach(button);
}
