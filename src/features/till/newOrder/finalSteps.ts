import { onCleanup } from "../../../core/environment.ts";
import { readStorageItemMaybe } from "../../../core/storage.ts";
import { scopedTasks, startInBackground } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import { newTimeTrace } from "../../../core/timeTrace.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { userItems } from "../../../model/storedItems.ts";
import { tableName } from "../../../model/orders/orderTexts.ts";
import type { Owed } from "../../../stores/owedWork.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { invoiceCheck } from "../../invoices/editedInvoice.ts";
import { withWaiterPin } from "./checkoutRequest.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import { readStoredDraft } from "./orderDraft.ts";
import { areOfOneCart, changesOf, isSameDraft, lineNumbers, newestOrderId } from "./placedOrders.ts";
import type { PlacedOrder } from "./placedOrders.ts";
import { placeOnce, followOnceShown } from "./placement.ts";
import type { Placement } from "./placement.ts";
import { orderMessage } from "./twins.ts";

interface PlacingState {
  readonly isPlacing: Dynamic<boolean>;
  readonly isPlaced: Dynamic<boolean>;
  /** Nobody knows whether the order has reached the backend. */
  readonly isUncertain: Dynamic<boolean>;
}

/** Names the order among the owed work: windows that show the same cart, or an order in the same state, take turns by it. */
function workId({ draft, originalOrderInfo: old, owedWork }: NewOrderEnv): string {
  if (old) return `${old.id} ${old.updatedAt}`;
  const cart = draft.read();
  const isSameCart = ({ work }: Owed<SentOrder>): boolean => work.drafts.some((sent) => areOfOneCart(sent, cart));
  return owedWork.placements.all().find(isSameCart)?.id ?? lineNumbers(cart).at(-1) ?? generateUUID();
}

/** Milliseconds after which staff are told that there is no answer. */
const longestSilence = 3000;

