import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import { methods, services, unauthMethods } from "../src/backend/methods.ts";
import type { Json, JsonObject } from "../src/core/schema.ts";
import { StaffId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { CouponInfo } from "../src/model/orders/sideRecords.ts";
import { addRule } from "./rules.ts";
import { sampleRestaurantId } from "./sampleIds.ts";
import { promotionIds } from "./samplePromotions.ts";
import { startSimulator } from "./startSimulator.ts";
import type { RunningSimulator } from "./startSimulator.ts";
import { answers, serviceAnswers, unauthAnswers } from "./subjects.ts";
import { placeOrder } from "./subjects/placeOrder.ts";

let simulator: RunningSimulator;
beforeAll(async () => {
  simulator = await startSimulator();
});
afterAll(() => simulator.close());
beforeEach(() => {
  simulator.world.rules.length = 0;
  simulator.world.calls.length = 0;
});

const post = (path: string, body: Json, token?: string): Promise<Response> =>
  fetch(simulator.url + path, {
    method: "POST",
    body: JSON.stringify(body),
    headers: token === undefined ? {} : { Authorization: `Token token="${token}"` },
  });
async function call(token: string | undefined, method: string, params: Json = []): Promise<JsonObject> {
  const path = token === undefined ? "/api/v1/vek_unauth/rpc" : "/api/v1/vek/rpc";
  const answer = await post(`${path}?${method}`, { id: "1", method, params }, token);
  return answer.status === 200 ? ((await answer.json()) as JsonObject) : { status: answer.status };
}
async function logIn(code: string): Promise<string> {
  const { result } = await call(undefined, "LoginWithAuthCodeRequest", { code, deviceName: "Test" });
  return (result as { authToken: string }).authToken;
}
const command = async (name: string, values: Json): Promise<readonly [number, string]> => {
  const answer = await post(`/simulator/${name}`, values);
  return [answer.status, ((await answer.json()) as { message: string }).message];
};

/** A terminal's live connection: what it sends, and the frames it gets in turn. */
async function connect(token: string) {
  const socket = new WebSocket(`${simulator.url.replace("http", "ws")}/api/v1/vek/ws`);
  const frames: JsonObject[] = [];
  let wake = (): void => undefined;
  socket.on("message", (data) => {
    frames.push(JSON.parse((data as Buffer).toString()) as JsonObject);
    wake();
  });
  const send = (frame: Json): void => socket.send(JSON.stringify(frame));
  /** The next frame with this tag; those before it are dropped. */
  async function next(tag: string): Promise<JsonObject> {
    for (;;) {
      const frame = frames.shift();
      if (frame?.["tag"] === tag) return frame;
      if (frame === undefined) await new Promise<void>((resolve) => (wake = resolve));
    }
  }
  await new Promise((resolve) => socket.once("open", resolve));
  send({ tag: "Authenticate", headers: [["Authorization", `Token token="${token}"`]] });
  return { socket, send, next, frames };
}
const ordersOf = (frame: JsonObject): readonly JsonObject[] =>
  (frame["value"] as { readonly orders: readonly JsonObject[] }).orders;
const place = (): OrderInfo => placeOrder(simulator.world);
const decision = ({ id, restaurantId }: OrderInfo): Json => ({
  orderId: id,
  restaurantId,
  confirmationStatus: { tag: "Accepted", deliveryTime: "2030-01-01T12:00:00.000Z" },
  message: null,
});

test("every call of the program has its answer in sim/subjects/", () => {
  const unanswered = (table: object, handlers: object): readonly string[] =>
    Object.keys(table).filter((operation) => !Object.hasOwn(handlers, operation));
  expect(unanswered(methods, answers)).toEqual([]);
  expect(unanswered(unauthMethods, unauthAnswers)).toEqual([]);
  expect(unanswered(services, serviceAnswers)).toEqual([]);
});

describe("login", () => {
  test("a phone number brings a code, the code a token, and the token ends with the logout", async () => {
    const sent = await call(undefined, "LoginWithPhoneNumberRequest", { phoneNumber: "500 100-103" });
    expect(sent["result"]).toMatchObject({ tag: "LoginWithPhoneNumberSuccess" });
    const code = /\d+$/.exec(simulator.world.messages.at(-1)!.text)![0];
    const [token, other] = [await logIn(code), await logIn(code)];
    const staffAt = async (terminal: string) =>
      (await call(terminal, "GetStaffInfoRequest", { deviceInfo: null }))["result"];
    expect([await staffAt(token), await staffAt(other)]).toMatchObject([
      { username: "cook", terminalId: 903 },
      { username: "cook", terminalId: 1003 },
    ]);
    await call(token, "LogoutRequest");
    expect(await call(token, "GetMyPINRequest")).toEqual({ status: 401 });
    expect(await call(other, "GetMyPINRequest")).toMatchObject({ result: 1234 });
  });
  test.each([
    ["500100198", "LoginWithPhoneNumberAmbiguousPhoneNumber"],
    ["500100199", "LoginWithPhoneNumberInvalidPhoneNumber"],
    ["600000000", "LoginWithPhoneNumberStaffNotFound"],
  ])("the number %s gives %s", async (phoneNumber, tag) => {
    expect(await call(undefined, "LoginWithPhoneNumberRequest", { phoneNumber })).toMatchObject({ result: { tag } });
  });
  test("a wrong code is refused", async () => {
    const { result } = await call(undefined, "LoginWithAuthCodeRequest", { code: "1", deviceName: "" });
    expect(result).toEqual({ tag: "LoginWithAuthCodeFailure" });
  });
  test("a shared account needs somebody's PIN, who then counts as the one who acted", async () => {
    const token = await logIn("1009");
    const { id: orderId, restaurantId } = place();
    const archive = (staffPIN: number | null) =>
      call(token, "ArchiveOrderRequest", { orderId, restaurantId, staffPIN });
    expect(await archive(null)).toMatchObject({ error: { code: 2 } });
    expect(await archive(0)).toMatchObject({ error: { code: 2 } });
    expect(await archive(7)).toMatchObject({ result: { success: true } });
    expect(simulator.world.orders.get(orderId)?.archivization?.staffName).toBe("Ola Mazur");
  });
});

describe("live query", () => {
  test("what one terminal does all others see, and a decided order stays decided", async () => {
    const [manager, waiter] = [await logIn("1001"), await logIn("1002")];
    const order = place();
    const terminal = await connect(waiter);
    terminal.send({ tag: "SubscribeLiveQuery", since: null, query: "Orders", id: "2" });
    const all = ordersOf(await terminal.next("Update"));
    expect(all.find(({ id }) => id === order.id)).toMatchObject({ confirmation: null });

    const accepted = await call(manager, "ConfirmOrderRequest", decision(order));
    expect(accepted).toMatchObject({ result: { result: { tag: "Confirmed", status: true } } });
    const update = await terminal.next("Update");
    expect(ordersOf(update)).toMatchObject([
      { id: order.id, state: "Completed", confirmation: { source: { staffId: 1 } } },
    ]);
    expect(await call(waiter, "ConfirmOrderRequest", decision(order))).toMatchObject({
      result: { result: { tag: "AlreadyConfirmed", confirmation: { source: { staffId: 1 } } } },
    });

    // After a break only what is new comes; a version of another run counts as none.
    terminal.socket.close();
    const missed = place();
    const again = await connect(waiter);
    again.send({ tag: "SubscribeLiveQuery", since: update["version"]!, query: "Orders", id: "2" });
    expect(ordersOf(await again.next("Update"))).toMatchObject([{ id: missed.id }]);
    again.send({ tag: "SubscribeLiveQuery", since: "earlier-7", query: "Orders", id: "3" });
    expect(ordersOf(await again.next("Update")).length).toBeGreaterThan(all.length);
    again.socket.close();
  });

  test("an empty first update comes all the same, and SyncOk after the updates that are due", async () => {
    const terminal = await connect(await logIn("1003"));
    terminal.send({ tag: "SubscribeLiveQuery", since: null, query: "KdsSettings", id: "2" });
    expect(await terminal.next("Update")).toMatchObject({ value: { kdsSettings: null } });
    addRule(simulator.world, { on: "KdsSettings", delay: 50 });
    const displayConfig = {
      additionalProducts: null,
      displaySettings: null,
      includedCategories: null,
      includedProducts: null,
      otherProducts: [],
      products: [],
    };
    await call(await logIn("1001"), "SetKdsSettingsRequest", { accountId: 77, displayConfig });
    terminal.send({ tag: "Sync", syncId: "x", id: "2" });
    expect(await terminal.next("SyncOk")).toMatchObject({ syncId: "x" });
    expect(terminal.frames).toEqual([]); // the update came before
    terminal.send({ tag: "Ping", payload: "ping!" });
    expect(await terminal.next("Pong")).toMatchObject({ payload: "ping!" });
    terminal.socket.close();
  });

  test("nothing but an error comes without a valid token", async () => {
    const terminal = await connect("nobody.1.x");
    terminal.send({ tag: "SubscribeLiveQuery", since: null, query: "Orders", id: "2" });
    expect(await terminal.next("Error")).toMatchObject({ error: { tag: "ClientError" } });
    terminal.send({ tag: "Ping", payload: "" });
    await new Promise((resolve) => setTimeout(resolve, 30));
    expect(terminal.frames).toEqual([]);
    terminal.socket.close();
  });
});

test("what may happen only once says the second time that it is done, and changes nothing", async () => {
  const { world } = simulator;
  const [manager, waiter] = [await logIn("1001"), await logIn("1002")];
  const placed = placeOrder(world, { restaurantId: sampleRestaurantId });
  const order = { orderId: placed.id, restaurantId: placed.restaurantId };
  await call(manager, "ConfirmOrderRequest", decision(placed));
  const coupon = { ...order, promotionId: promotionIds.tenPercent };
  const once: readonly (readonly [method: string, params: JsonObject, first: object, second: object])[] = [
    ["GenerateVekCouponRequest", coupon, { result: { coupon: {} } }, { result: { coupon: null } }],
    ["ArchiveOrderRequest", order, { result: { success: true } }, { result: { success: false } }],
    [
      "InvalidateOrderRequest",
      { ...order, reason: "Gone" },
      { result: { invalidation: { message: "Gone" } } },
      { result: { invalidation: null } },
    ],
  ];
  for (const [method, params, first, second] of once) {
    expect(await call(manager, method, params)).toMatchObject(first);
    const done = world.orders.get(placed.id);
    expect(await call(waiter, method, params)).toMatchObject(second);
    expect(world.orders.get(placed.id)).toBe(done);
  }
  const [couponInfo] = world.orders.get(placed.id)!.generatedCoupons;
  const deletion = { ...order, couponInfo: CouponInfo.encode(couponInfo!) };
  expect(await call(manager, "DeleteVekCouponRequest", deletion)).toHaveProperty("result");
  expect(await call(manager, "DeleteVekCouponRequest", deletion)).toMatchObject({ error: { code: 3 } });
});

describe("calls that can't be answered", () => {
  test("name what is wrong", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    const token = await logIn("1001");
    // As long as nobody has written these two:
    const { getMyPIN } = answers;
    const { getExternalCouriers } = serviceAnswers;
    Object.assign(answers, { getMyPIN: undefined });
    Object.assign(serviceAnswers, { getExternalCouriers: undefined });
    onTestFinished(() => void Object.assign(answers, { getMyPIN }));
    onTestFinished(() => void Object.assign(serviceAnswers, { getExternalCouriers }));
    expect(await call(token, "GetMyPINRequest")).toMatchObject({
      error: { code: -32601, message: expect.stringContaining("sim/subjects/") as string },
    });
    expect(await call(token, "GetOrderDetailsRequest", { orderId: "5", restaurantId: 101 })).toMatchObject({
      error: { code: -32602, message: "GetOrderDetailsRequest at .orderId: Expected Int" },
    });
    expect((await post("/api/v1/vek/rpc/NoSuchRequest", {}, token)).status).toBe(501);
    expect((await post("/api/v1/vek/elsewhere", {}, token)).status).toBe(501);
    expect((await post("/api/v1/vek/rpc/FetchCompanyDataRequest", {})).status).toBe(401);
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
  });
});

