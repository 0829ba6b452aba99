import { addDays } from "../../src/core/day.ts";
import { utcToLocalDateTime } from "../../src/core/localDateTime.ts";
import { RestaurantLocalDay } from "../../src/model/ids.ts";
import type { RestaurantId } from "../../src/model/ids.ts";
import { localizedTextFor } from "../../src/model/menu/localizedText.ts";
import type { CouponInfo } from "../../src/model/orders/sideRecords.ts";
import type { Promotion } from "../../src/model/promotions/promotion.ts";
import { samplePromotions } from "../samplePromotions.ts";
import { freeCheesecake } from "../smallMenus.ts";
import type { Subject } from "../subject.ts";
import { RpcRefusal } from "../subject.ts";
import type { World } from "../world.ts";
import { changeOrder, orderOf } from "./orders.ts";

const letters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
const newCode = ({ random }: World): string =>
  Array.from({ length: 6 }, () => letters[Math.floor(random() * letters.length)]).join("");

/** Menus lack those that need a code. */
export const allPromotions: readonly Promotion[] = [...samplePromotions, freeCheesecake];
const couponPromotions = (id: RestaurantId): readonly Promotion[] =>
  allPromotions.filter((one) => one.restaurantId === id && one.allowVekCouponsGeneration);

export const coupons: Subject = {
  answers: {
    getVekCouponPromotions: ({ restaurantId }) => ({ promotions: couponPromotions(restaurantId) }),
    generateVekCoupon(request, caller) {
      const { orderId, restaurantId, promotionId } = request;
      const { world } = caller;
      const order = orderOf(caller, request);
      const promotion = couponPromotions(restaurantId).find(({ id }) => id === promotionId);
      if (promotion === undefined) throw new RpcRefusal(3, "Promotion not found");
      const has = order.generatedCoupons.some(({ code }) => world.coupons.get(code)?.promotionId === promotionId);
      if (has) return { coupon: undefined };
      const today = utcToLocalDateTime(world.now(), world.restaurants.get(restaurantId)!.timezone).date;
      const coupon: CouponInfo = {
        code: newCode(world),
        expiresOn: RestaurantLocalDay(addDays(30, today)),
        promotionName: localizedTextFor(order.locale, promotion.name),
      };
      world.coupons.set(coupon.code, { restaurantId, promotionId });
      changeOrder(world, orderId, { generatedCoupons: [...order.generatedCoupons, coupon] });
      return { coupon };
    },
    deleteVekCoupon(request, caller) {
      const { generatedCoupons: before, id } = orderOf(caller, request);
      const generatedCoupons = before.filter(({ code }) => code !== request.couponInfo.code);
      if (generatedCoupons.length === before.length) throw new RpcRefusal(3, "Coupon not found");
      caller.world.coupons.delete(request.couponInfo.code);
      changeOrder(caller.world, id, { generatedCoupons });
    },
  },
};
