import { jobExternalCourierJobId, jobsOfOrder, jobTripId } from "../../features/delivery/jobs.ts";
import { incomingOrderDetailsPage } from "../../features/orders/details/orderPage.ts";
import type { OrderCourier, OrderDeliveryStatus } from "../../features/orders/orderDelivery.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import type { OrderId } from "../../model/ids.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { routeLink } from "../../ui/link.ts";
import type { Main } from "../main/main.ts";
import type { Route } from "../routes/route.ts";
import { toURL } from "../routes/routeAddress.ts";
import { screens, viewOrder } from "./screenRows.ts";

/** How far the delivery of an order is, and who from outside could bring it. */
function orderDeliveries(id: OrderId, { deliveryStore, externalCourierJobsStore, router }: Main) {
  const entry = ({ deliveryJob }: DeliveryJobInfo, { trips }: DeliveryState): OrderDeliveryStatus => {
    const { id: deliveryJobId, status: deliveryJobStatus, tripRef } = deliveryJob;
    const trip = jobTripId(deliveryJob);
    const tripStatus = trip === undefined ? undefined : trips.get(trip)?.status;
    const openDeliveryJob = (): void => router.navigateForward({ tag: "DeliveryJobDetails", id: deliveryJobId });
    return { deliveryJobId, deliveryJobStatus, tripRef, tripStatus, openDeliveryJob };
  };
  const courier = (state: DeliveryState, mExternalCourierJob: ExternalCourierJob | undefined): OrderCourier => {
    const waiting = jobsOfOrder(id, state.allDeliveryJobInfos).find(
      (job) => job.deliveryJob.status.tag === "Awaiting" && entry(job, state).tripStatus === undefined,
    )?.deliveryJob;
    return {
      mExternalCourierJob,
      mDeliveryJobId: waiting?.id,
      mExternalCourierJobId: waiting && jobExternalCourierJobId(waiting),
    };
  };
  return {
    deliveryStatuses: deliveryStore.state.map((state) =>
      jobsOfOrder(id, state.deliveryJobInfos).map((job) => entry(job, state)),
    ),
    externalCourierJobInfoD: combine(deliveryStore.state, externalCourierJobsStore.findJobByOrderId(id), courier),
  };
}

export const rows = screens({
  IncomingOrderDetails({ orderId, restaurantId }, main) {
    const { router } = main;
    const ids = { orderId, restaurantId };
    const isFloorPlan = (route: Route): boolean => route.tag === "ServingLocations" && route.mode.tag === "Preview";
    return incomingOrderDetailsPage(
      {
        ...main,
        ...orderDeliveries(orderId, main),
        viewOrder: viewOrder(main),
        editOrder: (order) => routeLink(toURL({ tag: "EditOrder", ...order })),
        editInvoice: (mode) => router.navigateForward({ tag: "EditInvoice", ...ids, mode }),
        splitOrder() {
          const returnToServingLocations = isFloorPlan(router.parentRoute.read());
          router.navigateForward({ tag: "SplitOrder", ...ids, returnToServingLocations });
        },
        orderArchived() {
          const parent = router.parentRoute.read();
          router.navigateLateral(isFloorPlan(parent) ? parent : { tag: "CurrentOrders" });
        },
      },
      ids,
    );
  },
});
