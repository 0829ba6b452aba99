import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hostGlobals } from "./hostGlobals.ts";
import type { SocketAPI, SocketDescriptor } from "./hostGlobals.ts";
import { installSocketShim } from "./socketShim.ts";

const descriptor = {} as SocketDescriptor;
let opened: Parameters<SocketAPI["open"]> | undefined;
const close = vi.fn<SocketAPI["close"]>();
const api: SocketAPI = {
  open(...given) {
    opened = given;
    return descriptor;
  },
  write: () => {},
  shutdownWrite: () => {},
  close,
};
beforeEach(() => installSocketShim(api));
afterEach(() => {
  close.mockReset();
  delete hostGlobals.Socket;
});

test("The state follows what the shell reports", () => {
  const socket = new hostGlobals.Socket!();
  const log: unknown[] = [];
  const note = (what: string) => (value?: unknown) => void log.push([what, socket.state, value]);
  socket.close(note("closed"));
  socket.open("printer", 9100, note("opened"));
  const [host, port, success, , onData, onClose] = opened!;
  onData(Uint8Array.of(1)); // nobody listens yet
  socket.onData = note("data");
  socket.onClose = note("ended");
  expect([host, port, socket.state]).toEqual(["printer", 9100, 1]);
  socket.open("printer", 9100, undefined, note("refused"));
  success();
  onData(Uint8Array.of(2));
  socket.close();
  expect([socket.state, close.mock.calls[0]?.[0]]).toEqual([3, descriptor]);
  onClose(false);
  expect(log).toEqual([
    ["closed", 0, undefined],
    ["refused", 1, "Socket already opened"],
    ["opened", 2, undefined],
    ["data", 2, Uint8Array.of(2)],
    ["ended", 0, false],
  ]);
  expect(close).toHaveBeenCalledOnce();
});

test("A socket that can't open is closed again, and the states have names", () => {
  const socket = new hostGlobals.Socket!();
  const failed = vi.fn<(error: unknown) => void>();
  socket.open("printer", 9100, undefined, failed);
  opened![3]("refused");
  expect([socket.state, failed.mock.calls]).toEqual([0, [["refused"]]]);
  const { State } = hostGlobals.Socket as unknown as { State: { [state: string]: unknown } };
  expect([State[2], State["OPENED"]]).toEqual(["OPENED", 2]);
});
