import type { Prop } from "../fennic/dom/builder.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { GlobalInfo } from "./globalInfo.ts";

/** What stands at the start of the toolbar; `Back` runs the page's own `navigationButtonClicked`. */
export type ToolbarButton = "Logo" | "Navigation" | "Back";

export interface ToolbarSettings {
  readonly title: Dynamic<string>;
  readonly button: Dynamic<ToolbarButton | undefined>;
  readonly navigationButtonClicked: () => void;
  readonly globalInfo: GlobalInfo;
  /** Stands between the button and the title. */
  readonly extraWidget: () => void;
  /** The page's actions and menus, at the end. */
  readonly extraButtons: () => void;
  readonly extraAttrsForButtonsSection: readonly Prop[];
  /** Below the toolbar's main line, such as tabs. */
  readonly extraRows: () => void;
}
const nothing = (): void => {};
export const defaultToolbar = (globalInfo: GlobalInfo): ToolbarSettings => ({
  title: constDyn(""),
  button: constDyn("Navigation"),
  navigationButtonClicked: nothing,
  globalInfo,
  extraWidget: nothing,
  extraButtons: nothing,
  extraAttrsForButtonsSection: [],
  extraRows: nothing,
});

/** What a screen returns to be shown. */
export interface PageLayout {
  readonly body: () => void;
  readonly toolbar: ToolbarSettings | undefined;
  /** The delivery map stands beside the page. */
  readonly displayMap: boolean;
}
interface PageParts {
  readonly body: () => void;
  readonly toolbar: ToolbarSettings;
}
export const pageWithToolbar = ({ body, toolbar }: PageParts): PageLayout => ({ body, toolbar, displayMap: false });
export const pageWithToolbarAndMap = ({ body, toolbar }: PageParts): PageLayout => ({
  body,
  toolbar,
  displayMap: true,
});
export const pageWithoutToolbar = (body: () => void): PageLayout => ({ body, toolbar: undefined, displayMap: false });
