import { dayOf } from "../src/core/day.ts";
import { utcToLocalDateTime } from "../src/core/localDateTime.ts";
import { add, moneyFromNumber, moneyToHundredths, sub } from "../src/core/money.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import type { UTCTime } from "../src/core/utcTime.ts";
import { AdminUserId, VatId } from "../src/model/ids.ts";
import { localizedTextFor } from "../src/model/menu/localizedText.ts";
import type { ItemLifecycle } from "../src/model/orders/item.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import type { OrderOrigin } from "../src/model/orders/origin.ts";
import { customers } from "./customers.ts";
import { lineOf } from "./orderLines.ts";
import type { Wish } from "./orderLines.ts";
import { bases, dips, dishes, drinks, ingredients, noodles, pastaExtras, pizzas, sizes } from "./sampleIds.ts";
import { bistroId, bistroMenu, iceCreamId } from "./smallMenus.ts";
import { acceptedIn, changeOrder, decideOrder, invalidateOrder, staffDecision } from "./subjects/orders.ts";
import { placeOrder } from "./subjects/placeOrder.ts";
import type { OrderWishes } from "./subjects/placeOrder.ts";
import type { StaffMember, World } from "./world.ts";

const minute = 60_000;
const day = 24 * 60;

/** The same world some minutes ago, or ahead for a negative number. */
export const ago = (world: World, minutes: number): World => ({
  ...world,
  now: () => addMilliseconds(world.now(), -minutes * minute),
});

const bistroDishes = new Map(
  [...bistroMenu.catalogue.products].map(([id, { name }]) => [localizedTextFor("PL", name), id]),
);
const bistroDish = (name: string, more: Partial<Wish> = {}): Wish => ({ dish: [bistroDishes.get(name)!], ...more });

const hostileNote = `<img src=x onerror="alert('order note')"><b>Domofon nie działa</b> & proszę "dzwonić" — %{count} $\{name} \u202Eod tyłu\u202C 🍕🍕
Drugawierszzbardzodługimsłowembezżadnejprzerwyktórenigdziesięniemieści`;

/** Who decides about the orders. */
function team(world: World) {
  const [manager, waiter] = world.staff.all() as [StaffMember, StaffMember];
  return { manager, waiter };
}
const place = (world: World, minutesAgo: number, wishes: OrderWishes): OrderInfo =>
  placeOrder(ago(world, minutesAgo), wishes);
function accept(world: World, minutesAgo: number, order: OrderInfo, readyIn = 45, by = team(world).manager): OrderInfo {
  const then = ago(world, minutesAgo);
  const { requestedFulfillmentTime: deliveryTime } = order;
  const status = deliveryTime === undefined ? acceptedIn(then, readyIn) : ({ tag: "Accepted", deliveryTime } as const);
  return decideOrder(then, order, { status, source: staffDecision(by) });
}
/** Sets how far the kitchen is with each group of lines; the last state holds for the rest. */
const cook = (world: World, { id, items }: OrderInfo, ...states: readonly ItemLifecycle[]): OrderInfo =>
  changeOrder(world, id, {
    items: items.map((group, i) => group.map((line) => ({ ...line, itemLifecycle: states[i] ?? states.at(-1) }))),
  });
const inMinutes = (world: World, minutes: number): UTCTime => ago(world, -minutes).now();

export function seedOrders(world: World): void {
  history(world);
  placeWaiting(world);
  placeInKitchen(world);
  placeForLater(world);
  placeCancelled(world);
  placeAtTable(world);
}

