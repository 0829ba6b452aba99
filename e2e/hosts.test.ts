import { expect, test } from "vitest";
import type { MobileDevice, PushMessage } from "../src/device/mobileDevice.ts";
import { commands } from "../sim/subjects.ts";
import type { Host } from "../sim/hosts/hostState.ts";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { openTerminal } from "./terminal.ts";

interface Terminal {
  readonly _mobileDevice?: MobileDevice;
  readonly pushed?: readonly PushMessage[];
}

type Way = "bluetooth" | "system" | "none";
const hosts: readonly (readonly [Host, Way, onPaper: readonly string[]])[] = [
  ["desktop", "system", ["2 x <p>Soup</p>"]],
  ["browser", "none", []],
  ["android", "bluetooth", ["Soup"]],
  ["ios", "bluetooth", ["Soup"]],
];

test.each(hosts)("the program runs in its host: %s", async (host, way, onPaper) => {
  const { world, page, close } = await openTerminal(`/?host=${host}`);
  const printer = await startEscPosPrinter(world, "bluetooth");
  try {
    await page.waitForFunction(() => (globalThis as Terminal)._mobileDevice !== undefined);
    const token = await page.evaluate(() => {
      const device = (globalThis as Terminal)._mobileDevice!;
      const pushed: PushMessage[] = [];
      Object.assign(globalThis, { pushed });
      device.onPushNotification((message) => pushed.push(message));
      return device.registerPushToken(new AbortController().signal);
    });
    expect(token).toMatch(/^simulated-/);
    commands["sendPush"]!.run(world, { sync: ["PrintJobs"] });
    const message = await page.waitForFunction(() => (globalThis as Terminal).pushed?.[0]);
    expect(await message.jsonValue()).toMatchObject({ payload: { sync: '["PrintJobs"]' } });

    await page.evaluate(async (kind) => {
      const { bluetooth, printSilent } = (globalThis as Terminal)._mobileDevice!;
      const { signal } = new AbortController();
      if (kind === "system") await printSilent({ printerName: undefined, html: "<p>Soup</p>", copies: 2 }, signal);
      if (kind !== "bluetooth") return;
      const [first] = await bluetooth.list(signal);
      await bluetooth.connect(first!.address, signal);
      await bluetooth.write(new TextEncoder().encode("Soup\n\x1bm"), signal);
      await bluetooth.disconnect(signal);
    }, way);
    const printouts = (): readonly string[] => [
      ...world.paper.system.map(({ html, copies }) => `${copies} x ${html}`),
      ...world.paper.bluetooth.map(({ text }) => text),
    ];
    await expect.poll(printouts).toEqual(onPaper);
  } finally {
    await close();
    await printer.close();
  }
});
