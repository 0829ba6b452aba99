import { errorText } from "../core/errorText.ts";
import { abortable } from "../core/task.ts";
import { hostTimer, withTimeout } from "../core/timer.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { PlatformSocket } from "./hostGlobals.ts";

export interface TcpAddress {
  readonly host: string;
  readonly port: number;
}

/** An open connection, with the text that has come in and nobody has taken yet: one character a byte, its code the byte. */
export interface ReceiveBuffer {
  readonly socket: PlatformSocket;
  receivedData: string;
  hasClosed: boolean;
  /** Set by the one who waits for more, and called once. */
  wake: () => void;
}

type SocketState = "Closed" | "Opening" | "Opened" | "Closing";
const socketStates: readonly SocketState[] = ["Closed", "Opening", "Opened", "Closing"];

function socketState({ state }: PlatformSocket): SocketState {
  const name = socketStates[state];
  if (name === undefined) throw new Error(`invalid connection state: ${state}`);
  return name;
}

function newSocket(): ReceiveBuffer {
  if (hostGlobals.Socket === undefined) throw new Error("This device has no TCP sockets");
  const socket = new hostGlobals.Socket();
  const connection: ReceiveBuffer = { socket, receivedData: "", hasClosed: false, wake: () => {} };
  socket.onData = (data) => {
    const text = Array.from(data, (byte) => String.fromCharCode(byte)).join("");
    console.log(`Socket < ${text}`);
    connection.receivedData += text;
    connection.wake();
  };
  socket.onClose = (hadError) => {
    if (hadError) console.error("Socket: Connection closed with error");
    else console.info("Socket: Connection closed with success");
    connection.hasClosed = true;
    connection.wake();
  };
  socket.onError = (error) => console.error(`Socket: ${errorText(error)}`);
  return connection;
}

/** An early failure doesn't decide, the time limit does. */
function openConnection({ host, port }: TcpAddress, limit: number, signal: AbortSignal): Promise<ReceiveBuffer> {
  signal.throwIfAborted();
  const connection = newSocket();
  const { socket } = connection;
  const drop = (): void => socket.close(undefined, () => {});
  return new Promise((resolve, reject) => {
    let isWaiting = true;
    const end = (): void => {
      isWaiting = false;
      hostTimer.cancelTimeout(timeout);
      signal.removeEventListener("abort", cancel);
    };
    const giveUp = (reason: Error): void => {
      end();
      reject(reason);
      drop();
    };
    const cancel = (): void => giveUp(signal.reason as Error);
    const timeout = hostTimer.setTimeout(limit, () => giveUp(new Error("Connection timeout")));
    signal.addEventListener("abort", cancel);

    console.info(`Socket: Connecting to ${host} on port ${port}`);
    socket.open(
      host,
      port,
      () => {
        if (!isWaiting) return drop(); // a printer serves one connection: a forgotten one would block it
        console.info("Socket: Connected");
        end();
        resolve(connection);
      },
      (error) => console.error(`Socket: Failed to connect: "${errorText(error)}"`),
    );
  });
}

/** What has been written may take a while to go out; but a device that has gone would never let it end. */
async function closeSocket(socket: PlatformSocket): Promise<void> {
  const closing = new Promise<"closed">((resolve, reject) => {
    const state = socketState(socket);
    if (state !== "Opened" && state !== "Opening") return resolve("closed");
    socket.close(
      () => resolve("closed"),
      (error) => reject(new Error(errorText(error))),
    );
  });
  const { signal } = new AbortController(); // also after a kill
  if (!(await withTimeout(hostTimer, 30_000, () => closing, signal))) throw new Error("Disconnection timeout");
}

/** Connects within so many milliseconds, runs the action and closes the connection, however the action ends. */
export async function withSocketConnection<T>(
  { connectionTimeout, ...address }: TcpAddress & { readonly connectionTimeout: number },
  action: (connection: ReceiveBuffer, signal: AbortSignal) => T | Promise<T>,
  signal: AbortSignal,
): Promise<T> {
  const connection = await openConnection(address, connectionTimeout, signal);
  const { socket } = connection;
  let result: T;
  try {
    signal.throwIfAborted();
    const state = socketState(socket);
    if (state !== "Opened") throw new Error(`Socket expected to be open but it's ${state}`);
    result = await action(connection, signal);
  } catch (error) {
    await closeSocket(socket).catch((closing: unknown) => console.error("Socket: Failed to close", closing));
    throw error;
  }
  await closeSocket(socket);
  return result;
}

export const withTcpSocket = <T>(
  address: TcpAddress,
  action: (connection: ReceiveBuffer, signal: AbortSignal) => T | Promise<T>,
  signal: AbortSignal,
): Promise<T> => withSocketConnection({ ...address, connectionTimeout: 3000 }, action, signal);

const write = ({ socket }: ReceiveBuffer, bytes: Uint8Array, signal: AbortSignal): Promise<void> =>
  abortable(
    new Promise((resolve, reject) => {
      socket.write(bytes, resolve, (error) => reject(new Error(errorText(error))));
    }),
    signal,
  );

/** Sends the low eight bits of each character's code. */
export async function socketSendText(text: string, connection: ReceiveBuffer, signal: AbortSignal): Promise<void> {
  const bytes = Uint8Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
  try {
    await write(connection, bytes, signal);
  } catch (error) {
    console.error(`Socket: failed to send: ${text}, error: ${errorText(error)}`);
    throw error;
  }
  console.log(`Socket: > ${text}`);
}

export async function socketSendBytes(
  bytes: Uint8Array,
  connection: ReceiveBuffer,
  signal: AbortSignal,
): Promise<void> {
  try {
    await write(connection, bytes, signal);
  } catch (error) {
    console.error(`Socket: Failed to send: [binary buffer], error: ${errorText(error)}`);
    throw error;
  }
  console.log("Socket: > [binary buffer]");
}

/** Waits for the pattern, and takes what has come up to its end. Has no time limit, but fails when the connection ends. */
export async function socketReceiveUntil(
  pattern: string,
  connection: ReceiveBuffer,
  signal: AbortSignal,
): Promise<string> {
  for (;;) {
    const start = connection.receivedData.indexOf(pattern);
    if (start >= 0) {
      const end = start + pattern.length;
      const taken = connection.receivedData.slice(0, end);
      connection.receivedData = connection.receivedData.slice(end);
      return taken;
    }
    if (connection.hasClosed) throw new Error("The connection was closed before the reply");
    await abortable(new Promise<void>((resolve) => void (connection.wake = resolve)), signal);
  }
}
