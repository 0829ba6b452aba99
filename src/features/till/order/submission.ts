import { onCleanup } from "../../../core/environment.ts";
import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { scopedTasks } from "../../../core/task.ts";
import { combine, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import { hasDevelopmentFeature } from "../../../model/staff/permissions.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import { isAsking } from "../../../ui/dialogStack.ts";
import { fulfillmentTimeDialogWidget } from "../../../ui/fulfillmentTimeDialog.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { invoiceCheck } from "../../invoices/editedInvoice.ts";
import { hasNoRelevantDiagnostic } from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";
import { obstacleTo } from "../obstacle.ts";
import { objections } from "../outbox/placing.ts";
import { buildPlacePhoneOrderRequest } from "./checkoutRequest.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import { handOver } from "./handOver.ts";
import { diagnosticsDialog } from "./newOrderDialogs.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import type { NewOrderState } from "./newOrderState.ts";
import { orderDiagnostics } from "./orderDiagnostics.ts";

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
function forgetChosenTime({ edited, now }: NewOrderEnv, { form }: NewOrderState): void {
  const { initial } = orderDraftItems.fulfillmentTime;
  const given = readDraftItem(edited?.draft ?? null, "fulfillmentTime") ?? initial;
  const hasPassed = given.tag === "SpecificTime" && given.contents <= now();
  form.fulfillmentTime.write(hasPassed ? initial : given);
}

/** The road from the accept button to the outbox. Mounts the dialogs on it. */
export function orderSubmission(env: NewOrderEnv, state: NewOrderState): Submission {
  const { restaurant } = env;
  const old = env.edited?.orderInfo;
  const { accepted, cart, form, method, route, tab } = state;
  const hasSubmitted = newRef(false);
  const validation = newRef<CheckoutResult<unknown> | undefined>(undefined);
  const diagnostics = orderDiagnostics(env, state, hasSubmitted.dynamic, validation.dynamic);
  const currentRequest = requestMaker(env, state);

  // What staff may still be asked
  const checkInvoice = invoiceCheck();
  const pin = pinStep(env.staffInfo.isSharedAccount, (waiterPin) => {
    const request = currentRequest();
    if (request && !isOnItsWay.read()) checkInvoice(!!old?.invoiceInfo, () => send(request, true, waiterPin));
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
  const showObjections = diagnosticsDialog(diagnostics, { goOn, goBack: goToMissingField });
  const { isOnItsWay, leave, send } = handOver(env, cart, {
    objected: validation.write.bind(validation),
    pinRefused: pin.refused,
    showObjections() {
      const areThere = !hasNoRelevantDiagnostic(diagnostics.read());
      if (areThere) showObjections();
      return areThere;
    },
  });

  // The press
  const isLookedUp = form.result.map((result) => result.ok || !result.error.loading || undefined);
  /** What is being checked before staff are asked. */
  const checking = newRef<{ readonly request: WantedOrder | undefined } | undefined>(undefined);
  const start = scopedTasks();
  onCleanup(() => {
    const request = checking.read()?.request;
    if (request && !isOnItsWay.read()) leave(request);
  });
  function proceed(): void {
    env.renewTime();
    accepted.fire();
    hasSubmitted.write(true);
    validation.write(undefined);
    forgetChosenTime(env, state);
    const obstacle = old && obstacleTo("edit", env, old);
    if (obstacle) return env.showMessage(translateText(obstacle));
    const request = currentRequest();
    const isAsked = lacksTime() || env.staffInfo.isSharedAccount || !!old?.invoiceInfo;
    if (request && !isAsked && hasNoRelevantDiagnostic(diagnostics.read())) return send(request, false);
    const own = { request };
    checking.write(own);
    start(async (signal) => {
      await untilJust(isLookedUp, signal); // whoever goes from the address to the button starts its look-up only by that
      const entered = currentRequest();
      const result = entered && (await objections(env, entered, signal));
      if (checking.read() !== own) return; // a press after this one leads on
      checking.write(undefined);
      validation.write(result);
      if (isAsking() || isOnItsWay.read() || route.read().tag !== "NewOrderMain") return; // staff have gone on to another dish
      if (hasNoRelevantDiagnostic(diagnostics.read())) goOn();
      else showObjections();
    });
  }
  return {
    proceed,
    goToMissingField,
    isOnItsWay,
    isRunning: combine(isOnItsWay, checking.dynamic, (isSent, check) => isSent || check !== undefined),
    diagnostics,
  };
}
