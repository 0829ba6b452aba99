/*
 * Reads a restaurant's menu from the backend's form into the program's own, and cuts menus down to
 * one consumer. Decoding goes in two steps, first the document with its promotions left raw, then
 * each promotion, and the result is keyed by promotion id. Products with sections and promotions
 * are filtered by separate functions, so a caller that needs both has to apply both. A change
 * always gives a new menu that shares its unchanged parts with the old one.
 */
import { json } from "../../core/containers.ts";
import { decodeJsonValue } from "../../core/jsonText.ts";
import { TZLabel, utcTimeZone } from "../../core/localDateTime.ts";
import { orderedMapFromArray } from "../../core/orderedMap.ts";
import type { Result } from "../../core/result.ts";
import { array, bool, optional, record, string } from "../../core/schema.ts";
import type { Json, Schema, TypeOf } from "../../core/schema.ts";
import { intMap, SortedMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { Locale } from "../../i18n/locale.ts";
import { deployment } from "../deployment.ts";
import { PromotionId, RestaurantId } from "../ids.ts";
import { Promotion } from "../promotions/promotion.ts";
import { Catalogue } from "./catalogue.ts";
import type { MenuSection, SectionItem } from "./section.ts";
import type { MenuConsumer } from "./vocabulary.ts";

const menuDocument = record({
  catalogue: Catalogue,
  enableCoupons: bool,
  enableFod: bool,
  enableMarketingConsents: bool,
  /** A picture's address is this prefix with the `Photo` right after it. */
  imagePrefix: string,
  promotions: intMap(PromotionId, Promotion),
  timeZone: TZLabel,
});
/** A restaurant's menu. The backend sends it in another form, which only `decodeMenuDocument` reads. */
export interface MenuDocument extends TypeOf<typeof menuDocument> {}
export const MenuDocument: Schema<MenuDocument> = menuDocument;

/**
 * The backend's form: names with underscores, promotions as a plain array, and an image prefix
 * that may be missing. The promotions stay raw JSON here and are decoded afterwards.
 */
const sent = record({
  catalogue: Catalogue,
  enable_coupons: bool,
  enable_fod: bool,
  enable_marketing_consents: bool,
  image_prefix: optional(string),
  promotions: array(json),
  time_zone: TZLabel,
});

export const keyPromotionById = (promotion: Promotion): readonly [PromotionId, Promotion] => [promotion.id, promotion];

/** One unreadable promotion fails the whole menu, with a message that doesn't say where it stands. */
export function decodeMenuDocument(source: Json): Result<MenuDocument, string> {
  const document = decodeJsonValue(sent, source);
  if (!document.ok) return document;
  const promotions: Promotion[] = [];
  // Each promotion is decoded as a document of its own, so a wrong id is reported as "at .id:
  // Expected Int", with neither `.promotions` nor an index. The first failure ends the loop.
  for (const item of document.value.promotions) {
    const promotion = decodeJsonValue(Promotion, item);
    if (!promotion.ok) return promotion;
    promotions.push(promotion.value);
  }
  const { catalogue, enable_coupons, enable_fod, enable_marketing_consents, image_prefix, time_zone } = document.value;
  // `??` replaces only a missing prefix, so an empty one sent by the backend is kept. When two
  // promotions have the same id, the map keeps the later one.
  return {
    ok: true,
    value: {
      catalogue,
      enableCoupons: enable_coupons,
      enableFod: enable_fod,
      enableMarketingConsents: enable_marketing_consents,
      imagePrefix: image_prefix ?? deployment.defaultImagePrefix,
      promotions: new SortedMap(PromotionId, promotions.map(keyPromotionById)),
      timeZone: time_zone,
    },
  };
}

/**
 * With `never` as its value type, this one empty map fits every map of the catalogue, whatever its
 * entries are. It can be shared because the fields are read-only maps.
 */
const noEntries = new SortedMap<MenuEntityId, never>(MenuEntityId);
/** Stands in for the menu of a restaurant that has none. */
export const emptyMenu: MenuDocument = {
  catalogue: {
    availabilitySchedules: noEntries,
    categories: noEntries,
    combos: noEntries,
    crossSellingListsV2: noEntries,
    customParameters: noEntries,
    enabledMenuConsumers: undefined,
    menus: noEntries,
    modifiers: noEntries,
    packagingContainers: noEntries,
    products: noEntries,
    sections: noEntries,
    surcharges: noEntries,
  },
  enableCoupons: false,
  enableFod: false,
  enableMarketingConsents: false,
  imagePrefix: deployment.emptyMenuImagePrefix,
  promotions: new SortedMap(PromotionId),
  timeZone: utcTimeZone,
};

/** The menu with some of its fields changed. */
export const overMenu = (change: (menu: MenuDocument) => Partial<MenuDocument>, menu: MenuDocument): MenuDocument => ({
  ...menu,
  ...change(menu),
});
export const menuPromotions = (menu: MenuDocument): MenuDocument["promotions"] => menu.promotions;
export const setMenuPromotions = (promotions: MenuDocument["promotions"], menu: MenuDocument): MenuDocument =>
  overMenu(() => ({ promotions }), menu);

/** The consumer that a menu is cut down to. */
export type MenuFilterTarget = "FilterForSite" | "FilterForVek";
/**
 * `satisfies` checks that every target has a real consumer, while `as const` keeps the exact names
 * as types.
 */
const consumers = { FilterForSite: "Site", FilterForVek: "VEK" } as const satisfies {
  readonly [T in MenuFilterTarget]: MenuConsumer;
};

/**
 * Builds a new sorted map and leaves the given one as it was. Of the key's schema only `compare`
 * is needed, to order the entries.
 */
const filterMap = <K, V>(
  keys: Pick<Schema<K>, "compare">,
  map: ReadonlyMap<K, V>,
  keep: (value: V) => boolean,
): ReadonlyMap<K, V> =>
  new SortedMap(
    keys,
    [...map].filter(([, value]) => keep(value)),
  );

/** Keeps the products and sections that the consumer may see, and in a section only items that still have a product. */
export function filterMenuForConsumer(target: MenuFilterTarget, menu: MenuDocument): MenuDocument {
  const isVisible = ({ visibleIn }: { readonly visibleIn: ReadonlySet<MenuConsumer> }): boolean =>
    visibleIn.has(consumers[target]);
  // Products have to be filtered first, because `hasProduct` looks items up in this reduced map
  // and not in the whole catalogue.
  const products = filterMap(MenuEntityId, menu.catalogue.products, isVisible);
  const hasProduct = (item: SectionItem): boolean => {
    // There is no default case, so a new kind of item stops this from compiling until someone
    // decides when it is kept.
    switch (item.tag) {
      case "SingleProduct":
        return products.has(item.itemProduct);
      case "ProductCombo":
        // Combos stay whatever became of their products.
        return true;
      case "ProductCreator":
        // One remaining product is enough. The item keeps its full list of ids, so some of them
        // may no longer be in `products`.
        return item.creatorProducts.some((id) => products.has(id));
    }
  };
  // Only content of the kind `Products` is narrowed; other content passes unchanged. A section
  // that loses all its items stays, with an empty map.
  const narrowed = ({ content, ...section }: MenuSection): MenuSection => {
    if (content.tag !== "Products") return { ...section, content };
    const items = orderedMapFromArray(content.items.entries.filter(([, item]) => hasProduct(item)));
    return { ...section, content: { tag: "Products", items } };
  };
  const sections = [...filterMap(MenuEntityId, menu.catalogue.sections, isVisible)].map(
    ([id, section]) => [id, narrowed(section)] as const,
  );
  // Only products and sections are replaced. Categories, combos, modifiers and the rest remain
  // whole, so they can still name products that are gone.
  return overMenu(
    ({ catalogue }) => ({
      catalogue: { ...catalogue, products, sections: new SortedMap(MenuEntityId, sections) },
    }),
    menu,
  );
}

/** Keeps the promotions that the consumer may use. */
export const filterPromotionsForConsumer = (target: MenuFilterTarget, menu: MenuDocument): MenuDocument =>
  setMenuPromotions(
    filterMap(PromotionId, menu.promotions, ({ enabledMenuConsumers }) => enabledMenuConsumers.has(consumers[target])),
    menu,
  );

const getMenuRequest = record({ locale: Locale, restaurantId: RestaurantId });
export interface GetMenuRequest extends TypeOf<typeof getMenuRequest> {}
export const GetMenuRequest: Schema<GetMenuRequest> = getMenuRequest;

/** The document is left unread, for `decodeMenuDocument`. */
const getMenuResponse = record({ menu: json });
export interface GetMenuResponse extends TypeOf<typeof getMenuResponse> {}
export const GetMenuResponse: Schema<GetMenuResponse> = getMenuResponse;
