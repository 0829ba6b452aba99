import type { WebSocket } from "ws";
import {
  LiveQueryClientMessage,
  LiveQueryServerMessage,
  Version,
  writeFrame,
} from "../src/backend/liveQueryProtocol.ts";
import type { LiveQueryError, LiveQueryType } from "../src/backend/liveQueryProtocol.ts";
import { decodeJsonText } from "../src/core/jsonText.ts";
import type { Json, Schema } from "../src/core/schema.ts";
import type { LiveConnection, Subscription } from "./liveConnection.ts";
import { takeRules } from "./rules.ts";
import { liveQueries } from "./subject.ts";
import type { Caller } from "./subject.ts";
import { live } from "./subjects.ts";
import { callerOfHeader, leaveTerminal } from "./tokens.ts";
import type { World } from "./world.ts";

/** The person as they are now; nobody before the authentication and once the session has ended. */
const callerOn = (world: World, { authorization }: LiveConnection): Caller | undefined =>
  callerOfHeader(world, authorization);

const send = ({ socket }: LiveConnection, message: LiveQueryServerMessage): void =>
  socket.send(writeFrame(LiveQueryServerMessage, message));
const sendError = (connection: LiveConnection, error: LiveQueryError): void =>
  send(connection, { tag: "Error", error });

const versionOf = (world: World): Version => Version(`${world.run}-${world.changes.count}`);
/** The change that a version names; none for a version of an earlier run, so that its terminal gets everything anew. */
function changeOf(world: World, version: Version | undefined): number | undefined {
  const [run, change] = (version ?? "").split("-");
  return run === world.run ? Number(change) : undefined;
}

/** What is new for the subscription, in JSON; undefined when it is nothing. */
function newsFor(caller: Caller, query: LiveQueryType, since: number | undefined): Json | undefined {
  const queries: { readonly [query: string]: unknown } = live;
  const schemas: { readonly [query: string]: Schema<unknown> } = liveQueries;
  const ask = queries[query] as ((caller: Caller, since: number | undefined) => unknown) | undefined;
  const value = ask?.(caller, since);
  return value === undefined ? undefined : schemas[query]!.encode(value);
}

interface News {
  readonly value: Json;
  readonly version: Version;
}
async function deliver(
  { world, staff }: Caller,
  connection: LiveConnection,
  subscription: Subscription,
  { value, version }: News,
): Promise<void> {
  const { id, query } = subscription;
  const { fail, answer } = await takeRules(world, [query], staff.name);
  if (connection.subscriptions.get(id) !== subscription) return; // it ended, or began anew
  if (fail === "unreachable") return connection.socket.close();
  if (fail !== undefined && fail !== "answerLost" && fail !== "repeated") {
    const msg = typeof fail === "number" ? `Status ${fail}` : fail.message;
    return sendError(connection, { tag: "UpdateError", id, msg });
  }
  send(connection, { tag: "Update", id, version, value: answer ? answer.json : value });
  if (fail === "answerLost") connection.socket.close();
}

function update(world: World, connection: LiveConnection, subscription: Subscription): void {
  const caller = callerOn(world, connection);
  if (caller === undefined) return;
  const value = newsFor(caller, subscription.query, subscription.since);
  subscription.since = world.changes.count;
  if (value === undefined) return;
  const news = { value, version: versionOf(world) };
  subscription.sending = subscription.sending.then(() => deliver(caller, connection, subscription, news));
}

/** Asks each subscription once what is new and sends it. */
export function sendUpdates(world: World): void {
  for (const connection of world.connections) {
    for (const subscription of connection.subscriptions.values()) update(world, connection, subscription);
  }
}

function authenticate(world: World, connection: LiveConnection, headers: readonly (readonly [string, string])[]): void {
  connection.authorization = headers.find(([name]) => name === "Authorization")?.[1];
  const caller = callerOn(world, connection);
  if (!caller) return sendError(connection, { tag: "ClientError", msg: "Unauthorized" });
  world.terminals.add(caller.staff.info.terminalId);
  send(connection, { tag: "AuthenticationOk" });
  send(connection, { tag: "KeepaliveInterval", pingIntervalSeconds: 30, pongTimeoutSeconds: 10 });
}

function receive(world: World, connection: LiveConnection, message: LiveQueryClientMessage): void {
  const { subscriptions } = connection;
  if (message.tag === "Authenticate") return authenticate(world, connection, message.headers);
  if (connection.authorization === undefined) return connection.socket.close(); // first of all comes the login
  if (!callerOn(world, connection)) return;
  switch (message.tag) {
    case "Ping":
      return send(connection, { tag: "Pong", payload: message.payload });
    case "HeartbeatResponse":
      return;
    case "SubscribeLiveQuery": {
      const { id, query } = message;
      const subscription = { id, query, since: changeOf(world, message.since), sending: Promise.resolve() };
      subscriptions.set(id, subscription);
      send(connection, { tag: "SubscriptionOk", id });
      if (!(query in live)) console.warn(`The simulator has no live query ${query} yet: add it in sim/subjects/`);
      return update(world, connection, subscription);
    }
    case "UnsubscribeLiveQuery":
      subscriptions.delete(message.id);
      return send(connection, { tag: "UnsubscriptionOk", id: message.id });
    case "Sync":
    case "SyncAll": {
      const { syncId } = message;
      const all = [...subscriptions.values()].filter(({ id }) => message.tag === "SyncAll" || id === message.id);
      for (const subscription of all) update(world, connection, subscription);
      void Promise.all(all.map(({ sending }) => sending)).then(() => send(connection, { tag: "SyncOk", syncId }));
    }
  }
}

/** Serves a terminal's live queries over its new socket. */
export function serveLiveQueries(socket: WebSocket, world: World): void {
  if (world.now() < world.offlineUntil) return socket.terminate();
  const connection: LiveConnection = { socket, authorization: undefined, subscriptions: new Map() };
  world.connections.add(connection);
  socket.on("close", () => {
    world.connections.delete(connection);
    const isOpen = [...world.connections].some(({ authorization }) => authorization === connection.authorization);
    if (!isOpen) leaveTerminal(world, callerOn(world, connection));
    connection.subscriptions.clear();
  });
  socket.on("message", (data) => {
    const message = decodeJsonText(LiveQueryClientMessage, (data as Buffer).toString());
    if (message.ok) receive(world, connection, message.value);
    else sendError(connection, { tag: "ClientError", msg: message.error });
  });
}

/** Terminals answer with a frame of their own. */
export function sendHeartbeats(world: World): void {
  for (const connection of world.connections) if (callerOn(world, connection)) send(connection, { tag: "Heartbeat" });
}
