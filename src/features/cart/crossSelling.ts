import type { Money } from "../../core/money.ts";
import { orderedMapValues } from "../../core/orderedMap.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Weights } from "../../model/menu/crossSelling.ts";
import { localizedTextFor } from "../../model/menu/localizedText.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { InternalParameterId } from "../../model/menu/parametric.ts";
import type { MenuSection } from "../../model/menu/section.ts";
import type { Allergen, MenuConsumer, MenuOrderOrigin, Photo } from "../../model/menu/vocabulary.ts";
import { cartProductAllergens } from "./allergens.ts";
import { convertProduct } from "./convertProduct.ts";
import type { OrderProduct } from "./convertProduct.ts";
import { completeProductKey, defaultProductKey } from "./defaultKeys.ts";
import { resolveCartItemDetails } from "./itemDetails.ts";
import { cartItemDetailsDescription } from "./itemTexts.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { runMenuQuery } from "./menuQuery.ts";
import { crossSellingWeights, drawWithoutReplacement } from "./weightedDraw.ts";

/** From the restaurant's own lists, or drawn among its drinks, desserts and sides. */
export type CrossSellingImplementation = "ManualSuggestions" | "NoSuggestions" | "AutomaticSuggestions";

export interface CrossSellingEnv {
  readonly weights: Weights;
  readonly menuConsumer: MenuConsumer;
  readonly menuEnv: MenuEnv;
  readonly menuOrderOrigin: MenuOrderOrigin;
  readonly menu: MenuDocument;
  /** From 0 up to, but not including, 1. */
  readonly random: () => number;
}
export interface CrossSellingRequest {
  /** The products of the dish that the suggestions are for. */
  readonly productIds: readonly MenuEntityId[];
  readonly implementation: CrossSellingImplementation;
  readonly maxItems: number;
}

interface Candidate {
  readonly itemId: MenuEntityId;
  readonly key: CartProductKey;
}

/** Something to go with a dish, complete with the key that puts it into the cart. */
export interface CrossSellingSuggestion {
  readonly itemId: MenuEntityId;
  readonly item: { readonly content: CartProductKey };
  readonly details: {
    readonly photo: Photo | undefined;
    readonly name: string;
    readonly description: string;
    readonly allergens: ReadonlySet<Allergen>;
    readonly unitPrice: Money;
  };
}

// A category whose name contains one of these goes with a main dish.
const crossSellingKeywords = `
  alkohol bajgle bezalkoholowe bułeczki bułeczka bułka bułki buły buła ciasta ciasto deser dodatki dodatkowe
  dodatek dressing drink finger frytki herbata herbaty kawa kawy koktajle lemoniady lemoniada nachos napoje
  napój oliwy oliwa owoców owocow pancake pieczywo piwa piwo przekąski przystawki sałatka sałatki sałaty
  smoothie soki sosy starter surówka surówki słodkie słodko słodkości tapas wina wino wypieki zakąski
`
  .trim()
  .split(/\s+/);
/** The unweighted candidates' part of the chances. */
const unweightedShare = 0.2;

/** Suggests what goes with a dish, and with the next one that is composed under the same circumstances. */
export function newCrossSelling(env: CrossSellingEnv) {
  const { menu, menuEnv, menuOrderOrigin, random } = env;
  // The order's origin alone: what depends on how it is fulfilled can't be suggested.
  const known: MenuEnv = {
    ...menuEnv,
    params: new SortedMap(InternalParameterId, [
      [{ tag: "Origin" }, { tag: "OriginChoice", contents: menuOrderOrigin }],
    ]),
  };
  const priced = (candidates: readonly Candidate[]) =>
    candidates.flatMap((candidate) => {
      const converted = convertProduct(menu.catalogue, known, candidate.key);
      const isFlawless = converted.ok && converted.value.softErrors.length === 0;
      return isFlawless ? [{ ...candidate, product: converted.value.value }] : [];
    });
  /** Found once: pricing all drinks and sides of a large menu takes longer than a tap may. */
  let sides: ReturnType<typeof priced> | undefined;

  return (request: CrossSellingRequest): readonly CrossSellingSuggestion[] => {
    const { implementation, maxItems, productIds } = request;
    if (implementation === "NoSuggestions") return [];
    const isAutomatic = implementation === "AutomaticSuggestions";
    const found = isAutomatic
      ? (sides ??= priced(automaticCandidates(env)))
      : priced(manualCandidates(menu, productIds));
    const offered = found.filter(({ key }) => !key.parts.some(({ productId }) => productIds.includes(productId)));
    const chosen = isAutomatic
      ? drawWithoutReplacement(
          maxItems,
          crossSellingWeights(
            unweightedShare,
            offered.map((candidate) => [candidate, weightOf(env, productIds, candidate)]),
          ),
          random,
        )
      : offered.slice(0, Math.max(0, maxItems));
    return chosen.map(({ itemId, key, product }) => ({
      itemId,
      item: { content: key },
      details: detailsOf(env, key, product),
    }));
  };
}

