/*
 * Describes one section of a menu as a schema: its texts, its content and the rules for showing it
 * and for ordering ahead. The smaller schemas are built into the larger ones when the module
 * loads, so each constant has to stand above the one that uses it. Types are derived from the
 * schemas, so a changed field changes both.
 */
import { nonEmpty } from "../../core/containers.ts";
import { orderedMap } from "../../core/orderedMap.ts";
import { array, bool, int, newtype, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { set } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { RestaurantLocalDay } from "../ids.ts";
import { LocalizedText } from "./localizedText.ts";
import { CustomParameterValues, MenuConsumer, Photo } from "./vocabulary.ts";

export const SectionColor = newtype("SectionColor", string);
export type SectionColor = TypeOf<typeof SectionColor>;

/**
 * Products and combos are named by id only; decoding a section doesn't look them up in the
 * catalogue. A creator needs at least one product.
 */
const sectionItem = sum({
  SingleProduct: { customParameterValues: CustomParameterValues, itemProduct: MenuEntityId },
  ProductCombo: { combo: MenuEntityId },
  ProductCreator: {
    creatorDescription: LocalizedText,
    creatorName: LocalizedText,
    creatorPhoto: optional(Photo),
    creatorProducts: nonEmpty(MenuEntityId),
  },
});
export type SectionItem = SumOf<typeof sectionItem>;
export const SectionItem: Schema<SectionItem> = sectionItem;

/**
 * The key of an entry in `items` is separate from the product or combo id inside it.
 * GenericFormula carries no contents, while ArbitraryHtml has its string directly as contents.
 */
const sectionContent = sum({
  Products: { items: orderedMap(MenuEntityId, SectionItem) },
  MostPopular: { howMany: int },
  GenericFormula: [],
  ArbitraryHtml: [string],
});
export type SectionContent = SumOf<typeof sectionContent>;
export const SectionContent: Schema<SectionContent> = sectionContent;

/**
 * The settings are optional in a section, so having none is a different state from SameDay.
 */
const preorderSettings = sum({
  SameDay: [],
  RelativeDate: { maxDays: int, minDays: int },
  AbsoluteDate: { from: RestaurantLocalDay, minDays: int, to: RestaurantLocalDay },
});
export type PreorderSettings = SumOf<typeof preorderSettings>;
export const PreorderSettings: Schema<PreorderSettings> = preorderSettings;

const menuSection = record({
  color: optional(SectionColor),
  columnParameter: optional(MenuEntityId),
  content: SectionContent,
  /** Preset for every item of the section; an item's own choice goes first. */
  customParameterValues: CustomParameterValues,
  defaultCategory: optional(MenuEntityId),
  description: LocalizedText,
  dropdownParameters: array(MenuEntityId),
  name: LocalizedText,
  photo: optional(Photo),
  preorderSettings: optional(PreorderSettings),
  visibilitySchedule: optional(MenuEntityId),
  visible: bool,
  visibleIn: set(MenuConsumer),
});
/** One heading of a menu with what it shows. */
export interface MenuSection extends TypeOf<typeof menuSection> {}
export const MenuSection: Schema<MenuSection> = menuSection;
