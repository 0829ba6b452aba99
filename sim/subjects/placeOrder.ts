import { utcToLocalDateTime } from "../../src/core/localDateTime.ts";
import { additiveNegate, additiveSum, moneyFromNumber, noMoney } from "../../src/core/money.ts";
import { addMilliseconds } from "../../src/core/utcTime.ts";
import type { UTCTime } from "../../src/core/utcTime.ts";
import { UUID } from "../../src/core/uuid.ts";
import type { MenuEntityId } from "../../src/core/uuid.ts";
import { menuEnvAt } from "../../src/features/cart/menuEnv.ts";
import { ExternalSourceName, OrderId, OrderUUID, RestaurantId, UserId } from "../../src/model/ids.ts";
import type { MenuDocument } from "../../src/model/menu/menuDocument.ts";
import type { CatalogueProduct } from "../../src/model/menu/product.ts";
import type { DiscountInfo, ItemInfo } from "../../src/model/orders/item.ts";
import { menuFulfillmentMethodOf, menuOrderOriginOf } from "../../src/model/orders/menuClasses.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../../src/model/orders/orderInfo.ts";
import { orderDeliveryPrice } from "../../src/model/orders/orderQuestions.ts";
import type { OrderOrigin } from "../../src/model/orders/origin.ts";
import type { ExternalId } from "../../src/model/orders/sideRecords.ts";
import type { RestaurantInfo } from "../../src/model/staff/staffInfo.ts";
import { choiceField, command, optionalNumberField, optionField, refuse, textField } from "../command.ts";
import { customers, deliveryZoneAt, distanceBetween } from "../customers.ts";
import type { Customer } from "../customers.ts";
import { dishLine, lineOf } from "../orderLines.ts";
import type { Wish } from "../orderLines.ts";
import type { Subject } from "../subject.ts";
import { pick } from "../world.ts";
import type { World } from "../world.ts";

/** What is wanted of a new order; the world chooses the rest. */
export interface OrderWishes {
  readonly restaurantId?: RestaurantId | undefined;
  readonly customer?: Customer | undefined;
  readonly origin?: OrderOrigin | undefined;
  readonly fulfillment?: OrderInfoFulfillment["tag"] | undefined;
  readonly dishes?: readonly Wish[] | undefined;
  readonly discounts?: readonly DiscountInfo[] | undefined;
  readonly orderedAt?: UTCTime | undefined;
  /** Of what is computed here, or of what only some orders have. */
  readonly fields?: Partial<OrderInfo> | undefined;
}

/** Something to eat, or to drink with it. */
export function randomWish(world: World, { catalogue }: MenuDocument, isFirst: boolean): Wish {
  const { categories, customParameters, modifiers, products } = catalogue;
  const isFood = ({ category }: CatalogueProduct) => categories.get(category)!.packagingContainersConfig !== undefined;
  const available = [...products].filter(
    ([, dish]) => dish.availability === "Available" && !dish.availabilitySchedule && (!isFirst || isFood(dish)),
  );
  const [id, dish] = pick(world, available);
  const isDivisible = [...categories.get(dish.category)!.divisibleV2.values.values()].includes(true);
  const others = available.filter(([other, { category }]) => category === dish.category && other !== id);
  const extras = dish.productModifiers.flatMap((group) =>
    modifiers.get(group)!.sections.flatMap(({ items }) => items.entries),
  );
  return {
    dish: isDivisible && world.random() < 0.25 ? [id, pick(world, others)[0]] : [id],
    quantity: world.random() < 0.8 ? 1 : 2,
    choices: [...customParameters.values()].map(({ choices }) => pick(world, choices.entries)[0]),
    added: extras.length > 0 && world.random() < 0.3 ? [pick(world, extras)[0]] : [],
  };
}

/** Half of the online orders are brought to the customer. */
const usualFulfillment = (world: World, { tag }: OrderOrigin): OrderInfoFulfillment["tag"] =>
  tag === "Bar" || tag === "QrWaiter" ? "DineIn" : world.random() < 0.6 ? "Delivery" : "Takeaway";

function fulfillmentOf(
  tag: OrderInfoFulfillment["tag"],
  { address }: Customer,
  restaurant: RestaurantInfo,
  id: number,
): OrderInfoFulfillment {
  const pickupCode = String(1000 + ((id * 37) % 9000));
  switch (tag) {
    case "Delivery": {
      const distance = address.coordinates && distanceBetween(address.coordinates, restaurant.coordinates);
      const zone = distance === undefined ? undefined : deliveryZoneAt(distance);
      return {
        tag,
        deliveryAddress: address,
        deliveryCost: moneyFromNumber(zone?.cost ?? 0),
        deliveryZoneName: zone?.name,
        distanceFromRestaurant: distance,
      };
    }
    case "Takeaway":
      return { tag, pickupCode: undefined };
    case "DineIn":
      return { tag, location: { tag: "Table", number: 1 + (id % 12) } };
    case "CourierPickup":
      return { tag, pickupCode, deliveryFee: moneyFromNumber(7.99) };
  }
}

