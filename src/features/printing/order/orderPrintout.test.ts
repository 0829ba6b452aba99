import { describe, expect, test } from "vitest";
import { moneyFromHundredths, noMoney } from "../../../core/money.ts";
import { unsafeDecode } from "../../../core/schema.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { ExternalSourceName, IntegrationId, RestaurantId, ServingAreaId } from "../../../model/ids.ts";
import { Catalogue } from "../../../model/menu/catalogue.ts";
import { menuIds as ids, wholeCatalogue } from "../../../model/menu/wholeMenu.fixture.ts";
import type { ItemInfo } from "../../../model/orders/item.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderFormatSection } from "../../../model/printing/orderFormat.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import { Printables } from "../../../model/printing/printer.ts";
import { printedLines } from "../printedLines.fixture.ts";
import { orderPrintoutDocument, orderPrintoutForPrinter } from "./orderPrintout.ts";
import type { OrderPrintoutConfig } from "./orderPrintout.ts";
import { everySection, sampleConfig } from "./printout.fixture.ts";
import { sampleOrder } from "./sampleOrder.ts";

type Tag = OrderFormatSection["tag"];
const small = { bold: false, size: "Small" } as const;
/** The configuration for a layout of one section in small letters under a separator. */
function onlySection(tag: Tag, changes: Partial<OrderPrintoutConfig> = {}): OrderPrintoutConfig {
  const section = everySection.find((candidate) => candidate.tag === tag)!;
  const sections = [{ ...section, textStyle: small, separatorOnTop: true }];
  return { ...sampleConfig, ...changes, orderFormat: { tag: "OrderFormat", sections } };
}
const printed = (tag: Tag, order: Partial<OrderInfo>, config?: Partial<OrderPrintoutConfig>): readonly string[] =>
  printedLines(
    orderPrintoutDocument(onlySection(tag, config), {
      order: { ...sampleOrder, ...order },
      mPreviousOrder: undefined,
    }),
  );

const at = (areaId: number, pointName: string): Partial<OrderInfo> => ({
  fulfillmentMethod: {
    tag: "DineIn",
    location: { tag: "ServingLocation", areaId: ServingAreaId(areaId), areaName: "Garden", pointName },
  },
});
const table = { position: { x: 0, y: 0 }, shape: { tag: "Circle", diameter: 1 } } as const;
const garden = {
  createdAt: UTCTime("2024-01-01T10:00Z"),
  id: ServingAreaId(7),
  index: undefined,
  name: "Garden",
  points: [
    { name: "G1", description: "under the oak", ...table },
    { name: "G2", description: "  ", ...table },
  ],
  restaurantId: RestaurantId(1),
  updatedAt: UTCTime("2024-01-01T10:00Z"),
};
const servingAreas = [garden];
const accepted = (deliveryTime: string): Partial<OrderInfo> => ({
  confirmation: { ...sampleOrder.confirmation!, status: { tag: "Accepted", deliveryTime: UTCTime(deliveryTime) } },
});
const rejected: Partial<OrderInfo> = { confirmation: { ...sampleOrder.confirmation!, status: { tag: "Rejected" } } };
const requested = { requestedFulfillmentTime: UTCTime("2018-08-01T15:00Z") };
const externalId = { displayId: undefined, externalId: "abc-77", source: ExternalSourceName("Hub") };
const crmContent = { text: "See [SITE_DOMAIN] or [SITE_DOMAIN]", actionUrl: undefined };

