/*
 * Draws the whole settings page in a browser around a test session, and checks which rows a person
 * gets and what pressing them does. Each test calls open, which lays the person's rights over the
 * test staff and hands back the spies and refs to look at. The backend is a handful of stubs whose
 * next answer a test can replace. Tests poll where an answer or a dialog comes later, and look at
 * once where a press takes effect directly.
 */
import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { newRef } from "../../fennic/ref.ts";
import { StaffId } from "../../model/ids.ts";
import type { DeliveryJobFilter } from "../../model/delivery/deliverySettings.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import type { PrintBackend } from "../../model/printing/hostPrinters.ts";
import type { StaffAuthorizationInfo } from "../../model/staff/sessionRequests.ts";
import { testRestaurant } from "../../model/staff/testStaff.fixture.ts";
import type { StaffChanges } from "../../model/staff/testStaff.fixture.ts";
import { buildPage, byId, find, pressId, soon, texts } from "../../ui/testPage.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import { settingsPage } from "./settingsPage.ts";
import type { SettingsEnv, SettingsState } from "./settingsPage.ts";

const restaurant = testRestaurant({ vekDeliveryEnabled: true, vekKdsEnabled: true, posEnabled: true });

const accounts: StaffAuthorizationInfo[] = [
  { id: StaffId(2), name: "Till 10", authorizationType: "SharedStaff" },
  { id: StaffId(1), name: "Till 9", authorizationType: "PersonalStaff" },
];

/**
 * The restaurant has delivery, kitchen display and till switched on, so a row that is missing from
 * the page is missing because of the person's rights.
 */
function open(staffInfo: StaffChanges, printBackend?: PrintBackend) {
  const connection = newRef<FiscalConnection | undefined>({ tag: "Dummy" });
  const deliveryJobFilter = newRef<DeliveryJobFilter>({ tag: "Today" });
  const trackEvent = vi.fn<SettingsEnv["trackEvent"]>();
  const networkError = vi.fn<SettingsEnv["networkError"]>();
  const openMessageBox = vi.fn<SettingsEnv["openMessageBox"]>();
  const setStaffType = vi.fn<Backend["setStaffType"]>(async () => ({ ok: true, value: undefined }));
  const getStaffList = vi.fn<Backend["getStaffList"]>(async () => ({ ok: true, value: { accounts } }));
  // The first load of the staff list fails, so an admin has to press the retry button before any
  // names appear; later loads succeed.
  getStaffList.mockResolvedValueOnce({ ok: false, error: "offline" });
  // Filled in by deviceSections while buildPage draws the page, which is why open can return it
  // right afterwards.
  let state: SettingsState | undefined;
  // All four PIN calls answer 42, which the page shows as 042.
  const pin = () => Promise.resolve({ ok: true, value: 42 } as const);
  const session = testSession({
    staffInfo: { restaurants: [restaurant], ...staffInfo },
    trackEvent,
    networkError,
    openMessageBox,
    deliveryJobFilter,
    backend: {
      getMyPIN: pin,
      generateMyPIN: pin,
      getStaffPIN: pin,
      generateStaffPIN: pin,
      getStaffList,
      setStaffType,
    },
    device: { getDeviceInfo: () => ({ ...idleDevice.getDeviceInfo(), manufacturer: "Acme", model: "T1" }) },
    fiscalizationSettings: { connection },
  });
  const env: SettingsEnv = {
    ...session,
    config: { appVersion: "20240101", platform: "Android", securityPolicy: "play" },
    print: { legacyPrintSettings: { printBackend: newRef(printBackend) } },
    editKdsSettings() {},
    deviceSections: (given) => void (state = given),
  };
  buildPage(() => settingsPage(env));
  return {
    connection,
    filter: deliveryJobFilter,
    networkError,
    openMessageBox,
    trackEvent,
    setStaffType,
    state: state!,
  };
}
/**
 * Ids in page order without their prefix: "Settings." has nine characters. Rows without an id,
 * such as the restaurants, don't appear, nor does appVersion, which lacks the prefix.
 */
const rows = (): readonly string[] =>
  Array.from(document.querySelectorAll('[data-field-id^="Settings."]'), (row) =>
    row.getAttribute("data-field-id")!.slice(9),
  );

const developmentFeatures = ["Settlements"] as const;
// The kitchen row needs Kds_Access on top of the restaurant's flags, and the delivery rows need a
// driver or dispatcher. A shared account loses editPin even with the development feature.
test.each<[string, StaffChanges, readonly string[]]>([
  ["somebody without rights", {}, ["logout"]],
  ["a personal account", { developmentFeatures }, ["editPin", "logout"]],
  ["a shared account", { developmentFeatures, isSharedAccount: true }, ["logout"]],
  ["a cook", { permissions: ["Kds_Access"] }, ["logout", "kds"]],
  ["a driver", { isDriver: true }, ["logout", "Delivery.filter"]],
  ["a dispatcher", { isDispatcher: true }, ["logout", "Delivery.filter", "Delivery.autoTrips"]],
])("%s finds what is theirs", (_, rights, expected) => {
  open(rights);
  expect(rows()).toEqual(expected);
});

