import { PromotionId } from "../src/model/ids.ts";
import type { LocalizedText } from "../src/model/menu/localizedText.ts";
import type { Promotion } from "../src/model/promotions/promotion.ts";
import { promotion, weekly, words, zloty } from "./menuParts.ts";
import { categories, sampleRestaurantId } from "./sampleIds.ts";

export const promotionIds = {
  afternoon: PromotionId(1),
  secondPizza: PromotionId(2),
  freeDessert: PromotionId(3),
  tenPercent: PromotionId(4),
  freeDip: PromotionId(5),
  voucher: PromotionId(6),
  loyaltyCard: PromotionId(7),
  afterComplaint: PromotionId(8),
};
const { afternoon, secondPizza, freeDessert, tenPercent, freeDip, voucher, loyaltyCard, afterComplaint } = promotionIds;

const combinable = (...ids: readonly PromotionId[]): Pick<Promotion, "combineTo"> => ({
  combineTo: { tag: "PromotionIdFilter", contents: ids },
});
const takesPizzas = (numRequiredItems: number): Promotion["conditions"] => ({
  tag: "ProductPromotion",
  contents: {
    numRequiredItems,
    productFilter: [{ tag: "ProductCategoryIdFilter", contents: [categories.pizza] }],
    repeatable: true,
  },
});
const withCoupon: Partial<Promotion> & Pick<Promotion, "conditions"> = {
  conditions: { tag: "CartPromotion", contents: { tag: "HasCoupon" } },
  promotionType: "RequiresCoupon",
};

/** A till can't sell anything for nothing. */
const asGift = zloty(0.01);

const of = (id: PromotionId, name: LocalizedText, fields: Parameters<typeof promotion>[3]): Promotion =>
  promotion(id, sampleRestaurantId, name, fields);
export const samplePromotions: readonly Promotion[] = [
  of(afternoon, words("Popołudnie z pizzą −20%", "Afternoon pizza −20%"), {
    conditions: takesPizzas(1),
    prize: { tag: "PercentageDiscount", contents: 20 },
    availability: weekly([0, 1, 2, 3], 14, 17),
    enableAutoselect: true,
    enableAutoselectPos: true,
    ...combinable(freeDessert),
  }),
  of(secondPizza, words("Druga pizza 10 zł taniej", "10 zł off the second pizza"), {
    conditions: takesPizzas(2),
    prize: { tag: "PriceDiscount", contents: zloty(10) },
    ...combinable(freeDessert, freeDip),
  }),
  of(freeDessert, words("Od 120 zł tiramisu gratis", "Free tiramisu from 120 zł"), {
    conditions: { tag: "CartPromotion", contents: { tag: "CartValue", minCartValue: zloty(120) } },
    prize: {
      tag: "Freeby",
      contents: [{ productName: "Tiramisu", productValue: asGift, vatRate: "VatB" }],
    },
    ...combinable(afternoon, secondPizza),
  }),
  of(tenPercent, words("Kupon −10%", "Coupon −10%"), {
    ...withCoupon,
    prize: { tag: "PercentageDiscount", contents: 10 },
    allowVekCouponsGeneration: true,
  }),
  of(freeDip, words("Sos gratis przy odbiorze", "Free dip when you collect"), {
    conditions: { tag: "CartPromotion", contents: { tag: "Always" } },
    availableAt: "TakeawayOnly",
    prize: {
      tag: "Freeby",
      contents: [
        { productName: "Sos czosnkowy", productValue: asGift, vatRate: "VatB" },
        { productName: "Sos ostry", productValue: asGift, vatRate: "VatB" },
      ],
    },
    ...combinable(secondPizza),
  }),
  of(voucher, words("Bon podarunkowy", "Gift voucher"), { ...withCoupon, prize: { tag: "CouponValue" } }),
  of(loyaltyCard, words("Zbieraj pieczątki: dziesiąta pizza gratis", "Collect stamps: the tenth pizza is free"), {
    conditions: { tag: "CartPromotion", contents: { tag: "Loyalty" } },
    prize: { tag: "TextInformation" },
    promotionType: "InformationOnly",
  }),
  of(afterComplaint, words("Przeprosiny: −15 zł", "With our apologies: −15 zł"), {
    ...withCoupon,
    prize: { tag: "PriceDiscount", contents: zloty(15) },
    allowVekCouponsGeneration: true,
  }),
];
