import { nonEmpty } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { multiSet } from "../../core/multiSet.ts";
import { optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { menuEntityKey, textMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { CustomParameterValues, VatRate } from "./vocabulary.ts";

const chosen = {
  customParameters: CustomParameterValues,
  /** Modifier group → its chosen items, each as often as chosen. */
  modifiers: textMap(menuEntityKey, multiSet(MenuEntityId)),
};

const cartProductPartKey = record({ ...chosen, productId: MenuEntityId });
/** One part of a product, with the choices that are made for each part. */
export interface CartProductPartKey extends TypeOf<typeof cartProductPartKey> {}
export const CartProductPartKey: Schema<CartProductPartKey> = cartProductPartKey;

const cartProductKey = record({ ...chosen, parts: nonEmpty(CartProductPartKey) });
/** A dish with the choices that hold for the whole of it; a divided one has several parts. */
export interface CartProductKey extends TypeOf<typeof cartProductKey> {}
export const CartProductKey: Schema<CartProductKey> = cartProductKey;

const cartComboElementKey = record({ ...chosen, comboChoiceId: MenuEntityId });
export interface CartComboElementKey extends TypeOf<typeof cartComboElementKey> {}
export const CartComboElementKey: Schema<CartComboElementKey> = cartComboElementKey;

const cartComboKey = record({ comboId: MenuEntityId, elements: textMap(menuEntityKey, CartComboElementKey) });
/** A combo with what was chosen for its elements; a skipped one is missing. */
export interface CartComboKey extends TypeOf<typeof cartComboKey> {}
export const CartComboKey: Schema<CartComboKey> = cartComboKey;

// The ordering goes by name, price and rate, which is also the order of the labels.
const customProductKey = record({ name: string, price: Money, vatRate: optional(VatRate) });
/** A product typed in at the till. */
export interface CustomProductKey extends TypeOf<typeof customProductKey> {}
export const CustomProductKey: Schema<CustomProductKey> = customProductKey;

const productKey = sum({
  CustomProduct: [CustomProductKey],
  MenuProduct: [CartProductKey],
  MenuCombo: [CartComboKey],
});
/** Which product with which choices a cart line holds: equal keys are the same line. */
export type ProductKey = SumOf<typeof productKey>;
export const ProductKey: Schema<ProductKey> = productKey;

const cartLineId = record({ key: ProductKey, note: optional(string) });
/** What tells lines apart: the same dish with the same choices and the same note is the same line. */
export interface CartLineId extends TypeOf<typeof cartLineId> {}
export const CartLineId: Schema<CartLineId> = cartLineId;
