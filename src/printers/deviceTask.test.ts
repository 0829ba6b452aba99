import { afterEach, expect, test, vi } from "vitest";
import { hostGlobals } from "../device/hostGlobals.ts";
import type { PlatformSocket } from "../device/hostGlobals.ts";
import { runDeviceTask } from "./deviceTask.ts";

afterEach(() => {
  delete hostGlobals.Socket;
});

/** Opens at once, but the device is gone when it shall close. */
class AbandonedSocket implements PlatformSocket {
  state = 0;
  open(_host: string, _port: number, success?: () => void): void {
    this.state = 2;
    success?.();
  }
  write(): void {}
  shutdownWrite(): void {}
  close(_success?: () => void, failure?: (error: unknown) => void): void {
    failure?.("Broken pipe");
  }
}

test("what has been printed is no failure, however the connection ends", async () => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  hostGlobals.Socket = AbandonedSocket;
  const { signal } = new AbortController();
  const run = (task: () => Promise<string>) => runDeviceTask({ host: "printer", port: 1 }, () => {}, task, signal);
  expect(await run(async () => "printed")).toEqual({ ok: true, value: "printed" });
  await expect(run(() => Promise.reject(new Error("Connection error")))).rejects.toThrow("Connection error");
});
