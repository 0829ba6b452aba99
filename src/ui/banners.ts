import { sameItems } from "../core/arrays.ts";
import { onCleanup } from "../core/environment.ts";
import { array, equal } from "../core/schema.ts";
import { el, elWithNode, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynWidgetWith, dynWidgetWithUniq, whenDyn } from "../fennic/dom/dynWidget.ts";
import { attr, combineProps, withClass, withClassWhen } from "../fennic/dom/props.ts";
import { combine } from "../fennic/dynamic.ts";
import { formatMoney } from "../i18n/currency.ts";
import { translateText } from "../i18n/texts.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../model/orders/orderInfo.ts";
import {
  deliveryAddressLines,
  externalOrderNumberText,
  fulfillmentMethodLabel,
  orderSourceName,
  paymentMethodShortLabel,
  tableName,
} from "../model/orders/orderTexts.ts";
import { RestaurantPhoneCall } from "../model/orders/phoneCall.ts";
import type { AlertState, ShownAlert } from "../stores/alertStore.ts";
import type { LiveDataError } from "../stores/liveDataMonitor.ts";
import { withFieldId } from "./action.ts";
import { scrollable } from "./attributes.ts";
import { mdcTextButton } from "./buttons.ts";
import { ignoreEarlierTaps } from "./dialogStack.ts";
import { foreignMarkup } from "./foreignMarkup.ts";
import type { GlobalInfo, NewPhoneOrder } from "./globalInfo.ts";
import { iconWith } from "./icon.ts";
import {
  codePointIcon,
  iconNotificationsActive,
  iconPhone,
  iconPhoneInTalk,
  iconSystemUpdateAlt,
  iconWarning,
  iconWifiOff,
} from "./icons.ts";
import type { Icon } from "./icons.ts";
import { isolated } from "./textLines.ts";
import { badgeText } from "./userBadge.ts";

interface BannerButton {
  readonly fieldId: string;
  readonly label: string;
  readonly run: () => void;
  /** What the banner is there for. */
  readonly isMain?: boolean;
}
interface Banner {
  readonly icon: Icon;
  /** A class of its own for what isn't just a warning. */
  readonly kind?: string;
  readonly headline?: string;
  readonly lines?: readonly string[];
  /** In place of headline and lines. */
  readonly content?: () => void;
  readonly buttons: readonly BannerButton[];
}

/** Scrolls when it is long, so that the page below stays in sight. */
const limited = (content: () => void): void => el("div", [withClass("banner__text__limited"), scrollable], content);

function showBanner({ icon, kind = "", headline, lines = [], content, buttons }: Banner): void {
  el("div", [withClass(`banner ${kind}`)], () => {
    el("div", [withClass("banner__content")], () => {
      iconWith([withClass("md-36")], icon);
      el("div", [withClass("banner__text")], () => {
        if (headline !== undefined) el("h2", [withClass("banner__headline")], () => text(headline));
        if (lines.length > 0) limited(() => lines.forEach((line) => el("div", [], () => text(line))));
        content?.();
      });
    });
    if (buttons.length === 0) return;
    el("div", [withClass("banner__actions")], () =>
      buttons.forEach(({ fieldId, label, run, isMain = false }) =>
        mdcTextButton(withFieldId(fieldId, run), [withClassWhen(isMain, "mdc-button--raised"), ignoreEarlierTaps], () =>
          text(label),
        ),
      ),
    );
  });
}

const alertBanner = ({ icon, message, mAction, dismiss }: ShownAlert): Banner => ({
  icon: codePointIcon(icon),
  content: () => limited(() => (message.tag === "Text" ? text(message.contents) : foreignMarkup(message.contents))),
  buttons: [
    { fieldId: "AlertsBanner.dismiss", label: translateText("generic.close"), run: dismiss },
    ...(mAction ? [{ fieldId: "AlertsBanner.action", label: mAction.name, run: mAction.onClick }] : []),
  ],
});

