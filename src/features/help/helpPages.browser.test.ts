import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { newRef } from "../../fennic/ref.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import { buildPage, byId, find, texts } from "../../ui/testPage.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import { helpPage } from "./helpPage.ts";
import { reportErrorPage } from "./reportErrorPage.ts";
import type { ReportErrorEnv } from "./reportErrorPage.ts";

test("an assistant's name is shown as it is, not as markup", () => {
  const supportAdmin = { fullName: "<img src=x> & Sons", phone: "1", email: "a@b.example" };
  const env = { ...testSession({ staffInfo: { supportAdmin } }), goLicenses() {}, goReportError() {} };
  buildPage(() => helpPage(env));
  expect(texts("b")).toEqual(["<img src=x> & Sons"]);
  expect(find("a[target=_blank]").getAttribute("href")).toMatch(/\/pl\/ventarro-privacy-policy\/$/);
});

function openReport(exportLogs: () => Promise<string>) {
  const upgradeAvailable = newRef(true);
  const report = vi.fn<ReportErrorEnv["report"]>();
  const showMessage = vi.fn<ReportErrorEnv["showMessage"]>();
  const exit = vi.fn<() => void>();
  const upgradeStore = { ...emptyGlobalInfo.upgradeStore, upgradeAvailable: upgradeAvailable.dynamic };
  const session = testSession({ globalInfo: { upgradeStore }, showMessage });
  buildPage(() => reportErrorPage({ ...session, exit, exportLogs, report }));
  return { upgradeAvailable, report, showMessage, exit };
}
const tags = { source: "Ventarro report error page" };
const send = (): HTMLElement => byId("ReportError.send");

test("a note goes out on one line with the log, and the page closes", async () => {
  const { upgradeAvailable, report, showMessage, exit } = openReport(() => Promise.resolve("the log"));
  expect(texts("p")).toHaveLength(1);
  upgradeAvailable.write(false);
  expect(texts("p")).toHaveLength(0);
  await userEvent.fill(find("textarea"), "  \n ");
  expect(send().hasAttribute("disabled")).toBe(true);
  await userEvent.fill(find("textarea"), "No sound\nsince\nMonday");
  send().click();
  send().click();
  await expect.poll(() => exit).toHaveBeenCalledTimes(1);
  expect(report.mock.calls).toEqual([["No sound|since|Monday", "the log", tags]]);
  expect(showMessage.mock.calls[0]![0]).toMatch(/^Error has been reported/);
});

test("a note goes out even when the log can't be read, and stays on the page", async () => {
  const { report, showMessage, exit } = openReport(() => Promise.reject(new Error("disk full")));
  await userEvent.fill(find("textarea"), "No sound");
  send().click();
  await expect.poll(() => showMessage).toHaveBeenCalled();
  expect(report.mock.calls).toEqual([["No sound|<Problem reading log: disk full>", undefined, tags]]);
  expect(showMessage.mock.calls[0]![0]).toMatch(/^Problem reading log/);
  expect(exit).not.toHaveBeenCalled();
  expect(find("textarea")).toHaveProperty("value", "No sound");
});
