import { either, unit } from "../core/containers.ts";
import { array, int, optional } from "../core/schema.ts";
import type { Any, Schema } from "../core/schema.ts";
import {
  FindDeliveryAddressesByPhone,
  GetAddressInfoRequest,
  GetAddressInfoResponse,
  PlacePhoneOrderRequest,
  SplitDineInOrderRequest,
  ValidatePhoneOrderRequest,
} from "../model/checkout/checkoutCalls.ts";
import { OrderDraft } from "../model/checkout/checkoutRequest.ts";
import { checkoutResult, ValidationErrors } from "../model/checkout/checkoutResult.ts";
import * as delivery from "../model/delivery/deliveryRequests.ts";
import * as couriers from "../model/delivery/externalCourier.ts";
import { GetWkfConfigRequest, GetWkfConfigResponse } from "../model/fiscal/fiscalConnection.ts";
import { OrderId, PrinterId } from "../model/ids.ts";
import {
  CompanyRegistryError,
  FetchCompanyDataRequest,
  FetchCompanyDataResponse,
} from "../model/invoices/companyRegistry.ts";
import { CreateInvoiceSuccess } from "../model/invoices/invoice.ts";
import * as invoices from "../model/invoices/invoiceRequests.ts";
import * as reports from "../model/invoices/reports.ts";
import { SetKdsSettingsRequest } from "../model/kitchen/displayConfig.ts";
import { GetAcsWeights, Weights } from "../model/menu/crossSelling.ts";
import { GetMenuRequest, GetMenuResponse } from "../model/menu/menuDocument.ts";
import { OrderInfo } from "../model/orders/orderInfo.ts";
import * as orders from "../model/orders/orderRequests.ts";
import { ClaimPhoneCall, GetUnclaimedRestaurantsPhoneCalls, RestaurantPhoneCall } from "../model/orders/phoneCall.ts";
import { GenerateServingAreasFirstTimeRequest } from "../model/orders/servingArea.ts";
import { DeliveryAddress } from "../model/places.ts";
import * as printers from "../model/printing/printerRequests.ts";
import * as promotions from "../model/promotions/promotionRequests.ts";
import * as session from "../model/staff/sessionRequests.ts";
import { StaffInfo } from "../model/staff/staffInfo.ts";
import * as transactions from "../model/staff/transactions.ts";
import {
  GetEnabledIntegrationsRequest,
  GetEnabledIntegrationsResponse,
  UpsertTakeawayOrders,
} from "../model/takeaway/takeawayRecords.ts";

/** A call of the backend: its name on the wire, what is sent and what comes back. */
export interface Method<Q, A> {
  readonly name: string;
  readonly request: Schema<Q>;
  readonly answer: Schema<A>;
  /** The answer holds a PIN or a token, of which no error may quote anything. */
  readonly bringsSecret?: boolean;
  /** It takes the backend a moment, and staff or a queue wait for it: an answer that doesn't come soon counts as lost. */
  readonly isQuick?: boolean;
}
const method = <Q, A>(name: string, request: Schema<Q>, answer: Schema<A>): Method<Q, A> => ({ name, request, answer });
const secretMethod: typeof method = (...row) => ({ ...method(...row), bringsSecret: true });
const quickMethod: typeof method = (...row) => ({ ...method(...row), isQuick: true });

/** An answer that can refuse what was asked. */
const orRefusal = <A>(answer: Schema<A>) => either(ValidationErrors, answer);
const stateUpdate = orRefusal(delivery.StateUpdate);
const createdDeliveryJob = orRefusal(delivery.CreateDeliveryJobActionSuccess);
const createdTrip = orRefusal(delivery.CreateTripActionSuccess);
const createdInvoice = orRefusal(CreateInvoiceSuccess);

