import type { Locator, Page } from "playwright";
import { expect } from "vitest";
import type { Device } from "../sim/printers/device.ts";
import { pick, randomNumbers } from "../sim/world.ts";
import { dishTile } from "./eveningActions.ts";
import type { Decision, Dice, Person, Workplace } from "./eveningActions.ts";
import type { Belief, Evening } from "./eveningTruths.ts";
import { byId, dialog, go, programIsOpen, runDebugAction } from "./page.ts";
import { connectFiscalPrinter } from "./steps.ts";
import type { Terminals } from "./terminal.ts";

// Who is there in a random evening, and what they see.

/** Hears what staff read: messages, and dialogs that say something rather than ask. */
async function listen(page: Page, hear: (text: string) => void): Promise<void> {
  await page.exposeFunction("hear", hear);
  await page.addInitScript(() => {
    const { hear: tell } = window as unknown as { readonly hear: (text: string) => void };
    const textOf = (element: HTMLElement | null | undefined): string => element?.innerText.replace(/\s+/g, " ") ?? "";
    // The strip keeps its text when it closes, and may open with the same one again.
    const hearStrip = (): void => tell(textOf(document.querySelector<HTMLElement>(".mdc-snackbar__label")));
    document.addEventListener("MDCSnackbar:opening", hearStrip, true);
    let before: readonly string[] = [];
    const look = (): void => {
      const told = ".mdc-dialog--open .mdc-dialog__content:not(:has(input, .tilesgrid__tile))";
      const texts = [...document.querySelectorAll<HTMLElement>(told)].map((content) => {
        const title = content.closest(".mdc-dialog")!.querySelector<HTMLElement>(".mdc-dialog__title");
        return `${textOf(content)} ${textOf(title)}`.trim();
      });
      for (const text of texts) if (text !== "" && !before.includes(text)) tell(text);
      before = texts;
    };
    new MutationObserver(look).observe(document, {
      attributeFilter: ["class"],
      characterData: true,
      childList: true,
      subtree: true,
    });
  });
}

export async function openStaff({ openAs }: Terminals, fiscal: Device, hear: (by: string, text: string) => void) {
  async function prepare(name: string, page: Page): Promise<void> {
    page.setDefaultTimeout(40_000); // nine windows start at once
    await page.clock.install(); // a minute without network needn't take one
    await listen(page, (text) => hear(name, text));
  }
  const viewport = { width: 1024, height: 800 };
  const come = async (name: string, home: string, dish = "") => {
    const page = await openAs(name, { at: home, viewport, prepare: (one) => prepare(name, one) });
    return { name, page, dish, home };
  };
  async function comeToTill(name: string, dish: string) {
    const person = await come(name, "Settings", dish);
    await connectFiscalPrinter(person.page, "ElZab", fiscal.port);
    await person.page.getByText("Automatic receipt printing").click();
    return { ...person, home: "CurrentOrders" };
  }
  async function openSecond(first: Person & { readonly home: string }, dish = "") {
    const [name, page] = [`${first.name} 2`, await first.page.context().newPage()];
    await prepare(name, page);
    await page.goto("/");
    await programIsOpen(page);
    return { ...first, name, page, dish };
  }
  const [manager, admin, waiter, cook, dispatcher, driver, courier] = await Promise.all([
    comeToTill("manager", "Tiramisu"),
    come("admin", "CurrentOrders", "Panna cotta"),
    comeToTill("waiter", "Lasagne"),
    come("cook", "Kitchen"),
    come("dispatcher", "DeliveryJobs?mode=AssignedJobs"),
    come("driver", "Trips?mode=MyTrips"),
    come("courier", "Trips?mode=MyTrips"),
  ]);
  const [manager2, cook2] = await Promise.all([openSecond(manager, "Penne Arrabbiata"), openSecond(cook)]);
  return { manager, manager2, admin, waiter, cook, cook2, dispatcher, driver, courier };
}

const backToIt = (page: Page) => dialog(page).getByText("Back to it", { exact: true }).first();
/** Goes back to an order that the till couldn't place: it is accepted again, perhaps with one more of a dish, or rejected. */
async function seeToOrder({ beliefs, say }: Evening, dice: Dice, { name: by, page }: Person): Promise<void> {
  const box = dialog(page).filter({ has: page.getByText("Back to it", { exact: true }) });
  const place = (await box.locator(".mdc-dialog__title").innerText()).toLowerCase();
  const address = page.url();
  await backToIt(page).click();
  await page.waitForURL(({ href }) => href !== address);
  await page.waitForTimeout(300);
  const lines = page.locator(".cart .cart-line__name");
  await lines.first().waitFor();
  const dishes = [...new Set(await lines.allInnerTexts())];
  const takeBack = (dish: string) => {
    const known = beliefs.map(({ about }) => about).lastIndexOf(`${dish} at ${place}`);
    return known < 0 ? [] : beliefs.splice(known, 1);
  };
  const reject = page.locator("footer").getByText("Reject"); // what is placed already isn't rejected, but left as it was
  const luck = (await reject.isVisible()) ? dice.random() : 1;
  if (luck < 0.2) {
    await reject.click();
    await byId(page, "ClearOrderConfirmation.confirmClear").click();
    dishes.forEach(takeBack);
    return say(`${by} rejects ${dishes.join()} at ${place}`);
  }
  const [more] = luck < 0.5 ? takeBack(dishes[0]!) : [];
  if (more) {
    await dishTile(page, dishes[0]!).click();
    const portions = { ...more.portions!, added: more.portions!.added + 1 };
    beliefs.push({ ...more, portions });
  }
  await byId(page, "NewOrder.accept").click();
  say(`${by} accepts again: ${dishes.join()} at ${place}${more ? ", one more of the first" : ""}`);
}
/** Sees to what is still open on the screen, or has it tried again. What staff were asked last, and leave, isn't done. */
export async function clearScreen(evening: Evening, dice: Dice, person: Person): Promise<void> {
  const { name: by, page } = person;
  const isAgain = dice.random() > 0.5;
  function leaveQuestion(): void {
    const asked = evening.beliefs.filter((one) => one.by === by).at(-1)?.time ?? Date.now(); // perhaps a while ago
    evening.notices.push({ by, text: "A question that was not answered", time: asked + 1 });
  }
  if (await dialog(page).getByText("Print receipt?").first().isVisible()) leaveQuestion(); // another box may lead away from it
  for (let i = 0; i < 10 && (await dialog(page).first().isVisible()); i++) {
    const again = dialog(page).getByText("Try again", { exact: true }).first();
    if (isAgain && i < 3 && (await again.isVisible())) await again.click({ timeout: 1000 }).catch(() => {}); // it may close by itself
    else if (await backToIt(page).isVisible()) {
      await seeToOrder(evening, dice, person).catch((error) => evening.say(`${by} is kept from it: ${error}`));
    } else {
      leaveQuestion();
      await page.keyboard.press("Escape");
    }
    await page.waitForTimeout(200);
  }
}

