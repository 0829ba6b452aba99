/*
 * Lets staff choose which of a restaurant's dishes go to a receiver such as a printer, and counts
 * the chosen ones. `newDishSelection` waits for the saved record and the menu, then turns them
 * once into a tab of refs for each side of the business. `dishSelectionPage` shows those refs, and
 * ticks write straight into them. For saving, `chosenDishes` reads the same refs back into rules
 * and joins them with what the record holds for other restaurants. A dish that the record doesn't
 * know yet counts as chosen, in the editor as in the number.
 */
import "./dishSelection.css";
import { onCleanup } from "../core/environment.ts";
import { SortedMap } from "../core/sortedMap.ts";
import type { MenuEntityId } from "../core/uuid.ts";
import type { Call } from "../fennic/call.ts";
import { newChoiceRef } from "../fennic/choiceRef.ts";
import { text } from "../fennic/dom/builder.ts";
import { dynWidgetFor, whenDyn } from "../fennic/dom/dynWidget.ts";
import { withClass } from "../fennic/dom/props.ts";
import { combine, constDyn, onceJustDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { focusRef, newRef } from "../fennic/ref.ts";
import type { Lens, Ref } from "../fennic/ref.ts";
import { checkboxInput } from "../form/fieldOperations.ts";
import { mdcCheckbox } from "../form/mdcCheckbox.ts";
import { currentLocale } from "../i18n/locale.ts";
import { translateText } from "../i18n/texts.ts";
import { RestaurantId } from "../model/ids.ts";
import { allSelectionFulfillments, SelectionFulfillment } from "../model/kitchen/productSelection.ts";
import type { KnownEntities, ProductSelection } from "../model/kitchen/productSelection.ts";
import { categoryExplicitlyIncluded, productExplicitlyIncluded } from "../model/kitchen/selectItems.ts";
import type { ProductSelectionSource } from "../model/kitchen/selectItems.ts";
import {
  catalogueViewCategoryIds,
  catalogueViewProductIds,
  categoriesWithProducts,
  categoryProductCount,
} from "../model/menu/categoriesWithProducts.ts";
import type { CatalogueView } from "../model/menu/categoriesWithProducts.ts";
import type { MenuStore } from "../stores/menuStore.ts";
import { mdcTextButton } from "./buttons.ts";
import {
  listColCheckbox,
  listGroup,
  listGroupSubheader,
  listItemLabel,
  listItemSecondaryText,
  listItemText,
  mdcListDiv,
  plainSpan,
  listColMain,
  pageColumn,
} from "./elements.ts";
import type { GlobalInfo } from "./globalInfo.ts";
import { defaultToolbar, pageWithToolbar } from "./pageLayout.ts";
import type { PageLayout } from "./pageLayout.ts";
import { pageTabs } from "./pageTabs.ts";
import { expandButton } from "./rowButtons.ts";
import { saveFooter } from "./saveFooter.ts";

/** Which of a restaurant's dishes a printer or the kitchen display gets. S is the record that holds the choice. */
export interface DishChoice<S> {
  /**
   * Reads the rules out of an S. The code here never looks into an S itself, so any kind of record
   * will do that has such a source.
   */
  readonly source: ProductSelectionSource<S>;
  /** Undefined until it is known. */
  readonly selection: Dynamic<S | undefined>;
  readonly menuStore: Pick<MenuStore, "menusFull">;
  readonly restaurantId: RestaurantId;
}

/**
 * Stands in where a menu is needed but hasn't arrived.
 */
const noDishes: CatalogueView = { categories: [] };
/**
 * Neither field depends on S, so `never` does here and a choice of any S can be passed.
 */
type Place = Pick<DishChoice<never>, "menuStore" | "restaurantId">;
/**
 * Undefined while the store has no menu for the restaurant. The locale is read once, at the call,
 * and not anew with each menu.
 */
function dishesOf({ menuStore, restaurantId }: Place): Dynamic<CatalogueView | undefined> {
  const locale = currentLocale();
  return menuStore.menusFull.map((menus) => {
    const menu = menus.get(restaurantId);
    return menu && categoriesWithProducts(locale, menu.catalogue);
  });
}

/** How many dishes are chosen; one that is chosen for dine-in and for all other orders counts twice. */
export function countSelectedProducts<S extends {}>(choice: DishChoice<S>): Dynamic<number> {
  const { source, selection, restaurantId } = choice;
  const isHere = ({ restaurant }: { readonly restaurant: RestaurantId }): boolean => restaurant === restaurantId;
  // A missing menu is taken as an empty one, so the rules are counted without waiting for it; a
  // missing choice gives 0.
  return combine(selection, dishesOf(choice), (chosen, view = noDishes) => {
    if (!chosen) return 0;
    const rules = source.products(chosen).filter(isHere);
    const counts = rules.map((rule) => (rule.tag === "SingleProduct" ? 1 : categoryProductCount(view, rule.category)));
    const others = [...source.packagingContainers(chosen), ...source.otherProducts(chosen)].filter(isHere);
    const saved = { source, selection: chosen };
    const added = [...catalogueViewProductIds(view)].filter(
      (id) => !productExplicitlyIncluded(saved, restaurantId, id),
    );
    // The new dishes have no rule yet but are on in both tabs, hence twice. One single dish, a
    // category of 4, one rule for packaging and one new dish give 1 + 4 + 1 + 2 = 8.
    return counts.reduce((sum, count) => sum + count, others.length + 2 * added.length);
  });
}

// What is being edited

interface ProductSelectionEntry {
  readonly id: MenuEntityId;
  readonly name: string;
  readonly enabled: Ref<boolean>;
}
/**
 * `enabled`, `indeterminate` and the `enabled` of each product all look at one set of chosen ids,
 * so a write through one of them shows in the others without any syncing.
 */
interface CategorySelection {
  readonly id: MenuEntityId;
  readonly name: string;
  /** Whether any of its products is on. Writes to all of them. */
  readonly enabled: Ref<boolean>;
  /** Some products are on, but not all. */
  readonly indeterminate: Dynamic<boolean>;
  /**
   * Belongs to the page alone: it starts closed and no rule is made of it.
   */
  readonly expanded: Ref<boolean>;
  readonly products: readonly ProductSelectionEntry[];
  /** The products that are off are listed below the others. */
  readonly additionalProducts: Ref<boolean>;
}
/** The orders that a choice is for. */
interface Side {
  readonly restaurant: RestaurantId;
  readonly fulfillmentMethod: SelectionFulfillment;
}
/**
 * The tab itself stays as it was built. What changes while somebody edits are the refs in it,
 * which is why `chosenDishes` can read them at any later time.
 */
interface DishSelectionTab {
  readonly side: Side;
  readonly categoryInfos: readonly CategorySelection[];
  readonly packagingContainersEnabled: Ref<boolean>;
  /** For lines of an order that the menu doesn't know. */
  readonly otherProductsEnabled: Ref<boolean>;
}
type DishSelectionTabs = ReadonlyMap<SelectionFulfillment, DishSelectionTab>;

/**
 * A record together with what reads it, the form in which `categoryExplicitlyIncluded` and
 * `productExplicitlyIncluded` take it.
 */
interface Saved<S> {
  readonly source: ProductSelectionSource<S>;
  readonly selection: S;
}
type Ids = ReadonlySet<MenuEntityId>;
/**
 * Sees one id in a set as a yes or no. Setting makes a new set, since the current one may be the
 * very set of all products of the category: changed in place, it would shift what counts as
 * complete. Adding an id that is in already leaves the same members.
 */
const membership = (id: MenuEntityId): Lens<Ids, boolean> => ({
  get: (ids) => ids.has(id),
  set: (ids, isIn) => new Set(isIn ? [...ids, id] : [...ids].filter((other) => other !== id)),
});

/**
 * Turns the saved rules into what one tab edits. It reads the record only while building, so later
 * changes of the record don't reach the refs.
 */
function selectionTab<S>(saved: Saved<S>, side: Side, { categories }: CatalogueView): DishSelectionTab {
  const { source, selection } = saved;
  const { restaurant, fulfillmentMethod } = side;
  /** Rules without a fulfilment hold for both sides. */
  const applies = (rule: { readonly [K in keyof Side]: Side[K] | undefined }): boolean =>
    rule.restaurant === restaurant && (rule.fulfillmentMethod ?? fulfillmentMethod) === fulfillmentMethod;
  // A rule without a fulfilment passes for both tabs. `productRules` writes the side into each
  // rule, so such a rule comes back from saving as two, one for each side.
  const rules = source.products(selection).filter(applies);
  const additional = source.additionalProducts(selection).filter(applies);
  // A category is on as a whole by its own rule or because it is new to the record. The rules of
  // single dishes are looked at only if neither holds.
  const isWhole = (category: MenuEntityId): boolean =>
    rules.some((rule) => rule.tag === "EveryProductFromCategory" && rule.category === category) ||
    !categoryExplicitlyIncluded(saved, restaurant, category);
  // Without the second condition a dish added to the menu later would start unticked, and nobody
  // would get it until somebody noticed.
  const isOn = (product: MenuEntityId): boolean =>
    rules.some((rule) => rule.tag === "SingleProduct" && rule.product === product) ||
    !productExplicitlyIncluded(saved, restaurant, product);
  return {
    side,
    categoryInfos: categories.map(({ id, name, products }) => {
      const all: Ids = new Set(products.map((product) => product.id));
      // The only state behind the boxes of a category. With 1 of 3 dishes in it, `enabled` is true
      // and `indeterminate` too; writing true puts in all 3, writing false leaves none. In a
      // category without dishes the full set is empty as well, so its box stays off whatever is
      // written.
      const chosen = newRef(isWhole(id) ? all : new Set([...all].filter(isOn)));
      return {
        id,
        name,
        enabled: focusRef({ get: ({ size }) => size > 0, set: (_, areOn) => (areOn ? all : new Set()) }, chosen),
        indeterminate: chosen.dynamic.map(({ size }) => size > 0 && size < all.size),
        expanded: newRef(false),
        products: products.map((product) => ({
          id: product.id,
          name: product.translatedName,
          enabled: focusRef(membership(product.id), chosen),
        })),
        additionalProducts: newRef(additional.some(({ category }) => category === id)),
      };
    }),
    packagingContainersEnabled: newRef(source.packagingContainers(selection).some(applies)),
    otherProductsEnabled: newRef(source.otherProducts(selection).some(applies)),
  };
}

/**
 * The way back from the boxes to rules, as they stand at the call. A category with nothing chosen
 * gives no rule.
 */
function productRules(category: CategorySelection, side: Side): readonly ProductSelection[] {
  const { id, enabled, indeterminate, products } = category;
  // On and not partly on means that every dish is chosen. One rule for the category then replaces
  // those of its dishes, and when it is read again it covers whatever the category holds by then.
  // With 2 of 3 chosen, there are two rules for single dishes instead.
  if (enabled.read() && !indeterminate.read()) return [{ tag: "EveryProductFromCategory", category: id, ...side }];
  const chosen = products.filter((product) => product.enabled.read());
  return chosen.map((product) => ({ tag: "SingleProduct", product: product.id, ...side }));
}

/** All that a `ProductSelectionSource` reads. */
type ChosenDishes = {
  /**
   * Turns each reading function into its result. A function added to `ProductSelectionSource`
   * therefore fails to compile in `chosenDishes` until that delivers its part, too.
   */
  readonly [K in keyof ProductSelectionSource<never>]: ReturnType<ProductSelectionSource<never>[K]>;
};
interface DishSelection<S> {
  /** Empty until the menu and the choice are there. What changes in them later leaves alone what is being edited. */
  readonly tabsD: Dynamic<DishSelectionTabs>;
  /** What is ticked, followed by what the record holds for other restaurants. */
  readonly chosenDishes: (current: S) => ChosenDishes;
}

/**
 * Has to run where `onCleanup` can register, as it may still be waiting when its surroundings go
 * away.
 */
export function newDishSelection<S extends {}>(choice: DishChoice<S>): DishSelection<S> {
  const { source, selection, restaurantId: restaurant } = choice;
  const dishes = dishesOf(choice);
  const tabs = newRef<DishSelectionTabs>(new Map());
  // Has a value only when both are there, since a tab can't be built from one of them.
  const start = combine(selection, dishes, (saved, view) => saved && view && { saved, view });
  const stopWaiting = onceJustDyn(({ saved, view }) => {
    const tab = (fulfillmentMethod: SelectionFulfillment): DishSelectionTab =>
      selectionTab({ source, selection: saved }, { restaurant, fulfillmentMethod }, view);
    // Both tabs are written at once and from the same record and menu, so a reader finds either
    // none or both.
    tabs.write(new Map(allSelectionFulfillments.map((side) => [side, tab(side)])));
  }, start);
  // For a page that is left before the menu or the choice has arrived.
  onCleanup(stopWaiting);

  // `current` is the record at the time of saving, which may be newer than the one that the tabs
  // were built from. Rules of other restaurants are taken from it as they are; those of this
  // restaurant are replaced entirely by what the tabs say. With no tabs yet, that would be by
  // nothing.
  function chosenDishes(current: S): ChosenDishes {
    const withOthers = <T extends Pick<Side, "restaurant">>(
      rulesOf: (tab: DishSelectionTab) => readonly T[],
      before: readonly T[],
    ): readonly T[] => [
      ...[...tabs.read().values()].flatMap(rulesOf),
      ...before.filter((rule) => rule.restaurant !== restaurant),
    ];
    // A dish that was unticked leaves no rule behind. Only its id among the known ones tells it
    // from a dish that came later, which would be on.
    const withKnown = (before: KnownEntities, known: Ids): KnownEntities =>
      new SortedMap(RestaurantId, [...before, [restaurant, known]]);
    const view = dishes.read() ?? noDishes;
    return {
      products: withOthers(
        ({ side, categoryInfos }) => categoryInfos.flatMap((category) => productRules(category, side)),
        source.products(current),
      ),
      otherProducts: withOthers(
        ({ side, otherProductsEnabled: on }) => (on.read() ? [{ tag: "EveryOtherProduct", ...side }] : []),
        source.otherProducts(current),
      ),
      packagingContainers: withOthers(
        ({ side, packagingContainersEnabled: on }) => (on.read() ? [{ tag: "EveryPackagingContainer", ...side }] : []),
        source.packagingContainers(current),
      ),
      additionalProducts: withOthers(
        ({ side, categoryInfos }) =>
          categoryInfos
            .filter(({ additionalProducts }) => additionalProducts.read())
            .map(({ id: category }) => ({ tag: "AdditionalProductsInPrintedOrder", category, ...side })),
        source.additionalProducts(current),
      ),
      includedCategories: withKnown(source.includedCategories(current), catalogueViewCategoryIds(view)),
      includedProducts: withKnown(source.includedProducts(current), catalogueViewProductIds(view)),
    };
  }
  return { tabsD: tabs.dynamic, chosenDishes };
}

// The page

interface DishSelectionPage {
  readonly globalInfo: GlobalInfo;
  readonly title: string;
  readonly heading: string;
  /**
   * The page shows and changes the tabs but doesn't turn them into rules: that is left to whoever
   * provides `save`. So it needs no S.
   */
  readonly dishes: Pick<DishSelection<never>, "tabsD">;
  /** The line that lists a category's dishes below the others when they are off. */
  readonly atTheBottom: { readonly title: string; readonly description: string; readonly isOffered: Dynamic<boolean> };
  /** Names the line for packaging, where packaging can be chosen. */
  readonly packagingContainers?: string;
  readonly save: Call;
  /** Back to the page before. */
  readonly exit: () => void;
}

interface SelectionLine {
  readonly classes: string;
  readonly enabled: Ref<boolean>;
  readonly indeterminate?: Dynamic<boolean>;
}
/** A touch anywhere on the line ticks its box. */
const selectionLine = ({ classes, enabled, ...box }: SelectionLine, columns: () => void): void =>
  listItemLabel([withClass("dish-line"), withClass(classes)], () => {
    // `box` holds `indeterminate` only if the line was given one; a line for a single dish passes
    // none.
    listColCheckbox(() => mdcCheckbox({ ...box, field: checkboxInput(enabled) }));
    columns();
  });
const selectionTopLine = (name: string, enabled: Ref<boolean>): void =>
  selectionLine({ classes: "dish-line--category", enabled }, () => listColMain(() => text(name)));
const productSelectionLine = ({ name, enabled }: ProductSelectionEntry): void =>
  selectionLine({ classes: "dish-line--sub", enabled }, () => listColMain(() => text(name)));

function categorySelectionLine(category: CategorySelection, { atTheBottom }: DishSelectionPage): void {
  const { name, enabled, indeterminate, expanded, products, additionalProducts } = category;
  selectionLine({ classes: "dish-line--category", enabled, indeterminate }, () => {
    listColMain(() => text(name));
    expandButton(expanded.dynamic, () => expanded.modify((isOpen) => !isOpen));
  });
  const { title, description, isOffered } = atTheBottom;
  // Offered only while something in the category is off: with 2 of 5 dishes on or with none, but
  // not with all 5. Hiding the line doesn't reset its tick.
  const hasOthers = combine(enabled.dynamic, indeterminate, isOffered, (on, some, can) => can && (!on || some));
  // The lines of the dishes exist only while the category is open. Their ticks live in the refs,
  // so closing it loses nothing.
  whenDyn(expanded.dynamic, () => {
    products.forEach(productSelectionLine);
    whenDyn(hasOthers, () =>
      selectionLine({ classes: "dish-line--sub dish-line--bottom", enabled: additionalProducts }, () =>
        listColMain(() => {
          listItemText(() => text(title));
          listItemSecondaryText(() => text(description));
        }),
      ),
    );
  });
}

function dishList(tab: DishSelectionTab, page: DishSelectionPage): void {
  const { categoryInfos, otherProductsEnabled, packagingContainersEnabled } = tab;
  // Writing to a category reaches all its dishes. The choice to list the others at the bottom
  // isn't among these, so the two buttons leave it as it is.
  const all = [...categoryInfos.map(({ enabled }) => enabled), otherProductsEnabled, packagingContainersEnabled];
  const setAll = (name: string, areOn: boolean): void =>
    mdcTextButton(
      () => all.forEach((enabled) => enabled.write(areOn)),
      [withClass("mdc-button--dense")],
      () => text(name),
    );
  listGroup([withClass("section")], () => {
    listGroupSubheader([withClass("dish-heading")], () => {
      plainSpan(() => text(page.heading));
      plainSpan([withClass("dish-heading__actions")], () => {
        setAll(translateText("generic.selectAll"), true);
        text(" / ");
        setAll(translateText("generic.unselectAll"), false);
      });
    });
    mdcListDiv([withClass("list-multiline")], () => {
      for (const category of categoryInfos) categorySelectionLine(category, page);
      // Without a name there is no line for packaging.
      if (page.packagingContainers !== undefined)
        selectionTopLine(page.packagingContainers, packagingContainersEnabled);
      selectionTopLine(translateText("views.newOrder.menu.other_"), otherProductsEnabled);
    });
  });
}

const selectionTabLabel = (side: SelectionFulfillment): string =>
  translateText(`views.settings.printing.tab.${side === "DineIn" ? "dineIn" : "takeawayAndDelivery"}`);

/** The page on which staff choose the dishes, for each side of the business apart. */
export function dishSelectionPage(page: DishSelectionPage): PageLayout {
  const { globalInfo, title, dishes, save, exit } = page;
  const tabRef = newChoiceRef(SelectionFulfillment, constDyn(allSelectionFulfillments), "DineIn");
  // Undefined until the tabs are built. Changing the side only picks another tab, so what was
  // ticked on the first one is still there on the way back.
  const shown = combine(dishes.tabsD, tabRef.currentChoice.dynamic, (tabs, side) => tabs.get(side));
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(title) },
    body() {
      pageColumn(() => {
        pageTabs(tabRef, SelectionFulfillment, selectionTabLabel);
        dynWidgetFor(shown, (tab) => dishList(tab, page));
      });
      // Saving before the tabs exist would drop this restaurant's rules, as `chosenDishes` would
      // find nothing ticked.
      saveFooter({ cancel: exit, save, canSave: dishes.tabsD.map(({ size }) => size > 0) });
    },
  });
}
