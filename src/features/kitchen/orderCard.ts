import { array, equal, optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import { ExternalCourierProvider } from "../../model/delivery/externalCourier.ts";
import type { OrderId, RestaurantId } from "../../model/ids.ts";
import { ItemInfo, ItemInfoId } from "../../model/orders/item.ts";
import type { ItemLifecycle } from "../../model/orders/item.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../../model/orders/orderInfo.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import { isAwaitedAtCounter } from "../../model/orders/orderQuestions.ts";
import type { Session } from "../session.ts";
import type { ItemReports } from "./itemLifecycle.ts";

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
  /** Where it goes back when the tick is taken off: its last state in which it wasn't done. */
  readonly unticked: ItemLifecycle;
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
  /** None for who waits at the counter: what was promised there is the moment of the sale. */
  readonly confirmedDeliveryTime: UTCTime | undefined;
  readonly orderedAt: UTCTime;
  readonly isStartedCooking: boolean;
  readonly mMarkStarted: (() => void) | undefined;
  readonly mUndoMarkStarted: (() => void) | undefined;
  readonly mMarkDone: (() => void) | undefined;
  readonly courierPickup: KitchenCourierPickup | undefined;
}

interface OrderCardEnv extends Pick<ItemReports, "report">, Pick<Session, "showMessage"> {}

const isDone = ({ itemLifecycle: state }: ItemInfo): boolean => state === "Cooked" || state === "ReadyToBeServed";
const isStarted = (line: ItemInfo): boolean => line.itemLifecycle === "CookingStarted" || isDone(line);

/** None for an order in which the kitchen has nothing to make, or nothing any more. The card before it knows more of the lines. */
export function makeKitchenOrderCard(
  { report, showMessage }: OrderCardEnv,
  order: OrderInfo,
  courierPickup: KitchenCourierPickup | undefined,
  { items, deletedItems, additionalItems }: KitchenItemSplit,
  earlier?: KitchenOrderCard,
): KitchenOrderCard | undefined {
  if (items.every(({ itemLifecycle }) => itemLifecycle === "ReadyToBeServed")) return undefined;
  const { id: orderId, restaurantId, fulfillmentMethod, shortId, userNote, confirmation } = order;
  const promised = confirmation?.status.tag === "Accepted" ? confirmation.status.deliveryTime : undefined;
  const isStartedCooking = orderLines(order).some(isStarted);
  const mark = (lines: readonly ItemInfo[], itemLifecycle: ItemLifecycle): void =>
    report(restaurantId, [{ orderId, items: lines, itemLifecycle }]);

  const untickedBefore = ({ itemInfoId: id }: ItemInfo): ItemLifecycle | undefined =>
    earlier?.cardItems.find(({ itemInfo }) => equal(optional(ItemInfoId), itemInfo.itemInfoId, id))?.unticked;
  const cardItem =
    (deleted: boolean) =>
    (itemInfo: ItemInfo): KitchenCardItem => {
      const isTicked = isDone(itemInfo);
      const unticked = isTicked
        ? (untickedBefore(itemInfo) ?? "CookingStarted")
        : (itemInfo.itemLifecycle ?? "Displayed");
      const selected = new Ref(constDyn(isTicked), (f) => mark([itemInfo], f(isTicked) ? "Cooked" : unticked));
      return { itemInfo, selected, deleted, unticked };
    };

  /** Finishes the kitchen's lines, and offers to set each back to the state that it had. */
  function markDone(): void {
    mark(items, "ReadyToBeServed");
    const before = items.map((line) => ({ orderId, items: [line], itemLifecycle: line.itemLifecycle ?? "Displayed" }));
    showMessage(translateText("views.kitchen.orders.card.doneClicked"), {
      actionText: translateText("generic.undo"),
      actionHandler: () => report(restaurantId, before),
    });
  }
  return {
    restaurantId,
    orderId,
    fulfillmentMethod,
    shortId,
    userNote,
    cardItems: [...items.map(cardItem(false)), ...deletedItems.map(cardItem(true))],
    additionalItems,
    requestedTime: order.requestedFulfillmentTime,
    confirmedDeliveryTime: isAwaitedAtCounter(fulfillmentMethod.tag, order.originV2) ? undefined : promised,
    orderedAt: order.orderedAt ?? order.updatedAt,
    isStartedCooking,
    mMarkStarted: isStartedCooking ? undefined : () => mark(items, "CookingStarted"),
    mUndoMarkStarted: items.some(isStarted) ? () => mark(items, "Displayed") : undefined,
    mMarkDone: isStartedCooking ? markDone : undefined,
    courierPickup,
  };
}
