import { Money } from "../../core/money.ts";
import { orderedMap } from "../../core/orderedMap.ts";
import { array, bool, enumeration, int, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { LocalizedText } from "./localizedText.ts";
import { PackagingContainersConfig } from "./packaging.ts";
import { parametric } from "./parametric.ts";
import { Allergens, Availability, ModifierVatRate, Photo } from "./vocabulary.ts";

export const ModifierDisplayMode = enumeration([
  "ModifierList",
  "ModifierCheckboxList",
  "ModifierRadioButtonList",
  "ModifierPizzaGrid",
  "ModifierHidden",
]);
export type ModifierDisplayMode = TypeOf<typeof ModifierDisplayMode>;

/** How the items that a group holds by default count in its price. */
export const ExchangePolicy = enumeration(["NotIncluded", "UnlimitedExchange", "ExchangeWithClamp", "AdditionOnly"]);
export type ExchangePolicy = TypeOf<typeof ExchangePolicy>;

const modifierItem = record({
  allergens: Allergens,
  availability: Availability,
  availableWhen: parametric(bool),
  /** How many of this item the group holds by default. */
  defaultSelection: int,
  irremovable: bool,
  name: LocalizedText,
  packagingContainersConfig: optional(PackagingContainersConfig),
  photo: optional(Photo),
  price: parametric(Money),
});
export interface ModifierItem extends TypeOf<typeof modifierItem> {}
export const ModifierItem: Schema<ModifierItem> = modifierItem;

const modifierSection = record({
  items: orderedMap(MenuEntityId, ModifierItem),
  name: optional(LocalizedText),
  photo: optional(Photo),
});
export interface ModifierSection extends TypeOf<typeof modifierSection> {}
export const ModifierSection: Schema<ModifierSection> = modifierSection;

const modifier = record({
  adminNote: string,
  availableWhen: parametric(bool),
  defaultPriceParameters: array(MenuEntityId),
  description: optional(LocalizedText),
  displayMode: ModifierDisplayMode,
  /** Chosen for each part of a divided product, not once for the whole of it. */
  divisible: bool,
  exchangePolicy: ExchangePolicy,
  // Absent: no limit. `minItems` and `maxItems` count repeats.
  maxDuplicatesPerItem: optional(int),
  maxItems: optional(int),
  minItems: int,
  modifierVatRate: ModifierVatRate,
  name: LocalizedText,
  photo: optional(Photo),
  sections: array(ModifierSection),
  userEditableWhen: parametric(bool),
  userInputRequiredWhen: parametric(bool),
});
/** A group of extras or options that is offered with a product. */
export interface Modifier extends TypeOf<typeof modifier> {}
export const Modifier: Schema<Modifier> = modifier;
