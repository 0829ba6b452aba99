import { vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { memoryStorage } from "../../../core/storage.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { emptyDeliveryState } from "../../../stores/deliveryStore.ts";
import { openOwedWork } from "../../../stores/owedWork.ts";
import type { Note } from "../../../stores/owedWork.ts";
import { testOrder as anyOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import type { Message } from "../../../ui/messageBox.ts";
import { testDeliveryStore } from "../../delivery/deliveries.fixture.ts";
import type { PrintService } from "../../printing/printService.ts";
import { testSession } from "../../testSession.fixture.ts";
import { lineNumbers } from "../drafts/sameDraft.ts";
import { watchLateCalls } from "./afterPlacing.ts";
import { newOutbox } from "./newOutbox.ts";
import { noon, outgoing, requestOf, restaurantId } from "./outgoing.fixture.ts";
import { accepted } from "./outgoingSteps.ts";
import { attempt } from "./placing.ts";
import { newestOrderId } from "./shownOrder.ts";

/** No answer ever comes. */
export const never = (): Promise<never> => new Promise(() => {});
const testOrder = (id: number, changes: Partial<OrderInfo> = {}): OrderInfo =>
  anyOrder(id, { invoiceInfo: undefined, ...changes });
export const unbilled = { hasOrderDraft: true, invoiceInfo: undefined, receiptInfo: undefined };
/** A backend that takes every order, and a device that is used there. */
export function openRestaurant(placed: Partial<OrderInfo> = {}) {
  const orders = newRef<readonly OrderInfo[]>([testOrder(1, unbilled)]);
  const drafts = new Map<OrderId, OrderDraft>();
  let changes = 0;
  const place = ({ checkoutRequest, existingOrderId }: PlacePhoneOrderRequest): OrderInfo => {
    const { draft = null } = checkoutRequest;
    const id = existingOrderId ?? OrderId(orders.read().length + 1);
    const items = lineNumbers(draft).flatMap(() => testOrder(id).items.slice(0, 1));
    const updatedAt = (noon + ++changes) as UTCTime;
    const order = testOrder(id, {
      ...unbilled,
      items,
      restaurantId,
      updatedAt,
      ...placed,
    });
    drafts.set(id, draft);
    orders.modify((before) => [...before.filter((one) => one.id !== id), order]);
    return order;
  };
  const placePhoneOrder = vi.fn<Backend["placePhoneOrder"]>(async (request) => ({
    ok: true,
    value: { tag: "CheckoutSuccess", errors: [], result: place(request) },
  }));
  const invalidation = { message: undefined } as never;
  const cancel = (id: number): void =>
    orders.modify((before) => before.map((one) => (one.id === id ? { ...one, invalidation } : one)));
  const invalidateOrder = vi.fn<Backend["invalidateOrder"]>(async ({ orderId }) => {
    cancel(orderId);
    return { ok: true, value: { invalidation } };
  });
  const getOrderDraft: Backend["getOrderDraft"] = async ({ orderId }) => ({
    ok: true,
    value: drafts.get(orderId) ?? undefined,
  });
  const getOrderDetails: Backend["getOrderDetails"] = async ({ orderId }) => ({
    ok: true,
    value: { order: orders.read().find(({ id }) => id === orderId)! },
  });
  return {
    backend: { getOrderDetails, getOrderDraft, invalidateOrder, placePhoneOrder },
    cancel,
    change: (id: number, draft: OrderDraft): void => {
      drafts.set(OrderId(id), draft);
      const updatedAt = (noon + ++changes) as UTCTime;
      orders.modify((before) => before.map((one) => (one.id === id ? { ...one, updatedAt } : one)));
    },
    clock: handClock(noon),
    deliveryStore: testDeliveryStore(emptyDeliveryState),
    firstCart: generateUUID(), // windows of all tests take turns
    invalidateOrder,
    orders,
    place,
    placePhoneOrder,
    printOrder: vi.fn<PrintService["printOrder"]>(async () => {}),
    printOrderChange: vi.fn<PrintService["printOrderChange"]>(async () => {}),
    storage: memoryStorage(),
    texts: memoryTexts(),
  };
}

/** A window with the till. Without another one's restaurant it has one of its own. */
export async function openTill(restaurant = openRestaurant()) {
  const { backend, clock, deliveryStore, firstCart, orders, printOrder, printOrderChange, storage, texts } = restaurant;
  const env = testSession({
    backend,
    deliveryStore,
    menuStore: { menusFull: constDyn(new Map([[restaurantId, emptyMenu]])) },
    now: clock.now,
    orderStore: {
      addOrder() {},
      allOrders: orders.dynamic,
      order: (id) => orders.dynamic.map((all) => all.find((one) => one.id === id)),
      syncNow: async () => {},
    },
    owedWork: await openOwedWork(texts, clock.now),
    print: { autoPrint: constDyn(true), hasPrinterManagementFeature: true, printOrder, printOrderChange },
    timer: clock.timer,
    userStorage: storage,
  });
  const page = new AbortController();
  let placedBefore = 0;
  /** One attempt at a new order, or at a change of one that was found with a draft. Gives the order, or why there is none. */
  async function send(draft: OrderDraft, old?: OrderInfo, found: OrderDraft = null, changes = {}): Promise<unknown> {
    const order = outgoing(draft, {
      acceptedAt: clock.now(),
      edited: old && { draft: found, orderInfo: old },
      lastKnownId: old?.id ?? newestOrderId(env),
      request: requestOf(draft, changes),
    });
    const id = `${firstCart} ${old?.id ?? `new ${placedBefore}`}`;
    const outcome = await new Promise((tell, fail) => {
      const inTurn = async (note: Note<OutgoingOrder>, signal: AbortSignal): Promise<void> => {
        await note.write(accepted(note.read(), order, note.age()));
        const write: typeof note.write = (next) => {
          if (next && "order" in next.state) tell(next.state.order.id);
          return note.write(next);
        };
        const turn = { ...note, write, waiterPin: undefined };
        await attempt(env, turn, { isDue: true, isWanted: true }, signal);
        void watchLateCalls(env, turn, page.signal).catch(() => {});
        const { state } = note.read()!;
        tell("order" in state ? state.order.id : state.tag === "Returned" ? state.why : "Unanswered");
      };
      env.owedWork.orders.inTurn(id, inTurn, page.signal).catch(fail);
    });
    if (!old && typeof outcome === "number") placedBefore++;
    return outcome;
  }
  return {
    ...restaurant,
    close: () => page.abort(),
    env,
    owed: () => env.owedWork.orders.all().filter(({ work }) => work.state.tag !== "Done"),
    /** As the program starts: it goes on with what was left. Gives what staff read, and where their answers lead. */
    resume: () => {
      const boxes: Message[] = [];
      const strips: string[] = [];
      const tills: string[] = [];
      const [outbox, end] = runCleanupScope(() =>
        newOutbox({
          ...env,
          closeMessage() {},
          openMessageBox: (box) => void boxes.push(box),
          openTill: ({ label }) => void tills.push(label),
          showMessage: (text) => void strips.push(text),
        }),
      );
      return { end, outbox, strips, tills, openBoxes: () => boxes.filter(({ isOpen }) => isOpen?.read() ?? true) };
    },
    restaurant,
    send,
  };
}
export type Till = Awaited<ReturnType<typeof openTill>>;
/** What needs no timer has happened. */
export const settled = () => new Promise((resolve) => void setTimeout(resolve, 5));
export const lost = { ok: false, error: { tag: "NetworkError", contents: "lost" } } as const;
