import { expect, test } from "vitest";
import { promotion, words } from "../../../sim/menuParts.ts";
import { sampleRestaurantId } from "../../../sim/sampleIds.ts";
import type { AvailableAt, Promotion } from "../../model/promotions/promotion.ts";
import { menuWith, orderedFrom } from "./cart.fixture.ts";
import { promotionsForCart } from "./cartPromotions.ts";

const offer = (id: number, fields: Partial<Promotion>): Promotion =>
  promotion(id, sampleRestaurantId, words(""), {
    conditions: { tag: "CartPromotion", contents: { tag: "Always" } },
    prize: { tag: "PercentageDiscount", contents: 10 },
    ...fields,
  });
const places: readonly AvailableAt[] = [
  "Everywhere",
  "DeliveryOnly",
  "TakeawayOnly",
  "RestaurantOnly",
  "DeliveryAndTakeaway",
  "RestaurantAndTakeaway",
];
const menu = menuWith([
  offer(9, { groupId: "partners" }),
  offer(8, { conditions: { tag: "CartPromotion", contents: { tag: "Loyalty" } } }),
  ...places.map((availableAt, i) => offer(i + 1, { availableAt })),
]);

test.each([
  [{}, [1, 2, 3, 4, 5, 6, 9]],
  [{ fulfillmentMethod: "Delivery" }, [1, 2, 5, 9]],
  [{ fulfillmentMethod: "Takeaway" }, [1, 3, 5, 6, 9]],
  [{ fulfillmentMethod: "DineIn" }, [1, 4, 6, 9]],
  [{ fulfillmentMethod: "DineIn", paymentMethod: "PaymentMethodOnline" }, [1, 4, 6, 9]],
  [{ fulfillmentMethod: "DineIn", paymentMethod: "PaymentMethodOffline" }, [1, 4, 6]],
] as const)("an order with %j is offered %j", (methods, expected) => {
  expect(promotionsForCart(orderedFrom(menu, methods)).map(({ promotionId }) => promotionId)).toEqual(expected);
});
