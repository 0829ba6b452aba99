import type { Money } from "../src/core/money.ts";
import { orderedMapFromArray } from "../src/core/orderedMap.ts";
import { SortedMap } from "../src/core/sortedMap.ts";
import type { MenuEntityId } from "../src/core/uuid.ts";
import type { LocalizedText } from "../src/model/menu/localizedText.ts";
import type { Modifier, ModifierItem } from "../src/model/menu/modifier.ts";
import { ratio } from "../src/model/menu/packaging.ts";
import type { PackagingContainersConfig } from "../src/model/menu/packaging.ts";
import type { Parametric } from "../src/model/menu/parametric.ts";
import { Allergen } from "../src/model/menu/vocabulary.ts";
import { always, condition, customChoice, modifier, modifierItem, parametricOf, words, zloty } from "./menuParts.ts";
import {
  containers,
  dips,
  flavours,
  ingredients,
  modifiers,
  noodles,
  parameters,
  pastaExtras,
  sizes,
} from "./sampleIds.ts";

/** A price that depends on the size alone. */
const bySize = (small: number, large: number): Parametric<Money> =>
  parametricOf(
    [condition(customChoice(parameters.size, sizes.small)), zloty(small)],
    [condition(customChoice(parameters.size, sizes.large)), zloty(large)],
  );
type Items = readonly (readonly [MenuEntityId, ModifierItem])[];
const items = (name: LocalizedText | undefined, list: Items) => ({
  name,
  items: orderedMapFromArray(list),
  photo: undefined,
});

const ingredientGroup: Modifier = modifier(words("Składniki", "Toppings"), {
  exchangePolicy: "ExchangeWithClamp",
  displayMode: "ModifierPizzaGrid",
  divisible: true,
  maxDuplicatesPerItem: 2,
  maxItems: 12,
  sections: [
    items(words("Sery", "Cheese"), [
      [ingredients.mozzarella, modifierItem(words("Mozzarella"), bySize(5, 7), { irremovable: true })],
      [ingredients.gorgonzola, modifierItem(words("Gorgonzola"), bySize(6, 8))],
      [ingredients.parmesan, modifierItem(words("Parmezan", "Parmesan"), bySize(5, 7))],
      [ingredients.feta, modifierItem(words("Feta"), bySize(5, 7))],
    ]),
    items(words("Mięsa i ryby", "Meat and fish"), [
      [ingredients.ham, modifierItem(words("Szynka", "Ham"), bySize(6, 8))],
      [ingredients.salami, modifierItem(words("Salami"), bySize(6, 8))],
      [ingredients.bacon, modifierItem(words("Boczek", "Bacon"), bySize(6, 8))],
      [ingredients.sausage, modifierItem(words("Kiełbasa", "Sausage"), bySize(6, 8))],
      [ingredients.prosciutto, modifierItem(words("Szynka parmeńska", "Prosciutto"), bySize(9, 12))],
      [ingredients.tuna, modifierItem(words("Tuńczyk", "Tuna"), bySize(7, 9))],
    ]),
    items(words("Warzywa i owoce", "Vegetables and fruit"), [
      [ingredients.mushrooms, modifierItem(words("Pieczarki", "Mushrooms"), bySize(4, 6))],
      [ingredients.onion, modifierItem(words("Cebula", "Onion"), bySize(3, 4))],
      [ingredients.olives, modifierItem(words("Oliwki", "Olives"), bySize(4, 6))],
      [ingredients.peppers, modifierItem(words("Papryka", "Peppers"), bySize(4, 6))],
      [ingredients.corn, modifierItem(words("Kukurydza", "Corn"), bySize(3, 4))],
      [ingredients.pineapple, modifierItem(words("Ananas", "Pineapple"), bySize(4, 6))],
      [ingredients.rocket, modifierItem(words("Rukola", "Rocket"), bySize(4, 6))],
      [ingredients.jalapeno, modifierItem(words("Jalapeño"), bySize(4, 6))],
      [
        ingredients.pear,
        modifierItem(words("Gruszka", "Pear"), bySize(5, 7), { availability: "TemporarilyUnavailable" }),
      ],
    ]),
  ],
});

export const inBowl: PackagingContainersConfig = { allowedContainers: [containers.bowl], volume: ratio(1, 1) };
export const smallPortion: PackagingContainersConfig = { allowedContainers: [containers.bowl], volume: ratio(1, 3) };
export const inPizzaBox: PackagingContainersConfig = { allowedContainers: [containers.pizzaBox], volume: ratio(1, 1) };

export const sampleModifiers: readonly (readonly [MenuEntityId, Modifier])[] = [
  [modifiers.ingredients, ingredientGroup],
  [
    modifiers.dips,
    modifier(words("Sosy do pizzy", "Dips"), {
      exchangePolicy: "AdditionOnly",
      displayMode: "ModifierList",
      maxItems: 6,
      sections: [
        items(undefined, [
          [
            dips.garlic,
            modifierItem(words("Sos czosnkowy", "Garlic dip"), 3, {
              allergens: new SortedMap(Allergen, [["Eggs", "TraceConcentration"]]),
              defaultSelection: 1,
              packagingContainersConfig: smallPortion,
            }),
          ],
          [dips.tomato, modifierItem(words("Sos pomidorowy", "Tomato dip"), 3)],
          [dips.spicy, modifierItem(words("Sos ostry", "Hot dip"), 3)],
        ]),
      ],
    }),
  ],
  [
    modifiers.noodles,
    modifier(words("Rodzaj makaronu", "Noodles"), {
      exchangePolicy: "UnlimitedExchange",
      displayMode: "ModifierRadioButtonList",
      minItems: 1,
      maxItems: 1,
      sections: [
        items(undefined, [
          [noodles.spaghetti, modifierItem(words("Spaghetti"), 0, { defaultSelection: 1 })],
          [noodles.penne, modifierItem(words("Penne"), 0)],
          [noodles.glutenFree, modifierItem(words("Bezglutenowy", "Gluten-free"), 5)],
        ]),
      ],
    }),
  ],
  [
    modifiers.pastaExtras,
    modifier(words("Dodatki", "Extras"), {
      exchangePolicy: "NotIncluded",
      modifierVatRate: { tag: "Separate", contents: "VatB" },
      sections: [
        items(undefined, [
          [pastaExtras.parmesan, modifierItem(words("Parmezan", "Parmesan"), 4)],
          [pastaExtras.chicken, modifierItem(words("Grillowany kurczak", "Grilled chicken"), 9)],
          [pastaExtras.rocket, modifierItem(words("Rukola", "Rocket"), 4)],
        ]),
      ],
    }),
  ],
  [
    modifiers.flavour,
    modifier(words("Smak", "Flavour"), {
      exchangePolicy: "UnlimitedExchange",
      displayMode: "ModifierRadioButtonList",
      minItems: 1,
      maxItems: 1,
      userInputRequiredWhen: always(true),
      sections: [
        items(undefined, [
          [flavours.lemon, modifierItem(words("Cytrynowa", "Lemon"), 0, { defaultSelection: 1 })],
          [flavours.raspberry, modifierItem(words("Malinowa", "Raspberry"), 1)],
          [flavours.elderflower, modifierItem(words("Z kwiatem bzu", "Elderflower"), 2)],
        ]),
      ],
    }),
  ],
];
