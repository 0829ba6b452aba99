import { onCleanup } from "../../../core/environment.ts";
import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { abortable, startInBackground } from "../../../core/task.ts";
import { newTimeTrace } from "../../../core/timeTrace.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { newCall } from "../../../fennic/call.ts";
import { combine, forEachDyn, onceJustDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import { hasDevelopmentFeature } from "../../../model/staff/permissions.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import { scopedTasks } from "../../../stores/scopedTasks.ts";
import { isDialogOpen } from "../../../ui/dialogStack.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { cartDiagnostics } from "../cartPanel/cartDiagnostics.ts";
import {
  deliveryAddressKey,
  diagnosticsFor,
  hasNoRelevantDiagnostic,
  mergeDiagnostics,
  orderKey,
  simpleDiagnostic,
} from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";
import { invoiceCheck } from "../editedInvoice.ts";
import { fulfillmentTimeDialogWidget } from "../fulfillmentTimeDialog.ts";
import { obstacleTo } from "../obstacle.ts";
import { validationDiagnostics } from "./checkoutErrors.ts";
import { buildPlacePhoneOrderRequest, validationOf, withWaiterPin } from "./checkoutRequest.ts";
import { diagnosticsDialog } from "./newOrderDialogs.ts";
import type { AddressLookup, NewOrderEnv } from "./newOrderEnv.ts";
import type { NewOrderState } from "./newOrderState.ts";
import {
  areOfOneCart,
  followPlacedOrder,
  isCertain,
  isSameDraft,
  newestOrderId,
  placedOrders,
  placeOnce,
  watchPlacement,
} from "./placement.ts";
import type { Placed, Placement } from "./placement.ts";

const none: Diagnostics = new Map();
const faultyField = ".till-form :is(.mdc-text-field--invalid, .form__error-message ~ *) :is(input, textarea)";

/** An address that can't be delivered to as usual needs a price; the order can go on all the same. */
function addressDiagnostics(method: MenuFulfillmentMethod, lookup: AddressLookup): Diagnostics {
  if (method !== "Delivery" || lookup.tag !== "Done") return none;
  const { coordinates, deliveryInfo } = lookup.contents;
  if (coordinates && deliveryInfo) return none;
  const summaryMessage = translateText(
    coordinates ? "deliveryAddress.validation.outsideDeliveryZone" : "deliveryAddress.validation.invalidAddress",
  );
  const message = `${summaryMessage} ${translateText("views.newOrder.pleaseProvideDeliveryCost")}`;
  return diagnosticsFor(deliveryAddressKey, [{ ...simpleDiagnostic("Warning", message), summaryMessage }]);
}

/** Guests at the bar get their food when it is ready. */
const hasFulfillmentTime = (method: MenuFulfillmentMethod, { tag }: OrderOrigin): boolean =>
  method !== "DineIn" && tag !== "Bar" && tag !== "QrWaiter" && tag !== "Custom";

export interface Submission {
  /** What the accept button does once the order is complete. */
  readonly proceed: () => void;
  /** It is being placed, or has been. */
  readonly isOnItsWay: Dynamic<boolean>;
  /** The backend is being asked. */
  readonly isRunning: Dynamic<boolean>;
  readonly diagnostics: Dynamic<Diagnostics>;
}

/** The road from the accept button to the placed order. Mounts the dialogs on it. */
export function orderSubmission(env: NewOrderEnv, state: NewOrderState): Submission {
  const { backend, draft, isTablet, mode, now, originalOrderInfo, restaurant, staffInfo, trackEvent } = env;
  const { accepted, cart, form, localTime, method, overrides, route, tab } = state;
  const chosen = method.choice.currentChoice;
  const locale = currentLocale();

  const hasSubmitted = newRef(false);
  const validation = newRef<CheckoutResult<OrderInfo> | undefined>(undefined);
  const diagnostics = combine(
    combine(chosen.dynamic, form.addressLookup, addressDiagnostics),
    form.result.map((result) =>
      result.ok
        ? none
        : diagnosticsFor(
            orderKey,
            result.error.errors.map((message) => simpleDiagnostic("Error", message)),
          ),
    ),
    cartDiagnostics({ cart, hasSubmitted: hasSubmitted.dynamic, localTime, overrides }),
    validation.dynamic.map((result) => (result ? validationDiagnostics(restaurant.currency, result) : none)),
    (...all) => mergeDiagnostics(all),
  );

  /** Made at each tap, so that it has what was chosen last. */
  function currentRequest(): PlacePhoneOrderRequest | undefined {
    const result = form.result.read();
    if (!result.ok) return undefined;
    return buildPlacePhoneOrderRequest({
      cart: cart.read(),
      draft: draft.read(),
      existingOrderId: mode.tag === "EditingOrder" ? mode.contents : undefined,
      form: result.value,
      locale,
      restaurantId: restaurant.id,
      vekConfirmationType: env.phone === undefined ? "Other" : "Caller",
    });
  }

  // Placing

  const { placements } = env.owedPrintouts;
  const isOfThisOrder = ({ draft: sent, old }: SentOrder): boolean => !old && areOfOneCart(sent, draft.read());
  const earlier = mode.tag === "CreatingOrder" ? placements.all().find(({ work }) => isOfThisOrder(work)) : undefined;
  const id = earlier?.id ?? generateUUID();
  /** What may have reached the backend although it hasn't said so. */
  const unanswered = newRef(earlier?.work);
  let mayBeUnderWay = earlier !== undefined;
  const isOver = newRef(false);
  const submitting = newTimeTrace(trackEvent, "submit_order");

  function follow(order: OrderInfo): void {
    draft.close();
    followPlacedOrder(env, id, order);
  }
  function finish(order: OrderInfo): void {
    if (isOver.read()) return;
    isOver.write(true);
    submitting.finish();
    env.orderSubmitted(order);
  }
  /**
   * Whether a colleague has changed or split the order that is being changed here: going on would undo that. An invoice that
   * they have issued must change, too.
   */
  async function isOutdated(signal: AbortSignal): Promise<boolean> {
    if (!originalOrderInfo) return false;
    const { id: orderId, invoiceInfo, restaurantId } = originalOrderInfo;
    if (!invoiceInfo && env.orderStore.order?.(orderId).read()?.invoiceInfo) return true;
    const now = await backend.getOrderDraft({ orderId, restaurantId }, signal);
    const own = [env.originalDraft, unanswered.read()?.draft];
    return now.ok && !own.some((known = null) => isSameDraft(known, now.value ?? null));
  }
  async function placeUnlessOutdated(placement: Placement, signal: AbortSignal): Promise<Placed> {
    if (await isOutdated(signal)) return { ok: false, error: { tag: "OrderChanged" } };
    return placeOnce(env, placement, signal);
  }
  const place = newCall(placeUnlessOutdated, {
    follow,
    done: finish,
    failed(error) {
      mayBeUnderWay = false;
      if (error.tag === "OrderChanged") {
        env.showMessage(translateText("views.newOrder.orderChanged"));
        return env.loadAnew?.();
      }
      if (isCertain(error)) {
        const isPinRefused = error.tag === "RPCError" && error.contents.code === 2;
        if (isPinRefused && staffInfo.isSharedAccount) pin.refused();
      } else unanswered.write(placements.find(id));
    },
    tell: (error) => (isCertain(error) ? tellFailure() : lookAgain()),
  });
  const tellFailure = (): void => env.showMessage(translateText("views.incomingOrderDetails.confirmationFailed"));
  /** For when the page has gone. */
  const lookAgain = (): void =>
    startInBackground(async (signal) => {
      const sent = placements.find(id);
      const [order] = sent ? await placedOrders(env, sent, signal) : [];
      if (order) follow(order);
      else tellFailure();
    });
  forEachDyn(
    (order) => {
      const sent = unanswered.read();
      if (!order || !sent || place.isRunning.read() || !isSameDraft(sent.draft, draft.read())) return;
      follow(order);
      finish(order);
    },
    watchPlacement(env, unanswered.dynamic),
  );
  onCleanup(() => {
    if (unanswered.read() && !isOver.read() && !place.isRunning.read()) lookAgain();
  });

  const checkInvoice = invoiceCheck(env);
  const pin = pinStep(staffInfo.isSharedAccount, (waiterPin) => {
    const request = currentRequest();
    if (!request || isOver.read()) return;
    checkInvoice((invoice) => {
      submitting.start();
      const lastKnownId = newestOrderId(env);
      const { draft: sent = null, restaurantId } = request.checkoutRequest;
      place.run({
        id,
        mayBeUnderWay,
        request: withWaiterPin(waiterPin, request),
        sent: { draft: sent, invoice, lastKnownId, old: originalOrderInfo, restaurantId },
      });
    });
  });

  // Before it

  const timeDialog = newRef<true | undefined>(undefined);
  fulfillmentTimeDialogWidget({
    dialogStatus: timeDialog,
    tzLabel: restaurant.timezone,
    preorderEnabled: hasDevelopmentFeature(staffInfo, "Preorder"),
    fulfillmentTimeChoices: form.fulfillmentTimeChoices,
    isTablet,
    today: uniqDyn(env.time.map(() => utcToLocalDateTime(now(), restaurant.timezone).date)),
    submit(choice) {
      form.fulfillmentTime.write(choice.id);
      pin.start();
    },
  });
  const goOn = (): void =>
    hasFulfillmentTime(chosen.read(), form.origin.read()) ? timeDialog.write(true) : pin.start();
  /** To the first field that lacks something. */
  function goBack(): void {
    const result = form.result.read();
    if (result.ok || result.error.errors.length === 0) return;
    tab.currentChoice.write("TabDelivery");
    document.querySelector<HTMLElement>(faultyField)?.focus();
  }
  const showDiagnostics = diagnosticsDialog(diagnostics, { goOn, goBack });

  const isLookedUp = form.result.map((result) => result.ok || !result.error.loading || undefined);
  /** Whoever goes from the address to the button starts the look-up only by that. */
  const addressLookedUp = (signal: AbortSignal): Promise<unknown> => {
    const done = new Promise((resolve) => signal.addEventListener("abort", onceJustDyn(resolve, isLookedUp)));
    return abortable(done, signal);
  };

  /** What staff chose for an attempt that was refused would be refused again before they could choose anew. */
  function forgetChosenTime(): void {
    const { initial } = orderDraftItems.fulfillmentTime;
    const given = readDraftItem(env.originalDraft ?? null, "fulfillmentTime") ?? initial;
    const hasPassed = given.tag === "SpecificTime" && given.contents <= now();
    form.fulfillmentTime.write(hasPassed ? initial : given);
  }

  const validating = newRef(0);
  const start = scopedTasks();
  function proceed(): void {
    env.renewTime();
    accepted.fire();
    hasSubmitted.write(true);
    validation.write(undefined);
    forgetChosenTime();
    const obstacle = originalOrderInfo && obstacleTo("edit", env, originalOrderInfo);
    if (obstacle) return env.showMessage(translateText(obstacle));
    validating.modify((count) => count + 1);
    start(async (signal) => {
      await addressLookedUp(signal);
      const request = currentRequest();
      const answer = request && (await backend.validatePhoneOrder(validationOf(request), signal));
      validating.modify((count) => count - 1);
      validation.write(answer?.ok ? answer.value : undefined);
      // A press before this one has led on already, or staff have gone on to another dish.
      if (isDialogOpen() || place.isRunning.read() || route.read().tag !== "NewOrderMain") return;
      if (hasNoRelevantDiagnostic(diagnostics.read())) goOn();
      else showDiagnostics();
    });
  }
  return {
    proceed,
    isOnItsWay: combine(place.isRunning, isOver.dynamic, (runs, over) => runs || over),
    isRunning: combine(place.isRunning, validating.dynamic, (places, validates) => places || validates > 0),
    diagnostics,
  };
}
