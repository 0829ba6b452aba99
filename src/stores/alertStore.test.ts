import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { handClock } from "../core/handClock.fixture.ts";
import type { Json } from "../core/schema.ts";
import { setGlobalLocale } from "../i18n/locale.ts";
import { TerminalId } from "../model/ids.ts";
import { cmsAlerts, feedAlerts } from "./alertSources.ts";
import { newAlertStore } from "./alertStore.ts";
import type { AlertEntry, AlertSource, AlertState } from "./alertStore.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => {
  setGlobalLocale("EN");
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const entry = (contents: string, changes: Partial<AlertEntry> = {}): AlertEntry => ({
  message: { tag: "Html", contents },
  mAction: undefined,
  mIconCodepoint: undefined,
  alarm: false,
  ...changes,
});
const unreachable = { ok: false, error: "no answer" } as const;

function start() {
  const clock = handClock();
  const primaryBackend = vi.fn<AlertSource>().mockResolvedValue({ ok: true, value: [] });
  const backendFallback = vi.fn<AlertSource>().mockResolvedValue({ ok: true, value: [] });
  const [playAlert, retryConnectBackend] = [vi.fn<() => void>(), vi.fn<() => void>()];
  const logAnalytics = vi.fn<(event: string) => void>();
  const options = { primaryBackend, backendFallback, retryConnectBackend, logAnalytics, timer: clock.timer };
  const [store, end] = runCleanupScope(() => newAlertStore({ ...options, device: { playAlert } }));
  const shown = () => {
    const state: AlertState | undefined = store.alert.read();
    return state?.tag === "ActiveAlerts" ? state.contents : [];
  };
  return { ...options, store, end, clock, shown, playAlert };
}

test("notices show as long as they are published, and sound once", async () => {
  const { store, end, clock, shown, playAlert, primaryBackend, logAnalytics } = start();
  const published = [
    entry("A", { alarm: true }),
    entry("B", { mIconCodepoint: "E88e" }),
    entry("A", { mIconCodepoint: "x" }),
  ];
  primaryBackend.mockImplementation(async () => ({ ok: true, value: published.map((one) => ({ ...one })) }));
  await clock.pass(0);
  expect(shown()).toEqual([]);
  await clock.pass(60_000);
  expect(shown().map(({ icon }) => icon)).toEqual(["\ue002", "\ue88e", "\ue002"]);
  shown()[0]!.dismiss();
  await clock.pass(60_000);
  expect(shown().map(({ message }) => message.contents)).toEqual(["B"]);
  expect([playAlert.mock.calls.length, logAnalytics.mock.calls]).toEqual([1, [["alertstore_alert_dismissclick"]]]);
  published.pop();
  store.triggerSync();
  await clock.pass(0);
  expect([shown().length, playAlert.mock.calls.length]).toEqual([2, 2]);
  end();
  store.triggerSync();
  await clock.pass(120_000);
  expect([primaryBackend.mock.calls.length, clock.pending()]).toEqual([4, 0]);
});

test("without any answer there is no connection; a retry asks for everything again", async () => {
  const { store, end, clock, primaryBackend, backendFallback, retryConnectBackend } = start();
  primaryBackend.mockResolvedValue(unreachable);
  await clock.pass(60_000);
  expect(store.noInternet.read()).toBe(false);
  backendFallback.mockResolvedValue(unreachable);
  await clock.pass(60_000);
  const state = store.alert.read();
  expect([store.noInternet.read(), state?.tag]).toEqual([true, "NoBackendConnection"]);
  primaryBackend.mockResolvedValue({ ok: true, value: [] });
  if (state?.tag === "NoBackendConnection") state.retry();
  await clock.pass(0);
  expect([store.noInternet.read(), retryConnectBackend.mock.calls.length]).toEqual([false, 1]);
  end();
});

