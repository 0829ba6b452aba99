/*
 * Turns a short wish for a dish into an order line with names and prices from the catalogue. The
 * wish first becomes a cart key: the defaults of the dish, with the chosen parameters and the
 * added and removed items worked in. The conversion that the cart uses makes a priced product of
 * that key, then names replace identifiers, and the amounts are worked out last from quantity and
 * unit price. A caller that already has a converted product, or just a name and a price, can enter
 * at a later step.
 */
import { noMoney, scale } from "../src/core/money.ts";
import type { Money } from "../src/core/money.ts";
import { multiSetFromFoldable, multiSetInsert, multiSetRemove } from "../src/core/multiSet.ts";
import type { MenuEntityId } from "../src/core/uuid.ts";
import { convertProduct } from "../src/features/cart/convertProduct.ts";
import type { OrderProduct } from "../src/features/cart/convertProduct.ts";
import { defaultSplitProductKey } from "../src/features/cart/defaultKeys.ts";
import type { MenuEnv } from "../src/features/cart/menuEnv.ts";
import { modifierSectionItems } from "../src/features/cart/menuLookup.ts";
import type { CartProductKey } from "../src/model/menu/cartKeys.ts";
import type { Catalogue } from "../src/model/menu/catalogue.ts";
import { FatalError } from "../src/model/menu/conversionErrors.ts";
import type { ItemDescription, ItemInfo } from "../src/model/orders/item.ts";
import { entities } from "./menuParts.ts";

/** A dish as somebody orders it. */
export interface Wish {
  /** Two for a dish of two halves. */
  readonly dish: readonly [MenuEntityId, MenuEntityId?];
  /**
   * One when it is left out; `lineOf` sets that default.
   */
  readonly quantity?: number;
  /** Of the menu's own parameters, such as a large size; the others are taken as they come. */
  readonly choices?: readonly MenuEntityId[];
  /**
   * An item goes into every modifier group of the key that offers it, for the whole dish and for
   * each half.
   */
  readonly added?: readonly MenuEntityId[];
  readonly removed?: readonly MenuEntityId[];
  readonly note?: string | undefined;
}

/** The dish in the form of a cart line. */
export function cartKeyOf(
  catalogue: Catalogue,
  { added = [], choices: wanted = [], dish: [first, second], removed = [] }: Wish,
): CartProductKey {
  // Goes through the menu's parameters, not through the wishes, so each gets at most one choice:
  // the first wanted one that it knows. If only a large size is wanted, the size gets an entry and
  // a dough parameter gets none.
  const chosen = [...catalogue.customParameters].flatMap(([id, { choices }]) => {
    const choice = wanted.find((one) => choices.index.has(one));
    return choice === undefined ? [] : [[id, choice] as const];
  });
  // The dish must be in this catalogue, since the lookup asserts that without a check.
  const productOf = (id: MenuEntityId) => [id, catalogue.products.get(id)!] as const;
  const halves = [productOf(first), ...(second ? [productOf(second)] : [])] as const;
  const key = defaultSplitProductKey(catalogue, halves, entities(chosen));
  // Works on the whole key and on a single part alike, as both hold modifiers. The groups are
  // those of the default key, so an added item that none of them offers has no effect.
  const changed = ({ modifiers }: Pick<CartProductKey, "modifiers">): CartProductKey["modifiers"] =>
    entities(
      [...modifiers].map(([id, usual]) => {
        const modifier = catalogue.modifiers.get(id)!;
        const items = modifierSectionItems(modifier);
        const extras = added.filter((item) => items.has(item));
        // Of a group that takes only one item the other one goes.
        if (modifier.maxItems === 1 && extras.length > 0) return [id, multiSetFromFoldable(extras)];
        // Removal comes first, so an item that is both removed and added ends up in the selection.
        const rest = removed.reduce((selection, item) => multiSetRemove(item, selection), usual);
        return [id, extras.reduce((selection, item) => multiSetInsert(item, selection), rest)];
      }),
    );
  const [part, ...others] = key.parts.map((one) => ({ ...one, modifiers: changed(one) }));
  return { ...key, modifiers: changed(key), parts: [part!, ...others] };
}

/** The line for a dish, named and priced by the menu. */
export function dishLine(catalogue: Catalogue, env: MenuEnv, wish: Wish): ItemInfo {
  const converted = convertProduct(catalogue, env, cartKeyOf(catalogue, wish));
  if (!converted.ok) throw new Error(`This can't be ordered: ${FatalError.show(converted.error)}`);
  return productLine(catalogue, converted.value.value, wish);
}

/**
 * A whole wish may be passed as `more`, since `lineOf` picks out just the fields that it knows.
 */
export const productLine = (
  catalogue: Catalogue,
  product: OrderProduct,
  more: Pick<Wish, "quantity" | "note">,
): ItemInfo => lineOf(product.name, product.unitPrice, { ...more, description: descriptionOf(catalogue, product) });

/** An order holds names where the conversion has identifiers too. */
function descriptionOf(
  { categories, products }: Catalogue,
  { modifiers, parameters, productParts }: OrderProduct,
): ItemDescription {
  const modifiersOf = (list: OrderProduct["modifiers"]) =>
    list.map((modifier) => {
      const named = (items: typeof modifier.addedItems) =>
        items.map(({ modifierItem, quantity, value }) => ({ modifierItem: modifierItem.name, quantity, value }));
      return {
        modifier: modifier.modifier.name,
        addedItems: named(modifier.addedItems),
        includedItems: named(modifier.includedItems),
        removedItems: named(modifier.removedItems),
        value: modifier.value,
        vatRate: modifier.vatRate,
      };
    });
  const parametersOf = (list: OrderProduct["parameters"]) =>
    list
      .filter(({ parameter }) => parameter.id.tag === "CustomParameter")
      .map(({ choice, parameter }) => ({ choice: choice.name, parameter: parameter.name }));
  // The line as a whole takes the VAT rate of its first part, so a product needs at least one;
  // each part keeps its own rate too.
  return {
    tag: "ProductDescription",
    modifiers: modifiersOf(modifiers),
    parameters: parametersOf(parameters),
    productParts: productParts.map((part) => ({
      category: categories.get(products.get(part.product.id)!.category)!.name,
      modifiers: modifiersOf(part.modifiers),
      parameters: parametersOf(part.parameters),
      product: part.product.name,
      value: part.value,
      vatRate: part.vatRate,
    })),
    vatRate: productParts[0]!.vatRate,
  };
}

/** A line whose amounts add up. */
export function lineOf(
  name: string,
  unitPrice: Money,
  {
    description,
    quantity = 1,
    note,
    role = "Main",
  }: Pick<ItemInfo, "description"> & Pick<Wish, "quantity" | "note"> & Partial<Pick<ItemInfo, "role">>,
): ItemInfo {
  // Without discounts, subtotal and total are the same amount: three at 10.00 make 30.00 in both.
  const total = scale(quantity, unitPrice);
  return {
    description,
    discounts: [],
    itemInfoId: undefined,
    itemLifecycle: undefined,
    name,
    note,
    quantity,
    role,
    subtotal: total,
    total,
    totalDiscount: noMoney,
    unitPrice,
  };
}
