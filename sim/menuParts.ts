import { Day } from "../src/core/day.ts";
import type { Money } from "../src/core/money.ts";
import { moneyFromNumber } from "../src/core/money.ts";
import { orderedMapFromArray } from "../src/core/orderedMap.ts";
import { SortedMap, SortedSet } from "../src/core/sortedMap.ts";
import { MenuEntityId } from "../src/core/uuid.ts";
import { Locale } from "../src/i18n/locale.ts";
import { PromotionId, RestaurantLocalDay } from "../src/model/ids.ts";
import type { RestaurantId } from "../src/model/ids.ts";
import { emptyLocalizedText } from "../src/model/menu/localizedText.ts";
import type { LocalizedText } from "../src/model/menu/localizedText.ts";
import type { Modifier, ModifierItem } from "../src/model/menu/modifier.ts";
import { ParameterCondition, ParameterId } from "../src/model/menu/parametric.ts";
import type { Parametric, ParameterChoiceId } from "../src/model/menu/parametric.ts";
import type { CatalogueCategory, CatalogueProduct } from "../src/model/menu/product.ts";
import type { MenuSection, SectionItem } from "../src/model/menu/section.ts";
import { Allergen, MenuConsumer, ProductTag } from "../src/model/menu/vocabulary.ts";
import type { WeeklyAvailability } from "../src/model/menu/weeklyAvailability.ts";
import type { Promotion } from "../src/model/promotions/promotion.ts";

// A menu's records have many fields that mostly hold nothing. These fill them in; the menus name only what is theirs.

export const entityId = (kind: number, number: number): MenuEntityId =>
  MenuEntityId(`${String(kind).padStart(8, "0")}-0000-4000-8000-${String(number).padStart(12, "0")}`);

/** Ids of one kind under their names, in ascending order. */
export const numbered = <N extends string>(kind: number, ...names: readonly N[]) =>
  Object.fromEntries(names.map((name, i) => [name, entityId(kind, i + 1)])) as { readonly [K in N]: MenuEntityId };

export const entities = <T>(entries: Iterable<readonly [MenuEntityId, T]> = []): ReadonlyMap<MenuEntityId, T> =>
  new SortedMap(MenuEntityId, entries);

/** The Polish text, and an English one where they differ. */
export const words = (polish: string, english?: string): LocalizedText =>
  new SortedMap<Locale, string>(Locale, [["PL", polish], ...(english === undefined ? [] : [["EN", english] as const])]);

export const zloty = (amount: number): Money => moneyFromNumber(amount);

type Choice = readonly [ParameterId, ParameterChoiceId];
export const condition = (...choices: readonly Choice[]): ParameterCondition => new SortedMap(ParameterId, choices);
export const customChoice = (parameter: MenuEntityId, choice: MenuEntityId): Choice => [
  { tag: "CustomParameter", contents: parameter },
  { tag: "CustomParameterChoice", contents: choice },
];
export const parametricOf = <T>(...options: readonly (readonly [ParameterCondition, T])[]): Parametric<T> => ({
  values: new SortedMap(ParameterCondition, options),
});
export const always = <T>(value: T): Parametric<T> => parametricOf([condition(), value]);

const hour = 3600;
export function weekly(days: readonly number[], from: number, to: number): WeeklyAvailability {
  const on = (day: number) => (days.includes(day) ? [{ from: from * hour, to: to * hour }] : []);
  const [monday, tuesday, wednesday] = [on(0), on(1), on(2)];
  return { monday, tuesday, wednesday, thursday: on(3), friday: on(4), saturday: on(5), sunday: on(6) };
}
export const everyDay = [0, 1, 2, 3, 4, 5, 6];

export const consumers = (...names: readonly MenuConsumer[]): ReadonlySet<MenuConsumer> =>
  new SortedSet(MenuConsumer, names);
export const everywhere = consumers("Site", "VEK", "Quillmar", "Integrations", "QrWaiter");

export const category = (
  name: string,
  fields: Partial<CatalogueCategory> & Pick<CatalogueCategory, "vatRate">,
): CatalogueCategory => ({
  name,
  categoryModifiers: [],
  defaultCrossSellingList: undefined,
  defaultPriceParameters: [],
  divisiblePricePolicy: "Average",
  divisibleV2: always(false),
  packagingContainersConfig: undefined,
  ...fields,
});

