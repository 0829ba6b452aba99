import { withTcpSocket } from "./tcpSocket.ts";
import type { ReceiveBuffer, TcpAddress } from "./tcpSocket.ts";
import { inWindowTurn } from "./windowLocks.ts";

/**
 * Connects to a printer in the network, of whatever kind. It serves one connection: at noon many tickets wait for it here,
 * since at its door each would be given up after three seconds.
 */
export async function withPrinterConnection<T>(
  address: TcpAddress,
  action: (connection: ReceiveBuffer, signal: AbortSignal) => T | Promise<T>,
  signal: AbortSignal,
): Promise<T> {
  const results: T[] = [];
  const connect = (inTurn: AbortSignal): Promise<unknown> =>
    withTcpSocket(address, async (connection, running) => results.push(await action(connection, running)), inTurn);
  try {
    await inWindowTurn(`printer:${address.host}:${address.port}`, connect, signal);
  } catch (error) {
    if (results.length === 0) throw error;
    console.error(error); // only the connection didn't close well: what was printed is printed
  }
  return results[0] as T;
}
