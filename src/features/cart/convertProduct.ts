/*
 * Turns a cart key into the products an order names and prices, or into the error that prevents
 * it. Both entry points run inside converted, which hands the steps one shared conversion: the
 * environment, a stop that ends the work with a fatal error, and a list for soft errors. A dish
 * goes straight to orderProduct; a combo resolves each chosen element to a product and passes it
 * there as the only part. The whole dish is settled before its parts, because the category, the
 * shared groups and the dearest price concern all of them.
 */
import { additiveSum, moneyFromNumber, moneyToNumber, noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import { lookupOrderedMap } from "../../core/orderedMap.ts";
import type { Result } from "../../core/result.ts";
import { SortedMap, SortedSet } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { CartComboKey, CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { CatalogueCustomParameter } from "../../model/menu/combo.ts";
import type { FatalError, SoftError } from "../../model/menu/conversionErrors.ts";
import { localizedTextFor } from "../../model/menu/localizedText.ts";
import type { Modifier } from "../../model/menu/modifier.ts";
import { InternalParameterChoiceId, InternalParameterId, ParameterId } from "../../model/menu/parametric.ts";
import type { ParameterChoiceId, Parametric } from "../../model/menu/parametric.ts";
import type { CatalogueCategory, CatalogueProduct } from "../../model/menu/product.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import { attempt } from "./attempt.ts";
import { convertModifier, evaluatePrice } from "./convertModifier.ts";
import type { Conversion, ModifierChoices, NamedId, OrderModifier } from "./convertModifier.ts";
import { scheduleParams } from "./menuEnv.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { allProductModifiers, productParameters } from "./menuLookup.ts";
import {
  customParameterIds,
  fromCustomParameterValues,
  fromInternalParameterValues,
  joinParameterValues,
  parametricIsTrue,
} from "./parametric.ts";
import type { ParameterValues } from "./parametric.ts";

interface OrderParameter {
  readonly parameter: NamedId<ParameterId>;
  readonly choice: NamedId<ParameterChoiceId>;
}
interface OrderProductPart {
  readonly product: NamedId;
  readonly parameters: readonly OrderParameter[];
  readonly modifiers: readonly OrderModifier[];
  /**
   * The part's share of the price without its modifiers. It is zero for a half that isn't the
   * dearest, unless the category averages.
   */
  readonly value: Money;
  readonly vatRate: VatRate | undefined;
}
/** A dish as an order names and prices it. */
export interface OrderProduct {
  readonly name: string;
  readonly unitPrice: Money;
  readonly productParts: readonly OrderProductPart[];
  /** Of the whole dish, as are the modifiers here. */
  readonly parameters: readonly OrderParameter[];
  readonly modifiers: readonly OrderModifier[];
}

/** The item with what is wrong about it all the same, or the error that keeps it from having a price. */
type Converted<T> = Result<{ readonly value: T; readonly softErrors: readonly SoftError[] }, FatalError>;

function converted<T>(env: MenuEnv, convert: (conversion: Conversion) => T): Converted<T> {
  return attempt((stop) => {
    // One list for the whole run: the elements of a combo all add to it, so their errors come out
    // together. It is returned only when the conversion ends normally; a fatal error drops what
    // was gathered.
    const softErrors: SoftError[] = [];
    return { value: convert({ env, stop, softErrors }), softErrors };
  });
}

export const convertProduct = (catalogue: Catalogue, env: MenuEnv, key: CartProductKey): Converted<OrderProduct> =>
  converted(env, (conversion) => orderProduct(conversion, catalogue, key));

/** The combo's chosen elements, in its own order. */
export const convertCombo = (
  catalogue: Catalogue,
  env: MenuEnv,
  key: CartComboKey,
): Converted<readonly OrderProduct[]> => converted(env, (conversion) => comboProducts(conversion, catalogue, key));

type Entry<T> = readonly [MenuEntityId, T];
/** The menu's entries for these ids, ascending. */
const entriesOf = <T>(
  entries: ReadonlyMap<MenuEntityId, T>,
  ids: Iterable<MenuEntityId>,
  missing: (id: MenuEntityId) => never,
): readonly Entry<T>[] =>
  [...new SortedSet(MenuEntityId, ids)].map((id) => [id, entries.get(id) ?? missing(id)] as const);

/**
 * Converts one dish, whole or divided. A priceOverride, given for some combo choices, takes the
 * place of the product's own price and is evaluated against the same choices.
 */
function orderProduct(
  conversion: Conversion,
  catalogue: Catalogue,
  { customParameters, modifiers: selections, parts }: CartProductKey,
  priceOverride?: Parametric<Money>,
): OrderProduct {
  const { env, stop } = conversion;
  const circumstances = circumstancesOf(env, parts.length > 1);
  const known = joinParameterValues(
    fromInternalParameterValues(circumstances),
    fromCustomParameterValues(customParameters),
  );
  const products = parts.map(
    ({ productId }) => catalogue.products.get(productId) ?? stop({ tag: "ProductNotFound", contents: productId }),
  );
  const category = commonCategory(conversion, catalogue, products);
  // The limit is the category's, so the category has to be found first. Three parts from two
  // categories therefore report DistinctCategories.
  if (parts.length > (parametricIsTrue(category.divisibleV2, known) ? 2 : 1)) stop({ tag: "TooManyParts" });

  const dependsOn = new SortedSet(
    ParameterId,
    parts.flatMap(({ productId }) => [...productParameters(catalogue, productId)]),
  );
  const ownParameters = entriesOf(catalogue.customParameters, customParameterIds(dependsOn), (contents) =>
    stop({ tag: "ParameterNotFound", contents }),
  );
  // Divisible parameters are left to the parts below. Circumstances are listed here even when only
  // one part depends on them.
  const parameters = [
    ...ownParameters
      .filter(([, { divisible }]) => !divisible)
      .map((parameter) => convertCustomParameter(conversion, known, parameter)),
    ...internalParameters(dependsOn, circumstances),
  ];

  // The ids go through a sorted set, so a group that both halves have appears once, and one that
  // belongs to the whole dish is charged once.
  const groups = entriesOf(
    catalogue.modifiers,
    products.flatMap((product) => allProductModifiers(catalogue, product)),
    (contents) => stop({ tag: "ModifierNotFound", contents }),
  );
  const convertGroups = (chosen: readonly Entry<Modifier>[], choices: ModifierChoices): readonly OrderModifier[] =>
    chosen.flatMap((group) => convertModifier(conversion, choices, group) ?? []);
  // The products' settings count for divisible groups alone.
  const modifiers = convertGroups(
    groups.filter(([, { divisible }]) => !divisible),
    { known, selections, settings: new Map(), share: (value) => value },
  );

  // Divisible parameters are chosen per part, so each part's price and conditions are evaluated
  // with the whole dish's values and its own together.
  const knownInPart = parts.map((part) => joinParameterValues(known, fromCustomParameterValues(part.customParameters)));
  // All prices are evaluated before any part is built, because finding the dearest takes the full
  // list.
  const prices = products.map(({ price }, i) => evaluatePrice(priceOverride ?? price, knownInPart[i]!, conversion));
  // Picking one index charges equal halves once: 46 and 46 give index 1, so the second part
  // carries the price.
  const dearest = prices.lastIndexOf(Math.max(...prices) as Money);
  // Each amount is divided and rounded alone, and only then summed.
  const share = (amount: Money): Money => moneyFromNumber(moneyToNumber(amount) / parts.length);

  const productParts = parts.map((part, i): OrderProductPart => {
    const { productId: id } = part;
    const [product, price, partKnown] = [products[i]!, prices[i]!, knownInPart[i]!];
    checkAvailability(conversion, product, { tag: "ProductNotAvailable", contents: id });
    // Unlike an item that is off the menu, a variant that can't be had ends the conversion, and no
    // price is given.
    if (!parametricIsTrue(product.variants, partKnown)) stop({ tag: "VariantNotAvailable", contents: id });
    // ownParameters and groups cover all the parts, so each part filters them by what its own
    // product uses. Otherwise a half would be asked for choices that only the other half has.
    const partDependsOn = new Set(customParameterIds(productParameters(catalogue, id)));
    const partGroups = new Set(allProductModifiers(catalogue, product));
    // With Average, halves at 35 and 39 give 17.50 and 19.50; otherwise the dearest gives its full
    // price and the other zero. Modifiers get share under either policy, so an extra of 7 on one
    // of two halves costs 3.50.
    return {
      product: { id, name: localizedTextFor(env.locale, product.name) },
      parameters: ownParameters
        .filter(([parameter, { divisible }]) => divisible && partDependsOn.has(parameter))
        .map((parameter) => convertCustomParameter(conversion, partKnown, parameter)),
      modifiers: convertGroups(
        groups.filter(([group, { divisible }]) => divisible && partGroups.has(group)),
        { known: partKnown, selections: part.modifiers, settings: product.modifierSettings, share },
      ),
      value: category.divisiblePricePolicy === "Average" ? share(price) : i === dearest ? price : noMoney,
      vatRate: category.vatRate,
    };
  });
  const priced = [...productParts, ...productParts.flatMap((part) => part.modifiers), ...modifiers];
  return {
    name: productParts.map(({ product }) => product.name).join(" / "),
    unitPrice: additiveSum(priced.map(({ value }) => value)),
    productParts,
    parameters,
    modifiers,
  };
}

/** What is known of the order. Whoever asks may leave the schedules out, or know them better. */
const circumstancesOf = ({ params, schedules }: MenuEnv, isDivided: boolean): MenuEnv["params"] =>
  new SortedMap(InternalParameterId, [
    ...scheduleParams(schedules),
    [{ tag: "IsDivided" }, { tag: "IsDividedChoice", contents: isDivided }],
    ...params,
  ]);

function commonCategory(
  { stop }: Conversion,
  { categories }: Catalogue,
  [first, ...others]: readonly CatalogueProduct[],
): CatalogueCategory {
  // Needs at least one part. The parts are compared by category id, before it is known whether the
  // menu has that category.
  const { category } = first!;
  if (others.some((product) => product.category !== category)) stop({ tag: "DistinctCategories" });
  return categories.get(category) ?? stop({ tag: "CategoryNotFound" });
}

function convertCustomParameter(
  { env: { locale }, softErrors, stop }: Conversion,
  known: ParameterValues,
  [contents, { choices, name }]: Entry<CatalogueCustomParameter>,
): OrderParameter {
  const id: ParameterId = { tag: "CustomParameter", contents };
  const chosen = known.get(id) ?? stop({ tag: "CustomParameterNotSet", contents });
  // A value of another kind ends up undefined and is invalid, just like a choice the parameter
  // doesn't have.
  const choice = chosen.tag === "CustomParameterChoice" ? lookupOrderedMap(chosen.contents, choices) : undefined;
  if (choice === undefined) return stop({ tag: "InvalidParameterValue", contents });
  // Any state but Available is reported, yet the choice is still named and the dish keeps its
  // price.
  if (choice.availability !== "Available") softErrors.push({ tag: "ParameterChoiceNotAvailable", contents });
  return {
    parameter: { id, name: localizedTextFor(locale, name) },
    choice: { id: chosen, name: localizedTextFor(locale, choice.name) },
  };
}

const internalParameters = (
  dependsOn: Iterable<ParameterId>,
  circumstances: MenuEnv["params"],
): readonly OrderParameter[] =>
  [...dependsOn].flatMap((id) => {
    // A circumstance the environment doesn't know, such as the payment method, is left out here
    // without an error.
    const choice = id.tag === "InternalParameter" ? circumstances.get(id.contents) : undefined;
    if (id.tag !== "InternalParameter" || choice === undefined) return [];
    return {
      parameter: { id, name: InternalParameterId.show(id.contents) },
      choice: {
        id: { tag: "InternalParameterChoice", contents: choice },
        name: InternalParameterChoiceId.show(choice),
      },
    };
  });

/** Reports an item that is off the menu, and once more when its schedule is closed. */
function checkAvailability(
  { env, softErrors, stop }: Conversion,
  { availability, availabilitySchedule }: Pick<CatalogueProduct, "availability" | "availabilitySchedule">,
  error: SoftError,
): void {
  if (availability !== "Available") softErrors.push(error);
  if (availabilitySchedule === undefined) return;
  // A closed schedule is a soft error, but one that the environment doesn't list is fatal, since
  // nothing can be said about the hours.
  const isOpen =
    env.schedules.get(availabilitySchedule) ??
    stop({ tag: "AvailabilityScheduleNotFound", contents: availabilitySchedule });
  if (!isOpen) softErrors.push(error);
}

function comboProducts(
  conversion: Conversion,
  catalogue: Catalogue,
  { comboId, elements }: CartComboKey,
): readonly OrderProduct[] {
  const { stop } = conversion;
  const combo = catalogue.combos.get(comboId) ?? stop({ tag: "ComboNotFound", contents: comboId });
  checkAvailability(conversion, combo, { tag: "ComboNotAvailable", contents: comboId });
  // Walks the combo's elements and not the key's, which fixes the order and passes over elements
  // in the key that the combo doesn't have.
  return combo.elements.entries.flatMap(([id, { choices, skippable }]) => {
    const element = elements.get(id);
    if (element === undefined) return skippable ? [] : stop({ tag: "ComboElementNotSet", contents: [comboId, id] });
    const choice =
      lookupOrderedMap(element.comboChoiceId, choices) ?? stop({ tag: "InvalidComboChoice", contents: [comboId, id] });
    const { modifiers } = element;
    const customParameters = new SortedMap(MenuEntityId, [
      ...choice.customParameterValues,
      ...element.customParameters,
    ]);
    // orderProduct reads divisible parameters and groups from the part and the others from the
    // key, so both get the same maps. With a single part, share divides by one and amounts stay as
    // they are.
    const part = { productId: choice.product, customParameters, modifiers };
    return orderProduct(conversion, catalogue, { customParameters, modifiers, parts: [part] }, choice.priceOverride);
  });
}
