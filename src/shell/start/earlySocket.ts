import { liveQueryBase, liveQueryPath } from "../../backend/liveQueryProtocol.ts";
import { localStorageBackend } from "../../core/storage.ts";
import { hostTimer } from "../../core/timer.ts";
import { readAppConfig } from "../../device/appConfig.ts";
import { readAuthToken } from "./authToken.ts";

let early: WebSocket | undefined;

/** Where somebody is logged in, the connection for live data is opened while the program is still on its way. */
export function openSocketEarly(): void {
  if (readAuthToken(localStorageBackend()) === undefined) return;
  early = new WebSocket(liveQueryBase(readAppConfig().currentBackendUrl) + liveQueryPath);
  hostTimer.setTimeout(30_000, () => early?.close()); // an idle one may die without a word
}

/** Opens a socket. The first call gets the early one, if that leads to the same address and still lives. */
export function openSocket(address: string): WebSocket {
  const socket = early;
  early = undefined;
  if (socket?.url !== address || socket.readyState > WebSocket.OPEN) {
    socket?.close();
    return new WebSocket(address);
  }
  // Whoever gets it has yet to listen.
  if (socket.readyState === WebSocket.OPEN) queueMicrotask(() => socket.dispatchEvent(new Event("open")));
  return socket;
}
