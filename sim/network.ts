import { connect, createServer } from "node:net";
import type { AddressInfo, Socket } from "node:net";

/** How new connections fare: "mute" ones get the first answer and nothing after it, as if the way had changed. */
type Condition = "good" | "refusing" | "silent" | "mute";

/** For tests: the way from a terminal to a server, which can break. */
export async function openNetwork(serverUrl: string) {
  let port = new URL(serverUrl).port;
  let condition: Condition = "good";
  const ends = new Set<Socket>();
  const hold = (socket: Socket, other: () => Socket | undefined): void => {
    ends.add(socket);
    socket.on("error", () => {}); // the close that follows says enough
    socket.on("close", () => {
      ends.delete(socket);
      other()?.destroy();
    });
  };

  const entrance = createServer((near) => {
    if (condition === "refusing") return void near.destroy();
    let far: Socket | undefined;
    hold(near, () => far);
    if (condition === "silent") return;
    far = connect(Number(port), "127.0.0.1");
    hold(far, () => near);
    near.pipe(far);
    if (condition === "good") far.pipe(near);
    else far.once("data", (data) => near.write(data));
  });
  await new Promise<void>((resolve) => void entrance.listen(0, "127.0.0.1", resolve));

  return {
    url: `http://127.0.0.1:${(entrance.address() as AddressInfo).port}`,
    /** From now on connections fare like this; those that are open break, or fall silent too. */
    become(next: Condition): void {
      condition = next;
      if (next === "good") return;
      for (const socket of ends) {
        if (next === "refusing") socket.destroy();
        else socket.unpipe().pause();
      }
    },
    /** The server is another one now. */
    leadTo: (url: string): void => void (port = new URL(url).port),
    close(): Promise<void> {
      for (const socket of ends) socket.destroy();
      return new Promise((resolve) => void entrance.close(() => resolve()));
    },
  };
}
