import type { Money } from "../src/core/money.ts";
import { orderedMapFromArray } from "../src/core/orderedMap.ts";
import { SortedSet } from "../src/core/sortedMap.ts";
import type { MenuEntityId } from "../src/core/uuid.ts";
import type { CartProductKey } from "../src/model/menu/cartKeys.ts";
import type { CatalogueCombo, CatalogueCustomParameter, ComboElement } from "../src/model/menu/combo.ts";
import { emptyLocalizedText } from "../src/model/menu/localizedText.ts";
import type { Catalogue } from "../src/model/menu/catalogue.ts";
import { ratio } from "../src/model/menu/packaging.ts";
import type { PackagingContainer } from "../src/model/menu/packaging.ts";
import type { Parametric } from "../src/model/menu/parametric.ts";
import type { CatalogueProduct, ModifierSettings } from "../src/model/menu/product.ts";
import type { LocalizedText } from "../src/model/menu/localizedText.ts";
import type { SectionItem } from "../src/model/menu/section.ts";
import { ProductTag } from "../src/model/menu/vocabulary.ts";
import {
  always,
  category,
  condition,
  consumers,
  customChoice,
  entities,
  entityId,
  everyDay,
  everywhere,
  parametricOf,
  product,
  section,
  weekly,
  words,
  zloty,
} from "./menuParts.ts";
import {
  bases,
  categories,
  comboElements,
  combos,
  containers,
  crossSellingLists,
  dishes,
  drinks,
  ingredients,
  modifiers,
  parameters,
  pinsas,
  pizzas,
  schedules,
  sizes,
} from "./sampleIds.ts";
import { inBowl, inPizzaBox, sampleModifiers, smallPortion } from "./sampleModifiers.ts";

// The menu of a pizzeria, with at least one of whatever the till and the promotions can deal with.

const customParameters: readonly (readonly [MenuEntityId, CatalogueCustomParameter])[] = (
  [
    [
      "size",
      words("Rozmiar", "Size"),
      false,
      [
        [sizes.small, "32 cm"],
        [sizes.large, "42 cm"],
      ],
    ],
    [
      "base",
      words("Sos", "Sauce"),
      true,
      [
        [bases.tomato, "Pomidorowy", "Tomato"],
        [bases.cream, "Śmietanowy", "Cream"],
      ],
    ],
  ] as const
).map(([key, name, divisible, choices]) => [
  parameters[key],
  {
    name,
    divisible,
    adminNote: "",
    choices: orderedMapFromArray(
      choices.map(([id, polish, english]) => [
        id,
        { name: words(polish, english), availability: "Available", photo: undefined },
      ]),
    ),
    defaultChoice: choices[0][0],
  },
]);

/** A pizza's price: on cream it costs two more. */
const pizzaPrice = (small: number, large: number): Parametric<Money> =>
  parametricOf(
    ...(
      [
        [sizes.small, small],
        [sizes.large, large],
      ] as const
    ).flatMap(([size, price]) =>
      (
        [
          [bases.tomato, 0],
          [bases.cream, 2],
        ] as const
      ).map(
        ([base, more]) =>
          [
            condition(customChoice(parameters.size, size), customChoice(parameters.base, base)),
            zloty(price + more),
          ] as const,
      ),
    ),
  );

const settings = (fields: Partial<ModifierSettings>): ModifierSettings => ({
  defaultItems: undefined,
  displayDefaultItems: true,
  editable: always(true),
  freeItems: 0,
  inputRequired: always(false),
  ...fields,
});

type Topping = keyof typeof ingredients;
const pizza = (
  name: string,
  [small, large]: readonly [number, number],
  toppings: readonly Topping[],
  { freeItems = 0, ...fields }: Parameters<typeof product>[3] & { readonly freeItems?: number } = {},
): CatalogueProduct =>
  product(name, categories.pizza, pizzaPrice(small, large), {
    allergens: ["Gluten", "Milk"],
    productModifiers: [modifiers.ingredients],
    modifierSettings: entities([
      [
        modifiers.ingredients,
        settings({ defaultItems: toppings.map((topping) => [ingredients[topping], 1]), freeItems }),
      ],
    ]),
    ...fields,
  });

