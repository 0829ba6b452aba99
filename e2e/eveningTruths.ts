import type { World } from "../sim/world.ts";
import type { Money } from "../src/core/money.ts";
import type { OrderId } from "../src/model/ids.ts";
import { orderLines } from "../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { isAccepted, isInvalidated } from "../src/model/orders/orderQuestions.ts";
import type { Decision } from "./eveningActions.ts";

// What must hold after a random evening, whoever has pressed what.

/** What somebody believes to have done. */
export interface Belief extends Decision {
  readonly by: string;
  readonly time: number;
  /** Once it was. */
  wasSo: boolean;
}
/** What somebody has read on the screen. */
export interface Notice {
  readonly by: string;
  readonly time: number;
  readonly text: string;
}
export interface Evening {
  readonly world: World;
  /** Adds to the story of the evening. */
  readonly say: (text: string) => void;
  readonly beliefs: Belief[];
  readonly notices: Notice[];
  /** What each of the evening's orders has come to in its time. */
  readonly totals: Map<OrderId, Set<Money>>;
}

/** Also that a question waits for whoever has left before it could be asked. */
const complaint =
  /: Print receipt\?|already|no answer|again|error|fail|somebody|unsuccess|not |nothing|n't|no longer|is over|taken|unexpected/i;
/** Why it isn't there as the till took it: colleagues have done something else with the order, or it is there twice. */
const overtaken = /somebody|twice|cannot edit|already been cancelled/i;
/** Whoever wanted something else of the order reads so that nothing has come of it. */
const archived = "The order has been moved to archive";
/** What they have read since, in either window. */
const readSince = ({ notices }: Evening, { by, time }: Belief): readonly Notice[] =>
  notices.filter((notice) => notice.by.split(" ")[0] === by.split(" ")[0] && notice.time > time);
/** Every call has its answer after half a minute. */
const isTold = (evening: Evening, belief: Belief): boolean =>
  readSince(evening, belief).some(({ text, time }) => {
    if (belief.portions) return overtaken.test(text);
    const isAnswer = complaint.test(text) || (text === archived && belief.what !== "finished");
    return time - belief.time < 30_000 && isAnswer;
  });
const isThereTwice = (evening: Evening, belief: Belief): boolean =>
  readSince(evening, belief).some(({ text }) => text.includes("sent twice"));

const ordersOf = ({ totals, world }: Evening): readonly OrderInfo[] =>
  [...totals.keys()].flatMap((id) => world.orders.get(id) ?? []);

const ticketsOf = ({ paper }: World, { id }: OrderInfo): readonly string[] =>
  [...paper.kitchen, ...paper.bar].flatMap(({ isCut, text }) => (isCut && text.includes(`\nID ${id}\n`) ? text : []));
/**
 * How many of a dish the tickets come to, less what they take back. An order whose answer was late gets its own ticket when
 * colleagues have added to it already, and that has their dishes, too.
 */
function printedCount(tickets: readonly string[], dish: string): number {
  let [count, added] = [0, 0];
  for (const text of tickets) {
    if (text.includes("Order cancelled")) continue;
    let [own, sign] = [0, 1];
    for (const line of text.split("\n")) {
      if (line === "Added" || line === "Removed") sign = line === "Added" ? 1 : -1;
      const [, quantity, name] = /(\d+)x .* - (.*)/.exec(line) ?? [];
      if (`${name},`.startsWith(`${dish},`)) own += sign * Number(quantity);
    }
    const isChange = /^(Added|Removed)$/m.test(text);
    count += isChange ? own : own - Math.min(own, added);
    added = isChange ? added + own : 0;
  }
  return count;
}

export const truths: { readonly [what: string]: (evening: Evening) => readonly string[] } = {
  "What staff have done is done, or they were told": (evening) =>
    evening.beliefs.flatMap((belief, _, all) => {
      const { about, by, portions, wasSo, what } = belief;
      if (isTold(evening, belief)) return [];
      if (portions) {
        const ofDish = all.filter((one) => one.about === about && one.portions);
        const before = Math.min(...ofDish.map((one) => one.portions!.before));
        const sumOf = (some: typeof ofDish): number => some.reduce((sum, one) => sum + one.portions!.added, before);
        const served = portions.served();
        const least = sumOf(ofDish.filter((one) => !isTold(evening, one))); // the others may have gone
        const most = sumOf(ofDish) + sumOf(ofDish.filter((one) => isThereTwice(evening, one))) - before;
        return least <= served && served <= most ? [] : `${by}: ${about}, ${least} to ${most}; ${served} are there`;
      }
      if (!wasSo) return `${by}: ${about}, ${what}; it never was so`;
      if (about.startsWith("payment")) return []; // how a colleague changes it holds
      return all.some((one) => one.about === about && one.isSo()) ? [] : `${by}: ${about}, ${what}; it is so no longer`;
    }),
  "Kitchen and bar were told of each dish once": (evening) =>
    ordersOf(evening).flatMap((order) => {
      const { notices, world } = evening;
      const isMissing = notices.some(({ text }) => text.includes(`Order number ${order.shortId}`));
      if (!isAccepted(order) || isInvalidated(order) || isMissing) return [];
      const tickets = ticketsOf(world, order);
      return orderLines(order).flatMap(({ name, quantity, role }) => {
        const printed = printedCount(tickets, name);
        if (role !== "Main" || printed === quantity) return [];
        return [`${order.id}: ${quantity} ${name}, printed ${printed}`, ...tickets].join("\n");
      });
    }),
  "An order has one receipt or invoice, over a sum that it had": (evening) =>
    ordersOf(evening).flatMap(({ id, invoiceInfo, receiptInfo }) => {
      const { paper } = evening.world;
      const receipts = paper.elzab.flatMap((strip) =>
        strip.tag === "Receipt" && !strip.isCancelled && strip.footer.join().includes(`${id}`) ? strip.total : [],
      );
      const isInvoice = (text: string): boolean => invoiceInfo !== undefined && text.includes(invoiceInfo.number);
      const invoices = paper.kitchen.filter(({ isCut, text }) => isCut && isInvoice(text));
      const isMissing = evening.notices.some(({ text }) => text.includes(`Invoice for order No. ${id}`)); // staff print it again
      return [
        receipts.length > 1 && `${id}: ${receipts.length} receipts`,
        receipts.some((sum) => !evening.totals.get(id)!.has(sum)) && `${id}: a receipt over ${receipts.join()}`,
        receipts.length > 0 && receiptInfo?.preparedOnly !== false && `${id}: the backend knows of no receipt`,
        invoiceInfo && !isMissing && invoices.length === 0 && `${id}: no invoice`,
        invoices.length > 1 && `${id}: ${invoices.length} invoices`,
      ].flatMap((text) => text || []);
    }),
  "Nothing is delivered that nobody has confirmed": ({ beliefs, world }) =>
    world.deliveryJobs.all().flatMap(({ deliveryJob: { id, status, tripRef } }) => {
      const trip = tripRef?.tag === "TripIdRef" ? tripRef.contents : undefined;
      const isConfirmed = beliefs.some(
        ({ about, what }) => (about === `delivery ${id}` && what === "Delivered") || about === `trip ${trip}`,
      );
      return status.tag !== "Delivered" || isConfirmed ? [] : `delivery ${id}`;
    }),
  "No driver pays more than he owes, or staff were told": ({ notices, world }) =>
    notices.some(({ text }) => /^New on the account: \d/.test(text))
      ? []
      : world.driverAccounts.entries().flatMap(([id, { balance }]) => (balance > 0 ? `driver ${id}: ${balance}` : [])),
};
