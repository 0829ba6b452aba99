/*
 * Checks how deliveries, trips and couriers move between the simulated world and the program's own
 * delivery store. Two terminals stay open for the whole run: one is expected to follow changes by
 * itself, the other is brought up to date by explicit syncs. Tests change the world directly,
 * through commands or through a terminal's backend, then poll the stores until the change arrives.
 * All of them share one world, so jobs left by one test are still there in the next.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { services } from "../src/backend/methods.ts";
import { callRpcService } from "../src/backend/rpcService.ts";
import { runCleanupScope } from "../src/core/environment.ts";
import { nowUTCTime } from "../src/core/utcTime.ts";
import { idleDevice } from "../src/device/mobileDevice.ts";
import { constDyn } from "../src/fennic/dynamic.ts";
import type { DeliveryJob, Trip } from "../src/model/delivery/deliveryJob.ts";
import { StaffId } from "../src/model/ids.ts";
import type { DeliveryJobId, TripId } from "../src/model/ids.ts";
import { newStores } from "../src/stores/newStores.ts";
import { logIn } from "./logIn.ts";
import { startSimulator } from "./startSimulator.ts";
import type { RunningSimulator } from "./startSimulator.ts";
import { commands } from "./subjects.ts";
import { acceptedIn, decideOrder, invalidateOrder } from "./subjects/orders.ts";
import { placeOrder } from "./subjects/placeOrder.ts";
import { staffInfoOf } from "./world.ts";

/**
 * Never aborted; it is here because the backend's calls take a signal.
 */
const { signal } = new AbortController();
/**
 * The staff member who serves as the driver throughout.
 */
const kasia = StaffId(6);

/**
 * Logs a member in with their code and builds the stores on top of that backend, without any user
 * interface. The returned job and trip read the store's state at each call, so they can be polled.
 */
async function openTerminal({ world, url }: RunningSimulator, name: string) {
  // The name has to exist in the world's staff; the assertion only quiets the type checker.
  const member = world.staff.all().find((one) => one.name === name)!;
  const backend = await logIn(url, member.loginCode);
  const liveQueryClient = backend.initLiveQuery(() => {});
  const env = {
    backend,
    currentTimeD: constDyn(nowUTCTime()),
    device: idleDevice,
    anyPosEnabled: true,
    isOffline: constDyn(false),
    liveQueryClient,
  };
  // Building the stores inside a cleanup scope gives back a function that ends what they started;
  // close calls it before it terminates the live query client they use.
  const [{ deliveryStore }, end] = runCleanupScope(() =>
    newStores(
      { ...env, staffInfo: staffInfoOf(world, member), logAnalytics: () => {} },
      { cmsUrl: `${url}/cms`, alertUrl: `${url}/alert` },
    ),
  );
  const job = (id: DeliveryJobId): DeliveryJob | undefined =>
    deliveryStore.state.read().allDeliveryJobInfos.get(id)?.deliveryJob;
  const trip = (id: TripId): Trip | undefined => deliveryStore.state.read().trips.get(id);
  const close = (): void => {
    end();
    liveQueryClient.terminate();
  };
  return { backend, deliveryStore, job, trip, close };
}

let simulator: RunningSimulator;
let live: Awaited<ReturnType<typeof openTerminal>>;
/**
 * Tests update this terminal themselves, with syncWith or syncNow.
 */
let polling: typeof live;
beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  simulator = await startSimulator();
  live = await openTerminal(simulator, "manager");
  polling = await openTerminal(simulator, "dispatcher");
  const stores = [live.deliveryStore, polling.deliveryStore];
  // Both stores need their first state before a test compares anything with them.
  await vi.waitUntil(() => stores.every(({ initialized }) => initialized.read()));
});
afterAll(async () => {
  // The terminals go first, so that they aren't still connected when the simulator closes.
  live.close();
  polling.close();
  await simulator.close();
  vi.restoreAllMocks();
});

/** A job for an order that has just been accepted. */
async function acceptOrder(): Promise<DeliveryJob> {
  const { world } = simulator;
  const order = placeOrder(world, { fulfillment: "Delivery" });
  decideOrder(world, order, { status: acceptedIn(world, 45), source: { tag: "PosBistro" } });
  // Relies on decideOrder adding the job at once and at the end of the list. The next check
  // confirms that it belongs to this order.
  const job = world.deliveryJobs.all().at(-1)!.deliveryJob;
  expect(job.deliveryRef).toMatchObject({ orderId: order.id, shortOrderId: order.shortId });
  // Returning only once the live terminal knows the job lets callers act on it there without
  // waiting again.
  await expect.poll(() => live.job(job.id)).toEqual(job);
  return job;
}
/**
 * Digs the messages out of a call that was answered but refused. If the action succeeded there is
 * no error list, so this throws and the test fails.
 */
