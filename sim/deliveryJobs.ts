import { additiveSum, moneyFromNumber, noMoney } from "../src/core/money.ts";
import type { Money } from "../src/core/money.ts";
import type {
  DeliveryJob,
  DeliveryJobInfo,
  DeliveryPaymentMethod,
  DeliveryStatus,
  Trip,
} from "../src/model/delivery/deliveryJob.ts";
import { DeliveryJobId, TripId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { distanceBetween } from "./customers.ts";
import type { Table } from "./table.ts";
import type { World } from "./world.ts";

export const nextId = (table: Table<number, unknown>, first: number): number =>
  Math.max(first, ...table.entries().map(([id]) => id + 1));

/** A job that waits; the fields say how it differs from an empty one. */
export function addDeliveryJob(
  world: World,
  fields: Partial<DeliveryJob> & Pick<DeliveryJob, "deliveryRef" | "restaurantId">,
): DeliveryJob {
  const restaurant = world.restaurants.get(fields.restaurantId);
  const at = fields.destination?.address?.coordinates;
  const deliveryJob: DeliveryJob = {
    createdAt: world.now(),
    currency: restaurant?.currency ?? "PLN",
    customerRemarks: undefined,
    deliveryAtExactTime: false,
    deliveryTime: undefined,
    destination: {
      address: undefined,
      deliveryCostForRestaurant: undefined,
      deliveryZoneName: undefined,
      name: undefined,
      phone: undefined,
    },
    id: DeliveryJobId(nextId(world.deliveryJobs, 31_000)),
    index: 0,
    note: undefined,
    paymentDue: noMoney,
    paymentMethod: { tag: "Cash" },
    status: { tag: "Awaiting" },
    tripRef: undefined,
    updatedAt: world.now(),
    value: undefined,
    ...fields,
  };
  const distanceFromRestaurant = at && restaurant && distanceBetween(at, restaurant.coordinates);
  world.deliveryJobs.set(deliveryJob.id, { deliveryJob, distanceFromRestaurant });
  return deliveryJob;
}

export function changeJob(world: World, id: DeliveryJobId, change: Partial<DeliveryJob>): void {
  world.deliveryJobs.update(id, ({ deliveryJob }) => ({
    deliveryJob: { ...deliveryJob, ...change, updatedAt: world.now() },
  }));
}
export const changeTrip = (world: World, id: TripId, change: Partial<Trip>): void =>
  void world.trips.update(id, () => ({ ...change, updatedAt: world.now() }));

/** In the order in which they are driven to. */
export const jobsOfTrip = (world: World, id: TripId): readonly DeliveryJob[] =>
  world.deliveryJobs
    .all()
    .map(({ deliveryJob }) => deliveryJob)
    .filter(({ tripRef }) => tripRef?.tag === "TripIdRef" && tripRef.contents === id)
    .sort((a, b) => a.index - b.index);

/** Puts the jobs behind those that the trip has already. */
export function addToTrip(world: World, tripId: TripId, ids: readonly DeliveryJobId[]): void {
  const first = Math.max(0, ...jobsOfTrip(world, tripId).map(({ index }) => index + 1));
  ids.forEach((id, i) => changeJob(world, id, { index: first + i, tripRef: { tag: "TripIdRef", contents: tripId } }));
}

export function addTrip(world: World, jobs: readonly DeliveryJobId[], fields: Partial<Trip> = {}): Trip {
  const now = world.now();
  const sameDay = world.trips.all().filter(({ createdAt }) => now - createdAt < 43_200_000);
  const trip: Trip = {
    accountId: world.accountId,
    createdAt: now,
    displayedId: Math.max(0, ...sameDay.map(({ displayedId }) => displayedId)) + 1,
    driverId: undefined,
    finishedAt: undefined,
    id: TripId(nextId(world.trips, 7000)),
    note: undefined,
    startedAt: undefined,
    status: "New",
    updatedAt: now,
    ...fields,
  };
  world.trips.set(trip.id, trip);
  addToTrip(world, trip.id, jobs);
  return trip;
}

/** Delivered now, with what was due paid as agreed. */
export function deliveredStatus(
  { now }: World,
  { paymentDue, paymentMethod: method }: DeliveryJob,
): Extract<DeliveryStatus, { readonly tag: "Delivered" }> {
  const paid = (tag: DeliveryPaymentMethod["tag"]): Money => (method.tag === tag ? paymentDue : noMoney);
  return {
    tag: "Delivered",
    completedAt: now(),
    failureReason: undefined,
    paidByBankTransfer: paid("BankTransfer"),
    paidByCard: method.tag === "Mixed" ? method.cardAmount : paid("Card"),
    paidInCash: method.tag === "Mixed" ? method.cashAmount : paid("Cash"),
  };
}

// Deliveries of orders

function deliveryPaymentOf({ paymentMethod, splitPaymentInfo }: OrderInfo): DeliveryPaymentMethod {
  if (paymentMethod === "Card" || paymentMethod === "BankTransfer") return { tag: paymentMethod };
  if (paymentMethod !== "CashAndCard") return { tag: "Cash" };
  const { cardAmount = noMoney, cashAmount = noMoney } = splitPaymentInfo ?? {};
  return { tag: "Mixed", cardAmount, cashAmount };
}
const isPaid = ({ paymentMethod }: OrderInfo): boolean => paymentMethod === "Online" || paymentMethod === "Prepaid";
const paymentOf = (order: OrderInfo): Pick<DeliveryJob, "paymentDue" | "paymentMethod" | "value"> => ({
  paymentDue: isPaid(order) ? noMoney : order.total,
  paymentMethod: deliveryPaymentOf(order),
  value: order.total,
});

/** An accepted order that the restaurant brings itself becomes a delivery job. */
export function deliverOrder(world: World, order: OrderInfo): void {
  const { confirmation, customer, fulfillmentMethod: method, restaurantId } = order;
  if (method.tag !== "Delivery" || !world.restaurants.get(restaurantId)?.vekDeliveryEnabled) return;
  if (confirmation?.status.tag !== "Accepted") return;
  addDeliveryJob(world, {
    customerRemarks: order.userNote,
    deliveryAtExactTime: order.requestedFulfillmentTime !== undefined,
    deliveryRef: { tag: "OrderDelivery", orderId: order.id, shortOrderId: order.shortId },
    deliveryTime: confirmation.status.deliveryTime,
    destination: {
      address: method.deliveryAddress,
      deliveryCostForRestaurant: additiveSum([method.deliveryCost, moneyFromNumber(6)]),
      deliveryZoneName: method.deliveryZoneName,
      name: customer.name,
      phone: customer.phone,
    },
    ...paymentOf(order),
    restaurantId,
  });
}

const jobsOfOrder = (world: World, { id }: Pick<OrderInfo, "id">): readonly DeliveryJob[] =>
  world.deliveryJobs
    .all()
    .map(({ deliveryJob }: DeliveryJobInfo) => deliveryJob)
    .filter(({ deliveryRef }) => deliveryRef.tag === "OrderDelivery" && deliveryRef.orderId === id);

/** The driver collects what the order costs by now. */
export function changeDuePayment(world: World, order: OrderInfo): void {
  for (const { id } of jobsOfOrder(world, order)) changeJob(world, id, paymentOf(order));
}

/** Of an order that was cancelled, as long as nobody is on the way. */
export function cancelDelivery(world: World, order: OrderInfo): void {
  for (const { id, status } of jobsOfOrder(world, order)) {
    if (status.tag === "Awaiting") changeJob(world, id, { status: { tag: "Cancelled" } });
  }
}
