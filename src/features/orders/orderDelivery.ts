import type { DeliveryStatus, TripRef, TripStatus } from "../../model/delivery/deliveryJob.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import type { DeliveryJobId } from "../../model/ids.ts";

/** A delivery job made for the order, and how the trip stands that carries it. */
export interface OrderDeliveryStatus {
  readonly deliveryJobId: DeliveryJobId;
  readonly deliveryJobStatus: DeliveryStatus;
  readonly tripRef: TripRef | undefined;
  readonly tripStatus: TripStatus | undefined;
  readonly openDeliveryJob: () => void;
}

export interface OrderCourier {
  /** What the courier service tells of the order. */
  readonly mExternalCourierJob: ExternalCourierJob | undefined;
  /** The delivery job that an outside courier could take. */
  readonly mDeliveryJobId: DeliveryJobId | undefined;
  /** The courier's job to which that delivery job refers already. */
  readonly mExternalCourierJobId: number | undefined;
}
