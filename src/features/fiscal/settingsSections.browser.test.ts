import { afterEach, expect, test, vi } from "vitest";
import { TZLabel } from "../../core/localDateTime.ts";
import { unexpected } from "../../core/standIn.fixture.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { hostGlobals } from "../../device/hostGlobals.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import type { BluetoothDeviceInfo } from "../../model/printing/hostPrinters.ts";
import type { PrinterForAccount } from "../../model/printing/printer.ts";
import { testPrinter } from "../../model/printing/testPrinter.fixture.ts";
import { testStaff } from "../../model/staff/testStaff.fixture.ts";
import { makes } from "../../printers/makes.ts";
import {
  build,
  complaints,
  dialogOpened,
  enter,
  find,
  inputOf,
  noDialog,
  pressId,
  texts,
} from "../../ui/testPage.fixture.ts";
import type { FiscalAction } from "./fiscalActions.ts";
import { fiscalSession } from "./fiscalSession.fixture.ts";
import { fiscalSettings } from "./settingsSections.ts";
import type { FiscalSettingsEnv } from "./settingsSections.ts";

afterEach(() => {
  delete hostGlobals.Socket;
});

const onBelt = { tag: "BluetoothPrinter", ident: "00:11" } as const;
const inKitchen = { tag: "VoucherNetworkPrinter", host: "10.0.0.9", port: 9100, charactersPerLine: 48 } as const;
const printers: readonly PrinterForAccount[] = [
  { printer: testPrinter(1, { name: "Kitchen", info: inKitchen }), operatedByThisTerminal: false },
  { printer: testPrinter(2, { name: "Belt", info: onBelt }), operatedByThisTerminal: true },
  { printer: testPrinter(3, { name: "Somebody's", info: onBelt }), operatedByThisTerminal: false },
  { printer: testPrinter(4, { name: "Office" }), operatedByThisTerminal: true },
];
const auth = { orgNip: "5260001246", vendorDeviceId: "t1", vendorId: "v" };

function open(device: FiscalConnection | undefined, change: Partial<FiscalSettingsEnv> = {}) {
  vi.spyOn(console, "log").mockReturnValue();
  const runs: FiscalAction[] = [];
  const settings = build(() => {
    const { fiscal, fiscalizationSettings } = fiscalSession(device);
    const run = (action: FiscalAction): void => void runs.push(action);
    fiscalSettings({
      config: { platform: "Android" },
      fiscal: { ...fiscal, posTaskCb: fiscal.posTaskCb.map((isThere) => isThere && run), wkfAuth: constDyn(auth) },
      fiscalizationEnabled: true,
      fiscalizationSettings,
      now: () => UTCTime("2025-03-10T23:30Z"),
      print: {
        filterPrinters: (isIn) => constDyn(printers.filter(isIn)),
        hasPrinterManagementFeature: true,
        legacyPrintSettings: { selectedBluetoothPrinter: newRef<BluetoothDeviceInfo | undefined>(undefined) },
      },
      staffInfo: testStaff({ developmentFeatures: ["WKF"] }),
      tz: TZLabel("Europe/Warsaw"),
      updateConnection: fiscalizationSettings.connection.write.bind(fiscalizationSettings.connection),
      ...change,
    });
    return fiscalizationSettings;
  });
  return { runs, connection: settings.connection, triggers: settings.cashDrawerOpenTriggers };
}
const rows = (): readonly string[] =>
  Array.from(document.querySelectorAll("[data-field-id^='Settings.Fiscalization.']"), (row) =>
    row.getAttribute("data-field-id")!.slice("Settings.Fiscalization.".length),
  );
const field = (name: string): HTMLInputElement => inputOf(`FiscalPrinter.${name}`);
const type = (name: string, value: string): void => enter(field(name), value);
const chooseFamily = (place: number): void =>
  document.querySelectorAll<HTMLElement>("input[type=radio]")[place]!.click();

