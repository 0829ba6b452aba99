import { int, optional } from "../../../core/schema.ts";
import { startInBackground } from "../../../core/task.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { makeChoiceRef } from "../../../fennic/choiceRef.ts";
import { dynWidgetWith, unlessDyn, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { constDyn, holdUniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, untranslatedText } from "../../../i18n/texts.ts";
import { DesktopPrinterInfo, PrintBackend } from "../../../model/printing/hostPrinters.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { isFiscalPrinter } from "../../../printers/makes.ts";
import { testPrintout } from "../../../printers/testPrintout.ts";
import { valueDialog } from "../../../ui/selectDialog.ts";
import { settingsChoiceItem } from "../../../ui/settingsChoiceItem.ts";
import { settingsNavigationItem, settingsSection, settingsSwitchItem } from "../../../ui/settingsItems.ts";
import type { Session } from "../../session.ts";
import type { PrintService } from "../printService.ts";
import { legacyPrintBackendReady } from "../service/legacyPrintSettings.ts";
import type { LegacyPrintSettings } from "../service/legacyPrintSettings.ts";
import { printingManagementBanner } from "./banner.ts";
import { bluetoothPrinterDialog } from "./bluetoothDialog.ts";
import { numberOfCopiesDialog } from "./copiesDialog.ts";
import { bluetoothDeviceName } from "./printerKinds.ts";

interface LegacyPrintingEnv extends Pick<Session, "userStorage"> {
  readonly device: Pick<MobileDevice, "bluetooth" | "listPrinters">;
  readonly print: Pick<PrintService, "legacyPrintSettings" | "printReport">;
  readonly fiscalizationSettings: Pick<Session["fiscalizationSettings"], "connection">;
  readonly restaurants: readonly Pick<RestaurantInfo, "vekInvoicingEnabled">[];
  readonly navigateToHelp: () => void;
}

const backendLabels: { readonly [B in PrintBackend["tag"]]: PlainKey } = {
  BluetoothPrinter: "views.settings.printDriver.options.bluetooth",
  WebPrint: "views.settings.printDriver.options.web",
  ElectronPrint: "views.settings.printDriver.options.electron",
  FiscalPrinter: "views.settings.printDriver.options.fiscalPrinter",
};
const printBackendLabel = (backend: PrintBackend | undefined): string =>
  backend ? translateText(backendLabels[backend.tag]) : "";

const usesBackend = ({ printBackend }: LegacyPrintSettings, tag: PrintBackend["tag"]): Dynamic<boolean> =>
  printBackend.dynamic.map((backend) => backend?.tag === tag);

function backendItem({ fiscalizationSettings, print }: LegacyPrintingEnv): void {
  const { availableBackends, printBackend } = print.legacyPrintSettings;
  const printsDocuments = fiscalizationSettings.connection.dynamic.map(
    (connection) => connection !== undefined && isFiscalPrinter(connection),
  );
  dynWidgetWith(holdUniqDyn(printsDocuments), (hasFiscalPrinter) => {
    const options: readonly PrintBackend[] = [
      ...(hasFiscalPrinter ? [{ tag: "FiscalPrinter" } as const] : []),
      ...availableBackends,
    ];
    // Whoever prints on a fiscal printer that is gone must be able to change that, be it to the only way left.
    const isChoice = printBackend.dynamic.map(
      (chosen) => options.length > 1 || options.every(({ tag }) => tag !== chosen?.tag),
    );
    whenDyn(isChoice, () =>
      settingsChoiceItem({
        id: "Print.changeBackend",
        title: translateText("views.settings.printDriver.label"),
        value: printBackend,
        keys: optional(PrintBackend),
        options,
        display: printBackendLabel,
        dialogId: "PrintSettings.SelectDialog",
      }),
    );
  });
}

/** Lists the system's printers as they are when it opens. */
const desktopPrinterDialog = (
  device: Pick<MobileDevice, "listPrinters">,
  selected: Ref<DesktopPrinterInfo | undefined>,
): (() => void) =>
  valueDialog<DesktopPrinterInfo | undefined>({
    value: selected,
    keys: optional(DesktopPrinterInfo),
    options: () => [undefined, ...device.listPrinters()],
    display: (printer) => printer?.name ?? untranslatedText("Domyślna"),
    testId: "ChangeElectronPrinter.SelectDialog",
  });

function printerItems({ device, print }: LegacyPrintingEnv): void {
  const { selectedBluetoothPrinter, selectedElectronPrinter } = print.legacyPrintSettings;
  const title = translateText("views.settings.printer");
  const chooseBluetoothPrinter = bluetoothPrinterDialog(device.bluetooth, selectedBluetoothPrinter);
  whenDyn(usesBackend(print.legacyPrintSettings, "BluetoothPrinter"), () =>
    settingsNavigationItem({
      id: "Print.changeBluetoothPrinter",
      title,
      secondary: selectedBluetoothPrinter.dynamic.map((chosen) => (chosen ? bluetoothDeviceName(chosen) : "")),
      run: chooseBluetoothPrinter,
    }),
  );
  const chooseDesktopPrinter = desktopPrinterDialog(device, selectedElectronPrinter);
  whenDyn(usesBackend(print.legacyPrintSettings, "ElectronPrint"), () =>
    settingsNavigationItem({
      id: "Print.changeElectronPrinter",
      title,
      secondary: selectedElectronPrinter.dynamic.map((chosen) => chosen?.name ?? ""),
      run: chooseDesktopPrinter,
    }),
  );
}

const copyNumbers = constDyn([1, 2, 3, 4, 5]);
const copiesItem = (id: string, title: string, copies: Ref<number>): void =>
  settingsNavigationItem({
    id,
    title,
    secondary: copies.dynamic.map(String),
    run: numberOfCopiesDialog(makeChoiceRef(int, copyNumbers, copies)),
  });

/** What can be set once there is something to print on. */
function printingItems({ print, restaurants }: LegacyPrintingEnv): void {
  const { autoPrintAfterAccept, invoicesNumCopies, numCopies, printInvoices } = print.legacyPrintSettings;
  /** The browser's own dialog asks for the number of copies. */
  const unlessAsked = (item: () => void): void => unlessDyn(usesBackend(print.legacyPrintSettings, "WebPrint"), item);
  settingsSwitchItem({
    title: translateText("views.settings.autoPrint.label"),
    secondary: translateText("views.settings.autoPrint.description"),
    value: autoPrintAfterAccept,
  });
  unlessAsked(() =>
    copiesItem("Print.editNumberOfCopies", translateText("views.settings.orderNumberOfCopies"), numCopies),
  );
  settingsNavigationItem({
    id: "Print.test",
    title: translateText("views.settings.testPrintout"),
    run() {
      const report = { kind: "DriverAndTripReports", restaurants: undefined, ...testPrintout() } as const;
      startInBackground((signal) => print.printReport(report, signal));
    },
  });
  if (!restaurants.some(({ vekInvoicingEnabled }) => vekInvoicingEnabled)) return;
  settingsSwitchItem({
    title: translateText("views.settings.printing.printer.invoicesPrinter"),
    secondary: translateText("views.settings.printing.printer.invoicesPrinterDescription"),
    value: printInvoices,
  });
  whenDyn(printInvoices.dynamic, () =>
    unlessAsked(() =>
      copiesItem(
        "Print.editInvoiceNumberOfCopies",
        translateText("views.settings.invoicesNumberOfCopies"),
        invoicesNumCopies,
      ),
    ),
  );
}

/** This device's one way to print, for staff whose printers the backend doesn't keep. */
export const legacyPrintingSection = (env: LegacyPrintingEnv): void =>
  settingsSection(translateText("views.settings.section.printing"), () => {
    printingManagementBanner(env.userStorage, env.navigateToHelp);
    backendItem(env);
    printerItems(env);
    whenDyn(legacyPrintBackendReady(env.print.legacyPrintSettings), () => printingItems(env));
  });
