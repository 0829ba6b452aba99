/*
 * Shows the caller's previous order as a block that one click copies into the current cart. Each
 * past item is first rebuilt as a cart key against the present catalogue: the usual choices come
 * from defaultSplitProductKey, and past choices are laid over them where the same ids still occur.
 * The lines are resolved again as menuEnv changes, and both the display and the click read that
 * one resolved cart. A flag kept in the draft's storage marks the block as used, which changes its
 * look and stops a second adding.
 */
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { multiSetFromOccurrences } from "../../../core/multiSet.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import type { Storage } from "../../../core/storage.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynAttr, dynClassUnless, dynClassWhen, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { StoredCartItem } from "../../../model/checkout/cartState.ts";
import type { CartProductKey, CartProductPartKey } from "../../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { CustomParameterValues } from "../../../model/menu/vocabulary.ts";
import type { ModifierAttributes, ParameterAttributes } from "../../../model/orders/itemAttributes.ts";
import type { ItemSummary, OrderSummary } from "../../../model/orders/phoneCall.ts";
import type { DeliveryAddress } from "../../../model/places.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import { pressable } from "../../../ui/attributes.ts";
import { listGroup, listItem, listItemText, mdcList, plainDiv, section, sectionHeader } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconAdd, iconCheck } from "../../../ui/icons.ts";
import { isCartEmpty } from "../../cart/cart.ts";
import { cartWithLines, resolveLines } from "../../cart/cartActions.ts";
import { defaultSplitProductKey } from "../../cart/defaultKeys.ts";
import type { ProductEntry } from "../../cart/defaultKeys.ts";
import type { MenuEnv } from "../../cart/menuEnv.ts";
import { cartDiagnostics } from "../cartPanel/cartDiagnostics.ts";
import { cartLines } from "../cartPanel/cartLines.ts";
import type { CartActions } from "../order/currentCart.ts";

// What was ordered, as the menu has it now

const chosenValues = (parameters: readonly ParameterAttributes[]): CustomParameterValues =>
  new SortedMap(
    MenuEntityId,
    parameters.flatMap(({ choice, parameter }) =>
      parameter.id.tag === "CustomParameter" && choice.id.tag === "CustomParameterChoice"
        ? [[parameter.id.contents, choice.id.contents] as const]
        : [],
    ),
  );
/**
 * Included items count as chosen just like added ones, so a modifier with one included item A and
 * two added items B yields the pairs A 1 and B 2.
 */
const chosenItems = (modifiers: readonly ModifierAttributes[]): CartProductKey["modifiers"] =>
  new SortedMap(
    MenuEntityId,
    modifiers.map(({ addedItems, includedItems, modifier }) => [
      modifier.id,
      multiSetFromOccurrences(
        [...includedItems, ...addedItems].map(({ modifierItem, quantity }) => [modifierItem.id, quantity]),
      ),
    ]),
  );

/**
 * What a whole product and a single part of it have in common, so that asOrdered can serve both.
 */
interface Ordered {
  readonly modifiers: readonly ModifierAttributes[];
  readonly parameters: readonly ParameterAttributes[];
}
/** The usual choices with those that were made. What the dish no longer asks for is forgotten. */
function asOrdered<C extends Pick<CartProductPartKey, "customParameters" | "modifiers">>(
  usual: C,
  { modifiers, parameters }: Ordered,
): C {
  // Walks the ids of the defaults, so the result has exactly those ids. A past choice under
  // another id is dropped, and a default without a past choice keeps its usual value: defaults A
  // 1, B 2 with made B 5, C 9 give A 1, B 5.
  const over = <T>(defaults: ReadonlyMap<MenuEntityId, T>, made: ReadonlyMap<MenuEntityId, T>) =>
    new SortedMap(
      MenuEntityId,
      [...defaults].map(([id, value]) => [id, made.get(id) ?? value]),
    );
  // The spread keeps whatever else the key holds, so a part key stays a part key and a whole key
  // keeps its parts until the caller replaces them.
  return {
    ...usual,
    customParameters: over(usual.customParameters, chosenValues(parameters)),
    modifiers: over(usual.modifiers, chosenItems(modifiers)),
  };
}