const posnet = { tag: "POSNET", host: "10.0.0.7", port: 7000, cashDrawerEnabled: true } as const;
const register = { tag: "WKF", host: "localhost", port: 5897, auth, nonFiscalPrinter: undefined } as const;
const common = ["edit", "testConnection", "printDailyReport"];
test.each<[string, FiscalConnection | undefined, readonly string[]]>([
  ["POSNET", posnet, ["edit", "testConnection", "cancelCurrentTransaction", "printDailyReport", "cashDrawer"]],
  ["Elzab without a drawer", { ...posnet, tag: "ElZab", cashDrawerEnabled: undefined }, common],
  ["a virtual register", register, common],
  ["nothing, on a host that could reach a printer", undefined, ["edit"]],
])("what can be done with %s", (_, device, expected) => {
  hostGlobals.Socket = unexpected("Socket");
  open(device);
  expect(rows()).toEqual(expected);
});

test("where no printer can be reached there is nothing to set", () => {
  open(undefined);
  expect(rows()).toEqual([]);
});

test("the daily report is that of the restaurant's day", async () => {
  const { runs } = open({ ...posnet, tag: "Novitus" });
  pressId("Settings.Fiscalization.printDailyReport");
  const sent: string[] = [];
  const link = { send: async (text: string) => void sent.push(text), receive: async () => "", updateStatus() {} };
  const novitus = (await runs[0]!.tasks())(await makes.Novitus.load());
  const device = {
    address: "",
    connect: <T>(task: (one: never) => Promise<T>) => task(link as never),
    updateStatus() {},
  };
  await novitus(device, new AbortController().signal);
  expect(sent).toEqual([expect.stringContaining('typ="dobowy" data="2025-03-11"')]);
});

test("another family brings its port; what can't be right isn't saved", async () => {
  const { connection } = open(posnet);
  expect(texts(".mdc-list-item__secondary-text")[0]).toBe("POSNET: 10.0.0.7:7000");
  pressId("Settings.Fiscalization.edit");
  await dialogOpened();
  expect([field("host").value, field("port").value]).toEqual(["10.0.0.7", "7000"]);
  chooseFamily(1);
  expect(field("port").value).toBe("6001");
  type("host", " ");
  type("port", "65536");
  pressId("FiscalPrinter.submit");
  expect(complaints()).toEqual(["Fill in", "Provide a number"]);
  type("host", "10.0.0.8 ");
  type("port", "65535");
  pressId("FiscalPrinter.submit");
  await noDialog();
  expect(connection.read()).toEqual({ tag: "Novitus", host: "10.0.0.8", port: 65_535, cashDrawerEnabled: true });
  pressId("Settings.Fiscalization.edit");
  await dialogOpened();
  pressId("FiscalPrinter.disconnect");
  expect(connection.read()).toBeUndefined();
});

test("a virtual register is on this device, and prints on a printer that this terminal reaches", async () => {
  const { connection } = open({ tag: "Dummy" });
  expect(texts(".mdc-list-item__secondary-text")[0]).toBe("Simulation");
  pressId("Settings.Fiscalization.edit");
  await dialogOpened();
  expect([field("host").value, field("port").value]).toEqual(["", "6666"]);
  chooseFamily(3);
  const select = find("[role=dialog] select") as HTMLSelectElement;
  expect(Array.from(select.options, ({ text }) => text)).toEqual(["None", "Kitchen", "Belt"]);
  select.selectedIndex = 2;
  select.dispatchEvent(new Event("change"));
  pressId("FiscalPrinter.submit");
  const nonFiscalPrinter = { tag: "ManagedEscPosPrinterRef", contents: 2 };
  expect(connection.read()).toEqual({ ...register, nonFiscalPrinter });
  await noDialog();
  pressId("Settings.Fiscalization.edit");
  await dialogOpened();
  expect((find("[role=dialog] select") as HTMLSelectElement).selectedOptions[0]?.text).toBe("Belt");
});

test("the drawer opens when staff want it to, or never", async () => {
  const { triggers } = open(posnet);
  const shown = () => texts("[data-field-id='Settings.Fiscalization.cashDrawer'] .mdc-list-item__secondary-text")[0];
  expect(shown()).toBe("After the receipt is printed");
  for (const [boxes, expected] of [
    ["input", ["OrderArchivedTrigger", "ButtonClickedTrigger"]],
    ["input:checked", []],
  ] as const) {
    pressId("Settings.Fiscalization.cashDrawer");
    await dialogOpened();
    document.querySelectorAll<HTMLElement>(`[role=dialog] ${boxes}`).forEach((box) => box.click());
    pressId("DrawerTrigger.save");
    await noDialog();
    expect(triggers.read().map(({ tag }) => tag)).toEqual(expected);
  }
  expect(shown()).toBe("Never");
});
