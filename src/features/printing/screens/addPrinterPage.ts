/*
 * Lets staff pick a kind of printer, or one that the device has found, and hands the pick to the
 * callbacks in the environment. Without a `printerType` the tiles are the kinds that the device
 * supports; with `System` or `Bluetooth` they are the printers found. All three lists end in
 * `choices`, which runs the picked tile's own action. Bluetooth needs a permission first, and
 * where it is denied the page offers the fix, if there is one.
 */
import "../printing.css";
import { onCleanup } from "../../../core/environment.ts";
import { isConfigurationIssuePresent } from "../../../device/deviceSetup.ts";
import type { DeviceSetup } from "../../../device/deviceSetup.ts";
import type { BluetoothSerial, MobileDevice } from "../../../device/mobileDevice.ts";
import { asyncRequestEach, requestResult } from "../../../fennic/asyncRequest.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, dynWidgetWithUniq, refreshDynOn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn, forEachDyn, holdLastJustDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { leftmost, newRootEvent, subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { BluetoothDeviceInfo, DesktopPrinterInfo } from "../../../model/printing/hostPrinters.ts";
import type { PrinterType } from "../../../model/printing/printer.ts";
import { contentGutter, loadingIndicator, plainSpan, pageColumn } from "../../../ui/elements.ts";
import { emptyMessageCentered, emptyState } from "../../../ui/emptyState.ts";
import { icon } from "../../../ui/icon.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { makeTile, tilesGrid } from "../../../ui/tiles.ts";
import type { Session } from "../../session.ts";
import { bluetoothDeviceName, printerTypeIcon, printerTypeLabel } from "../settings/printerKinds.ts";

interface AddPrinterPageEnv extends Pick<Session, "globalInfo" | "timer"> {
  readonly device: Pick<MobileDevice, "listPrinters" | "onResume" | "supportedPrinters"> &
    Parameters<typeof isConfigurationIssuePresent>[0] & { readonly bluetooth: Pick<BluetoothSerial, "list"> };
  /**
   * `fixIssue` may give nothing; then the page tells of the problem without a button.
   */
  readonly deviceSetup: Pick<DeviceSetup, "configurationChangedEvent" | "fixIssue" | "verifyIssues">;
  /** Absent: staff choose it here. */
  readonly printerType: PrinterType | undefined;
  /**
   * For a kind alone; the two below get a printer that the device has found.
   */
  readonly addPrinter: (type: PrinterType) => void;
  readonly addBluetoothPrinter: (printer: BluetoothDeviceInfo) => void;
  readonly addSystemPrinter: (printer: DesktopPrinterInfo) => void;
}

interface Choice {
  readonly type: PrinterType;
  readonly label: string;
  readonly tooltip: string;
  /** Behind "AddPrinter.", how outside test drivers find it. */
  readonly testId?: string;
  readonly run: () => void;
}
function choices(all: readonly Choice[]): void {
  // `undefined` until a tile is picked, and for that nothing is run.
  const chosen = newRef<Choice | undefined>(undefined);
  const tiles = all.map((choice) =>
    makeTile({
      value: choice,
      tooltip: choice.tooltip,
      testId: choice.testId && `AddPrinter.${choice.testId}`,
      widget: () =>
        plainSpan([withClass("printer-tile")], () => {
          icon(printerTypeIcon(choice.type));
          plainSpan(() => text(choice.label));
        }),
    }),
  );
  contentGutter(() => tilesGrid(constDyn(tiles), chosen, [withClass("tilesgrid--wide_columns")]));
  forEachDyn((choice) => choice?.run(), chosen.dynamic);
}

const noPrinters = (secondaryText: string): void =>
  emptyMessageCentered({ primaryText: translateText("views.settings.printing.noPrintersFound"), secondaryText });

const printerTypes = ({ device, addPrinter }: AddPrinterPageEnv): void =>
  choices(
    device.supportedPrinters.map((type) => {
      const label = printerTypeLabel(type);
      return { type, label, tooltip: label, testId: type, run: () => addPrinter(type) };
    }),
  );

