import { formatDateTimeDMY, formatTimeHM, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { dynClasses, dynClassWhen, withClass } from "../../fennic/dom/props.ts";
import { combine, holdUniqDyn, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { shortDurationText } from "../../i18n/durationText.ts";
import { translateText } from "../../i18n/texts.ts";
import { iconWith } from "../../ui/icon.ts";
import { iconAccessTime } from "../../ui/icons.ts";
import type { KitchenBoard } from "./board.ts";
import type { KitchenOrderCard } from "./orderCard.ts";

/** How pressing an order is. */
type KitchenTimerLevel = "TimerNormal" | "TimerWarning" | "TimerLate";

/** From how many minutes left on the cook is warned. */
const kitchenWarningMinutes = 10;

type Times = Pick<KitchenOrderCard, "confirmedDeliveryTime" | "fulfillmentMethod" | "requestedTime">;

/** When the order must be ready. Guests at a table have no time but one that they asked for. */
const kitchenTargetTime = (card: Times): UTCTime | undefined =>
  card.requestedTime ?? (card.fulfillmentMethod.tag === "DineIn" ? undefined : card.confirmedDeliveryTime);

function kitchenRemainingMinutes(card: Times, now: UTCTime): number | undefined {
  const target = kitchenTargetTime(card);
  return target === undefined ? undefined : (target - now) / 60_000;
}

export function kitchenTimerLevel(card: Times, now: UTCTime): KitchenTimerLevel {
  const minutes = kitchenRemainingMinutes(card, now);
  if (minutes === undefined || minutes > kitchenWarningMinutes) return "TimerNormal";
  return minutes > 0 ? "TimerWarning" : "TimerLate";
}

const levelClasses = { TimerNormal: [], TimerWarning: ["u-color-warning"], TimerLate: ["u-color-error"] } as const;

type OfBoard = "currentUTCTime" | "kdsTimerSettingsRef" | "tz";
/** The time for which the order is wanted, the time left, or both. */
export function cardTimer(
  card: Dynamic<KitchenOrderCard>,
  { currentUTCTime: now, kdsTimerSettingsRef, tz }: Pick<KitchenBoard, OfBoard>,
): void {
  const settings = kdsTimerSettingsRef.dynamic;
  const showsTime = settings.map(({ showRequestedTime, showRemainingTime }) => showRequestedTime || !showRemainingTime);
  const level = dynClasses(uniqDyn(combine(card, now, kitchenTimerLevel)).map((shown) => levelClasses[shown]));
  el("div", [withClass("kitchen--card-header--main"), level], () => {
    whenDyn(showsTime, () =>
      el("div", [], () => {
        const time = card.map((shown) => utcToLocalDateTime(kitchenTargetTime(shown) ?? shown.orderedAt, tz));
        dynText(uniqDyn(time.map(formatTimeHM)));
        whenDyn(
          card.map(({ requestedTime }) => requestedTime !== undefined),
          () => {
            text("\u{a0}");
            iconWith([level], iconAccessTime);
          },
        );
        const otherDate = combine(time, now, (shown, today) =>
          shown.date === utcToLocalDateTime(today, tz).date ? undefined : formatDateTimeDMY(shown),
        );
        dynWidgetWith(holdUniqDyn(otherDate), (date) => {
          if (date) el("div", [withClass("kitchen--card-header--date")], () => text(date));
        });
      }),
    );
    whenDyn(
      settings.map(({ showRemainingTime }) => showRemainingTime),
      () =>
        el("div", [dynClassWhen(showsTime, "kitchen--card-header--main--supporting-item")], () => {
          const minutes = combine(card, now, kitchenRemainingMinutes);
          const left = minutes.map((count) =>
            count === undefined ? translateText("order.requestedFulfillmentTime.asap") : shortDurationText(count),
          );
          dynText(uniqDyn(left));
        }),
    );
  });
}
