import { dayOf } from "../../src/core/day.ts";
import { leadingTenDigits } from "../../src/form/validations.ts";
import { additiveNegate, additiveSum, noMoney, sub } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import { utcToLocalDateTime } from "../../src/core/localDateTime.ts";
import type { UTCTime } from "../../src/core/utcTime.ts";
import { extraDiscountValue } from "../../src/features/cart/cart.ts";
import { convertCombo, convertProduct } from "../../src/features/cart/convertProduct.ts";
import { defaultProductKey } from "../../src/features/cart/defaultKeys.ts";
import { menuEnvAt } from "../../src/features/cart/menuEnv.ts";
import type { MenuEnv } from "../../src/features/cart/menuEnv.ts";
import { freeProductNamed } from "../../src/features/cart/promotions/enginePromotion.ts";
import type { PlacePhoneOrderRequest } from "../../src/model/checkout/checkoutCalls.ts";
import type { CheckoutRequest, OrderDraft, OrderSplit, ProductItem } from "../../src/model/checkout/checkoutRequest.ts";
import type { CheckoutError, CheckoutResult } from "../../src/model/checkout/checkoutResult.ts";
import type { ProductReference, PromotionalItem } from "../../src/model/checkout/promotionalItem.ts";
import { withDraftItem } from "../../src/model/checkout/draftItems.ts";
import { VatId } from "../../src/model/ids.ts";
import type { MenuDocument } from "../../src/model/menu/menuDocument.ts";
import { localizedTextFor } from "../../src/model/menu/localizedText.ts";
import type { VekConfirmationType } from "../../src/model/orders/confirmation.ts";
import type { DiscountInfo, ItemInfo } from "../../src/model/orders/item.ts";
import { isSameDish } from "../../src/model/orders/itemsDiff.ts";
import { menuFulfillmentMethodOf, menuOrderOriginOf } from "../../src/model/orders/menuClasses.ts";
import { orderLines } from "../../src/model/orders/orderInfo.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../../src/model/orders/orderInfo.ts";
import type { Promotion } from "../../src/model/promotions/promotion.ts";
import type { RestaurantInfo } from "../../src/model/staff/staffInfo.ts";
import { changeDuePayment } from "../deliveryJobs.ts";
import { lineOf, productLine } from "../orderLines.ts";
import { RpcRefusal, requirePin } from "../subject.ts";
import type { Caller, Subject } from "../subject.ts";
import { Changes, Table } from "../table.ts";
import type { StaffMember, World } from "../world.ts";
import { allPromotions } from "./coupons.ts";
import { changeOrder, decideOrder, nextGroupIndex, orderOf, staffDecision } from "./orders.ts";
import { placeOrder } from "./placeOrder.ts";
import { deliveryInfoAt } from "./addresses.ts";

/** The lines that one line of the cart becomes: a combo has one for each of its dishes. */
function linesOf(menu: MenuDocument, env: MenuEnv, { note, productKey: key, quantity }: ProductItem) {
  const more = { note, quantity };
  if (key.tag === "CustomProduct") {
    const { name, price, vatRate } = key.contents;
    return {
      lines: [lineOf(name, price, { ...more, description: { tag: "TextDescription", description: "", vatRate } })],
    };
  }
  const { catalogue } = menu;
  const converted =
    key.tag === "MenuProduct"
      ? convertProduct(catalogue, env, key.contents)
      : convertCombo(catalogue, env, key.contents);
  if (!converted.ok) return { lines: [], error: converted.error };
  return { lines: [converted.value.value].flat().map((product) => productLine(catalogue, product, more)) };
}

const numbered = (groups: readonly (readonly ItemInfo[])[]): OrderInfo["items"] =>
  groups
    .filter(({ length }) => length > 0)
    .map((lines, groupIndex) => lines.map((line, itemIndex) => ({ ...line, itemInfoId: { groupIndex, itemIndex } })));
const sumOf = (lines: readonly ItemInfo[]): Money => additiveSum(lines.map(({ total }) => total));

