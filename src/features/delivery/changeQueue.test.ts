import { expect, onTestFinished, test } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { runCleanupScope } from "../../core/environment.ts";
import { DeliveryJobId, TripId } from "../../model/ids.ts";
import { changed, inTrip, testDeliveryStore, testJob } from "./deliveries.fixture.ts";
import { deliveryCommand } from "./deliveryCommands.ts";
import { lost, succeeded } from "./deliveryPages.fixture.ts";

/**
 * A timeout fires only after the promise callbacks already waiting have run, so the queue has
 * moved on by then.
 */
const settled = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));
const deliveryJobId = DeliveryJobId(10); // the open one of trip 13
const byCard = { deliveryJobId, paymentMethod: { tag: "Card" } } as const;
const done = { deliveryJobId, deliveryStatus: { tag: "Delivered", failureReason: undefined } } as const;
const finished = { tripId: TripId(13), tripStatus: "Finished" } as const;

/** Three pages of one session, whose calls the test answers. */
function open() {
  const sent: string[] = [];
  const told: string[] = [];
  const answers: ((answer: unknown) => void)[] = [];
  const call = (name: string) => () => {
    sent.push(name);
    return new Promise((resolve) => answers.push(resolve));
  };
  // Whatever method is read from the backend becomes a call that notes its name and waits for an
  // answer.
  const backend = new Proxy({} as Backend, { get: (_, name: string) => call(name) });
  const deliveryStore = testDeliveryStore();
  const env = { backend, deliveryStore, networkError: (text: string) => void told.push(text) };
  const [commands] = runCleanupScope(() => ({
    payment: deliveryCommand(env, "changePaymentMethod"),
    status: deliveryCommand(env, "changeDeliveryJobStatus"),
    trip: deliveryCommand(env, "changeTripStatus"),
  }));
  // Answers the oldest open call and returns only what was sent since `sent` was last emptied, as
  // `splice(0)` clears it too.
  async function answer(given: unknown): Promise<readonly string[]> {
    answers.shift()!(given);
    await settled();
    return sent.splice(0);
  }
  onTestFinished(async () => {
    while (answers.length > 0) await answer(lost); // whoever logs out in a later test would wait for them
  });
  return { ...commands, answer, deliveryStore, sent, told };
}

test("changes are sent one after the other, whichever page they come from", async () => {
  const { answer, payment, sent, status, told, trip } = open();
  payment.run(byCard);
  payment.run({ deliveryJobId, paymentMethod: { tag: "Cash" } });
  status.run(done);
  trip.run(finished);
  // Only the first change has gone out, yet the trip's command already counts as running while it
  // waits its turn.
  expect([sent.splice(0), trip.isRunning.read()]).toEqual([["changePaymentMethod"], true]);
  expect(await answer(succeeded())).toEqual(["changePaymentMethod"]);
  expect(await answer(succeeded())).toEqual(["changeDeliveryJobStatus"]);
  expect(await answer(succeeded())).toEqual(["changeTripStatus"]);
  expect(await answer(succeeded())).toEqual([]);
  expect([told, trip.isRunning.read()]).toEqual([[], false]);
});

test("what counts on a failed change isn't sent, and staff read what that is", async () => {
  const { answer, payment, sent, status, told, trip } = open();
  payment.run(byCard);
  status.run(done);
  trip.run(finished);
  status.run({ ...done, deliveryJobId: DeliveryJobId(1) }); // of another trip
  sent.length = 0;
  // The delivery of job 10 and the end of its trip are dropped with the lost payment; the change
  // for the other trip goes out.
  expect(await answer(lost)).toEqual(["changeDeliveryJobStatus"]);
  // Staff read one message for the failure itself and one for each dropped change. The last one
  // also repeats the delivery dropped before it, as the trip's end counted on both.
  expect(told).toEqual([
    "offline",
    "P10: Card hasn't been saved, so this hasn't been sent either: P10: Delivered. Please do both again.",
    "P10: Card hasn't been saved, so this hasn't been sent either: P10: Delivered; Trip 3: Finished. Please do both again.",
  ]);
  await answer(succeeded());
  status.run(done); // once staff know, they may want it all the same
  expect(sent).toEqual(["changeDeliveryJobStatus"]);
});

test("a lost answer of a change that has taken effect stops nothing", async () => {
  const { answer, deliveryStore, payment, sent, status, told } = open();
  payment.run(byCard);
  status.run(done);
  sent.length = 0;
  const paidByCard = testJob(10, { paymentMethod: byCard.paymentMethod, tripRef: inTrip(13) });
  // The store learns of the card payment before the answer is lost. The change has thus been made,
  // so nobody is told of a failure and the delivery that waited for it is sent.
  deliveryStore.syncWith(changed({ deliveryJobInfos: [paidByCard] }));
  expect([await answer(lost), told]).toEqual([["changeDeliveryJobStatus"], []]);
});
