import { expect, test } from "vitest";
import { moneyFromNumber } from "../src/core/money.ts";
import { noNewsletters } from "../src/features/till/customer/formResult.ts";
import type { CheckoutRequest, ProductItem } from "../src/model/checkout/checkoutRequest.ts";
import type { PromotionalItem } from "../src/model/checkout/promotionalItem.ts";
import type { ItemInfo } from "../src/model/orders/item.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { orderLines } from "../src/model/orders/orderInfo.ts";
import { customers } from "./customers.ts";
import { cartKeyOf } from "./orderLines.ts";
import { dishes, drinks, sampleRestaurantId } from "./sampleIds.ts";
import { sampleMenu } from "./sampleMenu.ts";
import { promotionIds } from "./samplePromotions.ts";
import { createWorld } from "./seed.ts";
import type { Caller } from "./subject.ts";
import { orders } from "./subjects/orders.ts";
import { till } from "./subjects/till.ts";

const world = createWorld();
const [manager] = world.staff.all();
const shared = world.staff.all().find(({ info }) => info.isSharedAccount)!;
const as = (staff = manager!): Caller => ({ world, staff, token: "" });
const answers = till.answers as Required<NonNullable<typeof till.answers>>;

const itemOf = (dish: ProductItem["productKey"] | (typeof dishes)["tiramisu"], quantity = 1): ProductItem => ({
  note: undefined,
  productKey:
    typeof dish === "string"
      ? { tag: "MenuProduct", contents: cartKeyOf(sampleMenu.catalogue, { dish: [dish] }) }
      : dish,
  quantity,
  trackingId: undefined,
});
const requestOf = (items: readonly ProductItem[], changes: Partial<CheckoutRequest> = {}): CheckoutRequest => ({
  couponCodes: [],
  customer: {
    email: undefined,
    fullName: "Jan",
    phone: "600100200",
    ...noNewsletters,
  },
  draft: { userName: '"Jan"' },
  extraDiscount: undefined,
  fieldTestExperiments: undefined,
  fulfillmentMethod: { tag: "DineIn", location: undefined },
  isIosReviewMode: false,
  items,
  locale: "PL",
  origin: { tag: "Bar" },
  packagingContainers: undefined,
  paymentMethod: "Cash",
  promotionalItems: [],
  requestedFulfillmentTime: undefined,
  restaurantId: sampleRestaurantId,
  tip: undefined,
  userNote: undefined,
  vatId: undefined,
  waiterPin: undefined,
  ...changes,
});
const place = async (checkoutRequest: CheckoutRequest, existing?: OrderInfo, caller = as()) =>
  answers.placePhoneOrder(
    {
      checkoutRequest,
      existingOrderId: existing?.id,
      fulfillmentTime: world.now(),
      origin: checkoutRequest.origin,
      trackingData: undefined,
      vekConfirmationType: "Other",
    },
    caller,
  );
async function placed(...given: Parameters<typeof place>): Promise<OrderInfo> {
  const answer = await place(...given);
  if (answer.tag === "CheckoutFailure") throw new Error(JSON.stringify(answer.fatalError));
  return answer.result;
}
const linesOf = (order: OrderInfo | undefined) => orderLines(order!).map(({ name, quantity }) => `${quantity} ${name}`);

