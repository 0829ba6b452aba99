import "../till.css";
import { onCleanup } from "../../../core/environment.ts";
import { noMoney } from "../../../core/money.ts";
import { equal, optional } from "../../../core/schema.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { dynWidgetWithUniq, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { dynClassUnless, dynClassWhen, onDomEvent, withClass } from "../../../fennic/dom/props.ts";
import { combine, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { deferredScope } from "../../../form/form.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { MenuSection } from "../../../model/menu/section.ts";
import type { TileLayout } from "../../../model/menu/tileSettings.ts";
import type { OrderSummary } from "../../../model/orders/phoneCall.ts";
import { plainDiv } from "../../../ui/elements.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { makeTile, selectableTilesGrid } from "../../../ui/tiles.ts";
import type { TilesGridItem, TileValue } from "../../../ui/tiles.ts";
import { hasFinePointer } from "../../../ui/windowSize.ts";
import type { Session } from "../../session.ts";
import { lastOrderBlock } from "./lastOrder.ts";
import type { LastOrderEnv } from "./lastOrder.ts";
import { productGrid, productsOfSections, productTiles } from "./productTiles.ts";
import type { ProductTilesEnv } from "./productTiles.ts";
import { MenuPanelChoice, sectionName, visibleSections } from "./sections.ts";
import { tileKeys } from "./tileKeys.ts";

export interface TilesMenuEnv extends ProductTilesEnv, LastOrderEnv, Pick<Session, "isTablet"> {
  readonly tileLayout: Ref<TileLayout>;
  readonly lastOrderSummary: OrderSummary | undefined;
  readonly recentlyOrderedItems: readonly string[] | undefined;
}

const sameChoice = (a: MenuPanelChoice | undefined, b: MenuPanelChoice | undefined): boolean =>
  equal(optional<MenuPanelChoice>(MenuPanelChoice), a, b);

// Sections

const usualColour = "#E1F5FE";
/** A restaurant may have entered anything. */
const colourOf = ({ color }: MenuSection): string =>
  color !== undefined && CSS.supports("color", color) ? color : usualColour;

interface SectionTile {
  readonly name: string;
  readonly value: TileValue<MenuPanelChoice>;
  readonly color?: string;
  readonly testId?: string;
}
const sectionTile = ({ color = usualColour, name, ...tile }: SectionTile): TilesGridItem<TileValue<MenuPanelChoice>> =>
  makeTile({
    ...tile,
    color,
    tooltip: name,
    widget: () => el("span", [withClass("tilesgrid__tile-label")], () => text(name)),
  });
const chooses = (value: MenuPanelChoice): TileValue<MenuPanelChoice> => ({ tag: "Select", value });

function sectionTiles(env: TilesMenuEnv): void {
  const { editNewItem, lastOrderSummary, logAnalytics, menu, now, recentlyOrderedItems, selectedSection } = env;
  const other = translateText("views.newOrder.menu.other_");
  const recent = recentlyOrderedItems &&
    lastOrderSummary && {
      name: translateText("views.newOrder.menu.recentlyOrdered"),
      value: chooses({ tag: "ShowRecentlyOrdered", recentlyOrderedItems, lastOrderSummary }),
    };
  const tiles: readonly SectionTile[] = [
    ...(recent ? [recent] : []),
    {
      name: translateText("views.newOrder.menu.all"),
      value: chooses({ tag: "ShowAllProducts" }),
      testId: "NewOrder.menu.allProducts",
    },
    ...visibleSections(menu.catalogue, now.read()).map((section) => ({
      name: sectionName(section),
      value: chooses({ tag: "ShowSection", contents: section }),
      color: colourOf(section),
    })),
    {
      name: other,
      value: {
        tag: "Action",
        run() {
          logAnalytics("new_order_other_product");
          const contents = { name: other, price: noMoney, vatRate: "VatB" } as const;
          editNewItem({ tag: "CustomProduct", contents });
        },
      },
      testId: "NewOrder.menu.otherProduct",
    },
  ];
  selectableTilesGrid<MenuPanelChoice>({ same: sameChoice, selection: selectedSection, items: tiles.map(sectionTile) });
}

// Dishes

const recentlyShown = 9;

function productPanel(env: TilesMenuEnv, choice: MenuPanelChoice): void {
  const sections = (): readonly MenuSection[] => visibleSections(env.menu.catalogue, env.now.read());
  switch (choice.tag) {
    case "ShowSection": {
      const tiles = productTiles(env, choice.contents);
      productGrid(env, { tiles });
      const isEmpty = env.fulfillmentMethod.map((method) => !tiles.some(({ isAvailable }) => isAvailable(method)));
      return whenDyn(isEmpty, () => emptyState(undefined, () => text(translateText("views.newOrder.cart.isEmpty"))));
    }
    case "ShowAllProducts":
      return productsOfSections(env, sections());
    case "ShowRecentlyOrdered": {
      const names = new Set(choice.recentlyOrderedItems.flatMap((name) => name.split(" / ")));
      const tiles = sections().flatMap((section) => productTiles(env, section));
      productGrid(env, { tiles: tiles.filter(({ name }) => names.has(name)), atMost: recentlyShown });
      return lastOrderBlock(env, choice.lastOrderSummary);
    }
  }
}

// Layout

/** Where a pane stands, and how it is used. While a mouse is elsewhere it shows no scrollbar beside the other one. */
function paneProps(isOnLeft: Dynamic<boolean>, besideClass: string, stackedClass: string): readonly Prop[] {
  const isOver = newRef(false);
  const hasMouse = hasFinePointer();
  const isUnused = combine(isOnLeft, isOver.dynamic, (beside, over) => hasMouse && beside && !over);
  return [
    dynClassWhen(isOnLeft, besideClass),
    dynClassUnless(isOnLeft, stackedClass),
    dynClassWhen(isUnused, "u-hide-scrollbar"),
    tileKeys,
    onDomEvent("pointerenter", () => isOver.write(true)),
    onDomEvent("pointerleave", () => isOver.write(false)),
  ];
}

/** Banners come and go above it. As far as it can scroll, that moves no dish away from under a finger. */
const staysUnderFinger: Prop = (pane) => {
  let top: number | undefined;
  const observer = new ResizeObserver(() => {
    if (!pane.isConnected) return; // the whole page is put aside
    const now = pane.getBoundingClientRect().top;
    if (top !== undefined) pane.scrollTop += now - top;
    top = now;
  });
  observer.observe(pane);
  onCleanup(() => observer.disconnect());
};

/** The menu as tiles: sections, and the dishes of the chosen one beside them, below them or in their place. */
export function tilesMenu(env: TilesMenuEnv): void {
  const { isTablet, selectedSection, tileLayout } = env;
  const layout = uniqDyn(combine(isTablet, tileLayout.dynamic, (isWide, { tag }) => (isWide ? tag : "SectionsAlone")));
  const isOnLeft = layout.map((tag) => tag === "SectionsOnLeft");
  const hasSections = combine(
    layout,
    selectedSection.dynamic,
    (tag, choice) => tag !== "SectionsAlone" || choice === undefined,
  );
  let scrolledTo = 0;
  const keepPlace: Prop = (box) => {
    box.addEventListener("scroll", () => (scrolledTo = box.scrollTop));
    deferredScope(() => (box.scrollTop = scrolledTo));
  };
  const look = [
    dynClassWhen(isOnLeft, "tilesmenu--sections-on-left"),
    dynClassUnless(isOnLeft, "tilesmenu--sections-on-top"),
  ];
  plainDiv([withClass("tilesmenu"), ...look], () => {
    whenDyn(hasSections, () =>
      plainDiv(
        [withClass("tilesmenu__sections"), ...paneProps(isOnLeft, "tilesmenu__left", "tilesmenu__top"), keepPlace],
        () => sectionTiles(env),
      ),
    );
    // A pane for each choice: it starts at its top.
    dynWidgetWithUniq(sameChoice, selectedSection.dynamic, (choice) => {
      if (!choice) return;
      const props = paneProps(isOnLeft, "tilesmenu__right", "tilesmenu__bottom");
      plainDiv([withClass("tilesmenu__products"), ...props, staysUnderFinger], () => productPanel(env, choice));
    });
  });
}
