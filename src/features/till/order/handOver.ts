import { newTimeTrace } from "../../../core/timeTrace.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { combine, forEachDyn, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import type { OutgoingOrder, OutgoingState, ReturnReason } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { orderTitle, tableName } from "../../../model/orders/orderTexts.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import type { Cart } from "../../cart/cart.ts";
import { cartItemDetailsName } from "../../cart/itemTexts.ts";
import { lineNumbers } from "../drafts/sameDraft.ts";
import { reasonText } from "../outbox/outgoingSteps.ts";
import { newestOrderId } from "../outbox/shownOrder.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";

// Between the page and the outbox: an accepted order is the session's, and its page only watches what comes of it.

/** What staff call an order that they no longer see: by its table or its guest, else by its number or its dishes. */
function labelOf({ checkoutRequest }: WantedOrder, old: OrderInfo | undefined, { products }: Cart): string {
  const { customer, fulfillmentMethod: method } = checkoutRequest;
  const table = method.tag === "DineIn" && method.location && tableName(method.location);
  const who = [table, customer.fullName, customer.phone].filter(Boolean);
  if (who.length > 0) return who.join(", ");
  if (old) return orderTitle(old);
  const names = products.map(({ details }) => cartItemDetailsName(currentLocale(), details));
  return names.reverse().join(", ");
}

/** What the page tells apart. */
const stageOf = (order: OutgoingOrder | undefined): string | undefined =>
  order && "order" in order.state ? "There" : order?.state.tag;

interface Reactions {
  /** Staff have the order back, with what speaks against it. */
  readonly objected: (result: CheckoutResult<unknown> | undefined) => void;
  /** Gives false if there is nothing to show. */
  readonly showObjections: () => boolean;
  readonly pinRefused: () => void;
}
interface HandOver {
  /** The order is being placed, or has been. */
  readonly isOnItsWay: Dynamic<boolean>;
  readonly send: (request: WantedOrder, isChecked: boolean, waiterPin?: number) => void;
  /** Staff go before they have been asked what is still open: the order waits for them. */
  readonly leave: (request: WantedOrder) => void;
}

export function handOver(env: NewOrderEnv, cart: Dynamic<Cart>, reactions: Reactions): HandOver {
  const { draft, edited, outbox, outgoing } = env;
  const old = edited?.orderInfo;
  const submitting = newTimeTrace(env.trackEvent, "submit_order");

  function note(request: WantedOrder, state: OutgoingState, waiterPin?: number): string {
    const ofCart = old ? undefined : lineNumbers(draft.read()).at(-1); // another window may show the same cart
    const id = outgoing.read() ?? ofCart ?? generateUUID();
    const order: OutgoingOrder = {
      acceptedAt: env.now(),
      attempts: [],
      edited: edited && { draft: edited.draft, orderInfo: edited.orderInfo },
      label: labelOf(request, old, cart.read()),
      lastKnownId: old?.id ?? newestOrderId(env),
      request: { ...request, existingOrderId: undefined },
      state,
    };
    const noted = outbox.accept(id, order, waiterPin);
    if (outgoing.read() === undefined) draft.moveTo(outbox.draftStorage(id), noted);
    return id;
  }

  const order = combine(outgoing.dynamic, outbox.orders, (id, all) => (id === undefined ? undefined : all.get(id)));
  function tell(why: ReturnReason, returned: OutgoingOrder): void {
    if (why.tag === "PinRefused") return reactions.pinRefused(); // the account may have become a shared one just now
    if (why.tag === "OrderRefused" && why.result && reactions.showObjections()) return;
    if (why.tag !== "OrderChanged") {
      const message = translateText(reasonText(returned, why));
      const isOpen = order.map((now) => now?.state.tag === "Returned"); // it may have arrived after all
      return env.openMessageBox({ ...simpleMessage({ title: undefined, message }), isOpen });
    }
    env.showMessage(translateText(why.text));
    if (why.isLocked) return; // what staff have added stays to be seen
    if (edited) edited.loadAnew();
    else env.openTill(returned); // an earlier attempt at the new order has arrived: it is a placed one by now
  }
  let isOpening = true; // staff come back to an order whose box has told them why
  let hasAccepted = false; // on this page, not before they came back to it
  forEachDyn(
    (now) => {
      if (!now) return;
      const { state } = now;
      if (state.tag === "Returned") {
        reactions.objected(state.why.tag === "OrderRefused" ? state.why.result : undefined);
        if (!isOpening) tell(state.why, now);
      } else if ("order" in state) {
        draft.close();
        submitting.finish();
        if (hasAccepted || !edited) return env.orderSubmitted(state.order);
        for (const ref of [outgoing, outbox.opened]) ref.write(undefined);
        edited.loadAnew(); // staff have come back to add something, and now they can
      }
    },
    uniqDynBy((before, now) => stageOf(before) === stageOf(now), order),
  );
  isOpening = false;

  return {
    isOnItsWay: uniqDyn(order.map((one) => one !== undefined && one.state.tag !== "Returned")),
    send(request, isChecked, waiterPin) {
      submitting.start();
      hasAccepted = true;
      const id = note(request, { tag: "Accepted", isChecked }, waiterPin);
      outbox.opened.write(id);
      outgoing.write(id);
    },
    leave: (request) => void note(request, { tag: "Returned", draft: undefined, why: { tag: "NotSent" } }),
  };
}
