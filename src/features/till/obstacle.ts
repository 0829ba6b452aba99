import type { PlainKey } from "../../i18n/keys.ts";
import { editObstacle, splitObstacle } from "../../model/orders/changeObstacles.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { liveOrder } from "../../stores/orderById.ts";
import { jobsOfOrder, jobTripId } from "../delivery/jobs.ts";
import type { Session } from "../session.ts";

type ObstacleEnv = Pick<Session, "deliveryStore" | "orderStore" | "staffInfo">;

/** Why an order that has been loaded can't be edited or split, or can't any more. */
export function obstacleTo(action: "edit" | "split", env: ObstacleEnv, loaded: OrderInfo): PlainKey | undefined {
  const { deliveryStore, staffInfo } = env;
  function obstacleOf(order: OrderInfo): PlainKey | undefined {
    if (action === "split") return splitObstacle(order);
    const { deliveryJobInfos, trips } = deliveryStore.state.read();
    const carriers = jobsOfOrder(order.id, deliveryJobInfos).flatMap(({ deliveryJob }) => jobTripId(deliveryJob) ?? []);
    return editObstacle(
      order,
      staffInfo,
      carriers.map((id) => trips.get(id)?.status),
    );
  }
  const live = liveOrder(env, loaded.id).read(); // may also lag behind what was loaded
  return obstacleOf(loaded) ?? (live && obstacleOf(live));
}
