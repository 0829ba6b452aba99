import { expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { acceptedIn, decideOrder } from "../sim/subjects/orders.ts";
import { UTCTime } from "../src/core/utcTime.ts";
import { owedKinds } from "../src/model/owedKinds.ts";
import { programIsOpen } from "./page.ts";
import { placePizzaAndCola, tickets } from "./steps.ts";
import { withTerminals } from "./terminal.ts";

test("what a closed program owes is done once, though its windows open together", () =>
  withTerminals(async ({ world, openAs, plugIn }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const first = await openAs("manager");
    const { staffId, fullName } = world.staff.all().find(({ name }) => name === "manager")!.info;
    const orders = Array.from({ length: 10 }, () =>
      decideOrder(world, placePizzaAndCola(world), {
        status: acceptedIn(world, 45),
        source: { tag: "VEK", vekConfirmationType: "Other", staffId, staffName: fullName, terminalId: undefined },
      }),
    );
    const owed = orders.map(({ id, confirmation }) => {
      const work = owedKinds.tickets.encode([confirmation!]);
      return [
        `${staffId}:tickets:${id}`,
        JSON.stringify({ id: `${id}`, since: UTCTime.encode(world.now()), work, over: [] }),
      ] as const;
    });
    await first.evaluate(async (texts) => {
      const opening = indexedDB.open("SharedTexts");
      await new Promise((resolve) => (opening.onsuccess = resolve));
      const change = opening.result.transaction("texts", "readwrite");
      for (const [key, text] of texts) change.objectStore("texts").put(text, key);
      await new Promise((resolve) => (change.oncomplete = resolve));
      opening.result.close();
    }, owed);
    const second = await first.context().newPage();
    await Promise.all([first.reload(), second.goto("/")]);
    await Promise.all([first, second].map(programIsOpen));
    const all = orders.map(({ id }) => id);
    const printed = (): readonly number[] => [...tickets(world, "kitchen")].sort((a, b) => a - b);
    await expect.poll(printed, { timeout: 10_000 }).toEqual(all);
    await new Promise((resolve) => setTimeout(resolve, 1000));
    expect(printed()).toEqual(all);
  }));
