import type { IncomingMessage, ServerResponse } from "node:http";
import { buffer } from "node:stream/consumers";
import type { WebSocket } from "ws";
import { liveQueryPath } from "../src/backend/liveQueryProtocol.ts";
import { decodeJsonText } from "../src/core/jsonText.ts";
import { json } from "../src/core/containers.ts";
import { DecodeError } from "../src/core/schema.ts";
import type { Json } from "../src/core/schema.ts";
import { underRules } from "./answerCall.ts";
import { controlPage, loginAddress } from "./controlPage.ts";
import { answerJsonRpc } from "./jsonRpc.ts";
import { sendHeartbeats, serveLiveQueries } from "./liveQuery.ts";
import { isOwnOrigin } from "./ownOrigin.ts";
import { pageConfiguration } from "./pageConfiguration.ts";
import { answerService } from "./rpcService.ts";
import type { Reply, Visit } from "./subject.ts";
import { commands, routes, sockets } from "./subjects.ts";
import { orderByItself } from "./subjects/placeOrder.ts";
import { callerOf } from "./tokens.ts";
import { recordCall } from "./world.ts";
import type { World } from "./world.ts";

export { sendUpdates } from "./liveQuery.ts";
export { startDevices } from "./printers/startDevices.ts";
export { createWorld } from "./seed.ts";

const rpcPath = "/api/v1/vek/rpc";
const unauthRpcPath = "/api/v1/vek_unauth/rpc";
const unauthorized: Reply = { status: 401, json: { message: "Unknown or ended token" } };

/** The entry for a path: its own, or that of a folder above it. */
function entryFor<T>(table: { readonly [path: string]: T }, path: string): T | undefined {
  if (Object.hasOwn(table, path)) return table[path];
  return Object.entries(table).find(([folder]) => folder.endsWith("/") && path.startsWith(folder))?.[1];
}

function runCommand(world: World, name: string, { body }: Visit): Reply {
  const command = Object.hasOwn(commands, name) ? commands[name] : undefined;
  if (command === undefined) return { status: 404, json: { message: `There is no command ${name}` } };
  const values = decodeJsonText(json, body.length === 0 ? "{}" : String(body));
  if (!values.ok) return { status: 400, json: { message: values.error } };
  try {
    return { json: { message: command.run(world, values.value) } };
  } catch (error) {
    if (error instanceof DecodeError) return { status: 400, json: { message: error.message } };
    throw error;
  }
}

/** Calls by a plain path are calls too: they are listed, and rules hold for them by the last part of the path. */
async function answerRoute(world: World, visit: Visit): Promise<Reply | undefined> {
  const { pathname, searchParams } = visit.url;
  const route = entryFor(routes, pathname);
  if (route === undefined) {
    const message = `The simulator has no answer to ${visit.method} ${pathname} yet: add it in sim/subjects/`;
    return { status: 501, json: { message } };
  }
  if (pathname.startsWith("/simulator/")) return route(visit, world);
  const caller = callerOf(world, visit.headers);
  const params = visit.body.length > 0 ? String(visit.body) : Object.fromEntries(searchParams);
  const call = recordCall(world, { staff: caller?.staff.name, name: pathname.split("/").at(-1)!, params });
  const wording = {
    refusal: (code: number, message: string) => ({ status: 500, json: { code, message } }),
    result: (value: Json) => ({ json: value }),
  };
  return underRules(world, call, [], wording, async () => {
    const reply = await route(visit, world);
    call.outcome = (reply.status ?? 200) === 200 ? "ok" : `status ${reply.status}`;
    return reply;
  });
}

async function answer(world: World, visit: Visit): Promise<Reply | undefined> {
  const path = visit.url.pathname;
  if (path === "/simulator") return controlPage(world, visit);
  if (path === "/simulator/config.js") {
    return { type: "text/javascript; charset=utf-8", body: await pageConfiguration(world) };
  }
  if (path.startsWith("/simulator/") && visit.method === "POST" && !entryFor(routes, path)) {
    return runCommand(world, path.slice("/simulator/".length), visit);
  }
  if (path === unauthRpcPath) return answerJsonRpc({ world }, String(visit.body));
  if (path !== rpcPath && !path.startsWith(`${rpcPath}/`)) return answerRoute(world, visit);
  const caller = callerOf(world, visit.headers);
  if (caller === undefined) return unauthorized;
  if (path === rpcPath) return answerJsonRpc(caller, String(visit.body));
  return answerService(caller, path.slice(rpcPath.length + 1), String(visit.body));
}

function visitOf(request: IncomingMessage, body: Buffer): Visit {
  const url = new URL(request.url ?? "/", `http://${request.headers.host ?? "localhost"}`);
  return { method: request.method ?? "GET", url, headers: request.headers, body };
}

/** Answers a request to the simulated world, whichever protocol it speaks. */
export async function answerRequest(world: World, request: IncomingMessage, response: ServerResponse): Promise<void> {
  let reply: Reply | undefined;
  try {
    reply = await answer(world, visitOf(request, await buffer(request)));
  } catch (error) {
    console.error(error);
    reply = { status: 500, json: { message: String(error) } };
  }
  if (reply === undefined) {
    request.socket.destroy();
    return;
  }
  if (reply.stream) return reply.stream(response);
  const { status = 200, type = reply.json === undefined ? "text/plain" : "application/json" } = reply;
  const date = new Date(world.now()).toUTCString();
  response.writeHead(status, { "Content-Type": type, "Cache-Control": "no-store", Date: date });
  response.end(reply.json === undefined ? reply.body : JSON.stringify(reply.json));
}

/** What serves a new WebSocket to this address; undefined when nobody does. */
export function socketServer(world: World, request: IncomingMessage): ((socket: WebSocket) => void) | undefined {
  const visit = visitOf(request, Buffer.alloc(0));
  if (visit.url.pathname === liveQueryPath) return (socket) => serveLiveQueries(socket, world);
  const serve = isOwnOrigin(request.headers) ? entryFor(sockets, visit.url.pathname) : undefined;
  return serve && ((socket) => serve(socket, visit, world));
}

/** For the server's console. */
export function loginList(world: World, address: URL): string {
  const people = world.staff.all().map((member) => `${member.name.padEnd(12)}${loginAddress(member, address)}`);
  return ["", `  Simulator: ${new URL("/simulator", address).href}`, ...people.map((line) => `    ${line}`), ""].join(
    "\n",
  );
}

/** What happens by itself while so many milliseconds pass. */
export function passTime(world: World, milliseconds: number): void {
  sendHeartbeats(world);
  orderByItself(world, milliseconds);
}
