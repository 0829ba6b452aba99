import { expect, test } from "vitest";
import * as icons from "../src/ui/icons.ts";
import { openTerminal, withTerminals } from "./terminal.ts";

test("the program's own icons come with its sheet; one from outside brings the whole font", () =>
  withTerminals(async ({ openAs }) => {
    const page = await openAs("waiter");
    const fontsFor = (shown: string): Promise<number> =>
      page.evaluate(async (characters) => {
        const icon = document.createElement("span");
        icon.className = "material-icons";
        icon.textContent = characters;
        document.body.append(icon);
        icon.getBoundingClientRect(); // lays the characters out, and so asks for their font
        await document.fonts.ready;
        return performance.getEntriesByType("resource").filter(({ name }) => name.includes("/material-icons")).length;
      }, shown);
    const own = Object.values(icons).flatMap((icon) =>
      typeof icon === "object" && icon.kind === "CodePoint" ? icon.value : [],
    );
    expect(await fontsFor(own.join(""))).toBe(0);
    expect(await fontsFor("\ue001")).toBe(1);
  }));

test("on a bad network the program starts all the same, whole and in its user's language", () =>
  withTerminals(async ({ openAs }) => {
    const failures = { "program-*.js": 2, "*.css": 2, "pl-*.js": 2 };
    const page = await openAs("waiter", {
      at: "Help",
      locale: "pl-PL",
      async prepare(one) {
        for (const [file, count] of Object.entries(failures)) {
          let tries = 0;
          await one.route(`**/${file}`, (route) => (++tries > count ? route.continue() : route.abort()));
        }
      },
    });
    await page.getByText("Zgłoś błąd").waitFor();
    await expect.poll(() => page.evaluate(() => getComputedStyle(document.body).margin)).toBe("0px"); // its sheets are there
  }));

test("a crash before the first screen is reported once, though its library comes later, and not at the first try", async () => {
  const { world, page, close } = await openTerminal("/simulator");
  const told = () => world.messages.map(({ text }) => text).filter((text) => text.includes("too early"));
  try {
    let tries = 0;
    await page.route("**/crashReportSdk-*.js", (route) => (tries++ === 0 ? route.abort() : route.continue()));
    await page.addInitScript(() =>
      addEventListener("DOMContentLoaded", () => {
        const crash = setInterval(() => {
          if (!document.querySelector("main")) return;
          clearInterval(crash);
          throw new Error("too early");
        });
      }),
    );
    await page.goto("/?environment=staging#Login?authCode=1002");
    await expect.poll(told, { timeout: 15_000 }).toEqual([expect.stringMatching(/ventarro_version: \d/)]);
    expect(tries).toBe(2);
  } finally {
    await close();
  }
});
