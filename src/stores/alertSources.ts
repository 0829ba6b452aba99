import { fetchCollection } from "../backend/cms.ts";
import { exchange } from "../backend/http.ts";
import type { Fetch } from "../backend/http.ts";
import { either, json } from "../core/containers.ts";
import { decodeJsonTextMaybe } from "../core/jsonText.ts";
import { debugLog } from "../core/log.ts";
import { array, bool, int, isObject, optional, record, string } from "../core/schema.ts";
import type { JsonObject, Schema, TypeOf } from "../core/schema.ts";
import { nowUTCTime } from "../core/utcTime.ts";
import { currentLocale, localeCode } from "../i18n/locale.ts";
import type { TerminalId } from "../model/ids.ts";
import type { AlertEntry, AlertSource } from "./alertStore.ts";

const systemAlert = record({
  action: optional(record({ caption: string, url: string })),
  affectedVentarroTerminals: optional(array(int)),
  alarm: bool,
  alert: string,
  iconCodepoint: optional(string),
});
interface SystemAlert extends TypeOf<typeof systemAlert> {}
const SystemAlert: Schema<SystemAlert> = systemAlert;
const collection = "system-failures";

const toEntry = ({ action, alarm, alert, iconCodepoint }: SystemAlert): AlertEntry => ({
  message: { tag: "Html", contents: alert },
  mAction: action && { name: action.caption, url: action.url },
  mIconCodepoint: iconCodepoint,
  alarm,
});

interface CmsAlertsOptions {
  readonly fetch: Fetch;
  /** The content server. */
  readonly url: string;
  readonly terminalId: TerminalId;
}
/** The notices of the content server that concern the terminal. */
export function cmsAlerts({ fetch, url, terminalId }: CmsAlertsOptions): AlertSource {
  const concernsUs = ({ affectedVentarroTerminals: terminals = [] }: SystemAlert): boolean =>
    terminals.length === 0 || terminals.includes(terminalId);
  return async (signal) => {
    const config = { locale: currentLocale().toLowerCase(), url };
    const fetched = await fetchCollection({ fetch, config, collection, entry: SystemAlert }, signal);
    debugLog(`[AlertStore] Got CMS "${collection}" entries: ${either(string, array(SystemAlert)).show(fetched)}`);
    return fetched.ok ? { ok: true, value: fetched.value.filter(concernsUs).map(toEntry) } : fetched;
  };
}

/** The feed's notice in the user's language, or in English; it has one at most. */
function readFeed(body: string): readonly AlertEntry[] {
  const parsed = decodeJsonTextMaybe(json, body);
  const feed: JsonObject = isObject(parsed) ? parsed : {};
  const textOf = (key: string): string | undefined => {
    const value = feed[key];
    return typeof value === "string" ? value : undefined;
  };
  const localized = (prefix: string): string | undefined =>
    textOf(prefix + localeCode(currentLocale())) ?? textOf(`${prefix}en`);

  const [html, plain] = [localized("html-"), localized("")];
  const message = html === undefined ? plain : html;
  if (message === undefined) return [];
  const [name, url] = [localized("action-"), textOf("actionUrl")];
  return [
    {
      message: { tag: html === undefined ? "Text" : "Html", contents: message },
      mAction: name === undefined || url === undefined ? undefined : { name, url },
      mIconCodepoint: textOf("iconCodepoint"),
      alarm: feed["alarm"] !== false,
    },
  ];
}

/** The plain feed, which stands when the content server doesn't. Any answer will do: it shows that there is a connection. */
export const feedAlerts =
  (fetch: Fetch, url: string): AlertSource =>
  async (signal) => {
    const address = `${url}?${nowUTCTime()}.0`; // a new one each time, so that no cache answers
    const answer = await exchange(fetch, { address }, signal);
    return answer.ok ? { ok: true, value: readFeed(answer.value.body) } : answer;
  };