/** Dice of their own for what happens at the same time, or it would depend on who is faster. */
export const throwNew = ({ random }: Dice): Dice => ({ random: randomNumbers(Math.floor(random() * 2 ** 31)) });

async function pressKey(button: Locator, key: string): Promise<void> {
  await button.focus();
  const isReached = await button.evaluate((shown) => shown === document.activeElement);
  if (!isReached) throw new Error("A message has come in between, and would get the key");
  await button.press(key);
}
/** Goes to the thing and up to the last press of something that is offered there. */
async function prepare<T>(evening: Evening, dice: Dice, person: Person, { actions, open }: Workplace<T>, thing: T) {
  const { beliefs, notices, say, world } = evening;
  const { name: by, page } = person;
  await clearScreen(evening, dice, person);
  await open(page, thing);
  await page.waitForTimeout(300);
  const offered: string[] = [];
  for (const [action, { offer }] of Object.entries(actions)) {
    if ((await offer(page, thing).count()) > 0) offered.push(action);
  }
  if (offered.length === 0) return undefined;
  const chosen = pick(dice, offered);
  const { offer, start } = actions[chosen]!;
  const deed = await start({ ...person, world, dice, button: offer(page, thing) }, thing);

  async function press(): Promise<void> {
    await page.waitForTimeout(dice.random() * 500);
    const { answer, key, press: button, ...decision } = deed();
    function decide(decided: Decision): Belief {
      const belief = { ...decided, by, time: Date.now(), wasSo: decided.isSo() };
      beliefs.push(belief);
      say(`${by} presses ${chosen}: ${decided.about}, ${decided.what}`);
      return belief;
    }
    const belief = decide(decision);
    try {
      if (key) await pressKey(button, key);
      else await button.click();
    } catch (error) {
      beliefs.splice(beliefs.indexOf(belief), 1);
      throw error;
    }
    await answer?.(decide);
    if (dice.random() > 0.1) return;
    await page.waitForTimeout(dice.random() * 1000);
    await page.reload();
    await programIsOpen(page);
    notices.push({ by, text: "Looks again", time: Date.now() });
    say(`${by} has started anew`);
  }
  return press;
}
/** Each does something with it, within the same half second. */
export async function together<T>(
  evening: Evening,
  dice: Dice,
  people: readonly Person[],
  place: Workplace<T>,
  thing: T,
): Promise<void> {
  /** A colleague may have been faster, and what was offered is gone. */
  async function orGiveUp<R>({ name }: Person, attempt: Promise<R>): Promise<R | undefined> {
    try {
      return await attempt;
    } catch (error) {
      evening.say(`${name} gives up: ${String(error).slice(0, 300)}`);
      return undefined;
    }
  }
  const presses = await Promise.all(
    people.map((one) => orGiveUp(one, prepare(evening, throwNew(dice), one, place, thing))),
  );
  await Promise.all(people.map(async (one, i) => presses[i] && orGiveUp(one, presses[i]())));
}

/** What the screen says, but for the minutes that pass and, should it be midnight, the dates. */
async function read(page: Page): Promise<string> {
  await page.evaluate(() => {
    const all = new CSSStyleSheet(); // else what is far below has no text
    all.replaceSync("* { content-visibility: visible !important }");
    document.adoptedStyleSheets = [all];
  });
  const text = await page.locator("main").first().innerText();
  return text.replace(/-?\d+ min\.?/g, "… min.").replace(/\d\d\.\d\d\.\d{4}\s?/g, "");
}
/** A terminal started anew has everything from the backend. */
export async function staleText({ home, name, page }: Person & { readonly home: string }): Promise<readonly string[]> {
  await go(page, home);
  await runDebugAction(page, "syncNow"); // by itself it looks for deliveries four times a minute
  await page.waitForTimeout(500);
  const before = await read(page);
  await page.reload();
  await programIsOpen(page);
  try {
    await expect.poll(() => read(page), { timeout: 40_000 }).toBe(before);
    return [];
  } catch {
    return [`${name} sees\n${before}\nand after a new start\n${await read(page)}`];
  }
}
