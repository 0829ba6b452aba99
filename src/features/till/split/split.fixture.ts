import { moneyFromNumber } from "../../../core/money.ts";
import type { StoredCartItem } from "../../../model/checkout/cartState.ts";

/** For tests: a dish typed in at the till, which needs no menu. */
export const ordered = (name: string, quantity = 1, note?: string): StoredCartItem => ({
  checkoutTrackingItem: undefined,
  key: { tag: "CustomProduct", contents: { name, price: moneyFromNumber(name.length), vatRate: "VatB" } },
  note,
  quantity,
});
