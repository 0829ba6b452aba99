/*
 * Builds one linked menu from plain values that use JSON's shapes. The helper `entity` makes the
 * identifiers, which then serve both as keys of the catalogue's maps and as references between
 * products, combos, sections and modifiers. Small pieces such as `always`, `packaging`,
 * `margherita` and `section` are put together into the catalogue, and that goes with the promotion
 * into the exported menu. Some pieces are the same object in several places, so a test that wants
 * a different value must copy what it changes: writing into one place would show in the others.
 */
import type { Json, JsonObject } from "../../core/schema.ts";

// For tests: a menu as the backend writes it, with a value in every field.

const entity = (kind: string, number: number): string => `${kind.repeat(8)}-0000-4000-8000-00000000000${number}`;
/**
 * The first argument of `entity` marks the group and the second the member, so `entity("2", 1)`
 * gives "22222222-0000-4000-8000-000000000001". To keep the shape of a UUID, the first must be a
 * single hexadecimal digit and the second a single decimal one: 10 would make the last block 13
 * characters long. Pairs must not repeat, since two equal identifiers would overwrite each other
 * as keys of a map.
 */
export const menuIds = {
  schedule: entity("1", 1),
  pizzas: entity("2", 1),
  drinks: entity("2", 2),
  combo: entity("3", 1),
  comboPizza: entity("3", 2),
  comboChoice: entity("3", 3),
  crossSelling: entity("4", 1),
  crossSellingItem: entity("4", 2),
  size: entity("5", 1),
  large: entity("5", 2),
  small: entity("5", 3),
  menu: entity("6", 1),
  toppings: entity("7", 1),
  olives: entity("7", 2),
  ham: entity("7", 3),
  box: entity("8", 1),
  margherita: entity("9", 1),
  cola: entity("9", 2),
  mainSection: entity("a", 1),
  popularSection: entity("a", 2),
  formulaSection: entity("a", 3),
  htmlSection: entity("a", 4),
  surcharge: entity("b", 1),
  entry1: entity("c", 1),
  entry2: entity("c", 2),
  entry3: entity("c", 3),
};
const ids = menuIds;

/**
 * A value that depends on conditions is a list of pairs, conditions first. With an empty condition
 * list the value depends on nothing: `always(25)` gives `{ values: [[[], 25]] }`.
 */
const always = (value: Json): JsonObject => ({ values: [[[], value]] });
/**
 * A condition list with one entry, which pairs a parameter with the choice it must have. Both
 * halves carry their own tag.
 */
const byDelivery: Json = [
  [
    { tag: "InternalParameter", contents: { tag: "FulfillmentMethod" } },
    { tag: "InternalParameterChoice", contents: { tag: "FulfillmentMethodChoice", contents: "Delivery" } },
  ],
];
/**
 * Two entries in one condition list: a built-in parameter, whose choice is a boolean, and one of
 * the menu's own, whose choice is an identifier. The two kinds of tag must not be mixed within a
 * pair.
 */
const scheduledLarge: Json = [
  [
    { tag: "InternalParameter", contents: { tag: "Schedule", contents: ids.schedule } },
    { tag: "InternalParameterChoice", contents: { tag: "ScheduleChoice", contents: true } },
  ],
  [
    { tag: "CustomParameter", contents: ids.size },
    { tag: "CustomParameterChoice", contents: ids.large },
  ],
];
/**
 * The volume is a fraction of whole numbers, here 1/2, which stays exact where a decimal might
 * not. The pizza category, the margherita's override and the olives all hold this same object.
 */
const packaging = { allowedContainers: [ids.box], volume: { numerator: 1, denominator: 2 } };

/**
 * Sunday is left out here and added by `wholeWeek`, so the days without opening hours stand as
 * empty lists and are not absent.
 */
const weekdays = { monday: [], tuesday: [], wednesday: [], thursday: [], friday: [], saturday: [] };
/**
 * Counted in seconds from midnight, 79200 is 22:00 and 93600 is 26:00, which is 2:00 on Monday.
 * The range stays under the day on which it begins, and `to` may exceed the 86400 seconds of a
 * day.
 */
const wholeWeek = { ...weekdays, sunday: [{ from: 79200, to: 93600 }] };

/**
 * The price shows all three forms of condition list: 30 without conditions, 32.5 with one and 41
 * with two. The unconditional entry comes first and the narrower ones follow. The catalogue's cola
 * is a copy of this product with another category and name, so a change to the price, allergens or
 * modifiers here changes the cola too. Default modifier items are pairs of identifier and
 * quantity, here two olives.
 */
