/*
 * Puts the schemas of the separate menu entities together into one catalogue, and defines the
 * small entities that have no module of their own: schedules, menus and surcharges. The catalogue
 * is a set of flat maps keyed by entity id, so an entity is found by taking its id from another
 * entry and looking it up in the map of its kind. All kinds share the type `MenuEntityId`, so the
 * compiler doesn't notice a lookup in the wrong map.
 */
import { Money } from "../../core/money.ts";
import { array, bool, enumeration, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { menuEntityKey, set, textMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { CatalogueCombo, CatalogueCustomParameter } from "./combo.ts";
import { CalculatedCrossSellingList, CrossSellingList } from "./crossSelling.ts";
import { Modifier } from "./modifier.ts";
import { PackagingContainer } from "./packaging.ts";
import { parametric } from "./parametric.ts";
import { CatalogueCategory, CatalogueProduct } from "./product.ts";
import { MenuSection } from "./section.ts";
import { MenuConsumer } from "./vocabulary.ts";
import { WeeklyAvailability } from "./weeklyAvailability.ts";

const availabilitySchedule = record({ availability: WeeklyAvailability, name: string });
export interface AvailabilitySchedule extends TypeOf<typeof availabilitySchedule> {}
export const AvailabilitySchedule: Schema<AvailabilitySchedule> = availabilitySchedule;

/**
 * `sections` is an array, so it keeps the order in which the ids were sent, which a map sorted by
 * key would lose.
 */
const catalogueMenu = record({
  calculatedCrossSellingList: optional(CalculatedCrossSellingList),
  name: string,
  onlineOrdering: bool,
  sections: array(MenuEntityId),
});
export interface CatalogueMenu extends TypeOf<typeof catalogueMenu> {}
export const CatalogueMenu: Schema<CatalogueMenu> = catalogueMenu;

export const ExternalPortal = enumeration(["Uber", "Wolt", "Glovo"]);
export type ExternalPortal = TypeOf<typeof ExternalPortal>;

/**
 * The variant carries its portal in a named field, `origin`, not by position as the cart keys do.
 */
const surchargeKind = sum({ ExternalPortals: { origin: ExternalPortal } });
export type SurchargeKind = SumOf<typeof surchargeKind>;
export const SurchargeKind: Schema<SurchargeKind> = surchargeKind;

/**
 * The amount is parametric: it can depend on choices, and may have no value for some of them.
 */
const surcharge = record({ kind: SurchargeKind, value: parametric(Money) });
export interface Surcharge extends TypeOf<typeof surcharge> {}
export const Surcharge: Schema<Surcharge> = surcharge;

/**
 * The maps are required even when they are empty; only `enabledMenuConsumers` may be left out.
 * Keys have to be valid ids: one in capital letters fails the decoding.
 */
const catalogue = record({
  availabilitySchedules: textMap(menuEntityKey, AvailabilitySchedule),
  categories: textMap(menuEntityKey, CatalogueCategory),
  combos: textMap(menuEntityKey, CatalogueCombo),
  crossSellingListsV2: textMap(menuEntityKey, CrossSellingList),
  customParameters: textMap(menuEntityKey, CatalogueCustomParameter),
  enabledMenuConsumers: optional(set(MenuConsumer)),
  menus: textMap(menuEntityKey, CatalogueMenu),
  modifiers: textMap(menuEntityKey, Modifier),
  packagingContainers: textMap(menuEntityKey, PackagingContainer),
  products: textMap(menuEntityKey, CatalogueProduct),
  sections: textMap(menuEntityKey, MenuSection),
  surcharges: textMap(menuEntityKey, Surcharge),
});
/** Everything a menu is made of. Its entries name each other by id, and the other entry may be missing. */
export interface Catalogue extends TypeOf<typeof catalogue> {}
export const Catalogue: Schema<Catalogue> = catalogue;
