import { connect, createServer } from "node:net";
import type { AddressInfo, Socket } from "node:net";

/** How long a terminal has nothing more to send before a round trip begins. */
const quietMs = 400;

/**
 * The way from a terminal to its server in round trips: what the terminal sends waits until it sends no more, then all of it
 * gets through at once. So their number doesn't depend on how fast the machine is.
 */
export async function openCountedWay(serverUrl: string) {
  const port = Number(new URL(serverUrl).port);
  const sockets = new Set<Socket>();
  const held: (() => void)[] = [];
  let count = { roundTrips: 0, bytes: 0 };
  let quiet: NodeJS.Timeout | undefined;

  function goOn(): void {
    if (held.length > 0) count.roundTrips++;
    for (const send of held.splice(0)) send();
  }
  function waitForQuiet(): void {
    clearTimeout(quiet);
    quiet = setTimeout(goOn, quietMs);
  }
  function endWith(socket: Socket, other: Socket): void {
    sockets.add(socket);
    socket.on("error", () => {}); // the close that follows says enough
    socket.on("close", () => {
      sockets.delete(socket);
      other.destroy();
    });
  }
  const entrance = createServer((near) => {
    const far = connect(port, "127.0.0.1");
    endWith(near, far);
    endWith(far, near);
    near.on("data", (data) => {
      held.push(() => far.write(data));
      waitForQuiet();
    });
    far.on("data", (data) => {
      count.bytes += data.length;
      near.write(data);
      waitForQuiet();
    });
  });
  await new Promise<void>((resolve) => void entrance.listen(0, "127.0.0.1", resolve));
  return {
    url: `http://localhost:${(entrance.address() as AddressInfo).port}/`,
    /** What has gone over the way since it was last asked for; `bytes` are those that the terminal got. */
    takeCount(): typeof count {
      const taken = count;
      count = { roundTrips: 0, bytes: 0 };
      return taken;
    },
    close(): Promise<void> {
      clearTimeout(quiet);
      for (const socket of sockets) socket.destroy();
      return new Promise((resolve) => void entrance.close(() => resolve()));
    },
  };
}
