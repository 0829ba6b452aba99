import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { issueSet } from "../device/configurationIssues.ts";
import type { ConfigurationIssue } from "../device/configurationIssues.ts";
import { newRef } from "../fennic/ref.ts";
import { build, find, pressId, texts } from "../ui/testPage.fixture.ts";
import { deviceSetupDialog, deviceSetupDialogState } from "./deviceSetupDialog.ts";
import { upgradeDialog } from "./upgradeDialog.ts";

const isOpen = (): boolean => document.querySelector(".mdc-dialog--open:not(.mdc-dialog--opening)") !== null;
const opened = () => expect.poll(isOpen).toBe(true);
const closed = () => expect.poll(() => document.querySelector(".mdc-dialog--open, .has-dialog")).toBeNull();

const issues = (): readonly string[] => texts("li .mdc-list-item__text");

function openSetup() {
  const currentIssues = newRef(issueSet());
  const fixed = vi.fn<(issue: ConfigurationIssue) => void>();
  const fixIssue = (issue: ConfigurationIssue) => (issue === "PowerSaveModeEnabled" ? undefined : () => fixed(issue));
  build(() => deviceSetupDialog(deviceSetupDialogState({ currentIssues, fixIssue })));
  const find = (...issues: ConfigurationIssue[]): void => currentIssues.write(issueSet(issues));
  return { find, fixed };
}

test("the dialog comes with new issues, stays away when put off, and goes with the last one", async () => {
  const { find: found } = openSetup();
  expect(isOpen()).toBe(false);
  found("ShowOnLockScreenDenied", "PowerSaveModeEnabled");
  await opened();
  expect(issues()).toEqual(["Device is in battery saving mode", "Show on lock screen is disabled"]);
  expect(texts("li button")).toEqual(["Fix"]);
  pressId("DeviceSetup.remindLater");
  await closed();
  found("PowerSaveModeEnabled", "ShowOnLockScreenDenied");
  expect(isOpen()).toBe(false);
  found("PowerSaveModeEnabled");
  await opened();
  found();
  await closed();
});

test("a position is asked for only after the disclosure; leaving it leads back to the list", async () => {
  const { find: found, fixed } = openSetup();
  found("LocationPermissionDenied", "ReadCallLogDenied");
  await opened();
  pressId("DeviceSetup.fix.ReadCallLogDenied");
  pressId("DeviceSetup.fix.LocationPermissionDenied");
  expect(fixed.mock.calls).toEqual([["ReadCallLogDenied"]]);
  pressId("DeviceSetup.reject");
  expect(issues()).toHaveLength(2);
  pressId("DeviceSetup.fix.LocationPermissionDenied");
  await userEvent.keyboard("{Escape}");
  await closed();
  found("ReadCallLogDenied");
  await opened();
  expect(issues()).toHaveLength(1);
  found("LocationPermissionDenied");
  pressId("DeviceSetup.fix.LocationPermissionDenied");
  pressId("DeviceSetup.accept");
  expect(fixed.mock.calls).toEqual([["ReadCallLogDenied"], ["LocationPermissionDenied"]]);
  expect(issues()).toHaveLength(1);
});

test("a download can be hidden; its failure shows all the same", async () => {
  const isShown = newRef(false);
  const progress = newRef(42);
  const error = newRef<string | undefined>(undefined);
  build(() => upgradeDialog({ isShown, progress: progress.dynamic, error: error.dynamic }));
  isShown.write(true);
  await opened();
  expect(find(".mdc-dialog__content").innerText).toContain("42.0%");
  progress.write(62.5);
  expect(find(".mdc-dialog__content").innerText).toContain("62.5%");
  pressId("UpgradeDialog.close");
  await expect.poll(() => isShown.read()).toBe(false);
  error.write("No space");
  isShown.write(true);
  await opened();
  expect(texts(".mdc-dialog__title, .mdc-dialog__content")).toEqual(["Application update failed", "No space"]);
});
