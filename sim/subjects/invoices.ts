import { services } from "../../src/backend/methods.ts";
import { dayOf } from "../../src/core/day.ts";
import { add, additiveSum, scaleMoney, sub, noMoney } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import type { Result } from "../../src/core/result.ts";
import { invoiceOfOrder } from "../../src/features/invoices/orderInvoice.ts";
import { formatMoney } from "../../src/i18n/currency.ts";
import { VatId } from "../../src/model/ids.ts";
import type { OrderId } from "../../src/model/ids.ts";
import type { ValidationErrors } from "../../src/model/checkout/checkoutResult.ts";
import type { FetchCompanyDataResponse } from "../../src/model/invoices/companyRegistry.ts";
import type {
  CompanyData,
  CreateInvoiceSuccess,
  Invoice,
  InvoiceDocument,
  ItemsWithVAT,
  MoneyWithVat,
} from "../../src/model/invoices/invoice.ts";
import type { CreateInvoiceRequest } from "../../src/model/invoices/invoiceRequests.ts";
import type { VatRate } from "../../src/model/menu/vocabulary.ts";
import type { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import {
  defaultFontSettings,
  defaultStyle,
  separatorLine,
  sideBySideText,
  textLines,
  wrappedTextLines,
} from "../../src/model/printing/printCommand.ts";
import { RpcRefusal, serviceRefusal } from "../subject.ts";
import type { Subject } from "../subject.ts";
import { report } from "../world.ts";
import type { World } from "../world.ts";
import { changeOrder, orderOf } from "./orders.ts";

// The register of companies

const streets = ["Długa", "Krakowska", "Polna", "Lipowa", "Kościuszki"] as const;
/** A company for any VAT id, always the same one. */
function companyOf(vatId: string): FetchCompanyDataResponse {
  const digits = Array.from(vatId, Number);
  const company: FetchCompanyDataResponse = {
    apartmentNumber: digits[6]! > 4 ? `${digits[6]}` : undefined,
    city: "Kraków",
    krsCourt: undefined,
    krsNumber: undefined,
    legalForm: "LimitedLiabilityCompany",
    name: `Firma ${vatId.slice(0, 3)} sp. z o.o.`,
    nip: vatId,
    postcode: `31-${vatId.slice(3, 6)}`,
    regon: undefined,
    street: streets[digits[7]! % 5],
    streetNumber: `${1 + digits[8]!}`,
    voivodeship: "małopolskie",
  };
  if (vatId === "1234563218") return { ...company, name: "Złota Kaczka sp. z o.o.", apartmentNumber: "3" };
  return vatId === "1111111111" ? { ...company, name: "Jan Bezulicy", street: undefined } : company;
}
const unknownVatId = "2222222222";

// Invoices

/** What terminals have sent, by the orders of their world. */
const sent = new WeakMap<World["orders"], Map<OrderId, CreateInvoiceRequest>>();
function sentInvoices({ orders }: World): Map<OrderId, CreateInvoiceRequest> {
  const known = sent.get(orders) ?? new Map<OrderId, CreateInvoiceRequest>();
  sent.set(orders, known);
  return known;
}

const buyerOf = (vatId: string): CompanyData => {
  const {
    apartmentNumber,
    city = "",
    name = "",
    postcode: postCode = "",
    street = "",
    streetNumber = "",
  } = companyOf(vatId);
  return { apartmentNumber, bdo: undefined, city, name, nip: vatId, postCode, street, streetNumber };
};
/** As if a terminal had sent it: for the orders that had their invoice from the beginning. */
function requestOf(order: OrderInfo, issueDate: CreateInvoiceRequest["issueDate"]): CreateInvoiceRequest | undefined {
  const ofOrder = invoiceOfOrder("VatB", order, "ProductNames");
  return (
    ofOrder && {
      ...ofOrder,
      buyer: buyerOf(order.vatId ?? "1234563218"),
      dueDate: undefined,
      issueDate,
      note: "Dziękujemy za wizytę",
      saleDate: issueDate,
      serviceType: ofOrder.items.serviceType,
    }
  );
}

const percentages: { readonly [R in VatRate]: number } = {
  VatA: 23,
  VatB: 8,
  VatC: 5,
  VatD: 0,
  VatE: 0,
  VatF: 0,
  VatG: 0,
};
function withVat(rate: VatRate, gross: Money): MoneyWithVat {
  const net = scaleMoney(100 / (100 + percentages[rate]), gross);
  return { gross, net, vat: sub(gross, net) };
}

/** The order's own discounts are shared among the VAT classes by what these come to. */
function itemsWithVat({ discountItems, items: { items } }: CreateInvoiceRequest): ItemsWithVAT {
  const [first, ...others] = items.map(({ discounts, name, total, vatRate }) => {
    const due = sub(total, additiveSum(discounts.map(({ value }) => value)));
    return [name, [vatRate, withVat(vatRate, due)]] as const;
  });
  const lines = [first!, ...others] as const;
  const byRate = new Map<VatRate, Money>();
  for (const [, [rate, { gross }]] of lines) byRate.set(rate, add(byRate.get(rate) ?? noMoney, gross));
  const whole = additiveSum(byRate.values());
  const discounts = discountItems.items.map(({ name, value }) => {
    let left = value;
    const shares = [...byRate].map(([rate, gross], i) => {
      const share = i === byRate.size - 1 ? left : scaleMoney(gross / whole, value);
      left = sub(left, share);
      return [rate, withVat(rate, share)] as const;
    });
    return [[name, value], shares] as const;
  });
  const shareOf = (wanted: VatRate): Money =>
    additiveSum(
      discounts.flatMap(([, shares]) => shares.filter(([rate]) => rate === wanted).map(([, one]) => one.gross)),
    );
  const vatRateSums = [...byRate].map(([rate, gross]) => [rate, withVat(rate, sub(gross, shareOf(rate)))] as const);
  const sum = (part: keyof MoneyWithVat): Money => additiveSum(vatRateSums.map(([, amounts]) => amounts[part]));
  return {
    discounts,
    itemDiscounts: [],
    items: lines,
    total: { gross: sum("gross"), net: sum("net"), vat: sum("vat") },
    vatRateSums,
  };
}

type Unprinted = Omit<Invoice, "document">;
function documentOf({ buyer, issuer, items, currency, ...invoice }: Unprinted): InvoiceDocument {
  const pair = (name: string, value: Money) => sideBySideText(defaultFontSettings, name, formatMoney(currency, value));
  const company = ({ name, street, streetNumber, apartmentNumber, postCode, city, nip }: CompanyData): string =>
    `${name}\n${street} ${streetNumber}${apartmentNumber ? ` / ${apartmentNumber}` : ""}\n${postCode} ${city}\nNIP: ${nip}`;
  return {
    document: [
      ...textLines(
        { ...defaultStyle, alignment: "AlignCenter", fontStyle: "Emphasis" },
        `Faktura ${invoice.invoiceNumber}`,
      ),
      ...wrappedTextLines(
        defaultStyle,
        `Data wystawienia: ${invoice.issueDate}\nData sprzedaży: ${invoice.saleDate}\n\n${company(issuer)}\n\nNabywca:\n${company(buyer)}`,
      ),
      ...separatorLine,
      ...items.items.flatMap(([name, [, { gross }]]) => pair(name, gross)),
      ...items.discounts.flatMap(([[name, value]]) => pair(name, sub(noMoney, value))),
      ...separatorLine,
      ...items.vatRateSums.flatMap(([rate, { vat }]) => pair(`VAT ${rate.slice(-1)} ${percentages[rate]}%`, vat)),
      ...pair("Razem", items.total.gross),
      ...(invoice.note === undefined ? [] : wrappedTextLines(defaultStyle, invoice.note)),
    ],
  };
}

/** Undefined for an order without one. */
function invoiceOf(world: World, order: OrderInfo): Invoice | undefined {
  if (!order.invoiceInfo) return undefined;
  const { currency, id, invoiceInfo, restaurantName } = order;
  const request = sentInvoices(world).get(id) ?? requestOf(order, invoiceInfo.issueDate);
  if (!request) return undefined;
  const { buyer, issueDate, note, saleDate, serviceType } = request;
  const invoice: Unprinted = {
    accountNumber: undefined,
    buyer,
    currency,
    dueDate: request.dueDate ?? issueDate,
    invoiceNumber: invoiceInfo.number,
    issueDate,
    issuer: { ...buyerOf("5555555555"), name: restaurantName },
    items: itemsWithVat(request),
    note,
    orderId: id,
    payment: request.payment ?? { tag: "InvoicePayment", method: request.paymentMethod },
    saleDate,
    sentToEmail: undefined,
    serviceType,
  };
  return { ...invoice, document: documentOf(invoice) };
}

function keep(world: World, request: CreateInvoiceRequest, number: string): Result<CreateInvoiceSuccess, never> {
  const { buyer, issueDate, orderId } = request;
  sentInvoices(world).set(orderId, request);
  const order = changeOrder(world, orderId, { invoiceInfo: { issueDate, number }, vatId: VatId(buyer.nip) });
  return { ok: true, value: { document: invoiceOf(world, order)!.document } };
}
const refusal = (...messages: readonly string[]): Result<never, ValidationErrors> => ({
  ok: false,
  error: messages.map((message) => ({ message, path: ["orderId"] })),
});

export const invoices: Subject = {
  answers: {
    createInvoice(request, caller) {
      const { world } = caller;
      const { invoiceInfo } = orderOf(caller, request);
      if (invoiceInfo) return refusal("The order has an invoice", `Its number is ${invoiceInfo.number}`);
      const year = dayOf(world.now()).slice(0, 4);
      return keep(world, request, `FV ${501 + sentInvoices(world).size}/${year}`);
    },
    editInvoice(request, caller) {
      const { invoiceInfo } = orderOf(caller, request);
      return invoiceInfo ? keep(caller.world, request, invoiceInfo.number) : refusal("The order has no invoice");
    },
    getInvoiceCompanyData: (request, caller) => ({ invoiceData: invoiceOf(caller.world, orderOf(caller, request)) }),
    getInvoice: (request, caller) => ({ document: invoiceOf(caller.world, orderOf(caller, request))?.document }),
    invoiceSendByEmail(request, caller) {
      const { id, invoiceInfo } = orderOf(caller, request);
      if (invoiceInfo === undefined) throw new RpcRefusal(3, "The order has no invoice");
      report(caller.world, "Mail", `Invoice of order ${id} to ${request.email}`);
    },
  },
  services: {
    fetchCompanyData({ registry = "GUS", vatId = "" }) {
      if (vatId !== unknownVatId) return companyOf(vatId);
      const details = { tag: "CompanyNotFoundIn", registry } as const;
      throw serviceRefusal(services.fetchCompanyData, "CompanyRegistryError", details, "There is no such company", 404);
    },
  },
};
