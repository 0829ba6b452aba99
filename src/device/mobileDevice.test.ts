/*
 * Feeds two push messages to the decoder in turn and checks that the broken one reaches only the
 * error report and the readable one only the handler.
 */
import { afterEach, expect, test, vi } from "vitest";
import { replaceReport } from "../core/uncaught.ts";
import { deliverPushMessage } from "./mobileDevice.ts";
import type { PushMessage } from "./mobileDevice.ts";

const report = vi.fn<(error: unknown) => void>();
/**
 * Swapped while the module loads, so a further test here would run after `restore` and need its
 * own swap.
 */
const restore = replaceReport(report);
afterEach(restore);

test("An unreadable push message is reported, and the next one still arrives", () => {
  const received = vi.fn<(message: PushMessage) => void>();
  deliverPushMessage({ messageId: 5, payload: {} }, "VEK plugin", received);
  // `messageId` is optional, so its absence decodes to undefined.
  deliverPushMessage({ payload: { sync: "[]" }, notification: null }, "VEK plugin", received);
  expect((report.mock.calls[0]![0] as Error).message).toBe(
    'Error decoding push message from VEK plugin: (NonEmptyList (NonEmpty (ErrorAtProperty "messageId" ' +
      '(TypeMismatch "String" "Number")) Nil))\nmessage:{"messageId":5,"payload":{}}',
  );
  expect(received.mock.calls).toEqual([[{ messageId: undefined, payload: { sync: "[]" }, notification: null }]]);
});
