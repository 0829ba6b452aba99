import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { handClock } from "../core/handClock.fixture.ts";
import { memoryStorage } from "../core/storage.ts";
import { AccountId } from "../core/uuid.ts";
import { OrderId, PrinterId, RestaurantId, TripId } from "../model/ids.ts";
import { isAuthorizationFailure, makeBackend, makeUnauthBackend } from "./backend.ts";
import { getDeviceId } from "./deviceId.ts";
import type { Fetch } from "./http.ts";
import { debugJsonRpcCallError, showJsonRpcCallError } from "./jsonRpc.ts";
import type { JsonRpcCallError } from "./jsonRpc.ts";
import { liveQueryBase } from "./liveQueryProtocol.ts";

beforeEach(() => void vi.spyOn(console, "log").mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());
const logged = (): string => vi.mocked(console.log).mock.calls.join("\n");

const { signal } = new AbortController();
const url = "https://backend.example";

function start(fetch: Fetch, authToken = "t0ken") {
  const { timer, now } = handClock();
  const openSocket = (): never => expect.unreachable();
  const host = { fetch, timer, now, random: () => 0, openSocket };
  const options = { locale: "EN_GB", appVersion: "1.2", url, host } as const;
  return {
    backend: makeBackend({ ...options, securityPolicy: "play", authToken, sessionId: "s" }),
    unauth: makeUnauthBackend(options),
  };
}
const answering = (body: string, status = 200) =>
  vi.fn<Fetch>(async () => new Response(status === 204 ? null : body, { status }));
const order = { orderId: OrderId(7), restaurantId: RestaurantId(3) };

test("a call carries the session's headers; its PIN reaches the backend, but no log", async () => {
  const fetch = answering('{"id":"1","error":null,"result":{"success":true}}');
  const { backend } = start(fetch);
  expect(await backend.archiveOrder({ ...order, staffPIN: 4321 }, signal)).toEqual({
    ok: true,
    value: { success: true },
  });
  const [address, { method, headers, body }] = fetch.mock.calls[0]!;
  expect([method, address]).toEqual(["POST", `${url}/api/v1/vek/rpc?ArchiveOrderRequest`]);
  expect(body).toBe(
    '{"params":{"staffPIN":4321,"restaurantId":3,"orderId":7},"method":"ArchiveOrderRequest","id":"1"}',
  );
  expect(Object.fromEntries(headers as Headers)).toEqual({
    authorization: 'Token token="t0ken"',
    "content-type": "application/json",
    "x-app-locale": "EN_GB",
    "x-app-security-policy": "play",
    "x-app-session-id": "s",
    "x-app-version": "1.2",
  });
  await backend.subscribe({ deviceId: undefined, fcmToken: "push" }, signal);
  await backend.logout(undefined, signal);
  expect(fetch.mock.calls[2]![1].body).toBe('{"params":[],"method":"LogoutRequest","id":"1"}');
  expect(logged()).toContain(
    '[DEBUG] Sending request: ArchiveOrderRequest {"staffPIN":"***","restaurantId":3,"orderId":7}',
  );
  expect(logged()).toContain("[DEBUG] Request LogoutRequest succeeded");
  expect(logged()).not.toMatch(/4321|push|t0ken/);
});

test("before a login nothing is logged, and the code goes to an address of its own", async () => {
  const fetch = answering('{"id":"1","result":{"tag":"LoginWithAuthCodeSuccess","authToken":"t0ken"}}');
  const { unauth } = start(fetch);
  const request = { code: "1005", deviceInfo: undefined, deviceName: "Till" };
  expect(await unauth.loginWithAuthCode(request, signal)).toMatchObject({ value: { authToken: "t0ken" } });
  expect(fetch.mock.calls[0]![0]).toBe(`${url}/api/v1/vek_unauth/rpc?LoginWithAuthCodeRequest`);
  expect(logged()).toBe("");
});

test.for<[body: string, status: number, error: JsonRpcCallError["tag"], text: string]>([
  ["", 401, "UnexpectedStatus", "UnexpectedStatus: (StatusCode 401)"],
  ["", 204, "UnexpectedStatus", "UnexpectedStatus: (StatusCode 204)"],
  ["", 200, "DecodingError", 'DecodingError: (ForeignError "Unexpected end of JSON input")'],
  ['{"id":1,"result":{}}', 200, "DecodingError", 'DecodingError: (TypeMismatch "String" "Number")'],
  ['{"id":"1","error":{"code":2.5,"message":"x"}}', 200, "DecodingError", "DecodingError: "],
  ['{"id":"1","result":{}}', 200, "DecodingError", "DecodingError: "],
  [
    '{"id":"1","result":{"success":true},"error":{"code":2,"message":"No","data":1}}',
    200,
    "RPCError",
    "RPCError: RPC Error 2: No",
  ],
  ['{"id":"1","error":{"code":-32601,"message":"x"}}', 200, "RPCError", "RPCError: RPC Error: method not found. x"],
])("a failed call is a value: %s with status %i", async ([body, status, tag, text]) => {
  const { backend } = start(answering(body, status));
  const typed = await backend.archiveOrder({ ...order, staffPIN: undefined }, signal);
  const { error } = typed as { readonly error: JsonRpcCallError };
  expect(error.tag).toBe(tag);
  expect(showJsonRpcCallError(error)).toContain(text);
  expect(isAuthorizationFailure(typed)).toBe(text.includes("Error 2:"));
  expect(await backend.setVatId({ ...order, vatId: undefined }, signal)).toEqual({
    ok: false,
    error: showJsonRpcCallError(error),
  });
});

