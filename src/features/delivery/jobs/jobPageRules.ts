import type { DeliveryJob, TripStatus } from "../../../model/delivery/deliveryJob.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";

/** What the page of a job shows, and what this person may do there. A job in no trip has no trip status. */
export function jobPageRules(
  { paymentDue, status: { tag } }: Pick<DeliveryJob, "paymentDue" | "status">,
  tripStatus: TripStatus | undefined,
  { isDispatcher, isDriver }: Pick<StaffInfo, "isDispatcher" | "isDriver">,
) {
  const isCancelled = tag === "Cancelled";
  const isTripOver = tripStatus === "Finished" || tripStatus === "Cancelled";
  const canComplete = tripStatus === "InProgress" && !isCancelled && (isDriver || isDispatcher);
  return {
    canAssign: (tripStatus === undefined || tripStatus === "New") && isDispatcher && !isCancelled,
    canCancel: tripStatus === undefined && isDispatcher && !isCancelled,
    canChangeNote: !isTripOver,
    canChangePayment: paymentDue !== 0 && !isTripOver,
    canComplete,
    canRepeat: isDispatcher && (isCancelled || (tag === "NotDelivered" && isTripOver)),
    /** The driver who stands at the door has it at the thumb. */
    isCompletedNext: canComplete && tag === "InDelivery" && isDriver,
    /** Somebody still has to go there. */
    isOpen: tag === "Awaiting" || tag === "InDelivery",
    isStatusShown: tripStatus === "InProgress" || isTripOver || isCancelled,
  };
}
export type JobPageRules = ReturnType<typeof jobPageRules>;
