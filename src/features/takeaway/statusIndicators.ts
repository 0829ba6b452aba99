/*
 * Puts the state of the takeaway connections into words. The relay's status follows its dynamics
 * and rewrites its text by itself, while a restaurant's line is drawn once from the values passed
 * in, so its caller has to draw it again when the report changes. The colour, the title and the
 * login button of that line all follow from the reported status.
 */
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import { attr, withClass } from "../../fennic/dom/props.ts";
import { combine } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import type { RestaurantId } from "../../model/ids.ts";
import { withFieldId } from "../../ui/action.ts";
import { mdcTextButton } from "../../ui/buttons.ts";
import { statusClass } from "../../ui/status.ts";
import { ConnectionState } from "./connectionState.ts";
import type { ConnectionStates, ConnectionStatus } from "./connectionState.ts";
import type { TakeawayIntegration } from "./integrationRecord.ts";
import { liveOrdersStatusKind } from "./liveOrdersStatus.ts";
import type { LiveOrdersRestaurantStatus } from "./liveOrdersStatus.ts";

const statesText = ({ moraine, tconnect, takeaway }: ConnectionStates): string =>
  [
    `Korvane: ${ConnectionState.show(moraine)}`,
    `T-Connect: ${ConnectionState.show(tconnect)}`,
    `Takeaway: ${ConnectionState.show(takeaway)}`,
  ].join(" ");

/** How the relay's connections are, or why there are none. */
export const connectionStatusText = ({ current, failure }: ConnectionStatus): void =>
  dynText(
    combine(current, failure, (states, problem) => {
      // Known states win over a failure. With neither, the text says that there is no
      // configuration.
      if (states) return statesText(states);
      return problem ?? translateText("views.takeawayIntegration.noConfiguration");
    }),
  );

/**
 * Stands in for a restaurant about which nothing has been reported; the caller passes undefined
 * for it.
 */
const idle: LiveOrdersRestaurantStatus = {
  status: "Idle",
  takeawayRestaurantId: undefined,
  takeawayRestaurantName: undefined,
};

/** How a restaurant stands with the portal. Where the portal waits for its login, a button starts that. */
export function liveOrdersStatusLine(
  restaurantId: RestaurantId,
  reported: LiveOrdersRestaurantStatus = idle,
  logIn: TakeawayIntegration["logIn"],
): void {
  // The name may be missing while the id is known: R5 without a name ends the line as (R5 - N/A).
  const { status, takeawayRestaurantId: id, takeawayRestaurantName: name = "N/A" } = reported;
  const kind = liveOrdersStatusKind(reported);
  const title = kind === "StatusError" ? [attr("title", translateText("generic.requiresAttention"))] : [];
  text(`${status} `);
  el("span", [withClass(`status ${statusClass(kind)}`), ...title], () => {
    // The span is there for every status, because its class carries the colour; only this status
    // puts a button inside.
    if (status !== "LoginWaiting") return;
    const action = withFieldId(`Settings.TakeawayLiveOrders.${restaurantId}.login`, () => logIn(restaurantId));
    mdcTextButton(action, [], () => text("Zaloguj"));
  });
  if (id !== undefined) text(` (${id} - ${name}) `);
}
