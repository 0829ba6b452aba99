/*
 * Provides the elements that pages are put together from, each with a fixed tag and its CSS
 * classes. A maker takes the caller's props, if there are any, and a function that builds the
 * content, whose result it hands back; so calls nest just as the elements do. A few functions at
 * the end of their groups build something complete from these parts. No state is kept here.
 */
import { el, elPlain, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attr, attrs, withClass } from "../fennic/dom/props.ts";
import { elementMaker } from "../form/formLayout.ts";
import type { ElementMaker } from "../form/formLayout.ts";
import { mdcIndeterminateProgress } from "../form/mdcProgress.ts";

/**
 * Gives a maker attributes of its own while keeping both ways to call it, with props or with the
 * content alone. The own ones come first, so that a caller's attribute of the same name, applied
 * later, wins. The content is in `second` exactly when `first` is a list, which the `!` relies on.
 */
const withOwnProps =
  (maker: ElementMaker, ...own: readonly Prop[]): ElementMaker =>
  <T>(first: readonly Prop[] | (() => T), second?: () => T): T =>
    typeof first === "function" ? maker(own, first) : maker([...own, ...first], second!);

// Page
export const layoutRoot = elementMaker("div", "layout-root");
export const layoutRootContent = elementMaker("div", "layout-root__content");
export const contentWrapper = elementMaker("div", "content-wrapper");
/**
 * With `attr("id", "other")` from a caller, the element has that id but still the role `main`.
 */
export const mainContent = withOwnProps(
  elementMaker("main", "content-wrapper__main"),
  attrs({ id: "main-content", role: "main" }),
);
export const contentGutter = elementMaker("div", "content-gutter");
export const container = elementMaker("div", "container");
export const containerSection = elementMaker("div", "container__section");
/** The main content of most pages: one column in the middle. */
export const pageColumn = <T>(body: () => T): T =>
  mainContent([withClass("background")], () => container([withClass("container--limited")], body));
export const section = elementMaker("div", "section");
export const sectionHeader = elementMaker("h2", "section-header");

// Texts
export const headlinePrimary = elementMaker("h1", "headline-primary");
export const headline5 = elementMaker("h2", "mdc-typography--headline5");
export const paragraph = elementMaker("p", "");
export const hint = elementMaker("span", "u-text-hint u-va-middle");
export const plainDiv = elementMaker("div", "");
export const plainSpan = elementMaker("span", "");
export const lineBreak = (): void => elPlain("br");

// Lists; what can be touched in them stands in `listItems.ts`
export const mdcList = elementMaker("ul", "mdc-list list");
/**
 * Looks like `mdcList`, for lines that aren't `li` elements: HTML allows no labels or plain blocks
 * directly in a `ul`.
 */
export const mdcListDiv = elementMaker("div", "mdc-list list");
export const listGroup = elementMaker("div", "mdc-list-group");
export const listGroupSubheader = elementMaker("h2", "mdc-list-group__subheader");
export const listDivider = (): void => el("hr", [withClass("mdc-list-divider")]);
export const listItem = elementMaker("li", "mdc-list-item list__item");
/**
 * As a label, it passes a click anywhere on the line to the control inside it.
 */
export const listItemLabel = elementMaker("label", "mdc-list-item list__item");
export const listItemDiv = elementMaker("div", "mdc-list-item list__item");
export const listItemText = elementMaker("span", "mdc-list-item__text");
export const listItemSecondaryText = elementMaker("div", "mdc-list-item__secondary-text");
export const listItemMeta = elementMaker("div", "mdc-list-item__meta");
export const listItemGraphic = elementMaker("div", "mdc-list-item__graphic");
export const listRow = elementMaker("div", "list__row");
export const listRowLabel = elementMaker("label", "list__row");
export const listCol = elementMaker("div", "list__col");
export const listColMain = elementMaker("div", "list__col list__col--main");
/**
 * A label, so that the whole column works the switch and not just the switch itself.
 */
export const listColSwitch = elementMaker("label", "list__col list__col--switch");
export const listColCheckboxLabel = elementMaker("label", "list__col list__col--checkbox");
/**
 * For a line that is a label already, as `listItemLabel` is. Labels mustn't be nested, so
 * `listColCheckboxLabel` fits only where the line is something else.
 */
export const listColCheckbox = elementMaker("div", "list__col list__col--checkbox");
export const listContent = elementMaker("div", "list__content");
export const listStatus = elementMaker("div", "list__status");

// Cards
export const card = elementMaker("div", "mdc-card card");
export const cardHeader = elementMaker("div", "card__header");
export const cardTitle = elementMaker("div", "card__title");
export const cardText = elementMaker("div", "card__text");
export const cardHeaderStatusIcon = elementMaker("div", "card__header-status-icon");
export const cardBody = elementMaker("div", "card__body");

/** Somebody's initials on a disc, with the whole name as its title. */
export const avatar = (initials: string, title: string): void =>
  el("div", [withClass("avatar"), attr("title", title)], () =>
    el("div", [withClass("avatar__initials")], () => text(initials)),
  );

/** Stands for a page that isn't there yet. */
export const loadingIndicator = (caption: string): void =>
  container([withClass("container--limited")], () =>
    el("figure", [withClass("loading-progress")], () => {
      mdcIndeterminateProgress();
      lineBreak();
      // Within the `figure`, this caption also says what the progress above it stands for.
      el("figcaption", [], () => text(caption));
    }),
  );
