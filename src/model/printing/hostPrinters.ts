import { optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

const printBackend = sum({ WebPrint: [], BluetoothPrinter: [], ElectronPrint: [], FiscalPrinter: [] });
/** The host's own way to print, for staff whose printers the backend doesn't manage. */
export type PrintBackend = SumOf<typeof printBackend>;
export const PrintBackend: Schema<PrintBackend> = printBackend;

const bluetoothDeviceInfo = record({ address: string, name: optional(string) });
export interface BluetoothDeviceInfo extends TypeOf<typeof bluetoothDeviceInfo> {}
export const BluetoothDeviceInfo: Schema<BluetoothDeviceInfo> = bluetoothDeviceInfo;

const desktopPrinterInfo = record({ name: string, systemName: string });
/** A printer of the operating system: the name that people see, and the one the system knows it by. */
export interface DesktopPrinterInfo extends TypeOf<typeof desktopPrinterInfo> {}
export const DesktopPrinterInfo: Schema<DesktopPrinterInfo> = desktopPrinterInfo;
