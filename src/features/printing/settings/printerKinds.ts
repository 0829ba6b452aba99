import type { MobileDevice } from "../../../device/mobileDevice.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { BluetoothDeviceInfo } from "../../../model/printing/hostPrinters.ts";
import type { PrinterInfo, PrinterType } from "../../../model/printing/printer.ts";
import { iconBluetooth, iconReceiptLong, iconUsb, iconVoucherPrinter } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";

interface PrinterKind {
  readonly icon: Icon;
  readonly label: PlainKey;
  readonly info: PrinterInfo["tag"];
}
const kinds: { readonly [T in PrinterType]: PrinterKind } = {
  FiscalNetwork: {
    icon: iconReceiptLong,
    label: "views.settings.printing.printer.fiscalNetwork",
    info: "FiscalNetworkPrinter",
  },
  VoucherNetwork: {
    icon: iconVoucherPrinter,
    label: "views.settings.printing.printer.voucherNetwork",
    info: "VoucherNetworkPrinter",
  },
  System: { icon: iconUsb, label: "views.settings.printing.printer.system", info: "SystemPrinter" },
  Bluetooth: { icon: iconBluetooth, label: "views.settings.printing.printer.bluetooth", info: "BluetoothPrinter" },
};
const typesByInfo = new Map(Object.entries(kinds).map(([type, { info }]) => [info, type as PrinterType]));

export const printerTypeOf = ({ tag }: Pick<PrinterInfo, "tag">): PrinterType => typesByInfo.get(tag)!;
export const printerTypeIcon = (type: PrinterType): Icon => kinds[type].icon;
export const printerTypeLabel = (type: PrinterType): string => translateText(kinds[type].label);

/** Whether this device can reach such a printer: only then can it take it over, or try it. */
export const canOperate = (
  { supportedPrinters }: Pick<MobileDevice, "supportedPrinters">,
  info: Pick<PrinterInfo, "tag">,
): boolean => supportedPrinters.includes(printerTypeOf(info));

export const bluetoothDeviceName = ({ name, address }: BluetoothDeviceInfo): string => name || address;
