import { sortedEntries, SortedMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { PromotionId } from "../../model/ids.ts";
import { ProductKey } from "../../model/menu/cartKeys.ts";
import type { MenuFulfillmentMethod } from "../../model/menu/vocabulary.ts";
import { isAvailableAt } from "../../model/menu/weeklyAvailability.ts";
import type { AvailableAt, Prize, Promotion } from "../../model/promotions/promotion.ts";
import { isCartEmpty } from "./cart.ts";
import type { Cart, CartContext, CartLine } from "./cart.ts";
import type { CartPromotionalItem, PromotionData, PromotionInputOptions } from "./cartPromotionalItem.ts";
import { menuEnvFulfillmentMethod, menuEnvPaymentMethod } from "./menuEnv.ts";
import { applicablePromotions, distributePromotions } from "./promotions/distribution.ts";
import { toEnginePromotion } from "./promotions/enginePromotion.ts";
import type { EnginePromotion } from "./promotions/enginePromotion.ts";
import { evaluatePromotionalItems } from "./promotions/evaluation.ts";
import { posAutoAssignment } from "./promotions/promotionalItem.ts";
import type { EngineOrder, EngineProduct, EnginePromotionalItem } from "./promotions/promotionalItem.ts";

const methodsOf: { readonly [A in AvailableAt]: readonly MenuFulfillmentMethod[] } = {
  Everywhere: ["Delivery", "Takeaway", "DineIn"],
  DeliveryOnly: ["Delivery"],
  TakeawayOnly: ["Takeaway"],
  RestaurantOnly: ["DineIn"],
  DeliveryAndTakeaway: ["Delivery", "Takeaway"],
  RestaurantAndTakeaway: ["DineIn", "Takeaway"],
};

/**
 * The promotions that suit the way in which the order is handed over and paid, as far as that is known. What is closed at the
 * moment staff may grant, but it isn't switched on by itself.
 */
export function promotionsForCart({ menu, menuEnv }: CartContext): readonly EnginePromotion[] {
  const [method, payment] = [menuEnvFulfillmentMethod(menuEnv), menuEnvPaymentMethod(menuEnv)];
  const isOffered = ({ availableAt, conditions, groupId }: Promotion): boolean =>
    !(conditions.tag === "CartPromotion" && conditions.contents.tag === "Loyalty") &&
    (groupId === undefined || payment === undefined || payment === "PaymentMethodOnline") &&
    (method === undefined || methodsOf[availableAt].includes(method));
  return sortedEntries(PromotionId, menu.promotions)
    .map(([, promotion]) => promotion)
    .filter(isOffered)
    .map((promotion) => {
      const offered = toEnginePromotion(promotion);
      const isOpen = isAvailableAt(promotion.availability, menuEnv.time);
      return isOpen ? offered : { ...offered, posAutoAssignable: false };
    });
}

const noParameters = new SortedMap<MenuEntityId, MenuEntityId>(MenuEntityId);
function engineProduct({ details }: CartLine): Omit<EngineProduct, "productPrice"> {
  switch (details.tag) {
    case "CustomItemDetails":
      return { productCategoryId: undefined, itemId: undefined, customParameters: noParameters, isCombo: false };
    case "ProductItemDetails": {
      const { customParametersMap, itemId, productCategoryId } = details.contents;
      return { productCategoryId, itemId, customParameters: customParametersMap, isCombo: false };
    }
    case "ComboItemDetails": {
      const itemId = details.contents[0]?.itemId;
      return { productCategoryId: undefined, itemId, customParameters: noParameters, isCombo: true };
    }
  }
}

interface CountedLine {
  readonly line: CartLine;
  /** One for all lines with this dish. */
  readonly key: ProductKey;
  /** How many units of the dish the lines before it have. */
  readonly before: number;
}
/** Units are known by their dish and number alone, so they are counted on across lines that differ only in their notes. */
export function countedLines({ products }: Cart): readonly CountedLine[] {
  const dishes = new SortedMap<ProductKey, { readonly key: ProductKey; count: number }>(
    ProductKey,
    products.map(({ key }) => [key, { key, count: 0 }]),
  );
  return products.map((line) => {
    const dish = dishes.get(line.key)!;
    const before = dish.count;
    dish.count += line.quantity;
    return { line, key: dish.key, before };
  });
}

/** The cart's units; lines without a price take no part in promotions. */
const cartToEngineOrder = (cart: Cart): EngineOrder => ({
  assignmentMode: posAutoAssignment,
  productItems: countedLines(cart).flatMap(({ before, key, line }) => {
    if (line.unitPrice === undefined) return [];
    const product = { ...engineProduct(line), productPrice: line.unitPrice };
    return Array.from({ length: line.quantity }, (_, i) => ({
      product,
      productItemKey: { product: key, productSeq: before + i + 1 },
    }));
  }),
});

function inputOptions(prize: Prize): PromotionInputOptions {
  if (prize.tag === "CouponValue") return { tag: "CouponValueInput" };
  if (prize.tag !== "Freeby") return { tag: "NoPromotionInput" };
  return { tag: "FreeProductChoice", choices: prize.contents.map(({ productName }) => productName) };
}
const promotionData = ({ description, id, name, prize }: Promotion): PromotionData => ({
  id,
  name,
  description,
  inputOptions: inputOptions(prize),
});

type Items = readonly EnginePromotionalItem[];

/** The cart with these items and what they are worth to it; those whose promotion has left the menu go. */
export function withPromotionalItems({ menu }: CartContext, cart: Cart, items: Items): Cart {
  const order = cartToEngineOrder(cart);
  const resolve = (engineItem: EnginePromotionalItem): readonly CartPromotionalItem[] => {
    const promotion = menu.promotions.get(engineItem.promotion.promotionId);
    return promotion ? [{ details: promotionData(promotion), engineItem, promotion }] : [];
  };
  return { ...cart, promotionalItems: evaluatePromotionalItems(order, items).flatMap(resolve) };
}

/** Offers the cart its promotions anew, all of them off; `decide` says which are on. */
export function runPromotions(context: CartContext, cart: Cart, decide: (items: Items) => Items): Cart {
  if (isCartEmpty(cart)) return { ...cart, promotionalItems: [] };
  const order = cartToEngineOrder(cart);
  const applicable = applicablePromotions(order, promotionsForCart(context));
  return withPromotionalItems(context, cart, decide(distributePromotions(order, applicable)));
}
