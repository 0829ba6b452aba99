import type { StaffInfo } from "./staffInfo.ts";

// The backend sends permissions and features as texts; those that this program doesn't know play no part.

export const allPermissions = [
  "Driver_TripsAssignSelf",
  "Driver_DeliveryJobsAssignSelf",
  "Kds_Access",
  "Invoices_Access",
  "Invoices_Edit",
  "BillingAgent_SalesReport",
  "BillingAgent_CategoryReport",
] as const;
export type Permission = (typeof allPermissions)[number];

export const allDevelopmentFeatures = [
  "DineInLocations",
  "Settlements",
  "TakeawayTConnectIntegration",
  "PrinterManagement",
  "FreeOfTaxDeliveryJobs",
  "TaxRateADeliveryJobs",
  "Preorder",
  "WKF",
  "LiveQueryDelivery",
] as const;
/** A feature that the backend switches on for single accounts. */
export type DevelopmentFeature = (typeof allDevelopmentFeatures)[number];

export const hasPermission = (staff: StaffInfo, permission: Permission): boolean => staff.permissions.has(permission);

export const hasDevelopmentFeature = (staff: StaffInfo, feature: DevelopmentFeature): boolean =>
  staff.developmentFeatures.has(feature);

export const mayAccessInvoices = (staff: StaffInfo): boolean =>
  staff.isOrderManager &&
  hasPermission(staff, "Invoices_Access") &&
  staff.restaurants.some(({ posEnabled }) => posEnabled);

export const mayEditInvoices = (staff: StaffInfo): boolean =>
  mayAccessInvoices(staff) && hasPermission(staff, "Invoices_Edit");
