import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handClock } from "../core/handClock.fixture.ts";
import type { Json } from "../core/schema.ts";
import { subscribeEventUnscoped } from "../fennic/event.ts";
import { newLiveQueryClient } from "./liveQueryClient.ts";
import type { LiveQueryClient } from "./liveQueryClient.ts";

type Sent = { readonly tag: string; readonly [member: string]: Json };
type Handler = (event: { readonly data: unknown }) => void;

/** A socket whose other end is the test. */
class ScriptedSocket {
  readyState = 0;
  readonly sent: Sent[] = [];
  readonly handlers: [type: string, handler: Handler][] = [];
  addEventListener(type: string, handler: Handler): void {
    this.handlers.push([type, handler]);
  }
  send(text: string): void {
    this.sent.push(JSON.parse(text) as Sent);
  }
  close(): void {
    this.readyState = 2;
    queueMicrotask(() => this.drop());
  }
  emit(type: string, data?: string): void {
    for (const [known, handler] of this.handlers) if (known === type) handler({ data });
  }
  drop(): void {
    this.readyState = 3;
    this.emit("close");
  }
  receive(...messages: readonly Sent[]): void {
    for (const message of messages) this.emit("message", JSON.stringify(message));
  }
  authenticate(): void {
    this.readyState = 1;
    this.emit("open");
    this.receive({ tag: "AuthenticationOk" });
  }
  /** What was sent since the last look. */
  take(): Sent[] {
    return this.sent.splice(0);
  }
  tags(): string[] {
    return this.take().map(({ tag }) => tag);
  }
}

const pageTasks = { started: vi.fn<(name: string) => void>(), done: vi.fn<(name: string) => void>() };
beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  vi.stubGlobal("__addTask__", pageTasks.started.mockReset());
  vi.stubGlobal("__doneTask__", pageTasks.done.mockReset());
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});
const logged = (): string => vi.mocked(console.log).mock.calls.join("\n");

function start(readyState = 0) {
  const clock = handClock();
  const sockets: ScriptedSocket[] = [];
  const openSocket = (address: string): ScriptedSocket => {
    expect(address).toBe("wss://backend.example/api/v1/vek/ws");
    return sockets[sockets.push(Object.assign(new ScriptedSocket(), { readyState })) - 1]!;
  };
  const host = { openSocket, timer: clock.timer, now: clock.now, random: () => 0 };
  const track = vi.fn<(name: string) => void>();
  const headers = [["Authorization", 'Token token="secret"']] as const;
  const client = newLiveQueryClient({ host, track, base: "wss://backend.example", headers });
  const closed = vi.fn<() => void>();
  const errors = vi.fn<(text: string) => void>();
  subscribeEventUnscoped(closed, client.onClosed);
  subscribeEventUnscoped(errors, client.onClientError);
  return { clock, sockets, client, closed, errors, track };
}
function subscribe(client: LiveQueryClient, query: "Orders" | "Menus" = "Orders") {
  const onSubscribed = vi.fn<() => void>();
  const onUpdate = vi.fn<(value: Json) => string | undefined>();
  return { onSubscribed, onUpdate, ...client.subscribe(query, onSubscribed, onUpdate) };
}
const update = (id: string, version: string, value: Json = {}): Sent => ({ tag: "Update", id, version, value });
const subscription = (id: string, query: string, since: string | null): Sent => ({
  tag: "SubscribeLiveQuery",
  id,
  query,
  since,
});
const { signal } = new AbortController();

// One that is opened early may be open when it is handed over.
test.for([0, 1])("subscriptions follow the login, and each update is applied once (socket: %i)", (readyState) => {
  const { client, sockets } = start(readyState);
  const menus = subscribe(client, "Menus");
  const orders = subscribe(client);
  const [socket] = sockets as [ScriptedSocket];
  expect(socket.sent).toEqual([]);
  socket.authenticate();
  expect(socket.take()).toEqual([
    { tag: "Authenticate", headers: [["Authorization", 'Token token="secret"']] },
    subscription("3", "Orders", null),
    subscription("2", "Menus", null),
  ]);
  expect(pageTasks.started).toHaveBeenCalledTimes(2);

  orders.onUpdate.mockReturnValue("Decoded 1");
  socket.receive({ tag: "SubscriptionOk", id: "3" }, update("3", "a", { orders: [] }));
  expect(orders.onSubscribed).toHaveBeenCalledOnce();
  expect(orders.onUpdate.mock.calls).toEqual([[{ orders: [] }]]);
  expect(menus.onUpdate).not.toHaveBeenCalled();
  expect(pageTasks.done.mock.calls).toEqual([["LQ subscribe"]]);
  expect(logged()).toContain("[livequery] (sub:Orders,subid:3) update result: Decoded 1");
  expect(logged()).toContain('"Authorization"');
  expect(logged()).not.toContain("secret");

  const failure = { tag: "UpdateError", id: "3", msg: "Too late" };
  socket.receive({ tag: "Error", error: failure });
  expect(socket.take()).toEqual([subscription("3", "Orders", "a")]);
});

