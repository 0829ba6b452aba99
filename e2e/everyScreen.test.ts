import { readFileSync } from "node:fs";
import type axe from "axe-core";
import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { createWorld } from "../sim/simulator.ts";
import { staffInfoOf } from "../sim/world.ts";
import type { World } from "../sim/world.ts";
import { dayOf } from "../src/core/day.ts";
import { errorText } from "../src/core/errorText.ts";
import { en } from "../src/i18n/tables/en.ts";
import { pl } from "../src/i18n/tables/pl.ts";
import { textsOf } from "../src/i18n/texts.ts";
import { PrinterId, StaffId } from "../src/model/ids.ts";
import { splitObstacle } from "../src/model/orders/changeObstacles.ts";
import { isAwaitingConfirmation } from "../src/model/orders/orderQuestions.ts";
import { hasDevelopmentFeature } from "../src/model/staff/permissions.ts";
import type { StaffInfo } from "../src/model/staff/staffInfo.ts";
import { everyRoute } from "../src/shell/routes/everyRoute.fixture.ts";
import type { Route, RouteName } from "../src/shell/routes/route.ts";
import { toURL } from "../src/shell/routes/routeAddress.ts";
import { canAccessRoute } from "../src/shell/routes/routeRules.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";

/** A folder for a picture of each screen, if somebody wants them. */
const pictures = process.env["PICTURES"];
const axeSource = readFileSync("node_modules/axe-core/axe.min.js", "utf8");

/** By rule and selector. */
const known = new Set([
  "heading-order: .s-content.u-base-padding:nth-child(1) > h3", // the help's texts bring their own headings
]);

/** An order may ring before anybody has touched the page, which the browser then keeps quiet. */
const untouched = /user (hasn't tapped|didn't interact)/;

// English

const wordsIn = (texts: Iterable<string>): ReadonlySet<string> =>
  new Set([...texts].flatMap((text) => text.toLowerCase().match(/\p{L}{3,}/gu) ?? []));
const polishWords = wordsIn(textsOf(pl).values());
const englishWords = new Set([...wordsIn(textsOf(en).values())].filter((word) => !polishWords.has(word)));
/** Of services, people and things, and a customer's note that tries to do harm. */
const ownNames = /Live Orders|Takeaway|Kitchen|Counter|\S+@\S+|<img.*/g;
/** Developers' own, and the licences as their authors wrote them. */
const englishScreens: ReadonlySet<RouteName> = new Set<RouteName>(["Sandbox", "Licenses"]);

let terminal: Terminals;
beforeAll(async () => {
  terminal = await openTerminals();
});
afterAll(() => terminal.close());

/** These open an order that was made at the till. */
const tillScreens = new Set(["EditDineInOrder", "EditOrder", "SplitOrder", "EditInvoice", "Change"]);

/** Each screen in each form, with things of this world. */
function screens(world: World): ReadonlyMap<string, Route> {
  const orders = world.orders.all();
  const waiting = orders.find((order) => isAwaitingConfirmation(order) && order.restaurantId === sampleRestaurantId)!;
  const atTable = orders.find(({ editable, invoiceInfo }) => editable && invoiceInfo)!;
  const unbilled = orders.find((order) => splitObstacle(order) === undefined)!;
  const today = dayOf(world.now());
  const things: { readonly [label: string]: unknown } = {
    printerId: PrinterId(1),
    driverId: StaffId(5),
    staffId: StaffId(1),
    from: today,
    to: today,
    day: today,
    deliveryJobs: [world.deliveryJobs.all().at(-1)!.deliveryJob.id],
    "DeliveryJobDetails.id": world.deliveryJobs.all().at(-1)!.deliveryJob.id,
    "TripDetails.id": world.trips.all().at(-1)!.id,
    printerType: "System",
  };
  function filled<T extends { readonly tag: string }>(form: T): T {
    const ofTill = form.tag === "SplitOrder" ? unbilled : atTable;
    const { id: orderId, restaurantId } = tillScreens.has(form.tag) ? ofTill : waiting;
    const all: typeof things = { ...things, orderId, restaurantId, mRestaurantId: restaurantId };
    const thingOf = (label: string): unknown => all[`${form.tag}.${label}`] ?? all[label];
    const entries = Object.entries(form).map(([label, value]: [string, unknown]) => [
      label,
      value && (thingOf(label) ?? (label === "mode" && typeof value === "object" ? filled(value as T) : value)),
    ]);
    return Object.fromEntries(entries) as T;
  }
  const named = new Map<string, Route>();
  for (const route of Object.values(everyRoute)) {
    const mode = "mode" in route ? ` ${typeof route.mode === "string" ? route.mode : route.mode.tag}` : "";
    const name = route.tag + mode;
    const number = [...named.keys()].filter((other) => other.split(", ")[0] === name).length;
    named.set(number === 0 ? name : `${name}, ${number + 1}`, filled(route));
  }
  return named;
}