function placeWaiting(world: World): void {
  place(world, 19, {
    customer: customers[3],
    fulfillment: "Delivery",
    dishes: [
      { dish: [pizzas.diavola], choices: [sizes.large] },
      { dish: [drinks.cola], quantity: 2 },
    ],
    fields: { userNote: hostileNote },
  });
  place(world, 11, {
    customer: customers[4],
    origin: { tag: "AndroidApp" },
    fulfillment: "Takeaway",
    dishes: [
      { dish: [dishes.carbonara], added: [noodles.penne, pastaExtras.chicken], removed: [noodles.spaghetti] },
      { dish: [dishes.tiramisu] },
    ],
    fields: { requestedFulfillmentTime: inMinutes(world, 150) },
  });
  place(world, 7, {
    restaurantId: bistroId,
    customer: customers[8],
    fulfillment: "Delivery",
    dishes: [
      bistroDish("Żurek z jajkiem i białą kiełbasą", { quantity: 2 }),
      bistroDish("Pierogi ruskie (10 szt.)", { note: "z podsmażoną cebulką" }),
      bistroDish("Kompot", { quantity: 2 }),
    ],
    fields: { paymentMethod: "Cash" },
  });
  place(world, 4, {
    customer: customers[5],
    origin: { tag: "ExternalIntegration", externalOrderOrigin: "Uber", integratorName: "Hub" },
    fulfillment: "CourierPickup",
    dishes: [{ dish: [pizzas.quattroFormaggi] }, { dish: [dishes.caesar], note: "sos osobno" }],
  });
  place(world, 1, {
    customer: customers[0],
    fulfillment: "Delivery",
    dishes: [
      {
        dish: [pizzas.capricciosa, pizzas.country],
        choices: [sizes.large],
        removed: [ingredients.onion],
        added: [ingredients.olives, dips.spicy],
        note: "dobrze wypieczona",
      },
      { dish: [drinks.lemonade], quantity: 2 },
    ],
    fields: {
      userNote: "Proszę zadzwonić, jak kurier będzie na dole.",
      previousReview: {
        content: "Pyszna pizza, ale ostatnio przyjechała trochę zimna.",
        rating: 4,
        restaurantRating: 5,
        reviewedAt: ago(world, 9 * day).now(),
      },
    },
  });
}

/** Also those that are ready. */
function placeInKitchen(world: World): void {
  const byPhone = place(world, 24, {
    customer: customers[1],
    origin: { tag: "Phone" },
    fulfillment: "Delivery",
    dishes: [
      { dish: [pizzas.hawaii, pizzas.margherita], choices: [bases.cream] },
      { dish: [pizzas.vegetarian], choices: [sizes.large], removed: [ingredients.corn] },
      { dish: [drinks.sparklingWater] },
    ],
    fields: {
      paymentMethod: "CashAndCard",
      tip: { tag: "Tip", contents: moneyFromNumber(10) },
      userNote: "Reszta ze 100 zł",
    },
  });
  const cardAmount = moneyFromNumber(60);
  const cashAmount = sub(byPhone.total, cardAmount);
  changeOrder(world, byPhone.id, { splitPaymentInfo: { tag: "SplitPaymentInfo", cardAmount, cashAmount } });
  cook(world, accept(world, 22, byPhone), "CookingStarted", "Displayed");
  const mixedRates: readonly Wish[] = [
    { dish: [pizzas.salami], quantity: 2 },
    { dish: [dishes.garlicBread] },
    { dish: [drinks.cola], quantity: 3 },
  ];
  cook(
    world,
    accept(
      world,
      31,
      place(world, 35, {
        customer: customers[6],
        fulfillment: "Takeaway",
        dishes: mixedRates,
        discounts: [{ name: "Druga pizza 10 zł taniej", description: "", value: moneyFromNumber(10) }],
        fields: { paymentMethod: "Card", userBadge: "Hash", vatId: VatId("6762499999") },
      }),
      20,
    ),
    "ReadyToBeServed",
    "Cooked",
  );
  const atTable = accept(
    world,
    14,
    place(world, 14, {
      restaurantId: bistroId,
      origin: { tag: "Bar" },
      fulfillment: "DineIn",
      dishes: [
        bistroDish("Kotlet schabowy z ziemniakami i mizerią", { note: "zamiast ziemniaków kasza" }),
        bistroDish("Placki ziemniaczane z gulaszem"),
        bistroDish("Herbata z cytryną", { quantity: 2 }),
      ],
      fields: { paymentMethod: "Offline" },
    }),
    15,
    team(world).waiter,
  );
  changeOrder(world, atTable.id, {
    fulfillmentMethod: {
      tag: "DineIn",
      location: {
        tag: "ServingLocation",
        areaId: world.servingAreas.get(bistroId)![1]!.id,
        areaName: "Ogródek",
        pointName: "T2",
      },
    },
  });
  const custom = accept(
    world,
    40,
    place(world, 41, {
      customer: customers[9],
      origin: { tag: "Custom", contents: "Instagram" },
      fulfillment: "Takeaway",
      dishes: [{ dish: [dishes.lasagne] }],
    }),
  );
  const cake = lineOf("Tort urodzinowy na zamówienie", moneyFromNumber(120), {
    description: { tag: "TextDescription", description: "Spoza karty, bez stawki VAT", vatRate: undefined },
    note: "„Sto lat, Babciu!”",
  });
  changeOrder(world, custom.id, {
    items: [...custom.items, [{ ...cake, itemInfoId: { groupIndex: custom.items.length, itemIndex: 0 } }]],
    total: add(custom.total, cake.total),
  });

  cook(
    world,
    accept(world, 33, place(world, 37, { restaurantId: iceCreamId, customer: customers[2], fulfillment: "Takeaway" })),
    "ReadyToBeServed",
  );
}

