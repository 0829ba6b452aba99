import { text } from "../../fennic/dom/builder.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { emptyState } from "../../ui/emptyState.ts";
import { loadingThen } from "../../ui/loading.ts";
import type { Session } from "../session.ts";

type EmptyEnv = Pick<Session, "isDashboardAvailable" | "globalInfo">;

/** In place of an empty list: a way to the dashboard, for those who may open it. */
export function emptyDeliveries({ isDashboardAvailable, globalInfo }: EmptyEnv, message: PlainKey): void {
  const button = { text: translateText("generic.navigation.goToDashboard"), action: globalInfo.goToDashboard };
  emptyState(isDashboardAvailable ? button : undefined, () => text(translateText(message)));
}

/** In place of what couldn't be loaded. Drivers, on the road, have no dashboard to go to: they try again. */
export function missingPageData(env: EmptyEnv, loadAgain: () => void): void {
  if (env.isDashboardAvailable) return emptyDeliveries(env, "generic.error");
  const again = { text: translateText("generic.tryAgain"), action: loadAgain };
  emptyState(again, () => text(translateText("generic.error")));
}

/** In place of a delivery or trip that isn't there. One that was made a moment ago may still come. */
export const missingDelivery = (env: EmptyEnv & Pick<Session, "timer">, message: PlainKey): void =>
  loadingThen(env.timer, () => emptyDeliveries(env, message));
