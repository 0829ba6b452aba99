import { expect, onTestFinished, test } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { runCleanupScope } from "../../core/environment.ts";
import { addMilliseconds } from "../../core/utcTime.ts";
import { DeliveryJobId, StaffId, TripId } from "../../model/ids.ts";
import { changed, inTrip, minutesFromNoon, noon, testDeliveryStore, testJob, testTrip } from "./deliveries.fixture.ts";
import { deliveryCommand } from "./deliveryCommands.ts";
import type { Reactions } from "./deliveryCommands.ts";

const settled = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));
type CommandName = Parameters<typeof deliveryCommand>[1];

/** A page with one command, whose calls the test answers, and all that it says and does. */
function open<N extends CommandName>(name: N, { ownErrors = false, follows = false } = {}) {
  const heard: string[] = [];
  const answers: ((answer: unknown) => void)[] = [];
  const deliveryStore = {
    ...testDeliveryStore(),
    syncNow: async () => void heard.push("sync"),
  };
  const call = (request: object) => {
    heard.push(`send ${Object.values(request).join(" ")}`);
    return new Promise((resolve) => answers.push(resolve));
  };
  const backend = { [name]: call } as unknown as Backend;
  const reactions: Omit<Reactions<unknown>, "lookAgain"> = {
    done: (result) => heard.push(`done ${String(result)}`),
    failed: () => heard.push("failed"),
    ...(follows && { follow: (result) => heard.push(`follow ${String(result)}`) }),
    ...(ownErrors && { refused: (errors) => heard.push(`refused ${errors[0]!.path.join()}`) }),
  };
  const networkError = (text: string): void => void heard.push(`tell ${text}`);
  const [command, leave] = runCleanupScope(() =>
    deliveryCommand({ backend, deliveryStore, networkError }, name, reactions),
  );
  async function answer(given: unknown): Promise<readonly string[]> {
    answers.shift()!(given);
    await settled();
    return heard.splice(0);
  }
  onTestFinished(async () => {
    while (answers.length > 0) await answer(lost); // whoever logs out in a later test would wait for them
  });
  return { ...command, deliveryStore, heard, answer, leave };
}
const ok = (value: unknown) => ({ ok: true, value: { ok: true, value } });
const lost = { ok: false, error: "offline" };
const refused = {
  ok: true,
  value: { ok: false, error: ["Late", "Gone"].map((message) => ({ message, path: ["a"] })) },
};
const start = { tripId: TripId(12), tripStatus: "InProgress" } as const;
const jobs = { deliveryJobIds: [1, 2].map(DeliveryJobId), driverId: StaffId(1) };

test("the store hears of a success and staff of a failure, also when the page has gone", async () => {
  const { answer, deliveryStore, leave, run } = open("changeTripStatus");
  run(start);
  expect(await answer(refused)).toEqual(["send 12 InProgress", "sync", "tell Late, Gone", "failed"]);
  leave();
  run(start);
  expect(await answer(lost)).toEqual(["send 12 InProgress", "sync", "tell offline"]);
  run(start);
  const trip = testTrip(12, { driverId: StaffId(1), startedAt: noon, status: "InProgress" });
  expect(await answer(ok(changed({ trips: [trip] })))).toEqual(["send 12 InProgress"]);
  expect(deliveryStore.state.read().trips.get(trip.id)).toEqual(trip);
});

test("a page may show by itself what the backend has against its form", async () => {
  const { answer, run } = open("createDeliveryJob", { ownErrors: true });
  run({} as never);
  expect(await answer(refused)).toEqual(["send ", "sync", "refused a", "failed"]);
  run({} as never);
  expect(await answer(lost)).toEqual(["send ", "sync", "tell offline", "failed"]);
});

test("what makes something is sent once, and the page gets its id", async () => {
  const { answer, run } = open("assignDriverToJobs");
  run(jobs);
  run({ ...jobs, driverId: StaffId(2) });
  expect(await answer(ok({ result: TripId(30), stateUpdate: changed() }))).toEqual(["send 1,2 1", "done 30"]);
});