type Case = readonly [Tag, Partial<OrderInfo>, readonly string[], Partial<OrderPrintoutConfig>?];
const cases: readonly Case[] = [
  ["OrderPlacementDateTime", { orderedAt: UTCTime("2018-08-01T22:30Z") }, ["02.08.2018|00:30"]],
  ["OrderPlacementDateTime", { orderedAt: undefined }, []],
  ["OrderNumber", { shortId: undefined }, ["Order number  @"]],
  ["OrderNumber", { originV2: { tag: "Other" } }, ["Order number R-1337 "]],
  ["ExternalOrderId", { externalId }, ["Origin: Hub", "Number: abc-77"]],
  ["FulfillmentMethod", { fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined } }, ["PICKUP"]],
  [
    "FulfillmentMethod",
    { fulfillmentMethod: { tag: "CourierPickup", deliveryFee: noMoney, pickupCode: "X5" } },
    ["COURIER PICKUP", "#Pickup code: X5"],
  ],
  ["TableNumber", { fulfillmentMethod: { tag: "DineIn", location: { tag: "Table", number: 4 } } }, ["TABLE 4"]],
  ["TableNumber", at(7, "G1"), ["TABLE G1"]],
  ["TableNumber", { fulfillmentMethod: { tag: "DineIn", location: undefined } }, []],
  ["ServingPointDescription", at(7, "G1"), ["under the oak"], { servingAreas }],
  ["ServingPointDescription", at(7, "G2"), [], { servingAreas }],
  ["ServingPointDescription", at(8, "G1"), [], { servingAreas }],
  ["ServingAreaName", at(8, "G1"), ["Garden"]],
  ["FulfillmentTime", {}, ["As soon as possible", "14:45"]],
  ["FulfillmentTime", { ...requested, ...rejected }, ["Specific time: "]],
  // Past midnight in Warsaw, though not in UTC.
  ["FulfillmentTime", { ...requested, ...accepted("2018-08-01T22:10Z") }, ["Specific time: ", "02.08.2018 00:10"]],
  ["UserBadge", { userBadge: "Bang" }, ["[!]"]],
  ["CustomerPhoneNumber", {}, ["PHONE", "+48 22 555 01 23"], { country: "DE" }],
  ["DeliveryAddress", at(7, "G1"), ["John Smith"]],
  [
    "DeliveryCost",
    { fulfillmentMethod: { tag: "CourierPickup", deliveryFee: moneyFromHundredths(750), pickupCode: undefined } },
    ["", "Delivery:|7,50 zł"],
  ],
  ["DeliveryCost", { fulfillmentMethod: { tag: "CourierPickup", deliveryFee: noMoney, pickupCode: undefined } }, []],
  ["Tip", { tip: { tag: "Tip", contents: noMoney } }, ["Tip:|0,00 zł"]],
  ["PaymentMethod", { paymentMethod: "Offline" }, []],
  ["UserNote", { userNote: "" }, []],
  ["CrmContent", { crmContent }, ["See venezia.example.com or [SITE_DOMAIN]"]],
  ["CrmContent", {}, ["", "QR https://restaurant.example.com&utm_medium=ticket"], { siteUrl: undefined }],
];
test.each(cases.map((row) => ({ row })))("$row.0 %#", ({ row: [tag, order, lines, config] }) => {
  // An empty section leaves no separator behind.
  expect(printed(tag, order, config)).toEqual(lines.length === 0 ? [] : ["---", ...lines]);
});

test("a Croatian printout says that it is no receipt", () => {
  expect(printed("UserBadge", {}, { country: "HR" })).toEqual(["---", "This is not a fiscal document"]);
});

const line = (name: string, quantity = 1): ItemInfo => ({
  ...sampleOrder.items[1]![0]!,
  description: { tag: "NoDescription" },
  name,
  quantity,
});
const orderOf = (...items: readonly ItemInfo[]): OrderInfo => ({ ...sampleOrder, items: [items] });
const shown = (document: readonly PrintCommand[]): readonly string[] =>
  printedLines(document).filter((text) => text !== "" && !text.endsWith("zł"));

