import { moneyFromNumber } from "../../core/money.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { addMilliseconds, UTCTime } from "../../core/utcTime.ts";
import { newRef } from "../../fennic/ref.ts";
import type { Ref } from "../../fennic/ref.ts";
import { AccountId } from "../../core/uuid.ts";
import type {
  DeliveryJob,
  DeliveryJobInfo,
  DriverInfo,
  DriverLocation,
  Trip,
} from "../../model/delivery/deliveryJob.ts";
import type { StateUpdate } from "../../model/delivery/deliveryRequests.ts";
import { DeliveryJobId, OrderId, RestaurantId, StaffId, TripId } from "../../model/ids.ts";
import { emptyDeliveryStore } from "../../stores/deliveryStore.ts";
import type { DeliveryState, DeliveryStore } from "../../stores/deliveryStore.ts";
import { driverKind, jobKind, locationKind, tripKind, withNews } from "../../stores/mergeDeliveries.ts";

/** For tests: the time of all deliveries here, a Wednesday. */
export const noon = UTCTime("2025-03-05T12:00Z");
export const minutesFromNoon = (minutes: number): UTCTime => addMilliseconds(noon, minutes * 60_000);
const zloty = moneyFromNumber;

/** A job in no trip, for which 50 zł are due in cash in an hour. */
export const testJob = (id: number, fields: Partial<DeliveryJob> = {}): DeliveryJobInfo => ({
  deliveryJob: {
    createdAt: minutesFromNoon(id - 60),
    currency: "PLN",
    customerRemarks: undefined,
    deliveryAtExactTime: false,
    deliveryRef: { tag: "OrderDelivery", orderId: OrderId(1000 + id), shortOrderId: `P${id}` },
    deliveryTime: minutesFromNoon(60),
    destination: {
      address: {
        apartmentNumber: "12",
        city: "Kraków",
        coordinates: { lat: 50 + id / 1000, lon: 19.9 },
        country: "PL",
        extra: undefined,
        floor: undefined,
        formattedAddress: undefined,
        postCode: "31-147",
        street: "Długa",
        streetNumber: `${id}`,
      },
      deliveryCostForRestaurant: zloty(6),
      deliveryZoneName: "Centrum",
      name: "Anna Kowalska",
      phone: "+48600100200",
    },
    id: DeliveryJobId(id),
    index: id,
    note: undefined,
    paymentDue: zloty(50),
    paymentMethod: { tag: "Cash" },
    restaurantId: RestaurantId(1),
    status: { tag: "Awaiting" },
    tripRef: undefined,
    updatedAt: minutesFromNoon(id - 60),
    value: zloty(50),
    ...fields,
  },
  distanceFromRestaurant: 1250,
});
export const inTrip = (id: number): NonNullable<DeliveryJob["tripRef"]> => ({ tag: "TripIdRef", contents: TripId(id) });

export const testTrip = (id: number, fields: Partial<Trip> = {}): Trip => ({
  accountId: AccountId(1),
  createdAt: minutesFromNoon(-60),
  displayedId: id - 10,
  driverId: undefined,
  finishedAt: undefined,
  id: TripId(id),
  note: undefined,
  startedAt: undefined,
  status: "New",
  updatedAt: minutesFromNoon(-60),
  ...fields,
});
export const testDriver = (id: number, fields: Partial<DriverInfo> = {}): DriverInfo => ({
  name: "Ola Nowak",
  onDuty: true,
  phoneNumber: undefined,
  restaurantIds: [RestaurantId(1)],
  staffId: StaffId(id),
  updatedAt: minutesFromNoon(-60),
  ...fields,
});
export const testLocation = (driver: number, time: UTCTime): DriverLocation => ({
  driverId: StaffId(driver),
  location: {
    accuracy: 10,
    altitude: undefined,
    bearing: 90,
    coordinates: { lat: 50.01, lon: 19.91 },
    isFromMockProvider: undefined,
    mockLocationsEnabled: undefined,
    provider: "gps",
    speed: undefined,
    time,
  },
});

