import { addDays } from "../src/core/day.ts";
import { businessDate, localDateTimeToUtc } from "../src/core/localDateTime.ts";
import { add, moneyFromNumber } from "../src/core/money.ts";
import type { Money } from "../src/core/money.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import type { UTCTime } from "../src/core/utcTime.ts";
import type { DeliveryJob, DeliveryPaymentMethod, DriverInfo, Trip } from "../src/model/delivery/deliveryJob.ts";
import type { AccountTransactionType, TripTransactionType } from "../src/model/delivery/driverAccount.ts";
import { ExternalDeliveryId } from "../src/model/delivery/externalCourier.ts";
import { OrderId, StaffId, TripId } from "../src/model/ids.ts";
import type { DeliveryJobId } from "../src/model/ids.ts";
import { customers } from "./customers.ts";
import { addDeliveryJob, addTrip, changeJob, changeTrip, deliveredStatus } from "./deliveryJobs.ts";
import { sampleRestaurantId } from "./sampleIds.ts";
import { ago } from "./seedOrders.ts";
import { addTransaction } from "./subjects/driverAccounts.ts";
import type { World } from "./world.ts";

const zloty = moneyFromNumber;

/** Two of the drivers can log in. */
function team(world: World) {
  const [tomasz, kasia] = world.drivers.all() as [DriverInfo, DriverInfo];
  return {
    tomasz: tomasz.staffId,
    kasia: kasia.staffId,
    jakub: StaffId(51),
    oleksandr: StaffId(52),
    maja: StaffId(53),
  };
}

function addDrivers(world: World): void {
  const { jakub, oleksandr, maja } = team(world);
  const driver = (staffId: StaffId, name: string, onDuty: boolean, phoneNumber?: string): void =>
    world.drivers.set(staffId, {
      staffId,
      name,
      onDuty,
      phoneNumber,
      restaurantIds: [sampleRestaurantId],
      updatedAt: world.now(),
    });
  driver(jakub, "Jakub Wrona", true);
  driver(oleksandr, "Oleksandr Bondarenko-Przybyszewski", false, "+380441234567");
  driver(maja, "Maja Sikora", true, "+48501502503");
}

/** A job for one of the customers, due in so many minutes, that so much is to be paid for. */
function job(
  world: World,
  customer: number,
  inMinutes: number | undefined,
  due: number,
  fields: Partial<DeliveryJob> = {},
): DeliveryJobId {
  const { address, name, phone } = customers[customer % customers.length]!;
  return addDeliveryJob(ago(world, 25), {
    deliveryRef: { tag: "ExternalDelivery", source: "Pyszne", externalId: `${48_240 + customer}` },
    deliveryTime: inMinutes === undefined ? undefined : ago(world, -inMinutes).now(),
    destination: {
      address,
      deliveryCostForRestaurant: zloty(6),
      deliveryZoneName: "Centrum",
      name,
      phone,
    },
    paymentDue: zloty(due),
    restaurantId: sampleRestaurantId,
    value: zloty(due || 64.5),
    ...fields,
  }).id;
}

function placeUnassigned(world: World): void {
  const { startOfDayOffset, timezone } = world.staff.all()[0]!.info;
  const tomorrow = addDays(1, businessDate(timezone, startOfDayOffset, world.now()));
  const nobody = { deliveryCostForRestaurant: undefined, deliveryZoneName: undefined, phone: undefined };
  const card = { tag: "Card" } as const;
  job(world, 6, -20 * 60, 86, { paymentMethod: card }); // yesterday's
  job(world, 3, 5, 0);
  job(world, 0, 12, 124.5, { deliveryAtExactTime: true, customerRemarks: "Domofon nie działa, proszę dzwonić." });
  job(world, 7, 24, 49.9, { destination: { ...nobody, address: undefined, name: "Pan z baru" } });
  job(world, 8, 55, 312, { paymentMethod: { tag: "BankTransfer" } });
  job(world, 9, undefined, 74.99, { deliveryRef: { tag: "OtherDelivery" }, note: "Zostawić u portiera" });
  const { address } = customers[10]!;
  job(world, 10, 70, 45, {
    destination: { ...nobody, address: { ...address, coordinates: undefined }, name: undefined },
  });
  job(world, 1, undefined, 60, {
    deliveryTime: localDateTimeToUtc(timezone, { date: tomorrow, time: 5_400_000 }), // after midnight, still today's
  });
  job(world, 4, 24 * 60, 58);
  job(world, 5, 15, 99, { status: { tag: "Cancelled" } });
}