const margherita = {
  allergens: [
    ["Gluten", "HighConcentration"],
    ["Milk", "TraceConcentration"],
  ],
  availability: "Available",
  availabilitySchedule: ids.schedule,
  category: ids.pizzas,
  crossSellingListOverride: ids.crossSelling,
  description: { pl: "Z bazylią", en: "With basil" },
  divisibleModifiersOrder: [ids.toppings],
  exchangeSuggestionList: [ids.cola],
  modifierSettings: {
    [ids.toppings]: {
      defaultItems: [[ids.olives, 2]],
      displayDefaultItems: true,
      editable: always(true),
      freeItems: 1,
      inputRequired: always(false),
    },
  },
  name: { pl: "Margherita", en: "Margherita" },
  nonDivisibleModifiersOrder: [ids.toppings],
  packagingContainersConfigOverride: packaging,
  photo: "margherita.jpg",
  price: {
    values: [
      [[], 30],
      [byDelivery, 32.5],
      [scheduledLarge, 41],
    ],
  },
  productModifiers: [ids.toppings],
  surcharges: [ids.surcharge],
  tags: ["New", "Vegetarian"],
  upSellingParameters: [ids.size],
  variants: always(true),
  vatRate: "VatB",
  visibleIn: ["Site", "VEK"],
};

/**
 * Only the content differs between calls. Preorder settings are fixed to `RelativeDate`, and the
 * catalogue replaces them by spreading the result and setting the field afterwards; in the
 * opposite order the value from here would win. That way the four sections cover `RelativeDate`,
 * `AbsoluteDate` and `SameDay` between them.
 */
const section = (content: Json): JsonObject => ({
  color: "#ff0000",
  columnParameter: ids.size,
  content,
  customParameterValues: { [ids.size]: ids.small },
  defaultCategory: ids.pizzas,
  description: { pl: "Z pieca" },
  dropdownParameters: [ids.size],
  name: { pl: "Pizza" },
  photo: "pizzas.jpg",
  preorderSettings: { tag: "RelativeDate", minDays: 1, maxDays: 5 },
  visibilitySchedule: ids.schedule,
  visible: true,
  visibleIn: ["VEK"],
});

/**
 * Promotions are numbered, unlike the catalogue's entries, which go by UUID. This one is 7 and may
 * be combined with 8, so it does not name itself. The product filter holds one filter of each of
 * four kinds, the last of them a bare tag without contents. Dates are plain calendar days with no
 * time or zone.
 */
export const wholePromotion = {
  allowVekCouponsGeneration: true,
  archived: false,
  availability: wholeWeek,
  availableAt: "DeliveryAndTakeaway",
  combineTo: { tag: "PromotionIdFilter", contents: [8] },
  conditions: {
    tag: "ProductPromotion",
    contents: {
      numRequiredItems: 2,
      productFilter: [
        {
          tag: "ItemIdFilter",
          contents: [
            { tag: "ProductItem", contents: ids.cola },
            { tag: "ComboItem", contents: ids.combo },
          ],
        },
        { tag: "ProductCategoryIdFilter", contents: [ids.pizzas] },
        { tag: "ParameterValueFilter", contents: [ids.size, [ids.large, ids.small]] },
        { tag: "AnyComboFilter" },
      ],
      repeatable: true,
    },
  },
  description: { pl: "Drugi napój gratis" },
  enableAutoselect: true,
  enableAutoselectPos: true,
  enabledMenuConsumers: ["VEK"],
  finish: "2024-12-31",
  groupId: "drinks",
  id: 7,
  imageUrl: "https://images.example.com/drinks.jpg",
  name: { pl: "Napoje" },
  prize: { tag: "Freeby", contents: [{ productName: "Cola", productValue: 6.5, vatRate: "VatA" }] },
  promotionType: "RequiresCoupon",
  requireSmsVerification: false,
  requiresMarketing: false,
  restaurantId: 42,
  start: "2024-01-01",
  visible: true,
};

/**
 * Entities are looked up in maps by identifier, but whatever has an order is an array of pairs,
 * identifier first. Two of these arrays deliberately run against the order of the identifiers:
 * `ids.small` precedes `ids.large`, and `ids.entry3` stands between `ids.entry1` and `ids.entry2`.
 * Code that sorted by identifier would therefore give a different result. In the cross-selling
 * item, quantity is expressed by repetition: `ids.olives` twice means two, whereas `defaultItems`
 * writes a number.
 */
