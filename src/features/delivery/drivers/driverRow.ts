import "../delivery.css";
import { equal } from "../../../core/schema.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { combine, holdUniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { StaffId } from "../../../model/ids.ts";
import { deliveryPart, emptyDeliveryState } from "../../../stores/deliveryStore.ts";
import type { DeliveryState, DeliveryStore } from "../../../stores/deliveryStore.ts";
import { staticStatusIcon } from "../../../ui/status.ts";
import { DriverOverview } from "../trips.ts";
import { driverStateKind, driverStateLabel } from "./driverState.ts";
import { driverAvatar, driverLabel } from "./driverWidgets.ts";

/** The deliveries without the drivers' positions: those come every few seconds. */
export const unlocatedDeliveries = (store: Pick<DeliveryStore, "state">): Dynamic<DeliveryState> =>
  combine(
    deliveryPart("trips", store),
    deliveryPart("deliveryJobInfos", store),
    deliveryPart("drivers", store),
    (trips, deliveryJobInfos, drivers) => ({ ...emptyDeliveryState, trips, deliveryJobInfos, drivers }),
  );

export type Drivers = Dynamic<ReadonlyMap<StaffId, DriverOverview>>;

/** The driver of a row, who stays as he was while the row goes. */
export function driverOfRow(drivers: Drivers, id: StaffId): Dynamic<DriverOverview> {
  const first = drivers.read().get(id)!;
  return holdUniqDynBy(
    (a, b) => equal(DriverOverview, a, b),
    drivers.map((all) => all.get(id) ?? first),
  );
}

/** What he is doing, who he is and which trips wait for him. */
export const driverCells = (driver: Dynamic<DriverOverview>, showsPin?: Dynamic<boolean>): void =>
  dynWidgetWith(driver, (shown) => {
    if (shown.driverInfo.onDuty) staticStatusIcon(driverStateKind(shown), driverStateLabel(shown));
    driverAvatar(shown);
    driverLabel(shown, showsPin);
  });