/** The jobs that are due only tomorrow are handed over apart. */
export const deliveryState = (
  update: Partial<Pick<StateUpdate, "deliveryJobInfos" | "driverLocations" | "drivers" | "trips">>,
  dueLater: readonly DeliveryJobInfo[] = [],
): DeliveryState => {
  const { deliveryJobInfos: due = [], driverLocations = [], drivers = [], trips = [] } = update;
  return {
    allDeliveryJobInfos: withNews(jobKind, new SortedMap(DeliveryJobId), [...due, ...dueLater]),
    deliveryJobInfos: withNews(jobKind, new SortedMap(DeliveryJobId), due),
    driverLocations: withNews(locationKind, new SortedMap(StaffId), driverLocations),
    drivers: withNews(driverKind, new SortedMap(StaffId), drivers),
    trips: withNews(tripKind, new SortedMap(TripId), trips),
    staleDeliveriesAvailable: false,
  };
};

const [ola, jan, ewa] = [StaffId(1), StaffId(2), StaffId(3)];
const delivered = {
  tag: "Delivered",
  completedAt: minutesFromNoon(-12),
  failureReason: undefined,
  paidByBankTransfer: undefined,
  paidByCard: zloty(0),
  paidInCash: zloty(50),
} as const;

/** One job of each kind. Ola has a new trip, Jan is on the way, Ewa is off duty. */
export const testDeliveries = deliveryState(
  {
    deliveryJobInfos: [
      testJob(1, { deliveryTime: minutesFromNoon(20), paymentMethod: { tag: "Card" } }),
      testJob(2, { deliveryRef: { tag: "OtherDelivery" }, deliveryTime: undefined }),
      testJob(3, { status: { tag: "Cancelled" } }),
      testJob(4, { tripRef: { tag: "ExternalCourierJobRef", contents: 11 } }), // a courier's job, not trip 11
      testJob(5, { tripRef: inTrip(99) }), // of a trip that isn't here
      testJob(6, { tripRef: inTrip(11) }),
      testJob(7, { tripRef: inTrip(12), deliveryTime: minutesFromNoon(10) }),
      testJob(8, { tripRef: inTrip(13), deliveryTime: minutesFromNoon(-10), status: delivered }),
      testJob(9, {
        tripRef: inTrip(13),
        status: { tag: "NotDelivered", failureReason: { guilty: "Customer", reason: "Nobody there" } },
      }),
      testJob(10, { tripRef: inTrip(13), deliveryTime: minutesFromNoon(5), status: { tag: "InDelivery" } }),
      testJob(11, { tripRef: inTrip(14), status: delivered }),
    ],
    driverLocations: [testLocation(ola, minutesFromNoon(-10)), testLocation(jan, minutesFromNoon(-9))],
    drivers: [
      testDriver(ola),
      testDriver(jan, { name: "Jan Maria Kowalski", phoneNumber: "+48600700800" }),
      testDriver(ewa, { name: "Ewa", onDuty: false }),
    ],
    trips: [
      testTrip(11),
      testTrip(12, { driverId: ola }),
      testTrip(13, { driverId: jan, startedAt: minutesFromNoon(-30), status: "InProgress" }),
      testTrip(14, {
        driverId: jan,
        startedAt: minutesFromNoon(-120),
        finishedAt: minutesFromNoon(-70),
        status: "Finished",
      }),
      testTrip(15, { driverId: ola, status: "Cancelled" }),
    ],
  },
  [testJob(12, { deliveryTime: minutesFromNoon(24 * 60) })],
);

interface TestDeliveryStore extends DeliveryStore {
  /** What the store shows. */
  readonly deliveries: Ref<DeliveryState>;
  /** What commands have handed to it. It shows that too. */
  readonly updates: StateUpdate[];
}
export function testDeliveryStore(initial: DeliveryState = testDeliveries): TestDeliveryStore {
  const deliveries = newRef(initial);
  const updates: StateUpdate[] = [];
  return {
    ...emptyDeliveryStore,
    state: deliveries.dynamic,
    deliveries,
    updates,
    syncWith(update) {
      updates.push(update);
      deliveries.modify((held) => ({
        ...held,
        allDeliveryJobInfos: withNews(jobKind, held.allDeliveryJobInfos, update.deliveryJobInfos),
        deliveryJobInfos: withNews(jobKind, held.deliveryJobInfos, update.deliveryJobInfos),
        driverLocations: withNews(locationKind, held.driverLocations, update.driverLocations),
        drivers: withNews(driverKind, held.drivers, update.drivers),
        trips: withNews(tripKind, held.trips, update.trips),
      }));
    },
  };
}

/** What a command answers when it has changed these. */
export const changed = (update: Partial<StateUpdate> = {}): StateUpdate => ({
  complete: undefined,
  deliveryJobInfos: [],
  driverLocations: [],
  drivers: [],
  timestamp: undefined,
  trips: [],
  ...update,
});
