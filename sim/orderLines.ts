import { additiveSum, moneyFromHundredths, moneyFromNumber, moneyToNumber, scale, sub } from "../src/core/money.ts";
import type { Money } from "../src/core/money.ts";
import { equal } from "../src/core/schema.ts";
import { SortedSet } from "../src/core/sortedMap.ts";
import type { MenuEntityId } from "../src/core/uuid.ts";
import type { Locale } from "../src/i18n/locale.ts";
import { localizedTextFor } from "../src/model/menu/localizedText.ts";
import type { MenuDocument } from "../src/model/menu/menuDocument.ts";
import { ParameterChoiceId, ParameterId } from "../src/model/menu/parametric.ts";
import type { ParameterCondition, Parametric } from "../src/model/menu/parametric.ts";
import type { CatalogueProduct } from "../src/model/menu/product.ts";
import type {
  DiscountInfo,
  ItemDescription,
  ItemInfo,
  ModifierDescription,
  ModifierItemDescription,
  ParameterDescription,
} from "../src/model/orders/item.ts";
import { condition, customChoice } from "./menuParts.ts";

/** A dish as somebody orders it. */
export interface Wish {
  /** Two for a dish of two halves. */
  readonly dish: readonly [MenuEntityId, MenuEntityId?];
  readonly quantity?: number;
  /** Of the menu's own parameters, such as a large size; the others are taken as they come. */
  readonly choices?: readonly MenuEntityId[];
  readonly added?: readonly MenuEntityId[];
  readonly removed?: readonly MenuEntityId[];
  readonly note?: string;
  readonly discounts?: readonly DiscountInfo[];
}

const nothing = moneyFromHundredths(0);
const sumOf = (list: readonly { readonly value: Money }[]): Money => additiveSum(list.map(({ value }) => value));

/** The value of the greatest condition that holds. */
function valueUnder<T>(known: ParameterCondition, { values }: Parametric<T>): T | undefined {
  const isKnown = ([parameter, choice]: readonly [ParameterId, ParameterChoiceId]): boolean => {
    const held = known.get(parameter);
    return held !== undefined && equal(ParameterChoiceId, held, choice);
  };
  return [...values].filter(([option]) => [...option].every(isKnown)).at(-1)?.[1];
}

/** Each of the menu's own parameters with its choice. */
function knownChoices({ catalogue }: MenuDocument, { choices: wanted = [] }: Wish): ParameterCondition {
  const chosen = [...catalogue.customParameters].flatMap(([id, { choices, defaultChoice }]) => {
    const choice = wanted.find((one) => choices.index.has(one)) ?? defaultChoice;
    return choice === undefined ? [] : [customChoice(id, choice)];
  });
  return condition(...chosen);
}

/** The line for a dish, named and priced by the menu. */
export function dishLine(menu: MenuDocument, locale: Locale, wish: Wish): ItemInfo {
  const { categories, customParameters, modifiers, products } = menu.catalogue;
  const { added = [], removed = [] } = wish;
  const known = knownChoices(menu, wish);
  const ordered = wish.dish.flatMap((id) => (id === undefined ? [] : products.get(id)!));
  const nameOf = ({ name }: Pick<CatalogueProduct, "name">): string => localizedTextFor(locale, name);
  const shareOf = (amount: Money): Money => moneyFromNumber(moneyToNumber(amount) / ordered.length);

  /** The choices that the product's price depends on. */
  function parametersOf({ price }: CatalogueProduct, ofParts: boolean): readonly ParameterDescription[] {
    const named = new SortedSet(
      ParameterId,
      [...price.values.keys()].flatMap((option) => [...option.keys()]),
    );
    return [...known].flatMap(([parameter, choice]) => {
      if (parameter.tag !== "CustomParameter" || choice.tag !== "CustomParameterChoice") return [];
      const entry = customParameters.get(parameter.contents)!;
      if (entry.divisible !== ofParts || !named.has(parameter)) return [];
      return { parameter: nameOf(entry), choice: nameOf(entry.choices.index.get(choice.contents)!) };
    });
  }

  function describeModifier(id: MenuEntityId, product: CatalogueProduct): ModifierDescription {
    const modifier = modifiers.get(id)!;
    const { exchangePolicy } = modifier;
    const items = new Map(modifier.sections.flatMap((section) => section.items.entries));
    const own = product.modifierSettings.get(id)?.defaultItems?.map(([item]) => item);
    const usual = own ?? [...items].flatMap(([item, { defaultSelection }]) => (defaultSelection > 0 ? item : []));
    const describe = (item: MenuEntityId, counts: boolean): ModifierItemDescription => {
      const entry = items.get(item)!;
      const price = (counts ? valueUnder(known, entry.price) : undefined) ?? nothing;
      return { modifierItem: nameOf(entry), quantity: 1, value: modifier.divisible ? shareOf(price) : price };
    };
    const addedItems = added.filter((item) => items.has(item)).map((item) => describe(item, true));
    const removedItems = removed
      .filter((item) => usual.includes(item))
      .map((item) => describe(item, exchangePolicy !== "AdditionOnly"));
    const change = sub(sumOf(addedItems), sumOf(removedItems));
    return {
      modifier: nameOf(modifier),
      includedItems: usual.filter((item) => !removed.includes(item)).map((item) => describe(item, false)),
      addedItems,
      removedItems,
      value: exchangePolicy === "ExchangeWithClamp" && change < 0 ? nothing : change,
      vatRate: modifier.modifierVatRate,
    };
  }

  const [first] = ordered as [CatalogueProduct];
  const category = categories.get(first.category)!;
  const { vatRate } = category;
  const modifiersOf = (product: CatalogueProduct, ofParts: boolean): readonly ModifierDescription[] =>
    [...category.categoryModifiers, ...product.productModifiers]
      .filter((id) => modifiers.get(id)?.divisible === ofParts)
      .map((id) => describeModifier(id, product));
  const productParts = ordered.map((product) => ({
    category: category.name,
    modifiers: modifiersOf(product, true),
    parameters: parametersOf(product, true),
    product: nameOf(product),
    value: shareOf(valueUnder(known, product.price) ?? nothing),
    vatRate,
  }));
  const ofWhole = { modifiers: modifiersOf(first, false), parameters: parametersOf(first, false) };
  const price = sumOf([...productParts, ...productParts.flatMap((part) => part.modifiers), ...ofWhole.modifiers]);
  const description: ItemDescription = { tag: "ProductDescription", ...ofWhole, productParts, vatRate };
  return lineOf(productParts.map((part) => part.product).join(" / "), price, { ...wish, description });
}

/** A line whose amounts add up. */
export function lineOf(
  name: string,
  unitPrice: Money,
  {
    description,
    quantity = 1,
    note,
    discounts = [],
    role = "Main",
  }: Pick<ItemInfo, "description"> & Pick<Wish, "quantity" | "note" | "discounts"> & Partial<Pick<ItemInfo, "role">>,
): ItemInfo {
  const subtotal = scale(quantity, unitPrice);
  const totalDiscount = sumOf(discounts);
  return {
    description,
    discounts,
    itemInfoId: undefined,
    itemLifecycle: undefined,
    name,
    note,
    quantity,
    role,
    subtotal,
    total: sub(subtotal, totalDiscount),
    totalDiscount,
    unitPrice,
  };
}
