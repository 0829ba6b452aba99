/*
 * Checks how a socket opened ahead of the session is handed over, with a fake WebSocket class that
 * puts each instance into a shared list in order of creation. The tests then read the list for
 * addresses and states. Page config and token are set before each test, because opening early
 * reads both.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { buildPageConfig } from "../../device/pageConfig.ts";
import { localStorageBackend } from "../../core/storage.ts";
import { removeAuthToken, writeAuthToken } from "./authToken.ts";
import { openSocket, openSocketEarly } from "./earlySocket.ts";

const address = "wss://vek.example.com/api/v1/vek/ws";
const page = globalThis as { config?: unknown };
const opened: FakeSocket[] = [];
class FakeSocket extends EventTarget {
  /**
   * openSocket compares with this through the stubbed global; were it undefined, the comparison
   * would be false and a closed socket would be handed on.
   */
  static readonly OPEN = 1;
  readyState = 0;
  readonly url: string;
  constructor(url: string) {
    super();
    this.url = url;
    opened.push(this);
  }
  close(): void {
    this.readyState = 3;
  }
}

beforeEach(() => {
  // Microtasks stay real, so the queued "open" event can arrive while the clock stands still.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  vi.stubGlobal("WebSocket", FakeSocket);
  page.config = buildPageConfig({ currentBackendUrl: "https://vek.example.com" }, () => undefined);
  writeAuthToken(localStorageBackend(), "t");
  opened.length = 0;
});
afterEach(() => {
  removeAuthToken(localStorageBackend());
  delete page.config;
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("the session gets the socket that was opened before it, and hears that it is open", async () => {
  openSocketEarly();
  opened[0]!.readyState = 1;
  const socket = openSocket(address);
  const heard = vi.fn<() => void>();
  socket.addEventListener("open", heard);
  await Promise.resolve();
  expect(heard).toHaveBeenCalledOnce();
  // Beyond the 30 seconds after which an untaken socket is closed; this one was taken.
  vi.advanceTimersByTime(60_000);
  expect(socket.readyState).toBe(1);
  openSocket(address); // after a lost connection
  expect(opened.map(({ url }) => url)).toEqual([address, address]);
});

test("without a login none is opened early; one that nobody takes, or that leads elsewhere, is closed", () => {
  openSocketEarly();
  vi.advanceTimersByTime(60_000);
  openSocket(address);
  openSocketEarly();
  openSocket("wss://other.example.com/");
  // The first is closed by the timer, so the second is new; the third leads elsewhere and is
  // closed for the fourth.
  expect(opened.map(({ readyState }) => readyState)).toEqual([3, 0, 3, 0]);
  removeAuthToken(localStorageBackend());
  openSocketEarly();
  expect(opened).toHaveLength(4);
});