test("sources that don't answer at all are no connection either", async () => {
  const { store, end, clock, primaryBackend, backendFallback } = start();
  await clock.pass(0);
  for (const source of [primaryBackend, backendFallback]) source.mockReturnValue(new Promise(() => {}));
  await clock.pass(99_999);
  expect(store.noInternet.read()).toBe(false);
  await clock.pass(1);
  expect(store.noInternet.read()).toBe(true);
  end();
});

test.each([
  ["https://status.example.com/", 1],
  ["javascript:alert(1)", 0],
])("the address %s is opened %i times", async (url, opened) => {
  const { end, clock, shown, primaryBackend, logAnalytics } = start();
  const open = vi.fn<() => object>(() => ({}));
  vi.stubGlobal("window", { open });
  primaryBackend.mockResolvedValue({ ok: true, value: [entry("A", { mAction: { name: "Details", url } })] });
  await clock.pass(60_000);
  shown()[0]!.mAction!.onClick();
  expect([logAnalytics.mock.calls, open.mock.calls.length]).toEqual([[["alertstore_alert_actionclick"]], opened]);
  end();
});

const answer = (json: Json, status = 200) =>
  vi.fn<typeof fetch>(async () => new Response(JSON.stringify(json), { status }));
const { signal } = new AbortController();

test("the content server's notices are those for this terminal", async () => {
  setGlobalLocale("EN_GB");
  const notice = (alert: string, affectedVentarroTerminals: Json): Json => ({
    alert,
    alarm: true,
    affectedVentarroTerminals,
  });
  const data = [notice("all", null), notice("everybody", []), notice("ours", [3, 5]), notice("theirs", [7])];
  const action = { caption: "Details", url: "https://x" };
  const fetch = answer({ data: [...data, { alert: "whole", alarm: false, action, iconCodepoint: "e001" }] });
  const source = cmsAlerts({ fetch, url: "https://cms", terminalId: TerminalId(5) });
  expect(await source(signal)).toEqual({
    ok: true,
    value: [
      ...["all", "everybody", "ours"].map((contents) => entry(contents, { alarm: true })),
      entry("whole", { mAction: { name: "Details", url: "https://x" }, mIconCodepoint: "e001" }),
    ],
  });
  expect(fetch.mock.calls[0]![0]).toBe("https://cms/api/system-failures?locale=en_gb&pLevel=5");
  expect(await cmsAlerts({ fetch: answer({}, 500), url: "", terminalId: TerminalId(5) })(signal)).toMatchObject({
    ok: false,
  });
});

test.each<readonly [feed: Json, alerts: readonly AlertEntry[]]>([
  [{ "html-ro": "1", "html-en": "2", ro: "3", en: "4" }, [entry("1", { alarm: true })]],
  [{ "html-en": "2", ro: "3", alarm: false }, [entry("2")]],
  [{ ro: "3", en: "4", alarm: "no" }, [entry("", { message: { tag: "Text", contents: "3" }, alarm: true })]],
  [{ ro: 3, en: "4", "action-en": "Go", alarm: false }, [entry("", { message: { tag: "Text", contents: "4" } })]],
  [
    { "html-en": "2", "action-en": "Go", actionUrl: "https://x", iconCodepoint: "e001", alarm: false },
    [entry("2", { mAction: { name: "Go", url: "https://x" }, mIconCodepoint: "e001" })],
  ],
  [{ "html-pl": "1" }, []],
  [["html-en"], []],
])("the feed %o", async (feed, alerts) => {
  setGlobalLocale("RO");
  const fetch = answer(feed, 500);
  expect(await feedAlerts(fetch, "https://feed")(signal)).toEqual({ ok: true, value: alerts });
  expect(fetch.mock.calls[0]![0]).toMatch(/^https:\/\/feed\?\d+\.0$/);
});

test("the feed's text needn't be JSON; only without an answer it fails", async () => {
  const page = async () => new Response("<html>");
  expect(await feedAlerts(page, "https://feed")(signal)).toEqual({ ok: true, value: [] });
  const refused = () => Promise.reject(new Error("offline"));
  expect(await feedAlerts(refused, "https://feed")(signal)).toMatchObject({ ok: false });
});