const pasta = (name: string, price: number, fields: Parameters<typeof product>[3] = {}): CatalogueProduct =>
  product(name, categories.pasta, price, { allergens: ["Gluten", "Eggs"], ...fields });

const drink = (name: string, price: number, fields: Parameters<typeof product>[3] = {}): CatalogueProduct =>
  product(name, categories.drinks, price, fields);

const products: readonly (readonly [MenuEntityId, CatalogueProduct])[] = [
  [pizzas.margherita, pizza("Margherita", [29, 39], ["mozzarella"], { tags: ["Vegetarian"] })],
  [pizzas.salami, pizza("Salami", [34, 45], ["mozzarella", "salami"], { tags: ["Recommended"] })],
  [pizzas.capricciosa, pizza("Capricciosa", [35, 46], ["mozzarella", "ham", "mushrooms"])],
  [
    pizzas.quattroFormaggi,
    pizza("Quattro Formaggi", [38, 49], ["mozzarella", "gorgonzola", "parmesan", "feta"], { tags: ["Vegetarian"] }),
  ],
  [pizzas.diavola, pizza("Diavola", [37, 48], ["mozzarella", "salami", "jalapeno", "onion"], { tags: ["VerySpicy"] })],
  [pizzas.hawaii, pizza("Hawajska", [36, 47], ["mozzarella", "ham", "pineapple"])],
  [
    pizzas.vegetarian,
    pizza("Wegetariańska", [35, 46], ["mozzarella", "peppers", "olives", "corn", "onion"], { tags: ["Vegetarian"] }),
  ],
  [pizzas.country, pizza("Wiejska", [39, 51], ["mozzarella", "bacon", "sausage", "onion"])],
  [pizzas.prosciutto, pizza("Prosciutto e Rucola", [42, 54], ["mozzarella", "prosciutto", "rocket", "parmesan"])],
  [pizzas.tonno, pizza("Tonno", [37, 48], ["mozzarella", "tuna", "onion"], { allergens: ["Gluten", "Milk", "Fish"] })],
  [
    pizzas.pear,
    pizza("Gruszka i Gorgonzola", [41, 53], ["mozzarella", "gorgonzola", "pear"], {
      availability: "TemporarilyUnavailable",
      tags: ["New"],
    }),
  ],
  [pizzas.ownChoice, pizza("Własna kompozycja", [37, 48], ["mozzarella"], { freeItems: 3 })],

  [dishes.bolognese, pasta("Spaghetti Bolognese", 34)],
  [dishes.carbonara, pasta("Spaghetti Carbonara", 36, { allergens: ["Gluten", "Eggs", "Milk"] })],
  [dishes.arrabbiata, pasta("Penne Arrabbiata", 31, { tags: ["Spicy", "Vegan"] })],
  [dishes.tagliatelle, pasta("Tagliatelle z kurczakiem i szpinakiem", 38)],
  [dishes.lasagne, pasta("Lasagne", 37)],
  [dishes.caesar, product("Sałatka Cezar", categories.starters, 33, { allergens: ["Fish", "Eggs", "Mustard"] })],
  [dishes.greek, product("Sałatka grecka", categories.starters, 29, { tags: ["GlutenFree", "Vegetarian"] })],
  [dishes.garlicBread, product("Pieczywo czosnkowe", categories.starters, 16, { tags: ["Vegetarian"] })],
  [dishes.tomatoSoup, product("Krem z pomidorów", categories.starters, 18, { tags: ["Vegan"] })],
  [dishes.tiramisu, product("Tiramisu", categories.desserts, 21, { allergens: ["Eggs", "Milk"] })],
  [dishes.pannaCotta, product("Panna cotta", categories.desserts, 18)],
  [dishes.applePie, product("Szarlotka z lodami", categories.desserts, 20)],

  [pinsas.parma, product("Pinsa z szynką parmeńską", categories.pinsa, 46, { allergens: ["Gluten", "Milk"] })],
  [pinsas.truffle, product("Pinsa z truflami", categories.pinsa, 49, { allergens: ["Gluten", "Milk"] })],
  [pinsas.vegetable, product("Pinsa z warzywami", categories.pinsa, 39, { tags: ["Vegan"] })],

  [drinks.cola, drink("Cola 0,5 l", 9)],
  [drinks.colaZero, drink("Cola Zero 0,5 l", 9)],
  [drinks.lemonade, drink("Lemoniada 0,4 l", 14, { productModifiers: [modifiers.flavour] })],
  [drinks.stillWater, drink("Woda niegazowana 0,5 l", 7)],
  [drinks.sparklingWater, drink("Woda gazowana 0,5 l", 7)],
  [drinks.juice, drink("Sok pomarańczowy 0,3 l", 10)],
  [drinks.coffee, drink("Kawa", 11)],
  [
    drinks.beer,
    drink("Piwo pszeniczne 0,5 l", 17, {
      availabilitySchedule: schedules.evening,
      variants: parametricOf([
        condition([
          { tag: "InternalParameter", contents: { tag: "FulfillmentMethod" } },
          { tag: "InternalParameterChoice", contents: { tag: "FulfillmentMethodChoice", contents: "DineIn" } },
        ]),
        true,
      ]),
    }),
  ],
];

