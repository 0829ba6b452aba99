import type { IncomingMessage } from "node:http";
import type { Plugin, PreviewServer, ViteDevServer } from "vite";
import { WebSocketServer } from "ws";
import type { World } from "./world.ts";

// An edit of whatever this file imports restarts the server and loses the world: of the simulator only types come in.
type Simulator = typeof import("./simulator.ts");

const paths = ["/api/", "/cms/", "/alert", "/simulator"];
const isForSimulator = ({ url = "" }: IncomingMessage): boolean => paths.some((path) => url.startsWith(path));
const step = 5000;

/** Puts the simulator in front of a server. `load` is asked at each request, so that edited code counts from then on. */
export function connectSimulator(
  server: Pick<ViteDevServer | PreviewServer, "middlewares" | "httpServer">,
  world: World,
  load: () => Promise<Simulator>,
): void {
  server.middlewares.use((request, response, next) => {
    if (!isForSimulator(request)) return next();
    load().then(({ answerRequest }) => answerRequest(world, request, response), next);
  });

  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: true }); // live data are large
  server.httpServer?.on("upgrade", (request, socket, head) => {
    if (!isForSimulator(request)) return;
    void load().then(({ socketServer }) => {
      const serve = socketServer(world, request);
      if (serve) sockets.handleUpgrade(request, socket, head, serve);
      else socket.destroy();
    });
  });

  let isDue = false;
  world.changes.listener = () => {
    if (isDue) return;
    isDue = true;
    // Behind the answer to the call that made the change.
    setTimeout(() => {
      isDue = false;
      void load().then(({ sendUpdates }) => sendUpdates(world));
    }, 5);
  };
  const clock = setInterval(() => {
    load().then(
      ({ passTime }) => passTime(world, step),
      () => undefined, // code that doesn't load is reported at the next request
    );
  }, step);
  server.httpServer?.on("close", () => {
    clearInterval(clock);
    for (const socket of sockets.clients) socket.terminate();
    for (const device of world.hardware.devices.values()) void device.close();
    world.hardware.relayParties?.close();
  });
}

/** The restaurant's world behind the program, for `npm start`. */
export const simulator = (): Plugin => ({
  name: "simulator",
  apply: "serve",
  async configureServer(server) {
    const load = () => server.ssrLoadModule("/sim/simulator.ts") as Promise<Simulator>;
    const { createWorld, loginList } = await load();
    const world = createWorld({ orderEvery: 180_000 });
    connectSimulator(server, world, load);
    // Not before: while a server restarts, the old one still has the ports. One at just any port is there for a picture.
    if (server.config.server.port !== 0) {
      server.httpServer?.once("listening", () => void load().then(({ startDevices }) => startDevices(world)));
    }
    const printUrls = server.printUrls.bind(server);
    server.printUrls = () => {
      printUrls();
      const [address] = server.resolvedUrls?.local ?? [];
      if (address !== undefined) console.log(loginList(world, new URL(address)));
    };
  },
  transformIndexHtml: () => [{ tag: "script", attrs: { src: "/simulator/config.js" }, injectTo: "head-prepend" }],
});
