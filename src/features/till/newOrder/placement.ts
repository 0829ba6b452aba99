import type { JsonRpcCallError } from "../../../backend/jsonRpc.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import type { Result } from "../../../core/result.ts";
import { array, equal } from "../../../core/schema.ts";
import { removeStorageItem } from "../../../core/storage.ts";
import { abortable, startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { generateUUID } from "../../../core/uuid.ts";
import type { UUID } from "../../../core/uuid.ts";
import { combine, constDyn, forEachDyn, onceJustDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import { ItemInfo } from "../../../model/orders/item.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { Owed } from "../../../model/orders/owedPrintouts.ts";
import { userItems } from "../../../model/storedItems.ts";
import { scopedTasks } from "../../../stores/scopedTasks.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";
import { readStoredDraft } from "./orderDraft.ts";

// The backend takes the same order twice. What tells one that has been placed from one that hasn't, after a lost answer or a
// restart, is the draft that it keeps with each order: every line that is put into a cart has a number of its own there.

type OfSession =
  | "backend"
  | "deliveryVatRate"
  | "menuStore"
  | "now"
  | "openMessageBox"
  | "orderStore"
  | "owedPrintouts"
  | "print"
  | "showMessage"
  | "staffInfo"
  | "timer";
export type PlacementEnv = Pick<Session, OfSession>;

const lineNumbers = (draft: OrderDraft): readonly UUID[] =>
  readDraftItem(draft, "cartState")?.items.flatMap((line) => line.checkoutTrackingItem?.trackingId ?? []) ?? [];
/** Whether both come from one cart, which may have changed in between. */
export function areOfOneCart(a: OrderDraft, b: OrderDraft): boolean {
  const numbers = new Set(lineNumbers(a));
  return lineNumbers(b).some((number) => numbers.has(number));
}

/** Whether both say the same of an order; which tab is open doesn't count. */
export function isSameDraft(a: OrderDraft, b: OrderDraft): boolean {
  const entries = (one: OrderDraft) => Object.entries(one ?? {}).filter(([key]) => key !== "tab");
  const held = new Map(entries(b));
  const before = entries(a);
  return before.length === held.size && before.every(([key, value]) => held.get(key) === value);
}

/** The newest order that the terminal knows of. */
export const newestOrderId = ({ orderStore }: Pick<PlacementEnv, "orderStore">): OrderId =>
  OrderId(Math.max(0, ...orderStore.allOrders.read().map(({ id }) => id)));

/** Those that may be what was sent. The terminal may have known none yet, so only the newest ones count. */
const candidates = (
  { lastKnownId, old, restaurantId }: SentOrder,
  orders: readonly OrderInfo[],
): readonly OrderInfo[] => {
  const isNew = ({ id }: OrderInfo): boolean => (old ? id === old.id : id > lastKnownId);
  return orders.filter((one) => one.hasOrderDraft && one.restaurantId === restaurantId && isNew(one)).slice(-20);
};

/** Recognises an order by its draft. */
type IsIt = (draft: OrderDraft) => boolean;
const isWhatWasSent =
  ({ draft: sent, old }: SentOrder): IsIt =>
  (draft) =>
    old ? isSameDraft(sent, draft) : areOfOneCart(draft, sent);

/** Whether the order is the one that is looked for; undefined when the backend doesn't answer. */
async function isPlaced(
  { backend }: PlacementEnv,
  isIt: IsIt,
  { id: orderId, restaurantId }: OrderInfo,
  signal: AbortSignal,
): Promise<boolean | undefined> {
  const answer = await backend.getOrderDraft({ orderId, restaurantId }, signal);
  return answer.ok ? isIt(answer.value ?? null) : undefined;
}

/** All that came of what was sent. */
export async function placedOrders(
  env: PlacementEnv,
  sent: SentOrder,
  signal: AbortSignal,
  { except, isIt = isWhatWasSent(sent) }: { readonly except?: OrderId; readonly isIt?: IsIt } = {},
): Promise<readonly OrderInfo[]> {
  const { allOrders, syncNow } = env.orderStore;
  await syncNow(signal);
  const found: OrderInfo[] = [];
  for (const order of candidates(sent, allOrders.read())) {
    if (order.id !== except && (await isPlaced(env, isIt, order, signal))) found.push(order);
  }
  return found;
}

/** The order that was sent, once the live data show it; followed until the scope ends. */
export function watchPlacement(env: PlacementEnv, watched: Dynamic<SentOrder | undefined>) {
  const found = newRef<OrderInfo | undefined>(undefined);
  const look = scopedTasks();
  const seen = new Set<string>();
  forEachDyn(
    ([sent, orders]) => {
      for (const order of sent ? candidates(sent, orders) : []) {
        const version = `${order.id} ${order.updatedAt}`;
        if (!sent || seen.has(version)) continue;
        seen.add(version);
        look(async (signal) => {
          const isIt = await isPlaced(env, isWhatWasSent(sent), order, signal);
          if (isIt) found.write(order);
          else if (isIt === undefined) seen.delete(version);
        });
      }
    },
    combine(watched, env.orderStore.allOrders, (sent, orders) => [sent, orders] as const),
  );
  return found.dynamic;
}

// What follows from a placed order

/** What the kitchen gets: all of a new order, of a changed one what has changed. */
function ticket({ menuStore, print, staffInfo }: PlacementEnv, { old }: SentOrder, order: OrderInfo): Task<void> {
  const request = (signal: AbortSignal) => orderPrintRequest({ menuStore, staffInfo }, order, signal);
  if (!old || !print.hasPrinterManagementFeature) {
    return async (signal) => print.printOrder(await request(signal), order, signal);
  }
  // What an integration has confirmed is printed in the background, with its changes.
  const isPrintedAnyway = order.confirmation?.source.tag === "APIIntegration";
  if (isPrintedAnyway || equal(array(array(ItemInfo)), old.items, order.items)) return () => {};
  return async (signal) => print.printOrderChange({ ...(await request(signal)), new: order, old }, signal);
}

/** Shows the order everywhere in the program, prints it and changes its invoice: once, whoever asks for it. */
export function followPlacedOrder(env: PlacementEnv, id: string, order: OrderInfo): void {
  const { orderStore, owedPrintouts, print } = env;
  const sent = owedPrintouts.placements.find(id);
  orderStore.addOrder(order);
  if (!sent) return;
  const { invoice } = sent;
  const printTicket = print.autoPrint.read() ? ticket(env, sent, order) : () => {};
  async function updateInvoice(signal: AbortSignal): Promise<void> {
    if (!invoice) return;
    const { tryUpdateInvoice } = await import("../editedInvoice.ts"); // more script than a start should wait for
    await tryUpdateInvoice(env, invoice, order, signal);
  }
  async function follow(signal: AbortSignal): Promise<void> {
    await Promise.all([printTicket(signal), updateInvoice(signal)]);
  }
  startInBackground((signal) => owedPrintouts.placements.settle(id, follow, signal));
}

/** Goes on where an earlier run of the program was closed while an order was on its way. */
export function followOwedPlacements(env: PlacementEnv & Pick<Session, "userStorage">): void {
  const { owedPrintouts, userStorage } = env;
  for (const { id, work: sent } of owedPrintouts.placements.all()) {
    onceJustDyn(
      (order) => {
        followPlacedOrder(env, id, order);
        if (areOfOneCart(readStoredDraft(userStorage), sent.draft))
          removeStorageItem(userItems.draftOrder, userStorage);
      },
      watchPlacement(env, constDyn(sent)),
    );
  }
}

// The call

type PlacementFailure =
  | JsonRpcCallError
  | { readonly tag: "OrderRefused" }
  /** Somebody else has changed the order meanwhile, so nothing was sent. */
  | { readonly tag: "OrderChanged" };
/** The backend has no order of it; after any other failure there may be one. */
export const isCertain = ({ tag }: PlacementFailure): boolean =>
  tag === "OrderRefused" || tag === "OrderChanged" || tag === "RPCError";

export type Placed = Result<OrderInfo, PlacementFailure>;

async function place({ backend }: PlacementEnv, request: PlacePhoneOrderRequest, signal: AbortSignal): Promise<Placed> {
  const answer = await backend.placePhoneOrder(request, signal);
  if (!answer.ok) return answer;
  const { value } = answer;
  return value.tag === "CheckoutSuccess"
    ? { ok: true, value: value.result }
    : { ok: false, error: { tag: "OrderRefused" } };
}

const longestSilence = 5000;
/** The answer or, where that stays away for minutes, the order itself as soon as the live data show it. */
function answerOrOrder(
  env: PlacementEnv,
  request: PlacePhoneOrderRequest,
  sent: SentOrder,
  signal: AbortSignal,
): Promise<Placed> {
  let end = (): void => {};
  const placed = new Promise<Placed>((resolve, reject) => {
    [, end] = runCleanupScope(() => {
      const overdue = newRef<SentOrder | undefined>(undefined);
      onceJustDyn((order) => resolve({ ok: true, value: order }), watchPlacement(env, overdue.dynamic));
      const start = scopedTasks();
      start(async (own) => {
        await delay(env.timer, longestSilence, own);
        overdue.write(sent);
      });
      start((own) => place(env, request, own).then(resolve, reject));
    });
  });
  return abortable(placed, signal).finally(end);
}

interface PlacedOrder {
  readonly order: OrderInfo;
  readonly sent: SentOrder;
  /** Of each attempt. */
  readonly drafts: readonly OrderDraft[];
  readonly waiterPin: number | undefined;
}
/**
 * An order that a browser has sent twice is cooked once. The receipts into which it may have been split by now have lines of
 * the same cart, but none has a draft that was sent.
 */
async function cancelTwins(
  env: PlacementEnv,
  { drafts, order, sent, waiterPin }: PlacedOrder,
  signal: AbortSignal,
): Promise<void> {
  const reason = translateText("order.rejectReason.terminalProblem");
  const isIt: IsIt = (draft) => drafts.some((one) => isSameDraft(one, draft));
  for (const { id: orderId, restaurantId } of await placedOrders(env, sent, signal, { except: order.id, isIt })) {
    await env.backend.invalidateOrder({ orderId, reason, restaurantId, waiterPin }, signal);
  }
}

export interface Placement {
  /** Names it among the owed work. */
  readonly id: string;
  readonly request: PlacePhoneOrderRequest;
  readonly sent: SentOrder;
  /** Nobody knows how the attempt before this one has ended: its page has gone. */
  readonly mayBeUnderWay: boolean;
}

const patience = 10_000;
/** What came of an earlier attempt. One that may still be under way is waited for. */
async function earlierOrder(
  env: PlacementEnv,
  { since, work }: Owed<SentOrder>,
  mayBeUnderWay: boolean,
  signal: AbortSignal,
): Promise<OrderInfo | undefined> {
  for (;;) {
    const [order] = await placedOrders(env, work, signal);
    if (order || !mayBeUnderWay || Math.abs(env.now() - since) > patience) return order;
    await delay(env.timer, 250, signal);
  }
}

/** Places the order, unless an earlier attempt has done so although nobody was told: then that order is brought up to date. */
export async function placeOnce(
  env: PlacementEnv,
  { id, mayBeUnderWay, request, sent }: Placement,
  signal: AbortSignal,
): Promise<Placed> {
  const { placements } = env.owedPrintouts;
  const earlier = placements.all().find((one) => one.id === id);
  const placed = earlier && !sent.old && (await earlierOrder(env, earlier, mayBeUnderWay, signal));
  if (placed) {
    followPlacedOrder(env, id, placed);
    if (isSameDraft(earlier.work.draft, sent.draft)) return { ok: true, value: placed };
    const change = { ...request, existingOrderId: placed.id };
    const changed = { id: generateUUID(), mayBeUnderWay: false, request: change, sent: { ...sent, old: placed } };
    return placeOnce(env, changed, signal);
  }
  const own = earlier ? { ...earlier.work, draft: sent.draft } : sent;
  placements.note(id, own);
  const answer = await answerOrOrder(env, request, own, signal);
  if (answer.ok) {
    for (const other of placements.all()) {
      if (other.id !== id && other.work.old?.id === answer.value.id) placements.forget(other.id); // this change holds them all
    }
    followPlacedOrder(env, id, answer.value);
    if (!sent.old) {
      const drafts = earlier ? [earlier.work.draft, sent.draft] : [sent.draft];
      const { waiterPin } = request.checkoutRequest;
      const placedNow = { drafts, order: answer.value, sent: own, waiterPin };
      startInBackground((later) => cancelTwins(env, placedNow, later));
    }
  } else if (!earlier && isCertain(answer.error)) placements.forget(id);
  return answer;
}
