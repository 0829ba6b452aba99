import { errorText } from "../../core/errorText.ts";
import type { Result } from "../../core/result.ts";
import { readJsonText, showErrors } from "../../core/jsonText.ts";
import { array, decode, optional, record, string } from "../../core/schema.ts";
import { startTask } from "../../core/task.ts";
import type { TrackEvent } from "../../core/timeTrace.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { showUTCTime } from "../../core/utcTime.ts";
import type { PushMessage } from "../../device/mobileDevice.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";

/** The kinds of data that a message can ask to renew, in the order in which that happens. */
const kinds = ["Orders", "PushLogs", "KdsSettings", "Printers", "PrintJobs", "DeliveryJobs", "PhoneCalls"] as const;

const payload = record({ sync: optional(string) });
const names = array(string);

/** The kinds of data that a message asks to renew, from a text that holds JSON inside the payload. */
function readSync(message: PushMessage): Result<readonly string[], string> {
  const read = decode(payload, message.payload);
  if (!read.ok) return { ok: false, error: showErrors(read.error) };
  const { sync } = read.value;
  if (sync === undefined) return { ok: true, value: [] };
  const list = readJsonText(names, sync);
  return list.ok ? list : { ok: false, error: showErrors(list.error) };
}

interface PushMessageEnv {
  readonly trackEvent: TrackEvent;
  readonly actions: { readonly [Kind in (typeof kinds)[number]]: () => void };
}
/** Renews what the backend says has changed. */
export function handlePushMessage({ trackEvent, actions }: PushMessageEnv, message: PushMessage): void {
  trackEvent("vek:fcm_message_received", [
    ["messageId", message.messageId ?? null],
    ["payload", JSON.stringify(message.payload)],
    ["notification", JSON.stringify(message.notification)],
  ]);
  const sync = readSync(message);
  trackEvent("vek:fcm_message_decoded", [["data", sync.ok ? names.show(sync.value) : sync.error]]);
  if (!sync.ok) return;
  for (const kind of kinds) if (sync.value.includes(kind)) actions[kind]();
}

interface LogUploadEnv {
  readonly staffInfo: Pick<StaffInfo, "accountId" | "staffId">;
  readonly now: () => UTCTime;
  readonly exportLogs: () => Promise<string>;
  readonly report: (message: string, attachment: string | undefined, tags: { readonly [name: string]: string }) => void;
}
/** Sends what the console has shown to the crash reports. */
export function uploadLogs({ staffInfo, now, exportLogs, report }: LogUploadEnv): void {
  const tags = { source: "FCM PushLogs message" };
  startTask(async () => {
    let log: string;
    try {
      log = await exportLogs();
    } catch (error) {
      const reason = errorText(error);
      report(`Problem reading logs on fcm message: ${reason}`, undefined, tags);
      return console.error(`[PushLogs] Problem reading logs: ${reason}`);
    }
    const { accountId, staffId } = staffInfo;
    report(`Logs pushed through fcm (${showUTCTime(now())}, account: ${accountId}, staff: ${staffId})`, log, tags);
    console.log("[PushLogs] The logs were sent to the crash reports");
  });
}
