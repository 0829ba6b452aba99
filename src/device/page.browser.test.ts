/*
 * Tests the modules that run at page start: the built-in configuration, the survey settings and
 * the session identifier. Two of them do their work while being imported, so the tests load them
 * dynamically, under a query string that makes the browser evaluate a fresh copy. Those copies
 * still share `globalThis` and `sessionStorage`, which is why the tests tidy up after themselves.
 */
import { afterEach, expect, test } from "vitest";
import { decodeAppConfig } from "./appConfig.ts";
import { surveySettings } from "./pageSnippets.ts";

const page = globalThis as { config?: unknown; sessionId?: string };
/** Runs a module again, as a further page would. */
const loadAnew = <M>(file: string, copy: string) => import(/* @vite-ignore */ `./${file}?${copy}`) as Promise<M>;
/**
 * Importing already assigns the global `config`; the first test expects to find it and then
 * deletes it.
 */
const { buildPageConfig } = await loadAnew<typeof import("./pageConfig.ts")>("pageConfig.ts", "page");
const nothing = (): undefined => undefined;
const storage = (items: { readonly [key: string]: string }) => (key: string) => items[key];

afterEach(() => sessionStorage.clear());

test("The built-in configuration can be read", () => {
  const result = decodeAppConfig(buildPageConfig(undefined, nothing));
  expect(result).toMatchObject({ ok: true, value: { environment: "production", platform: "Web" } });
  expect(page.config).toBeDefined();
  delete page.config;
});

test("Stored choices win over the built-in values, the host over both, except for confirming orders", () => {
  const stored = storage({
    backendUrlOverride: "https://beta.example.com",
    envOverride: "beta",
    liveOrdersConfirmForReal: "true",
  });
  const override = { environment: "test", liveOrdersConfirmForReal: false, overrideLocale: null };
  expect(buildPageConfig(override, stored)).toMatchObject({
    currentBackendUrl: "https://beta.example.com",
    environment: "test",
    liveOrdersConfirmForReal: true,
  });
  // Only the exact text "true" counts as a stored confirmation, so "yes" leaves the host's false
  // in place.
  const other = storage({ liveOrdersConfirmForReal: "yes" });
  expect(buildPageConfig(override, other)["liveOrdersConfirmForReal"]).toBe(false);
});

test("A survey is asked for only where a restaurant has a till", () => {
  const staff = (posEnabled: boolean): string =>
    JSON.stringify({ username: "ann@example.com", restaurants: [{ posEnabled: false }, { posEnabled }] });
  expect(surveySettings(undefined, "abc")).toBeUndefined();
  expect(surveySettings(staff(false), "abc")).toBeUndefined();
  expect(surveySettings(staff(true), "abc")).toEqual({
    email: "ann@example.com",
    account_token: "abc",
    properties: { staffInfo: '{"username":"ann@example.com"}' },
  });
});

test("A reload keeps the session identifier, a copied tab gets its own", async () => {
  const load = async (copy: string): Promise<string> =>
    (await loadAnew<typeof import("./sessionId.ts")>("sessionId.ts", copy)).sessionId;
  const first = await load("first");
  // Loading alone leaves no entry in the storage, so the second load finds nothing to take over
  // and must come up with another identifier.
  expect(sessionStorage.getItem("_sessionId")).toBeNull();
  expect(await load("copiedTab")).not.toBe(first);
  // The test writes the entry itself, and the next copy of the module then adopts it.
  sessionStorage.setItem("_sessionId", first);
  expect(await load("reloaded")).toBe(first);
  expect(page.sessionId).toBe(first);
});
