import { Day } from "../../core/day.ts";
import { optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { OrderId } from "../ids.ts";
import {
  CompanyData,
  Invoice,
  InvoiceDiscountItems,
  InvoiceDocument,
  InvoiceItems,
  InvoicePaymentInfo,
  InvoicePaymentMethod,
  InvoiceServiceType,
} from "./invoice.ts";

const createInvoiceRequest = record({
  buyer: CompanyData,
  discountItems: InvoiceDiscountItems,
  dueDate: optional(Day),
  issueDate: Day,
  items: InvoiceItems,
  note: optional(string),
  orderId: OrderId,
  payment: optional(InvoicePaymentInfo),
  paymentMethod: InvoicePaymentMethod,
  saleDate: Day,
  serviceType: optional(InvoiceServiceType),
});
export interface CreateInvoiceRequest extends TypeOf<typeof createInvoiceRequest> {}
export const CreateInvoiceRequest: Schema<CreateInvoiceRequest> = createInvoiceRequest;

export interface EditInvoiceRequest extends CreateInvoiceRequest {}
export const EditInvoiceRequest: Schema<EditInvoiceRequest> = createInvoiceRequest;

const getInvoiceRequest = record({ orderId: OrderId });
export interface GetInvoiceRequest extends TypeOf<typeof getInvoiceRequest> {}
export const GetInvoiceRequest: Schema<GetInvoiceRequest> = getInvoiceRequest;

const getInvoiceResponse = record({ document: optional(InvoiceDocument) });
export interface GetInvoiceResponse extends TypeOf<typeof getInvoiceResponse> {}
export const GetInvoiceResponse: Schema<GetInvoiceResponse> = getInvoiceResponse;

const getInvoiceDataRequest = record({ orderId: OrderId });
export interface GetInvoiceDataRequest extends TypeOf<typeof getInvoiceDataRequest> {}
export const GetInvoiceDataRequest: Schema<GetInvoiceDataRequest> = getInvoiceDataRequest;

const getInvoiceDataResponse = record({ invoiceData: optional(Invoice) });
export interface GetInvoiceDataResponse extends TypeOf<typeof getInvoiceDataResponse> {}
export const GetInvoiceDataResponse: Schema<GetInvoiceDataResponse> = getInvoiceDataResponse;

const invoiceSendByEmailRequest = record({ email: string, invoiceHtml: string, orderId: OrderId });
export interface InvoiceSendByEmailRequest extends TypeOf<typeof invoiceSendByEmailRequest> {}
export const InvoiceSendByEmailRequest: Schema<InvoiceSendByEmailRequest> = invoiceSendByEmailRequest;
