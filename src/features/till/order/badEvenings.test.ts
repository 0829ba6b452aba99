import { setMaxListeners } from "node:events";
import { beforeAll, expect, test, vi } from "vitest";
import { randomNumbers } from "../../../../sim/world.ts";
import { replaceReport } from "../../../core/uncaught.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { OrderId } from "../../../model/ids.ts";
import type { Message } from "../../../ui/messageBox.ts";
import { dishesIn, openRestaurant, places } from "./badEvening.fixture.ts";
import type { Dish, Fate, Restaurant, Terminal, TillWindow } from "./badEvening.fixture.ts";

// Staff take orders at the tables, while calls, answers, live data and tickets come late or get lost. At the end each dish that
// they have accepted must be there once, and be made once, unless they have read that it may be otherwise.
// `SEEDS=20000 npm test -- badEvenings` plays as many evenings, `SEED=17 SEEDS=1` that one. The first bad one is shown without all
// that it doesn't need.

const second = 1000;

interface Evening extends Restaurant {
  /** Its network and its printers fail. Staff work in its first window, and others look on. */
  readonly terminal: Terminal;
  windows: readonly TillWindow[];
  /** When staff go on there: a window learns some seconds late what they have done in another one. */
  goOnAt: number;
  /** At a terminal where all goes well. */
  readonly colleague: TillWindow;
  /** Dishes that have been entered so far. */
  entered: number;
  /** Those that were accepted together. */
  readonly carts: (readonly Dish[])[];
  /** Whether staff want a dish. Undefined: they know that it may be there or not. */
  readonly wanted: Map<Dish, boolean | undefined>;
  /** Orders of which other dishes may be made, and staff know. */
  readonly told: Set<OrderId>;
  readonly wrong: string[];
}
const dishesThere = ({ orders }: Restaurant): readonly Dish[] =>
  [...orders.values()].flatMap(({ draft, info }) => (info.invalidation ? [] : dishesIn(draft)));
const isTicketDue = ({ terminal }: Evening): boolean =>
  [...terminal.notes.values()].some((text) => text.includes('"tag":"Placed"'));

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

function enter(evening: Evening, { screen }: TillWindow): void {
  const dish = `${++evening.entered}`;
  screen().enter(evening.cartWith([dish, ...dishesIn(screen().draft())]));
}
function accept({ carts, note, wanted }: Evening, { name, screen }: TillWindow): void {
  const dishes = dishesIn(screen().draft());
  if (!screen().isReady() || dishes.length === 0) return;
  for (const dish of dishes) wanted.set(dish, !wanted.has(dish) || wanted.get(dish) || undefined); // it may have been taken away
  carts.push(dishes);
  note(`${name}: staff accept ${dishes.join()}`);
  screen().accept();
}
function acceptLess(evening: Evening, window: TillWindow): void {
  const { cartWith, colleague, madeOf, orders, wanted } = evening;
  const [last = "", ...others] = dishesIn(window.screen().draft());
  const isMade = [...orders.keys()].some((id) => places.every((place) => madeOf(id, place).includes(last)));
  if (others.length === 0 || (window === colleague && !isMade)) return; // nobody is that quick at another terminal
  window.screen().enter(cartWith(others));
  accept(evening, window);
  wanted.set(last, false);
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

/** What staff know once they have read a box. */
function read(evening: Evening, { outbox }: TillWindow, { message, title = "" }: Message): void {
  const { cancel, carts, clock, orders, told, wanted, wrong } = evening;
  const says = (key: PlainKey): boolean => message.includes(translateText(key));
  const id = OrderId(Number(/\d+$/.exec(title)?.[0]));
  if (says("views.newOrder.placedTwice")) cancel(id);
  if (says("views.newOrder.placedTwice") || says("views.newOrder.changeUndone")) {
    told.add(id);
    for (const dish of orders.get(id)!.ever) wanted.set(dish, undefined);
  }
  const meant = [...outbox.orders.read().values()].filter((one) => one.label === title && one.state.tag === "Returned");
  if (says("views.incomingOrderDetails.alreadyCancelled")) {
    const dishes = meant.flatMap(({ request }) => dishesIn(request.checkoutRequest.draft));
    const ofOrder = carts.filter((cart) => cart.some((dish) => dishes.includes(dish))).flat();
    for (const dish of ofOrder) wanted.set(dish, undefined);
  } else if (says("views.newOrder.notSent") && !isTicketDue(evening)) {
    const sentLately = clock.now() - 11 * second; // from another window
    const there = [...orders.values()].flatMap(({ ever, info }) => (info.updatedAt < sentLately ? ever : []));
    for (const { attempts, edited, request } of meant) {
      const dishes = dishesIn(request.checkoutRequest.draft);
      const isUntrue = !edited && attempts.length === 0 && dishes.every((dish) => there.includes(dish));
      if (isUntrue) wrong.push(`Staff read that ${dishes.join()} isn't there`);
    }
  }
}
function answer(evening: Evening, window: TillWindow, box: Message, triesAgain: boolean): void {
  evening.note(`${window.name}: staff answer "${box.title ?? ""}: ${box.message}"`);
  read(evening, window, box);
  window.dismiss(box);
  if (triesAgain && box.mAction) box.mAction.action();
  else box.closed?.();
}

// What happens. Steps leave out what takes three unlikely things at once, such as a colleague who cancels an order while a second
// call is still to bring it.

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
    const { clock, colleague, goOnAt, windows } = evening;
    const window = dice(5) === 0 ? colleague : windows[0];
    const box = window?.box();
    if (window !== colleague && clock.now() < goOnAt) return;
    if (!window) void openWindow(evening);
    else if (box) answer(evening, window, box, dice(2) === 0);
    else if (window.screen().isReady() || act === leave) act(evening, window, dice);
    else goToTable(evening, window, dice(3));
  };
