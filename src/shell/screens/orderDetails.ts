import { incomingOrderDetailsPage } from "../../features/orders/details/orderPage.ts";
import type { OrderCourier, OrderDeliveryStatus } from "../../features/orders/orderDetailsView.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import type { OrderId } from "../../model/ids.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { routeLink } from "../../ui/link.ts";
import type { Main } from "../main/main.ts";
import { toURL } from "../routes/routeAddress.ts";
import { screens, viewOrder } from "./screenRows.ts";

/** How far the delivery of an order is, and who from outside could bring it. */
function orderDeliveries(id: OrderId, { deliveryStore, externalCourierJobsStore, router }: Main) {
  const isOfOrder = ({ deliveryJob: { deliveryRef: ref } }: DeliveryJobInfo): boolean =>
    ref.tag === "OrderDelivery" && ref.orderId === id;
  const entry = ({ deliveryJob }: DeliveryJobInfo, { trips }: DeliveryState): OrderDeliveryStatus => {
    const { id: deliveryJobId, status: deliveryJobStatus, tripRef } = deliveryJob;
    const tripStatus = tripRef?.tag === "TripIdRef" ? trips.get(tripRef.contents)?.status : undefined;
    const openDeliveryJob = (): void => router.navigateForward({ tag: "DeliveryJobDetails", id: deliveryJobId });
    return { deliveryJobId, deliveryJobStatus, tripRef, tripStatus, openDeliveryJob };
  };
  const entries = (jobs: DeliveryState["deliveryJobInfos"], state: DeliveryState): readonly OrderDeliveryStatus[] =>
    [...jobs.values()].filter(isOfOrder).map((job) => entry(job, state));
  const courier = (state: DeliveryState, mExternalCourierJob: ExternalCourierJob | undefined): OrderCourier => {
    const waiting = entries(state.allDeliveryJobInfos, state).find(
      ({ deliveryJobStatus, tripStatus }) => deliveryJobStatus.tag === "Awaiting" && tripStatus === undefined,
    );
    const ref = waiting?.tripRef;
    return {
      mExternalCourierJob,
      mDeliveryJobId: waiting?.deliveryJobId,
      mExternalCourierJobId: ref?.tag === "ExternalCourierJobRef" ? ref.contents : undefined,
    };
  };
  return {
    deliveryStatuses: deliveryStore.state.map((state) => entries(state.deliveryJobInfos, state)),
    externalCourierJobInfoD: combine(deliveryStore.state, externalCourierJobsStore.findJobByOrderId(id), courier),
  };
}

export const rows = screens({
  IncomingOrderDetails: ({ orderId, restaurantId }, main) =>
    incomingOrderDetailsPage(
      {
        ...main,
        ...orderDeliveries(orderId, main),
        editOrder: (order) => routeLink(toURL({ tag: "EditOrder", ...order })),
        orderConfirmed: viewOrder(main),
      },
      { orderId, restaurantId },
    ),
});
