import { expect, test } from "vitest";
import { customers } from "../sim/customers.ts";
import { faultTexts, noFaults } from "../sim/printers/device.ts";
import type { Faults } from "../sim/printers/device.ts";
import { startElzabPrinter } from "../sim/printers/elzab.ts";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { addRule, pause, removeRule, ruleText } from "../sim/rules.ts";
import type { Rule } from "../sim/rules.ts";
import { drinks, pizzas, sampleRestaurantId } from "../sim/sampleIds.ts";
import { commands } from "../sim/subjects.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import { pick, randomNumbers } from "../sim/world.ts";
import type { World } from "../sim/world.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { isAccepted, isInvalidated } from "../src/model/orders/orderQuestions.ts";
import { account, dispatch, jobPage, kitchen, orderPage, till, tripOf, tripPage } from "./eveningActions.ts";
import type { Dice, Person } from "./eveningActions.ts";
import { clearScreen, openStaff, staleText, throwNew, together } from "./eveningStaff.ts";
import { truths } from "./eveningTruths.ts";
import type { Evening } from "./eveningTruths.ts";
import { go } from "./page.ts";
import { clearUp } from "./steps.ts";
import { withTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";

// Two people at everything, while answers come late, get lost or arrive twice, printers go off, pages reload and menus change.
// A seed decides who does what with whom. In the end the world is asked, not the screens.

/** `npm test` plays a short one. */
const rounds = process.env["EVENINGS"] === undefined ? 3 : 8;

function two(dice: Dice, people: readonly Person[]): readonly Person[] {
  const one = pick(dice, people);
  const others = people.filter((other) => other !== one);
  return dice.random() < 0.2 ? [one] : [one, pick(dice, others)];
}

// What goes wrong

const writes = [
  "archiveOrder",
  "assignDriverToJobs",
  "changeDeliveryJobStatus",
  "changeOrderPaymentMethod",
  "changePaymentMethod",
  "changeTripStatus",
  "confirmOrder",
  "createInvoice",
  "createNewDriverTransaction",
  "invalidateOrder",
  "placePhoneOrder",
  "setOrderReceiptInfo",
  "splitDineInOrderRequest",
  "updateOrderItemsLifecycleRequest",
];
/** What the story tells of, besides what comes out of the printers. */
const toldCalls = [...writes, "deletePrintJobs", "enqueuePrintJob"];
const mishaps: readonly Partial<Rule>[] = [
  { delay: 1500 },
  { delay: 4000 },
  { fail: "answerLost" },
  { fail: "unreachable" },
  { fail: "repeated" },
  { fail: 503 },
];

const defects: readonly Partial<Faults>[] = [
  { late: 60_000 }, // as good as off, and its port stays its own
  { late: 3000, times: 2 },
  { breakAfter: 200, times: 1 },
  { noPaper: true },
];

/** Gives what is wrong in the end, and prints how it came to that. */
async function playEvening(seed: number, terminals: Terminals): Promise<readonly string[]> {
  const { plugIn, world } = terminals;
  const story: { readonly time: number; readonly text: string }[] = [];
  const say = (text: string): void => void story.push({ time: world.now(), text });
  const evening: Evening = { world, say, beliefs: [], notices: [], totals: new Map() };
  const { beliefs, notices, totals } = evening;

  clearUp(world, world.now());
  const earlier = new Set(world.orders.entries().map(([id]) => id));
  /** Nobody has cooked or finished an order that was accepted only just now: its ticket and the kitchens' reports are under way. */
  const isKnown = ({ confirmation, id }: OrderInfo): boolean =>
    world.now() - (confirmation?.confirmedAt ?? 0) > 5000 &&
    !beliefs.some(({ about, time }) => about === `answer to ${id}` && Date.now() - time < 5000);
  const ours = (): readonly OrderInfo[] => world.orders.all().filter(({ id }) => !earlier.has(id));
  function look(): void {
    for (const belief of beliefs) belief.wasSo ||= belief.isSo();
    for (const { id, total } of ours()) totals.set(id, (totals.get(id) ?? new Set()).add(total));
  }
  const { listener } = world.changes;
  world.changes.listener = () => {
    listener?.();
    queueMicrotask(look); // the change is written a moment later
  };

  const printers = [
    plugIn(await startEscPosPrinter(world, "kitchen")),
    plugIn(await startEscPosPrinter(world, "bar")),
    plugIn(await startElzabPrinter(world)),
  ] as const;
  const staff = await openStaff(terminals, printers[2], (by, text) => {
    notices.push({ by, text, time: Date.now() });
    say(`${by} reads: ${text}`);
  });
  const everybody = Object.values(staff);
  say("All are here");

  async function serve(dice: Dice, people: readonly Person[], round: number): Promise<void> {
    const open = ours().filter((one) => one.lifecycle === "Current" && !isInvalidated(one) && isKnown(one));
    const order = pick(dice, open);
    if (round % 3 !== 0) return together(evening, dice, people, orderPage, order);
    // Two windows of one login show the same half-done cart: who takes orders there sends them from one.
    const takers = people.includes(staff.manager) ? people.filter((one) => one !== staff.manager2) : people;
    for (let i = 1; i <= 3; i++) {
      const table = { tag: "DineIn", location: { tag: "Table", number: round * 3 + i } } as const;
      await together(evening, dice, takers, till, { ...order, fulfillmentMethod: table }); // and on to the next one
    }
  }
  async function cook(dice: Dice): Promise<void> {
    const accepted = ours().filter((one) => isAccepted(one) && !isInvalidated(one) && isKnown(one));
    if (accepted.length > 0)
      await together(evening, dice, two(dice, [staff.cook, staff.cook2]), kitchen, pick(dice, accepted));
  }
  async function deliver(dice: Dice, dispatchers: readonly Person[]): Promise<void> {
    const jobs = world.deliveryJobs.all().map(({ deliveryJob }) => deliveryJob);
    const waiting = jobs.filter(({ status, tripRef }) => status.tag === "Awaiting" && !tripRef);
    const trips = world.trips.all().filter(({ status }) => status === "New" || status === "InProgress");
    if (waiting.length > 0 && (trips.length === 0 || dice.random() < 0.3)) {
      return together(evening, dice, dispatchers, dispatch, pick(dice, waiting));
    }
    if (trips.length === 0) return;
    const trip = pick(dice, trips);
    const drivers = [staff.driver, staff.courier].filter(
      ({ name }) => name === (trip.driverId && world.staff.get(trip.driverId)?.name),
    );
    const people = [...drivers, staff.dispatcher];
    const stops = jobs.filter((job) => tripOf(world, job)?.id === trip.id);
    if (trip.status === "New" || dice.random() < 0.3) await together(evening, dice, people, tripPage, trip);
    else await together(evening, dice, people, jobPage, pick(dice, stops));
  }

  let passed = 0; // at once, for the backend and all terminals
  const { now } = world;
  Object.assign(world, { now: () => addMilliseconds(now(), passed) });
  const contexts = new Set(everybody.map(({ page }) => page.context()));
  async function passTime(milliseconds: number): Promise<void> {
    passed += milliseconds;
    await Promise.all([...contexts].map(({ clock }) => clock.fastForward(milliseconds)));
  }
  /** Nobody gets through, for longer than an order goes out by itself. */
  async function loseNetwork(): Promise<void> {
    await pause(2000);
    say("The network is gone");
    const { number } = addRule(world, { on: "*", fail: "unreachable" });
    commands["cutConnections"]!.run(world, { seconds: 65 });
    await pause(2000);
    await passTime(65_000);
    await pause(1000);
    removeRule(world, number);
    say("The network is back");
  }

  let lastCall = 0;
  function recordCalls(): void {
    for (const { name, number, outcome, params, staff: by, time } of world.calls) {
      if (number <= lastCall || !toldCalls.includes(name)) continue;
      story.push({ time, text: `    ${name} of ${by}: ${outcome} ${JSON.stringify(params).slice(0, 250)}` });
    }
    lastCall = world.calls.at(-1)?.number ?? 0;
  }
  for (const { page } of everybody) page.setDefaultTimeout(4000);
  const dice = { random: randomNumbers(seed) };
  for (let round = 0; round < rounds; round++) {
    newOrder(world, round);
    for (let i = 0; i < 4; i++) addRule(world, { on: pick(dice, writes), times: 1, ...pick(dice, mishaps) });
    addRule(world, { on: pick(dice, ["Orders", "Deliveries", "getStateUpdate"]), times: 3, delay: 2000 });
    const { random } = throwNew(dice);
    addRule(world, { on: "*", answerDelay: () => (random() < 0.3 ? 300 + 3200 * random() : 0) });
    const printer = dice.random() < 0.3 ? pick(dice, printers) : undefined;
    const defect = { ...noFaults, ...(printer && pick(dice, defects)) };
    await printer?.setFaults(defect);
    if (round === rounds - 2) commands["publishMenu"]!.run(world, { restaurant: sampleRestaurantId });
    const wrong = [...world.rules.map(ruleText), ...faultTexts(defect).map((text) => `a printer: ${text}`)];
    say(`Round ${round}: ${wrong.join("; ")}`);
    const { admin, dispatcher, manager, manager2, waiter } = staff;
    const atCounter = two(dice, [manager, manager2, admin, waiter]);
    const dispatchers = atCounter.includes(manager2) ? [dispatcher] : [dispatcher, manager2];
    await Promise.all([
      serve(throwNew(dice), atCounter, round),
      cook(throwNew(dice)),
      deliver(throwNew(dice), dispatchers),
      round % 6 === 0 && loseNetwork(),
    ]);
    await printer?.setFaults({});
    world.rules.length = 0;
    recordCalls();
  }

  say("The last guests have gone");
  for (const { page } of everybody) page.setDefaultTimeout(20_000);
  await pause(6000); // what was pressed last asks or answers, perhaps late
  const clearScreens = () => Promise.all(everybody.map((one) => clearScreen(evening, { random: () => 0.9 }, one)));
  await clearScreens();
  await Promise.all(everybody.map(({ home, page }) => go(page, home))); // whoever is at an order reads no box of it
  await passTime(61_000); // nor does who has just left it
  await pause(1000);
  await clearScreens();
  for (const [driver, { balance }] of world.driverAccounts.entries()) {
    if (balance < 0) await together(evening, dice, [staff.manager, staff.manager2], account, driver);
  }
  await passTime(10_000);
  await pause(2000);
  const ask = (): string[] => {
    look();
    return Object.entries(truths).flatMap(([what, lies]) => lies(evening).map((text) => `${what}. ${text}`));
  };
  let wrong = ask();
  // A terminal tries again four times a minute what its printer didn't take.
  for (let i = 0; i < 30 && wrong.length > 0; i++) {
    await pause(1000);
    await clearScreens();
    wrong = ask();
  }
  recordCalls();
  wrong.push(...(await Promise.all(everybody.map(staleText))).flat());
  if (wrong.length > 0) {
    for (const { text, time } of [...world.paper.kitchen, ...world.paper.bar]) {
      story.push({ time, text: `    on paper: ${text.split("\n").slice(1, 3).join()}` });
    }
    const start = story[0]!.time;
    story.sort((a, b) => a.time - b.time);
    const lines = story.map(({ text, time }) => `${((time - start) / 1000).toFixed(1).padStart(5)} ${text}`);
    console.log([`SEED=${seed}`, ...wrong, ...lines].join("\n")); // at once: a hundred evenings take their time
  }
  return wrong;
}

const newOrder = (world: World, round: number): OrderInfo =>
  placeOrder(world, {
    restaurantId: sampleRestaurantId,
    customer: customers[round]!,
    fulfillment: round % 3 === 2 ? "Takeaway" : "Delivery",
    dishes: [{ dish: [pizzas.margherita] }, { dish: [drinks.cola], quantity: 2 }],
    fields: { paymentMethod: "Cash" },
  });

const firstSeed = Number(process.env["SEED"] ?? 3);
const seeds = Array.from({ length: Number(process.env["EVENINGS"] ?? 1) }, (_, i) => firstSeed + i);
// What is wrong is asked again for a while, and must be told in time.
test.each(seeds)("a random evening, SEED=%d", { timeout: 300_000 }, (seed) =>
  withTerminals(async (terminals) => expect(await playEvening(seed, terminals)).toEqual([])),
);
