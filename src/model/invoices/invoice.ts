import { nonEmpty, tuple } from "../../core/containers.ts";
import { Day } from "../../core/day.ts";
import { Money } from "../../core/money.ts";
import { array, enumeration, number, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { pairMap } from "../../core/sortedMap.ts";
import { Currency } from "../../i18n/currency.ts";
import { OrderId } from "../ids.ts";
import { VatRate } from "../menu/vocabulary.ts";
import { PrintCommand } from "../printing/printCommand.ts";

/** Whether an invoice names the products or sells them as one service. */
export const InvoiceServiceType = enumeration(["ProductNames", "CateringService", "GastroService"]);
export type InvoiceServiceType = TypeOf<typeof InvoiceServiceType>;

export const InvoicePaymentMethod = enumeration(["Cash", "Online", "Card", "CashAndCard", "BankTransfer", "Other"]);
export type InvoicePaymentMethod = TypeOf<typeof InvoicePaymentMethod>;

const invoicePaymentInfo = sum({
  InvoicePayment: { method: InvoicePaymentMethod },
  InvoiceSplitPayment: { amounts: pairMap(InvoicePaymentMethod, Money) },
});
export type InvoicePaymentInfo = SumOf<typeof invoicePaymentInfo>;
export const InvoicePaymentInfo: Schema<InvoicePaymentInfo> = invoicePaymentInfo;

const invoiceItemDiscount = record({ name: string, value: Money });
export interface InvoiceItemDiscount extends TypeOf<typeof invoiceItemDiscount> {}
export const InvoiceItemDiscount: Schema<InvoiceItemDiscount> = invoiceItemDiscount;

const invoiceItem = record({
  discounts: array(InvoiceItemDiscount),
  name: string,
  quantity: number,
  total: Money,
  vatRate: VatRate,
});
export interface InvoiceItem extends TypeOf<typeof invoiceItem> {}
export const InvoiceItem: Schema<InvoiceItem> = invoiceItem;

const invoiceItems = record({ items: nonEmpty(InvoiceItem), serviceType: InvoiceServiceType });
export interface InvoiceItems extends TypeOf<typeof invoiceItems> {}
export const InvoiceItems: Schema<InvoiceItems> = invoiceItems;

const invoiceDiscountItem = record({ name: string, value: Money });
export interface InvoiceDiscountItem extends TypeOf<typeof invoiceDiscountItem> {}
export const InvoiceDiscountItem: Schema<InvoiceDiscountItem> = invoiceDiscountItem;

const invoiceDiscountItems = record({ items: array(InvoiceDiscountItem) });
export interface InvoiceDiscountItems extends TypeOf<typeof invoiceDiscountItems> {}
export const InvoiceDiscountItems: Schema<InvoiceDiscountItems> = invoiceDiscountItems;

const companyData = record({
  apartmentNumber: optional(string),
  bdo: optional(string),
  city: string,
  name: string,
  nip: string,
  postCode: string,
  street: string,
  streetNumber: string,
});
/** Who issues or buys. */
export interface CompanyData extends TypeOf<typeof companyData> {}
export const CompanyData: Schema<CompanyData> = companyData;

const moneyWithVat = record({ gross: Money, net: Money, vat: Money });
export interface MoneyWithVat extends TypeOf<typeof moneyWithVat> {}
export const MoneyWithVat: Schema<MoneyWithVat> = moneyWithVat;

const atRate = tuple(VatRate, MoneyWithVat);
const itemsWithVAT = record({
  /** A discount's name and amount, and how it splits over the rates. */
  discounts: array(tuple(tuple(string, Money), array(atRate))),
  itemDiscounts: array(tuple(string, atRate)),
  items: nonEmpty(tuple(string, atRate)),
  total: MoneyWithVat,
  vatRateSums: array(atRate),
});
export interface ItemsWithVAT extends TypeOf<typeof itemsWithVAT> {}
export const ItemsWithVAT: Schema<ItemsWithVAT> = itemsWithVAT;

const invoiceDocument = record({ document: array(PrintCommand) });
export interface InvoiceDocument extends TypeOf<typeof invoiceDocument> {}
export const InvoiceDocument: Schema<InvoiceDocument> = invoiceDocument;

const invoice = record({
  accountNumber: optional(string),
  buyer: CompanyData,
  currency: Currency,
  document: InvoiceDocument,
  dueDate: Day,
  invoiceNumber: string,
  issueDate: Day,
  issuer: CompanyData,
  items: ItemsWithVAT,
  note: optional(string),
  orderId: OrderId,
  payment: InvoicePaymentInfo,
  saleDate: Day,
  sentToEmail: optional(string),
  serviceType: optional(InvoiceServiceType),
});
export interface Invoice extends TypeOf<typeof invoice> {}
export const Invoice: Schema<Invoice> = invoice;

const createInvoiceSuccess = record({ document: InvoiceDocument });
export interface CreateInvoiceSuccess extends TypeOf<typeof createInvoiceSuccess> {}
export const CreateInvoiceSuccess: Schema<CreateInvoiceSuccess> = createInvoiceSuccess;