/** One box for each dish that the menu packs, as a line of its own. */
function packagingLines(menu: MenuDocument, wishes: readonly Wish[]): readonly ItemInfo[] {
  const { categories, packagingContainers, products } = menu.catalogue;
  const counts = new Map<MenuEntityId, number>();
  for (const { dish, quantity = 1 } of wishes) {
    const config = categories.get(products.get(dish[0])!.category)?.packagingContainersConfig;
    const container = config?.allowedContainers[0];
    if (container !== undefined) counts.set(container, (counts.get(container) ?? 0) + quantity);
  }
  return [...counts].map(([id, quantity]) => {
    const { name, price, vatRate } = packagingContainers.get(id)!;
    const description = { tag: "TextDescription", description: "Opakowanie", vatRate } as const;
    return lineOf(name.get("PL") ?? "", price, { description, quantity, role: "Side" });
  });
}

function externalIdOf(origin: OrderOrigin, id: number): ExternalId | undefined {
  if (origin.tag !== "ExternalIntegration") return undefined;
  const displayId = `${origin.externalOrderOrigin.charAt(0)}-${id % 10_000}`;
  return {
    displayId,
    externalId: `${origin.integratorName}:${id}`,
    source: ExternalSourceName(origin.externalOrderOrigin),
  };
}

/** An identifier that is the same in each run. */
const uuidOf = (id: number): UUID => UUID(`a0000000-0000-4000-8000-${String(id).padStart(12, "0")}`);

/** Where customers have an account with the platform. */
const ownChannels: ReadonlySet<OrderOrigin["tag"]> = new Set(["Online", "AndroidApp", "IosApp"]);
const paysAtOnce = (origin: OrderOrigin): boolean => !["Phone", "Bar", "QrWaiter", "Custom"].includes(origin.tag);

/** A complete order that waits for the restaurant's decision. */
export function placeOrder(world: World, wishes: OrderWishes = {}): OrderInfo {
  const restaurants = world.restaurants.all().filter(({ id }) => world.menus.get(id) !== undefined);
  const restaurant = wishes.restaurantId === undefined ? restaurants[0] : world.restaurants.get(wishes.restaurantId);
  const menu = restaurant && world.menus.get(restaurant.id);
  if (restaurant === undefined || menu === undefined) throw new Error("This restaurant has no menu");
  const id = OrderId(Math.max(48_200, ...world.orders.entries().map(([key]) => key)) + 1);
  const { origin = { tag: "Online" }, discounts = [], orderedAt = world.now() } = wishes;
  const customer = wishes.customer ?? pick(world, customers);
  const dishes =
    wishes.dishes ??
    Array.from({ length: 1 + Math.floor(world.random() * 4) }, (_, i) => randomWish(world, menu, i === 0));
  const tag = wishes.fulfillment ?? usualFulfillment(world, origin);
  const fulfillmentMethod = fulfillmentOf(tag, customer, restaurant, id);
  const packaging = tag === "DineIn" ? [] : packagingLines(menu, dishes);
  const env = menuEnvAt(menu.catalogue, {
    locale: "PL",
    time: utcToLocalDateTime(orderedAt, menu.timeZone),
    origin: menuOrderOriginOf(origin),
    fulfillmentMethod: menuFulfillmentMethodOf({ tag }),
  });
  const lines = [...dishes.map((wish) => dishLine(menu.catalogue, env, wish)), ...packaging];
  const items = lines.map((line, groupIndex) => [{ ...line, itemInfoId: { groupIndex, itemIndex: 0 } }]);
  const tip = wishes.fields?.tip?.contents ?? noMoney;
  const reductions = discounts.map(({ value }) => additiveNegate(value));
  const deliveryPrice = orderDeliveryPrice({ fulfillmentMethod }) ?? noMoney;
  const parts = [...items.flat().map(({ total }) => total), ...reductions, deliveryPrice, tip];
  const isGuest = tag === "DineIn";
  const earlier = world.orders.all().filter((order) => order.customer.phone === customer.phone);
  const order: OrderInfo = {
    archivization: undefined,
    canBeInvalidated: true,
    canBeInvalidatedFromVentarro: true,
    canBeRejected: true,
    confirmation: undefined,
    correctedTotal: undefined,
    crmContent: undefined,
    currency: restaurant.currency,
    customer: isGuest
      ? { email: undefined, name: undefined, originalPhone: undefined, phone: undefined }
      : { email: customer.email, name: customer.name, originalPhone: customer.phone, phone: customer.phone },
    customerCompletedOrders: isGuest ? undefined : earlier.filter(({ state }) => state === "Completed").length,
    deletedItems: undefined,
    discounts,
    editable: false,
    externalConfirmationStatus: origin.tag === "ExternalIntegration" ? "NotSent" : undefined,
    externalId: externalIdOf(origin, id),
    externalSourceName: undefined,
    fulfillmentMethod,
    generatedCoupons: [],
    hasOrderDraft: false,
    hasPortalParseWarning: false,
    id,
    incomplete: false,
    invalidation: undefined,
    invoiceInfo: undefined,
    isDispatched: true,
    isWaitingForConfirmation: true,
    items,
    lifecycle: "Current",
    locale: "PL",
    orderedAt,
    originV2: origin,
    paymentMethod: paysAtOnce(origin) ? "Online" : "Cash",
    previousReview: undefined,
    receiptInfo: undefined,
    requestedFulfillmentTime: undefined,
    restaurantId: restaurant.id,
    restaurantName: restaurant.name,
    shortId: `${restaurant.orderNumberPrefix}${id % 1000}`,
    splitPaymentInfo: undefined,
    state: "WaitingForConfirmation",
    tip: undefined,
    total: additiveSum(parts),
    updatedAt: orderedAt,
    userBadge: isGuest ? undefined : (earlier.at(-1)?.userBadge ?? customer.badge),
    userId: isGuest || !ownChannels.has(origin.tag) ? undefined : UserId(Number(customer.phone.slice(-6))),
    userNote: undefined,
    uuid: OrderUUID(uuidOf(id)),
    vatId: undefined,
    waiterName: undefined,
    ...wishes.fields,
  };
  world.orders.set(id, order);
  return order;
}