const messages = (answer: unknown): readonly string[] =>
  (answer as { value: { error: readonly { message: string }[] } }).value.error.map(({ message }) => message);

test("a trip from its jobs to its end, on a terminal that polls and on one with live data", async () => {
  const { backend } = polling;
  const jobs = [await acceptOrder(), await acceptOrder()];
  const request = { deliveryJobIds: jobs.map(({ id }) => id), driverId: kasia };
  const made = await backend.assignDriverToJobs(request, signal);
  // There are two results to unwrap: the outer one says whether the call got through, the inner
  // one whether the action was accepted.
  if (!made.ok || !made.value.ok) throw new Error("There is no trip");
  const { result: tripId, stateUpdate } = made.value.value;
  // The answer brings the changed state along, so the jobs can be checked right away, without a
  // poll. Their index follows the order of the ids in the request.
  polling.deliveryStore.syncWith(stateUpdate);
  expect(jobs.map(({ id }) => polling.job(id))).toMatchObject([
    { index: 0, tripRef: { contents: tripId } },
    { index: 1, tripRef: { contents: tripId } },
  ]);
  // Both jobs are taken by now, but the refusal names only the first of them.
  expect(messages(await backend.assignDriverToJobs(request, signal))).toEqual([
    `Somebody has taken delivery ${jobs[0]!.id}`,
  ]);

  await backend.changeTripStatus({ tripId, tripStatus: "InProgress" }, signal);
  // A driver may have a second trip, even one without jobs; what is refused is starting it while
  // the first is in progress.
  const second = await backend.createNewTrip({ deliveryJobIds: [], driverId: kasia }, signal);
  const other = second.ok && second.value.ok ? second.value.value.result : tripId;
  expect(messages(await backend.changeTripStatus({ tripId: other, tripStatus: "InProgress" }, signal))).toEqual([
    "The driver is on another trip",
  ]);
  const failureReason = { guilty: "Customer", reason: undefined } as const;
  await backend.changeDeliveryJobStatus(
    { deliveryJobId: jobs[0]!.id, deliveryStatus: { tag: "NotDelivered", failureReason } },
    signal,
  );
  // Finishing the trip delivers the jobs that are still open. The first already has its outcome
  // and keeps NotDelivered, while the second becomes Delivered without a call of its own.
  await backend.changeTripStatus({ tripId, tripStatus: "Finished" }, signal);
  const outcome = (terminal: typeof live) => [terminal.trip(tripId), ...jobs.map(({ id }) => terminal.job(id)?.status)];
  const expected = [
    { status: "Finished", driverId: kasia },
    { tag: "NotDelivered", failureReason },
    { tag: "Delivered" },
  ];
  await expect.poll(() => outcome(live)).toMatchObject(expected);
  // The live terminal got there by itself, but this one has to ask before its store can show the
  // end of the trip.
  await polling.deliveryStore.syncNow(signal);
  await expect.poll(() => outcome(polling)).toMatchObject(expected);
});

test("a cancelled order's delivery doesn't wait any longer", async () => {
  const { id, deliveryRef } = await acceptOrder();
  // Narrows the reference to the variant that carries an orderId.
  if (deliveryRef.tag !== "OrderDelivery") throw new Error("Not an order's");
  const order = simulator.world.orders.get(deliveryRef.orderId)!;
  // The order is cancelled in the world itself, so the live terminal can learn of it only from the
  // simulator.
  invalidateOrder(simulator.world, order, { originator: { tag: "RestaurantStaff", contents: kasia }, message: "" });
  await expect.poll(() => live.job(id)?.status.tag).toBe("Cancelled");
});