describe("rules", () => {
  test("a failure leaves everything as it was, a lost answer doesn't", async () => {
    const token = await logIn("1001");
    const { world } = simulator;
    world.calls.length = 0;
    const confirm = async (order: OrderInfo): Promise<unknown> =>
      call(token, "ConfirmOrderRequest", decision(order)).catch(() => "broken");
    const outcomes: readonly (readonly [Parameters<typeof addRule>[1], unknown, boolean])[] = [
      [{ on: "confirmOrder", fail: "unreachable" }, "broken", false],
      [{ on: "*", fail: 503 }, { status: 503 }, false],
      [{ on: "confirmOrder", fail: { code: 2, message: "no" } }, { id: "1", error: { code: 2, message: "no" } }, false],
      [{ on: "ConfirmOrderRequest", answer: { json: "?" } }, { id: "1", result: "?" }, false],
      [{ on: "confirmOrder", fail: "answerLost" }, "broken", true],
    ];
    for (const [rule, expected, isDone] of outcomes) {
      const order = place();
      addRule(world, { ...rule, times: 1 });
      expect(await confirm(order)).toEqual(expected);
      expect(world.orders.get(order.id)?.confirmation !== undefined).toBe(isDone);
      expect(world.rules).toEqual([]);
    }
    expect(world.calls.map(({ name, staff }) => `${name} ${staff}`)).toEqual(Array(5).fill("confirmOrder manager"));
  });
  test("can hold back the answer to what has been done already", async () => {
    const token = await logIn("1001");
    const order = place();
    addRule(simulator.world, { on: "confirmOrder", times: 1, answerDelay: () => 300 });
    const answer = vi.fn<() => void>();
    const answered = call(token, "ConfirmOrderRequest", decision(order)).then(answer);
    await expect.poll(() => simulator.world.orders.get(order.id)?.confirmation).toBeDefined();
    expect(answer).not.toHaveBeenCalled();
    await answered;
  });
  test("hold for one person only, and can make a call late", async () => {
    const [manager, cook] = [await logIn("1001"), await logIn("1003")];
    expect(await command("rule", { on: "getMyPIN", delay: 60, staff: "cook" })).toHaveProperty("0", 200);
    const finished: string[] = [];
    const ask = async (token: string, name: string) => {
      await call(token, "GetMyPINRequest");
      finished.push(name);
    };
    await Promise.all([ask(cook, "cook"), ask(manager, "manager")]);
    expect(finished).toEqual(["manager", "cook"]);
  });
});

