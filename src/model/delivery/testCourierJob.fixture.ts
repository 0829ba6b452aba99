import { UTCTime } from "../../core/utcTime.ts";
import { OrderId, RestaurantId } from "../ids.ts";
import type { ExternalCourierInfo, ExternalCourierJob } from "./externalCourier.ts";

/** For tests: an outside courier who has accepted. */
export const testCourierJob = (info: Partial<ExternalCourierInfo> = {}): ExternalCourierJob => ({
  courier: {
    tag: "Unknown",
    info: {
      cancellable: "CancellableWithFee",
      currency: undefined,
      eta: undefined,
      etaUTC: UTCTime("2024-03-05T12:00Z"),
      externalId: undefined,
      price: undefined,
      providerName: "Rider",
      state: { tag: "Accepted" },
      ...info,
    },
  },
  id: 8,
  isAccepted: (info.state?.tag ?? "Accepted") === "Accepted",
  orderId: OrderId(1),
  restaurantId: RestaurantId(42),
  scheduledTime: UTCTime("2024-03-05T12:00Z"),
});