function placeForLater(world: World): void {
  accept(
    world,
    90,
    place(world, 95, {
      customer: customers[10],
      fulfillment: "Delivery",
      dishes: [
        { dish: [pizzas.prosciutto], quantity: 4, choices: [sizes.large] },
        { dish: [drinks.cola], quantity: 6 },
      ],
      fields: {
        requestedFulfillmentTime: inMinutes(world, day + 60),
        userNote: "Imieniny w biurze, wejście od podwórka",
      },
    }),
  );
}

/** From outside, after it was accepted. */
function placeCancelled(world: World): void {
  const cancelled = accept(
    world,
    28,
    place(world, 30, {
      customer: customers[11],
      origin: { tag: "ExternalIntegration", externalOrderOrigin: "Wolt", integratorName: "Hub" },
      fulfillment: "CourierPickup",
      dishes: [{ dish: [pizzas.tonno] }],
      fields: { locale: "EN" },
    }),
  );
  invalidateOrder(ago(world, 12), cancelled, {
    originator: {
      tag: "CancelledByExternalIntegration",
      contents: { externalOrderOrigin: "Wolt", integratorName: "Hub" },
    },
    message: "Customer changed their mind",
  });
}

/** Taken at the till, where it can be changed and split; the dips are on the house. */
function placeAtTable(world: World): void {
  const order = accept(
    world,
    16,
    place(world, 17, {
      customer: customers[0],
      origin: { tag: "Bar" },
      fulfillment: "DineIn",
      dishes: [{ dish: [pizzas.prosciutto], quantity: 2 }, { dish: [dishes.tomatoSoup] }, { dish: [drinks.beer] }],
      fields: { hasOrderDraft: true, paymentMethod: "Offline" },
    }),
    20,
    team(world).waiter,
  );
  const dip = lineOf("Sos czosnkowy", moneyFromNumber(0), {
    description: { tag: "FreebieDescription", freebie: "Gratis do pizzy", vatRate: "VatB" },
    quantity: 2,
    role: "Freebie",
  });
  const [pizza = [], ...others] = order.items;
  changeOrder(world, order.id, {
    items: [[...pizza, { ...dip, itemInfoId: { groupIndex: 0, itemIndex: 1 } }], ...others],
  });
}