type ProductFields = Partial<Omit<CatalogueProduct, "tags" | "allergens">> & {
  readonly tags?: readonly ProductTag[];
  readonly allergens?: readonly Allergen[];
};
export const product = (
  name: string,
  ofCategory: MenuEntityId,
  price: number | Parametric<Money>,
  { tags = [], allergens = [], ...fields }: ProductFields = {},
): CatalogueProduct => ({
  name: words(name),
  category: ofCategory,
  price: typeof price === "number" ? always(zloty(price)) : price,
  allergens: new SortedMap(
    Allergen,
    allergens.map((allergen) => [allergen, "HighConcentration"]),
  ),
  tags: new SortedSet(ProductTag, tags),
  availability: "Available",
  availabilitySchedule: undefined,
  crossSellingListOverride: undefined,
  description: emptyLocalizedText,
  divisibleModifiersOrder: [],
  exchangeSuggestionList: [],
  modifierSettings: entities(),
  nonDivisibleModifiersOrder: [],
  packagingContainersConfigOverride: undefined,
  photo: undefined,
  productModifiers: [],
  surcharges: [],
  upSellingParameters: [],
  variants: always(true),
  vatRate: undefined,
  visibleIn: everywhere,
  ...fields,
});

export const modifierItem = (
  name: LocalizedText,
  price: number | Parametric<Money>,
  fields: Partial<ModifierItem> = {},
): ModifierItem => ({
  name,
  price: typeof price === "number" ? always(zloty(price)) : price,
  allergens: new SortedMap(Allergen),
  availability: "Available",
  availableWhen: always(true),
  defaultSelection: 0,
  irremovable: false,
  packagingContainersConfig: undefined,
  photo: undefined,
  ...fields,
});

export const modifier = (
  name: LocalizedText,
  fields: Partial<Modifier> & Pick<Modifier, "sections" | "exchangePolicy">,
): Modifier => ({
  name,
  adminNote: "",
  availableWhen: always(true),
  defaultPriceParameters: [],
  description: undefined,
  displayMode: "ModifierCheckboxList",
  divisible: false,
  maxDuplicatesPerItem: undefined,
  maxItems: undefined,
  minItems: 0,
  modifierVatRate: { tag: "IncludedInProduct" },
  photo: undefined,
  userEditableWhen: always(true),
  userInputRequiredWhen: always(false),
  ...fields,
});

/** A section of products, each under an id made of the section's. */
export const section = (
  number: number,
  name: LocalizedText,
  items: readonly (MenuEntityId | SectionItem)[],
  fields: Partial<MenuSection> = {},
): readonly [MenuEntityId, MenuSection] => {
  const single = (itemProduct: MenuEntityId): SectionItem => ({
    tag: "SingleProduct",
    itemProduct,
    customParameterValues: entities(),
  });
  const entries = items.map(
    (item, i) => [entityId(90 + number, i + 1), typeof item === "string" ? single(item) : item] as const,
  );
  return [
    entityId(9, number),
    {
      name,
      content: { tag: "Products", items: orderedMapFromArray(entries) },
      color: undefined,
      columnParameter: undefined,
      customParameterValues: entities(),
      defaultCategory: undefined,
      description: emptyLocalizedText,
      dropdownParameters: [],
      photo: undefined,
      preorderSettings: undefined,
      visibilitySchedule: undefined,
      visible: true,
      visibleIn: everywhere,
      ...fields,
    },
  ];
};

export const promotion = (
  id: number,
  restaurantId: RestaurantId,
  name: LocalizedText,
  fields: Partial<Promotion> & Pick<Promotion, "conditions" | "prize">,
): Promotion => ({
  id: PromotionId(id),
  restaurantId,
  name,
  allowVekCouponsGeneration: false,
  archived: false,
  availability: weekly(everyDay, 0, 24),
  availableAt: "Everywhere",
  combineTo: { tag: "PromotionIdFilter", contents: [] },
  description: emptyLocalizedText,
  enableAutoselect: false,
  enableAutoselectPos: undefined,
  enabledMenuConsumers: everywhere,
  start: RestaurantLocalDay(Day("2020-01-01")),
  finish: RestaurantLocalDay(Day("2049-12-31")),
  groupId: undefined,
  imageUrl: undefined,
  promotionType: "Standard",
  requireSmsVerification: undefined,
  requiresMarketing: false,
  visible: true,
  ...fields,
});
