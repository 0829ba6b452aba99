import type { Task } from "../../core/task.ts";
import { asyncRequestEach, requestResult } from "../../fennic/asyncRequest.ts";
import { text } from "../../fennic/dom/builder.ts";
import { newRef } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import { emptyState } from "../../ui/emptyState.ts";
import { emptyDeliveries } from "./emptyDeliveries.ts";

/** What a page has to load before it shows anything. */
export function loadPageData<T>(load: Task<T>) {
  const turns = newRef(0);
  return {
    answer: asyncRequestEach(turns.dynamic.map(() => load)).map(requestResult),
    loadAgain: (): void => turns.modify((turn) => turn + 1),
  };
}

/** In place of what couldn't be loaded. Drivers, on the road, have no dashboard to go to: they try again. */
export function missingPageData(env: Parameters<typeof emptyDeliveries>[0], loadAgain: () => void): void {
  if (env.isDashboardAvailable) return emptyDeliveries(env, "generic.error");
  const again = { text: translateText("generic.tryAgain"), action: loadAgain };
  emptyState(again, () => text(translateText("generic.error")));
}