function destination(fulfillment: OrderInfoFulfillment): readonly string[] {
  switch (fulfillment.tag) {
    case "Delivery": {
      const { deliveryAddress, deliveryZoneName } = fulfillment;
      return [
        ...deliveryAddressLines(deliveryAddress).map(isolated),
        ...(deliveryZoneName === undefined ? [] : [deliveryZoneName]),
      ];
    }
    case "DineIn":
      return [fulfillment.location ? tableName(fulfillment.location) : fulfillmentMethodLabel(fulfillment)];
    case "Takeaway":
    case "CourierPickup":
      return [fulfillmentMethodLabel(fulfillment)];
  }
}
const incomingOrderLine = ({ fulfillmentMethod, paymentMethod, currency, total }: OrderInfo): string =>
  [...destination(fulfillmentMethod), paymentMethodShortLabel(paymentMethod), formatMoney(currency, total)].join(", ");

const incomingOrdersBanner = (lines: readonly string[], info: GlobalInfo): Banner => ({
  icon: iconNotificationsActive,
  kind: "banner--online-orders",
  headline: translateText("orderNotification.newOnlineOrders"),
  lines,
  buttons: [
    {
      fieldId: "IncomingOrdersBanner.handleLater",
      label: translateText("orderNotification.handleLater"),
      run: info.dismissIncomingOrderNotification,
    },
    {
      fieldId: "IncomingOrdersBanner.handleNow",
      label: translateText("orderNotification.handleNow"),
      run: info.goToIncomingOrders,
      isMain: true,
    },
  ],
});

const cancelledOrderLine = ({ originV2: origin, externalId, externalSourceName }: OrderInfo): string =>
  orderSourceName({ origin, externalId, externalSourceName }) +
  (externalId ? `, ${externalOrderNumberText(externalId)}` : "");

function externallyInvalidatedOrdersBanner(lines: readonly string[], info: GlobalInfo): Banner {
  const { dismissExternallyRejectedOrderNotification: dismiss, goToExternallyRejectedOrders: goToOrders } = info;
  const show = (): void => {
    goToOrders?.();
    dismiss();
  };
  const label = translateText("orderNotification.show");
  return {
    icon: iconWarning,
    headline: translateText("orderNotification.newCancelledOrders"),
    lines,
    buttons: [
      { fieldId: "ExternallyInvalidatedOrdersBanner.dismiss", label: translateText("generic.close"), run: dismiss },
      ...(goToOrders ? [{ fieldId: "ExternallyInvalidatedOrdersBanner.show", label, run: show }] : []),
    ],
  };
}

const upgradeBanner = ({ upgradeStore: { performUpgrade: run } }: GlobalInfo): Banner => ({
  icon: iconSystemUpdateAlt,
  headline: translateText("upgrade.available.message"),
  buttons: run
    ? [{ fieldId: "UpgradeAvailableBanner.upgrade", label: translateText("upgrade.available.confirm"), run }]
    : [],
});

function connectionBanner(
  problem: LiveDataError["tag"],
  alert: AlertState | undefined,
  { goToReportError }: GlobalInfo,
): Banner | undefined {
  const isCorrupted = problem === "DownloadedDataIsCorrupted";
  if (alert?.tag === "NoBackendConnection") {
    if (isCorrupted) return undefined;
    return {
      icon: iconWifiOff,
      kind: "banner--offline",
      headline: translateText("toolbar.banner.noInternet.title"),
      lines: [translateText("toolbar.banner.noInternet.details")],
      buttons: [{ fieldId: "AlertsBanner.retry", label: translateText("generic.tryAgain"), run: alert.retry }],
    };
  }
  if (!isCorrupted) {
    const headline = translateText("toolbar.banner.connectionError.waitingForDataDownload.title");
    return { icon: iconWarning, headline, buttons: [] };
  }
  return {
    icon: iconWarning,
    kind: "banner--failed",
    headline: translateText("toolbar.banner.connectionError.downloadedDataIsCorrupted.title"),
    lines: [translateText("toolbar.banner.connectionError.downloadedDataIsCorrupted.description")],
    buttons: [
      { fieldId: "ConnectioErrorBanner.reportError", label: translateText("help.reportError"), run: goToReportError },
    ],
  };
}

