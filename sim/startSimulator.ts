import { createServer } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import type { PreviewServer } from "vite";
import * as simulator from "./simulator.ts";
import { connectSimulator } from "./vitePlugin.ts";
import type { World, WorldOptions } from "./world.ts";

export interface RunningSimulator {
  readonly world: World;
  /** Without a slash at the end. */
  readonly url: string;
  readonly close: () => Promise<void>;
}

/** For tests in Node: a world of its own on a free port, without the program. Given a world, it goes on with that one. */
export async function startSimulator(
  options: WorldOptions = {},
  world: World = simulator.createWorld(options),
): Promise<RunningSimulator> {
  const httpServer = createServer();
  const connections = new Set<Socket>();
  httpServer.on("connection", (socket: Socket) => {
    connections.add(socket);
    socket.on("close", () => connections.delete(socket));
  });
  const use = (handle: (...args: readonly unknown[]) => void) =>
    httpServer.on("request", (request, response) => handle(request, response, () => response.writeHead(404).end()));
  const middlewares = { use } as unknown as PreviewServer["middlewares"];
  connectSimulator({ middlewares, httpServer }, world, async () => simulator);
  await new Promise<void>((resolve) => void httpServer.listen(0, "127.0.0.1", resolve));
  const { port } = httpServer.address() as AddressInfo;
  const close = (): Promise<void> =>
    new Promise((resolve) => {
      httpServer.close(() => resolve());
      for (const socket of connections) socket.destroy();
    });
  return { world, url: `http://127.0.0.1:${port}`, close };
}
