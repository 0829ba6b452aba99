import { onCleanup } from "../../../core/environment.ts";
import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { scopedTasks } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import { newTimeTrace } from "../../../core/timeTrace.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { combine, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { AcceptedOrder } from "../../../model/checkout/acceptedOrder.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import { hasDevelopmentFeature } from "../../../model/staff/permissions.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import type { Owed } from "../../../stores/owedWork.ts";
import { isAsking } from "../../../ui/dialogStack.ts";
import { fulfillmentTimeDialogWidget } from "../../../ui/fulfillmentTimeDialog.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { invoiceCheck } from "../../invoices/editedInvoice.ts";
import { hasNoRelevantDiagnostic } from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";
import { obstacleTo } from "../obstacle.ts";
import { validationDiagnostics } from "./checkoutErrors.ts";
import { buildPlacePhoneOrderRequest, validationOf, withWaiterPin } from "./checkoutRequest.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import { diagnosticsDialog } from "./newOrderDialogs.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import type { NewOrderState } from "./newOrderState.ts";
import { orderDiagnostics } from "./orderDiagnostics.ts";
import { sendAccepted, tellReturned } from "./outbox.ts";
import type { Outcome, Returned } from "./outbox.ts";
import { areOfOneCart, lineNumbers, newestOrderId } from "./placedOrders.ts";

/** Milliseconds after which an order goes on unchecked: a connection may hang for minutes. */
const longestCheck = 5000;
/** Milliseconds after which staff are told that there is no answer. */
const longestSilence = 3000;

/** Guests at the bar get their food when it is ready. */
const hasFulfillmentTime = (method: MenuFulfillmentMethod, { tag }: OrderOrigin): boolean =>
  method !== "DineIn" && tag !== "Bar" && tag !== "QrWaiter" && tag !== "Custom";

export interface Submission {
  /** What the accept button does once the order is complete. */
  readonly proceed: () => void;
  /** Leads to the customer, with the focus on what is still to be entered. */
  readonly goToMissingField: () => void;
  /** It is being placed, or has been. */
  readonly isOnItsWay: Dynamic<boolean>;
  /** The backend is being asked. */
  readonly isRunning: Dynamic<boolean>;
  readonly diagnostics: Dynamic<Diagnostics>;
}

/** Makes the request anew at each tap, so that it has what was chosen last. */
function requestMaker(
  { draft, phone, restaurant }: NewOrderEnv,
  { cart, form }: NewOrderState,
): () => WantedOrder | undefined {
  const locale = currentLocale();
  return () => {
    const result = form.result.read();
    if (!result.ok) return undefined;
    return buildPlacePhoneOrderRequest({
      cart: cart.read(),
      draft: draft.read(),
      form: result.value,
      locale,
      restaurantId: restaurant.id,
      vekConfirmationType: phone === undefined ? "Other" : "Caller",
    });
  };
}

/**
 * The time that staff chose for an attempt doesn't hold for the next one: should the restaurant refuse it, they could never
 * choose another.
 */
function forgetChosenTime({ now, originalDraft = null }: NewOrderEnv, { form }: NewOrderState): void {
  const { initial } = orderDraftItems.fulfillmentTime;
  const given = readDraftItem(originalDraft, "fulfillmentTime") ?? initial;
  const hasPassed = given.tag === "SpecificTime" && given.contents <= now();
  form.fulfillmentTime.write(hasPassed ? initial : given);
}

/** Names the order: windows that show the same cart, or an order in the same state, take turns by it. */
function workId({ draft, originalOrderInfo: old, owedWork }: NewOrderEnv): string {
  if (old) return `${old.id} ${old.updatedAt}`;
  const cart = draft.read();
  const isSameCart = ({ work }: Owed<SentOrder>): boolean => work.drafts.some((sent) => areOfOneCart(sent, cart));
  return owedWork.placements.all().find(isSameCart)?.id ?? lineNumbers(cart).at(-1) ?? generateUUID();
}

