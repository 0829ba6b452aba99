import "./driverDuty.css";
import { locationTrackingStatus } from "../../../device/deviceSetup.ts";
import { dynText, el } from "../../../fennic/dom/builder.ts";
import { dynAttr, withClass } from "../../../fennic/dom/props.ts";
import { combine, dynChanges, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef, Ref } from "../../../fennic/ref.ts";
import { checkboxInput, fieldWithId } from "../../../form/fieldOperations.ts";
import { mdcSwitchField } from "../../../form/mdcCheckbox.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { StaffId } from "../../../model/ids.ts";
import { deliveryPart } from "../../../stores/deliveryStore.ts";
import { ariaHidden } from "../../../ui/attributes.ts";
import { statusBadge } from "../../../ui/status.ts";
import type { Status } from "../../../ui/status.ts";
import type { Session } from "../../session.ts";
import { deliveryCommand } from "../deliveryCommands.ts";
import { isOnTrip } from "../trips.ts";

type DutyEnv = Pick<Session, "backend" | "deliveryStore" | "networkError">;

/**
 * Whether a driver is on duty, for a switch: it shows what has been asked for until that is decided, then what holds. Only
 * what somebody asks for here is sent: terminals that follow each other mustn't echo.
 */
export function driverDuty(env: DutyEnv, driverId: StaffId): Ref<boolean> {
  const drivers = deliveryPart("drivers", env.deliveryStore);
  const held = drivers.map((all) => all.get(driverId)?.onDuty ?? false);
  const wish = newRef<boolean | undefined>(undefined);
  const shown = uniqDyn(combine(wish.dynamic, held, (wished, holds) => wished ?? holds));
  const change = deliveryCommand(env, "changeDriverStatus", {
    done() {
      if (held.read() === wish.read()) forget();
    },
    failed: forget,
  });
  function forget(): void {
    if (wish.read() !== undefined && !change.isRunning.read()) wish.write(undefined);
  }
  subscribeEvent(forget, dynChanges(drivers)); // live data may bring the change only after the answer
  return new Ref(shown, (f) => {
    const before = shown.read();
    const onDuty = f(before);
    if (onDuty === before) return;
    wish.write(onDuty);
    change.run({ driverId, onDuty });
  });
}

interface DriverDutyEnv extends DutyEnv, Pick<Session, "deviceSetup" | "staffInfo"> {
  /** Whether the label can be read. */
  readonly isMenuOpen: Dynamic<boolean>;
}

/** The entry of the menu with which drivers go on and off duty. It tells whether the restaurant sees where they are. */
export function driverDutyEntry({ deviceSetup, isMenuOpen, staffInfo: { staffId }, ...env }: DriverDutyEnv): void {
  const duty = driverDuty(env, staffId);
  const isDisabled = combine(
    deliveryPart("drivers", env.deliveryStore),
    deliveryPart("trips", env.deliveryStore),
    (drivers, trips) => !drivers.has(staffId) || isOnTrip(staffId, trips),
  );
  const label = duty.dynamic.map((onDuty) =>
    translateText(onDuty ? "delivery.drivers.status.onDuty" : "delivery.drivers.status.offDuty"),
  );
  const status = combine(duty.dynamic, locationTrackingStatus(deviceSetup), (onDuty, isTracked): Status => {
    if (!onDuty) return "StatusMuted";
    return isTracked ? "StatusSuccess" : "StatusError";
  });
  const input = checkboxInput(duty);
  function onChange(onDuty: boolean): void {
    if (onDuty) deviceSetup.verifyIssues();
    input.onChange(onDuty);
  }
  const title = combine(isMenuOpen, label, (isOpen, shown) => (isOpen ? shown : ""));
  el("label", [withClass("mdc-list-item navigation-item driver-duty"), dynAttr("title", title)], () => {
    el("span", [withClass("mdc-list-item__graphic navigation-item__icon driver-duty__status"), ariaHidden], () =>
      statusBadge(status, label),
    );
    el("span", [withClass("mdc-list-item__text")], () => dynText(label));
    el("span", [withClass("mdc-list-item__meta")], () =>
      mdcSwitchField({
        field: fieldWithId("Navigation.DriverStatus.toggle", { ...input, onChange }),
        disabled: uniqDyn(isDisabled),
      }),
    );
  });
}
