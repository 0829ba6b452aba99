import type { Day } from "../../core/day.ts";
import { moneyFromNumber, noMoney } from "../../core/money.ts";
import { OrderId } from "../ids.ts";
import type { CompanyData, Invoice } from "./invoice.ts";

export const testCompany: CompanyData = {
  apartmentNumber: undefined,
  bdo: undefined,
  city: "Kraków",
  name: "Złota Kaczka",
  nip: "1234563218",
  postCode: "31-146",
  street: "Długa",
  streetNumber: "5",
};

/** For tests: an invoice of one line, which comes to that many whole units. */
export function testInvoice(total: number, changes: Partial<Invoice> = {}): Invoice {
  const day = "2025-03-10" as Day;
  const amount = { gross: moneyFromNumber(total), net: moneyFromNumber(total), vat: noMoney };
  return {
    accountNumber: undefined,
    buyer: testCompany,
    currency: "PLN",
    document: { document: [] },
    dueDate: day,
    invoiceNumber: "FV 1",
    issueDate: day,
    issuer: { ...testCompany, name: "Pizza Place", nip: "5555555555" },
    items: {
      discounts: [],
      itemDiscounts: [],
      items: [["Pizza", ["VatB", amount]]],
      total: amount,
      vatRateSums: [["VatB", amount]],
    },
    note: undefined,
    orderId: OrderId(7),
    payment: { tag: "InvoicePayment", method: "Cash" },
    saleDate: day,
    sentToEmail: undefined,
    serviceType: "ProductNames",
    ...changes,
  };
}
