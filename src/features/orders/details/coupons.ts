import { equal } from "../../../core/schema.ts";
import { scopedTasks } from "../../../core/task.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import { PromotionId } from "../../../model/ids.ts";
import { inLocale } from "../../../model/menu/localizedText.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import { CouponInfo } from "../../../model/orders/sideRecords.ts";
import type { Promotion } from "../../../model/promotions/promotion.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import { selectDialog } from "../../../ui/selectDialog.ts";
import type { OrderDetailsInput } from "../orderDetailsView.ts";
import type { OrderPage } from "./orderPageEnv.ts";

const indexOfCoupon = (coupon: CouponInfo, among: readonly CouponInfo[]): number =>
  among.findIndex((one) => equal(CouponInfo, one, coupon));

const promotionName = ({ id, name }: Promotion): string => inLocale(name) || String(id);

/** Asks for which promotion the coupon is to be. */
const promotionDialog = (generate: (id: PromotionId) => void): ((promotions: readonly Promotion[]) => void) =>
  makeDialog((promotions, close) => {
    const names = new Map(promotions.map((one) => [one.id, promotionName(one)]));
    selectDialog({
      keys: PromotionId,
      options: constDyn([...names.keys()]),
      initialValue: promotions[0]!.id,
      display: (id) => names.get(id)!,
      isValid: () => true,
      selected(id) {
        generate(id);
        close();
      },
      closeDialog: close,
      title: undefined,
      description() {},
      confirm: translateText("generic.confirm"),
      testId: "AddCoupon.SelectDialog",
    });
  });

type CouponActions = Required<Pick<OrderDetailsInput, "addCoupon" | "canAddCouponsD" | "deleteCoupon">>;
/** Coupons for the customer's next order. After a failure the order shows the same ones as before. */
export function orderCoupons({ backend, order }: OrderPage): CouponActions & Pick<Call, "isRunning"> {
  const ids = toOrderCompoundId(order.read());
  const promotions = newRef<readonly Promotion[]>([]);
  scopedTasks()(async (signal) => {
    const answer = await backend.getVekCouponPromotions({ restaurantId: ids.restaurantId }, signal);
    if (answer.ok) promotions.write(answer.value.promotions);
  });

  const generating = newCall(
    (promotionId: PromotionId, signal) => backend.generateVekCoupon({ ...ids, promotionId }, signal),
    {
      tell() {},
      follow({ coupon }) {
        if (!coupon) return;
        order.modify((now) => {
          const { generatedCoupons: shown } = now; // live data may have brought it before
          return indexOfCoupon(coupon, shown) < 0 ? { ...now, generatedCoupons: [...shown, coupon] } : now;
        });
      },
    },
  );
  const deleting = newCall(
    async (coupon: CouponInfo, signal) => {
      const { generatedCoupons: before } = order.read();
      const answer = await backend.deleteVekCoupon({ ...ids, couponInfo: coupon }, signal);
      const at = indexOfCoupon(coupon, before); // of two equal ones the other stays
      const left = before.filter((_, i) => i !== at);
      if (answer.ok) {
        order.modify((now) => (now.generatedCoupons === before ? { ...now, generatedCoupons: left } : now));
      }
      return answer;
    },
    { tell() {} },
  );
  const choose = promotionDialog(generating.run);
  return {
    canAddCouponsD: promotions.dynamic.map(({ length }) => length > 0),
    addCoupon() {
      const [first, ...others] = promotions.read();
      if (first && others.length === 0) generating.run(first.id);
      else if (first) choose(promotions.read());
    },
    deleteCoupon: deleting.run,
    isRunning: combine(generating.isRunning, deleting.isRunning, (one, other) => one || other),
  };
}