/** The cart line for something that was ordered; none when all of its products have left the menu. */
function reorderedItem(catalogue: Catalogue, item: ItemSummary): readonly StoredCartItem[] {
  const { attributes, note, quantity } = item;
  // An empty list lets the flatMap in lastOrderBlock drop the item without a separate filter.
  if (attributes.tag !== "ProductAttributes") return [];
  // A part whose product is gone is dropped while the others stay, so two halves with one survivor
  // come back as that one. Each part stays paired with its entry because positions in
  // attributes.productParts no longer match once something has been dropped.
  const parts = attributes.productParts.flatMap((part) => {
    const { id } = part.product;
    const product = catalogue.products.get(id);
    return product ? [{ part, entry: [id, product] satisfies ProductEntry as ProductEntry }] : [];
  });
  const [first, ...others] = parts.map(({ entry }) => entry);
  if (!first) return [];
  const usual = defaultSplitProductKey(catalogue, [first, ...others], chosenValues(attributes.parameters));
  // Matches by position: usual.parts must hold one part for each entry passed in, in the same
  // order, or past choices would land on the wrong part.
  const [firstPart, ...otherParts] = usual.parts.map((part, i) => asOrdered(part, parts[i]!.part));
  const contents = { ...asOrdered(usual, attributes), parts: [firstPart!, ...otherParts] } as const;
  return [{ checkoutTrackingItem: undefined, key: { tag: "MenuProduct", contents }, note, quantity }];
}

/**
 * A formatted address wins whenever it is defined, even if empty. Otherwise the text is put
 * together: street S, number 5, apartment 3, city C and post code P without a floor give "S 5/3 C,
 * P".
 */
function addressText(address: DeliveryAddress): string {
  const { apartmentNumber, city, floor, formattedAddress, postCode, street, streetNumber } = address;
  if (formattedAddress !== undefined) return formattedAddress;
  const house = apartmentNumber ? `${streetNumber}/${apartmentNumber}` : streetNumber;
  const onFloor = floor && `${translateText("deliveryAddress.floor")} ${floor}`;
  // The filter removes a missing or empty post code or floor, which would otherwise leave a stray
  // comma.
  return [`${street} ${house} ${city}`, postCode, onFloor].filter(Boolean).join(", ");
}

export interface LastOrderEnv {
  readonly currency: Currency;
  readonly menu: MenuDocument;
  /** Of the order that is being taken: what the dishes would cost in it. */
  readonly menuEnv: Dynamic<MenuEnv>;
  /** In the staff's time zone. */
  readonly now: Dynamic<LocalDateTime>;
  readonly cartActions: CartActions;
  /** The draft's entries; "addedLastOrder" is the tiles' own. */
  readonly draftOrderStorage: Storage;
}
/** What the caller had last time; one touch puts it into the cart. */
export function lastOrderBlock(env: LastOrderEnv, { fulfillmentMethod, items }: OrderSummary): void {
  const { cartActions, currency, draftOrderStorage, menu, menuEnv, now } = env;
  // The keys depend on the menu and the past order alone, so they are worked out once; what
  // depends on menuEnv is left to the Dynamic below.
  const wanted = items.flatMap((item) => reorderedItem(menu.catalogue, item));
  const cart = menuEnv.map((present) => cartWithLines(menu, resolveLines({ menu, menuEnv: present }, wanted)));
  // Read once, while building: if nothing resolves at this moment the call draws nothing at all,
  // and a later change of menuEnv does not add the block.
  if (isCartEmpty(cart.read())) return;
  const isAdded = persistentRef(orderDraftItems.addedLastOrder, draftOrderStorage);
  function add(): void {
    if (isAdded.read()) return;
    // Set before the loop, so that a further click finds the flag and adds nothing, even if adding
    // an item sets off other work.
    isAdded.write(true);
    // Takes the cart as it is at the time of the click, so what goes in are the resolved lines on
    // display and not the raw list in wanted.
    for (const { key, note, quantity } of cart.read().products) {
      cartActions.addItem({
        productKeyWithQuantity: { product: { key, note }, quantity },
        itemList: { tag: "LastOrder" },
      });
    }
  }
  const diagnostics = cartDiagnostics({ cart, localTime: now, hasSubmitted: isAdded.dynamic });
  const look = [
    withClass("section--with-margin"),
    dynClassUnless(isAdded.dynamic, "section--interactive"),
    dynClassWhen(isAdded.dynamic, "u-inactive"),
    dynAttr("aria-disabled", isAdded.dynamic.map(String)),
  ];
  // The handler sits on the outer element, so a click on the header with its icon bubbles up and
  // adds the order just as one on the section does.
  plainDiv([onDomClickRun(add)], () => {
    sectionHeader([withClass("section-header--with-margin")], () => {
      iconWith(
        [withClass("md-18 u-va-middle")],
        isAdded.dynamic.map((added) => (added ? iconCheck : iconAdd)),
      );
      text(`\u00a0${translateText("order.lastOrder")}`);
    });
    section([...look, pressable], () => {
      cartLines({ cart, currency, diagnostics });
      // Leaves just this callback: the cart lines are already drawn, and the address follows for
      // deliveries alone.
      if (fulfillmentMethod.tag !== "Delivery") return;
      const address = addressText(fulfillmentMethod.deliveryAddress);
      listGroup(() => mdcList([withClass("list-multiline")], () => listItem(() => listItemText(() => text(address)))));
    });
  });
}