/** While there is none, one that is plugged in appears by itself. */
function systemPrinters({ device, timer, addSystemPrinter }: AddPrinterPageEnv): void {
  const found = newRef(device.listPrinters());
  // Compares the old list with the new: two empty ones count as the same, so the message isn't
  // drawn anew at each look. Any other pair counts as different, even two equal lists.
  const areEmpty = (...lists: readonly (readonly unknown[])[]): boolean => lists.every(({ length }) => length === 0);
  dynWidgetWithUniq(areEmpty, found.dynamic, (printers) => {
    if (printers.length === 0) {
      // Only the empty view asks again, every 3 seconds; tiles once shown are not replaced while
      // staff choose.
      subscribeEvent(() => found.write(device.listPrinters()), tickEvery(timer, 3000));
      return noPrinters(translateText("views.settings.printing.noUsbPrintersFoundDescription"));
    }
    choices(
      printers.map((printer) => ({
        type: "System",
        label: printer.systemName,
        tooltip: printer.name,
        run: () => addSystemPrinter(printer),
      })),
    );
  });
}

/**
 * A denial is kept apart from an empty list, because staff can act on it.
 */
type Paired = "Denied" | readonly BluetoothDeviceInfo[];

/** The phone's paired devices, read again whenever staff may have changed something in the phone's settings. */
function pairedDevices({ device, deviceSetup }: AddPrinterPageEnv): Dynamic<Paired | undefined> {
  const resumed = newRootEvent<void>();
  // `onResume` gives back what ends the subscription, which must not outlive the page.
  onCleanup(device.onResume(resumed.fire));
  async function look(signal: AbortSignal): Promise<Paired> {
    // Checked before the listing, so that a missing permission isn't taken for a failure or for a
    // phone without printers.
    if (await isConfigurationIssuePresent(device, "BluetoothDevicesPermissionDenied", signal)) return "Denied";
    try {
      return await device.bluetooth.list(signal);
    } catch (error) {
      // A look that was given up isn't a failure: it must leave before anything is logged or the
      // setup is checked again.
      signal.throwIfAborted();
      console.error("[Print.Bluetooth] Unable to list devices", error);
      deviceSetup.verifyIssues();
      // Staff then see that no printers were found; the next resume or change of the setup looks
      // again.
      return [];
    }
  }
  const looks = refreshDynOn(() => look, leftmost([deviceSetup.configurationChangedEvent, resumed.event]));
  // While a new look runs the last result stays, so the tiles don't give way to the loading
  // indicator. `undefined` is there only before the first result.
  return holdLastJustDyn(asyncRequestEach(looks).map(requestResult));
}

function bluetoothPrinters(env: AddPrinterPageEnv): void {
  const paired = pairedDevices(env);
  const fix = env.deviceSetup.fixIssue("BluetoothDevicesPermissionDenied");
  // Starts the fix by itself when the denial first shows. Coming back from the phone's settings
  // leads to a new look; if that is denied too, `uniqDyn` sees `true` after `true` and holds it
  // back. Without it the fix would start over at each return.
  forEachDyn(
    (isDenied) => {
      if (isDenied) fix?.();
    },
    uniqDyn(paired.map((found) => found === "Denied")),
  );
  dynWidgetWith(paired, (found) => {
    if (found === undefined) return loadingIndicator("");
    if (found === "Denied") {
      return emptyState(fix && { text: translateText("androidSetup.fix"), action: fix }, () =>
        text(translateText("views.settings.printing.noPermissionToListBluetoothPrinters")),
      );
    }
    if (found.length === 0) {
      return noPrinters(translateText("views.settings.printing.noBluetoothPrintersFoundDescription"));
    }
    choices(
      found.map((printer) => {
        const label = bluetoothDeviceName(printer);
        const run = (): void => env.addBluetoothPrinter(printer);
        return { type: "Bluetooth", label, tooltip: printer.name ?? "", testId: `Bluetooth.${label}`, run };
      }),
    );
  });
}

function content(env: AddPrinterPageEnv): void {
  const { device, printerType } = env;
  if (printerType === undefined) return printerTypes(env);
  // Stands before the device is asked for printers of a kind it doesn't support; the page then has
  // only its title and toolbar.
  if (!device.supportedPrinters.includes(printerType)) return;
  if (printerType === "System") systemPrinters(env);
  else if (printerType === "Bluetooth") bluetoothPrinters(env);
}

/** The first step to a new printer: its kind, then the printer itself where the device can tell which there are. */
export function addPrinterPage(env: AddPrinterPageEnv): PageLayout {
  const { globalInfo, printerType } = env;
  const title = printerType
    ? printerTypeLabel(printerType)
    : translateText("views.settings.printing.selectPrinterType");
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(title) },
    body: () => pageColumn(() => content(env)),
  });
}