const origins: readonly OrderOrigin[] = [
  { tag: "Online" },
  { tag: "Phone" },
  { tag: "Online" },
  { tag: "ExternalIntegration", externalOrderOrigin: "Glovo", integratorName: "Hub" },
  { tag: "Bar" },
  { tag: "IosApp" },
  { tag: "Pyszne" },
  { tag: "Online" },
  { tag: "Portal" },
  { tag: "QrWaiter" },
  { tag: "Quillmar" },
  { tag: "ExternalIntegration", externalOrderOrigin: "Takeaway", integratorName: "Hub" },
  { tag: "Other" },
  { tag: "PizzaPortal" },
];

/** Ten days of finished orders; here and there one that went wrong. Today's come at any hour: there must be some. */
function history(world: World): void {
  const { timezone } = team(world).manager.info;
  const today = utcToLocalDateTime(world.now(), timezone).date;
  const isOpen = (minutesAgo: number): boolean => {
    const { date, time } = utcToLocalDateTime(ago(world, minutesAgo).now(), timezone);
    const hour = time / 3_600_000;
    return date === today || (hour >= 11 && hour < 22);
  };
  const times = Array.from({ length: 150 }, (_, i) => 10 * day - i * 95).filter(
    (minutes) => minutes > 75 && isOpen(minutes),
  );
  for (const [i, minutesAgo] of times.entries()) {
    const origin = origins[i % origins.length]!;
    const order = placeOrder(ago(world, minutesAgo), {
      origin,
      customer: customers[i % customers.length]!,
      restaurantId: i % 9 === 4 ? iceCreamId : i % 3 === 2 ? bistroId : undefined,
      fields: { hasPortalParseWarning: origin.tag === "Pyszne" },
    });
    finish(world, order, minutesAgo, i);
  }
}

function finish(world: World, order: OrderInfo, minutesAgo: number, i: number): void {
  const { manager, waiter } = team(world);
  const then = ago(world, minutesAgo - 4);
  const archived = {
    lifecycle: "Archived",
    archivization: { tag: "Archivization", staffId: waiter.info.staffId, staffName: waiter.info.fullName },
  } as const;
  switch (i % 17) {
    case 4:
      decideOrder(then, order, {
        status: { tag: "Rejected" },
        message: "Za dużo zamówień",
        source: staffDecision(manager),
      });
      break;
    case 9:
      decideOrder(then, order, {
        status: { tag: "Rejected" },
        source: { tag: "System", status: "ConfirmationTimeout" },
      });
      break;
    case 11:
      invalidateOrder(then, accept(world, minutesAgo - 2, order), {
        originator: { tag: "RestaurantStaff", contents: manager.info.staffId },
        message: "Klient nie odebrał",
      });
      break;
    case 15:
      invalidateOrder(then, accept(world, minutesAgo - 2, order), {
        originator: { tag: "KorvaneAdmin", contents: AdminUserId(3) },
        message: "Podwójna płatność",
      });
      break;
    default: {
      accept(world, minutesAgo - 3, order);
      const printedAt = ago(world, minutesAgo - 50).now();
      changeOrder(ago(world, minutesAgo - 55), order.id, {
        ...archived,
        items: order.items.map((group) => group.map((line) => ({ ...line, itemLifecycle: "ReadyToBeServed" }))),
        ...(i % 2 === 0 && {
          receiptInfo: {
            number: `W${String(1200 + i).padStart(6, "0")}`,
            preparedOnly: false,
            printedAt,
            printerType: "Posnet",
            receiptType: { tag: "Paper" },
            total: moneyToHundredths(order.total),
            url: undefined,
          },
        }),
        ...(i % 12 === 5 && {
          vatId: VatId("1234563218"),
          invoiceInfo: { issueDate: dayOf(printedAt), number: `FV ${100 + i}/${dayOf(printedAt).slice(0, 4)}` },
        }),
      });
      return;
    }
  }
  changeOrder(then, order.id, archived);
}