test("a call without an answer is a value too; only the caller's own abort rejects", async () => {
  const { backend } = start(() => Promise.reject(new TypeError("Failed to fetch")));
  const error = "NetworkError: There was a problem making the request: Failed to fetch";
  expect(await backend.getMyPIN(undefined, signal)).toEqual({ ok: false, error });

  const control = new AbortController();
  const hanging: Fetch = (_, init) =>
    new Promise((_resolve, reject) => {
      init.signal!.addEventListener("abort", () => reject(new Error("The request was aborted")));
    });
  const call = start(hanging).backend.getMyPIN(undefined, control.signal);
  control.abort(new Error("Cancelled"));
  await expect(call).rejects.toThrow("Cancelled");
});

test("nobody waits for minutes for what takes the backend a moment; other calls take their time", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { backend, unauth } = start(() => new Promise(() => {}));
  const ended: string[] = [];
  const note = (call: Promise<unknown>, name: string) => void call.then(() => ended.push(name));
  note(backend.getPrintJobs({ accountId: AccountId(1), printerId: PrinterId(2) }, signal), "queue");
  note(backend.getMyPIN(undefined, signal), "PIN");
  note(backend.changeTripStatus({ tripId: TripId(3), tripStatus: "Finished" }, signal), "trip");
  const device = { deviceInfo: undefined, deviceName: "Till" };
  note(unauth.loginWithAuthCode({ ...device, code: "1005" }, signal), "login");
  note(backend.getStaffInfo(device, signal), "staff");
  const archived = backend.archiveOrder({ ...order, staffPIN: undefined }, signal);
  await vi.advanceTimersByTimeAsync(29_999);
  expect(ended).toEqual([]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ended).toEqual(["queue", "trip", "login", "staff"]);
  expect(await archived).toEqual({ ok: false, error: { tag: "NetworkError", contents: "No answer" } });
});

test("a token that can't be sent shows in no error", async () => {
  const fetch = answering("");
  const result = await start(fetch, "se\ncret").backend.getMyPIN(undefined, signal);
  expect(fetch).not.toHaveBeenCalled();
  expect(JSON.stringify(result)).toContain("NetworkError");
  expect(JSON.stringify(result) + logged()).not.toMatch(/cret/);
});

test.for(["getMyPIN", "getStaffPIN", "loginWithAuthCode"] as const)(
  "an answer to %s that isn't JSON is quoted in no error and no log",
  async (name) => {
    const { backend, unauth } = start(answering('{"id":"1","result":4321x}'));
    const call = { ...unauth, ...backend }[name] as (request: unknown, signal: AbortSignal) => Promise<unknown>;
    const ids = { accountId: 1, staffId: 2, code: "1005", deviceName: "Till" };
    expect(await call(ids, signal)).toEqual({ ok: false, error: 'DecodingError: (ForeignError "Invalid JSON")' });
    expect(logged()).not.toContain("4321");
  },
);

test("the debug text of an error quotes its text", () => {
  expect(debugJsonRpcCallError({ tag: "UnexpectedStatus", contents: 500 })).toBe("(UnexpectedStatus (StatusCode 500))");
  expect(debugJsonRpcCallError({ tag: "NetworkError", contents: 'a "b"' })).toBe('(NetworkError "a \\"b\\"")');
});

test("the live query has the backend's address as a socket's", () => {
  expect([url, "http://a", "HTTP://a"].map(liveQueryBase)).toEqual(["wss://backend.example", "ws://a", "HTTP://a"]);
});

test("a device keeps its identifier, and has one even when the store refuses it", () => {
  const storage = memoryStorage();
  storage.setRawItem("deviceId", "");
  const id = getDeviceId(storage, () => 0.999);
  expect(id).toBe("z".repeat(20));
  expect(getDeviceId(storage, () => 0)).toBe(id);
  const complaint = vi.spyOn(console, "error").mockImplementation(() => {});
  const full = {
    ...memoryStorage(),
    setRawItem: () => {
      throw new Error("Full");
    },
  };
  expect(getDeviceId(full, () => 0)).toBe("1".repeat(20));
  expect(complaint).toHaveBeenCalled();
});
