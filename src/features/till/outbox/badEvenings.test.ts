import { setMaxListeners } from "node:events";
import { beforeAll, expect, test, vi } from "vitest";
import { randomNumbers } from "../../../../sim/world.ts";
import { replaceReport } from "../../../core/uncaught.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import type { Message } from "../../../ui/messageBox.ts";
import { dishesIn, openRestaurant } from "./badEvening.fixture.ts";
import type { Dish, Fate, Restaurant, Terminal, TillWindow } from "./badEvening.fixture.ts";

// Staff take orders at the tables, while calls, answers, live data and tickets come late or get lost. At the end each dish that they
// have accepted must be there once, and the kitchen must cook it once, unless they have read that it may be otherwise.
// `SEEDS=20000 npm test -- badEvenings` plays as many evenings, `SEED=17 SEEDS=1` that one; a bad one is shown without all that it
// doesn't need.

const second = 1000;

interface Evening extends Restaurant {
  /** Its network and its printer fail. Staff work in its first window, and others look on. */
  readonly terminal: Terminal;
  windows: readonly TillWindow[];
  /** At a terminal where all goes well. */
  readonly colleague: TillWindow;
  /** Whether staff want a dish. Undefined: they know that it may be there or not. */
  readonly wanted: Map<Dish, boolean | undefined>;
  /** Orders of which the kitchen may have other dishes, and staff know. */
  readonly told: Set<OrderId>;
  readonly wrong: string[];
}

// What staff do, and what they know then

function goToTable({ note }: Evening, { name, open, orders }: TillWindow, number: number): void {
  const dineInLocation = { tag: "Table", number } as const;
  const there = orders.read().filter(({ fulfillmentMethod: method, invalidation }) => {
    const location = method.tag === "DineIn" ? method.location : undefined;
    return !invalidation && location?.tag === "Table" && location.number === number;
  });
  if (there.length > 1) return; // they wait until one of them goes
  note(`${name}: staff go to table ${number}`);
  open(there[0] ? { orderId: there[0].id } : { dineInLocation });
}

function accept({ cartOf, note, wanted }: Evening, { name, screen }: TillWindow, change?: "more" | "less"): void {
  if (!screen().isReady()) return;
  let dishes = dishesIn(screen().draft());
  for (const dish of dishes) if (!wanted.get(dish)) wanted.set(dish, undefined); // somebody had taken it away
  if (change === "more") dishes = [`${wanted.size + 1}`, ...dishes];
  const [last, ...others] = dishes;
  if (last === undefined) return;
  const isLess = change === "less" && others.length > 0;
  if (isLess) dishes = others;
  if (change) wanted.set(last, !isLess);
  note(`${name}: staff accept ${dishes.join()}`);
  screen().accept(cartOf(dishes));
}

function reject({ note, orders, wanted }: Evening, { name, screen }: TillWindow): void {
  const outgoing = screen().outgoing();
  if (!screen().isReady() || !outgoing) return screen().leave();
  const { attempts, edited } = outgoing;
  const placed = [...orders.values()].flatMap(({ ever }) => ever);
  const dishes = dishesIn(screen().draft());
  note(`${name}: staff reject ${dishes.join()}`);
  for (const dish of dishes) if (!placed.includes(dish)) wanted.set(dish, attempts.length > 0 ? undefined : false);
  for (const dish of dishesIn(edited?.draft)) wanted.set(dish, undefined);
  screen().reject();
}

const leave = (_: Evening, { screen }: TillWindow): void => screen().leave();

/** They do what the box says. */
function answer(evening: Evening, window: TillWindow, box: Message, triesAgain: boolean): void {
  const { cancel, clock, note, orders, told, wanted, wrong } = evening;
  const says = (key: PlainKey): boolean => box.message.includes(translateText(key));
  note(`${window.name}: staff answer "${box.title ?? ""}: ${box.message}"`);
  const id = OrderId(Number(/\d+$/.exec(box.title ?? "")?.[0]));
  if (says("views.newOrder.placedTwice")) cancel(id);
  if (says("views.newOrder.placedTwice") || says("views.newOrder.changeUndone")) {
    told.add(id);
    for (const dish of orders.get(id)!.ever) wanted.set(dish, undefined);
  }
  if (says("views.newOrder.notSent")) {
    const isMeant = ({ edited, label, state }: OutgoingOrder): boolean =>
      label === box.title && state.tag === "Returned" && !edited;
    const [order] = [...window.outbox.orders.read().values()].filter(isMeant);
    const isLate = clock.now() - 11 * second; // another window may just have sent it
    const there = [...orders.values()].flatMap(({ ever, info }) => (info.updatedAt < isLate ? ever : []));
    const dishes = dishesIn(order?.request.checkoutRequest.draft);
    if (order && dishes.every((dish) => there.includes(dish)))
      wrong.push(`Staff read that ${dishes.join()} isn't there`);
  }
  window.dismiss(box);
  if (triesAgain && box.mAction) box.mAction.action();
  else box.closed?.();
}

