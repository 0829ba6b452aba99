import { optional, record, sum, text } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

const printBackend = sum({ WebPrint: [], BluetoothPrinter: [], ElectronPrint: [], FiscalPrinter: [] });
/** The host's own way to print, for staff whose printers the backend doesn't manage. */
export type PrintBackend = SumOf<typeof printBackend>;
export const PrintBackend: Schema<PrintBackend> = printBackend;

const bluetoothDeviceInfo = record({ address: text, name: optional(text) });
export interface BluetoothDeviceInfo extends TypeOf<typeof bluetoothDeviceInfo> {}
export const BluetoothDeviceInfo: Schema<BluetoothDeviceInfo> = bluetoothDeviceInfo;

const desktopPrinterInfo = record({ name: text, systemName: text });
/** A printer of the operating system: the name that people see, and the one the system knows it by. */
export interface DesktopPrinterInfo extends TypeOf<typeof desktopPrinterInfo> {}
export const DesktopPrinterInfo: Schema<DesktopPrinterInfo> = desktopPrinterInfo;
