import { additiveSum, sub } from "../../src/core/money.ts";
import { addMilliseconds } from "../../src/core/utcTime.ts";
import { IntegrationId, OrderId } from "../../src/model/ids.ts";
import type {
  Confirmation,
  ConfirmationSource,
  ConfirmationStatus,
  Invalidation,
  InvalidationSource,
} from "../../src/model/orders/confirmation.ts";
import type { ItemInfo, ItemInfoId } from "../../src/model/orders/item.ts";
import type { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import { isAwaitingConfirmation, isCurrent } from "../../src/model/orders/orderQuestions.ts";
import { choiceField, command, optionField, refuse, textField } from "../command.ts";
import { cancelDelivery, changeDuePayment, deliverOrder } from "../deliveryJobs.ts";
import type { Caller, Subject } from "../subject.ts";
import { requirePin, RpcRefusal } from "../subject.ts";
import type { StaffMember, World } from "../world.ts";
import { changing } from "./deliveries.ts";

const threeDays = 3 * 86_400_000;

const maySee = ({ restaurantIds }: StaffMember, order: OrderInfo): boolean =>
  restaurantIds.includes(order.restaurantId);

/** The order that a request names, if this person may see it. */
export function orderOf({ world, staff }: Caller, { orderId }: { readonly orderId: OrderId }): OrderInfo {
  const order = world.orders.get(orderId);
  if (order === undefined || !maySee(staff, order)) throw new RpcRefusal(3, "Order not found");
  return order;
}

export function changeOrder(world: World, id: OrderId, change: Partial<OrderInfo>): OrderInfo {
  const order = world.orders.update(id, () => ({ ...change, updatedAt: world.now() }));
  if (order === undefined) throw new Error(`There is no order ${id}`);
  return order;
}

/** A decision at one of our terminals. */
export const staffDecision = ({ info }: StaffMember): ConfirmationSource => ({
  tag: "VEK",
  vekConfirmationType: undefined,
  staffId: info.staffId,
  staffName: info.fullName,
  terminalId: info.terminalId,
});
/** Accepted, for so many minutes from now. */
export const acceptedIn = (world: World, minutes: number): ConfirmationStatus => ({
  tag: "Accepted",
  deliveryTime: addMilliseconds(world.now(), minutes * 60_000),
});

/** Records who accepted or rejected an order, and what follows from it. */
export function decideOrder(
  world: World,
  order: OrderInfo,
  decision: Pick<Confirmation, "source" | "status"> & Partial<Confirmation>,
): OrderInfo {
  const isAccepted = decision.status.tag === "Accepted";
  const decided = changeOrder(world, order.id, {
    confirmation: { confirmedAt: world.now(), message: undefined, ...decision },
    state: isAccepted ? "Completed" : "Cancelled",
    isWaitingForConfirmation: false,
    canBeRejected: false,
    waiterName: isAccepted && decision.source.tag === "VEK" ? decision.source.staffName : undefined,
    ...(order.externalConfirmationStatus && { externalConfirmationStatus: "Delivered" }),
  });
  if (isAccepted) deliverOrder(world, decided);
  return decided;
}

export const invalidateOrder = (
  world: World,
  order: OrderInfo,
  { originator, message }: Pick<Invalidation, "originator" | "message">,
): OrderInfo => {
  const refunded = order.paymentMethod === "Online" ? true : undefined;
  cancelDelivery(world, order);
  return changeOrder(world, order.id, {
    invalidation: { invalidatedAt: world.now(), originator, message, refunded },
    state: "Cancelled",
    isWaitingForConfirmation: false,
    canBeInvalidated: false,
    canBeInvalidatedFromVentarro: false,
    canBeRejected: false,
  });
};

const isLine = ({ itemInfoId }: ItemInfo, { groupIndex, itemIndex }: ItemInfoId): boolean =>
  itemInfoId?.groupIndex === groupIndex && itemInfoId.itemIndex === itemIndex;

/** What an order's delivery platform cancels it as; the others come through an integration of our own interface. */
function platformOf({ originV2: origin }: OrderInfo): InvalidationSource {
  if (origin.tag !== "ExternalIntegration") return { tag: "CancelledByAPIIntegration", contents: IntegrationId(12) };
  const { externalOrderOrigin, integratorName } = origin;
  return { tag: "CancelledByExternalIntegration", contents: { externalOrderOrigin, integratorName } };
}

/** For an order's new lines: no line ever gets the id of another one, also of one that was taken out. */
export const nextGroupIndex = ({ items, deletedItems = [] }: OrderInfo): number =>
  1 + Math.max(-1, ...[...items.flat(), ...deletedItems].map(({ itemInfoId }) => itemInfoId?.groupIndex ?? -1));

/** Takes a line out of an accepted order, or orders it once more, as a change at the integrator does. */
function changeLine(world: World, order: OrderInfo, change: "add" | "delete"): void {
  const line = order.items.flat().at(-1);
  if (line === undefined) refuse("The order has no lines");
  if (change === "delete") {
    changeOrder(world, order.id, {
      items: order.items.map((group) => group.filter((other) => other !== line)).filter(({ length }) => length > 0),
      deletedItems: [...(order.deletedItems ?? []), line],
      total: sub(order.total, line.total),
    });
    return;
  }
  const itemInfoId = { groupIndex: nextGroupIndex(order), itemIndex: 0 };
  changeOrder(world, order.id, {
    items: [...order.items, [{ ...line, itemInfoId, itemLifecycle: undefined }]],
    total: additiveSum([order.total, line.total]),
  });
}

const orderText = ({ id, customer, restaurantName }: OrderInfo): string =>
  `${id}, ${customer.name ?? "guest"}, ${restaurantName}`;
const newestFirst = (world: World, isOffered: (order: OrderInfo) => boolean): readonly OrderInfo[] =>
  [...world.orders.all()].filter(isOffered).sort((a, b) => (b.orderedAt ?? 0) - (a.orderedAt ?? 0));
export const orderField = (isOffered: (order: OrderInfo) => boolean) =>
  choiceField(OrderId, "the newest", (world) =>
    newestFirst(world, isOffered)
      .slice(0, 30)
      .map((order) => [order.id, orderText(order)]),
  );
export function chosenOrder(
  world: World,
  id: OrderId | undefined,
  isOffered: (order: OrderInfo) => boolean,
): OrderInfo {
  const order = id === undefined ? newestFirst(world, isOffered)[0] : world.orders.get(id);
  return order ?? refuse("There is no such order");
}

const isOpen = (order: OrderInfo): boolean => isAwaitingConfirmation(order) || isCurrent(order);

export const orders: Subject = {
  answers: {
    confirmOrder(request, caller) {
      const order = orderOf(caller, request);
      const { world, staff } = caller;
      if (order.confirmation) {
        return { success: true, result: { tag: "AlreadyConfirmed", confirmation: order.confirmation } };
      }
      if (order.invalidation) return { success: true, result: { tag: "Confirmed", status: false } };
      decideOrder(world, order, {
        status: request.confirmationStatus,
        message: request.message,
        source: staffDecision(staff),
      });
      return { success: true, result: { tag: "Confirmed", status: true } };
    },
    archiveOrder(request, caller) {
      const order = orderOf(caller, request);
      const { staffId, fullName } = requirePin(caller, request.staffPIN).info;
      if (order.archivization) return { success: false };
      changeOrder(caller.world, order.id, {
        lifecycle: "Archived",
        archivization: { tag: "Archivization", staffId, staffName: fullName },
      });
      return { success: true };
    },
    invalidateOrder(request, caller) {
      const order = orderOf(caller, request);
      const { staffId } = requirePin(caller, request.waiterPin).info;
      if (order.state !== "Completed") return { invalidation: undefined };
      const originator = { tag: "RestaurantStaff", contents: staffId } as const;
      const { invalidation } = invalidateOrder(caller.world, order, { originator, message: request.reason });
      return { invalidation };
    },
    searchOrdersByVatId: ({ vatId }, { world, staff }) => ({
      orders: world.orders.all().filter((order) => order.vatId === vatId && maySee(staff, order)),
    }),
    getOrderDetails: (request, caller) => ({ order: orderOf(caller, request) }),
    setVatId(request, caller) {
      changeOrder(caller.world, orderOf(caller, request).id, { vatId: request.vatId });
      return { success: true };
    },
    changeOrderPaymentMethod(request, caller) {
      const { paymentMethod, splitPaymentInfo } = request;
      const { id } = orderOf(caller, request);
      return changing(caller, (world) => {
        changeDuePayment(world, changeOrder(world, id, { paymentMethod, splitPaymentInfo }));
      });
    },
    updateOrderItemsLifecycleRequest({ changes }, caller) {
      for (const { orderId, itemInfoIds, itemLifecycle } of changes) {
        const { deletedItems, items } = orderOf(caller, { orderId });
        const change = (line: ItemInfo): ItemInfo =>
          itemInfoIds.some((id) => isLine(line, id)) ? { ...line, itemLifecycle } : line;
        changeOrder(caller.world, orderId, {
          items: items.map((group) => group.map(change)),
          deletedItems: deletedItems?.map(change),
        });
      }
      return { success: true };
    },
    setUserBadge({ phone, badge }, { world, staff }) {
      const isTheirs = (order: OrderInfo): boolean => order.customer.phone === phone && maySee(staff, order);
      const own = phone === undefined ? [] : world.orders.all().filter(isTheirs);
      for (const { id } of own) changeOrder(world, id, { userBadge: badge });
      return own.length > 0 ? badge : undefined;
    },
  },

  live: {
    Orders({ world, staff }, since) {
      const isRecent = ({ requestedFulfillmentTime, orderedAt }: OrderInfo): boolean =>
        (requestedFulfillmentTime ?? orderedAt ?? 0) > world.now() - threeDays;
      // What is closed after days was open on some screen.
      const isWanted = (order: OrderInfo): boolean => since !== undefined || isRecent(order) || isOpen(order);
      const changed = world.orders.since(since).filter((order) => maySee(staff, order) && isWanted(order));
      return since === undefined || changed.length > 0 ? { orders: changed } : undefined;
    },
  },

  commands: {
    decideOrder: command(
      "Another terminal accepts or rejects an order",
      {
        order: orderField(isAwaitingConfirmation),
        decision: optionField("accept", ["accept", "reject"]),
      },
      (world, { order: id, decision }) => {
        const order = chosenOrder(world, id, isAwaitingConfirmation);
        const status = decision === "reject" ? ({ tag: "Rejected" } as const) : acceptedIn(world, 45);
        decideOrder(world, order, { status, source: { tag: "PosBistro" } });
        return `${status.tag} ${orderText(order)}`;
      },
    ),
    cancelOrder: command(
      "An integration cancels an order",
      { order: orderField(isOpen), reason: textField("Klient zrezygnował") },
      (world, { order: id, reason }) => {
        const order = chosenOrder(world, id, isOpen);
        invalidateOrder(world, order, { originator: platformOf(order), message: reason || undefined });
        return `Cancelled ${orderText(order)}`;
      },
    ),
    changeOrder: command(
      "An accepted order gains or loses a dish",
      {
        order: orderField(isCurrent),
        change: optionField("add", ["add", "delete"]),
      },
      (world, { order: id, change }) => {
        const order = chosenOrder(world, id, isCurrent);
        changeLine(world, order, change ?? "add");
        return `Changed ${orderText(order)}`;
      },
    ),
  },
};