// What happens. Left out is what takes three unlikely things at once: a colleague cancels an order that has no answer yet, or staff
// change one order in two windows of a terminal within seconds.

type Dice = (sides: number) => number;
const fates: readonly ((dice: Dice) => Fate)[] = [
  (dice) => ({ arrivals: [], answer: 20 + dice(30 * second), says: "lost" }),
  (dice) => ({ arrivals: [20], answer: 40 + dice(30 * second), says: "lost" }),
  (dice) => ({ arrivals: [20 + dice(60 * second)], answer: 40 + dice(10 * second), says: "lost" }),
  (dice) => ({ arrivals: [20 + dice(20 * second)], answer: undefined }),
  () => ({ arrivals: [], answer: undefined }),
  (dice) => ({ arrivals: [20], answer: 40 + dice(40 * second) }),
  (dice) => ({ arrivals: [20, 40 + dice(10 * second)], answer: 50 + 10 * second }),
  () => ({ arrivals: [20], answer: 40, says: "error" }),
  () => ({ arrivals: [], answer: 40, says: "refused" }),
];
type Step = (evening: Evening, dice: Dice) => unknown;
const atTill =
  (act: (evening: Evening, window: TillWindow, dice: Dice) => void): Step =>
  (evening, dice) => {
    const window = dice(5) === 0 ? evening.colleague : evening.windows[0];
    const box = window?.box();
    if (!window) void openWindow(evening);
    else if (box) answer(evening, window, box, dice(2) === 0);
    else if (window.screen().isReady() || act === leave) act(evening, window, dice);
    else goToTable(evening, window, dice(3));
  };
async function openWindow(evening: Evening): Promise<void> {
  const window = await evening.openWindow("AB"[evening.windows.length]!, evening.terminal);
  evening.windows = [...evening.windows, window];
}
const steps = {
  acceptMore: atTill((evening, window) => accept(evening, window, "more")),
  acceptLess: atTill((evening, window) => accept(evening, window, "less")),
  acceptAgain: atTill((evening, window) => accept(evening, window)),
  leave: atTill(leave),
  reject: atTill(reject),
  openWindow: (evening) => evening.windows.length < 2 && openWindow(evening),
  closeWindow(evening) {
    const [first, ...others] = evening.windows;
    if (!first || first.box()) return; // nobody closes a box unread
    first.close();
    evening.windows = others;
  },
  badCall: ({ terminal: { faults } }, dice) => faults.fates.push(fates[dice(fates.length)]!(dice)),
  outage: ({ clock, terminal: { faults } }, dice) => (faults.offlineUntil = clock.now() + dice(90 * second)),
  slowNews: ({ terminal: { faults } }, dice) => (faults.lag = dice(2) === 0 ? 50 : dice(20 * second)),
  slowPrinter: ({ terminal: { faults } }, dice) => (faults.printing = dice(2) === 0 ? 100 : dice(30 * second)),
  noPaper: ({ terminal: { faults } }) => faults.withoutPaper++,
} satisfies Record<string, Step>;

interface Event {
  readonly step: keyof typeof steps;
  /** Milliseconds that pass after it. */
  readonly pause: number;
  readonly seed: number;
}
function storyOf(seed: number): readonly Event[] {
  const random = randomNumbers(seed);
  const dice: Dice = (sides) => Math.floor(random() * sides);
  const often = ["badCall", "badCall", "leave", ...Array.from({ length: 8 }, () => "acceptMore" as const)] as const;
  const names = [...(Object.keys(steps) as Event["step"][]), ...often];
  return Array.from({ length: 5 + dice(30) }, () => ({
    step: names[dice(names.length)]!,
    pause: 50 + dice([100, second, second, 10 * second, 90 * second][dice(5)]!),
    seed: dice(2 ** 31),
  }));
}

/** The network is back, and staff see to all that is left. Gives whether there was something. */
function seeToRest(evening: Evening, window: TillWindow): boolean {
  const [box, screen] = [window.box(), window.screen()];
  const state = screen.outgoing()?.state;
  if (box) answer(evening, window, box, true);
  else if (state?.tag === "Returned" && state.why.tag === "OrderChanged" && state.why.isLocked) reject(evening, window);
  else if (state) accept(evening, window);
  else if (screen.isReady()) screen.leave();
  else return [...window.outbox.orders.read().values()].some((order) => !["Done", "Dropped"].includes(order.state.tag));
  return true;
}

