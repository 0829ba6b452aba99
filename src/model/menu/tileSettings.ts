import { sum } from "../../core/schema.ts";
import type { Schema, SumOf } from "../../core/schema.ts";

const tileLayout = sum({ SectionsOnLeft: [], SectionsOnTop: [], SectionsAlone: [] });
/** Where the sections stand on a wide window; a phone shows them alone. */
export type TileLayout = SumOf<typeof tileLayout>;
export const TileLayout: Schema<TileLayout> = tileLayout;

const menuProductsOrder = sum({ Original: [], Alphabetic: [] });
export type MenuProductsOrder = SumOf<typeof menuProductsOrder>;
export const MenuProductsOrder: Schema<MenuProductsOrder> = menuProductsOrder;