interface Circumstances {
  readonly world: World;
  readonly restaurant: RestaurantInfo;
  readonly menu: MenuDocument;
}
function circumstancesOf(world: World, { restaurantId }: Pick<CheckoutRequest, "restaurantId">): Circumstances {
  const [restaurant, menu] = [world.restaurants.get(restaurantId), world.menus.get(restaurantId)];
  if (restaurant === undefined || menu === undefined) throw new RpcRefusal(3, "This restaurant has no menu");
  return { world, restaurant, menu };
}
const envOf = (
  { menu, world }: Circumstances,
  { originV2, fulfillmentMethod }: Pick<OrderInfo, "originV2" | "fulfillmentMethod">,
): MenuEnv =>
  menuEnvAt(menu.catalogue, {
    locale: "PL",
    time: utcToLocalDateTime(world.now(), menu.timeZone),
    origin: menuOrderOriginOf(originV2),
    fulfillmentMethod: menuFulfillmentMethodOf(fulfillmentMethod),
  });

const promotionOf = ({ menu }: Circumstances, { promotionId }: PromotionalItem): Promotion | undefined =>
  menu.promotions.get(promotionId) ?? allPromotions.find(({ id }) => id === promotionId);

/** Promotions are for units that are ordered: each is named by its line and its number there. */
function checkUnits({ items, promotionalItems }: CheckoutRequest): void {
  const units = promotionalItems.flatMap(({ assignment, source }) => [...(assignment ? [assignment] : []), ...source]);
  const isOrdered = ({ productGroupIndex, productSequenceNum }: ProductReference): boolean =>
    productSequenceNum >= 1 && productSequenceNum <= (items[productGroupIndex]?.quantity ?? 0);
  if (!units.every(isOrdered)) throw new RpcRefusal(3, "A promotion names a dish that isn't ordered");
}

/** What promotions give away has lines of its own, or the kitchen wouldn't know. */
const freebies = (at: Circumstances, { promotionalItems }: CheckoutRequest): readonly ItemInfo[] =>
  promotionalItems.flatMap((item) => {
    const promotion = promotionOf(at, item);
    const given =
      item.input.tag === "FreeProductInput" && promotion && freeProductNamed(item.input.selection, promotion);
    if (!given) return [];
    const { productName, productValue, vatRate } = given;
    const freebie = localizedTextFor("PL", promotion.name);
    const description = { tag: "FreebieDescription", freebie, vatRate } as const;
    return lineOf(productName, productValue, { description, role: "Freebie" });
  });

function discountsOf(at: Circumstances, request: CheckoutRequest, goods: Money): readonly DiscountInfo[] {
  const granted = request.promotionalItems.flatMap((item): readonly DiscountInfo[] => {
    const { input, value = noMoney } = item;
    if (value === noMoney || input.tag === "FreeProductInput") return [];
    const promotion = promotionOf(at, item);
    const name = promotion ? localizedTextFor("PL", promotion.name) : "Promocja";
    return [{ name, description: "", value: additiveNegate(value) }];
  });
  if (!request.extraDiscount) return granted;
  const rest = sub(goods, additiveSum(granted.map(({ value }) => value)));
  const { name, value } = extraDiscountValue(request.extraDiscount, rest);
  return [...granted, { name, description: "", value }];
}

const boxes = ({ menu }: Circumstances, { packagingContainers = [] }: CheckoutRequest): readonly ItemInfo[] =>
  packagingContainers.map(([id]) => {
    const { name, price, vatRate } = menu.catalogue.packagingContainers.get(id)!;
    const description = { tag: "TextDescription", description: "Opakowanie", vatRate } as const;
    return lineOf(localizedTextFor("PL", name), price, { description, role: "Side" });
  });

