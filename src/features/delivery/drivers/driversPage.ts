import "../delivery.css";
import { sortWithStable } from "../../../core/arrays.ts";
import { array, equal } from "../../../core/schema.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../../fennic/dom/keyedList.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, holdUniqDyn, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { StaffId } from "../../../model/ids.ts";
import { formatPhoneNumber } from "../../../model/orders/phoneNumber.ts";
import { deliveryPart } from "../../../stores/deliveryStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { ariaLabel } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton } from "../../../ui/buttons.ts";
import { container, listColSwitch, listGroupSubheader, mainContent, plainDiv, section } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconPhone, iconWifi, iconWifiOff } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import { dialPhoneNumber } from "../../../ui/link.ts";
import { defaultToolbar, pageWithToolbarAndMap } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { mdcSwitch } from "../../../ui/switch.ts";
import type { Session } from "../../session.ts";
import { driversOverview, isLocationFresh } from "../trips.ts";
import { driverDuty } from "./driverDuty.ts";
import { driverCells, driverOfRow, unlocatedDeliveries } from "./driverRow.ts";
import type { Drivers } from "./driverRow.ts";

type OfSession =
  | "backend"
  | "country"
  | "currentTime"
  | "deliveryStore"
  | "globalInfo"
  | "logAnalytics"
  | "networkError";
interface DriversEnv extends Pick<Session, OfSession> {}

interface Group {
  readonly onDuty: boolean;
  readonly title: PlainKey;
  readonly icon: Icon;
}
const groups: readonly Group[] = [
  { onDuty: true, title: "delivery.drivers.onDuty", icon: iconWifi },
  { onDuty: false, title: "delivery.drivers.offDuty", icon: iconWifiOff },
];

function driverRow(env: DriversEnv, drivers: Drivers, id: StaffId): void {
  const { country, currentTime, deliveryStore, logAnalytics } = env;
  const driver = driverOfRow(drivers, id);
  const isSeen = combine(
    driver,
    deliveryPart("driverLocations", deliveryStore),
    currentTime,
    ({ driverInfo }, locations, now) => driverInfo.onDuty && isLocationFresh(locations.get(id)?.location, now),
  );
  driverCells(driver, isSeen);

  const isDriving = driver.map(({ awaitingTrips }) => awaitingTrips.some(({ trip }) => trip.status === "InProgress"));
  const name = `${driver.read().driverInfo.name}: ${translateText("delivery.drivers.onDuty")}`;
  listColSwitch([ariaLabel(name)], () => mdcSwitch(uniqDyn(isDriving), driverDuty(env, id)));

  dynWidgetWith(holdUniqDyn(driver.map(({ driverInfo }) => driverInfo.phoneNumber)), (phone) => {
    if (phone === undefined) return;
    const call = withFieldId("Drivers.call", () => {
      logAnalytics("drivers_callphone");
      dialPhoneNumber(phone);
    });
    plainDiv([withClass("driver-row__call")], () =>
      mdcButton(call, { icons: leadingIcon(iconPhone) }, () => text(formatPhoneNumber(country, phone))),
    );
  });
}

function driverGroup(env: DriversEnv, drivers: Drivers, { onDuty, title, icon }: Group): void {
  const ids = drivers.map((all) => {
    const members = [...all.values()].filter(({ driverInfo }) => driverInfo.onDuty === onDuty);
    return sortWithStable(({ driverInfo }) => driverInfo.name, members).map(({ driverInfo }) => driverInfo.staffId);
  });
  whenDyn(
    ids.map(({ length }) => length > 0),
    () => {
      listGroupSubheader(() => {
        iconWith([withClass("md-18 u-va-middle")], icon);
        text(` ${translateText(title)}`);
      });
      section(() =>
        keyedList({
          tag: "ul",
          props: [withClass("mdc-list list drivers")],
          items: uniqDynBy((a, b) => equal(array(StaffId), a, b), ids),
          keyOf: (id) => id,
          render: (_, id) => ({
            tag: "li",
            props: [withClass("mdc-list-item list__item driver-row")],
            body: () => driverRow(env, drivers, id),
          }),
        }),
      );
    },
  );
}

/** Who is on duty, what each is doing, and how to reach him. */
export function driversPage(env: DriversEnv): PageLayout {
  const drivers = unlocatedDeliveries(env.deliveryStore).map(driversOverview);
  return pageWithToolbarAndMap({
    toolbar: { ...defaultToolbar(env.globalInfo), title: constDyn(translateText("delivery.navigation.drivers")) },
    body: () =>
      mainContent([withClass("background")], () =>
        container([withClass("delivery-page")], () => groups.forEach((group) => driverGroup(env, drivers, group))),
      ),
  });
}
