import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { handClock } from "../../core/handClock.fixture.ts";
import type { Json } from "../../core/schema.ts";
import { memoryStorage } from "../../core/storage.ts";
import { addMilliseconds } from "../../core/utcTime.ts";
import type { LiveOrdersClient, LiveOrdersListener } from "../../device/hostGlobals.ts";
import { memoryProtectedStorage } from "../../device/protectedStorage.ts";
import { newRef } from "../../fennic/ref.ts";
import { ExternalSourceName, RestaurantId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { userItems } from "../../model/storedItems.ts";
import { decided, testOrder } from "../../stores/scriptedLiveData.fixture.ts";
import { initTakeawayIntegration, parseTConnectRestaurants } from "./integration.ts";
import type { TakeawayIntegrationEnv } from "./integrationRecord.ts";
import { ordersToConfirm } from "./ordersToConfirm.ts";
import { memoryBridge } from "./relay/memoryBridge.fixture.ts";
import "./relay/supervisor.ts"; // else a busy machine may take long to load it

/**
 * Shared by the whole file and emptied before each test. Some tests search it for messages they
 * expect, others for tokens that must not turn up there.
 */
const lines: string[] = [];
beforeEach(() => {
  lines.length = 0;
  // Joins the values of one console call with spaces, so an error passed as the second value ends
  // up as text such as "Error: no".
  const keep = (...values: readonly unknown[]): void => void lines.push(values.join(" "));
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(keep);
});
afterEach(() => vi.restoreAllMocks());

/** The portal's client, which notes what it is told. */
function portalClient() {
  // One log for all calls, so that the order between different calls can be checked too. `take`
  // empties it, and an assertion therefore sees just what came since the last `take`.
  const told: unknown[] = [];
  // One entry for each `init`, in the order of the calls. The client stays unready until a test
  // settles its entry, so a start can finish late or fail.
  const starts: { readonly ready: (value?: unknown) => void; readonly fail: (error: unknown) => void }[] = [];
  let listener: LiveOrdersListener | undefined;
  const client: LiveOrdersClient = {
    setEventListener(given) {
      listener = given;
      told.push("listener");
    },
    // The tokens come as a promise and are noted when it resolves. That is why "tokens" can stand
    // after calls that were made later than `init`.
    init(config, tokens) {
      told.push(["init", config["apiURL"]]);
      void tokens.then((stored) => told.push(["tokens", stored]));
      return new Promise((ready, fail) => void starts.push({ ready, fail }));
    },
    setRestaurantSettings: (settings) => void told.push(["restaurants", settings]),
    setInternetConnectionAvailable: (isThere) => void told.push(["internet", isThere]),
    setOrdersToConfirm: (orders) => void told.push(["confirm", orders]),
    login: (id) => void told.push(["login", id]),
  };
  // `tell` gives the listener that was set last. After a session has ended that is still its own
  // listener, until another session sets a new one.
  return { client, starts, take: () => told.splice(0), tell: () => listener! };
}

/**
 * The flag decides the way taken: the pizzeria is served by the live-orders client, while the
 * bistro leaves the integration to ask the backend for the relay.
 */
const pizzeria = { id: RestaurantId(5), name: "Pizza", vekTakeawayViaLiveOrdersEnabled: true };
const bistro = { id: RestaurantId(9), name: "Bistro", vekTakeawayViaLiveOrdersEnabled: false };

function setting() {
  const clock = handClock();
  const portal = portalClient();
  const network = memoryBridge();
  const orders = newRef<readonly OrderInfo[]>([]);
  const events: string[] = [];
  const requests: (readonly [authorization: string, body: Json])[] = [];
  // Read when a request is made, so `answerWith` changes the answer to later requests, retries
  // included.
  let status = 200;
  // Each session gets a token of its own. As `fetch` notes the Authorization header, a request can
  // be traced to the session that sent it.
  const backendOf = (authToken: string): TakeawayIntegrationEnv["backend"] => ({
    authToken,
    url: "https://backend",
    requestHeaders: [["Authorization", authToken]],
    getEnabledIntegrations: () =>
      Promise.resolve({ ok: true, value: { tag: "GetEnabledIntegrationsResponse", takeaway: true } }),
    fetch: (_, init) => {
      requests.push([new Headers(init.headers).get("Authorization")!, JSON.parse(init.body as string) as Json]);
      return Promise.resolve(new Response("", { status }));
    },
  });
  const env: TakeawayIntegrationEnv = {
    backend: backendOf("first-token"),
    storage: memoryStorage(),
    protectedStorage: memoryProtectedStorage(),
    config: {
      appVersion: "1",
      environment: "test",
      liveOrdersConfirmForReal: false,
      overrideLiveOrdersApiUrl: "https://portal",
      overrideLiveOrdersWebsocketUrl: undefined,
      platform: "Windows",
      securityPolicy: "unrestricted",
    },
    timer: clock.timer,
    restaurants: [pizzeria, bistro],
    trackEvent: (name, attributes) => void events.push(`${name} ${JSON.stringify(attributes)}`),
    orders: orders.dynamic,
    isInternetConnectionAvailableD: newRef(true).dynamic,
    webSocketBridge: network.bridge,
    // Two of the four pieces are usable, so the relay should be given the identifiers aaa and bbb.
    getTConnectRestaurants: () => Promise.resolve("Bistro:aaa|bad|x:y:z|Bar:bbb"),
    liveOrdersClient: portal.client,
  };
  return {
    clock,
    portal,
    network,
    orders,
    events,
    requests,
    env,
    backendOf,
    answerWith: (code: number): void => void (status = code),
    // The change replaces whole fields of the environment. What it leaves out, such as the client,
    // the network and the storages, is shared by all sessions of one setting.
    start: (change: Partial<TakeawayIntegrationEnv> = {}) =>
      runCleanupScope(() => initTakeawayIntegration({ ...env, ...change })),
  };
}

const confirmedAt = handClock().now();
const confirmation = { ...decided.confirmation!, confirmedAt };
const externalId = { externalId: "12345", displayId: undefined, source: ExternalSourceName("Takeaway") };
const origin = { tag: "ExternalIntegration", externalOrderOrigin: "Takeaway", integratorName: "Portal" } as const;
/**
 * Accepted for 1,830,000 ms after its confirmation, which is 30.5 minutes and gives the duration
 * in `waiting`. The order number there is the external identifier read as a number.
 */
const accepted = testOrder(1, {
  restaurantId: pizzeria.id,
  originV2: origin,
  externalConfirmationStatus: undefined,
  externalId,
  confirmation: {
    ...confirmation,
    status: { tag: "Accepted", deliveryTime: addMilliseconds(confirmedAt, 1_830_000) },
  },
});
const waiting = { restaurantId: 5, orderId: 12345, duration: 30.5 };

// Each case changes one field of the accepted order and gives the list expected for it. " 42x"
// still counts as 42, since reading stops at the first character that is no digit, while "x42" and
// "Infinity" yield no usable number.
test.each<readonly [string, Partial<OrderInfo>, readonly unknown[]]>([
  ["an accepted one", {}, [waiting]],
  ["one whose confirmation is on its way", { externalConfirmationStatus: "Sent" }, [waiting]],
  ["one whose confirmation has arrived", { externalConfirmationStatus: "Delivered" }, []],
  ["a rejected one", { confirmation: { ...confirmation, status: { tag: "Rejected" } } }, []],
  ["one that waits", { confirmation: undefined }, []],
  ["one that has been cancelled since", { invalidation: decided.invalidation }, []],
  ["another platform's", { originV2: { ...origin, externalOrderOrigin: "Uber" } }, []],
  [
    "a number with more behind it",
    { externalId: { ...externalId, externalId: " 42x" } },
    [{ ...waiting, orderId: 42 }],
  ],
  ["no number", { externalId: { ...externalId, externalId: "x42" } }, []],
  ["one without end", { externalId: { ...externalId, externalId: "Infinity" } }, []],
])("orders to confirm: %s", (_, change, expected) => {
  expect(ordersToConfirm([{ ...accepted, ...change }])).toEqual(expected);
});

test("the terminal app's restaurants are read as far as they can be", () => {
  // "bad" has no identifier and "x:y:z" has a part too many, so both are dropped without spoiling
  // their neighbours.
  expect(parseTConnectRestaurants("Bistro:aaa|bad|x:y:z|Bar:bbb")).toEqual([
    { name: "Bistro", uuid: "aaa" },
    { name: "Bar", uuid: "bbb" },
  ]);
  expect(parseTConnectRestaurants(null)).toEqual([]);
});

describe("live orders", () => {
  test("the client gets its tokens at once and the rest when it is ready; what it reports shows", async () => {
    const { clock, portal, env, start, orders, events } = setting();
    // Puts the token in the readable storage under the same key that the protected storage uses,
    // so this start has to move it.
    env.storage.setRawItem(userItems["takeawayIntegration:liveOrdersTokens"].key, '{"5":"portal-token"}');
    // Restaurant 7 isn't among the session's restaurants. It is taken over all the same, but with
    // an empty name.
    const legacy = { credentials: { 5: { username: "u", password: "pass" }, 7: { username: "v", password: "word" } } };
    env.storage.setRawItem(userItems["takeawayIntegration:liveOrdersConfiguration"].key, JSON.stringify(legacy));
    const [takeaway, end] = start();
    // No time passes, but promises that are already settled get to run their callbacks.
    await clock.pass(0);
    expect(portal.take()).toEqual([
      "listener",
      ["init", "https://portal"],
      ["internet", true],
      ["tokens", { 5: "portal-token" }],
    ]);
    expect(env.storage.getRawItem(userItems["takeawayIntegration:liveOrdersTokens"].key)).toBeUndefined();
    // Written while the client isn't ready yet. The order must wait for `ready`, and then comes
    // after the restaurants and a first, empty list.
    orders.write([accepted]);
    portal.starts[0]!.ready();
    await clock.pass(0);
    const served = { 5: { enabled: true, name: "Pizza" }, 7: { enabled: true, name: "" } };
    expect(portal.take()).toEqual([
      ["restaurants", served],
      ["confirm", []],
      ["confirm", [waiting]],
    ]);
    // New objects with the same content, for the orders here and for the configuration below.
    // Comparing by identity would hand both over again.
    orders.write([{ ...accepted }]);
    takeaway.liveOrdersConfiguration.modify((same) => ({ ...same }));
    await clock.pass(0);
    expect(portal.take()).toEqual([]); // what is equal isn't handed over again
    // One event for each of the two restaurants, 5 and 7.
    expect(events).toHaveLength(2);

    // The client names the restaurant with the text "5" and leaves its name empty. The state is
    // keyed by the number 5 and holds undefined for the name.
    const report = (status: string): void =>
      portal.tell().onConnectionStatusChanged("5", { status, takeawayRestaurantId: "p5", takeawayRestaurantName: "" });
    report("LoginWaiting");
    expect(takeaway.liveOrdersStatusIndicator.read()).toEqual(["StatusError"]);
    takeaway.logIn(pizzeria.id);
    report("Connected");
    // A status that isn't known is thrown back at the caller, and the state keeps the "Connected"
    // from before.
    expect(() => report("Asleep")).toThrow('Invalid enum tag value: "Asleep"');
    expect([...takeaway.liveOrdersConnectionState.read()]).toEqual([
      [5, { status: "Connected", takeawayRestaurantId: "p5", takeawayRestaurantName: undefined }],
    ]);
    expect(portal.take()).toEqual([["login", 5]]);
    portal.tell().onStoredTokensChanged({ 5: "newer-token" });
    await clock.pass(0);
    expect(await env.protectedStorage.read("takeawayIntegration:liveOrdersTokens")).toBe('{"5":"newer-token"}');
    end();
    expect(lines.join()).not.toMatch(/token|pass/);
  });

  test("orders go to the backend, again while it fails; the fifth failure is told", async () => {
    const { clock, portal, start, requests, answerWith } = setting();
    const [, end] = start();
    // The backend gets the update as it came, with the restaurant's identifier added.
    const update = { restaurant: { city: "Kraków" }, orders: [{ id: 1 }] };
    portal.tell().onOrdersUpdated(5, update);
    await clock.pass(0);
    expect(requests).toEqual([["first-token", { restaurantId: 5, ...update }]]);
    answerWith(500);
    // The identifier may also come as text; the first update gave it as a number.
    portal.tell().onOrdersUpdated("5", update);
    await clock.pass(74_999);
    // Five requests are the one that succeeded and four failed tries. The fifth try is due 75,000
    // ms after the first, so one millisecond earlier nothing has been printed yet.
    expect([requests.length, lines.filter((line) => line.startsWith('"'))]).toEqual([5, []]);
    await clock.pass(1);
    expect([requests.length, lines.filter((line) => line.startsWith('"')).length]).toEqual([6, 1]);
    end();
  });

  test("the next person's session has its own tokens; the one before tells the client nothing more, but loses no order", async () => {
    const { clock, portal, start, requests, answerWith, backendOf } = setting();
    const [, end] = start();
    // The first update fails and is still waiting for its next try when the session ends.
    answerWith(500);
    portal.tell().onOrdersUpdated(5, { restaurant: null, orders: [] });
    await clock.pass(0);
    end();
    answerWith(200);
    // No new session has started, so this goes to the listener of the ended one, which still has
    // to pass the order on.
    portal.tell().onOrdersUpdated(5, { restaurant: null, orders: [{ id: 2 }] });
    portal.starts[0]!.ready();
    await clock.pass(0);
    // Readiness that comes after the end makes the ended session leave the client with no
    // restaurants to serve.
    expect(portal.take().at(-1)).toEqual(["restaurants", {}]);

    // The storages are new, so nothing set up by the first person can reach these sessions. The
    // second and third share them.
    const own = { storage: memoryStorage(), protectedStorage: memoryProtectedStorage() };
    const [, endSecond] = start({ ...own, backend: backendOf("second-token") });
    endSecond();
    const [, endThird] = start({ ...own, backend: backendOf("third-token") });
    await clock.pass(0);
    portal.take();
    portal.starts[1]!.ready(); // late: the client has been started anew
    // Long enough for the first session's failed update to be tried again, while the late
    // readiness of the second start still tells the client nothing.
    await clock.pass(100_000);
    expect(portal.take()).toEqual([]);
    portal.starts[2]!.ready();
    await clock.pass(0);
    // The pizzeria is entitled to live orders, but this storage has no restaurant set up, hence
    // the empty record.
    expect(portal.take()).toEqual([
      ["restaurants", {}],
      ["confirm", []],
    ]);
    // The empty update appears twice: once failed, and once again after the order with id 2 had
    // gone through. All three carry the first token, although other sessions have started since.
    expect(requests.map(([token, request]) => [token, (request as { readonly orders: unknown }).orders])).toEqual([
      ["first-token", []],
      ["first-token", [{ id: 2 }]],
      ["first-token", []],
    ]);
    endThird();
  });

  test("a client that is missing or can't start costs a line on the console, and the rest goes on", async () => {
    const { clock, portal, start } = setting();
    // Without a client, `logIn` must do nothing rather than throw.
    const [without, end] = start({ liveOrdersClient: undefined });
    without.logIn(pizzeria.id);
    end();
    const [, endSecond] = start();
    // Entry 0 belongs to the second session, as the first had no client on which to call `init`.
    portal.starts[0]!.fail(new Error("no"));
    await clock.pass(0);
    endSecond();
    await clock.pass(0);
    expect(lines.filter((line) => line.includes("client"))).toEqual([
      "The portal's live-orders client is missing",
      "The portal's live-orders client can't start Error: no",
    ]);
    // A client that never became ready isn't told to serve no restaurants when its session ends.
    expect(portal.take()).not.toContainEqual(["restaurants", {}]);
  });
});

describe("the relay", () => {
  const settings = {
    tconnectHost: "127.0.0.1",
    tconnectPort: 12345,
    takeawayAddress: "ws://gateway",
    moraineAddress: "ws://relay",
  };
  // No restaurant here has live orders, so the backend is asked about the relay.
  const viaRelay = { restaurants: [bistro] };

  test("runs with stored settings once the account has it, and ends with the session, whose port and token are free", async () => {
    const { clock, network, start, backendOf } = setting();
    let fails = 12; // the terminal starts before its router does
    const backend = backendOf("first-token");
    const slow: typeof backend = {
      ...backend,
      // Counts down with each call: twelve answers fail, and the thirteenth is the real one. At
      // 300 seconds the tries are still failing, and within the next 120 the good answer arrives.
      getEnabledIntegrations: (...call) =>
        fails-- > 0 ? Promise.resolve({ ok: false, error: "away" }) : backend.getEnabledIntegrations(...call),
    };
    const [takeaway, end] = start({ ...viaRelay, backend: slow });
    takeaway.configuration.write(settings);
    await clock.pass(300_000);
    // Settings are stored but no relay runs, and that counts as an error. No socket may be opened
    // before the account is known to have the relay.
    expect([takeaway.enabled.read(), takeaway.statusIndicator.read(), network.sockets]).toEqual([
      "Disabled",
      "StatusError",
      [],
    ]);
    await clock.pass(120_000);
    // The supervisor is loaded with a real import, which the hand-driven clock can't hurry, so
    // this waits in real time.
    await expect.poll(() => network.sockets).toHaveLength(2);
    expect(takeaway.enabled.read()).toBe("Enabled");
    expect(network.to("ws://relay").open().take()[0]).toContain(
      '"tconnectIds":["aaa","bbb"],"authToken":"first-token"',
    );
    network.to("ws://gateway").open();
    network.connect();
    await clock.pass(5000);
    expect(takeaway.statusIndicator.read()).toBe("StatusSuccess");

    end();
    // A copy, because the network's own list grows when the next session connects.
    const old = [...network.sockets];
    const [, endSecond] = start({ ...viaRelay, backend: backendOf("second-token") });
    await expect.poll(() => network.sockets.length).toBeGreaterThan(old.length);
    await clock.pass(0);
    expect(network.to("ws://relay").open().take()[0]).toContain("second-token");
    // The first session's sockets close only now, after the second has begun. This must not
    // disturb the one server that listens for the second.
    for (const socket of old) socket.end(1000);
    expect(network.servers.size).toBe(1);
    endSecond();
    expect(network.servers.size).toBe(0);
    for (const socket of network.sockets) socket.end(1000);
    await clock.pass(100_000);
    // A timer left over here would mean that an ended session goes on trying to reconnect.
    expect(clock.pending()).toBe(0);
    expect(lines.join()).not.toContain("-token");
  });

  // The columns are the platform, the restaurants, the expected state and whether the backend is
  // asked. On the Web the state still follows the restaurant, although no client is started there.
  test.each([
    ["Windows", [pizzeria], "EnabledByRestaurant", false],
    ["Web", [pizzeria], "EnabledByRestaurant", false],
    ["Linux", [bistro], "Enabled", true],
    ["Android", [bistro], "Disabled", false],
  ] as const)("%s with %j: %s", async (platform, restaurants, state, asks) => {
    const { clock, env, start, portal } = setting();
    // Spies without replacing the answer. It works on the shared backend object, which `start`
    // passes on as it is.
    const ask = vi.spyOn(env.backend, "getEnabledIntegrations");
    const [takeaway, end] = start({ restaurants, config: { ...env.config, platform } });
    await clock.pass(0);
    expect([takeaway.enabled.read(), ask.mock.calls.length > 0]).toEqual([state, asks]);
    // The client is started on a desktop even when no restaurant has live orders, as in the Linux
    // case.
    expect(portal.starts.length > 0).toBe(platform === "Windows" || platform === "Linux");
    end();
  });
});