/** Whether the person may open the screen, and has what it shows. */
function leadsTo(staff: StaffInfo, route: Route): boolean {
  const shown = "mode" in route && typeof route.mode === "object" ? route.mode : route;
  const isTheirs = !("orderId" in shown) || staff.restaurants.some(({ id }) => id === shown.restaurantId);
  const hasPrinter = !("printerId" in route && route.printerId) || hasDevelopmentFeature(staff, "PrinterManagement");
  return isTheirs && hasPrinter && canAccessRoute(staff, route);
}

/**
 * Runs in the page: the texts of which a part can't be seen, or that reach out of their button. A list may shorten what
 * somebody finds whole behind it.
 */
function cutTexts(): readonly string[] {
  const cut: string[] = [];
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    const shown = node.data.trim();
    const parent = node.parentElement!;
    if (shown === "" || parent.closest("[aria-hidden=true], script, style")) continue;
    if (!parent.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue;
    range.selectNodeContents(node);
    const text = range.getBoundingClientRect();
    for (let around: Element | null = parent; around && around !== document.body; around = around.parentElement) {
      const { overflowX, overflowY, position, textOverflow, webkitLineClamp, clipPath } = getComputedStyle(around);
      if (/auto|scroll/.test(overflowX + overflowY) || (webkitLineClamp !== "none" && around.tagName !== "H1")) break;
      const box = around.getBoundingClientRect();
      if (box.width < 2 || clipPath !== "none") break; // for screen readers
      const isButton = around.matches("button, .mdc-button");
      const mayShorten = textOverflow === "ellipsis" && !around.closest("button, .mdc-button, h1");
      const isWider = text.left < box.left - 1 || text.right > box.right + 1;
      const isHigher = text.top < box.top - 4 || text.bottom > box.bottom + 4;
      if (
        (isWider && !mayShorten && (isButton || overflowX !== "visible")) ||
        (isHigher && (isButton || overflowY !== "visible"))
      ) {
        cut.push(`cut off: ${shown}`);
        break;
      }
      if (mayShorten || position === "fixed") break;
    }
  }
  return cut;
}

/** Runs in the page. */
function dismissNotices(): void {
  const buttons = document.querySelectorAll<HTMLElement>(
    "[data-field-id$='.dismiss'], [data-field-id$='.handleLater']",
  );
  buttons.forEach((button) => button.click());
}

/** Runs in the page: goes to the screen, waits until nothing is being loaded, and tells where that is and what it shows. */
async function goTo(hash: string): Promise<{ readonly hash: string; readonly sight: string }> {
  const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  if (window.location.hash !== hash) {
    const changed = new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
    window.location.hash = hash;
    await changed;
  }
  const content = document.querySelector<HTMLElement>(".content-wrapper")!;
  const end = performance.now() + 10_000;
  const isThere = () => document.querySelector("h1") && !document.querySelector(".loading-progress");
  while (content.childElementCount === 0 || !isThere()) {
    if (performance.now() > end) throw new Error("is still being loaded after ten seconds");
    await frame();
  }
  for (let i = 0; i < 2; i++) await frame(); // what depends on sizes follows the first drawing
  const map = document.querySelector("canvas") ? "map" : "";
  return { hash: window.location.hash, sight: map + content.innerText.replaceAll(/\d+/g, "") };
}

const locales = ["en", "pl"];