test("every fifth click on the version counts; the first five show the magic options", () => {
  const { trackEvent, connection } = open({});
  expect(texts("p").slice(-3)).toEqual([
    "App version\n20240101 (play, Android)",
    "Device info\nAcme T1",
    "Terminal Id\n12",
  ]);
  // Clicks 1 to 4 leave the page as it was. The fifth adds the section, without forceUpgrade,
  // because this session offers no performUpgrade.
  for (let i = 0; i < 4; i++) pressId("appVersion");
  expect(rows()).toEqual(["logout"]);
  pressId("appVersion");
  expect(rows()).toEqual(["logout", "simulatedReceiptPrinter", "checkForUpgrade"]);
  // Clicks 6 to 10 reach the second multiple of five, so the event is tracked twice in all.
  for (let i = 0; i < 5; i++) pressId("appVersion");
  expect(trackEvent.mock.calls).toEqual([
    ["vek:enableMagic", []],
    ["vek:enableMagic", []],
  ]);
  // The connection starts as Dummy, so it is emptied first; otherwise the check below would hold
  // without the press.
  connection.write(undefined);
  pressId("Settings.simulatedReceiptPrinter");
  expect(connection.read()).toEqual({ tag: "Dummy" });
});

test("the fiscal printer stays while other things are printed on it", () => {
  const used = open({}, { tag: "FiscalPrinter" });
  // Removal is refused while printBackend is FiscalPrinter, and the Dummy connection stays. With
  // WebPrint, the same call empties the ref.
  used.state.updateConnection(undefined);
  expect(used.connection.read()).toEqual({ tag: "Dummy" });
  expect(used.openMessageBox.mock.calls).toMatchObject([[{ title: "Cannot remove fiscal printer" }]]);
  const free = open({}, { tag: "WebPrint" });
  free.state.updateConnection(undefined);
  expect(free.connection.read()).toBeUndefined();
});

test("a choice counts once it is confirmed", async () => {
  const { filter } = open({ isDriver: true });
  pressId("Settings.Delivery.filter");
  await expect.poll(() => document.querySelectorAll("input[type=radio]")).toHaveLength(4);
  // The second radio button is the last 24 hours. Picking it changes the dialog alone; the ref is
  // written on submit.
  document.querySelectorAll<HTMLElement>("input[type=radio]")[1]!.click();
  expect(filter.read()).toEqual({ tag: "Today" });
  pressId("SelectDialog.submit");
  expect(filter.read()).toEqual({ tag: "LastHours", contents: 24 });
  expect(byId("Settings.Delivery.filter").textContent).toContain("Last 24 hour(s)");
});

test("an admin sees colleagues' PINs, and turns their accounts into shared ones", async () => {
  const { networkError, setStaffType } = open({ isAdmin: true, developmentFeatures });
  const names = (): readonly string[] => texts('[data-field-id="Settings.staffAuthorization"] .mdc-list-item__text');
  await soon(() => find(".u-text-center button").click());
  // The backend gives Till 10 before Till 9. Natural order puts 9 first, where plain text order
  // would put 10 first.
  await expect.poll(names).toEqual(["Till 9", "Till 10"]);
  // Both rows share this id. The press reaches Till 9, the personal account, which has a PIN to
  // show.
  pressId("Settings.staffAuthorization");
  await expect.poll(() => texts(".m-code")).toEqual(["042"]);
  pressId("Settings.convertToSharedAccount");
  expect(setStaffType).not.toHaveBeenCalled();
  // Applies to the next call alone, so the second attempt gets the default answer and succeeds.
  setStaffType.mockResolvedValueOnce({ ok: false, error: "offline" });
  pressId("Settings.convertToSharedAccount.accept");
  await expect.poll(() => networkError).toHaveBeenCalledWith("offline");
  expect(texts(".m-code")).toEqual(["042"]); // nothing has changed, and staff can try again
  pressId("Settings.convertToSharedAccount");
  pressId("Settings.convertToSharedAccount.accept");
  // Index 1 is the second attempt. It asks for the opposite of the present type of Till 9, whose
  // staff id is 1.
  expect(setStaffType.mock.calls[1]![0]).toMatchObject({ staffId: 1, authorizationType: "SharedStaff" });
  await expect.poll(() => document.querySelector(".mdc-dialog")).toBeNull();
});
