import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { handClock } from "../../core/handClock.fixture.ts";
import type { DeliveryJob, DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import { DeliveryJobId } from "../../model/ids.ts";
import {
  changed,
  deliveryState,
  inTrip,
  minutesFromNoon,
  noon,
  testDeliveryStore,
  testJob,
} from "./deliveries.fixture.ts";
import { twinGuard } from "./twinJobs.ts";

const { destination } = testJob(1).deliveryJob;
const toAnna = (id: number, fields: Partial<DeliveryJob> = {}): DeliveryJobInfo =>
  testJob(id, { createdAt: noon, deliveryRef: { tag: "OtherDelivery" }, destination, ...fields });

test("of a delivery that the browser has sent twice, one is left; two that somebody wanted stay", async () => {
  const changeDeliveryJobStatus = vi.fn<Backend["changeDeliveryJobStatus"]>(async () => ({
    ok: true,
    value: { ok: true, value: changed() },
  }));
  const backend = { changeDeliveryJobStatus } as Partial<Backend> as Backend;
  const deliveryStore = testDeliveryStore(deliveryState({ deliveryJobInfos: [toAnna(1)] }));
  const { advance, pending, timer } = handClock();
  const before = deliveryStore.state.read();
  const others = [
    toAnna(2, { createdAt: minutesFromNoon(-5) }),
    toAnna(3, { tripRef: inTrip(11) }),
    toAnna(4, { note: "For the neighbour" }),
    toAnna(5, { deliveryTime: minutesFromNoon(240) }),
    toAnna(7),
    toAnna(8), // somebody else's: his terminal cancels ours
  ];
  deliveryStore.syncWith(changed({ deliveryJobInfos: others }));
  twinGuard({ backend, deliveryStore, timer })(DeliveryJobId(7), before);
  expect(changeDeliveryJobStatus).not.toHaveBeenCalled();
  deliveryStore.syncWith(changed({ deliveryJobInfos: [toAnna(6)] })); // heard of only later
  await vi.waitFor(() => expect(deliveryStore.updates).toHaveLength(3));
  const requests = changeDeliveryJobStatus.mock.calls.map(([request]) => request);
  expect(requests).toEqual([{ deliveryJobId: 6, deliveryStatus: { tag: "Cancelled" } }]);
  advance(150_000);
  expect(pending()).toBe(0);
});
