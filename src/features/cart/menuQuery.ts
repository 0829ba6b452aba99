/*
 * Runs queries against a menu and turns a lacking entry into a failed Result instead of passing
 * undefined around. runMenuQuery hands the query a menu with a stop function, and the lookups
 * below call it when an id isn't in the catalogue, so code that uses them goes on with plain
 * values.
 */
import type { Result } from "../../core/result.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { AvailabilitySchedule } from "../../model/menu/catalogue.ts";
import type { CatalogueCombo, CatalogueCustomParameter } from "../../model/menu/combo.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import type { Modifier } from "../../model/menu/modifier.ts";
import type { CatalogueProduct } from "../../model/menu/product.ts";
import { attempt } from "./attempt.ts";

/** A menu while it is queried: what it lacks ends the whole query with a text. */
export interface QueriedMenu extends MenuDocument {
  readonly stop: (failure: string) => never;
}

/**
 * The spread makes a new menu object but keeps the same catalogue object, so results remembered
 * per catalogue still apply.
 */
export const runMenuQuery = <T>(menu: MenuDocument, query: (menu: QueriedMenu) => T): Result<T, string> =>
  attempt((stop) => query({ ...menu, stop }));

/**
 * T needs no undefined, because stop never returns.
 */
type Found<T> = (menu: QueriedMenu, id: MenuEntityId) => T;

export const queryProduct: Found<CatalogueProduct> = ({ catalogue, stop }, id) =>
  catalogue.products.get(id) ?? stop(`Product not found: ${id}`);
export const queryModifier: Found<Modifier> = ({ catalogue, stop }, id) =>
  catalogue.modifiers.get(id) ?? stop(`Modifier not found: ${id}`);
export const queryCombo: Found<CatalogueCombo> = ({ catalogue, stop }, id) =>
  catalogue.combos.get(id) ?? stop(`Combo not found: ${id}`);
export const queryCustomParameter: Found<CatalogueCustomParameter> = ({ catalogue, stop }, id) =>
  catalogue.customParameters.get(id) ?? stop(`Custom parameter not found: ${id}`);
export const queryAvailabilitySchedule: Found<AvailabilitySchedule> = ({ catalogue, stop }, id) =>
  catalogue.availabilitySchedules.get(id) ?? stop(`Availability schedule not found: ${id}`);
