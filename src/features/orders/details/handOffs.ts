import type { DeliveryJobId } from "../../../model/ids.ts";
import { splitObstacle } from "../../../model/orders/changeObstacles.ts";
import type { PageAction } from "../../../ui/actionMenu.ts";
import { iconCallSplit, iconPhone } from "../../../ui/icons.ts";
import { dialPhoneNumber } from "../../../ui/link.ts";
import { orderMapLocation, showMapDialog } from "../../../ui/mapDialog.ts";
import { initUserBadge } from "../../../ui/userBadge.ts";
import type { UserBadge } from "../../../ui/userBadge.ts";
import { courierMarketDialog } from "../../delivery/courierMarketDialog.ts";
import type { OrderPage } from "./orderPageEnv.ts";

/** To the telephone, and to the till. */
export const handOffActions = ({ order, splitOrder }: OrderPage): readonly PageAction[] => [
  {
    place: "WideToolbar",
    label: "generic.callPhone",
    icon: iconPhone,
    testId: "Order.callCustomer",
    analyticsId: "incomingorderdetails_callcustomer",
    isAvailable: order.dynamic.map(({ customer }) => Boolean(customer.phone)),
    run() {
      const { phone } = order.read().customer;
      if (phone) dialPhoneNumber(phone);
    },
  },
  {
    place: "WideToolbar",
    label: "order.actions.split",
    icon: iconCallSplit,
    testId: "Order.split",
    analyticsId: "incomingorderdetails_splitorder",
    isAvailable: order.dynamic.map((shown) => splitObstacle(shown) === undefined),
    run: splitOrder,
  },
];

/** Lets staff hand the order's delivery to an outside courier. */
export function externalCourier(page: OrderPage): (deliveryJobId: DeliveryJobId) => void {
  const open = courierMarketDialog(page);
  const mExternalCourierJobD = page.externalCourierJobInfoD.map(({ mExternalCourierJob }) => mExternalCourierJob);
  return (deliveryJobId) => open({ order: page.order.read(), deliveryJobId, mExternalCourierJobD });
}

export function customerMap(page: OrderPage): () => void {
  const show = showMapDialog(page);
  return () => {
    const place = orderMapLocation(page.order.read());
    if (place !== undefined) show(place);
  };
}

/** The customer's distinction, for those whom the platform knows. */
export function customerBadge({ backend, order }: OrderPage): UserBadge | undefined {
  const { customer, restaurantId, userId } = order.read();
  if (userId === undefined || !customer.phone) return undefined;
  return initUserBadge({
    phone: customer.phone,
    restaurantId,
    mBadge: order.dynamic.map(({ userBadge }) => userBadge),
    makeRequest: backend.setUserBadge,
    onBadgeChanged: (userBadge) => order.modify((now) => ({ ...now, userBadge })),
  });
}
