import type { LocalDateTime, TZLabel } from "../../../core/localDateTime.ts";
import type { Money } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { array, string, sum } from "../../../core/schema.ts";
import type { Schema, SumOf } from "../../../core/schema.ts";
import type { Storage } from "../../../core/storage.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { ChoiceRef } from "../../../fennic/choiceRef.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Event } from "../../../fennic/event.ts";
import type { Ref } from "../../../fennic/ref.ts";
import type { Currency } from "../../../i18n/currency.ts";
import type { GetAddressInfoResponse } from "../../../model/checkout/checkoutCalls.ts";
import type {
  CheckoutCustomer,
  CheckoutFulfillmentMethod,
  OrderDraft,
} from "../../../model/checkout/checkoutRequest.ts";
import type { FulfillmentTimeId } from "../../../model/checkout/orderDraft.ts";
import type { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import type { ItemList } from "../../../model/checkout/tracking.ts";
import type { OrderId, RestaurantId, VatId } from "../../../model/ids.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import type { Weights } from "../../../model/menu/crossSelling.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import { MenuSection } from "../../../model/menu/section.ts";
import type { MenuProductsOrder, TileLayout } from "../../../model/menu/tileSettings.ts";
import type { MenuFulfillmentMethod, MenuOrderOrigin } from "../../../model/menu/vocabulary.ts";
import type { AvailabilityStatus } from "../../../model/menu/weeklyAvailability.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import { OrderSummary } from "../../../model/orders/phoneCall.ts";
import type { OrderFulfillmentMethod } from "../../../model/orders/phoneCall.ts";
import type { Coordinates, DeliveryAddress, DineInLocation } from "../../../model/places.ts";
import type { Promotion } from "../../../model/promotions/promotion.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import type { Cart, CartLineId } from "../../cart/cart.ts";
import type { CartAction } from "../../cart/cartActions.ts";
import type { MenuEnv } from "../../cart/menuEnv.ts";
import type { Session } from "../../session.ts";
import type { Diagnostic, Diagnostics } from "../diagnostics.ts";
import type { FulfillmentTimeChoice } from "../fulfillmentTime.ts";
import type { OpenDraft } from "./orderDraft.ts";
import type { PlacementEnv } from "./placement.ts";

// What the order screen is built from, and what each of its panes gets. A pane reads what is dynamic, copies nothing, and
// changes things through the functions and refs that it is given.

type OrderEditMode = { readonly tag: "CreatingOrder" } | { readonly tag: "EditingOrder"; readonly contents: OrderId };

type OfSession =
  | "backButtonClicked"
  | "embedMapApiKey"
  | "fiscalizationEnabled"
  | "globalInfo"
  | "hasServingLocations"
  | "isTablet"
  | "logAnalytics"
  | "now"
  | "timer"
  | "trackEvent"
  | "tz";

/**
 * Another menu builds the screen anew. What must outlive that is made with the visit: `draft`, `isBusy`, `selectedSection`,
 * `firstBuild`.
 */
export interface NewOrderEnv extends PlacementEnv, Pick<Session, OfSession> {
  readonly restaurant: RestaurantInfo;
  /** With the till's promotions only. */
  readonly menu: MenuDocument;
  /** Holds the settings of the tiles; for an order that is being changed it lives no longer than the visit. */
  readonly storage: Storage;
  readonly draft: OpenDraft;
  /** Staff are in the middle of something that another menu would take away; it waits. */
  readonly isBusy: Ref<boolean>;
  readonly selectedSection: Ref<MenuPanelChoice | undefined>;
  readonly firstBuild: boolean;
  /** Renewed every minute. */
  readonly time: Dynamic<UTCTime>;
  /** For an accept: a terminal that has slept would take the order for hours ago. */
  readonly renewTime: () => void;
  readonly mode: OrderEditMode;
  /** As it was before the change; absent for a new order, like its draft and what loads it anew. */
  readonly originalOrderInfo: OrderInfo | undefined;
  readonly originalDraft: OrderDraft | undefined;
  readonly loadAnew: (() => void) | undefined;
  readonly mInitialFulfillmentMethod: MenuFulfillmentMethod | undefined;
  readonly mInitialDineInLocation: DineInLocation | undefined;
  /** Of the caller whose call was taken for this order, with `userName` and what they ordered before. */
  readonly phone: string | undefined;
  readonly userName: string | undefined;
  readonly recentlyOrderedItems: readonly string[] | undefined;
  readonly lastOrderSummary: OrderSummary | undefined;
  readonly autoCrossSellingWeights: Dynamic<Weights>;
  readonly exit: () => void;
  /** Leads to the order that has been placed. */
  readonly orderSubmitted: (order: OrderInfo) => void;
  readonly changeDineInLocation: (restaurantId: RestaurantId) => void;
}

/** Values that stand in for computed ones. */
export interface NewOrderOverrides {
  /** By `promotionalItemId`. */
  readonly promotionalItemsAvailability: ReadonlyMap<number, AvailabilityStatus> | undefined;
}

// The cart

/** So many of one line. */
export interface OrderedItem {
  readonly product: CartLineId;
  readonly quantity: number;
}

export interface CartActions {
  readonly addItem: (added: { readonly productKeyWithQuantity: OrderedItem; readonly itemList: ItemList }) => void;
  readonly modifyItem: (change: { readonly from: OrderedItem; readonly to: OrderedItem }) => void;
  readonly callback: (...actions: readonly CartAction[]) => void;
  readonly updateCouponCode: (code: string | undefined) => void;
  readonly setExtraDiscount: (discount: ExtraDiscount | undefined) => void;
}

/** What the check of the coupon code has come to. */
export type CouponCheck =
  | { readonly tag: "NoCode" | "CodeRefused" | "CheckFailed" }
  /** Those that the till may use, perhaps none. */
  | { readonly tag: "CodeAccepted"; readonly contents: readonly Promotion[] };
export type CouponCodeStatus = "CouponChecking" | "CouponIncorrect" | "CouponAccepted" | "NoCouponCode";

/** `cartPanel(env)` in `cartPanel/cartPanel.ts` */
export interface CartPanelEnv {
  readonly currency: Currency;
  readonly enableCoupons: boolean;
  readonly cart: Dynamic<Cart>;
  readonly cartActions: CartActions;
  /** Opens the line in the item creator. */
  readonly editItem: (item: OrderedItem) => void;
  /** Opens the page of the extra discount. */
  readonly editExtraDiscount: (discount: ExtraDiscount | undefined) => void;
  readonly couponCode: Dynamic<string | undefined>;
  readonly couponCodeStatus: Dynamic<CouponCodeStatus>;
  readonly diagnostics: Dynamic<Diagnostics>;
  readonly deliveryPrice: Dynamic<Money | undefined>;
  readonly packagingContainersCost: Dynamic<Money>;
  readonly total: Dynamic<Money>;
}

/** `cartDiagnostics(env): Dynamic<Diagnostics>` in `cartPanel/cartDiagnostics.ts` */
export interface CartDiagnosticsEnv {
  readonly cart: Dynamic<Cart>;
  readonly localTime: Dynamic<LocalDateTime>;
  /** Whether staff have tried to accept the order. */
  readonly hasSubmitted: Dynamic<boolean>;
  readonly overrides: NewOrderOverrides;
}

/** `extraDiscountFormView(env)` in `cartPanel/extraDiscountPage.ts`: toolbar, main content and footer */
export interface ExtraDiscountEnv extends Pick<Session, "globalInfo"> {
  readonly currency: Currency;
  readonly current: ExtraDiscount | undefined;
  readonly cancel: () => void;
  readonly save: (discount: ExtraDiscount) => void;
  readonly delete: () => void;
}

// The tiles

const menuPanelChoice = sum({
  ShowSection: [MenuSection],
  ShowRecentlyOrdered: { recentlyOrderedItems: array(string), lastOrderSummary: OrderSummary },
  ShowAllProducts: [],
});
/** What stands beside the sections, or in their place. */
export type MenuPanelChoice = SumOf<typeof menuPanelChoice>;
export const MenuPanelChoice: Schema<MenuPanelChoice> = menuPanelChoice;

/** `tilesMenu(env)` in `menu/tilesMenu.ts` */
export interface TilesMenuEnv extends Pick<Session, "isTablet" | "logAnalytics"> {
  readonly currency: Currency;
  readonly menu: MenuDocument;
  readonly fulfillmentMethod: Dynamic<MenuFulfillmentMethod>;
  /** In the staff's time zone. */
  readonly now: Dynamic<LocalDateTime>;
  readonly cartActions: CartActions;
  /** Puts one into the cart. */
  readonly addNewItem: (key: ProductKey) => void;
  /** Opens the item creator. */
  readonly editNewItem: (key: ProductKey) => void;
  readonly selectedSection: Ref<MenuPanelChoice | undefined>;
  readonly tileLayout: Ref<TileLayout>;
  readonly menuProductsOrder: Dynamic<MenuProductsOrder>;
  readonly lastOrderSummary: OrderSummary | undefined;
  readonly recentlyOrderedItems: readonly string[] | undefined;
  /** The draft's entries; "addedLastOrder" is the tiles' own. */
  readonly draftOrderStorage: Storage;
  readonly overrides: NewOrderOverrides;
}

// The item creator

/** `itemCreatorScreen(settings, item)` in `itemCreator/itemCreatorScreen.ts`: toolbar, main content and footer */
export interface ItemCreatorSettings extends Pick<Session, "globalInfo" | "fiscalizationEnabled"> {
  readonly currency: Currency;
  readonly menu: MenuDocument;
  readonly menuEnv: Dynamic<MenuEnv>;
  /** The composed line first, then the recommended ones; closes the creator. */
  readonly saveItems: (items: readonly [OrderedItem, ...OrderedItem[]]) => void;
  readonly cancel: () => void;
  /** The line is in the cart already. */
  readonly isEditing: boolean;
  readonly orderOrigin: Dynamic<MenuOrderOrigin>;
  readonly automaticCrossSellingEnabled: boolean;
  readonly manualCrossSellingEnabled: boolean;
  /** Read when the creator opens: they come some time after the screen. */
  readonly autoCrossSellingWeights: Dynamic<Weights>;
}

/** What fills the screen. */
export type NewOrderRoute =
  | { readonly tag: "NewOrderMain" }
  | { readonly tag: "NewOrderItemCreator"; readonly item: OrderedItem; readonly isNew: boolean }
  | { readonly tag: "NewOrderExtraDiscountCreator"; readonly contents: ExtraDiscount | undefined };

// The customer

/** `newOrderFormState(env): CustomerForm` in `customer/formState.ts`; what it gives may have more for its own tab. */
export interface CustomerFormEnv extends Pick<Session, "backend" | "hasServingLocations" | "timer"> {
  readonly restaurant: RestaurantInfo;
  /** The restaurant's. */
  readonly tz: TZLabel;
  readonly time: Dynamic<UTCTime>;
  readonly submitOccured: Event<void>;
  /** The draft's entries. */
  readonly storage: Storage;
  readonly initialPhone: string | undefined;
  readonly initialUserName: string | undefined;
  readonly mInitialFulfillmentMethod: MenuFulfillmentMethod | undefined;
  readonly mInitialDineInLocation: DineInLocation | undefined;
  readonly mInitialDeliveryDetails: Extract<OrderFulfillmentMethod, { readonly tag: "Delivery" }> | undefined;
  readonly chosenFulfillmentMethod: ChoiceRef<MenuFulfillmentMethod>;
  readonly changeDineInLocation: (restaurantId: RestaurantId) => void;
}

export interface DeliveryPriceParameters {
  readonly deliveryCost: Money;
  /** From this sum on delivery is free. */
  readonly freeDeliveryThreshold: Money | undefined;
}

/** What the checkout request takes from the customer's form. */
export interface NewOrderFormResult {
  readonly customer: CheckoutCustomer;
  readonly fulfillmentMethod: CheckoutFulfillmentMethod;
  readonly fulfillmentTime: { readonly isASAP: boolean; readonly time: UTCTime };
  readonly origin: OrderOrigin;
  readonly paymentMethod: PaymentMethod;
  readonly typicalDeliveryPrice: DeliveryPriceParameters | undefined;
  readonly userNote: string | undefined;
  readonly vatId: VatId | undefined;
}
/** Why there is no result: an address look-up runs, or what speaks against the fields, each text with its field's label. */
export interface UnfinishedForm {
  readonly loading: boolean;
  readonly errors: readonly string[];
}

export type CustomerStatus = "CustomerInvalid" | "CustomerValid" | "CustomerUntouched" | "CustomerIncomplete";

export type AddressLookup =
  | { readonly tag: "NotRequested" | "Loading" | "Failed" }
  | { readonly tag: "Done"; readonly contents: GetAddressInfoResponse };

/** The customer's form as the rest of the screen knows it. */
export interface CustomerForm {
  readonly origin: Dynamic<OrderOrigin>;
  /** As typed. */
  readonly phone: Dynamic<string | undefined>;
  readonly fulfillmentTime: Ref<FulfillmentTimeId>;
  readonly fulfillmentTimeChoices: Dynamic<readonly FulfillmentTimeChoice[]>;
  readonly addressLookup: Dynamic<AddressLookup>;
  readonly result: Dynamic<Result<NewOrderFormResult, UnfinishedForm>>;
  readonly customerStatus: Dynamic<CustomerStatus>;
  /** Fills in an address that was found, and makes the order a delivery. */
  readonly takeAddress: (address: DeliveryAddress) => void;
}

/** `newOrderCustomerTab(form, env)` in `customer/customerTab.ts` */
export interface CustomerTabEnv {
  readonly currency: Currency;
  /** About the address. */
  readonly diagnostics: Dynamic<readonly Diagnostic[]>;
  readonly deliveryPrice: Dynamic<Money | undefined>;
  readonly showMap: (coordinates: Coordinates) => void;
  readonly searchDeliveryAddresses: () => void;
}

/** `deliveryAddressSearch(env): () => void` in `customer/addressSearch.ts`: mounts its dialog and gives what opens it */
export interface AddressSearchEnv extends Pick<Session, "backend" | "logAnalytics"> {
  readonly restaurantId: RestaurantId;
  readonly phone: Dynamic<string | undefined>;
  readonly choose: (address: DeliveryAddress) => void;
}