test("an order is placed, changed and split, and keeps its draft", async () => {
  const order = await placed(requestOf([itemOf(dishes.tiramisu, 2), itemOf(drinks.coffee)]));
  expect(linesOf(world.orders.get(order.id))).toEqual(["2 Tiramisu", "1 Kawa"]);
  expect(answers.getOrderDraft({ orderId: order.id, restaurantId: order.restaurantId }, as())).toEqual({
    userName: '"Jan"',
  });

  const changed = await placed(requestOf([itemOf(dishes.tiramisu, 2), itemOf(drinks.beer)]), order);
  expect(changed.id).toBe(order.id);
  expect(linesOf(changed)).toEqual(["2 Tiramisu", "1 Piwo pszeniczne 0,5 l"]);
  expect(changed.deletedItems?.map(({ name }) => name)).toEqual(["Kawa"]);

  const [cakes, ...others] = changed.items;
  const served = cakes!.map((line) => ({ ...line, itemLifecycle: "ReadyToBeServed" }) as const);
  world.orders.update(order.id, () => ({ items: [served, ...others] }));
  const source = { draft: null, items: [itemOf(dishes.tiramisu)] };
  const other = { draft: { userNote: '"2"' }, items: [itemOf(dishes.tiramisu), itemOf(drinks.beer)] };
  const split = { destination: [other], orderId: order.id, restaurantId: order.restaurantId, source } as const;
  const answer = await answers.splitDineInOrderRequest({ ...split, userNote: undefined }, as());
  const ids = answer.tag === "CheckoutSuccess" ? answer.result : [];
  expect(ids.map((id) => linesOf(world.orders.get(id)))).toEqual([
    ["1 Tiramisu"],
    ["1 Tiramisu", "1 Piwo pszeniczne 0,5 l"],
  ]);
  const states = ids.flatMap((id) => orderLines(world.orders.get(id)!).map(({ itemLifecycle }) => itemLifecycle));
  expect(states).toEqual(["ReadyToBeServed", "ReadyToBeServed", undefined]);
  expect(world.orderDrafts.get(ids[1]!)).toEqual(other.draft);
});

test("the kitchen's report reaches the dish it names, whatever was put in front of it or taken out meanwhile", async () => {
  const order = await placed(requestOf([itemOf(drinks.coffee), itemOf(dishes.tiramisu), itemOf(drinks.cola)]));
  const [coffee, cake, cola] = orderLines(order);
  const { id: orderId, restaurantId } = order;
  const cook = (line: ItemInfo | undefined) => {
    const { itemInfoId, itemLifecycle: oldItemLifecycle, quantity: itemCount } = line!;
    const change = {
      orderId,
      itemInfoIds: [itemInfoId!],
      oldItemLifecycle,
      itemCount,
      itemLifecycle: "Cooked",
    } as const;
    return orders.answers!.updateOrderItemsLifecycleRequest!({ restaurantId, changes: [change] }, as());
  };
  await cook(cola);
  await placed(requestOf([itemOf(drinks.beer), itemOf(dishes.tiramisu), itemOf(drinks.cola)]), order);
  await cook(coffee);
  await cook(cake);
  const now = world.orders.get(orderId)!;
  expect([...orderLines(now), ...now.deletedItems!].map(({ itemLifecycle, name }) => [name, itemLifecycle])).toEqual([
    ["Piwo pszeniczne 0,5 l", undefined],
    ["Tiramisu", "Cooked"],
    ["Cola 0,5 l", "Cooked"],
    ["Kawa", "Cooked"],
  ]);
});

test("what a promotion gives away is a line of the order", async () => {
  const free: PromotionalItem = {
    active: true,
    assignment: undefined,
    input: { tag: "FreeProductInput", selection: "Sos ostry" },
    promotionId: promotionIds.freeDip,
    promotionalItemId: 1,
    source: [],
    value: moneyFromNumber(0.01),
  };
  const order = await placed(requestOf([itemOf(drinks.coffee)], { promotionalItems: [free] }));
  expect([order.discounts, order.total]).toEqual([[], moneyFromNumber(11.01)]);
  const description = { freebie: "Sos gratis przy odbiorze", vatRate: "VatB" };
  expect(order.items[1]).toMatchObject([{ name: "Sos ostry", role: "Freebie", description }]);
});

test("orders are refused for a reason, and a shared account needs a PIN", async () => {
  const { address } = customers[3]!;
  const delivery = { tag: "Delivery", customDeliveryPrice: undefined, deliveryAddress: address } as const;
  const small = requestOf([itemOf(dishes.tiramisu)], { couponCodes: ["NONE"], fulfillmentMethod: delivery });
  const answer = await place(small);
  expect(answer.tag === "CheckoutFailure" && answer.fatalError.map(({ tag }) => tag)).toEqual([
    "InvalidCoupon",
    "OrderValueTooLow",
  ]);

  const asked = requestOf([
    itemOf({ tag: "CustomProduct", contents: { name: "Tort", price: moneyFromNumber(90), vatRate: undefined } }),
  ]);
  await expect(place(asked, undefined, as(shared))).rejects.toThrow("Authorization failed");
  const order = await placed({ ...asked, waiterPin: 7 }, undefined, as(shared));
  expect([order.waiterName, order.total]).toEqual(["Ola Mazur", moneyFromNumber(90)]);
});