describe("commands", () => {
  test("a customer who calls can be taken once", async () => {
    const token = await logIn("1001");
    expect(await command("ring", { phone: "+48512100202" })).toEqual([200, "Paweł Kaczmarek calls from +48512100202"]);
    const { result } = await call(token, "GetUnclaimedRestaurantsPhoneCalls", { restaurantIds: [101] });
    expect(result).toMatchObject([{ phoneNumber: "+48512100202", lastOrder: { items: expect.anything() as unknown } }]);
    const claim = () => call(token, "ClaimPhoneCall", { phoneNumber: "+48512100202", restaurantId: 101 });
    expect(await claim()).toHaveProperty("result");
    expect(await claim()).toHaveProperty("error");
  });
  test("refuse what they don't know", async () => {
    expect(await command("ring", { number: 5 })).toEqual([400, 'There is no field "number", only phone, restaurant']);
    expect(await command("ring", { phone: 5 })).toEqual([400, "at .phone: Expected String"]);
    expect(await command("toString", {})).toHaveProperty("0", 404);
  });
  test("a notice stands in the CMS and in the feed", async () => {
    await command("publishNotice", { message: "Down", button: "" });
    const cms = await (await fetch(`${simulator.url}/cms/api/system-failures?locale=en&pLevel=5`)).json();
    expect(cms).toMatchObject({ data: [{ alert: "Down", action: null, alarm: false }] });
    expect(await (await fetch(`${simulator.url}/alert?1.0`)).json()).toEqual({ "html-en": "Down", alarm: false });
  });
  test("the world starts anew for whoever is connected", async () => {
    const terminal = await connect(await logIn("1001"));
    terminal.send({ tag: "SubscribeLiveQuery", since: null, query: "Orders", id: "2" });
    await terminal.next("Update");
    const { id } = place();
    await terminal.next("Update");
    await command("reset", {});
    expect(simulator.world.orders.get(id)).toBeUndefined();
    expect(ordersOf(await terminal.next("Update")).length).toBeGreaterThan(10);
    terminal.socket.close();
  });
});

test("a driver's last position counts while on duty", async () => {
  const token = await logIn("1005");
  const position = (lat: number): Json => ({
    accuracy: 5,
    coordinates: { lat, lon: 19 },
    provider: "gps",
    time: "2030-01-01T12:00:00Z",
  });
  expect((await post("/api/v1/vek/location", [position(1), position(2)], token)).status).toBe(200);
  expect(simulator.world.driverPositions.get(StaffId(5))?.coordinates.lat).toBe(2);
  simulator.world.drivers.update(StaffId(5), () => ({ onDuty: false }));
  expect((await post("/api/v1/vek/location", position(3), token)).status).toBe(285);
});
