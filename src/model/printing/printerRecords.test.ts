/*
 * Holds the schemas of printers, kitchen displays, host printers and queued jobs to literal JSON,
 * and pins the default layout. Two whole records go through `examineSchema`, which is expected to
 * give back the same JSON, the paths of the optional fields and nothing unnoticed. Smaller values
 * are only decoded and encoded again. The product rules at the top are shared by the printer and
 * the display, so a change to them affects both tests.
 */
import { expect, test } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import type { Any, Json, JsonObject } from "../../core/schema.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import { DisplayConfig } from "../kitchen/displayConfig.ts";
import { menuIds as ids } from "../menu/wholeMenu.fixture.ts";
import { BluetoothDeviceInfo, PrintBackend } from "./hostPrinters.ts";
import { defaultOrderFormat, OrderFormat, styleOfTextStyle } from "./orderFormat.ts";
import { PrinterForAccount, PrinterInfo } from "./printer.ts";
import { ScheduledPrintJob } from "./printerRequests.ts";

const small = { bold: false, size: "Small" };
/**
 * Bold, unlike the constant of the same name behind the default layout.
 */
const large = { bold: true, size: "Large" };
const additional = {
  tag: "AdditionalProductsInPrintedOrder",
  category: ids.drinks,
  fulfillmentMethod: "DineIn",
  restaurant: 42,
};
const anyOther = { tag: "EveryOtherProduct", fulfillmentMethod: "TakeawayAndDelivery", restaurant: 42 };
const rules = [
  { tag: "EveryProductFromCategory", category: ids.pizzas, fulfillmentMethod: "DineIn", restaurant: 42 },
  { tag: "SingleProduct", fulfillmentMethod: "DineIn", product: ids.cola, restaurant: 42 },
];
/**
 * Every optional field has a value here. The sections include "FulfillmentTime" and "Items", the
 * two kinds that have fields beyond the common ones. `toEqual` compares arrays in order, so the
 * category ids must be written in the sorted order given here.
 */
const printer = {
  accountId: 3,
  copies: 2,
  id: 11,
  info: { tag: "FiscalNetworkPrinter", host: "10.0.0.5", port: 6001, protocol: "Posnet" },
  name: "Kitchen",
  orderFormat: {
    tag: "OrderFormat",
    sections: [
      { tag: "OrderNumber", separatorOnTop: true, textStyle: large },
      {
        tag: "FulfillmentTime",
        asapTextStyle: small,
        onHourTextStyle: large,
        separatorOnTop: false,
        textStyle: small,
      },
      {
        tag: "Items",
        separatorOnTop: true,
        showItemCategory: true,
        showItemPrice: false,
        showSquareBeforeItem: true,
        textStyle: small,
      },
    ],
  },
  printables: {
    tag: "Printables",
    additionalProductsInPrintedOrder: [additional],
    includedCategories: { 42: [ids.pizzas, ids.drinks].sort() },
    includedProducts: { 42: [ids.cola] },
    printedOrdersWithProducts: rules,
    printedOtherProducts: [anyOther],
    printedPackagingContainers: [{ tag: "EveryPackagingContainer", fulfillmentMethod: "DineIn", restaurant: 42 }],
    printsCategoryReports: true,
    printsInvoices: 2,
    printsReports: true,
    printsSalesReports: false,
  },
  restaurants: [42],
  terminalId: 9,
};

test("a whole printer is read and written, and each of its faults is named", () => {
  const answer = { operatedByThisTerminal: true, printer };
  // In `Printables` all fields but these two are optional, so their labels are taken from the
  // value itself. A field removed from `printer` above would also vanish from this expectation.
  const choice = Object.keys(printer.printables).filter(
    (label) => label !== "tag" && label !== "printedOrdersWithProducts",
  );
  // Paths skip array positions: `fulfillmentMethod` is listed once for all the rules in
  // `printedOrdersWithProducts`.
  const optionals = [
    "orderFormat",
    "restaurants",
    "terminalId",
    "printables.printedOrdersWithProducts.fulfillmentMethod",
    ...choice.map((label) => `printables.${label}`),
  ];
  // The printer is nested in the answer, so "printables.printsReports" is expected as
  // "printer.printables.printsReports". `operatedByThisTerminal` isn't in the list and is thereby
  // required. The labels are sorted because their order counts in the comparison.
  expect(examineSchema(PrinterForAccount, answer)).toEqual({
    written: answer,
    optionals: optionals.map((label) => `printer.${label}`).sort(),
    unnoticed: [],
  });
});

// `products` and `otherProducts` are missing from the expected optionals, so a display must have
// both, even though a printer may lack its `printedOtherProducts`. The empty list under 42 covers
// a restaurant with no included product.
test("a whole kitchen display is read and written, and each of its faults is named", () => {
  const settings = [{ tag: "OrderNumber" }, { tag: "DishesAndCategories", showCategories: false }];
  const config = {
    additionalProducts: [additional],
    displaySettings: { settings },
    includedCategories: { 42: [ids.pizzas] },
    includedProducts: { 42: [] },
    otherProducts: [anyOther],
    products: rules,
  };
  expect(examineSchema(DisplayConfig, config)).toEqual({
    written: config,
    optionals: [
      "additionalProducts",
      "displaySettings",
      "includedCategories",
      "includedProducts",
      "products.fulfillmentMethod",
    ],
    unnoticed: [],
  });
});

const document = [{ tag: "Separator" }, { tag: "QRCode", contents: "https://www.example.com" }];
// The comparison is exact: an absent `name` or `title` must be written as null again, and the time
// must keep its milliseconds.
test.each<readonly [Any, Json]>([
  [PrintBackend, { tag: "WebPrint" }],
  [BluetoothDeviceInfo, { address: "00:11", name: null }],
  [PrinterInfo, { tag: "VoucherNetworkPrinter", charactersPerLine: 48, host: "10.0.0.6", port: 9100 }],
  [PrinterInfo, { tag: "SystemPrinter", ident: "LPT1" }],
  [
    ScheduledPrintJob,
    {
      createdAt: "2024-03-05T18:30:00.000Z",
      id: 5,
      job: { tag: "PrintDocument", copies: 1, document, title: null },
      state: "Pending",
    },
  ],
])("%# is written as it was read", (schema, json) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(json);
});

test("the default layout", () => {
  // Encoded first, so that sections of every kind can be examined as plain JSON objects.
  const { sections } = OrderFormat.encode(defaultOrderFormat) as { readonly sections: readonly JsonObject[] };
  // Gives the tags of the matching sections in layout order, joined by blanks, so the expectations
  // below fix the order as well as the choice.
  const where = (test: (section: JsonObject) => boolean): string =>
    sections
      .filter(test)
      .map(({ tag }) => tag as string)
      .join(" ");
  // The schema knows 25 kinds of section; "CrmContent" is the one that the default layout leaves
  // out.
  expect(sections.length).toBe(24);
  expect(where(({ separatorOnTop }) => separatorOnTop === true)).toBe(
    "CustomerPhoneNumber DeliveryAddress Items PaymentMethod UserNote UserPreviousReview",
  );
  // "FulfillmentTime" counts by its `textStyle` alone; its two other styles are small.
  expect(where(({ textStyle }) => (textStyle as JsonObject)["size"] === "Large")).toBe(
    "FulfillmentMethod TableNumber FulfillmentTime CustomerPhoneNumber TotalCost PaymentMethod",
  );
  expect(styleOfTextStyle({ bold: true, size: "Large" })).toEqual({
    alignment: "AlignLeft",
    fontSize: "Double",
    fontStyle: "Emphasis",
  });
});