/** A product of one part as it comes, in the form of a cart line. */
const asItComes = (productId: MenuEntityId): CartProductKey => ({
  customParameters: entities(),
  modifiers: entities(),
  parts: [{ productId, customParameters: entities(), modifiers: entities() }],
});

const comboElement = (
  number: number,
  name: LocalizedText,
  choices: readonly (readonly [MenuEntityId, number])[],
  fields: Partial<ComboElement> = {},
): ComboElement => ({
  name,
  choices: orderedMapFromArray(
    choices.map(([id, price], i) => [
      entityId(102 + number, i + 1),
      {
        product: id,
        priceOverride: always(zloty(price)),
        customParameterValues: number === 1 ? entities([[parameters.size, sizes.large]]) : entities(),
      },
    ]),
  ),
  defaultChoice: entityId(102 + number, 1),
  description: emptyLocalizedText,
  photo: undefined,
  skippable: false,
  ...fields,
});

const forTwo: CatalogueCombo = {
  name: words("Zestaw dla dwojga", "Set for two"),
  description: words("Duża pizza, napój i deser", "A large pizza, a drink and a dessert"),
  elements: orderedMapFromArray([
    [
      comboElements.pizza,
      comboElement(1, words("Pizza 42 cm"), [
        [pizzas.margherita, 39],
        [pizzas.salami, 43],
        [pizzas.capricciosa, 43],
      ]),
    ],
    [
      comboElements.drink,
      comboElement(2, words("Napój", "Drink"), [
        [drinks.cola, 6],
        [drinks.sparklingWater, 5],
      ]),
    ],
    [
      comboElements.dessert,
      comboElement(3, words("Deser", "Dessert"), [[dishes.tiramisu, 15]], {
        defaultChoice: undefined,
        skippable: true,
      }),
    ],
  ]),
  availability: "Available",
  availabilitySchedule: undefined,
  crossSellingList: undefined,
  exchangeSuggestionList: [],
  photo: undefined,
  tags: new SortedSet(ProductTag),
  visibleIn: everywhere,
};

const container = (name: string, capacity: number, price: number, enabled = true): PackagingContainer => ({
  name: words(name),
  capacity: ratio(capacity, 1),
  price: zloty(price),
  enabled,
  vatRate: "VatA",
});

const halfAndHalf: SectionItem = {
  tag: "ProductCreator",
  creatorName: words("Pół na pół", "Half and half"),
  creatorDescription: words("Dwie pizze na jednym cieście", "Two pizzas in one"),
  creatorPhoto: undefined,
  creatorProducts: [pizzas.margherita, pizzas.salami, pizzas.capricciosa],
};

