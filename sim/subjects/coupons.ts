import { addDays } from "../../src/core/day.ts";
import { utcToLocalDateTime } from "../../src/core/localDateTime.ts";
import { RestaurantLocalDay } from "../../src/model/ids.ts";
import { localizedTextFor } from "../../src/model/menu/localizedText.ts";
import type { CouponInfo } from "../../src/model/orders/sideRecords.ts";
import type { Subject } from "../subject.ts";
import { RpcRefusal } from "../subject.ts";
import type { World } from "../world.ts";
import { changeOrder } from "./orders.ts";

const letters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
const newCode = ({ random }: World): string =>
  Array.from({ length: 6 }, () => letters[Math.floor(random() * letters.length)]).join("");

export const coupons: Subject = {
  answers: {
    getVekCouponPromotions: ({ restaurantId }, { world }) => ({
      promotions: [...(world.menus.get(restaurantId)?.promotions.values() ?? [])].filter(
        ({ allowVekCouponsGeneration }) => allowVekCouponsGeneration,
      ),
    }),
    generateVekCoupon({ orderId, restaurantId, promotionId }, { world }) {
      const [order, menu] = [world.orders.get(orderId), world.menus.get(restaurantId)];
      const promotion = menu?.promotions.get(promotionId);
      if (order === undefined || menu === undefined || promotion === undefined) {
        throw new RpcRefusal(3, "Order or promotion not found");
      }
      const today = utcToLocalDateTime(world.now(), menu.timeZone).date;
      const coupon: CouponInfo = {
        code: newCode(world),
        expiresOn: RestaurantLocalDay(addDays(30, today)),
        promotionName: localizedTextFor(order.locale, promotion.name),
      };
      world.coupons.set(coupon.code, { restaurantId, promotionId });
      changeOrder(world, orderId, { generatedCoupons: [...order.generatedCoupons, coupon] });
      return { coupon };
    },
    deleteVekCoupon({ orderId, couponInfo }, { world }) {
      const order = world.orders.get(orderId);
      if (order === undefined) throw new RpcRefusal(3, "Order not found");
      world.coupons.delete(couponInfo.code);
      const generatedCoupons = order.generatedCoupons.filter(({ code }) => code !== couponInfo.code);
      changeOrder(world, orderId, { generatedCoupons });
    },
  },
};
