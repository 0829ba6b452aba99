import { removeStorageItem } from "../../../core/storage.ts";
import { constDyn, dynChanges } from "../../../fennic/dynamic.ts";
import type { ChoiceRef } from "../../../fennic/choiceRef.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { persistentChoiceRef } from "../../../fennic/persistent.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import { allMenuFulfillmentMethods } from "../../../model/menu/vocabulary.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import type { Cart, CartLine } from "../../cart/cart.ts";
import { productAvailableForFulfillment } from "../../cart/menuLookup.ts";
import { usualOrigin } from "../customer/customerFields.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";

export interface ChosenMethod {
  readonly choice: ChoiceRef<MenuFulfillmentMethod>;
  /** Goes back to the method before; a second time, forward again. */
  readonly undo: () => void;
}

/** The method that the order was opened for, else the one that the draft has. */
export function chosenMethod(
  env: Pick<NewOrderEnv, "draft" | "edited" | "firstBuild" | "mInitialFulfillmentMethod">,
): ChosenMethod {
  const { draft, edited, firstBuild, mInitialFulfillmentMethod: wanted } = env;
  const item = { ...orderDraftItems.fulfillmentMethod, initial: wanted ?? "Delivery" };
  const choice = persistentChoiceRef(constDyn(allMenuFulfillmentMethods), item, draft.storage);
  const { currentChoice } = choice;
  let current = currentChoice.read();
  let before: MenuFulfillmentMethod | undefined;
  subscribeEvent((method) => {
    if (method !== current) [before, current] = [current, method];
  }, dynChanges(currentChoice.dynamic));
  if (firstBuild && wanted !== undefined) {
    // A till that was only looked at has noted its origin, too: who phones for a delivery isn't at the bar.
    const isUsual = readDraftItem(draft.read(), "origin")?.tag === usualOrigin(current).tag;
    if (isUsual && !edited) removeStorageItem(orderDraftItems.origin, draft.storage);
    currentChoice.write(wanted);
  }
  return { choice, undo: () => before && currentChoice.write(before) };
}

/** The dishes that can't be had that way; of a divided one any part counts. */
export const unavailableLines = (
  { products }: Catalogue,
  method: MenuFulfillmentMethod,
  { products: lines }: Cart,
): readonly CartLine[] =>
  lines.filter(
    ({ key }) =>
      key.tag === "MenuProduct" &&
      key.contents.parts.some(({ productId }) => {
        const product = products.get(productId);
        return product !== undefined && !productAvailableForFulfillment(method, product);
      }),
  );