function phoneCallBanner(call: RestaurantPhoneCall, { phoneCallsStore, goToNewPhoneOrder }: GlobalInfo): Banner {
  const { isActive, phoneNumber, restaurantId, userBadge, userFullname, userOrdersCount } = call;
  const { claimPhoneCall, restaurantNames } = phoneCallsStore;
  const caller = userFullname !== undefined && userFullname.trim() !== "" ? userFullname : phoneNumber;
  const restaurant = restaurantNames.size > 1 ? restaurantNames.get(restaurantId) : undefined;
  const claim = (mode: NewPhoneOrder["mode"]): BannerButton => ({
    fieldId: `PhoneCallBanner.claim${mode}`,
    label: fulfillmentMethodLabel({ tag: mode }),
    run: () => claimPhoneCall(call, () => goToNewPhoneOrder({ mode, restaurantId })),
    isMain: true,
  });
  return {
    icon: isActive ? iconPhoneInTalk : iconPhone,
    kind: isActive ? "" : "banner--incoming-call",
    headline: isolated(caller) + (userBadge ? `\u{a0}${badgeText(userBadge)}` : ""),
    lines: [
      ...(restaurant === undefined ? [] : [restaurant]),
      ...(userOrdersCount === undefined
        ? []
        : [translateText("notification.phoneCall.numberOfOrders") + String(userOrdersCount)]),
    ],
    buttons: [claim("Takeaway"), claim("Delivery")],
  };
}

const phoneCalls = array(RestaurantPhoneCall);

const live = (body: () => void, props: readonly Prop[] = []): HTMLElement =>
  elWithNode("div", [withClass("banners"), attr("aria-live", "polite"), ...props], body)[0];

/** Stays in sight right below these, which grow: the toolbar with its tabs and, on a phone, with its buttons. */
const stuckBelow = (...above: readonly HTMLElement[]): Prop =>
  combineProps(withClass("banners--stuck"), (element) => {
    const height = (): number => above.reduce((sum, one) => sum + one.getBoundingClientRect().height, 0);
    const observer = new ResizeObserver(() => (element.style.top = `${height()}px`));
    for (const one of above) observer.observe(one);
    onCleanup(() => observer.disconnect());
  });

/**
 * What needs the staff's attention, wherever they are. The stores renew their lists often; a banner is built anew only
 * when it would change, or a button could go just as it is pressed.
 */
export function banners(toolbar: HTMLElement, info: GlobalInfo): void {
  const { alertStore, externallyInvalidatedOrders, incomingOrders, mStoresErrorD, phoneCallsStore } = info;
  live(() =>
    dynWidgetWith(alertStore.alert, (alert) => {
      if (alert?.tag === "ActiveAlerts") alert.contents.forEach((shown) => showBanner(alertBanner(shown)));
    }),
  );
  const incoming = incomingOrders.map((orders) => orders.map(incomingOrderLine));
  const newOrders = live(
    () =>
      whenDyn(info.incomingOrdersNotification, () =>
        dynWidgetWithUniq(sameItems, incoming, (lines) => showBanner(incomingOrdersBanner(lines, info))),
      ),
    [stuckBelow(toolbar)],
  );
  const connection = live(() => {
    const state = combine(mStoresErrorD, alertStore.alert, (error, alert) => ({ problem: error?.tag, alert }));
    dynWidgetWithUniq(
      (a, b) => a.problem === b.problem && a.alert === b.alert,
      state,
      ({ problem, alert }) => {
        const banner = problem && connectionBanner(problem, alert, info);
        if (banner) showBanner(banner);
      },
    );
  }, [stuckBelow(toolbar, newOrders)]);
  live(() => {
    const cancelled = externallyInvalidatedOrders.map((orders) => orders.map(cancelledOrderLine));
    dynWidgetWithUniq(sameItems, cancelled, (lines) => {
      if (lines.length > 0) showBanner(externallyInvalidatedOrdersBanner(lines, info));
    });
    whenDyn(info.upgradeStore.upgradeAvailable, () => showBanner(upgradeBanner(info)));
  });
  live(
    () =>
      dynWidgetWithUniq(
        (a, b) => equal(phoneCalls, a, b),
        phoneCallsStore.phoneCallsD,
        (calls) => calls.forEach((call) => showBanner(phoneCallBanner(call, info))),
      ),
    [withClass("banners--calls"), stuckBelow(toolbar, newOrders, connection)],
  );
}

/** What the page will have for itself once they have gone. */
export const bannersHeight = (): number =>
  [...document.querySelectorAll<HTMLElement>(".banner")].reduce((sum, { offsetHeight }) => sum + offsetHeight, 0);
