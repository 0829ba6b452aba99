import type { RequestState } from "../../../fennic/asyncRequest.ts";
import { combine, combineAll } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { Cart } from "../../cart/cart.ts";
import { cartDiagnostics } from "../cartPanel/cartDiagnostics.ts";
import { couponCodeStatusOf } from "../cartPanel/coupon.ts";
import { validationDiagnostics } from "../checkoutErrors.ts";
import type { AddressLookup } from "../customer/addressLookup.ts";
import { deliveryAddressKey, diagnosticsFor, mergeDiagnostics, orderKey, simpleDiagnostic } from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";
import { isOrderedDish } from "../drafts/dishesOffMenu.ts";
import type { CouponCheck } from "./couponCheck.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import type { NewOrderState } from "./newOrderState.ts";

const none: Diagnostics = new Map();

/** An address that can't be delivered to as usual needs a price; the order can go on all the same. */
function addressDiagnostics(method: MenuFulfillmentMethod, lookup: AddressLookup): Diagnostics {
  if (method !== "Delivery" || lookup.tag !== "Done") return none;
  const { coordinates, deliveryInfo } = lookup.contents;
  if (coordinates && deliveryInfo) return none;
  const summaryMessage = translateText(
    coordinates ? "deliveryAddress.validation.outsideDeliveryZone" : "deliveryAddress.validation.invalidAddress",
  );
  const message = `${summaryMessage} ${translateText("views.newOrder.pleaseProvideDeliveryCost")}`;
  return diagnosticsFor(deliveryAddressKey, [{ ...simpleDiagnostic("Warning", message), summaryMessage }]);
}

/** What was ordered from a menu that has changed since. */
function offMenuDiagnostics({ edited }: NewOrderEnv, { products }: Cart): Diagnostics {
  if (!edited) return none;
  const message = translateText("views.newOrder.dishOffMenu");
  return mergeDiagnostics(
    products.map(({ key, note }) => {
      if (key.tag !== "CustomProduct" || !isOrderedDish(edited.orderInfo, key.contents)) return none;
      const summaryMessage = `${key.contents.name}: ${message}`;
      const contents = { key, note };
      return diagnosticsFor({ tag: "CartLineKey", contents }, [
        { ...simpleDiagnostic("Warning", message), summaryMessage },
      ]);
    }),
  );
}

/** What a coupon brings isn't in the cart before its check has been answered. */
function couponDiagnostics(check: RequestState<CouponCheck>): Diagnostics {
  const checking = simpleDiagnostic("Warning", translateText("views.newOrder.cart.coupon.checking"));
  return diagnosticsFor(orderKey, couponCodeStatusOf(check) === "CouponChecking" ? [checking] : []);
}

/** What speaks against the order: here, and for the backend when it was asked last. */
export function orderDiagnostics(
  env: NewOrderEnv,
  { cart, couponCheck, form, localTime, method }: NewOrderState,
  hasSubmitted: Dynamic<boolean>,
  validation: Dynamic<CheckoutResult<unknown> | undefined>,
): Dynamic<Diagnostics> {
  const formErrors = form.result.map((result) => {
    const errors = result.ok ? [] : result.error.errors;
    return diagnosticsFor(
      orderKey,
      errors.map((message) => simpleDiagnostic("Error", message)),
    );
  });
  return combineAll([
    combine(method.choice.currentChoice.dynamic, form.addressLookup, addressDiagnostics),
    formErrors,
    cart.map((held) => offMenuDiagnostics(env, held)),
    couponCheck.map(couponDiagnostics),
    cartDiagnostics({ cart, hasSubmitted, localTime }),
    validation.map((result) => (result ? validationDiagnostics(env.restaurant.currency, result) : none)),
  ]).map(mergeDiagnostics);
}
