import { expect, test } from "vitest";
import { runWidgetInSlot } from "../fennic/dom/mount.ts";
import { newRef } from "../fennic/ref.ts";
import { settingsNavigationItem, settingsSection, settingsStatusItem, settingsSwitchItem } from "./settingsItems.ts";
import type { Status } from "./status.ts";

test("a touch anywhere on a row flips its switch or opens its page; a mark stands while there is a status", () => {
  const [sounds, status, opened] = [newRef(true), newRef<Status | undefined>(undefined), newRef(0)];
  const [, end] = runWidgetInSlot(document.body, () =>
    settingsSection("Notifications", () => {
      settingsSwitchItem({ title: "Sounds", secondary: "Ring", value: sounds });
      settingsNavigationItem({ id: "Printer.add", title: "Add", run: () => opened.modify((count) => count + 1) });
      settingsStatusItem({ title: "Relay", secondary: sounds.dynamic.map(String), status: status.dynamic });
    }),
  );
  document.querySelector("label")!.click();
  document.querySelector<HTMLElement>('[data-field-id="Settings.Printer.add"]')!.click();
  expect([sounds.read(), opened.read()]).toEqual([false, 1]);
  expect(document.body.textContent).toContain("Relayfalse");
  const marks = (): number => document.querySelectorAll(".status--error").length;
  expect(marks()).toBe(0);
  status.write("StatusError");
  expect(marks()).toBe(1);
  end();
});
