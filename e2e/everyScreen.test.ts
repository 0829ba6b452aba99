import { mkdirSync, readFileSync } from "node:fs";
import type axe from "axe-core";
import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { staffInfoOf } from "../sim/world.ts";
import type { World } from "../sim/world.ts";
import { errorText } from "../src/core/errorText.ts";
import { PrinterId, StaffId } from "../src/model/ids.ts";
import { isAwaitingConfirmation } from "../src/model/orders/orderQuestions.ts";
import { everyRoute } from "../src/shell/routes/everyRoute.fixture.ts";
import type { Route } from "../src/shell/routes/route.ts";
import { toURL } from "../src/shell/routes/routeAddress.ts";
import { canAccessRoute } from "../src/shell/routes/routeRules.ts";
import { openTerminal } from "./terminal.ts";
import type { Terminal } from "./terminal.ts";

const folder = "node_modules/.cache/screens";
const axeSource = readFileSync("node_modules/axe-core/axe.min.js", "utf8");

let terminal: Terminal;
beforeAll(async () => {
  terminal = await openTerminal("/simulator");
});
afterAll(() => terminal.close());

/** Each screen in each form that the rules tell apart, with things of this world. */
function screens(world: World): ReadonlyMap<string, Route> {
  const { id: orderId } = world.orders
    .all()
    .find((order) => isAwaitingConfirmation(order) && order.restaurantId === sampleRestaurantId)!;
  const things: { readonly [label: string]: unknown } = {
    orderId,
    restaurantId: sampleRestaurantId,
    mRestaurantId: sampleRestaurantId,
    printerId: PrinterId(1),
    driverId: StaffId(5),
    staffId: StaffId(1),
    "DeliveryJobDetails.id": world.deliveryJobs.all().at(-1)!.deliveryJob.id,
    "TripDetails.id": world.trips.all().at(-1)!.id,
  };
  const named = Object.values(everyRoute).map((route) => {
    const thingOf = (label: string): unknown => things[`${route.tag}.${label}`] ?? things[label];
    const entries = Object.entries(route).map(([label, value]) => [label, value && (thingOf(label) ?? value)]);
    const mode = "mode" in route && typeof route.mode === "string" ? ` ${route.mode}` : "";
    return [route.tag + mode, Object.fromEntries(entries) as Route] as const;
  });
  return new Map(named);
}

/** Goes to the screen, waits until nothing is being loaded, and says what is wrong with it. */
async function examine(page: Page, route: Route): Promise<readonly string[]> {
  await page.evaluate(
    async (hash) => {
      if (window.location.hash === hash) return; // where this person has started
      const changed = new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
      window.location.hash = hash;
      await changed;
    },
    `#${toURL(route)}`,
  );
  await page.locator(".content-wrapper > *").first().waitFor();
  await page.locator(".loading-progress").waitFor({ state: "detached" });
  const found = await page.evaluate(async () => {
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    for (let i = 0; i < 2; i++) await frame(); // what depends on sizes follows the first drawing
    const { axe: tool } = globalThis as unknown as { readonly axe: typeof axe };
    const rules = { "meta-viewport": { enabled: false } }; // the page doesn't grow between hasty fingers
    const passing = { exclude: [".mdc-snackbar"] }; // is hard to read only while it fades
    const { violations } = await tool.run(passing, { resultTypes: ["violations"], rules });
    const { scrollWidth, clientWidth } = document.documentElement;
    return [
      ...(scrollWidth > clientWidth ? [`scrolls sideways: ${scrollWidth} px`] : []),
      ...violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(" ")}`)),
    ];
  });
  const place = new URL(page.url()).hash;
  return place.startsWith(`#${route.tag}`) ? found : [`leads to ${place}`, ...found];
}

const views = [360, 1280].flatMap((width) => ["en", "pl"].map((locale) => ({ width, locale })));
test.concurrent.each(views)(
  "every screen at $width px in $locale",
  async ({ width, locale }) => {
    const { world, openAs } = terminal;
    const pictures = `${folder}/${locale}-${width}`;
    mkdirSync(pictures, { recursive: true });
    const problems: string[] = [];
    let name = "The start";
    const pages = new Map<string, Page>();
    async function pageOf(route: Route): Promise<Page> {
      const person = world.staff.all().find((member) => canAccessRoute(staffInfoOf(world, member), route))!;
      const open = pages.get(person.name);
      if (open) return open;
      const page = await openAs(person.name, {
        locale,
        viewport: { width, height: width === 360 ? 740 : 800 },
        async prepare(made) {
          made.on("console", (line) => {
            if (line.type() === "error") problems.push(`${name}: console: ${line.text()}`);
          });
          made.on("pageerror", ({ message }) => problems.push(`${name}: ${message}`));
          await made.addInitScript({ content: axeSource });
        },
      });
      pages.set(person.name, page);
      return page;
    }
    for (const [shown, route] of screens(world)) {
      const page = await pageOf(route);
      name = shown;
      const found = await examine(page, route).catch((error: unknown) => [errorText(error)]);
      await page.screenshot({ path: `${pictures}/${shown}.png` });
      problems.push(...found.map((problem) => `${shown}: ${problem}`));
    }
    expect(problems).toEqual([]);
  },
  180_000,
);
