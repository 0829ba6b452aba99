import { TZLabel } from "../../core/localDateTime.ts";
import { AccountId } from "../../core/uuid.ts";
import { CompanyId, RestaurantId, StaffId, TerminalId } from "../ids.ts";
import type { DevelopmentFeature, Permission } from "./permissions.ts";
import type { RestaurantInfo, StaffInfo } from "./staffInfo.ts";

/** For tests: the restaurant of `testOrder`, with everything switched off. */
export const testRestaurant = (changes: Partial<RestaurantInfo> = {}): RestaurantInfo => ({
  address: "Lipowa 1",
  city: "Kraków",
  companyId: CompanyId(9),
  coordinates: { lat: 50.06, lon: 19.94 },
  country: "PL",
  currency: "PLN",
  customOrigins: [],
  deliveryAreas: [],
  enableCoupons: false,
  fiscalizationEnabled: false,
  id: RestaurantId(42),
  logoUrl: undefined,
  name: "Pizza Place",
  orderNumberPrefix: "A",
  posEnabled: false,
  renderNewMenu: true,
  renderOldMenu: false,
  siteUrl: undefined,
  tablesCount: undefined,
  timezone: TZLabel("Europe/Warsaw"),
  vekAutomaticCrossSellingEnabled: false,
  vekCallerEnabled: false,
  vekCourierMarketEnabled: false,
  vekCrossSellingEnabled: false,
  vekDeliveryEnabled: false,
  vekInvoicingEnabled: false,
  vekKdsEnabled: false,
  vekManualCrossSellingEnabled: false,
  vekServingLocationsEnabled: false,
  vekTakeawayViaLiveOrdersEnabled: false,
  ...changes,
});

type Rights = "permissions" | "developmentFeatures";
export interface StaffChanges extends Partial<Omit<StaffInfo, Rights>> {
  readonly permissions?: readonly Permission[];
  readonly developmentFeatures?: readonly DevelopmentFeature[];
}

/** For tests: somebody who works in `testRestaurant` and may do nothing that isn't said. */
export const testStaff = ({
  permissions = [],
  developmentFeatures = [],
  ...changes
}: StaffChanges = {}): StaffInfo => ({
  accountId: AccountId(7),
  canEditInvoices: false,
  country: "PL",
  developmentFeatures: new Set(developmentFeatures),
  email: "anna@restaurant.example",
  fullName: "Anna Kowalska",
  isAdmin: false,
  isDeliveryBillingAgent: false,
  isDeliveryBillingManager: false,
  isDispatcher: false,
  isDriver: false,
  isOrderManager: false,
  isSharedAccount: false,
  kdsAccess: false,
  permissions: new Set(permissions),
  phone: undefined,
  restaurants: [testRestaurant()],
  staffId: StaffId(5),
  startOfDayOffset: 0,
  supportAdmin: { email: "support@platform.example", fullName: "Julia Sadowska", phone: "+48225550100" },
  terminalId: TerminalId(12),
  timezone: TZLabel("Europe/Warsaw"),
  username: "anna",
  vekDeliveryBillingEnabled: false,
  vekDeliveryEnabled: false,
  vekDeliveryLocationTrackingEnabled: false,
  vekNotDeliveredReasons: [],
  vekTelEnabled: false,
  ...changes,
});