function whatIsWrong({ cooked, orders, told, unprinted, wanted }: Evening): readonly string[] {
  const there = [...orders.values()].filter(({ info }) => !info.invalidation).flatMap(({ draft }) => dishesIn(draft));
  const dishes = [...wanted].flatMap(([dish, isWanted]) => {
    const count = there.filter((one) => one === dish).length;
    const isRight = isWanted === undefined ? count < 2 : count === Number(isWanted);
    return isRight ? [] : `Dish ${dish} is there ${count} times`;
  });
  const tickets = [...orders].flatMap(([id, { draft, info }]) => {
    const [due, given] = [info.invalidation ? [] : dishesIn(draft), cooked.get(id) ?? []];
    const isRight = told.has(id) || unprinted.has(id) || [...due].sort().join() === [...given].sort().join();
    return isRight ? [] : `Order ${id} has ${due.join()}, and the kitchen cooks ${given.join()}`;
  });
  return [...dishes, ...tickets];
}

/** Plays an evening, and gives what is wrong at its end. */
async function play(
  story: readonly Event[],
): Promise<{ readonly wrong: readonly string[]; readonly log: readonly string[] }> {
  const wrong: string[] = [];
  const report = (error: unknown): void => {
    if ((error as Error).message !== "No paper")
      wrong.push(error instanceof Error ? error.stack! : JSON.stringify(error));
  };
  const stopReporting = replaceReport(report);
  const logged = vi.spyOn(console, "error").mockImplementation(report);
  const restaurant = openRestaurant();
  const { clock, log, newTerminal, note } = restaurant;
  const terminal = newTerminal();
  const colleague = restaurant.openWindow("Colleague", newTerminal());
  await clock.pass(100);
  const evening: Evening = {
    ...restaurant,
    colleague: await colleague,
    terminal,
    told: new Set(),
    wanted: new Map(),
    windows: [],
    wrong,
  };
  for (const { pause, seed, step } of story) {
    const random = randomNumbers(seed);
    void steps[step](evening, (sides) => Math.floor(random() * sides));
    await clock.pass(pause);
  }
  note("The network is back");
  Object.assign(terminal.faults, newTerminal().faults);
  if (evening.windows.length === 0) void openWindow(evening);
  let rounds = 0;
  for (let quiet = 0; quiet < 4 && rounds < 40; rounds++) {
    await clock.pass(40 * second);
    const isBusy = [...evening.windows, evening.colleague].map((window) => seeToRest(evening, window));
    quiet = isBusy.includes(true) ? 0 : quiet + 1;
  }
  if (rounds === 40) wrong.push("Something is waited for for ever");
  for (const window of [...evening.windows, evening.colleague]) window.close();
  await clock.pass(second);
  logged.mockRestore();
  stopReporting();
  return { wrong: [...wrong, ...whatIsWrong(evening)], log };
}

/** Leaves out what the fault doesn't need. */
async function shortened(story: readonly Event[]): Promise<readonly Event[]> {
  let left = story;
  for (let size = left.length; size >= 1; size = size === 1 ? 0 : Math.ceil(size / 2)) {
    for (let i = 0; i < left.length;) {
      const less = [...left.slice(0, i), ...left.slice(i + size)];
      if ((await play(less)).wrong.length > 0) left = less;
      else i += size;
    }
  }
  return left;
}

beforeAll(async () => {
  setMaxListeners(0);
  await import("../order/editedOrder.ts"); // what is loaded later would take its time
  await import("../../invoices/editedInvoice.ts");
});

const first = Number(process.env["SEED"] ?? 1);
const count = Number(process.env["SEEDS"] ?? 300);
test(
  "whatever happens on the way, each accepted dish is there once, and cooked once",
  { timeout: 3_600_000 },
  async () => {
    const failed: number[] = [];
    for (let seed = first; seed < first + count; seed++) {
      if ((await play(storyOf(seed))).wrong.length === 0) continue;
      if (failed.push(seed) > 1) continue; // one tells enough
      const story = await shortened(storyOf(seed));
      const { log, wrong } = await play(story);
      console.log([`Seed ${seed}`, ...story.map((one) => JSON.stringify(one)), ...log, ...wrong].join("\n"));
    }
    expect(failed).toEqual([]);
  },
);
