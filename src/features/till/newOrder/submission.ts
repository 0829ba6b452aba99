import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { scopedTasks } from "../../../core/task.ts";
import { withTimeout } from "../../../core/timer.ts";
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
import { hasNoRelevantDiagnostic } from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";
import { obstacleTo } from "../obstacle.ts";
import { buildPlacePhoneOrderRequest, validationOf } from "./checkoutRequest.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import { finalSteps } from "./finalSteps.ts";
import { diagnosticsDialog } from "./newOrderDialogs.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import type { NewOrderState } from "./newOrderState.ts";
import { orderDiagnostics } from "./orderDiagnostics.ts";

/** Milliseconds after which an order goes on unchecked: a connection may hang for minutes. */
const longestCheck = 5000;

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
  /** Nobody knows whether the order has reached the backend. */
  readonly isUncertain: Dynamic<boolean>;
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

/** The road from the accept button to the placed order. Mounts the dialogs on it. */
export function orderSubmission(env: NewOrderEnv, state: NewOrderState): Submission {
  const { backend, originalOrderInfo, restaurant } = env;
  const { accepted, form, method, route, tab } = state;
  const hasSubmitted = newRef(false);
  const validation = newRef<CheckoutResult<unknown> | undefined>(undefined);
  const diagnostics = orderDiagnostics(env, state, hasSubmitted.dynamic, validation.dynamic);
  const currentRequest = requestMaker(env, state);
  const { isPlaced, isPlacing, isUncertain, start: place } = finalSteps(env, currentRequest);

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
      place();
    },
  });
  function goOn(): void {
    const isTimed = hasFulfillmentTime(method.choice.currentChoice.read(), form.origin.read());
    if (isTimed && form.keptTime.read() === undefined) timeDialog.write(true);
    else place();
  }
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
  async function validate(signal: AbortSignal): Promise<CheckoutResult<unknown> | undefined> {
    await untilJust(isLookedUp, signal); // whoever goes from the address to the button starts its look-up only by that
    const request = currentRequest();
    if (!request) return undefined;
    const ask = (inTime: AbortSignal) => backend.validatePhoneOrder(validationOf(request), inTime);
    const answer = await withTimeout(env.timer, longestCheck, ask, signal);
    return answer?.ok ? answer.value : undefined;
  }
  const validating = newRef(0);
  const start = scopedTasks();
  function proceed(): void {
    env.renewTime();
    accepted.fire();
    hasSubmitted.write(true);
    validation.write(undefined);
    forgetChosenTime(env, state);
    const obstacle = originalOrderInfo && obstacleTo("edit", env, originalOrderInfo);
    if (obstacle) return env.showMessage(translateText(obstacle));
    validating.modify((count) => count + 1);
    start(async (signal) => {
      const result = await validate(signal);
      validating.modify((count) => count - 1);
      validation.write(result);
      // A press before this one has led on already, or staff have gone on to another dish.
      if (isAsking() || isPlacing.read() || route.read().tag !== "NewOrderMain") return;
      if (hasNoRelevantDiagnostic(diagnostics.read())) goOn();
      else showDiagnostics();
    });
  }
  return {
    proceed,
    goToMissingField,
    isOnItsWay: combine(isPlacing, isPlaced, (places, placed) => places || placed),
    isRunning: combine(isPlacing, validating.dynamic, (places, validates) => places || validates > 0),
    isUncertain,
    diagnostics,
  };
}
