/*
 * Works out what a customer's choice in one modifier group changes against the usual selection,
 * and what that costs. `convertModifier` settles the selection, checks its counts, splits it into
 * included, added and removed items, takes off the free units and sums up the rest. Errors take
 * two paths: `stop` ends the whole conversion, while soft errors gather in an array that the
 * caller owns and the result is still returned.
 */
import { additiveSum, scale, sub, noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import { multiSetEmpty, multiSetFromOccurrences, multiSetSize } from "../../core/multiSet.ts";
import type { MultiSet } from "../../core/multiSet.ts";
import { sortedEntries } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { CartProductKey } from "../../model/menu/cartKeys.ts";
import type { FatalError, SoftError } from "../../model/menu/conversionErrors.ts";
import { localizedTextFor } from "../../model/menu/localizedText.ts";
import type { Modifier, ModifierItem } from "../../model/menu/modifier.ts";
import type { Parametric } from "../../model/menu/parametric.ts";
import type { ModifierSettings } from "../../model/menu/product.ts";
import type { ModifierVatRate } from "../../model/menu/vocabulary.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { modifierDefaultSelection, modifierSectionItems } from "./menuLookup.ts";
import { modifierChanges } from "./modifierChanges.ts";
import type { ItemCount } from "./modifierChanges.ts";
import { evaluateParametric, isPossible, parametricIsTrue } from "./parametric.ts";
import type { ParameterValues } from "./parametric.ts";

export interface NamedId<Id = MenuEntityId> {
  readonly id: Id;
  readonly name: string;
}
interface OrderModifierItem {
  readonly modifierItem: NamedId;
  readonly quantity: number;
  readonly value: Money;
}
export interface OrderModifier {
  readonly modifier: NamedId;
  readonly includedItems: readonly OrderModifierItem[];
  readonly addedItems: readonly OrderModifierItem[];
  readonly removedItems: readonly OrderModifierItem[];
  /**
   * The group's own sum, which can differ from that of its items, as `convertModifier` may raise
   * it to zero.
   */
  readonly value: Money;
  readonly vatRate: ModifierVatRate;
}

/** A conversion under way: its first fatal error ends it, soft ones are gathered. */
export interface Conversion {
  readonly env: MenuEnv;
  /**
   * Must not return: callers use it after `??` and carry on as if the value were there.
   */
  readonly stop: (error: FatalError) => never;
  /**
   * Appended to in place, so groups converted with the same `Conversion` add to one list, in the
   * order of the calls.
   */
  readonly softErrors: SoftError[];
}

/**
 * Either gives a price or ends the conversion. A price that more parameters could settle is
 * reported with the names of those that are missing.
 */
export function evaluatePrice(price: Parametric<Money>, known: ParameterValues, { stop }: Conversion): Money {
  const evaluation = evaluateParametric(price, known);
  if (evaluation.ok) return evaluation.value;
  const { error } = evaluation;
  const isImpossible = error.tag === "Impossible";
  return stop({
    tag: "ParametricError",
    contents: isImpossible ? { tag: "MissingValue" } : { tag: "MissingParameters", contents: error.missingParameters },
  });
}

/** What the modifier groups of a whole product, or of one of its parts, are converted with. */
export interface ModifierChoices {
  readonly known: ParameterValues;
  readonly selections: CartProductKey["modifiers"];
  /**
   * A group without an entry here falls back on its own default selection and has no free items.
   */
  readonly settings: ReadonlyMap<MenuEntityId, ModifierSettings>;
  /** What counts of an item's value. */
  readonly share: (value: Money) => Money;
}

const totalOf = (items: readonly OrderModifierItem[]): Money => additiveSum(items.map(({ value }) => value));

/** Names and prices the group as chosen. One that can't be had now counts for nothing, whatever was chosen. */
export function convertModifier(
  conversion: Conversion,
  { known, selections, settings, share }: ModifierChoices,
  [id, modifier]: readonly [MenuEntityId, Modifier],
): OrderModifier | undefined {
  // Comes before the other checks, so a choice left over in such a group raises no error, fatal or
  // soft.
  if (!isPossible(modifier.availableWhen, known)) return undefined;
  const { env, softErrors, stop } = conversion;
  const { exchangePolicy } = modifier;
  const { defaultItems, freeItems = 0 } = settings.get(id) ?? {};
  // The product's own defaults replace those of the group altogether; the two aren't merged.
  const usual = defaultItems ?? sortedEntries(MenuEntityId, new Map(modifierDefaultSelection(modifier)));
  // In a group that can't be edited the stored choice is ignored and the usual items are taken. In
  // one that can, a missing entry is fatal, but an empty selection is a valid answer, subject to
  // the counts below.
  const selection = parametricIsTrue(modifier.userEditableWhen, known)
    ? (selections.get(id) ?? stop({ tag: "ModifierNotSet", contents: id }))
    : multiSetFromOccurrences(usual);
  softErrors.push(...countErrors(id, modifier, selection));

  const items = modifierSectionItems(modifier);
  // An item that the group lacks is fatal, for without it there is neither a name nor a price.
  const itemOf = (item: MenuEntityId): ModifierItem =>
    items.get(item) ?? stop({ tag: "InvalidModifierValue", contents: [id, item] });
  const priceOf = (item: MenuEntityId): Money => evaluatePrice(itemOf(item).price, known, conversion);
  // Under "NotIncluded" the choice is compared with nothing, so even the usual items count as
  // added and are charged.
  const { included, removed, added } = modifierChanges(
    exchangePolicy === "NotIncluded" ? multiSetEmpty : multiSetFromOccurrences(usual),
    selection,
    usual.map(([item]) => item),
  );
  const paid = paidUnits(added, freeItems, priceOf);
  // `quantity` tells all units and `charged` only those that count: two units at 300 with one free
  // show quantity 2 and value 300, before `share` takes its part.
  const named = (item: MenuEntityId, quantity: number, charged: number): OrderModifierItem => ({
    modifierItem: { id: item, name: localizedTextFor(env.locale, itemOf(item).name) },
    quantity,
    value: share(scale(charged, priceOf(item))),
  });
  // Nothing is charged, yet `named` still evaluates the price, so an included item whose price
  // can't be settled ends the conversion too.
  const includedItems = included.map(([item, count]) => named(item, count, 0));
  // `paidUnits` has an entry for each added item, 0 when all its units are free, so the lookup
  // can't fail.
  const addedItems = added.map(([item, count]) => named(item, count, paid.get(item)!));
  // Removed items are credited at their full price, without regard to free units; under
  // "AdditionOnly" they are listed but give nothing back.
  const removedItems = removed.map(([item, count]) =>
    named(item, count, exchangePolicy === "AdditionOnly" ? 0 : count),
  );

  // Reports an item once in each call, however many of its units are wrong.
  const report = (tag: "IrremovableModifierItem" | "ModifierItemNotAvailable", wrong: readonly ItemCount[]) =>
    softErrors.push(...wrong.map(([item]): SoftError => ({ tag, contents: [id, item] })));
  report(
    "IrremovableModifierItem",
    removed.filter(([item]) => itemOf(item).irremovable),
  );
  // Only added items are checked, so a usual item that has run out raises no error while it counts
  // as included.
  report(
    "ModifierItemNotAvailable",
    added.filter(([item]) => itemOf(item).availability !== "Available"),
  );
  report(
    "ModifierItemNotAvailable",
    added.filter(([item]) => !parametricIsTrue(itemOf(item).availableWhen, known)),
  );

  // With 300 added and 500 removed this is -200. "ExchangeWithClamp" turns that into zero, so that
  // a swap can't lower the product's price; otherwise the credit stands.
  const value = sub(totalOf(addedItems), totalOf(removedItems));
  return {
    modifier: { id, name: localizedTextFor(env.locale, modifier.name) },
    includedItems,
    addedItems,
    removedItems,
    value: exchangePolicy === "ExchangeWithClamp" && value < 0 ? noMoney : value,
    vatRate: modifier.modifierVatRate,
  };
}

/**
 * A limit that isn't set never fails. With `maxItems` 3 and `maxDuplicatesPerItem` 2, three units
 * of one item give only the duplicate error, and four give both.
 */
function countErrors(
  id: MenuEntityId,
  { maxDuplicatesPerItem = Infinity, maxItems = Infinity, minItems }: Modifier,
  selection: MultiSet<MenuEntityId>,
): readonly SoftError[] {
  const total = multiSetSize(selection);
  const wrongTotal: SoftError = { tag: "InvalidModifierItemCount", contents: id };
  return [
    ...(total < minItems ? [wrongTotal] : []),
    ...(total > maxItems ? [wrongTotal] : []),
    ...[...selection]
      .filter(([, count]) => count > maxDuplicatesPerItem)
      .map(([item]): SoftError => ({ tag: "InvalidModifierItemDuplicateCount", contents: [id, item] })),
  ];
}

/** How many units of each item cost something: the dearest come free. */
function paidUnits(
  added: readonly ItemCount[],
  freeItems: number,
  priceOf: (item: MenuEntityId) => Money,
): ReadonlyMap<MenuEntityId, number> {
  // Sorting by id first settles ties, as the sort by price is stable: items of equal price get
  // their free units in the same order each time.
  const dearestFirst = sortedEntries(MenuEntityId, new Map(added))
    .map(([item, count]) => ({ item, count, price: priceOf(item) }))
    .sort((a, b) => b.price - a.price);
  // Below zero it would add to the paid units instead of lowering them.
  let left = Math.max(0, freeItems);
  const paid = new Map<MenuEntityId, number>();
  for (const { item, count } of dearestFirst) {
    // With 2 free units, one item at 500 and two at 300, the first takes one and the second the
    // other, which leaves a single unit at 300 to pay.
    const free = Math.min(count, left);
    left -= free;
    paid.set(item, count - free);
  }
  return paid;
}
