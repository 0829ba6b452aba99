import "./deliveryDialogs.css";
import { backendErrorText } from "../../backend/backendErrorText.ts";
import { services } from "../../backend/methods.ts";
import { callRpcService } from "../../backend/rpcService.ts";
import type { Result } from "../../core/result.ts";
import { optional, string } from "../../core/schema.ts";
import { scopedTasks, startTask } from "../../core/task.ts";
import { newCall } from "../../fennic/call.ts";
import { makeChoiceRef } from "../../fennic/choiceRef.ts";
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
import { courierInfo, courierProvider, hasGivenUp } from "../../model/delivery/externalCourier.ts";
import type {
  ExternalCourier,
  ExternalCourierInfo,
  ExternalCourierJob,
  GetExternalCouriers,
  GetExternalCouriersClientError,
  UpdateExternalCourier,
} from "../../model/delivery/externalCourier.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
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

function courierLabel(courier: ExternalCourier): void {
  const info = courierInfo(courier);
  const picture = courierProviderIcon(courierProvider(courier));
  plainDiv([withClass("courier-offer")], () => {
    plainDiv(() => text(info.providerName));
    plainDiv([withClass("u-text-nowrap")], () => text(termsText(info)));
    if (picture !== "") el("img", [attrs({ src: picture, alt: "" })]);
  });
}

const bookedCourier = (job: ExternalCourierJob | undefined): ExternalCourier | undefined =>
  job?.isAccepted && !hasGivenUp(job) ? job.courier : undefined;

/** What staff can choose, by provider and name, as its price changes: of a courier who has been booked only whether he stays. */
function courierChoice(
  job: Dynamic<ExternalCourierJob | undefined>,
  offers: Dynamic<readonly ExternalCourier[] | undefined>,
) {
  const nameOf = (courier: ExternalCourier | undefined): string | undefined =>
    courier && `${courierProvider(courier)} ${courier.info.providerName}`;
  const booked = job.map(bookedCourier);
  const couriers = combine(booked, offers, (courier, offered = []) => (courier ? [undefined, courier] : offered));
  const names = couriers.map((all) => all.map(nameOf));
  const bookedName = uniqDyn(booked.map(nameOf));
  const courierOf = (name: string | undefined) => couriers.map((all) => all.find((one) => nameOf(one) === name));
  const chosen = newRef<string | undefined>(undefined);
  forEachDyn((name) => chosen.write(name), bookedName); // also by another terminal: nobody means to give him up
  return {
    choice: makeChoiceRef(optional(string), names, chosen),
    courierOf,
    provider() {
      const courier = courierOf(chosen.read()).read();
      return courier && courierProvider(courier);
    },
    canAssign: combine(
      names,
      chosen.dynamic,
      bookedName,
      (offered, name, before) => name !== before && offered.includes(name),
    ),
  };
}
type CourierChoice = ReturnType<typeof courierChoice>;

function courierList({ choice, courierOf }: CourierChoice): void {
  const field = choiceFieldWithLabels(choice, (name) => name ?? "", optional(string));
  mdcRadioList({
    field: fieldWithId("ExternalCouriersDialog.courier", field),
    groupName: "external-couriers",
    testId: "ExternalCouriersDialog",
    props: [withClass("dialog-options list-auto-height list-auto-height--slim")],
    renderLabel(name) {
      if (name === undefined) text(translateText("generic.none"));
      else dynWidgetWith(courierOf(name), (courier) => courier && courierLabel(courier));
    },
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
        const booked = bookedCourier(job);
        return (booked && courierProvider(booked)) === provider ? true : undefined;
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
  function content(couriers: CourierChoice): void {
    const isBusy = combine(isLoading, booking.isRunning, (loads, books) => loads || books);
    plainDiv([attr("style", "height: 4px")], () => whenDyn(isBusy, mdcIndeterminateProgress)); // its place stays
    whenDyn(
      offers.dynamic.map((offered) => offered?.length === 0),
      () => paragraph(() => text(translateText("views.delivery.courierMarket.noAvailableCouriersFound"))),
    );
    courierList(couriers);
    dynWidgetWith(uniqDyn(error.dynamic), (message) => {
      if (message !== "") paragraph([withClass("u-color-error courier-market__error")], () => text(message));
    });
  }

  dialogWhileJust(opened, ({ order, deliveryJobId, mExternalCourierJobD }, close) => {
    const couriers = courierChoice(mExternalCourierJobD, offers.dynamic);
    function accept(): void {
      error.write("");
      const { id: orderId, restaurantId } = order;
      booking.run({ deliveryJobId, orderId, provider: couriers.provider(), restaurantId });
    }
    dialogSurface(() => {
      title();
      dialogContent([withClass("courier-market")], () => content(couriers));
      dialogActions(() => {
        dialogButton(withFieldId("CourierMarketDialog.close", close), [], () =>
          dynText(hasOffers.map((some) => translateText(some ? "generic.cancel" : "generic.close"))),
        );
        const props = [withClass("mdc-button--raised"), disabledWhen(couriers.canAssign.map((can) => !can))];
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
