/*
 * Schemas for suggesting products beside others, in two forms: named lists whose items are
 * complete cart keys, and calculated lists that only link item ids to each other. The weights are
 * nested maps, read by category first and then by product.
 */
import { orderedMap } from "../../core/orderedMap.ts";
import { array, number, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { menuEntityKey, pairMap, textMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { RestaurantId } from "../ids.ts";
import { CartProductKey } from "./cartKeys.ts";
import { ItemId } from "./vocabulary.ts";

const crossSellingListItem = record({ content: CartProductKey });
/** A complete cart line to suggest beside a product. */
export interface CrossSellingListItem extends TypeOf<typeof crossSellingListItem> {}
export const CrossSellingListItem: Schema<CrossSellingListItem> = crossSellingListItem;

/**
 * Items are keyed by ids of their own, so the same product can be suggested twice with different
 * choices, and they keep their order.
 */
const crossSellingList = record({ items: orderedMap(MenuEntityId, CrossSellingListItem), name: string });
export interface CrossSellingList extends TypeOf<typeof crossSellingList> {}
export const CrossSellingList: Schema<CrossSellingList> = crossSellingList;

/**
 * Each item leads to an array, so the order of its suggestions is kept. Keys and suggestions are
 * both `ItemId`, not the `MenuEntityId` of the named lists.
 */
const calculatedCrossSellingList = record({ items: pairMap(ItemId, array(ItemId)) });
export interface CalculatedCrossSellingList extends TypeOf<typeof calculatedCrossSellingList> {}
export const CalculatedCrossSellingList: Schema<CalculatedCrossSellingList> = calculatedCrossSellingList;

/** How often products are bought along with others: category → product → weight. */
export const Weights = textMap(menuEntityKey, textMap(menuEntityKey, number));
export type Weights = TypeOf<typeof Weights>;

const getAcsWeights = record({ restaurantId: RestaurantId });
export interface GetAcsWeights extends TypeOf<typeof getAcsWeights> {}
export const GetAcsWeights: Schema<GetAcsWeights> = getAcsWeights;
