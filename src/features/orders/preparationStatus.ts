import { translateText } from "../../i18n/texts.ts";
import type { ItemLifecycle } from "../../model/orders/item.ts";
import { staticStatusIcon } from "../../ui/status.ts";

/** How far the kitchen is with an order. */
export type PreparationStatus = "PreparationInProgress" | "PreparationDone";

/** None while nothing has begun, which is also so for an order without lines. */
export function orderPreparationStatus(
  lifecycles: readonly (ItemLifecycle | undefined)[],
): PreparationStatus | undefined {
  const cooked = lifecycles.filter((state) => state !== undefined);
  if (cooked.every((state) => state === "Displayed" || state === "Added")) return undefined;
  return cooked.every((state) => state === "ReadyToBeServed") ? "PreparationDone" : "PreparationInProgress";
}

export const preparationStatusText = (status: PreparationStatus): string =>
  translateText(status === "PreparationDone" ? "order.preparation.done" : "order.preparation.inProgress");

export const preparationStatusIcon = (status: PreparationStatus): void =>
  staticStatusIcon(status === "PreparationDone" ? "StatusSuccess" : "StatusProgress", preparationStatusText(status));
