import { TZLabel } from "../../core/localDateTime.ts";
import { array, bool, int, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { set } from "../../core/sortedMap.ts";
import { AccountId } from "../../core/uuid.ts";
import { Currency } from "../../i18n/currency.ts";
import { FailureReason } from "../delivery/deliveryJob.ts";
import { CompanyId, RestaurantId, StaffId, TerminalId } from "../ids.ts";
import { Coordinates, Country } from "../places.ts";

const deliveryAreaInfo = record({ area: array(Coordinates), areaName: optional(string) });
export interface DeliveryAreaInfo extends TypeOf<typeof deliveryAreaInfo> {}
export const DeliveryAreaInfo: Schema<DeliveryAreaInfo> = deliveryAreaInfo;

const restaurantInfo = record({
  address: string,
  city: string,
  companyId: optional(CompanyId),
  coordinates: Coordinates,
  country: Country,
  currency: Currency,
  customOrigins: array(string),
  deliveryAreas: array(DeliveryAreaInfo),
  enableCoupons: bool,
  fiscalizationEnabled: bool,
  id: RestaurantId,
  logoUrl: optional(string),
  name: string,
  orderNumberPrefix: string,
  posEnabled: bool,
  renderNewMenu: bool,
  renderOldMenu: bool,
  siteUrl: optional(string),
  tablesCount: optional(int),
  timezone: TZLabel,
  vekAutomaticCrossSellingEnabled: bool,
  vekCallerEnabled: bool,
  vekCourierMarketEnabled: bool,
  vekCrossSellingEnabled: bool,
  vekDeliveryEnabled: bool,
  vekInvoicingEnabled: bool,
  vekKdsEnabled: bool,
  vekManualCrossSellingEnabled: bool,
  vekServingLocationsEnabled: bool,
  vekTakeawayViaLiveOrdersEnabled: bool,
});
/** A restaurant that the logged-in person works for, with its feature switches. */
export interface RestaurantInfo extends TypeOf<typeof restaurantInfo> {}
export const RestaurantInfo: Schema<RestaurantInfo> = restaurantInfo;

const adminUserInfo = record({ email: string, fullName: string, phone: string });
export interface AdminUserInfo extends TypeOf<typeof adminUserInfo> {}
export const AdminUserInfo: Schema<AdminUserInfo> = adminUserInfo;

const staffInfo = record({
  accountId: AccountId,
  canEditInvoices: bool,
  country: Country,
  developmentFeatures: set(string),
  email: string,
  fullName: string,
  isAdmin: bool,
  isDeliveryBillingAgent: bool,
  isDeliveryBillingManager: bool,
  isDispatcher: bool,
  isDriver: bool,
  isOrderManager: bool,
  isSharedAccount: bool,
  kdsAccess: bool,
  permissions: set(string),
  phone: optional(string),
  restaurants: array(RestaurantInfo),
  staffId: StaffId,
  startOfDayOffset: int,
  supportAdmin: AdminUserInfo,
  terminalId: TerminalId,
  timezone: TZLabel,
  username: string,
  vekDeliveryBillingEnabled: bool,
  vekDeliveryEnabled: bool,
  vekDeliveryLocationTrackingEnabled: bool,
  vekNotDeliveredReasons: array(FailureReason),
  vekTelEnabled: bool,
});
/** Who is logged in. `startOfDayOffset` is the hour at which the business day starts. */
export interface StaffInfo extends TypeOf<typeof staffInfo> {}
export const StaffInfo: Schema<StaffInfo> = staffInfo;
