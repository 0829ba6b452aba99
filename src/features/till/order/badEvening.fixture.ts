import type { Backend } from "../../../backend/backend.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { memoryStorage } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { abortable } from "../../../core/task.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { generateUUID, UUID } from "../../../core/uuid.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { CartState } from "../../../model/checkout/cartState.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import { OrderId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import { orderItemsDiffUngrouped } from "../../../model/orders/itemsDiff.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { orderLines } from "../../../model/orders/orderInfo.ts";
import { emptyDeliveryState } from "../../../stores/deliveryStore.ts";
import { mergeOrders, withOwnCopy } from "../../../stores/mergeOrders.ts";
import { openOwedWork } from "../../../stores/owedWork.ts";
import { decided, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import type { Message } from "../../../ui/messageBox.ts";
import { testDeliveryStore } from "../../delivery/deliveries.fixture.ts";
import type { OrderPrintRequest } from "../../printing/printService.ts";
import { testSession } from "../../testSession.fixture.ts";
import { newOutbox } from "../outbox/newOutbox.ts";
import { cartOf, noon, restaurantId } from "../outbox/outgoing.fixture.ts";
import { lost, unbilled } from "../outbox/tillWindow.fixture.ts";
import { orderScreens } from "./orderScreen.fixture.ts";

/** What becomes of a call that places an order. */
export interface Fate {
  /** Milliseconds until the backend takes it; a browser repeats a call whose connection breaks. */
  readonly arrivals: readonly number[];
  /** Milliseconds until there is an answer; never without. */
  readonly answer: number | undefined;
  readonly says?: "lost" | "error" | "refused";
}
const prompt: Fate = { arrivals: [20], answer: 40 };

/** Each has a number of its own. */
export type Dish = string;
/** The last one first, as the till keeps them. */
export const dishesIn = (draft: OrderDraft = null): readonly Dish[] =>
  (readDraftItem(draft, "cartState")?.items ?? []).map(({ key }) =>
    key.tag === "CustomProduct" ? key.contents.name : "",
  );
const plainDish = { ...orderLines(testOrder(1))[0]!, description: { tag: "NoDescription" }, note: undefined } as const;
const dishesOf = (order: OrderInfo): readonly Dish[] => orderLines(order).map(({ name }) => name);

const settled = (): Promise<void> => new Promise((resolve) => void setImmediate(resolve));

/** Where something is made of each order. */
export const places = ["kitchen", "bar"] as const;

/** A terminal: what its windows share. */
const newTerminal = () => ({
  notes: new Map<string, string>(),
  userStorage: memoryStorage(),
  /** Tells each open window of those that have closed. */
  closed: new Set<() => void>(),
  faults: {
    /** What becomes of the next calls. */
    fates: [] as Fate[],
    /** Until when there is no network. */
    offlineUntil: 0,
    /** Milliseconds by which live data come late. */
    lag: 50,
    /** Milliseconds that a ticket takes at the bar. */
    printing: 100,
    /** So many of the next tickets fail there. */
    withoutPaper: 0,
  },
});
export type Terminal = ReturnType<typeof newTerminal>;

/** A restaurant where calls, answers, live data and tickets come late or get lost, in a time that is moved by hand. */
export function openRestaurant() {
  const run = generateUUID(); // the turns of all tests go by names
  const clock = handClock(noon, settled);
  const after = (ms: number): Promise<void> =>
    new Promise((resolve) => void clock.timer.setTimeout(ms, () => resolve()));
  const log: string[] = [];
  const note = (text: string): void => void log.push(`${((clock.now() - noon) / 1000).toFixed(3)} ${text}`);

  const cartWith = (dishes: readonly Dish[]): CartState =>
    cartOf(new Map(dishes.map((name) => [UUID(`${run.slice(0, 24)}${name.padStart(12, "0")}`), name])));

  // The backend
  /** Those that bring an order and haven't arrived, and all questions that were asked so far. */
  const calls = { underWay: 0, questions: 0 };
  interface Kept {
    readonly draft: OrderDraft;
    readonly info: OrderInfo;
    /** All dishes that have been in it. */
    readonly ever: readonly Dish[];
  }
  const orders = new Map<OrderId, Kept>();
  const changed = new Set<() => void>();
  function keep(id: OrderId, draft: OrderDraft, changes: Partial<OrderInfo>): OrderInfo {
    const before = orders.get(id)?.info ?? testOrder(id, { ...unbilled, restaurantId, shortId: `${id}` });
    const items = dishesIn(draft).map((name) => [{ ...plainDish, name, quantity: 1 }]);
    const updatedAt = (Math.floor(clock.now() / 1000) * 1000) as UTCTime;
    const info = { ...before, items, updatedAt, ...changes };
    orders.set(id, { draft, info, ever: [...(orders.get(id)?.ever ?? []), ...dishesIn(draft)] });
    for (const tell of changed) tell();
    return info;
  }
  function place({ checkoutRequest, existingOrderId }: PlacePhoneOrderRequest): OrderInfo | undefined {
    const { draft = null, fulfillmentMethod } = checkoutRequest;
    const id = existingOrderId ?? OrderId(orders.size + 1);
    if (orders.get(id)?.info.invalidation) return undefined;
    note(`backend: order ${id} has ${dishesIn(draft).join()}`);
    return keep(id, draft, { fulfillmentMethod: fulfillmentMethod as OrderInfo["fulfillmentMethod"] });
  }
  function invalidate(id: OrderId): void {
    note(`backend: order ${id} is cancelled`);
    keep(id, orders.get(id)!.draft, { invalidation: decided.invalidation });
  }

  // The kitchen and the bar
  const made = new Map<string, readonly Dish[]>();
  const madeOf = (id: OrderId, place: string): readonly Dish[] => made.get(`${id} ${place}`) ?? [];
  /** Orders of which staff have read that a ticket has failed. */
  const unprinted = new Set<OrderId>();
  const freeAt = new Map<string, number>();
  /** A printer takes one ticket after the other. */
  async function print(place: string, ms: number): Promise<void> {
    const end = Math.max(freeAt.get(place) ?? 0, clock.now()) + ms;
    freeAt.set(place, end);
    await after(end - clock.now());
  }
  function bring(id: OrderId, place: string, added: readonly Dish[], removed: readonly Dish[]): void {
    note(`${place}: order ${id} +${added.join()} -${removed.join()}`);
    const all = [...madeOf(id, place), ...added];
    for (const dish of removed) if (all.includes(dish)) all.splice(all.indexOf(dish), 1);
    made.set(`${id} ${place}`, all);
  }
  /** Staff do so, with a ticket for all who make something of it. */
  function cancel(id: OrderId): void {
    invalidate(id);
    for (const place of places) void print(place, 100).then(() => bring(id, place, [], madeOf(id, place)));
  }

  async function openWindow(name: string, terminal: Terminal) {
    const { closed, faults, notes, userStorage } = terminal;
    const isOffline = (): boolean => clock.now() < faults.offlineUntil;
    let isOpen = true;
    /** Nothing comes back to a window that has been closed. */
    async function here<T>(work: Promise<T>, signal = new AbortController().signal): Promise<T> {
      const outcome = await abortable(Promise.allSettled([work]), signal);
      if (!isOpen) await new Promise(() => {});
      return outcome[0].status === "fulfilled" ? outcome[0].value : Promise.reject(outcome[0].reason as Error);
    }

    // Its calls
    async function answered<T>(answer: () => T) {
      calls.questions++;
      await after(20);
      const value = isOffline() ? undefined : ({ ok: true, value: answer() } as const);
      await after(20);
      return (!isOffline() && value) || ({ ok: false, error: "lost" } as const);
    }
    async function call(request: PlacePhoneOrderRequest): ReturnType<Backend["placePhoneOrder"]> {
      const { answer, arrivals, says } = isOffline()
        ? { ...prompt, arrivals: [], says: "lost" }
        : (faults.fates.shift() ?? prompt);
      const { checkoutRequest, existingOrderId = "a new order" } = request;
      note(
        `${name}: sends ${dishesIn(checkoutRequest.draft).join()} for ${existingOrderId}, ${says ?? `answer after ${answer}`}`,
      );
      let placed: OrderInfo | undefined;
      calls.underWay += arrivals.length;
      for (const ms of arrivals) {
        void after(ms).then(() => {
          calls.underWay--;
          placed = place(request);
        });
      }
      await (answer === undefined ? new Promise(() => {}) : after(answer));
      if (says === "error")
        return { ok: false, error: { tag: "RPCError", contents: { code: -32_603, message: "Error" } } };
      if (says === "refused")
        return { ok: true, value: { tag: "CheckoutFailure", errors: [], fatalError: [{ tag: "InvalidCoupon" }] } };
      if (says === "lost" || isOffline() || !placed) return lost;
      return { ok: true, value: { tag: "CheckoutSuccess", errors: [], result: placed } };
    }

    // The live data
    const live = newRef<readonly OrderInfo[]>([]);
    let [own, theirs]: (readonly OrderInfo[])[] = [[], []];
    function show(): void {
      if (isOpen) live.write(mergeOrders(theirs!, own!).map(({ order }) => order));
    }
    async function follow(ms: number): Promise<boolean> {
      await after(ms);
      if (isOffline()) return false;
      theirs = [...orders.values()].map(({ info }) => info);
      show();
      return true;
    }
    async function hear(): Promise<void> {
      for (let ms = faults.lag; isOpen && !(await follow(ms)); ms = faults.offlineUntil - clock.now() + 100);
    }
    const listen = (): void => void hear();
    changed.add(listen);
    if (!(await follow(0))) listen();

    /** One printer may have its ticket while the other is slow, or has no paper. */
    async function printAll(
      { parts }: OrderPrintRequest,
      id: OrderId,
      dishes: { readonly added: readonly Dish[]; readonly removed: readonly Dish[] },
      signal: AbortSignal,
    ): Promise<void> {
      async function printAt(place: string): Promise<void> {
        if (parts?.isOver(place)) return;
        const isBar = place === "bar";
        await here(print(place, isBar ? faults.printing : 100), signal);
        if (isBar && faults.withoutPaper > 0) {
          faults.withoutPaper--;
          unprinted.add(id);
          throw new Error("No paper");
        }
        bring(id, place, dishes.added, dishes.removed);
        await parts?.note(place, true);
      }
      await Promise.all(places.map(printAt));
    }

    const boxes: Message[] = [];
    const otherClosed = newRootEvent<void>();
    closed.add(otherClosed.fire);
    const texts = {
      all: async () => (await after(1), new Map(notes)),
      read: async (key: string) => (await after(1), notes.get(key)),
      async write(key: string, text: string | undefined) {
        if (isOpen && text === undefined) notes.delete(key);
        else if (isOpen) notes.set(key, text!);
        await after(1);
      },
    };
    const session = testSession({
      backend: {
        getOrderDetails: ({ orderId }, signal) =>
          here(
            answered(() => ({ order: orders.get(orderId)!.info })),
            signal,
          ),
        getOrderDraft: ({ orderId }, signal) =>
          here(
            answered(() => orders.get(orderId)!.draft ?? undefined),
            signal,
          ),
        async invalidateOrder({ orderId }, signal) {
          const answer = await here(
            answered(() => invalidate(orderId)),
            signal,
          );
          return answer.ok ? { ok: true, value: { invalidation: decided.invalidation } } : lost;
        },
        placePhoneOrder: (request, signal) => here(call(request), signal),
      },
      deliveryStore: testDeliveryStore(emptyDeliveryState),
      menuStore: { menusFull: constDyn(new Map([[restaurantId, emptyMenu]])) },
      now: clock.now,
      openMessageBox(box) {
        if (!isOpen) return;
        note(`${name}: box "${box.title ?? ""}: ${box.message}"`);
        boxes.push(box);
      },
      orderStore: {
        addOrder(copy) {
          own = withOwnCopy(copy, mergeOrders(theirs!, own!));
          show();
        },
        allOrders: live.dynamic,
        order: (id) => live.dynamic.map((all) => all.find((one) => one.id === id)),
        syncNow: (signal) => here(follow(40), signal),
      },
      owedWork: await openOwedWork(texts, clock.now, otherClosed.event),
      print: {
        autoPrint: constDyn(true),
        hasPrinterManagementFeature: true,
        printOrder: (request, order, signal) =>
          printAll(request, order.id, { added: dishesOf(order), removed: [] }, signal),
        printOrderChange(request, signal) {
          const { addedItems, removedItems } = orderItemsDiffUngrouped({ current: request.new, previous: request.old });
          const namesOf = (items: typeof addedItems): readonly Dish[] => items.map(({ name }) => name);
          return printAll(
            request,
            request.new.id,
            { added: namesOf(addedItems), removed: namesOf(removedItems) },
            signal,
          );
        },
      },
      showMessage: (text) => isOpen && note(`${name}: strip "${text}"`),
      timer: {
        setTimeout: (ms, task) => clock.timer.setTimeout(ms, (signal) => (isOpen ? task(signal) : undefined)),
        cancelTimeout: clock.timer.cancelTimeout,
      },
      userStorage: {
        ...userStorage,
        onModification: () => () => {},
        setRawItem: (key, value) => isOpen && userStorage.setRawItem(key, value),
        removeRawItem: (key) => isOpen && userStorage.removeRawItem(key),
      } as Storage,
    });

    const [outbox, end] = runCleanupScope(() =>
      newOutbox({
        ...session,
        closeMessage() {},
        openTill({
          edited,
          request: {
            checkoutRequest: { fulfillmentMethod: method },
          },
        }) {
          if (edited) screens.open({ orderId: edited.orderInfo.id });
          else if (method.tag === "DineIn") screens.open({ dineInLocation: method.location! });
        },
      }),
    );
    const screens = orderScreens({ ...session, outbox });
    return {
      name,
      orders: live.dynamic,
      outbox,
      screen: screens.shown,
      open: screens.open,
      /** Of a dialog on the top the others must wait. */
      box: () => boxes.filter(({ isOpen: isShown }) => isShown?.read() ?? true).at(-1),
      dismiss: (box: Message) => void boxes.splice(boxes.indexOf(box), 1),
      close() {
        note(`${name}: closed`);
        isOpen = false;
        changed.delete(listen);
        closed.delete(otherClosed.fire);
        for (const tell of closed) void after(3000).then(() => closed.has(tell) && tell());
        end();
      },
    };
  }
  return { calls, cancel, cartWith, clock, log, madeOf, newTerminal, note, openWindow, orders, unprinted };
}
export type Restaurant = ReturnType<typeof openRestaurant>;
export type TillWindow = Awaited<ReturnType<Restaurant["openWindow"]>>;