export const wholeCatalogue = {
  availabilitySchedules: { [ids.schedule]: { availability: wholeWeek, name: "Sunday night" } },
  categories: {
    [ids.pizzas]: {
      categoryModifiers: [ids.toppings],
      defaultCrossSellingList: ids.crossSelling,
      defaultPriceParameters: [ids.size],
      divisiblePricePolicy: "MostExpensive",
      divisibleV2: always(true),
      name: "Pizza",
      packagingContainersConfig: packaging,
      vatRate: "VatB",
    },
  },
  combos: {
    [ids.combo]: {
      availability: "TemporarilyUnavailable",
      availabilitySchedule: ids.schedule,
      crossSellingList: ids.crossSelling,
      description: { pl: "Dla dwojga" },
      elements: [
        [
          ids.comboPizza,
          {
            choices: [
              [
                ids.comboChoice,
                {
                  customParameterValues: { [ids.size]: ids.large },
                  priceOverride: always(25),
                  product: ids.margherita,
                },
              ],
            ],
            defaultChoice: ids.comboChoice,
            description: { pl: "Dowolna" },
            name: { pl: "Pizza" },
            photo: "slot.jpg",
            skippable: false,
          },
        ],
      ],
      exchangeSuggestionList: [ids.cola],
      name: { pl: "Zestaw" },
      photo: "combo.jpg",
      tags: ["SpecialOffer"],
      visibleIn: ["VEK"],
    },
  },
  crossSellingListsV2: {
    [ids.crossSelling]: {
      items: [
        [
          ids.crossSellingItem,
          {
            content: {
              customParameters: { [ids.size]: ids.small },
              modifiers: { [ids.toppings]: [ids.olives, ids.olives, ids.ham] },
              parts: [
                {
                  customParameters: { [ids.size]: ids.small },
                  modifiers: { [ids.toppings]: [ids.ham] },
                  productId: ids.cola,
                },
              ],
            },
          },
        ],
      ],
      name: "Drinks",
    },
  },
  customParameters: {
    [ids.size]: {
      adminNote: "sizes",
      choices: [
        [ids.small, { availability: "Available", name: { pl: "Mała" }, photo: "small.jpg" }],
        [ids.large, { availability: "Hidden", name: { pl: "Duża" }, photo: "large.jpg" }],
      ],
      defaultChoice: ids.small,
      divisible: false,
      name: { pl: "Rozmiar" },
    },
  },
  enabledMenuConsumers: ["Site", "VEK", "Quillmar", "Integrations", "QrWaiter"],
  menus: {
    [ids.menu]: {
      calculatedCrossSellingList: {
        items: [
          [{ tag: "ProductItem", contents: ids.margherita }, [{ tag: "ProductItem", contents: ids.cola }]],
          [{ tag: "ComboItem", contents: ids.combo }, []],
        ],
      },
      name: "All day",
      onlineOrdering: true,
      sections: [ids.mainSection],
    },
  },
  modifiers: {
    [ids.toppings]: {
      adminNote: "toppings",
      availableWhen: always(true),
      defaultPriceParameters: [ids.size],
      description: { pl: "Co na pizzę" },
      displayMode: "ModifierPizzaGrid",
      divisible: true,
      exchangePolicy: "ExchangeWithClamp",
      maxDuplicatesPerItem: 3,
      maxItems: 10,
      minItems: 0,
      modifierVatRate: { tag: "Separate", contents: "VatB" },
      name: { pl: "Dodatki" },
      photo: "toppings.jpg",
      sections: [
        {
          items: [
            [
              ids.olives,
              {
                allergens: [["Nuts", "TraceConcentration"]],
                availability: "Available",
                availableWhen: always(true),
                defaultSelection: 1,
                irremovable: false,
                name: { pl: "Oliwki" },
                packagingContainersConfig: packaging,
                photo: "olives.jpg",
                price: always(4.5),
              },
            ],
          ],
          name: { pl: "Warzywa" },
          photo: "vegetables.jpg",
        },
      ],
      userEditableWhen: always(true),
      userInputRequiredWhen: always(false),
    },
  },
  packagingContainers: {
    [ids.box]: {
      capacity: { numerator: 2, denominator: 1 },
      enabled: true,
      name: { pl: "Karton" },
      price: 2,
      vatRate: "VatA",
    },
  },
  products: { [ids.margherita]: margherita, [ids.cola]: { ...margherita, category: ids.drinks, name: { pl: "Cola" } } },
  sections: {
    [ids.mainSection]: section({
      tag: "Products",
      items: [
        [
          ids.entry1,
          {
            tag: "SingleProduct",
            customParameterValues: { [ids.size]: ids.large },
            itemProduct: ids.margherita,
          },
        ],
        [ids.entry3, { tag: "ProductCombo", combo: ids.combo }],
        [
          ids.entry2,
          {
            tag: "ProductCreator",
            creatorDescription: { pl: "Z dwóch połówek" },
            creatorName: { pl: "Pół na pół" },
            creatorPhoto: "halves.jpg",
            creatorProducts: [ids.margherita, ids.cola],
          },
        ],
      ],
    }),
    [ids.popularSection]: {
      ...section({ tag: "MostPopular", howMany: 5 }),
      preorderSettings: { tag: "AbsoluteDate", from: "2024-12-01", minDays: 2, to: "2024-12-24" },
    },
    [ids.formulaSection]: { ...section({ tag: "GenericFormula" }), preorderSettings: { tag: "SameDay" } },
    [ids.htmlSection]: section({ tag: "ArbitraryHtml", contents: "<b>Nowość</b>" }),
  },
  surcharges: {
    [ids.surcharge]: { kind: { tag: "ExternalPortals", origin: "Wolt" }, value: always(1.5) },
  },
};

/**
 * The outer fields are in snake case while everything inside the catalogue and the promotion is in
 * camel case. Photos in the catalogue are bare file names, with the prefix given once here; the
 * promotion's `imageUrl` is complete by itself.
 */
export const wholeMenu = {
  catalogue: wholeCatalogue,
  enable_coupons: true,
  enable_fod: false,
  enable_marketing_consents: true,
  image_prefix: "https://images.example.com/42/",
  promotions: [wholePromotion],
  time_zone: "Europe/Warsaw",
};