test("a lost connection is opened again after a while, and the subscriptions go on where they were", async () => {
  const { client, sockets, clock, closed, track } = start();
  const orders = subscribe(client);
  sockets[0]!.authenticate();
  sockets[0]!.receive(update("2", "a"), { tag: "KeepaliveInterval", pingIntervalSeconds: 30, pongTimeoutSeconds: 10 });
  sockets[0]!.drop();
  expect(closed).toHaveBeenCalledOnce();
  await clock.pass(4999);
  expect(sockets).toHaveLength(1);
  await clock.pass(1);
  expect(track).toHaveBeenCalledWith("vek:timetrace.livequery_reconnect", expect.anything());
  sockets[1]!.authenticate();
  await clock.pass(0);
  expect(clock.pending()).toBe(0); // the old pings have ended
  expect(sockets[1]!.take().at(-1)).toEqual(subscription("2", "Orders", "a"));
  sockets[0]!.receive(update("2", "old"));
  expect(orders.onUpdate).toHaveBeenCalledOnce();
});

test("pings keep the connection, a missing answer closes it", async () => {
  const { sockets, clock } = start();
  const [socket] = sockets as [ScriptedSocket];
  socket.authenticate();
  socket.take();
  const keepalive = { tag: "KeepaliveInterval", pingIntervalSeconds: 30, pongTimeoutSeconds: 10 };
  socket.receive(keepalive, { tag: "Heartbeat" });
  expect(socket.tags()).toEqual(["HeartbeatResponse"]);
  await clock.pass(10_000);
  socket.receive(keepalive); // replaces the running loop
  await clock.pass(19_999);
  expect(socket.sent).toEqual([]);
  await clock.pass(1);
  expect(socket.take()).toEqual([{ tag: "Ping", payload: "ping!" }]);
  socket.receive({ tag: "Pong", payload: "whatever" });
  await clock.pass(30_000);
  expect(socket.tags()).toEqual(["Ping"]);
  await clock.pass(9_999);
  expect(socket.readyState).toBe(1);
  socket.close = () => void (socket.readyState = 2); // a browser waits for the other end, which has gone
  await clock.pass(1);
  await clock.pass(5_000);
  expect([socket.readyState, sockets.length]).toEqual([2, 2]);
  socket.drop();
  await clock.pass(10_000);
  expect(sockets).toHaveLength(2);
});

test("whoever wakes up and wants data finds out soon that the connection has died", async () => {
  const { client, sockets, clock } = start();
  const orders = subscribe(client);
  const [socket] = sockets as [ScriptedSocket];
  socket.authenticate();
  socket.receive({ tag: "KeepaliveInterval", pingIntervalSeconds: 300, pongTimeoutSeconds: 10 });
  socket.take();
  void orders.syncNow(10_000, signal); // the first data may take longer than a pong
  await clock.pass(0);
  expect(socket.tags()).toEqual(["Sync"]);
  socket.receive(update("2", "a"));
  void orders.syncNow(10_000, signal);
  await clock.pass(5_000);
  void orders.syncNow(10_000, signal); // doesn't put it off
  await clock.pass(0);
  expect(socket.tags()).toEqual(["Sync", "Ping", "Sync"]);
  await clock.pass(5_000);
  await clock.pass(5_000);
  expect(sockets).toHaveLength(2);
  client.terminate();
});