test("the lines of an item", () => {
  const [pizza] = sampleOrder.items[3]!;
  if (pizza?.description.tag !== "ProductDescription") throw new Error("The sample has another order");
  const [margherita] = pizza.description.productParts;
  const several = { modifierItem: "Egg", quantity: 3, value: noMoney };
  const modifiers = [{ ...margherita!.modifiers[0]!, addedItems: [several], removedItems: [] }];
  const description = { ...pizza.description, modifiers, productParts: [{ ...margherita!, category: undefined }] };
  const item = { ...pizza, description, note: "hot\nsliced", quantity: 2 };
  expect(
    printedLines(orderPrintoutDocument(onlySection("Items"), { order: orderOf(item), mPreviousOrder: undefined })),
  ).toEqual([
    "---",
    "",
    "[ ] 2x MenuV2 produkt - split, Large, Thin, Very Hot, Thin",
    "    ! hot",
    "sliced",
    "    + 3 × Egg",
    "    - Salami",
    "    + Mushrooms",
    "20,00 zł",
    "",
    " %  Percentage-based discount on pizza|-6,00 zł",
  ]);
});

describe("changes and chosen dishes", () => {
  const categories = { ...wholeCatalogue.categories, [ids.drinks]: wholeCatalogue.categories[ids.pizzas]! };
  const config = onlySection("Items", {
    catalogue: unsafeDecode(Catalogue, { ...wholeCatalogue, categories }),
    restaurantId: RestaurantId(42),
  });
  const rule = { fulfillmentMethod: "TakeawayAndDelivery", restaurant: 42 };
  const printables = unsafeDecode(Printables, {
    tag: "Printables",
    additionalProductsInPrintedOrder: [{ tag: "AdditionalProductsInPrintedOrder", category: ids.drinks, ...rule }],
    includedCategories: { 42: Object.keys(categories) },
    includedProducts: { 42: Object.keys(wholeCatalogue.products) },
    printedOrdersWithProducts: [{ tag: "SingleProduct", product: ids.margherita, ...rule }],
  });
  const before = orderOf(line("Margherita", 2), line("Cola"), line("Gift card"));
  const after = orderOf(line("Margherita", 3), line("Cola"));
  const cancelled: OrderInfo = {
    ...before,
    invalidation: {
      invalidatedAt: UTCTime("2018-08-01T13:00Z"),
      message: undefined,
      originator: { tag: "CancelledByAPIIntegration", contents: IntegrationId(1) },
      refunded: undefined,
    },
  };

  test.each<readonly [string, OrderInfo, OrderInfo | undefined, readonly string[], readonly string[]]>([
    [
      "a new order",
      before,
      undefined,
      ["[ ] 2x Margherita", "[ ] 1x Cola", "[ ] 1x Gift card"],
      ["[ ] 2x Margherita", "---", "[ ] 1x Cola"],
    ],
    [
      "an unchanged order",
      before,
      before,
      ["[ ] 2x Margherita", "[ ] 1x Cola", "[ ] 1x Gift card"],
      ["[ ] 2x Margherita", "---", "[ ] 1x Cola"],
    ],
    [
      "a changed order",
      after,
      before,
      ["#Added", "[ ] 1x Margherita", "---", "#Removed", "[ ] 1x Gift card", "---"],
      ["#Added", "[ ] 1x Margherita", "---"],
    ],
    [
      "a cancelled order", // without a difference between the lines themselves
      cancelled,
      before,
      ["[ ] 2x Margherita", "[ ] 1x Cola", "[ ] 1x Gift card"],
      ["#Order cancelled", "[ ] 2x Margherita", "---"],
    ],
    ["an order of others", orderOf(line("Gift card")), undefined, ["[ ] 1x Gift card"], []],
  ])("%s", (_, order, mPreviousOrder, all, chosen) => {
    const withSeparator = (lines: readonly string[]) => (lines.length === 0 ? [] : ["---", ...lines]);
    const change = { order, mPreviousOrder };
    expect(shown(orderPrintoutDocument(config, change))).toEqual(withSeparator(all));
    expect(shown(orderPrintoutForPrinter(config, printables, change))).toEqual(withSeparator(chosen));
  });
});