/** The calls of a logged-in person, by the name of their operation. */
export const methods = {
  getStaffInfo: quickMethod("GetStaffInfoRequest", session.GetStaffInfoRequest, StaffInfo),
  logout: method("LogoutRequest", session.LogoutRequest, unit),
  getUpgradeAvailable: method("GetUpgradeAvailable", session.GetUpgradeAvailable, session.UpgradeAvailability),
  confirmOrder: quickMethod("ConfirmOrderRequest", orders.ConfirmOrderRequest, orders.ConfirmOrderResponse),
  invalidateOrder: quickMethod("InvalidateOrderRequest", orders.InvalidateOrderRequest, orders.InvalidateOrderResponse),
  searchOrdersByVatId: quickMethod("SearchOrdersByVatId", orders.SearchOrdersByVatId, orders.GetArchiveOrdersResponse),
  getOrderDetails: quickMethod("GetOrderDetailsRequest", orders.GetOrderDetailsRequest, orders.GetOrderDetailsResponse),
  getOrderDraft: quickMethod("GetOrderDraftRequest", orders.GetOrderDraftRequest, optional(OrderDraft)),
  subscribe: method("SubscribeMultiRequest", session.SubscribeMultiRequest, unit),
  unsubscribe: method("UnsubscribeRequest", session.UnsubscribeRequest, unit),
  eventLogRequest: method("EventLogRequest", session.EventLogRequest, unit),
  setUserBadge: method("SetBadgeByPhoneRequest", orders.SetBadgeByPhoneRequest, orders.SetBadgeResponse),
  getMenu: method("GetMenuRequest", GetMenuRequest, GetMenuResponse),
  getActivePromotions: quickMethod(
    "GetActivePromotionsRequest",
    promotions.GetActivePromotionsRequest,
    promotions.GetActivePromotionsResponse,
  ),
  placePhoneOrder: method("PlacePhoneOrderRequest", PlacePhoneOrderRequest, checkoutResult(OrderInfo)),
  validatePhoneOrder: method("ValidatePhoneOrderRequest", ValidatePhoneOrderRequest, checkoutResult(OrderInfo)),
  getAddressInfo: quickMethod("GetAddressInfoRequest", GetAddressInfoRequest, GetAddressInfoResponse),
  findDeliveryAddressesByPhone: quickMethod(
    "FindDeliveryAddressesByPhone",
    FindDeliveryAddressesByPhone,
    array(DeliveryAddress),
  ),
  getVekCouponPromotions: quickMethod(
    "GetVekCouponPromotionsRequest",
    promotions.GetVekCouponPromotionsRequest,
    promotions.GetVekCouponPromotionsResponse,
  ),
  generateVekCoupon: method(
    "GenerateVekCouponRequest",
    orders.GenerateVekCouponRequest,
    orders.GenerateVekCouponResponse,
  ),
  deleteVekCoupon: method("DeleteVekCouponRequest", orders.DeleteVekCouponRequest, unit),

  getStateUpdate: method("GetStateUpdateRequest", delivery.GetStateUpdateRequest, delivery.StateUpdate),
  changePaymentMethod: quickMethod("ChangePaymentMethodRequest", delivery.ChangePaymentMethodRequest, stateUpdate),
  changeDeliveryJobStatus: quickMethod(
    "ChangeDeliveryJobStatusRequest",
    delivery.ChangeDeliveryJobStatusRequest,
    stateUpdate,
  ),
  changeDeliveryJobNote: quickMethod(
    "ChangeDeliveryJobNoteRequest",
    delivery.ChangeDeliveryJobNoteRequest,
    stateUpdate,
  ),
  assignDeliveryJobsToTrip: quickMethod(
    "AssignDeliveryJobsToTripRequest",
    delivery.AssignDeliveryJobsToTripRequest,
    stateUpdate,
  ),
  createDeliveryJob: quickMethod("CreateDeliveryJobRequest", delivery.CreateDeliveryJobRequest, createdDeliveryJob),
  repeatDeliveryJob: quickMethod("RepeatDeliveryJobRequest", delivery.RepeatDeliveryJobRequest, createdDeliveryJob),
  createNewTrip: quickMethod("CreateNewTripRequest", delivery.CreateNewTripRequest, createdTrip),
  changeTripStatus: quickMethod("ChangeTripStatusRequest", delivery.ChangeTripStatusRequest, stateUpdate),
  changeTripNote: quickMethod("ChangeTripNoteRequest", delivery.ChangeTripNoteRequest, stateUpdate),
  assignDriverToTrip: quickMethod("AssignDriverToTripRequest", delivery.AssignDriverToTripRequest, stateUpdate),
  assignDriverToJobs: quickMethod("AssignDriverToJobsRequest", delivery.AssignDriverToJobsRequest, createdTrip),
  changeDriverStatus: quickMethod("ChangeDriverStatusRequest", delivery.ChangeDriverStatusRequest, stateUpdate),
  reorderTripDeliveryJobs: quickMethod(
    "ReorderTripDeliveryJobsRequest",
    delivery.ReorderTripDeliveryJobsRequest,
    stateUpdate,
  ),
  getDriverAccountHistory: quickMethod(
    "GetDriverAccountHistoryRequest",
    delivery.GetDriverAccountHistoryRequest,
    delivery.DriverAccountHistory,
  ),
  createNewDriverTransaction: quickMethod(
    "CreateNewDriverTransactionRequest",
    delivery.CreateNewDriverTransactionRequest,
    orRefusal(delivery.DriverAccountHistory),
  ),
  getReportDataForDate: method(
    "GetReportDataForDateRequest",
    delivery.GetReportDataForDateRequest,
    delivery.GetReportDataForDateResponse,
  ),

  getSalesReportDataForDate: method(
    "GetSalesReportDataForDateRequest",
    reports.GetSalesReportDataForDateRequest,
    reports.GetSalesReportDataForDateResponse,
  ),
  getCategoryReportData: method(
    "GetCategoryReportDataRequest",
    reports.GetCategoryReportDataRequest,
    reports.GetCategoryReportDataResponse,
  ),
  setOrderReceiptInfo: method(
    "SetOrderReceiptInfoRequest",
    orders.SetOrderReceiptInfoRequest,
    orders.SetOrderReceiptInfoResponse,
  ),
  setVatId: quickMethod("SetVatIdRequest", orders.SetVatIdRequest, orders.SetVatIdResponse),
  archiveOrder: quickMethod("ArchiveOrderRequest", orders.ArchiveOrderRequest, orders.ArchiveOrderResponse),
  updateOrderItemsLifecycleRequest: quickMethod(
    "UpdateOrderItemsLifecycleRequest",
    orders.UpdateOrderItemsLifecycleRequest,
    orders.UpdateOrderItemsLifecycleResponse,
  ),
  getMyPIN: secretMethod("GetMyPINRequest", session.GetMyPINRequest, int),
  generateMyPIN: secretMethod("GenerateMyPINRequest", session.GenerateMyPINRequest, int),
  getStaffPIN: secretMethod("GetStaffPINRequest", session.GetStaffPINRequest, int),
  generateStaffPIN: secretMethod("GenerateStaffPINRequest", session.GenerateStaffPINRequest, int),
  getStaffList: method("GetStaffList", session.GetStaffList, session.StaffList),
  setStaffType: method("SetStaffTypeRequest", session.SetStaffTypeRequest, unit),
  reportConfigurationIssues: method("ReportConfigurationIssues", session.ReportConfigurationIssues, unit),
  getRestaurantTransactionSummaryWithFilter: method(
    "GetRestaurantTransactionSummaryWithFilter",
    transactions.GetRestaurantTransactionSummaryWithFilter,
    transactions.RestaurantTransactionSummary,
  ),
  getStaffTransactionsWithFilter: method(
    "GetStaffTransactionsWithFilter",
    transactions.GetStaffTransactionsWithFilter,
    transactions.StaffTransactions,
  ),
  getUnclaimedRestaurantsPhoneCalls: quickMethod(
    "GetUnclaimedRestaurantsPhoneCalls",
    GetUnclaimedRestaurantsPhoneCalls,
    array(RestaurantPhoneCall),
  ),
  claimPhoneCall: quickMethod("ClaimPhoneCall", ClaimPhoneCall, unit),
  setKdsSettings: quickMethod("SetKdsSettingsRequest", SetKdsSettingsRequest, unit),
  generateServingAreasFirstTime: method(
    "GenerateServingAreasFirstTimeRequest",
    GenerateServingAreasFirstTimeRequest,
    unit,
  ),
  getPrintersForAccount: quickMethod(
    "GetPrintersForAccountRequest",
    printers.GetPrintersForAccountRequest,
    printers.GetPrintersForAccountResponse,
  ),
  addPrinter: quickMethod("AddPrinterRequest", printers.AddPrinterRequest, PrinterId),
  editPrinter: quickMethod("EditPrinterRequest", printers.EditPrinterRequest, unit),
  deletePrinter: quickMethod("DeletePrinterRequest", printers.DeletePrinterRequest, unit),
  assignPrinterToRestaurants: quickMethod(
    "AssignPrinterToRestaurantsRequest",
    printers.AssignPrinterToRestaurantsRequest,
    unit,
  ),
  enqueuePrintJob: quickMethod("EnqueuePrintJob", printers.EnqueuePrintJob, unit),
  getPrintJobs: quickMethod("GetPrintJobs", printers.GetPrintJobs, array(printers.ScheduledPrintJob)),
  deletePrintJobs: quickMethod("DeletePrintJobs", printers.DeletePrintJobs, unit),
  claimPrinterForTerminal: quickMethod("ClaimPrinterForTerminalRequest", printers.ClaimPrinterForTerminalRequest, unit),
  getEnabledIntegrations: method(
    "GetEnabledIntegrationsRequest",
    GetEnabledIntegrationsRequest,
    GetEnabledIntegrationsResponse,
  ),
  splitDineInOrderRequest: quickMethod(
    "SplitDineInOrderRequest",
    SplitDineInOrderRequest,
    checkoutResult(array(OrderId)),
  ),
  changeOrderPaymentMethod: quickMethod("ChangeOrderPaymentMethod", orders.ChangeOrderPaymentMethod, stateUpdate),
  createInvoice: quickMethod("CreateInvoiceRequest", invoices.CreateInvoiceRequest, createdInvoice),
  editInvoice: quickMethod("EditInvoiceRequest", invoices.EditInvoiceRequest, createdInvoice),
  getInvoice: quickMethod("GetInvoiceRequest", invoices.GetInvoiceRequest, invoices.GetInvoiceResponse),
  getInvoiceCompanyData: quickMethod(
    "GetInvoiceDataRequest",
    invoices.GetInvoiceDataRequest,
    invoices.GetInvoiceDataResponse,
  ),
  invoiceSendByEmail: method("InvoiceSendByEmailRequest", invoices.InvoiceSendByEmailRequest, unit),
  getWkfConfig: method("GetWkfConfigRequest", GetWkfConfigRequest, GetWkfConfigResponse),
  getAcsWeights: method("GetAcsWeights", GetAcsWeights, optional(Weights)),
};
export type Methods = typeof methods;