test("who sees the new trip can make the next one, though the answer is still on its way", async () => {
  const { answer, deliveryStore, heard, run } = open("assignDriverToJobs");
  const deliveryJobInfos = jobs.deliveryJobIds.map((id) => testJob(id, { tripRef: inTrip(30) }));
  run(jobs);
  deliveryStore.syncWith(changed({ deliveryJobInfos, trips: [testTrip(30, { driverId: StaffId(1) })] }));
  run({ ...jobs, deliveryJobIds: [DeliveryJobId(3)] });
  expect(heard.splice(0)).toEqual(["send 1,2 1", "done 30", "send 3 1"]);
  const made = ok({ result: TripId(30), stateUpdate: changed() });
  expect(await answer(made)).toEqual([]);
});

test("changes wait for each other: the last wish holds", async () => {
  const { answer, heard, run } = open("changeDeliveryJobNote");
  const write = (note: string): void => run({ deliveryJobId: DeliveryJobId(1), note });
  for (const note of ["a", "a", "b", "a"]) write(note);
  expect(heard.splice(0)).toEqual(["send 1 a"]);
  expect(await answer(ok(changed()))).toEqual(["done true", "send 1 b"]);
  expect(await answer(lost)).toEqual(["sync", "tell offline", "failed", "send 1 a"]);
  expect(await answer(ok(changed()))).toEqual(["done true"]);
});

test("after a lost answer the live data tell of the success", async () => {
  const { answer, deliveryStore, heard, run } = open("assignDriverToJobs");
  run(jobs);
  expect(await answer(lost)).toEqual(["send 1,2 1", "sync", "tell offline", "failed"]);
  const [first, second] = [1, 2].map((id) => testJob(id, { tripRef: inTrip(30) }));
  deliveryStore.syncWith(changed({ deliveryJobInfos: [first!], trips: [testTrip(30, { driverId: StaffId(1) })] }));
  expect(heard).toEqual([]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [second!] }));
  expect(heard).toEqual(["done 30"]);
});

test("after a lost answer a new delivery is found though the backend keeps no milliseconds", async () => {
  const { answer, deliveryStore, heard, run } = open("createDeliveryJob");
  const made = testJob(30, { deliveryTime: minutesFromNoon(30) });
  const { deliveryRef, destination, paymentDue, restaurantId } = made.deliveryJob;
  const deliveryTime = addMilliseconds(minutesFromNoon(30), 123);
  run({ deliveryRef, deliveryTime, destinationName: destination.name, paymentDue, restaurantId } as never);
  await answer(lost);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [made] }));
  expect(heard).toEqual(["done 30"]);
});

test("after a lost answer only a delivery that wasn't there before is the one repeated", async () => {
  const { answer, deliveryStore, heard, run } = open("repeatDeliveryJob");
  const { deliveryRef, destination } = testJob(3).deliveryJob;
  const again = (id: number) => changed({ deliveryJobInfos: [testJob(id, { deliveryRef, destination })] });
  deliveryStore.syncWith(again(30));
  run({ deliveryJobId: DeliveryJobId(3) });
  expect(await answer(lost)).toEqual(["send 3", "sync", "tell offline", "failed"]);
  deliveryStore.syncWith(again(31));
  expect(heard).toEqual(["done 31"]);
});

test("what must follow from a success does so after a lost answer, too, though the page has gone", async () => {
  const { answer, deliveryStore, heard, leave, run } = open("changeTripStatus", { follows: true });
  run(start);
  leave();
  expect(await answer(lost)).toEqual(["send 12 InProgress", "sync", "tell offline"]);
  const started = (driver: number) =>
    changed({ trips: [testTrip(12, { driverId: StaffId(driver), status: "InProgress" })] });
  deliveryStore.syncWith(started(2)); // somebody else's success
  expect(heard).toEqual([]);
  deliveryStore.syncWith(started(1));
  expect(heard).toEqual(["follow true"]);
});

test("a driver hears that the trip he has started was another's by then, though the backend has taken it", async () => {
  const { answer, deliveryStore, run } = open("changeTripStatus");
  const theirs = testTrip(12, { driverId: StaffId(2), startedAt: noon, status: "InProgress" });
  run(start);
  expect(await answer(ok(changed({ trips: [theirs] })))).toEqual([
    "send 12 InProgress",
    "tell Trip 2 has another driver by now",
    "failed",
  ]);
  expect(deliveryStore.state.read().trips.get(theirs.id)).toEqual(theirs);
});
