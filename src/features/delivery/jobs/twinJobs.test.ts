import { expect, test, vi } from "vitest";
import { handClock } from "../../../core/handClock.fixture.ts";
import type { TZLabel } from "../../../core/localDateTime.ts";
import type { DeliveryJob, DeliveryJobInfo } from "../../../model/delivery/deliveryJob.ts";
import { DeliveryJobId } from "../../../model/ids.ts";
import type { Session } from "../../session.ts";
import { changed, deliveryState, minutesFromNoon, noon, testDeliveryStore, testJob } from "../deliveries.fixture.ts";
import { tellOfTwin } from "./twinJobs.ts";

const { destination } = testJob(1).deliveryJob;
const toAnna = (id: number, fields: Partial<DeliveryJob> = {}): DeliveryJobInfo =>
  testJob(id, { createdAt: noon, deliveryRef: { tag: "OtherDelivery" }, destination, ...fields });

test("staff are told of a delivery that is there twice; one that differs is another one", () => {
  const openMessageBox = vi.fn<Session["openMessageBox"]>();
  const deliveryStore = testDeliveryStore(deliveryState({ deliveryJobInfos: [toAnna(1)] }));
  const { advance, pending, timer } = handClock();
  const before = deliveryStore.state.read();
  const others = [
    toAnna(2, { createdAt: minutesFromNoon(-5) }),
    toAnna(3, { status: { tag: "Cancelled" } }),
    toAnna(4, { note: "For the neighbour" }),
    toAnna(5, { deliveryTime: minutesFromNoon(240) }),
    toAnna(7),
    toAnna(8), // a colleague's, who is told of ours
  ];
  deliveryStore.syncWith(changed({ deliveryJobInfos: others }));
  tellOfTwin({ deliveryStore, openMessageBox, timer, tz: "UTC" as TZLabel })(DeliveryJobId(7), before);
  expect(openMessageBox).not.toHaveBeenCalled();
  deliveryStore.syncWith(changed({ deliveryJobInfos: [toAnna(6)] })); // heard of only later
  expect(openMessageBox.mock.calls).toEqual([
    [expect.objectContaining({ message: expect.stringMatching(/^This delivery has been entered twice: .+/) })],
  ]);
  advance(30_000);
  expect(pending()).toBe(0);
});
