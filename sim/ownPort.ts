import { createServer } from "node:net";

/**
 * A free port on this machine that stays so while nobody listens there. The system gives those that it chooses itself to any
 * connection that goes out, and whoever comes back to one may find it taken.
 */
export async function ownPort(): Promise<number> {
  const port = 12_000 + Math.floor(Math.random() * 20_000);
  const server = createServer();
  const isFree = await new Promise<boolean>((resolve) => {
    server.once("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });
  return isFree ? port : ownPort();
}