/** The calls before a login. */
export const unauthMethods = {
  loginWithAuthCode: {
    ...secretMethod("LoginWithAuthCodeRequest", session.LoginWithAuthCodeRequest, session.LoginWithAuthCodeResponse),
    isQuick: true,
  },
  loginWithPhoneNumber: quickMethod(
    "LoginWithPhoneNumberRequest",
    session.LoginWithPhoneNumberRequest,
    session.LoginWithPhoneNumberResponse,
  ),
  eventLogRequest: methods.eventLogRequest,
};
export type UnauthMethods = typeof unauthMethods;

/** The errors of a call's own: each with what its details hold. */
export type ErrorDetails = { readonly [label: string]: Any };
/** A call with an address of its own. */
export interface Service<Q, A, E extends ErrorDetails> extends Method<Q, A> {
  readonly errors: E;
}
const service = <Q, A, E extends ErrorDetails>(
  name: string,
  request: Schema<Q>,
  answer: Schema<A>,
  errors: E,
): Service<Q, A, E> => ({ name, request, answer, errors });
const quickService: typeof service = (...row) => ({ ...service(...row), isQuick: true });

export const services = {
  fetchCompanyData: quickService("FetchCompanyDataRequest", FetchCompanyDataRequest, FetchCompanyDataResponse, {
    CompanyRegistryError,
  }),
  upsertTakeawayOrders: service("UpsertTakeawayOrders", UpsertTakeawayOrders, unit, {}),
  getExternalCouriers: quickService(
    "GetExternalCouriers",
    couriers.GetExternalCouriers,
    array(couriers.ExternalCourier),
    {
      GetExternalCouriersClientError: couriers.GetExternalCouriersClientError,
    },
  ),
  updateExternalCourier: quickService("UpdateExternalCourier", couriers.UpdateExternalCourier, int, {
    CourierCannotHandlePaymentError: couriers.CourierCannotHandlePaymentError,
    UpdateExternalCourierClientError: couriers.UpdateExternalCourierClientError,
  }),
};
export type RpcServices = typeof services;

export type Request<M> = M extends Method<infer Q, unknown> ? Q : never;
export type Answer<M> = M extends { readonly answer: Schema<infer A> } ? A : never;
