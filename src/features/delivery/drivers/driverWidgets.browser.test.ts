import { expect, test, vi } from "vitest";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { DeliveryJobFilter } from "../../../model/delivery/deliverySettings.ts";
import { StaffId } from "../../../model/ids.ts";
import { build, byId, dialogOpened, find, pressId, soon, texts } from "../../../ui/testPage.fixture.ts";
import { changed, noon, testDeliveries, testDeliveryStore, testDriver, testLocation } from "../deliveries.fixture.ts";
import { jobFilterControl } from "../filterControl.ts";
import { driversOverview } from "../trips.ts";
import { chooseDriverDialog, driverAvatar, driverLabel } from "./driverWidgets.ts";

test("a driver's name, with how far his trips are", () => {
  const [ola, jan] = [...driversOverview(testDeliveries).values()];
  build(() => {
    driverAvatar(jan!);
    driverLabel(jan!, constDyn(true));
    driverLabel(ola!);
  });
  expect(texts(".avatar")).toEqual(["JM"]);
  expect(texts(".driver-label__trips")).toEqual(["Trip 3 (2/3)", "Trip 2"]);
  expect(texts(".driver-label__name .material-icons")).toHaveLength(1);
});

/** Opens the dialog with this driver chosen. */
async function open(withNone: boolean, driver?: StaffId) {
  const deliveryStore = testDeliveryStore();
  const assign = vi.fn<(driver: StaffId | undefined) => void>();
  build(() => chooseDriverDialog({ deliveryStore, withNone, assign }))(driver);
  await dialogOpened();
  return { deliveryStore, assign };
}
const rows = (): readonly string[] => texts("[role='dialog'] li label");
const submit = (): HTMLElement => byId("ChooseDriverDialog.submit");

test("the driver who was picked stays, whatever arrives meanwhile", async () => {
  const { assign, deliveryStore } = await open(false);
  expect(rows()).toEqual(["Ola Nowak\nTrip 2", "Jan Maria Kowalski\nTrip 3 (2/3)"]);
  expect(submit()).toBeDisabled();
  find("#dialog-drivers-list-radios-1").click();
  const label = find("[role='dialog'] li:nth-of-type(2) label").firstElementChild;
  deliveryStore.syncWith(changed({ driverLocations: [testLocation(2, noon)] }));
  expect(find("[role='dialog'] li:nth-of-type(2) label").firstElementChild).toBe(label); // not built anew under the finger
  deliveryStore.syncWith(changed({ drivers: [testDriver(3, { name: "Ewa" })] }));
  expect(rows()).toHaveLength(3);
  submit().click();
  expect(assign.mock.calls).toEqual([[2]]);
});

test("a driver can be taken off a trip, but one who has gone off duty can't be sent", async () => {
  const { assign, deliveryStore } = await open(true, StaffId(1));
  expect([rows()[0], texts("[role='dialog'] li:has(:checked)")]).toEqual(["None", ["Ola Nowak\nTrip 2"]]);
  deliveryStore.syncWith(changed({ drivers: [testDriver(1, { onDuty: false })] }));
  expect(submit()).toBeDisabled();
  find("#dialog-drivers-list-radios-0").click();
  submit().click();
  expect(assign.mock.calls).toEqual([[undefined]]);
});

test("the display filter says what it shows and can be changed", async () => {
  const filter = newRef<DeliveryJobFilter>({ tag: "Today" });
  build(() => jobFilterControl(filter));
  expect(texts("p")).toEqual(["Display range of finished deliveries and trips:\nOnly today. Change"]);
  find("p a").click();
  await soon(() => find("[role='dialog'] li:last-of-type input").click());
  pressId("SelectDialog.submit");
  expect(filter.read()).toEqual({ tag: "HideCompleted" });
});
