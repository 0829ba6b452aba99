import { onCleanup } from "../../../core/environment.ts";
import { startInBackground } from "../../../core/task.ts";
import { newTimeTrace } from "../../../core/timeTrace.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { newCall } from "../../../fennic/call.ts";
import { forEachDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import type { Invoice } from "../../../model/invoices/invoice.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { Owed } from "../../../model/orders/owedPrintouts.ts";
import { scopedTasks } from "../../../stores/scopedTasks.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { invoiceCheck } from "../editedInvoice.ts";
import { withWaiterPin } from "./checkoutRequest.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import { areOfOneCart, isSameDraft, newestOrderId, orderOnceShown, placedOrders } from "./placedOrders.ts";
import { followOnceShown, followPlacedOrder, isCertain, placeOnce } from "./placement.ts";
import type { Placed, Placement, UnansweredAttempt } from "./placement.ts";

interface PlacingState {
  readonly isPlacing: Dynamic<boolean>;
  readonly isPlaced: Dynamic<boolean>;
  /** Nobody knows whether the order has reached the backend. */
  readonly isUncertain: Dynamic<boolean>;
}

const tellFailure = ({ showMessage }: NewOrderEnv): void =>
  showMessage(translateText("views.incomingOrderDetails.confirmationFailed"));

/** The same cart was sent before, and the page went before there was an answer. */
function earlierAttempt({ draft, originalOrderInfo, owedPrintouts }: NewOrderEnv): Owed<SentOrder> | undefined {
  const isIt = (work: SentOrder): boolean => !work.old && areOfOneCart(work.draft, draft.read());
  return originalOrderInfo ? undefined : owedPrintouts.placements.all().find(({ work }) => isIt(work));
}

/** The page goes, and nobody knows yet whether the order has reached the backend. */
const lookAfter = (env: NewOrderEnv, id: string, sent: SentOrder): void =>
  startInBackground(async (signal) => {
    const found = await placedOrders(env, sent, signal);
    const isRejected = env.draft.read() === null;
    if (found.length === 0 && !isRejected) tellFailure(env);
    await followOnceShown(env, { id, work: sent }, signal);
  });

interface Placing extends PlacingState {
  readonly place: (request: PlacePhoneOrderRequest, invoice: Invoice | undefined) => void;
}
/** Places the order and leads to it, also when the answer gets lost and the order turns up by itself. */
function orderPlacing(env: NewOrderEnv, pinRefused: () => void): Placing {
  const { draft, originalDraft, originalOrderInfo: old, restaurant } = env;
  const earlier = earlierAttempt(env);
  const id = earlier?.id ?? generateUUID();
  const unanswered = newRef<UnansweredAttempt | undefined>(
    earlier && { sent: earlier.work, drafts: [earlier.work.draft], since: earlier.since },
  );
  const isPlaced = newRef(false);
  const submitting = newTimeTrace(env.trackEvent, "submit_order");
  function finish(order: OrderInfo): void {
    isPlaced.write(true);
    submitting.finish();
    env.orderSubmitted(order);
  }

  async function placeOrNote(placement: Placement, signal: AbortSignal): Promise<Placed> {
    const { sent, unanswered: before } = placement;
    const answer = await placeOnce(env, placement, signal);
    if (!answer.ok && !isCertain(answer.error)) {
      unanswered.write({ sent, drafts: [sent.draft, ...(before?.drafts ?? [])], since: undefined });
    }
    return answer;
  }
  function leave(): void {
    const attempt = unanswered.read();
    if (attempt) lookAfter(env, id, attempt.sent);
  }
  const call = newCall(placeOrNote, {
    follow: draft.close,
    done: finish,
    failed({ tag }) {
      if (tag === "PinRefused") pinRefused();
      if (tag !== "OrderChanged") return;
      unanswered.write(undefined);
      env.showMessage(translateText("views.newOrder.orderChanged"));
      env.loadAnew?.();
    },
    tell: (error) => (isCertain(error) ? tellFailure(env) : leave()),
  });
  const isOpen = (): boolean => !isPlaced.read() && !call.isRunning.read();
  onCleanup(() => isOpen() && leave());

  const start = scopedTasks();
  forEachDyn((attempt) => {
    if (!attempt) return;
    start(async (signal) => {
      const { draft: kept, order } = await orderOnceShown(env, attempt.sent, signal);
      if (!isOpen() || !isSameDraft(kept, draft.read())) return; // what staff have changed since waits for their accept
      draft.close();
      followPlacedOrder(env, id, order);
      finish(order);
    });
  }, unanswered.dynamic);

  return {
    isPlacing: call.isRunning,
    isPlaced: isPlaced.dynamic,
    isUncertain: unanswered.dynamic.map((attempt) => attempt !== undefined),
    place(request, invoice) {
      submitting.start();
      const { draft: sent = null } = request.checkoutRequest;
      const lastKnownId = unanswered.read()?.sent.lastKnownId ?? newestOrderId(env);
      call.run({
        id,
        originalDraft,
        request,
        sent: { draft: sent, invoice, lastKnownId, old, restaurantId: restaurant.id },
        unanswered: unanswered.read(),
      });
    },
  };
}

interface FinalSteps extends PlacingState {
  readonly start: () => void;
}
/** From the complete order to the placed one: the PIN, the invoice that will change with it, and the call. */
export function finalSteps(env: NewOrderEnv, currentRequest: () => PlacePhoneOrderRequest | undefined): FinalSteps {
  const { isSharedAccount } = env.staffInfo;
  const { place, ...state } = orderPlacing(env, () => isSharedAccount && pin.refused());
  const checkInvoice = invoiceCheck(env);
  const pin = pinStep(isSharedAccount, (waiterPin) => {
    const request = currentRequest();
    if (request && !state.isPlaced.read()) checkInvoice((invoice) => place(withWaiterPin(waiterPin, request), invoice));
  });
  return { ...state, start: pin.start };
}
