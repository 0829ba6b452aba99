import type { WebSocket } from "ws";
import type { Visit } from "../subject.ts";
import type { World } from "../world.ts";
import { NodeSocket } from "./nodeSocket.ts";

/** The address that a page wants: any, or that of one of the simulator's own devices. */
function addressOf({ url: { searchParams: query } }: Visit, { hardware }: World): readonly [string, number] {
  const device = query.get("device");
  if (device === null) return [query.get("host") ?? "", Number(query.get("port"))];
  return ["127.0.0.1", hardware.devices.get(device)?.port ?? 0];
}

/**
 * TCP for a page: a WebSocket for each connection. Binary frames are data. Text frames from here say "opened", "written"
 * after each frame of the page, or "error" with its text; the page's "end" says that it has written everything.
 */
export function serveTunnel(socket: WebSocket, visit: Visit, world: World): void {
  const tcp = new NodeSocket();
  const say = (text: string): void => {
    if (socket.readyState === socket.OPEN) socket.send(text);
  };
  const fail = (error: unknown): void => say(`error ${String(error)}`);
  tcp.onData = (data) => socket.send(data);
  tcp.onError = fail;
  tcp.onClose = (hadError) => socket.close(hadError ? 1011 : 1000);
  socket.on("message", (data: Buffer, isBinary) => {
    if (isBinary) tcp.write(new Uint8Array(data), () => say("written"), fail);
    else tcp.shutdownWrite(undefined, fail);
  });
  socket.on("close", () => tcp.close());
  const refuse = (error: unknown): void => {
    fail(error);
    socket.close();
  };
  try {
    tcp.open(...addressOf(visit, world), () => say("opened"), refuse);
  } catch (error) {
    refuse(error); // no port number
  }
}