/** The lists of the products, or else of their categories. */
function manualCandidates(
  { catalogue }: MenuDocument,
  productIds: CrossSellingRequest["productIds"],
): readonly Candidate[] {
  const lists = productIds.flatMap((id) => {
    const product = catalogue.products.get(id);
    const category = product && catalogue.categories.get(product.category);
    return category ? (product.crossSellingListOverride ?? category.defaultCrossSellingList ?? []) : [];
  });
  return [...new Set(lists)].flatMap((id) =>
    (catalogue.crossSellingListsV2.get(id)?.items.entries ?? []).map(([itemId, { content }]) => ({
      itemId,
      key: completeProductKey(catalogue, content),
    })),
  );
}

/** What the visible sections offer of drinks, desserts, sides and the like; a dish in two sections counts twice. */
function automaticCandidates({ menu, menuConsumer, menuEnv }: CrossSellingEnv): readonly Candidate[] {
  const { categories, products, sections } = menu.catalogue;
  const isSide = (id: MenuEntityId): boolean => {
    const name = categories.get(id)?.name.toLowerCase();
    return name !== undefined && crossSellingKeywords.some((keyword) => name.includes(keyword));
  };
  const isOpen = ({ visibilitySchedule, visible, visibleIn }: MenuSection): boolean =>
    visible &&
    visibleIn.has(menuConsumer) &&
    (visibilitySchedule === undefined || menuEnv.schedules.get(visibilitySchedule) === true);
  const items = [...sections.values()]
    .filter(isOpen)
    .flatMap(({ content }) => (content.tag === "Products" ? orderedMapValues(content.items) : []));
  return items.flatMap((item) => {
    if (item.tag !== "SingleProduct") return [];
    const product = products.get(item.itemProduct);
    if (!product?.visibleIn.has(menuConsumer) || !isSide(product.category)) return [];
    const { productKey } = defaultProductKey(menu.catalogue, [item.itemProduct, product], new Map());
    return { itemId: item.itemProduct, key: productKey };
  });
}

/** How often the candidate is bought along with the dish's categories, if that is known. */
function weightOf(
  { menu, weights }: CrossSellingEnv,
  productIds: CrossSellingRequest["productIds"],
  { key }: Candidate,
): number | undefined {
  const [{ productId }] = key.parts;
  const sum = productIds.reduce((total, id) => {
    const category = menu.catalogue.products.get(id)?.category;
    return total + ((category && weights.get(category)?.get(productId)) ?? 0);
  }, 0);
  return sum === 0 ? undefined : sum;
}

function detailsOf(
  { menu, menuEnv }: CrossSellingEnv,
  key: CartProductKey,
  { name, unitPrice }: OrderProduct,
): CrossSellingSuggestion["details"] {
  const { locale } = menuEnv;
  const products = key.parts.flatMap(({ productId }) => menu.catalogue.products.get(productId) ?? []);
  const resolved = runMenuQuery(menu, (queried) =>
    resolveCartItemDetails(queried, menuEnv, { tag: "MenuProduct", contents: key }),
  );
  const texts = [
    resolved.ok ? cartItemDetailsDescription(locale, resolved.value) : "",
    ...(products.length === 1 ? [localizedTextFor(locale, products[0]!.description)] : []),
  ];
  return {
    photo: products.find(({ photo }) => photo !== undefined)?.photo,
    name,
    description: texts.filter((text) => text !== "").join(". "),
    allergens: cartProductAllergens(menu.catalogue, key),
    unitPrice,
  };
}