function placeTrips(world: World): void {
  const { tomasz, kasia, maja } = team(world);
  const mixed = { tag: "Mixed", cardAmount: zloty(40), cashAmount: zloty(21.5) } as const;
  const later = (minutes: number): World => ago(world, minutes);
  function start(minutesAgo: number, { id }: Trip, jobs: readonly DeliveryJobId[]): void {
    changeTrip(later(minutesAgo), id, { status: "InProgress", startedAt: later(minutesAgo).now() });
    for (const one of jobs) changeJob(later(minutesAgo), one, { status: { tag: "InDelivery" } });
  }
  const bring = (minutesAgo: number, id: DeliveryJobId): void =>
    changeJob(world, id, { status: deliveredStatus(later(minutesAgo), world.deliveryJobs.get(id)!.deliveryJob) });

  const onTheWay = [
    job(world, 2, -15, 71),
    job(world, 7, -2, 0),
    job(world, 11, 8, 61.5, { paymentMethod: mixed }),
    job(world, 8, 20, 38),
    job(world, 1, 31, 95, { paymentMethod: { tag: "Card" } }),
  ];
  const trip = addTrip(later(35), onTheWay, { driverId: tomasz, note: "Dwie torby, jedna z napojami" });
  start(30, trip, onTheWay);
  bring(12, onTheWay[0]!);
  const refused = { guilty: "Customer", reason: "Nikt nie otworzył" } as const;
  changeJob(later(4), onTheWay[1]!, { status: { tag: "NotDelivered", failureReason: refused } });

  const brought = [job(world, 4, -20, 52), job(world, 5, -9, 44)];
  start(45, addTrip(later(50), brought, { driverId: maja }), brought);
  brought.forEach((id, i) => bring(15 - 7 * i, id));

  addTrip(later(9), [job(world, 6, 35, 83), job(world, 0, 41, 0)], { driverId: tomasz });
  addTrip(later(6), [job(world, 3, 28, 66), job(world, 9, 45, 51), job(world, 10, 52, 120)], { driverId: kasia });
  addTrip(later(3), [job(world, 2, 48, 59), job(world, 11, 57, 43)]);
  const cancelled = addTrip(later(70), [job(world, 7, -30, 20, { status: { tag: "Cancelled" } })], { driverId: kasia });
  changeTrip(later(60), cancelled.id, { status: "Cancelled" });
}

/** One has been booked for an order that waits, another has refused. */
function bookCouriers(world: World): void {
  const info = {
    cancellable: "Cancellable",
    currency: "PLN",
    eta: 25,
    etaUTC: ago(world, -25).now(),
    externalId: "w-1",
    price: zloty(18.9),
    providerName: "Wolt",
  } as const;
  const wolt = {
    tag: "WoltDrive",
    coordinates: { lat: 50.06, lon: 19.94 },
    id: ExternalDeliveryId("w-1"),
    isAsap: true,
  } as const;
  const byCourier = job(world, 1, 30, 0, {
    deliveryRef: { tag: "OrderDelivery", orderId: OrderId(48_100), shortOrderId: "P100" },
  });
  const common = { orderId: OrderId(48_100), restaurantId: sampleRestaurantId, scheduledTime: ago(world, -30).now() };
  world.courierJobs.set(599, {
    ...common,
    courier: {
      tag: "GlovoOnDemand",
      info: { ...info, providerName: "Glovo", state: { tag: "Rejected" } },
      quoteId: undefined,
    },
    id: 599,
    isAccepted: false,
  });
  world.courierJobs.set(600, {
    ...common,
    courier: { ...wolt, info: { ...info, state: { tag: "Accepted" } } },
    id: 600,
    isAccepted: true,
  });
  changeJob(world, byCourier, { tripRef: { tag: "ExternalCourierJobRef", contents: 600 } });
}

const day = 24 * 60;
const methods = [
  { tag: "Cash" },
  { tag: "Card" },
  { tag: "Mixed", cardAmount: zloty(40), cashAmount: zloty(21.5) },
  { tag: "BankTransfer" },
] as const satisfies readonly DeliveryPaymentMethod[];

/** A trip of four jobs, the given ones among them, that ended so many minutes ago; not all went well. */
function placeFinishedTrip(world: World, endedAgo: number, driverId: StaffId, ordered: readonly DeliveryJob[]): void {
  const at = (minutes: number): World => ago(world, endedAgo + 60 - minutes); // since it was made
  const number = world.trips.all().length;
  const others = Array.from({ length: Math.max(0, 4 - ordered.length) }, (_, i) => {
    const paymentMethod = methods[(number + i) % methods.length]!;
    const due = paymentMethod.tag === "Mixed" ? 61.5 : 38 + ((number * 17 + i * 29) % 90);
    const currency = (number + i) % 9 === 4 ? "EUR" : "PLN";
    return job(world, number + i, 25 + 10 * i - endedAgo - 60, due, {
      createdAt: at(0).now(),
      currency,
      paymentMethod,
    });
  });
  const ids = [...ordered.map(({ id }) => id), ...others];
  const { id } = addTrip(at(0), ids, { driverId });
  ids.forEach((one, i) => {
    const brought = at(18 + 9 * i);
    const status = deliveredStatus(brought, world.deliveryJobs.get(one)!.deliveryJob);
    const hasFailed = (number + i) % 11 === 7;
    const difference = status.paidInCash > 0 && i === 1 ? (number % 4 === 0 ? -5 : 5) : 0;
    changeJob(brought, one, {
      status: hasFailed
        ? { tag: "NotDelivered", failureReason: { guilty: "Driver", reason: "Zły adres" } }
        : { ...status, paidInCash: add(status.paidInCash, zloty(difference)) },
    });
  });
  changeTrip(at(60), id, { status: "Finished", startedAt: at(5).now(), finishedAt: at(60).now() });
}