test("after an error of the server the connection closes later", async () => {
  const { sockets, clock, errors } = start();
  const [socket] = sockets as [ScriptedSocket];
  socket.authenticate();
  socket.receive({ tag: "Error", error: { tag: "ClientError", msg: "Timeout" } });
  await clock.pass(4_999);
  socket.receive({ tag: "Error", error: { tag: "GenericError", msg: "Down" } }); // doesn't put it off
  expect(errors.mock.calls).toEqual([["Timeout"], ["Down"]]);
  expect(socket.readyState).toBe(1);
  await clock.pass(1);
  await clock.pass(0);
  expect(socket.readyState).toBe(3);
});

test.for(["open", "lost"])("a terminated client leaves nothing behind (its connection: %s)", async (state) => {
  const { client, sockets, clock, closed } = start();
  const orders = subscribe(client);
  const [socket] = sockets as [ScriptedSocket];
  socket.authenticate();
  socket.receive({ tag: "KeepaliveInterval", pingIntervalSeconds: 30, pongTimeoutSeconds: 10 });
  socket.receive({ tag: "Error", error: { tag: "GenericError", msg: "Down" } });
  if (state === "lost") socket.drop();
  closed.mockReset();
  client.terminate();
  await clock.pass(0);
  expect(clock.pending()).toBe(0);
  expect(socket.readyState).toBe(3);
  await clock.pass(60_000);
  socket.receive(update("2", "a"));
  expect(orders.onUpdate).not.toHaveBeenCalled();
  expect(closed).not.toHaveBeenCalled();
  expect(sockets).toHaveLength(1);
});

test("an ended subscription gets no update, and ends only itself", () => {
  const { client, sockets } = start();
  const [first, second] = [subscribe(client), subscribe(client)];
  const [socket] = sockets as [ScriptedSocket];
  socket.authenticate();
  expect(socket.take().slice(1)).toEqual([subscription("3", "Orders", null)]);
  first.unsubscribe();
  expect(socket.take()).toEqual([{ tag: "UnsubscribeLiveQuery", id: "2" }]);
  expect(pageTasks.done).toHaveBeenCalledOnce();
  socket.receive(update("2", "a"), { tag: "AuthenticationOk" });
  expect(first.onUpdate).not.toHaveBeenCalled();
  expect(socket.take()).toEqual([subscription("3", "Orders", null)]);
  second.unsubscribe();
  expect(pageTasks.done).toHaveBeenCalledTimes(2);
});

test("a sync ends with its own confirmation or with its limit", async () => {
  const { client, sockets, clock } = start();
  const orders = subscribe(client);
  const [socket] = sockets as [ScriptedSocket];
  socket.authenticate();
  socket.take();
  const done = vi.fn<() => void>();
  void orders.syncNow(10_000, signal).then(done);
  const syncId = socket.take()[0]!["syncId"] as string;
  socket.receive({ tag: "SyncOk", syncId: "another" });
  await clock.pass(9_000);
  expect(done).not.toHaveBeenCalled();
  socket.receive({ tag: "SyncOk", syncId });
  await clock.pass(0);
  expect(done).toHaveBeenCalledOnce();
  expect(pageTasks.done).toHaveBeenCalledWith(`LQ sync "${syncId}"`);
  expect(clock.pending()).toBe(0);

  socket.drop();
  void orders.syncNow(10_000, signal).then(done);
  await clock.pass(9_999);
  expect(done).toHaveBeenCalledOnce();
  await clock.pass(1);
  await clock.pass(0);
  expect(done).toHaveBeenCalledTimes(2);

  void orders.syncNow(10_000, signal).then(done);
  orders.unsubscribe();
  client.terminate();
  await clock.pass(0);
  expect(done).toHaveBeenCalledTimes(3);
  expect(clock.pending()).toBe(0);
  await orders.syncNow(10_000, signal);
  expect(logged()).toContain("SyncNow can't run, no connection available for the subscription");
});

test("long frames are cut in the log, unreadable ones ignored", () => {
  const { sockets } = start();
  const [socket] = sockets as [ScriptedSocket];
  const frame = (length: number): string => `"${"😀".repeat(length - 2)}"`;
  socket.emit("message", frame(256));
  expect(logged()).toContain(`web socket receiving: ${frame(256)}\n`);
  socket.emit("message", frame(257));
  expect(logged()).toContain(`web socket receiving: ${frame(257).slice(0, -1)}... (redacted)\n`);
  expect(logged()).toContain("server message decode error: Expected Object");
});