function fulfillmentOf({ restaurant }: Circumstances, request: CheckoutRequest, goods: Money): OrderInfoFulfillment {
  const { fulfillmentMethod: method } = request;
  if (method.tag === "Takeaway") return { tag: "Takeaway", pickupCode: undefined };
  if (method.tag === "DineIn") return method;
  const { deliveryAddress } = method;
  const info = deliveryAddress.coordinates && deliveryInfoAt(restaurant, deliveryAddress.coordinates);
  const isFree = info?.freeDeliveryThreshold !== undefined && goods >= info.freeDeliveryThreshold;
  const asked = method.tag === "Delivery" ? method.customDeliveryPrice : undefined;
  return {
    tag: "Delivery",
    deliveryAddress,
    deliveryCost: asked ?? (isFree ? noMoney : (info?.deliveryCost ?? noMoney)),
    deliveryZoneName: info?.zoneName,
    distanceFromRestaurant: info?.distance,
  };
}

interface Checked {
  readonly errors: readonly CheckoutError[];
  readonly fatalErrors: readonly CheckoutError[];
  /** What the order would hold. */
  readonly fields: Partial<OrderInfo> & Pick<OrderInfo, "originV2" | "fulfillmentMethod" | "items" | "total">;
}

function check(at: Circumstances, request: CheckoutRequest, origin = request.origin): Checked {
  const { restaurant, world } = at;
  const { customer, fulfillmentMethod: method, userNote, vatId } = request;
  checkUnits(request);
  const originV2 = origin ?? ({ tag: "Other" } as const);
  const tag = method.tag === "NoContactDelivery" ? "Delivery" : method.tag;
  const env = envOf(at, { originV2, fulfillmentMethod: { tag } as OrderInfoFulfillment });
  const groups = request.items.map((item) => linesOf(at.menu, env, item));
  const free = freebies(at, request);
  const goods = sumOf([...groups.flatMap(({ lines }) => lines), ...free]);
  const discounts = discountsOf(at, request, goods);
  const reduced = sub(goods, additiveSum(discounts.map(({ value }) => value)));
  const fulfillmentMethod = fulfillmentOf(at, request, reduced);
  const packaging = tag === "DineIn" ? [] : boxes(at, request);
  const delivery = fulfillmentMethod.tag === "Delivery" ? fulfillmentMethod.deliveryCost : noMoney;

  const fatalErrors: CheckoutError[] = groups.flatMap(({ error }, groupIndex) =>
    error ? [{ tag: "ItemError", groupIndex, itemError: { tag: "FatalError", contents: error }, name: undefined }] : [],
  );
  if (request.couponCodes.some((code) => world.coupons.get(code)?.restaurantId !== restaurant.id)) {
    fatalErrors.push({ tag: "InvalidCoupon" });
  }
  const place = fulfillmentMethod.tag === "Delivery" ? fulfillmentMethod.deliveryAddress.coordinates : undefined;
  const limit = place && deliveryInfoAt(restaurant, place)?.minOrderValue;
  if (limit !== undefined && reduced < limit) {
    fatalErrors.push({ tag: "OrderValueTooLow", actualValue: reduced, currency: restaurant.currency, limit });
  }
  return {
    errors: vatId !== undefined && leadingTenDigits(vatId) === undefined ? [{ tag: "InvalidVatId" }] : [],
    fatalErrors,
    fields: {
      customer: {
        email: customer.email,
        name: customer.fullName || undefined,
        originalPhone: customer.phone,
        phone: customer.phone,
      },
      customerCompletedOrders: customer.phone
        ? world.orders.all().filter(({ customer: { phone } }) => phone === customer.phone).length
        : undefined,
      userBadge: undefined,
      discounts,
      editable: true,
      fulfillmentMethod,
      hasOrderDraft: true,
      items: numbered([...groups.map(({ lines }) => lines), ...[...free, ...packaging].map((line) => [line])]),
      originV2,
      paymentMethod: request.paymentMethod,
      requestedFulfillmentTime: request.requestedFulfillmentTime,
      total: additiveSum([reduced, ...packaging.map(({ total }) => total), delivery]),
      userNote,
      vatId,
    },
  };
}

