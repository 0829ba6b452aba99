import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Json } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { AccountId } from "../../core/uuid.ts";
import { StaffId } from "../../model/ids.ts";
import { handlePushMessage, uploadLogs } from "./pushMessages.ts";

beforeEach(() => void vi.spyOn(console, "log").mockImplementation(() => {}));
afterEach(() => void vi.restoreAllMocks());

const kinds = ["Orders", "DeliveryJobs", "PhoneCalls", "Printers", "PrintJobs", "KdsSettings", "PushLogs"] as const;
type Kind = (typeof kinds)[number];

function receive(payload: Json) {
  const ran: Kind[] = [];
  const events: (readonly [string, Json])[] = [];
  const actions = Object.fromEntries(kinds.map((kind) => [kind, () => void ran.push(kind)])) as {
    readonly [K in Kind]: () => void;
  };
  const trackEvent = (name: string, attributes: readonly (readonly [string, Json])[]): void =>
    void events.push([name, Object.fromEntries(attributes)]);
  handlePushMessage({ trackEvent, actions }, { messageId: undefined, notification: null, payload });
  expect(events.map(([name]) => name)).toEqual(["vek:fcm_message_received", "vek:fcm_message_decoded"]);
  return { ran, decoded: events[1]![1] };
}

test("each kind is renewed once and in a fixed order, whatever the message's", () => {
  expect(receive({ sync: '["PhoneCalls","Orders","Nonsense","Printers","Orders"]', more: 1 }).ran).toEqual([
    "Orders",
    "Printers",
    "PhoneCalls",
  ]);
  expect(receive({}).ran).toEqual([]);
  expect(receive({ sync: null }).decoded).toEqual({ data: "[]" });
});

test.each<Json>([{ sync: "Orders" }, { sync: ["Orders"] }, { sync: '{"Orders":1}' }, "Orders", null])(
  "what can't be read is recorded and renews nothing: %j",
  (payload) => {
    const { ran, decoded } = receive(payload);
    expect(ran).toEqual([]);
    expect(decoded).toEqual({ data: expect.stringMatching(/\w{5}/) });
  },
);

test("the console's log goes to the crash reports, or the reason why it can't", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const report = vi.fn<Parameters<typeof uploadLogs>[0]["report"]>();
  const staffInfo = { accountId: AccountId(77), staffId: StaffId(3) };
  const now = () => UTCTime("2024-03-05T10:00Z");
  uploadLogs({ staffInfo, now, report, exportLogs: () => Promise.resolve("lines") });
  uploadLogs({ staffInfo, now, report, exportLogs: () => Promise.reject(new Error("no database")) });
  await expect.poll(() => report).toHaveBeenCalledTimes(2);
  const tags = { source: "FCM PushLogs message" };
  expect(report.mock.calls).toEqual([
    ["Logs pushed through fcm (2024-03-05T10:00:00.000Z, account: 77, staff: 3)", "lines", tags],
    ["Problem reading logs on fcm message: no database", undefined, tags],
  ]);
});
