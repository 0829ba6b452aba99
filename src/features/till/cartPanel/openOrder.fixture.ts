import { sampleRestaurantId } from "../../../../sim/sampleIds.ts";
import type { Backend } from "../../../backend/backend.ts";
import { Day } from "../../../core/day.ts";
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { usualMenu } from "../../cart/cart.fixture.ts";
import { menuEnvAt } from "../../cart/menuEnv.ts";
import { testSession } from "../../testSession.fixture.ts";
import type { CustomerForm } from "../customer/formState.ts";
import { openDraft } from "../drafts/orderDraft.ts";
import { currentCart } from "../order/currentCart.ts";
import { orderTotals } from "../order/totals.ts";
import { cartDiagnostics } from "./cartDiagnostics.ts";
import type { CartPanelEnv } from "./cartPanel.ts";
import { couponCodeStatusOf } from "./coupon.ts";

// For tests: what the panes share while an order is taken. It is made while the page is built.

type Answer = Awaited<ReturnType<Backend["getActivePromotions"]>>;
export const wednesday = (hour: number): LocalDateTime => ({ date: Day("2025-03-05"), time: hour * 3_600_000 });

export function openOrder({ menu = usualMenu, answer = (): Answer => ({ ok: false, error: "" }) } = {}) {
  const time = newRef(wednesday(15));
  const method = newRef<MenuFulfillmentMethod>("Takeaway");
  const draft = openDraft(memoryStorage());
  const getActivePromotions: Backend["getActivePromotions"] = async () => answer();
  const menuEnv = combine(time.dynamic, method.dynamic, (now, fulfillmentMethod) =>
    menuEnvAt(menu.catalogue, { locale: "PL", time: now, origin: "Phone", fulfillmentMethod }),
  );
  const held = currentCart(
    {
      ...testSession({ backend: { getActivePromotions } }),
      draft,
      menu,
      edited: undefined,
      restaurant: testRestaurant({ id: sampleRestaurantId }),
    },
    time.dynamic,
    menuEnv,
  );
  const hasSubmitted = newRef(false);
  const noResult: Pick<CustomerForm, "result"> = {
    result: constDyn({ ok: false, error: { loading: false, errors: [], fieldIds: [] } }),
  };
  const { deliveryPrice, grandTotal, packagingContainersCost } = orderTotals(held.cart, method.dynamic, noResult);
  const edited: unknown[] = [];
  const panel: CartPanelEnv = {
    ...held,
    currency: "PLN",
    enableCoupons: true,
    editItem: (item) => edited.push(item),
    editExtraDiscount: (discount) => edited.push(discount),
    couponCodeStatus: held.couponCheck.map(couponCodeStatusOf),
    diagnostics: cartDiagnostics({
      cart: held.cart,
      localTime: time.dynamic,
      hasSubmitted: hasSubmitted.dynamic,
    }),
    deliveryPrice,
    packagingContainersCost,
    total: grandTotal,
  };
  return { ...held, draft, edited, hasSubmitted, menu, menuEnv, method, panel, time };
}
