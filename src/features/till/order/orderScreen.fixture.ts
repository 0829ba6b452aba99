import { runCleanupScope } from "../../../core/environment.ts";
import { removeStorageItem, writeStorageItem } from "../../../core/storage.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { CartState } from "../../../model/checkout/cartState.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { draftItem } from "../../../model/checkout/draftItems.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderId } from "../../../model/ids.ts";
import type { DineInLocation } from "../../../model/places.ts";
import { userItems } from "../../../model/storedItems.ts";
import type { Session } from "../../session.ts";
import { openDraft, readStoredDraft } from "../drafts/orderDraft.ts";
import { obstacleTo } from "../obstacle.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import type { Outbox } from "../outbox.ts";
import { requestOf, restaurantId } from "../outbox/outgoing.fixture.ts";
import { outgoingFor } from "../outbox/outgoingSteps.ts";
import { openEditedOrder } from "./editedOrder.ts";
import { handOver } from "./handOver.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";

/** What the till is opened for: a table, or an order that is there. */
export interface Place {
  readonly dineInLocation?: DineInLocation;
  readonly orderId?: OrderId;
}
type Env = Session & { readonly outbox: Outbox };

const closed = {
  /** Staff can work at it. */
  isReady: (): boolean => false,
  place: {} as Place,
  draft: (): OrderDraft => null,
  outgoing: (): OutgoingOrder | undefined => undefined,
  enter: (_cart: CartState): void => {},
  accept: (): void => {},
  reject: (): void => {},
  leave: (): void => {},
};
export type OrderScreen = typeof closed;

/** The till's order screen without what it shows, one at a time. */
export function orderScreens(env: Env) {
  const { outbox, userStorage } = env;
  const { opened } = outbox;
  let shown = closed;

  function open(place: Place): void {
    shown.leave();
    const outgoing = newRef(outgoingFor({ tag: "", ...place }, outbox.orders.read(), opened.read()));
    opened.write(outgoing.read());
    let end = (_isLeft: boolean): void => {};
    let [isLeft, visits] = [false, 0];
    function leave(): void {
      if (isLeft) return;
      isLeft = true;
      shown = closed;
      end(true);
      if (opened.read() === outgoing.read()) opened.write(undefined);
    }
    const screen = { ...closed, place, leave };
    shown = screen;

    function show(edited: NewOrderEnv["edited"]): void {
      const visit = ++visits;
      const id = outgoing.read();
      const order = edited && openEditedOrder(env, edited, id);
      if (outbox.holds(readStoredDraft(userStorage))) removeStorageItem(userItems.draftOrder, userStorage);
      const draft = openDraft(order || id === undefined ? (order?.storage ?? userStorage) : outbox.draftStorage(id));
      const handOverEnv = { ...env, draft, edited, openTill: () => open(place), orderSubmitted: leave, outgoing };
      const reactions = { objected() {}, pinRefused() {}, showObjections: () => false };
      const [hand, endHandOver] = runCleanupScope(() =>
        handOver(handOverEnv as unknown as NewOrderEnv, constDyn({ products: [] } as never), reactions),
      );
      const endVisit = (isForGood: boolean): void => {
        endHandOver();
        (isForGood ? order?.leave : order?.pause)?.();
      };
      if (visit !== visits || isLeft) return endVisit(isLeft); // it has led on at once
      end = endVisit;
      Object.assign(screen, {
        isReady: () => !isLeft && !hand.isOnItsWay.read(),
        draft: () => draft.read(),
        outgoing: () => outbox.orders.read().get(outgoing.read() ?? ""),
        enter: (cart: CartState) => writeStorageItem(draftItem("cartState") as never, draft.storage as never, cart),
        accept() {
          const method = edited?.orderInfo.fulfillmentMethod;
          const location = method?.tag === "DineIn" ? method.location : place.dineInLocation;
          hand.send(requestOf(draft.read(), { fulfillmentMethod: { tag: "DineIn", location } }), true);
        },
        reject() {
          draft.close();
          leave();
        },
      });
    }
    async function load(orderId: OrderId): Promise<void> {
      visits++;
      end(false);
      end = () => {};
      screen.isReady = () => false;
      const found = await loadOrderWithDraft(env, { orderId, restaurantId }, new AbortController().signal);
      if (isLeft) return;
      if (!found.ok || obstacleTo("edit", env, found.value.orderInfo)) return leave();
      show({ ...found.value, isTimeKept: newRef(true), loadAnew: () => void load(orderId) });
    }
    if (place.orderId === undefined) show(undefined);
    else void load(place.orderId);
  }
  return { open, shown: () => shown };
}
