import { expect, test } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import type { Any, Json } from "../../core/schema.ts";
import { validDyn } from "../../form/value.ts";
import { translateText } from "../../i18n/texts.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import { CompanyRegistryError, FetchCompanyDataRequest } from "./companyRegistry.ts";
import { Invoice, InvoicePaymentInfo } from "./invoice.ts";
import { CreateInvoiceRequest } from "./invoiceRequests.ts";
import { GetSalesReportDataForDateResponse } from "./reports.ts";
import { normalizeVatId, validateVatIdChecksum, validateVatIdLength } from "./vatIdRules.ts";

const company = {
  apartmentNumber: "3",
  bdo: "000123",
  city: "Kraków",
  name: "Bistro",
  nip: "1234563218",
  postCode: "31-146",
  street: "Długa",
  streetNumber: "5",
};
const amounts = { gross: 12.3, net: 10, vat: 2.3 };
const invoice = {
  accountNumber: "PL61",
  buyer: company,
  currency: "PLN",
  document: { document: [{ tag: "Separator" }] },
  dueDate: "2024-03-19",
  invoiceNumber: "FV/1",
  issueDate: "2024-03-05",
  issuer: company,
  items: {
    discounts: [[["Promo", 2], [["VatB", amounts]]]],
    itemDiscounts: [["Soup", ["VatB", amounts]]],
    items: [["Soup", ["VatB", amounts]]],
    total: amounts,
    vatRateSums: [["VatB", amounts]],
  },
  note: "Thank you",
  orderId: 5,
  payment: {
    tag: "InvoiceSplitPayment",
    amounts: [
      ["Cash", 20],
      ["Card", 15.5],
    ],
  },
  saleDate: "2024-03-05",
  sentToEmail: "jan@example.com",
  serviceType: "CateringService",
};

test("a whole invoice is read and written, and each of its faults is named", () => {
  const companies = ["buyer", "issuer"].flatMap((label) => [`${label}.apartmentNumber`, `${label}.bdo`]);
  expect(examineSchema(Invoice, invoice)).toEqual({
    written: invoice,
    optionals: ["accountNumber", ...companies, "note", "sentToEmail", "serviceType"],
    unnoticed: [],
  });
});

test.each<readonly [Any, Json]>([
  [InvoicePaymentInfo, { tag: "InvoicePayment", method: "BankTransfer" }],
  [
    CreateInvoiceRequest,
    {
      buyer: { ...company, bdo: null },
      discountItems: { items: [{ name: "Promo", value: 2 }] },
      dueDate: null,
      issueDate: "2024-03-05",
      items: {
        items: [{ discounts: [{ name: "Half", value: 1 }], name: "Soup", quantity: 1.5, total: 12.3, vatRate: "VatB" }],
        serviceType: "ProductNames",
      },
      note: null,
      orderId: 5,
      payment: null,
      paymentMethod: "Other",
      saleDate: "2024-03-05",
      serviceType: null,
    },
  ],
  [FetchCompanyDataRequest, { krsNumber: null, registry: "GUS", vatId: "1234563218" }],
  [CompanyRegistryError, { tag: "CompanyNotFoundIn", registry: "GUS" }],
  [
    GetSalesReportDataForDateResponse,
    {
      activeOrigins: [{ tag: "Phone" }, { tag: "Custom", contents: "Fair" }],
      sales: [
        [{ orderOrigin: { tag: "Online" }, paymentMethod: "Online" }, 20],
        [{ orderOrigin: { tag: "Phone" }, paymentMethod: "Cash" }, 12.5],
      ],
    },
  ],
])("%# is written as it was read", (schema, json) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(json);
});

test.each<readonly [string, string, boolean]>([
  ["123-456-32-18", "", true],
  ["123 456 32 18", "empty", false],
  ["PL1234563218", "empty", false],
  ["", "empty", false],
  ["123456321", "too_short", false],
  ["12345632180", "too_long", true],
  ["1234563217", "", false],
  ["0200000000", "", false], // the remainder is 10, which no digit equals
])("the VAT id %j", (typed, length, hasRightCheckDigit) => {
  const vatId = validDyn(normalizeVatId(typed));
  const text = (key: "empty" | "format" | "too_long" | "too_short"): string =>
    translateText(`_common.validations.invalid_vat_id.${key}`);
  const lengthMessages = length === "" ? [] : [text(length as "empty" | "too_long" | "too_short")];
  expect(validateVatIdLength(vatId).read()).toEqual({ ok: true, value: lengthMessages });
  expect(validateVatIdChecksum(vatId).read()).toEqual({ ok: true, value: hasRightCheckDigit ? [] : [text("format")] });
});
