import type { Storage } from "../../../core/storage.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { Weights } from "../../../model/menu/crossSelling.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderSummary } from "../../../model/orders/phoneCall.ts";
import type { DineInLocation } from "../../../model/places.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import type { Session } from "../../session.ts";
import type { OpenDraft } from "../drafts/orderDraft.ts";
import type { MenuPanelChoice } from "../menu/sections.ts";
import type { EditedOrder } from "./editedOrder.ts";

type OfSession =
  | "backButtonClicked"
  | "backend"
  | "deliveryStore"
  | "embedMapApiKey"
  | "fiscalizationEnabled"
  | "globalInfo"
  | "hasServingLocations"
  | "isTablet"
  | "logAnalytics"
  | "now"
  | "openMessageBox"
  | "orderStore"
  | "outbox"
  | "showMessage"
  | "staffInfo"
  | "timer"
  | "trackEvent"
  | "tz";

/**
 * What the order screen is built from. A pane reads what is dynamic, copies nothing, and changes things through the functions
 * and refs that it is given. Another menu builds the screen anew; what must outlive that is made with the visit: `draft`,
 * `edited`, `outgoing`, `isBusy`, `selectedSection`, `firstBuild`.
 */
export interface NewOrderEnv extends Pick<Session, OfSession> {
  readonly restaurant: RestaurantInfo;
  /** With the till's promotions only. */
  readonly menu: MenuDocument;
  /** Holds the settings of the tiles; for an order that is being changed it lives no longer than the visit. */
  readonly storage: Storage;
  readonly draft: OpenDraft;
  /** The order's id in the outbox, once staff have accepted it. */
  readonly outgoing: Ref<string | undefined>;
  /** Staff are in the middle of something that another menu would take away; it waits. */
  readonly isBusy: Ref<boolean>;
  readonly selectedSection: Ref<MenuPanelChoice | undefined>;
  readonly firstBuild: boolean;
  /** Renewed every minute. */
  readonly time: Dynamic<UTCTime>;
  /** For an accept: a terminal that has slept would take the order for hours ago. */
  readonly renewTime: () => void;
  /** Absent for a new order. */
  readonly edited: EditedOrder | undefined;
  readonly mInitialFulfillmentMethod: MenuFulfillmentMethod | undefined;
  readonly mInitialDineInLocation: DineInLocation | undefined;
  /** Of the caller whose call was taken for this order, with `userName` and what they ordered before. */
  readonly phone: string | undefined;
  readonly userName: string | undefined;
  readonly recentlyOrderedItems: readonly string[] | undefined;
  readonly lastOrderSummary: OrderSummary | undefined;
  readonly autoCrossSellingWeights: Dynamic<Weights>;
  readonly exit: () => void;
  /** Leads back to an accepted order that hasn't been placed. */
  readonly openTill: (order: OutgoingOrder) => void;
  /** Leads to the order that has been placed. */
  readonly orderSubmitted: (order: OrderInfo) => void;
  readonly changeDineInLocation: (restaurantId: RestaurantId) => void;
}