async function openWindow(evening: Evening): Promise<void> {
  const window = await evening.openWindow("AB"[evening.windows.length]!, evening.terminal);
  evening.windows = [...evening.windows, window];
}
function goToNextWindow(evening: Evening, isClosed: boolean): void {
  const [first, ...others] = evening.windows;
  if (!first || first.box()) return; // nobody leaves a box unread
  if (isClosed) first.close();
  else first.screen().leave();
  evening.windows = isClosed ? others : [...others, first];
  if (others.length > 0) evening.goOnAt = evening.clock.now() + 12 * second;
}
const steps = {
  enter: atTill(enter),
  acceptMore: atTill((evening, window) => {
    enter(evening, window);
    accept(evening, window);
  }),
  acceptLess: atTill(acceptLess),
  acceptAgain: atTill(accept),
  leave: atTill(leave),
  reject: atTill(reject),
  openWindow: (evening) => evening.windows.length < 2 && openWindow(evening),
  goToNextWindow: (evening) => goToNextWindow(evening, false),
  closeWindow: (evening) => goToNextWindow(evening, true),
  cancel(evening, dice) {
    const { calls, cancel, clock, orders, terminal, wanted } = evening;
    const { ever = [], info } = [...orders.values()][dice(orders.size)] ?? {};
    if (!info || info.invalidation || info.updatedAt > clock.now() - 6 * second) return;
    const there = dishesThere(evening);
    const isTwice = new Set(there).size < there.length; // whoever sees that waits until one of them goes
    const isOnItsWay = calls.underWay > 0 || terminal.faults.lag > 50 || isTicketDue(evening); // nobody is that quick
    if (isTwice || isOnItsWay) return;
    for (const dish of ever) wanted.set(dish, false);
    cancel(info.id);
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
const often: { readonly [Name in Event["step"]]?: number } = {
  acceptMore: 9,
  badCall: 3,
  enter: 2,
  leave: 2,
  openWindow: 2,
};
const names = (Object.keys(steps) as Event["step"][]).flatMap((name) =>
  Array.from({ length: often[name] ?? 1 }, () => name),
);
function storyOf(seed: number): readonly Event[] {
  const random = randomNumbers(seed);
  const dice: Dice = (sides) => Math.floor(random() * sides);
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
  else if (state && screen.isReady()) accept(evening, window);
  else if (state || screen.isReady()) screen.leave();
  else return [...window.outbox.orders.read().values()].some((order) => !["Done", "Dropped"].includes(order.state.tag));
  return true;
}

function whatIsWrong(evening: Evening): readonly string[] {
  const { calls, madeOf, orders, told, unprinted, wanted } = evening;
  const there = dishesThere(evening);
  const dishes = [...wanted].flatMap(([dish, isWanted]) => {
    const count = there.filter((one) => one === dish).length;
    const isRight = isWanted === undefined ? count < 2 : count === Number(isWanted);
    return isRight ? [] : `Dish ${dish} is there ${count} times`;
  });
  const tickets = [...orders].flatMap(([id, { draft, info }]) => {
    if (told.has(id) || unprinted.has(id)) return [];
    const due = [...(info.invalidation ? [] : dishesIn(draft))].sort().join();
    const given = places.map((place) => [place, [...madeOf(id, place)].sort().join()] as const);
    return given.flatMap(([place, made]) =>
      made === due ? [] : `Order ${id}: ${due} is due, the ${place} makes ${made}`,
    );
  });
  const isPestered = calls.questions > 1000; // an evening takes some dozens
  return [...dishes, ...tickets, ...(isPestered ? [`The backend is asked ${calls.questions} questions`] : [])];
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
    carts: [],
    colleague: await colleague,
    entered: 0,
    goOnAt: 0,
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
  await import("../drafts/mergedDrafts.ts"); // what is loaded later would take its time
  await import("../../invoices/editedInvoice.ts");
});

const first = Number(process.env["SEED"] ?? 1);
const count = Number(process.env["SEEDS"] ?? 250);
test(
  "whatever happens on the way, each accepted dish is there once, and made once",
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
