import "./deliveryDialogs.css";
import { backendErrorText } from "../../backend/backendErrorText.ts";
import { services } from "../../backend/methods.ts";
import { callRpcService } from "../../backend/rpcService.ts";
import type { Result } from "../../core/result.ts";
import { equal, optional } from "../../core/schema.ts";
import { startTask } from "../../core/task.ts";
import { newCall } from "../../fennic/call.ts";
import { newChoiceRef } from "../../fennic/choiceRef.ts";
import type { ChoiceRef } from "../../fennic/choiceRef.ts";
import { el, dynText, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { attr, attrs, withClass } from "../../fennic/dom/props.ts";
import { combine, forEachDyn, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { choiceFieldWithLabels, fieldWithId } from "../../form/fieldOperations.ts";
import { mdcRadioList } from "../../form/mdcRadio.ts";
import { mdcIndeterminateProgress } from "../../form/mdcProgress.ts";
import { formatMoney } from "../../i18n/currency.ts";
import { shortDurationText } from "../../i18n/durationText.ts";
import { translateText } from "../../i18n/texts.ts";
import { courierInfo, courierProvider, ExternalCourier } from "../../model/delivery/externalCourier.ts";
import type {
  ExternalCourierInfo,
  ExternalCourierJob,
  GetExternalCouriers,
  GetExternalCouriersClientError,
  UpdateExternalCourier,
} from "../../model/delivery/externalCourier.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { scopedTasks } from "../../stores/scopedTasks.ts";
import { withFieldId } from "../../ui/action.ts";
import { disabledWhen } from "../../ui/attributes.ts";
import { dialogButton } from "../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogTitle, dialogSurface, dialogWhileJust } from "../../ui/dialog.ts";
import { paragraph, plainDiv } from "../../ui/elements.ts";
import type { Session } from "../session.ts";
import { courierProviderIcon } from "./courierRules.ts";

interface CourierMarketOpening {
  readonly order: Pick<OrderInfo, "id" | "restaurantId">;
  readonly deliveryJobId: DeliveryJobId;
  /** The order's courier, as the live data show him. */
  readonly mExternalCourierJobD: Dynamic<ExternalCourierJob | undefined>;
}

const providerErrorText = ({ courierProviderName, error }: GetExternalCouriersClientError): string =>
  `${translateText("generic.error")}: ${courierProviderName} - ${error.message}`;

/** "18,90 zł (25 min)", as far as it is known. */
function termsText({ currency, eta, price }: ExternalCourierInfo): string {
  const cost = price !== undefined && currency !== undefined ? [formatMoney(currency, price)] : [];
  return [...cost, ...(eta === undefined ? [] : [`(${shortDurationText(eta)})`])].join(" ");
}

function courierLabel(courier: ExternalCourier | undefined): void {
  if (courier === undefined) return text(translateText("generic.none"));
  const info = courierInfo(courier);
  const picture = courierProviderIcon(courierProvider(courier));
  plainDiv([withClass("courier-offer")], () => {
    plainDiv(() => text(info.providerName));
    plainDiv([withClass("u-text-nowrap")], () => text(termsText(info)));
    if (picture !== "") el("img", [attrs({ src: picture, alt: "" })]);
  });
}

const Choice = optional(ExternalCourier);
type Choice = ExternalCourier | undefined;

/** What staff can choose: of a courier that has been booked only whether he stays. */
function courierChoice(
  booked: Dynamic<ExternalCourierJob | undefined>,
  offers: Dynamic<readonly ExternalCourier[] | undefined>,
) {
  const choices: Dynamic<readonly Choice[]> = combine(booked, offers, (job, offered = []) =>
    job?.isAccepted ? [undefined, job.courier] : offered,
  );
  const choice = newChoiceRef(Choice, choices, booked.read()?.courier);
  const chosen = choice.currentChoice;
  const bookedId = (): number | undefined => (booked.read()?.isAccepted ? booked.read()?.id : undefined);
  let known = bookedId();
  forEachDyn((now) => {
    const before = chosen.read();
    if (bookedId() !== known) {
      known = bookedId();
      return chosen.write(booked.read()?.courier); // by another terminal: nobody means to give him up
    }
    // With another price or time an offer is another one: what was touched stays chosen all the same.
    if (before === undefined || now.some((one) => equal(Choice, one, before))) return;
    const same = now.find((one) => one?.info.providerName === before.info.providerName);
    if (same) chosen.write(same);
  }, choices);
  const canAssign = combine(chosen.dynamic, choices, booked, (courier, offered, job) => {
    const isOffered = offered.some((one) => equal(Choice, one, courier));
    return isOffered && !equal(Choice, courier, job?.courier);
  });
  return { choice, canAssign };
}

function courierList(choice: ChoiceRef<Choice>): void {
  const field = choiceFieldWithLabels(choice, (courier) => courier?.info.providerName ?? "", Choice);
  mdcRadioList({
    field: fieldWithId("ExternalCouriersDialog.courier", field),
    groupName: "external-couriers",
    testId: "ExternalCouriersDialog",
    props: [withClass("dialog-options list-auto-height list-auto-height--slim")],
    renderLabel: courierLabel,
  });
}

type Env = Pick<Session, "backend" | "deliveryStore" | "showMessage">;

async function fetchOffers({ backend }: Env, request: GetExternalCouriers, signal: AbortSignal) {
  const answer = await callRpcService(services.getExternalCouriers, backend, request, signal);
  if (answer.ok) return answer;
  const { error } = answer;
  const isOwn = error.tag === "GetExternalCouriersClientError";
  return { ok: false, error: isOwn ? providerErrorText(error.contents) : backendErrorText(error) } as const;
}

async function bookCourier(
  { backend, deliveryStore }: Env,
  request: UpdateExternalCourier,
  signal: AbortSignal,
): Promise<Result<true, string>> {
  const answer = await callRpcService(services.updateExternalCourier, backend, request, signal);
  if (answer.ok) {
    await deliveryStore.syncNow(signal);
    return { ok: true, value: true };
  }
  startTask(deliveryStore.syncNow); // he may be booked all the same
  const { error } = answer;
  if (error.tag === "CourierCannotHandlePaymentError") return { ok: false, error: error.contents.message };
  const isOwn = error.tag === "UpdateExternalCourierClientError";
  return { ok: false, error: isOwn ? providerErrorText(error.contents) : backendErrorText(error) };
}

/** Made with the order's page; the returned function lets staff book an outside courier, or give him up. */
export function courierMarketDialog(env: Env): (opening: CourierMarketOpening) => void {
  const { deliveryStore, showMessage } = env;
  const startScoped = scopedTasks();
  const opened = newRef<CourierMarketOpening | undefined>(undefined);
  const offers = newRef<readonly ExternalCourier[] | undefined>(undefined); // the last answer's, also when it opens again
  const error = newRef("");
  const isLoading = uniqDyn(offers.dynamic.map((offered) => offered === undefined));
  const hasOffers = uniqDyn(offers.dynamic.map((offered) => offered !== undefined && offered.length > 0));

  const booking = newCall((request: UpdateExternalCourier, signal) => bookCourier(env, request, signal), {
    tell: showMessage,
    failed: (message) => (opened.read() ? error.write(message) : showMessage(message)),
    done: () => opened.write(undefined),
    effect: ({ orderId, provider }) =>
      deliveryStore.externalCourierJobsStore.findJobByOrderId(orderId).map((job) => {
        const booked = job?.isAccepted ? courierProvider(job.courier) : undefined;
        return booked === provider ? true : undefined;
      }),
  });

  function title(): void {
    const key = isLoading.map((loads) =>
      loads
        ? "views.delivery.courierMarket.checkingAvailableCouriers"
        : "views.delivery.tripDetails.driverDialog.title",
    );
    whenDyn(
      combine(isLoading, hasOffers, (loads, some) => loads || some),
      () => dialogTitle(() => dynText(key.map(translateText))),
    );
  }
  function content(choice: ChoiceRef<Choice>): void {
    const isBusy = combine(isLoading, booking.isRunning, (loads, books) => loads || books);
    plainDiv([attr("style", "height: 4px")], () => whenDyn(isBusy, mdcIndeterminateProgress)); // its place stays
    whenDyn(
      offers.dynamic.map((offered) => offered?.length === 0),
      () => paragraph(() => text(translateText("views.delivery.courierMarket.noAvailableCouriersFound"))),
    );
    courierList(choice);
    dynWidgetWith(uniqDyn(error.dynamic), (message) => {
      if (message !== "") paragraph([withClass("u-color-error courier-market__error")], () => text(message));
    });
  }

  dialogWhileJust(opened, ({ order, deliveryJobId, mExternalCourierJobD }, close) => {
    const { choice, canAssign } = courierChoice(mExternalCourierJobD, offers.dynamic);
    function accept(): void {
      const courier = choice.currentChoice.read();
      const provider = courier && courierProvider(courier);
      error.write("");
      booking.run({ orderId: order.id, restaurantId: order.restaurantId, deliveryJobId, provider });
    }
    dialogSurface(() => {
      title();
      dialogContent([withClass("courier-market")], () => content(choice));
      dialogActions(() => {
        dialogButton(withFieldId("CourierMarketDialog.close", close), [], () =>
          dynText(hasOffers.map((some) => translateText(some ? "generic.cancel" : "generic.close"))),
        );
        const props = [withClass("mdc-button--raised"), disabledWhen(canAssign.map((can) => !can))];
        whenDyn(hasOffers, () =>
          dialogButton(withFieldId("CourierMarketDialog.accept", accept), props, () =>
            text(translateText("views.delivery.tripDetails.driverDialog.assign")),
          ),
        );
      });
    });
  });

  let last: CourierMarketOpening | undefined;
  return (opening) => {
    const { id: orderId, restaurantId } = opening.order;
    last = opening;
    error.write("");
    opened.write(opening);
    startScoped(async (signal) => {
      const answer = await fetchOffers(env, { orderId, restaurantId }, signal);
      if (last !== opening) return; // somebody has asked again
      offers.write(answer.ok ? answer.value : []);
      if (!answer.ok) error.write(answer.error);
    });
  };
}