interface Placing extends PlacingState {
  readonly place: (request: WantedOrder) => void;
}
/** Places the order and leads to it, also when the answer gets lost and the order turns up by itself. */
function orderPlacing(env: NewOrderEnv, pinRefused: () => void): Placing {
  const { draft, originalDraft = null, originalOrderInfo: old, showMessage } = env;
  const submitting = newTimeTrace(env.trackEvent, "submit_order");
  const isPlaced = newRef(false);
  let isLeft = false;
  function finish(order: OrderInfo): void {
    isPlaced.write(true);
    submitting.finish();
    env.orderSubmitted(order);
  }

  /** Of an order of which nobody knows whether it has reached the backend. */
  const arrival = newRef<Promise<PlacedOrder> | undefined>(undefined);
  /** What staff have added since waits for their accept, wherever they have been meanwhile. */
  function forget({ draft: placed }: PlacedOrder): void {
    const own = draft.read();
    if (isSameDraft(placed, own) || lineNumbers(own).length === 0) draft.clear();
  }
  /** Leads to the order once it is there. What staff have changed since waits for their accept. */
  function lookOut(arriving: Promise<PlacedOrder>): void {
    arrival.write(arriving);
    startInBackground(async () => {
      const found = await arriving;
      if (isLeft) return forget(found);
      if (isPlaced.read() || call.isRunning.read() || !isSameDraft(found.draft, draft.read())) return;
      draft.close();
      finish(found.order);
    });
  }
  const tellSilence = (): void => showMessage(translateText("views.newOrder.noAnswer"));
  let last: Placement | undefined;
  /** With a reason it is of no use to send the same once more. */
  function tellFailure(reason?: PlainKey): void {
    const message = reason ?? "views.incomingOrderDetails.confirmationFailed";
    const sent = last;
    // A new order waits in the till, unless the next customer's has taken its place. What was added to a placed one is never there.
    const isInTill = !old && areOfOneCart(readStoredDraft(env.userStorage), draft.read());
    if (!sent || isInTill) return showMessage(translateText(message));
    const { customer, fulfillmentMethod: method } = sent.request.checkoutRequest;
    const table = method.tag === "DineIn" && method.location && tableName(method.location);
    const title = [table, customer.fullName, customer.phone].filter(Boolean).join(", ") || undefined;
    const box = old ? orderMessage(old, message) : simpleMessage({ title, message: translateText(message) });
    const again = { label: translateText("generic.tryAgain"), action: () => call.run(sent) };
    env.openMessageBox({ ...box, mAction: reason ? undefined : again });
  }
  /** For staff who have left the page before it was known. */
  const tellUnlessThere = (arriving: Promise<PlacedOrder>): void =>
    startInBackground(async (signal) => {
      await env.orderStore.syncNow(signal);
      const found = await withTimeout(env.timer, 2000, () => arriving, signal);
      if (found) forget(found);
      else if (draft.read() !== null) tellFailure(); // they haven't rejected it
    });

  const call = newCall((placement: Placement, signal) => placeOnce(env, placement, signal), {
    follow: draft.close,
    done: finish,
    failed(error) {
      if (error.tag === "PinRefused") pinRefused();
      if (error.tag === "NotSent") showMessage(translateText("networkConnectionSnackbar.header"));
      if (error.tag === "Unanswered") {
        tellSilence();
        lookOut(error.arrival);
      }
      if (error.tag !== "OrderChanged") return;
      arrival.write(undefined);
      showMessage(translateText(error.reason));
      if (env.loadAnew) return error.isLocked ? undefined : env.loadAnew(); // what staff have added stays to be seen
      draft.close();
      finish(error.order);
    },
    tell(error) {
      if (error.tag === "OrderChanged") {
        // Only whom a banner has led away finds the change there, to accept it again.
        const held = readStorageItemMaybe(userItems.editedOrder, env.userStorage);
        const isKept = changesOf(held?.draft).at(-1) === changesOf(draft.read()).at(-1);
        const isGone = old && !isKept && error.reason === "views.newOrder.orderChanged";
        return tellFailure(isGone ? "views.newOrder.changeUndone" : error.reason);
      }
      if (error.tag === "PinRefused") return tellFailure("views.newOrder.authorizationFailed");
      if (error.tag !== "Unanswered") return tellFailure();
      lookOut(error.arrival);
      tellUnlessThere(error.arrival);
    },
  });
  onCleanup(() => {
    isLeft = true;
    const arriving = arrival.read();
    if (arriving && !isPlaced.read() && !call.isRunning.read()) tellUnlessThere(arriving);
  });

  const start = scopedTasks();
  const begun = workId(env);
  const work = env.owedWork.placements.find(begun);
  if (work && work.stage !== "Done") {
    startInBackground((signal) => lookOut(followOnceShown(env, { id: begun, work }, signal)));
  }
  let id: string | undefined;
  return {
    isPlacing: call.isRunning,
    isPlaced: isPlaced.dynamic,
    isUncertain: arrival.dynamic.map((arriving) => arriving !== undefined),
    place(request) {
      submitting.start();
      id ??= workId(env);
      const known = { drafts: old ? [originalDraft] : [], lastKnownId: old?.id ?? newestOrderId(env), old };
      last = { id, known, request, isLeft: () => isLeft };
      call.run(last);
      // A connection may hang for minutes without breaking, and an attempt before is looked for at length.
      start(async (signal) => {
        await delay(env.timer, arrival.read() ? 0 : longestSilence, signal);
        if (call.isRunning.read()) tellSilence();
      });
    },
  };
}

interface FinalSteps extends PlacingState {
  readonly start: () => void;
}
/** From the complete order to the placed one: the PIN, the invoice that will change with it, and the call. */
export function finalSteps(env: NewOrderEnv, currentRequest: () => WantedOrder | undefined): FinalSteps {
  const { place, ...state } = orderPlacing(env, () => pin.refused()); // the account may have become a shared one just now
  const checkInvoice = invoiceCheck();
  const pin = pinStep(env.staffInfo.isSharedAccount, (waiterPin) => {
    const request = currentRequest();
    if (!request || state.isPlaced.read()) return;
    checkInvoice(!!env.originalOrderInfo?.invoiceInfo, () => place(withWaiterPin(waiterPin, request)));
  });
  return { ...state, start: pin.start };
}