/** Says what is wrong with the screen. */
async function examine(page: Page, route: Route, locale: string): Promise<readonly string[]> {
  const hasRules = locale === locales[0]; // they don't depend on the language, and take most of the time
  const { found, texts } = await page.evaluate(async (isRuled) => {
    const { axe: tool, cutTexts: findCut } = globalThis as unknown as PageTools;
    // Orders may be coming in. Their banner lets the keyboard scroll it as it is drawn: the look comes right after that, before
    // any further news.
    await new Promise((resolve) => requestAnimationFrame(resolve));
    await scheduler.postTask(() => {}, { priority: "user-blocking" });
    const rules = { "meta-viewport": { enabled: false } }; // the page doesn't grow between hasty fingers
    const passing = { exclude: [".mdc-snackbar"] }; // is hard to read only while it fades
    const preload = { assets: ["media"] }; // without its copy of the sheets, which takes as long as all rules together
    const options = { resultTypes: ["violations" as const], rules, preload };
    const violations = isRuled ? (await tool.run(passing, options)).violations : [];
    const { scrollWidth, clientWidth } = document.documentElement;
    const labels = [...document.querySelectorAll("[aria-label], [title], [placeholder]")].flatMap((element) =>
      ["aria-label", "title", "placeholder"].map((name) => element.getAttribute(name) ?? ""),
    );
    return {
      found: [
        ...(scrollWidth > clientWidth ? [`scrolls sideways: ${scrollWidth} px`] : []),
        ...violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(" ")}`)),
        ...findCut(),
      ],
      texts: [document.body.innerText, ...labels],
    };
  }, hasRules);
  const isPolish = locale === "pl" && !englishScreens.has(route.tag);
  const english = isPolish
    ? [...wordsIn(texts.map((text) => text.replaceAll(ownNames, "")))].filter((word) => englishWords.has(word))
    : [];
  return [...found, ...english.map((word) => `English: ${word}`)];
}
interface PageTools {
  readonly axe: typeof axe;
  readonly cutTexts: typeof cutTexts;
}

const sizes = [
  { width: 1280, height: 800 },
  { width: 360, height: 740 },
];
/** What somebody has seen just so isn't examined again. */
const seen = new Set<string>();

const people = createWorld().staff.all();
test.concurrent.each(people)(
  "every screen that $name may see, wide and narrow, in two languages",
  async (person) => {
    const { world, openAs } = terminal;
    const problems = new Set<string>();
    /** Where this person was the first, in English. In the next language the others would see the same once more. */
    const own = new Set<string>();

    async function visitAll(locale: string): Promise<void> {
      let place = "The start";
      const note = (problem: string): void => {
        if (!known.has(problem)) problems.add(`${place}: ${problem}`);
      };
      const page = await openAs(person.name, {
        locale,
        hasMap: person.name === "manager",
        async prepare(made) {
          made.on("console", (line) => {
            if (line.type() === "error" && !untouched.test(line.text())) note(`console: ${line.text()}`);
          });
          made.on("pageerror", ({ message }) => note(message));
          await made.addInitScript({ content: `${axeSource}; globalThis.cutTexts = ${cutTexts.toString()}` });
        },
      });
      for (const size of sizes) {
        const { width } = size;
        await page.setViewportSize(size);
        const all = [...screens(world)];
        const start = Math.floor((people.indexOf(person) / people.length) * all.length);
        // Everybody begins elsewhere: so they share what nobody has seen yet.
        for (const [shown, route] of [...all.slice(start), ...all.slice(0, start)]) {
          place = `${shown}, ${width} px, ${locale}`;
          if (!leadsTo(staffInfoOf(world, person), route) || (locale !== "en" && !own.has(`${width} ${shown}`)))
            continue;
          try {
            const { hash, sight } = await page.evaluate(goTo, `#${toURL(route)}`);
            if (!hash.startsWith(`#${route.tag}`)) note(`leads to ${hash}`);
            const key = `${place} ${sight}`;
            if (seen.has(key)) continue;
            seen.add(key);
            own.add(`${width} ${shown}`);
            (await examine(page, route, locale)).forEach(note);
          } catch (error) {
            note(errorText(error));
          }
          if (pictures) await page.screenshot({ path: `${pictures}/${locale}-${width}/${shown} (${person.name}).png` });
          // Notices would hide the next screens, on which they'd stand as well.
          await page.evaluate(dismissNotices);
        }
      }
      await page.context().close();
    }
    for (const locale of locales) await visitAll(locale);
    expect([...problems]).toEqual([]);
  },
  360_000,
);
