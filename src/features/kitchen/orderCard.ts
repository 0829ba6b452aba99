import { array, optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import { ExternalCourierProvider } from "../../model/delivery/externalCourier.ts";
import type { OrderId, RestaurantId } from "../../model/ids.ts";
import { ItemInfo } from "../../model/orders/item.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../../model/orders/orderInfo.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import type { Session } from "../session.ts";
import { itemSelectionRef, markCardItems, startItems, stateOfLine, updateItemsLifecycle } from "./itemLifecycle.ts";
import type { ItemReportsEnv } from "./itemLifecycle.ts";

const lines = array(ItemInfo);
const kitchenItemSplit = record({ additionalItems: lines, deletedItems: lines, items: lines });
/** An order's lines as one kitchen sees them: its own, those it need not make any more, and other kitchens' to know of. */
export interface KitchenItemSplit extends TypeOf<typeof kitchenItemSplit> {}
export const KitchenItemSplit: Schema<KitchenItemSplit> = kitchenItemSplit;

const kitchenCourierPickup = record({ mEstimate: optional(UTCTime), provider: ExternalCourierProvider });
/** An outside courier who comes for the order, and when. */
export interface KitchenCourierPickup extends TypeOf<typeof kitchenCourierPickup> {}
export const KitchenCourierPickup: Schema<KitchenCourierPickup> = kitchenCourierPickup;

export interface KitchenCardItem {
  readonly itemInfo: ItemInfo;
  /** The cook's tick; a write is reported. */
  readonly selected: Ref<boolean>;
  readonly deleted: boolean;
}

/** An order as a kitchen's card shows it. An action that makes no sense now is absent. */
export interface KitchenOrderCard {
  readonly restaurantId: RestaurantId;
  readonly orderId: OrderId;
  readonly fulfillmentMethod: OrderInfoFulfillment;
  readonly shortId: string | undefined;
  readonly userNote: string | undefined;
  readonly cardItems: readonly KitchenCardItem[];
  readonly additionalItems: readonly ItemInfo[];
  readonly requestedTime: UTCTime | undefined;
  readonly confirmedDeliveryTime: UTCTime | undefined;
  readonly orderedAt: UTCTime;
  readonly isStartedCooking: boolean;
  readonly mMarkStarted: (() => void) | undefined;
  readonly mUndoMarkStarted: (() => void) | undefined;
  readonly mMarkDone: (() => void) | undefined;
  readonly courierPickup: KitchenCourierPickup | undefined;
}

export interface OrderCardEnv extends ItemReportsEnv, Pick<Session, "showMessage"> {}

const isStarted = ({ itemLifecycle: state }: ItemInfo): boolean =>
  state === "CookingStarted" || state === "Cooked" || state === "ReadyToBeServed";

/** Finishes the kitchen's lines, and offers to set each back to the state that it had. */
function markDone(env: OrderCardEnv, order: OrderInfo, items: readonly ItemInfo[]): void {
  const { id: orderId, restaurantId } = order;
  const before = items.map((line) => ({
    orderId,
    items: [line],
    itemLifecycle: stateOfLine(env, orderId, line) ?? "Displayed",
    isBack: true,
  }));
  markCardItems(env, order, items, "ReadyToBeServed");
  env.showMessage(translateText("views.kitchen.orders.card.doneClicked"), {
    actionText: translateText("generic.undo"),
    actionHandler: () => updateItemsLifecycle(env, restaurantId, before),
  });
}

/** None for an order in which the kitchen has nothing to make, or nothing any more. */
export function makeKitchenOrderCard(
  env: OrderCardEnv,
  order: OrderInfo,
  courierPickup: KitchenCourierPickup | undefined,
  { items, deletedItems, additionalItems }: KitchenItemSplit,
): KitchenOrderCard | undefined {
  if (items.every(({ itemLifecycle }) => itemLifecycle === "ReadyToBeServed")) return undefined;
  const { id, restaurantId, fulfillmentMethod, shortId, userNote, confirmation } = order;
  const isStartedCooking = orderLines(order).some(isStarted);
  const cardItem = (deleted: boolean) => (itemInfo: ItemInfo) => ({
    itemInfo,
    selected: itemSelectionRef(env, order, itemInfo),
    deleted,
  });
  return {
    restaurantId,
    orderId: id,
    fulfillmentMethod,
    shortId,
    userNote,
    cardItems: [...items.map(cardItem(false)), ...deletedItems.map(cardItem(true))],
    additionalItems,
    requestedTime: order.requestedFulfillmentTime,
    confirmedDeliveryTime: confirmation?.status.tag === "Accepted" ? confirmation.status.deliveryTime : undefined,
    orderedAt: order.orderedAt ?? order.updatedAt,
    isStartedCooking,
    mMarkStarted: isStartedCooking ? undefined : () => startItems(env, order, items),
    mUndoMarkStarted: items.some(isStarted) ? () => markCardItems(env, order, items, "Displayed") : undefined,
    mMarkDone: isStartedCooking ? () => markDone(env, order, items) : undefined,
    courierPickup,
  };
}
