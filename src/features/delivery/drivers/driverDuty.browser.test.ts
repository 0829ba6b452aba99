import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { issueSet } from "../../../device/configurationIssues.ts";
import { newRef } from "../../../fennic/ref.ts";
import { StaffId } from "../../../model/ids.ts";
import { build, find, inputOf, texts } from "../../../ui/testPage.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import { changed, deliveryState, testDriver, testTrip } from "../deliveries.fixture.ts";
import { deliverySession, driver, lost, succeeded } from "../deliveryPages.fixture.ts";
import { driverDutyEntry } from "./driverDuty.ts";

const ola = StaffId(1);
const offDuty = testDriver(ola, { onDuty: false });
const onDuty = testDriver(ola);

function open(drivers = [offDuty]) {
  const session = deliverySession(driver, deliveryState({ drivers }));
  const currentIssues = newRef(issueSet());
  const isMenuOpen = newRef(true);
  const { deviceSetup } = testSession({ deviceSetup: { currentIssues, verifyIssues: session.hears("verify") } });
  build(() => driverDutyEntry({ ...session, deviceSetup, isMenuOpen: isMenuOpen.dynamic }));
  return { ...session, currentIssues, isMenuOpen };
}
const toggle = (): HTMLInputElement => inputOf("Navigation.DriverStatus.toggle");
const dot = (): string => /status--(\w+)/.exec(find(".driver-duty .status").className)![1]!;
const shown = (): readonly unknown[] => [texts(".mdc-list-item__text")[0], toggle().checked, dot()];

test("a driver goes on duty with a touch anywhere on the entry, and sees whether the device gives his position", async () => {
  const { currentIssues, heard, isMenuOpen, test: answers } = open();
  expect(shown()).toEqual(["Off duty", false, "muted"]);
  answers.answer = () => succeeded(changed({ drivers: [onDuty] }));
  await userEvent.click(find(".mdc-list-item__text"));
  expect(heard).toEqual([["verify"], ["changeDriverStatus", { driverId: ola, onDuty: true }]]);
  expect(shown()).toEqual(["On duty", true, "success"]);
  currentIssues.write(issueSet(["LocationPermissionDenied"]));
  expect(shown()).toEqual(["On duty", true, "error"]);
  expect(find(".driver-duty").title).toBe("On duty");
  isMenuOpen.write(false);
  expect(find(".driver-duty").title).toBe("");
});

test("what others decide shows and isn't sent back; a failed change goes back", async () => {
  const { deliveryStore, heard, test: answers } = open();
  deliveryStore.syncWith(changed({ drivers: [onDuty] }));
  expect([shown()[1], heard]).toEqual([true, []]);
  answers.answer = () => lost;
  toggle().click();
  expect(shown()[1]).toBe(false);
  await expect.poll(() => shown()[1]).toBe(true);
  expect(heard.at(-1)).toEqual(["networkError", "offline"]);
});

test("where the live data bring the change only after the answer, the switch doesn't jump back meanwhile", async () => {
  const { deliveryStore, heard, test: answers } = open();
  let answer = (): void => {};
  answers.answer = () => new Promise((resolve) => (answer = () => resolve(succeeded())));
  toggle().click();
  answer();
  await expect.poll(() => deliveryStore.updates).toHaveLength(1);
  await new Promise(requestAnimationFrame);
  expect(shown()[1]).toBe(true);
  deliveryStore.syncWith(changed({ drivers: [onDuty] }));
  deliveryStore.syncWith(changed({ drivers: [offDuty] }));
  expect([shown()[1], heard.length]).toEqual([false, 2]);
});

test("nobody goes off duty on a trip, or on duty where he isn't known", () => {
  const { deliveryStore } = open([]);
  expect(toggle()).toBeDisabled();
  deliveryStore.syncWith(changed({ drivers: [onDuty] }));
  expect(toggle()).toBeEnabled();
  deliveryStore.syncWith(changed({ trips: [testTrip(12, { driverId: ola, status: "InProgress" })] }));
  expect(toggle()).toBeDisabled();
});
