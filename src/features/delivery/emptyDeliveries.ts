import { text } from "../../fennic/dom/builder.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { emptyState } from "../../ui/emptyState.ts";
import type { Session } from "../session.ts";

/** In place of an empty list: a way to the dashboard, for those who may open it. */
export function emptyDeliveries(
  { isDashboardAvailable, globalInfo }: Pick<Session, "isDashboardAvailable" | "globalInfo">,
  message: PlainKey,
): void {
  const button = { text: translateText("generic.navigation.goToDashboard"), action: globalInfo.goToDashboard };
  emptyState(isDashboardAvailable ? button : undefined, () => text(translateText(message)));
}