const sections = [
  section(1, words("Lunch 32 cm"), [pizzas.margherita, pizzas.salami, pizzas.capricciosa, pizzas.vegetarian], {
    customParameterValues: entities([
      [parameters.size, sizes.small],
      [parameters.base, bases.tomato],
    ]),
    visibilitySchedule: schedules.lunch,
  }),
  section(2, words("Pizza"), [...Object.values(pizzas), halfAndHalf], { columnParameter: parameters.size }),
  section(9, words("Pinsa"), Object.values(pinsas)),
  section(3, words("Makarony", "Pasta"), [
    dishes.bolognese,
    dishes.carbonara,
    dishes.arrabbiata,
    dishes.tagliatelle,
    dishes.lasagne,
  ]),
  section(4, words("Przystawki i sałatki", "Starters and salads"), [
    dishes.tomatoSoup,
    dishes.garlicBread,
    dishes.caesar,
    dishes.greek,
  ]),
  section(5, words("Desery", "Desserts"), [dishes.tiramisu, dishes.pannaCotta, dishes.applePie]),
  section(6, words("Napoje", "Drinks"), Object.values(drinks)),
  section(7, words("Zestawy", "Sets"), [{ tag: "ProductCombo", combo: combos.forTwo }]),
  section(8, words("Tylko na stronie", "Only on the site"), [pizzas.hawaii], { visibleIn: consumers("Site") }),
];

export const sampleCatalogue: Catalogue = {
  availabilitySchedules: entities([
    [schedules.lunch, { name: "Lunch", availability: weekly([0, 1, 2, 3, 4], 12, 16) }],
    [schedules.evening, { name: "Wieczór", availability: weekly(everyDay, 17, 26) }],
  ]),
  categories: entities([
    [
      categories.pizza,
      category("Pizza", {
        vatRate: "VatB",
        categoryModifiers: [modifiers.dips],
        defaultCrossSellingList: crossSellingLists.withPizza,
        defaultPriceParameters: [parameters.size],
        divisibleV2: always(true),
        packagingContainersConfig: inPizzaBox,
      }),
    ],
    [
      categories.pasta,
      category("Makarony", {
        vatRate: "VatB",
        categoryModifiers: [modifiers.noodles, modifiers.pastaExtras],
        packagingContainersConfig: inBowl,
      }),
    ],
    [categories.starters, category("Przystawki i sałatki", { vatRate: "VatB", packagingContainersConfig: inBowl })],
    [categories.desserts, category("Desery", { vatRate: "VatB", packagingContainersConfig: smallPortion })],
    [categories.drinks, category("Napoje", { vatRate: "VatA" })],
    [
      categories.pinsa,
      category("Pinsa", {
        vatRate: "VatB",
        divisiblePricePolicy: "MostExpensive",
        divisibleV2: always(true),
        packagingContainersConfig: inPizzaBox,
      }),
    ],
  ]),
  combos: entities([[combos.forTwo, forTwo]]),
  crossSellingListsV2: entities([
    [
      crossSellingLists.withPizza,
      {
        name: "Do pizzy",
        items: orderedMapFromArray(
          [drinks.cola, dishes.garlicBread, dishes.tiramisu].map((id, i) => [
            entityId(111, i + 1),
            { content: asItComes(id) },
          ]),
        ),
      },
    ],
  ]),
  customParameters: entities(customParameters),
  enabledMenuConsumers: everywhere,
  menus: entities([
    [
      entityId(12, 1),
      {
        name: "Menu główne",
        onlineOrdering: true,
        sections: sections.map(([id]) => id),
        calculatedCrossSellingList: undefined,
      },
    ],
  ]),
  modifiers: entities(sampleModifiers),
  packagingContainers: entities([
    [containers.pizzaBox, container("Karton na pizzę", 1, 2)],
    [containers.bowl, container("Pojemnik", 1, 1.5)],
    [containers.bag, container("Torba papierowa", 4, 1, false)],
  ]),
  products: entities(products),
  sections: entities(sections),
  surcharges: entities(),
};