const mostWaiting = 8;
/** Online orders come at random, until too many wait: nobody may be at the terminal. */
export function orderByItself(world: World, milliseconds: number): void {
  const { orderEvery = 0 } = world.options;
  if (orderEvery === 0 || world.random() >= milliseconds / orderEvery) return;
  if (world.orders.all().filter(({ state }) => state === "WaitingForConfirmation").length >= mostWaiting) return;
  placeOrder(world, { restaurantId: pick(world, world.menus.entries())[0] });
}

/** The channels by the names that the command takes. */
const origins: { readonly [name: string]: OrderOrigin } = {
  Online: { tag: "Online" },
  AndroidApp: { tag: "AndroidApp" },
  IosApp: { tag: "IosApp" },
  Portal: { tag: "Portal" },
  Quillmar: { tag: "Quillmar" },
  Pyszne: { tag: "Pyszne" },
  PizzaPortal: { tag: "PizzaPortal" },
  QrWaiter: { tag: "QrWaiter" },
  Phone: { tag: "Phone" },
  Other: { tag: "Other" },
  Takeaway: { tag: "ExternalIntegration", externalOrderOrigin: "Takeaway", integratorName: "Hub" },
  Uber: { tag: "ExternalIntegration", externalOrderOrigin: "Uber", integratorName: "Hub" },
  Glovo: { tag: "ExternalIntegration", externalOrderOrigin: "Glovo", integratorName: "Hub" },
  Wolt: { tag: "ExternalIntegration", externalOrderOrigin: "Wolt", integratorName: "Hub" },
};

const fulfillments = ["Delivery", "Takeaway", "DineIn", "CourierPickup"] as const;

export const restaurantField = choiceField(RestaurantId, "the first", (world) =>
  world.restaurants.all().map(({ id, name }) => [id, name]),
);

export const ordering: Subject = {
  commands: {
    placeOrder: command(
      "An online order comes in",
      {
        restaurant: restaurantField,
        origin: optionField("the web site", Object.keys(origins)),
        fulfillment: optionField("at random", fulfillments),
        inMinutes: optionalNumberField,
        note: textField(),
      },
      (world, { restaurant, origin = "Online", fulfillment, inMinutes, note }) => {
        if (restaurant !== undefined && world.menus.get(restaurant) === undefined)
          refuse("This restaurant has no menu");
        const due = inMinutes === undefined ? undefined : addMilliseconds(world.now(), inMinutes * 60_000);
        const order = placeOrder(world, {
          restaurantId: restaurant,
          fulfillment,
          origin: origins[origin]!,
          fields: { requestedFulfillmentTime: due, userNote: note || undefined },
        });
        return `Order ${order.id} for ${order.customer.name ?? "a guest"}`;
      },
    ),
  },
};