/** Three trips on each of the last days; they have brought the finished orders. */
function history(world: World): void {
  const { tomasz, kasia, maja } = team(world);
  const ordered = world.deliveryJobs.all().flatMap(({ deliveryJob: one }) => {
    const isOver =
      one.deliveryRef.tag === "OrderDelivery" &&
      world.orders.get(one.deliveryRef.orderId)?.lifecycle === "Archived" &&
      one.status.tag === "Awaiting";
    return isOver ? { job: one, daysAgo: Math.floor((world.now() - one.createdAt) / 60_000 / day) } : [];
  });
  for (let daysAgo = 10; daysAgo >= 0; daysAgo--) {
    const ofDay = ordered.filter((one) => one.daysAgo === daysAgo).map((one) => one.job);
    for (const [i, driver] of [tomasz, kasia, maja].entries()) {
      const ofTrip = ofDay.filter((_, place) => place % 3 === i);
      placeFinishedTrip(world, daysAgo * day + 80 + 70 * (2 - i), driver, ofTrip);
    }
  }
}

/** An entry of every kind for one driver; one who owes the restaurant money; the others' accounts are empty. */
function fillAccounts(world: World): void {
  const { tomasz, kasia } = team(world);
  const hours = (count: number): UTCTime => addMilliseconds(world.now(), -count * 3_600_000);
  const enter = (
    driverId: StaffId,
    hoursAgo: number,
    amount: Money,
    type: AccountTransactionType,
    note?: string,
  ): void => void addTransaction(world, { amount, driverId, note, transactionType: type }, hours(hoursAgo));
  const tripPayments = (tripTransactionType: TripTransactionType, ...amounts: readonly number[]) =>
    ({
      tag: "TripTransaction",
      amountsList: amounts.map((amount, i) => ({
        subamount: zloty(amount),
        timestamp: i === 0 ? hours(50) : undefined,
      })),
      displayedId: 4,
      tripId: TripId(7003),
      tripTransactionType,
    }) as const;
  enter(tomasz, 98, zloty(480), {
    tag: "CalculatedEarnings",
    formula: {
      deliveryFeesPercentage: undefined,
      deliveryJobRate: zloty(5),
      distanceRate: zloty(1.3),
      holidayHourRate: zloty(30),
      tripRate: undefined,
      workdayHourRate: zloty(25),
    },
    formulaName: "Standard",
    input: {
      deliveryFees: zloty(80),
      manualAdjustment: zloty(0),
      totalDeliveryJobs: 31,
      totalDistance: 112.5,
      totalTimeHoliday: 14_400,
      totalTimeWorkday: 26_400,
      totalTrips: 12,
    },
    period: { from: hours(266), to: hours(98) },
  });
  enter(tomasz, 74, zloty(-200), { tag: "SettlementCash" });
  enter(tomasz, 50, zloty(-124.5), tripPayments("CashPayments", 74.5, 50));
  enter(tomasz, 50, zloty(-86), tripPayments("CardPayments", 86));
  enter(tomasz, 49, zloty(86), tripPayments("CardPaymentsConfirmation"));
  enter(tomasz, 27, zloty(60), { tag: "Expense" }, "Paliwo");
  enter(tomasz, 26, zloty(-18), { tag: "SettlementKind" }, "Obiad");
  enter(tomasz, 4, zloty(-50), { tag: "Loan" });
  enter(tomasz, 2, zloty(100), { tag: "Deposit" }, "Utarg z wczoraj");
  enter(kasia, 20, zloty(-95), tripPayments("CashPayments", 95));
  enter(kasia, 3, zloty(30), { tag: "SettlementCash" });
}

/** Ten days of trips, and jobs and trips of every kind today. */
export function seedDeliveries(world: World): void {
  addDrivers(world);
  history(world);
  placeUnassigned(world);
  placeTrips(world);
  bookCouriers(world);
  fillAccounts(world);
}