test("a courier takes a job that nobody else has, and can be given up", async () => {
  const { id: deliveryJobId, deliveryRef, restaurantId } = await acceptOrder();
  if (deliveryRef.tag !== "OrderDelivery") throw new Error("Not an order's");
  const { orderId } = deliveryRef;
  const offers = await callRpcService(services.getExternalCouriers, live.backend, { orderId, restaurantId }, signal);
  expect(offers.ok && offers.value.map(({ tag }) => tag)).toEqual(["WoltDrive", "GlovoOnDemand", "Unknown"]);
  // A provider books a courier, and undefined gives up the one that was booked.
  const book = (provider: "WoltDrive" | undefined) =>
    callRpcService(
      services.updateExternalCourier,
      live.backend,
      { deliveryJobId, orderId, provider, restaurantId },
      signal,
    );
  // A value that changes with the store: taken once before the booking, it is read anew in each
  // poll.
  const found = live.deliveryStore.externalCourierJobsStore.findJobByOrderId(orderId);
  const booked = await book("WoltDrive");
  // The booking answers with the courier job's id. If it failed, the expected id would be false
  // and match nothing.
  await expect.poll(() => found.read()).toMatchObject({ id: booked.ok && booked.value, isAccepted: true });
  expect(live.job(deliveryJobId)?.tripRef).toEqual({ tag: "ExternalCourierJobRef", contents: found.read()!.id });
  await book(undefined);
  // The courier job stays in the store as no longer accepted, while the delivery loses its
  // reference and is free again.
  await expect.poll(() => found.read()).toMatchObject({ isAccepted: false });
  expect(live.job(deliveryJobId)?.tripRef).toBeUndefined();
});

test("a delivery whose courier fails is free again, for a driver as for another courier", async () => {
  const { world } = simulator;
  const { id: deliveryJobId, deliveryRef, restaurantId } = await acceptOrder();
  if (deliveryRef.tag !== "OrderDelivery") throw new Error("Not an order's");
  const { orderId } = deliveryRef;
  const request = { deliveryJobId, orderId, provider: "WoltDrive", restaurantId } as const;
  // The second round books the same delivery as the first, so it also shows that a failed courier
  // leaves room for another.
  for (const state of ["Failed", "Rejected"]) {
    const booked = await callRpcService(services.updateExternalCourier, live.backend, request, signal);
    expect(booked.ok).toBe(true);
    // Waiting for the reference to appear first matters: otherwise the later check for undefined
    // could pass before the booking had even arrived.
    await expect.poll(() => live.job(deliveryJobId)?.tripRef).toBeDefined();
    commands["moveCourier"]!.run(world, { state });
    await expect.poll(() => live.job(deliveryJobId)?.tripRef).toBeUndefined();
  }
  await polling.deliveryStore.syncNow(signal);
  await expect.poll(() => polling.job(deliveryJobId)).toMatchObject({ tripRef: undefined });
  // After two lost couriers the same job can still go to a driver, which needs the reference to be
  // gone in the world and not just in the stores.
  const trip = await polling.backend.assignDriverToJobs({ deliveryJobIds: [deliveryJobId], driverId: kasia }, signal);
  expect(trip).toMatchObject({ ok: true, value: { ok: true } });
});

test("of more than 200 waiting jobs the latest come, and older ones as soon as there is room", async () => {
  commands["addDeliveries"]!.run(simulator.world, { count: 250 });
  // Opened after the jobs were added, so its very first load meets the limit.
  const late = await openTerminal(simulator, "dispatcher");
  const { state, syncNow } = late.deliveryStore;
  // Returning an empty array from flatMap drops the jobs that no longer wait, leaving a flat list
  // of ids.
  const waiting = (): readonly DeliveryJobId[] =>
    [...state.read().allDeliveryJobInfos].flatMap(([id, { deliveryJob }]) =>
      deliveryJob.status.tag === "Awaiting" ? id : [],
    );
  // Of at least 250 waiting jobs 200 are loaded, and the flag tells that older ones were held
  // back.
  await expect.poll(() => [waiting().length, state.read().staleDeliveriesAvailable]).toEqual([200, true]);
  const [first, second] = waiting();
  for (const deliveryJobId of [first!, second!]) {
    // Cancelling two makes room for two older jobs.
    await late.backend.changeDeliveryJobStatus({ deliveryJobId, deliveryStatus: { tag: "Cancelled" } }, signal);
  }
  await syncNow(signal);
  // The first sync only takes the cancelled jobs out, 200 - 2 = 198. The second one fills the gap
  // up to 200 again, so a single sync wouldn't be enough here.
  await expect.poll(waiting).toHaveLength(198);
  await syncNow(signal);
  await expect.poll(waiting).toHaveLength(200);
  // This terminal belongs to the test alone, and afterAll closes only the two shared ones.
  late.close();
});
