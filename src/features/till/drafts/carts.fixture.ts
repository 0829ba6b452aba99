import type { Money } from "../../../core/money.ts";
import { UUID } from "../../../core/uuid.ts";
import type { CartState, StoredCartItem } from "../../../model/checkout/cartState.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import { testOrder } from "../../../stores/scriptedLiveData.fixture.ts";

/** So many of a dish, put into the cart as its line of that number. */
export const line = (name: string, quantity: number, number: number): StoredCartItem => ({
  checkoutTrackingItem: { list: undefined, trackingId: UUID(`00000000-0000-4000-8000-00000000000${number}`) },
  key: { tag: "CustomProduct", contents: { name, price: 100 as Money, vatRate: undefined } },
  note: undefined,
  quantity,
});
export const [soup, twoSoups] = [line("Soup", 1, 1), line("Soup", 2, 1)];
export const tea = (number: number) => line("Tea", 1, number);

export type Lines = readonly StoredCartItem[];
export const cartState = (...items: Lines): CartState => ({
  couponCode: undefined,
  extraDiscount: undefined,
  items,
  promotionalItems: [],
  restaurantId: testOrder(1).restaurantId,
});
export const cart = (...items: Lines) => withDraftItem(null, "cartState", cartState(...items));
export const discount = (name: string) => ({ name, prize: { tag: "PercentageDiscount", contents: 10 } }) as const;
