/*
 * Links the simulator's world with the pages open in it. Each page stays in the hardware's set
 * while its socket is open. What a page sends either changes the shared host state or is reported,
 * and a changed state goes back to all pages, the sender included. Pushes go out the same way,
 * narrowed down to pages by their token.
 */
import type { WebSocket } from "ws";
import type { TerminalId } from "../../src/model/ids.ts";
import type { OpenPage } from "../hardware.ts";
import type { Visit } from "../subject.ts";
import { report } from "../world.ts";
import type { World } from "../world.ts";
import { hosts } from "./hostState.ts";
import type { FromPage, HostState, SimulatedPush, ToPage } from "./hostState.ts";

type Choice = (page: OpenPage) => boolean;
const everyPage: Choice = () => true;

/** Tells the open pages something; gives their number. */
export function tellPages({ hardware }: World, message: ToPage, isMeant = everyPage): number {
  const meant = [...hardware.pages].filter(isMeant);
  for (const { socket } of meant) socket.send(JSON.stringify(message));
  return meant.length;
}

/** Changes how all simulated hosts are set up. */
export function changeHosts(world: World, change: Partial<HostState>): void {
  // The change is laid over the old state one level deep: a `bluetooth` in it replaces the whole
  // former `bluetooth`, so the sender has to include the faults that should remain.
  world.hostState = { ...world.hostState, ...change };
  tellPages(world, { tag: "State", state: world.hostState });
}

/** Keeps the line to the stand-in of a page's host. */
export function serveHostPage(socket: WebSocket, { url }: Visit, world: World): void {
  // A missing or unknown name counts as "browser".
  const host = hosts.find((name) => name === url.searchParams.get("host")) ?? "browser";
  const page: OpenPage = { socket, host, token: url.searchParams.get("token") ?? "" };
  const { pages } = world.hardware;
  pages.add(page);
  socket.on("close", () => pages.delete(page));
  socket.on("message", (data: Buffer) => {
    const message = JSON.parse(data.toString()) as FromPage;
    if (message.tag === "Change") changeHosts(world, message.change);
    else report(world, message.kind, message.text);
  });
  // A page that connects late or reloads would otherwise not know the state until the next change.
  socket.send(JSON.stringify({ tag: "State", state: world.hostState } satisfies ToPage));
}

let pushes = 0;
/**
 * The counter keeps ids apart when two pushes are made in the same millisecond.
 */
export const newPush = (data: SimulatedPush["data"], notification: SimulatedPush["notification"]): SimulatedPush => ({
  id: `simulated:${Date.now()}-${++pushes}`,
  data,
  notification,
});

/** Asks these terminals to load something anew, as the backend does. */
export function pushSync(world: World, kinds: readonly string[], isMeant: (terminal: TerminalId) => boolean): void {
  const registered = world.pushRegistrations
    .entries()
    .flatMap(([terminal, { fcmToken }]) => (isMeant(terminal) ? [fcmToken] : []));
  const push = newPush({ sync: JSON.stringify(kinds) }, null);
  tellPages(world, { tag: "Push", push }, ({ token }) => registered.includes(token));
}
