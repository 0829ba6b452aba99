/*
 * Lets a page open WebSockets and WebSocket servers through this process: orders come from the
 * page as JSON text, and what happens to the sockets goes back as JSON events. Sockets that the
 * page connects and those that a server accepts land in the same map, so Send, Close and Terminate
 * reach both by number. When the page's connection closes, the servers and sockets still in the
 * maps are shut down.
 */
import { WebSocket, WebSocketServer } from "ws";
import { errorText } from "../../src/core/errorText.ts";
import type { Visit } from "../subject.ts";
import { report } from "../world.ts";
import type { World } from "../world.ts";
import type { WebSocketEvent, WebSocketOrder } from "./hostState.ts";

/** The desktop shell's WebSockets and servers for one page. They end with it. */
export function serveWebSockets(page: WebSocket, _: Visit, world: World): void {
  const sockets = new Map<number, WebSocket>();
  const servers = new Map<number, WebSocketServer>();
  const tell = (event: WebSocketEvent): void => {
    // Terminating the sockets at the end still fires their close handlers, so events for a page
    // that is gone have to be dropped here.
    if (page.readyState === page.OPEN) page.send(JSON.stringify(event));
  };

  function hold(id: number, socket: WebSocket): void {
    sockets.set(id, socket);
    socket.on("open", () => tell({ tag: "Open", socket: id }));
    socket.on("message", (data: Buffer, isBinary) =>
      tell({ tag: "Message", socket: id, text: data.toString(), isBinary }),
    );
    socket.on("error", (error) => tell({ tag: "Error", socket: id, message: errorText(error) }));
    socket.on("close", (code, reason) => {
      // Orders that come for this number from now on find no socket and do nothing.
      sockets.delete(id);
      tell({ tag: "Close", socket: id, code, reason: reason.toString() });
    });
  }

  // Counts down: the first accepted socket is -1, the next -2.
  let incoming = 0;
  function listen(id: number, host: string, port: number, isAgain = false): void {
    const server = new WebSocketServer({ host, port });
    servers.set(id, server);
    server.on("connection", (socket) => {
      hold(--incoming, socket); // numbers that no page gives
      tell({ tag: "Connection", server: id, socket: incoming });
    });
    server.on("error", (error) => {
      // Retries pass isAgain, so a port that stays taken is reported once and not every half
      // second.
      if (!isAgain) report(world, "Desktop shell", `can't listen: ${errorText(error)}`);
      // A page that is just being replaced may still have the port.
      setTimeout(() => servers.get(id) === server && listen(id, host, port, true), 500);
    });
  }
  function unlisten(id: number): void {
    const server = servers.get(id);
    // This also ends a pending retry, which listens again only while the map still holds its
    // server.
    servers.delete(id);
    server?.close();
  }

  function obey(order: WebSocketOrder): void {
    switch (order.tag) {
      case "Listen":
        return listen(order.server, order.host, order.port);
      case "Unlisten":
        return unlisten(order.server);
      case "Connect":
        return hold(order.socket, new WebSocket(order.url, { handshakeTimeout: order.handshakeTimeout ?? undefined }));
      case "Send":
        return sockets.get(order.socket)?.send(order.text, { binary: order.isBinary });
      case "Close":
        return sockets.get(order.socket)?.close(order.code, order.reason);
      case "Terminate":
        return sockets.get(order.socket)?.terminate();
    }
  }
  page.on("message", (data: Buffer) => obey(JSON.parse(data.toString()) as WebSocketOrder));
  page.on("close", () => {
    for (const id of servers.keys()) unlisten(id);
    for (const socket of sockets.values()) socket.terminate();
  });
}