/** Like the world, with orders that nobody sees. */
const rehearsal = (world: World): World => ({ ...world, orders: new Table(new Changes()) });

const makeOrder = (world: World, { id: restaurantId }: RestaurantInfo, fields: Checked["fields"]): OrderInfo =>
  placeOrder(world, {
    restaurantId,
    origin: fields.originV2,
    fulfillment: fields.fulfillmentMethod.tag,
    dishes: [],
    fields,
  });

const accept = (
  world: World,
  order: OrderInfo,
  by: StaffMember,
  deliveryTime: UTCTime,
  vekConfirmationType?: VekConfirmationType,
): OrderInfo =>
  decideOrder(world, order, {
    status: { tag: "Accepted", deliveryTime },
    source: { ...staffDecision(by), vekConfirmationType } as ReturnType<typeof staffDecision>,
  });

/** Lines that the order had already stay what they are to the kitchen; it is shown the new ones and those that went. */
function changedItems(before: OrderInfo, items: OrderInfo["items"]): Pick<OrderInfo, "items" | "deletedItems"> {
  const left = [...orderLines(before)];
  const firstNew = nextGroupIndex(before);
  const lines = items.map((group) =>
    group.map((line) => {
      const at = left.findIndex((old) => old.quantity === line.quantity && isSameDish(old, line));
      const [old] = at < 0 ? [] : left.splice(at, 1);
      const { groupIndex, itemIndex } = line.itemInfoId!;
      const { itemInfoId, itemLifecycle } = old ?? {
        itemInfoId: { groupIndex: firstNew + groupIndex, itemIndex },
        itemLifecycle: line.itemLifecycle,
      };
      return { ...line, itemInfoId, itemLifecycle };
    }),
  );
  return { items: lines, deletedItems: [...(before.deletedItems ?? []), ...left] };
}

function checkoutResultOf<T>({ errors, fatalErrors }: Checked, result: () => T): CheckoutResult<T> {
  const [first, ...others] = fatalErrors;
  if (first) return { tag: "CheckoutFailure", errors, fatalError: [first, ...others] };
  return { tag: "CheckoutSuccess", errors, result: result() };
}

function place(caller: Caller, request: PlacePhoneOrderRequest): CheckoutResult<OrderInfo> {
  const { checkoutRequest, existingOrderId, fulfillmentTime, origin, vekConfirmationType } = request;
  const { world } = caller;
  const by = requirePin(caller, checkoutRequest.waiterPin);
  const at = circumstancesOf(world, checkoutRequest);
  const before = existingOrderId === undefined ? undefined : orderOf(caller, { orderId: existingOrderId });
  const checked = check(at, checkoutRequest, origin);
  return checkoutResultOf(checked, () => {
    const { fields } = checked;
    const order = before
      ? changeOrder(world, before.id, { ...fields, ...changedItems(before, fields.items) })
      : accept(world, makeOrder(world, at.restaurant, fields), by, fulfillmentTime, vekConfirmationType);
    if (before) changeDuePayment(world, order);
    world.orderDrafts.set(order.id, checkoutRequest.draft ?? null);
    return order;
  });
}

/** The order with these lines alone. What the kitchen has made is made. */
function splitOff(at: Circumstances, order: OrderInfo, { items }: OrderSplit): Checked["fields"] {
  const stateOf = (line: ItemInfo) => orderLines(order).find((old) => isSameDish(old, line))?.itemLifecycle;
  const lines = items.map((item) =>
    linesOf(at.menu, envOf(at, order), item).lines.map((line) => ({ ...line, itemLifecycle: stateOf(line) })),
  );
  return { ...order, discounts: [], items: numbered(lines), total: sumOf(lines.flat()) };
}

