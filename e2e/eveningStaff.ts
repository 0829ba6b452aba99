import type { Locator, Page } from "playwright";
import { expect } from "vitest";
import type { Device } from "../sim/printers/device.ts";
import { pick, randomNumbers } from "../sim/world.ts";
import type { Decision, Dice, Person, Workplace } from "./eveningActions.ts";
import type { Belief, Evening } from "./eveningTruths.ts";
import { dialog, go, programIsOpen, runDebugAction } from "./page.ts";
import { connectFiscalPrinter } from "./steps.ts";
import type { Terminals } from "./terminal.ts";

// Who is there in a random evening, and what they see.

/** Hears what staff read: messages, and dialogs that say something rather than ask. */
async function listen(page: Page, hear: (text: string) => void): Promise<void> {
  await page.exposeFunction("hear", hear);
  await page.addInitScript(() => {
    const { hear: tell } = window as unknown as { readonly hear: (text: string) => void };
    const textOf = (selector: string): string =>
      document.querySelector<HTMLElement>(selector)?.innerText.replace(/\s+/g, " ") ?? "";
    // The strip keeps its text when it closes, and may open with the same one again.
    document.addEventListener("MDCSnackbar:opening", () => tell(textOf(".mdc-snackbar__label")), true);
    let last = "";
    const look = (): void => {
      const text = textOf(".mdc-dialog--open .mdc-dialog__content:not(:has(input, .tilesgrid__tile))");
      if (text !== "" && text !== last) tell(text);
      last = text;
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

/** Closes what is still open on the screen, or has a printer try again. What staff were asked last, and leave, isn't done. */
export async function clearScreen({ notices }: Evening, { name: by, page }: Person, isAgain: boolean): Promise<void> {
  for (let i = 0; i < 10 && (await dialog(page).first().isVisible()); i++) {
    const again = dialog(page).getByText("Try again", { exact: true });
    if (isAgain && (await again.isVisible())) await again.click({ timeout: 1000 }).catch(() => {}); // it may close by itself
    else {
      notices.push({ by, text: "A question that was not answered", time: Date.now() });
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
  await clearScreen(evening, person, dice.random() < 0.5);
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
    const { about, answer, isSo, key, press: button, what } = deed();
    function decide(decision: Decision): Belief {
      const belief = { ...decision, by, time: Date.now(), wasSo: decision.isSo() };
      beliefs.push(belief);
      say(`${by} presses ${chosen}: ${decision.about}, ${decision.what}`);
      return belief;
    }
    const belief = decide({ about, isSo, what });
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