/** The road from the accept button to the outbox. Mounts the dialogs on it. */
export function orderSubmission(env: NewOrderEnv, state: NewOrderState): Submission {
  const { backend, draft, originalDraft = null, originalOrderInfo: old, restaurant, showMessage } = env;
  const { accepted, form, method, route, tab } = state;
  const hasSubmitted = newRef(false);
  const validation = newRef<CheckoutResult<unknown> | undefined>(undefined);
  const diagnostics = orderDiagnostics(env, state, hasSubmitted.dynamic, validation.dynamic);
  const currentRequest = requestMaker(env, state);
  const start = scopedTasks();

  async function validate(request: WantedOrder, signal: AbortSignal): Promise<CheckoutResult<unknown> | undefined> {
    const ask = (inTime: AbortSignal) => backend.validatePhoneOrder(validationOf(request), inTime);
    const answer = await withTimeout(env.timer, longestCheck, ask, signal);
    return answer?.ok ? answer.value : undefined;
  }
  const hasObjections = (result: CheckoutResult<unknown>): boolean =>
    !hasNoRelevantDiagnostic(validationDiagnostics(restaurant.currency, result));

  // In the outbox
  const submitting = newTimeTrace(env.trackEvent, "submit_order");
  const isOnItsWay = newRef(false);
  function placed(order: OrderInfo): void {
    draft.close();
    submitting.finish();
    env.orderSubmitted(order);
  }
  function returned(why: Returned): void {
    isOnItsWay.write(false);
    draft.resume();
    if (why.tag === "PinRefused") return pin.refused(); // the account may have become a shared one just now
    if (why.tag === "OrderChanged") {
      showMessage(translateText(why.reason));
      if (!env.loadAnew) return placed(why.order); // it had arrived before
      return why.isLocked ? undefined : env.loadAnew(); // what staff have added stays to be seen
    }
    const result = "result" in why ? why.result : undefined;
    validation.write(result);
    if (result && hasObjections(result)) showDiagnostics();
    else env.openMessageBox(simpleMessage({ title: undefined, message: translateText("views.newOrder.notSent") }));
  }
  let isLeft = false;
  function show(outcome: Outcome): boolean {
    if (isLeft) return false;
    if (outcome.ok) placed(outcome.value);
    else returned(outcome.error);
    return true;
  }
  const acceptedOrder = (request: WantedOrder): AcceptedOrder => ({
    acceptedAt: env.now(),
    drafts: old ? [originalDraft] : [],
    lastKnownId: old?.id ?? newestOrderId(env),
    old,
    request: { ...request, existingOrderId: old?.id },
  });
  function send(request: WantedOrder, check?: Task<CheckoutResult<unknown> | undefined>): void {
    const id = workId(env);
    submitting.start();
    isOnItsWay.write(true);
    draft.release();
    sendAccepted(env, id, acceptedOrder(request), { ...(check && { check }), show });
    start(async (signal) => {
      await delay(env.timer, longestSilence, signal);
      if (isOnItsWay.read()) showMessage(translateText("views.newOrder.noAnswer"));
    });
  }

  // What staff may still be asked
  const checkInvoice = invoiceCheck();
  const pin = pinStep(env.staffInfo.isSharedAccount, (waiterPin) => {
    const request = currentRequest();
    if (request && !isOnItsWay.read()) checkInvoice(!!old?.invoiceInfo, () => send(withWaiterPin(waiterPin, request)));
  });
  const timeDialog = newRef<true | undefined>(undefined);
  fulfillmentTimeDialogWidget({
    dialogStatus: timeDialog,
    tzLabel: restaurant.timezone,
    preorderEnabled: hasDevelopmentFeature(env.staffInfo, "Preorder"),
    fulfillmentTimeChoices: form.fulfillmentTimeChoices,
    isTablet: env.isTablet,
    today: uniqDyn(env.time.map((now) => utcToLocalDateTime(now, restaurant.timezone).date)),
    submit(choice) {
      form.fulfillmentTime.write(choice.id);
      pin.start();
    },
  });
  const lacksTime = (): boolean =>
    hasFulfillmentTime(method.choice.currentChoice.read(), form.origin.read()) && form.keptTime.read() === undefined;
  const goOn = (): void => (lacksTime() ? timeDialog.write(true) : pin.start());
  function goToMissingField(): void {
    const result = form.result.read();
    if (result.ok || result.error.errors.length === 0) return;
    tab.currentChoice.write("TabDelivery");
    const isMeant = ({ dataset }: HTMLElement): boolean => result.error.fieldIds.includes(dataset["fieldId"] ?? "");
    const fields = document.querySelectorAll<HTMLElement>(".till-form [data-field-id]");
    [...fields].find(isMeant)?.querySelector<HTMLElement>("input, textarea")?.focus();
  }
  const showDiagnostics = diagnosticsDialog(diagnostics, { goOn, goBack: goToMissingField });

  const isLookedUp = form.result.map((result) => result.ok || !result.error.loading || undefined);
  const validating = newRef<readonly (WantedOrder | undefined)[]>([]);
  onCleanup(() => {
    isLeft = true;
    const last = validating.read().at(-1);
    if (last) tellReturned(env, workId(env), acceptedOrder(last), { tag: "NotAsked" });
  });
  function proceed(): void {
    env.renewTime();
    accepted.fire();
    hasSubmitted.write(true);
    validation.write(undefined);
    forgetChosenTime(env, state);
    const obstacle = old && obstacleTo("edit", env, old);
    if (obstacle) return showMessage(translateText(obstacle));
    const request = currentRequest();
    const isAsked = lacksTime() || env.staffInfo.isSharedAccount || !!old?.invoiceInfo;
    if (request && !isAsked && hasNoRelevantDiagnostic(diagnostics.read())) {
      return send(request, async (signal) => {
        const result = await validate(request, signal);
        return result && hasObjections(result) ? result : undefined;
      });
    }
    validating.modify((all) => [...all, request]);
    start(async (signal) => {
      await untilJust(isLookedUp, signal); // whoever goes from the address to the button starts its look-up only by that
      const entered = currentRequest();
      const result = entered && (await validate(entered, signal));
      validating.modify((all) => all.slice(1));
      validation.write(result);
      // A press before this one has led on already, or staff have gone on to another dish.
      if (isAsking() || isOnItsWay.read() || route.read().tag !== "NewOrderMain") return;
      if (hasNoRelevantDiagnostic(diagnostics.read())) goOn();
      else showDiagnostics();
    });
  }
  return {
    proceed,
    goToMissingField,
    isOnItsWay: isOnItsWay.dynamic,
    isRunning: combine(isOnItsWay.dynamic, validating.dynamic, (sends, validates) => sends || validates.length > 0),
    diagnostics,
  };
}
