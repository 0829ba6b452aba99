import { additiveSum } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { ProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { FatalError, SoftError } from "../../model/menu/conversionErrors.ts";
import { convertCombo, convertProduct } from "./convertProduct.ts";
import type { MenuEnv } from "./menuEnv.ts";

export interface KeyPrice {
  /** Absent when a fatal error keeps the item from being priced. */
  readonly price: Money | undefined;
  /** Absent for what was typed in at the till, which nothing checks. */
  readonly errors: FatalError | readonly SoftError[] | undefined;
}

/** What one of the item costs, and what is wrong with it. */
export function productKeyPrice(catalogue: Catalogue, env: MenuEnv, key: ProductKey): KeyPrice {
  if (key.tag === "CustomProduct") return { price: key.contents.price, errors: undefined };
  const converted =
    key.tag === "MenuProduct"
      ? convertProduct(catalogue, env, key.contents)
      : convertCombo(catalogue, env, key.contents);
  if (!converted.ok) return { price: undefined, errors: converted.error };
  const { softErrors, value } = converted.value;
  return { price: additiveSum([value].flat().map(({ unitPrice }) => unitPrice)), errors: softErrors };
}
