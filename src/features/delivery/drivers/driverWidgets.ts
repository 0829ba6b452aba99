import "../delivery.css";
import { array, equal, optional } from "../../../core/schema.ts";
import { newChoiceRef } from "../../../fennic/choiceRef.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWithUniq, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { choiceFieldWithLabels } from "../../../form/fieldOperations.ts";
import { mdcRadioList } from "../../../form/mdcRadio.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { StaffId } from "../../../model/ids.ts";
import type { DeliveryStore } from "../../../stores/deliveryStore.ts";
import { ariaHidden } from "../../../ui/attributes.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import { avatar, listCol, plainDiv, listColMain } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconLocationOn } from "../../../ui/icons.ts";
import { nameInitials } from "../jobTexts.ts";
import { driversOnDuty, TripProgress } from "../trips.ts";
import type { DriverOverview } from "../trips.ts";

export const driverAvatar = ({ driverInfo: { name } }: DriverOverview): void =>
  listCol([ariaHidden], () => avatar(nameInitials(name), name));

/** "Trip 7 (2/5)"; the numbers only once the driver is on the way. */
function tripLine({ trip, finishedJobs, totalJobs }: TripProgress): string {
  const name = translateWith("delivery.trips.name", { id: `${trip.displayedId}` });
  return trip.status === "InProgress" ? `${name} (${finishedJobs}/${totalJobs})` : name;
}

/** The driver's name with the trips that wait for him. The pin says that one sees him on the map. */
export const driverLabel = (
  { driverInfo, awaitingTrips }: Pick<DriverOverview, "driverInfo" | "awaitingTrips">,
  showsPin: Dynamic<boolean> = constDyn(false),
): void =>
  listColMain([withClass("driver-label")], () => {
    plainDiv([withClass("driver-label__name")], () => {
      text(driverInfo.name);
      whenDyn(showsPin, () => iconWith([withClass("md-18 u-va-middle")], iconLocationOn));
    });
    if (awaitingTrips.length === 0) return;
    el("ul", [withClass("driver-label__trips")], () =>
      awaitingTrips.forEach((trip) => el("li", [], () => text(tripLine(trip)))),
    );
  });

const noneLabel = (): void => listColMain(() => text(translateText("_common.generic.none")));

interface ChooseDriver {
  readonly deliveryStore: Pick<DeliveryStore, "state">;
  /** Whether one may also choose that nobody drives. */
  readonly withNone: boolean;
  /** Whether there is still something to drive: somebody else may take it while the dialog is open. */
  readonly isNeeded?: Dynamic<boolean>;
  readonly assign: (driver: StaffId | undefined) => void;
}

/** What the label of a driver shows. Positions, which come every few seconds, are no part of it. */
const sameLabel = (a: DriverOverview | undefined, b: DriverOverview | undefined): boolean =>
  a?.driverInfo.name === b?.driverInfo.name && equal(optional(array(TripProgress)), a?.awaitingTrips, b?.awaitingTrips);

/** Made with the page; the returned function lets somebody choose among the drivers on duty, beginning with the given one. */
export function chooseDriverDialog({ deliveryStore, withNone, isNeeded = constDyn(true), assign }: ChooseDriver) {
  const open = makeDialog(({ driver }: { readonly driver: StaffId | undefined }, close) => {
    const onDuty = deliveryStore.state.map(driversOnDuty);
    const ids = onDuty.map((drivers) => drivers.map(({ driverInfo }) => driverInfo.staffId));
    const offered = uniqDynBy<readonly (StaffId | undefined)[]>(
      (a, b) => equal(array(optional(StaffId)), a, b),
      ids.map((drivers) => (withNone ? [undefined, ...drivers] : drivers)),
    );
    const choice = newChoiceRef(optional(StaffId), offered, driver);
    const chosen = choice.currentChoice;
    function label(id: StaffId | undefined): void {
      if (id === undefined) return noneLabel();
      const overview = onDuty.map((drivers) => drivers.find(({ driverInfo }) => driverInfo.staffId === id));
      dynWidgetWithUniq(sameLabel, overview, (shown) => shown && driverLabel(shown));
    }
    const dialog = {
      title: translateText("views.delivery.tripDetails.driverDialog.title"),
      submit() {
        assign(chosen.read());
        close();
      },
      close,
      testId: "ChooseDriverDialog",
      confirm: translateText("views.delivery.tripDetails.driverDialog.assign"),
      canSubmit: combine(offered, chosen.dynamic, isNeeded, (drivers, one, needed) => needed && drivers.includes(one)),
    };
    formDialog(dialog, () =>
      mdcRadioList({
        field: choiceFieldWithLabels(choice, (id) => `${id ?? ""}`, optional(StaffId)),
        groupName: "dialog-drivers-list-radios",
        testId: "ChooseDriverDialog",
        props: [withClass("dialog-options list-auto-height list-auto-height--slim")],
        renderLabel: label,
      }),
    );
  });
  return (driver: StaffId | undefined): void => open({ driver });
}
