import { equal } from "../../../core/schema.ts";
import type { ProductItemKey } from "../../../model/checkout/cartState.ts";
import { ProductKey } from "../../../model/menu/cartKeys.ts";
import { promotionsCompatible } from "./enginePromotion.ts";
import type { EnginePromotion } from "./enginePromotion.ts";
import { usedProductItems } from "./promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotionalItem.ts";

/** Numbers units, equal ones alike. The units of a line share its key, so few keys need comparing. */
export function unitNumbers(): (unit: ProductItemKey) => number {
  const different: ProductKey[] = [];
  const numbers = new Map<ProductKey, number>();
  const numberOf = (product: ProductKey): number => {
    const known = different.findIndex((other) => equal(ProductKey, other, product));
    return known < 0 ? different.push(product) - 1 : known;
  };
  return ({ product, productSeq }) => {
    const number = numbers.get(product) ?? numberOf(product);
    numbers.set(product, number);
    return number * 2 ** 32 + productSeq;
  };
}

/** Which units are in use, and by which promotions. */
export class UsedUnits {
  readonly #numberOf = unitNumbers();
  readonly #users = new Map<number, Set<EnginePromotion>>();
  constructor(items: readonly EnginePromotionalItem[] = []) {
    for (const item of items) this.add(item);
  }
  add(item: EnginePromotionalItem): void {
    for (const unit of usedProductItems(item)) {
      const number = this.#numberOf(unit);
      this.#users.set(number, (this.#users.get(number) ?? new Set()).add(item.promotion));
    }
  }
  /** Whether the promotion can have the unit: it is free, or shared with promotions that can be combined. */
  offers(unit: ProductItemKey, promotion: EnginePromotion): boolean {
    const users = this.#users.get(this.#numberOf(unit)) ?? [];
    return [...users].every((other) => promotionsCompatible(other, promotion));
  }
}