export const till: Subject = {
  answers: {
    validatePhoneOrder({ checkoutRequest, origin }, { world }) {
      const at = circumstancesOf(world, checkoutRequest);
      const checked = check(at, checkoutRequest, origin);
      return checkoutResultOf(checked, () => makeOrder(rehearsal(world), at.restaurant, checked.fields));
    },
    placePhoneOrder: (request, caller) => place(caller, request),
    getOrderDraft: (request, caller) => caller.world.orderDrafts.get(orderOf(caller, request).id),
    getActivePromotions({ couponCodes, restaurantId }, { world }) {
      const coupons = couponCodes.map((code) => world.coupons.get(code));
      if (coupons.some((coupon) => coupon?.restaurantId !== restaurantId)) return { ok: false, error: undefined };
      const isOf = (id: number): boolean => coupons.some((coupon) => coupon?.promotionId === id);
      const withCode = allPromotions.filter(({ id }) => isOf(id));
      return { ok: true, value: [...(world.menus.get(restaurantId)?.promotions.values() ?? []), ...withCode] };
    },
    splitDineInOrderRequest(request, caller) {
      const { destination, orderId, source, userNote } = request;
      const { staff, world } = caller;
      const order = orderOf(caller, request);
      const at = circumstancesOf(world, order);
      const parts = destination.map((split) => {
        const { id: _id, uuid: _uuid, shortId: _shortId, ...fields } = splitOff(at, order, split);
        const made = makeOrder(world, at.restaurant, { ...fields, userNote });
        world.orderDrafts.set(made.id, split.draft);
        return accept(world, made, staff, world.now());
      });
      const { items, total } = splitOff(at, order, source);
      changeOrder(world, orderId, { items: changedItems(order, items).items, total, discounts: [] });
      world.orderDrafts.set(orderId, source.draft);
      return { tag: "CheckoutSuccess", errors: [], result: [orderId, ...parts.map(({ id }) => id)] };
    },
  },
};

/** What the till has kept of an order for its guests' table. */
function draftOf({ menus }: World, order: OrderInfo): OrderDraft {
  const { fulfillmentMethod, originV2, restaurantId } = order;
  const { catalogue } = menus.get(restaurantId)!;
  const items = orderLines(order).flatMap(({ name, note, quantity, role }) => {
    const found = [...catalogue.products].find(([, product]) => localizedTextFor("PL", product.name) === name);
    if (!found || role !== "Main") return [];
    const key = { tag: "MenuProduct", contents: defaultProductKey(catalogue, found, new Map()).productKey } as const;
    return [{ checkoutTrackingItem: undefined, key, note, quantity }];
  });
  const cart = { couponCode: undefined, extraDiscount: undefined, items, promotionalItems: [], restaurantId };
  let draft = withDraftItem(null, "cartState", cart);
  draft = withDraftItem(draft, "fulfillmentMethod", "DineIn");
  draft = withDraftItem(draft, "origin", originV2);
  const location = fulfillmentMethod.tag === "DineIn" ? fulfillmentMethod.location : undefined;
  return withDraftItem(draft, "dineInLocation", location);
}

/** What guests at tables have ordered can be changed; there is an invoice for those on the terrace. */
export function seedTill(world: World): void {
  for (const order of world.orders.all()) {
    if (order.hasOrderDraft) world.orderDrafts.set(order.id, draftOf(world, order));
  }
  const onTerrace = world.orders.all().find(({ fulfillmentMethod: method, lifecycle }) => {
    const isAtTable = method.tag === "DineIn" && method.location?.tag === "ServingLocation";
    return isAtTable && lifecycle === "Current";
  });
  if (!onTerrace) return;
  const { id, orderedAt = world.now() } = onTerrace;
  const vatId = VatId("1234563218");
  world.orderDrafts.set(id, withDraftItem(draftOf(world, onTerrace), "vatId", vatId));
  const issueDate = dayOf(orderedAt);
  const invoiceInfo = { issueDate, number: `FV 99/${issueDate.slice(0, 4)}` };
  world.orders.update(id, () => ({ editable: true, hasOrderDraft: true, invoiceInfo, vatId }));
}
