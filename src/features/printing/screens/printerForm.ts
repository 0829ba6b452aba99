/*
 * Holds the form for a printer and what its buttons do: store the entered fields, or print a test
 * page with them before they are stored. Starting values depend on the kind of printer, and the
 * form has a variant with its own checks for each kind. Saving edits a printer that is still
 * listed and adds it otherwise, then watches the list so that a lost answer doesn't lead to a
 * duplicate. Testing picks the transport by the same tag and turns each failure into advice for
 * staff.
 */
import type { Backend } from "../../../backend/backend.ts";
import type { Result } from "../../../core/result.ts";
import { equal, int, record, string } from "../../../core/schema.ts";
import type { Schema, TypeOf } from "../../../core/schema.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { formField } from "../../../form/field.ts";
import type { FieldOptions } from "../../../form/field.ts";
import { selectOption } from "../../../form/fieldOperations.ts";
import { makeForm } from "../../../form/form.ts";
import { recordForm } from "../../../form/recordForm.ts";
import { requireNonEmptyText, validateRange } from "../../../form/validations.ts";
import { validDyn } from "../../../form/value.ts";
import { variantForm } from "../../../form/variantForm.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import type { PrinterId } from "../../../model/ids.ts";
import type { BluetoothDeviceInfo, DesktopPrinterInfo } from "../../../model/printing/hostPrinters.ts";
import { PrinterInfo } from "../../../model/printing/printer.ts";
import type { PrinterProtocol } from "../../../model/printing/printer.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import { cp852Encoding } from "../../../printers/escPos/escPos.ts";
import { fiscalConnectionOf, isFiscalPrinter, makes, makesWith } from "../../../printers/makes.ts";
import type { FiscalPrinterConnection } from "../../../printers/makes.ts";
import { testPrintout } from "../../../printers/testPrintout.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import type { Session } from "../../session.ts";
import {
  desktopPrintOnSystemPrinter,
  printEscPosOverTcp,
  printOnBluetoothEscPosPrinter,
} from "../dispatch/printDocument.ts";
import type { PrintService } from "../printService.ts";
import { bluetoothDeviceName } from "../settings/printerKinds.ts";
import { tryPrinter, withDetails } from "../settings/tryPrinter.ts";
import { editPrinter } from "./printerChange.ts";

/**
 * Just the part of a printer that this form owns. Restaurants and printables are left out, so
 * saving the form can't overwrite them.
 */
const printerFields = record({ copies: int, info: PrinterInfo, name: string });
/** What staff enter of a printer. */
export interface PrinterFields extends TypeOf<typeof printerFields> {}
/**
 * Type and schema share a name; the schema is also what a saved printer is compared by further
 * down.
 */
export const PrinterFields: Schema<PrinterFields> = printerFields;

// Where the form of a new printer starts

export const newSystemPrinter = ({ name, systemName }: DesktopPrinterInfo): PrinterFields => ({
  name,
  copies: 1,
  info: { tag: "SystemPrinter", ident: systemName },
});
export const newBluetoothPrinter = (device: BluetoothDeviceInfo): PrinterFields => ({
  name: bluetoothDeviceName(device),
  copies: 1,
  info: { tag: "BluetoothPrinter", ident: device.address },
});
/**
 * The empty host fails the check for required text, so staff have to enter one. The other values
 * are within their ranges, with 32 characters at the lower end.
 */
export const newNetworkPrinter: PrinterFields = {
  name: "",
  copies: 1,
  info: { tag: "VoucherNetworkPrinter", host: "", port: 9100, charactersPerLine: 32 },
};
/** Most likely the fiscal printer that this terminal has already. */
export function newFiscalPrinter(connection: FiscalConnection | undefined): PrinterFields {
  const tag = "FiscalNetworkPrinter";
  // Other kinds of fiscal connection have no host and port to take over, so they start from a
  // blank form, as no connection does.
  if (!connection || !isFiscalPrinter(connection)) {
    return { name: "", copies: 1, info: { tag, host: "", port: 1, protocol: "Posnet" } };
  }
  // The connection's tag does double duty: it becomes the suggested name and is the key under
  // which the protocol is found.
  const { tag: name, host, port } = connection;
  return { name, copies: 1, info: { tag, host, port, protocol: makes[name].protocol } };
}

// The form

/** Keyboards of phones leave a blank behind a text. */
const requiredText: FieldOptions<string> = {
  normalize: constDyn((entered) => entered.trim()),
  validations: [requireNonEmptyText],
};
const between = (min: number, max: number): FieldOptions<number> => ({ validations: [validateRange({ min, max })] });
/**
 * Both network variants use these checks, so they agree on what a valid address is.
 */
const networkAddress = { host: requiredText, port: between(1, 65535) };

/**
 * The variants bear the tags of PrinterInfo and the fields mirror those that staff enter.
 * Identifiers of USB and Bluetooth printers get no checks below, as they come from a device that
 * was found.
 */
const printerForm = recordForm({
  copies: formField<number>(),
  info: variantForm({
    BluetoothPrinter: recordForm({ ident: formField<string>() }),
    FiscalNetworkPrinter: recordForm({
      host: formField<string>(),
      port: formField<number>(),
      protocol: formField<PrinterProtocol>(),
    }),
    SystemPrinter: recordForm({ ident: formField<string>() }),
    VoucherNetworkPrinter: recordForm({
      charactersPerLine: formField<number>(),
      host: formField<string>(),
      port: formField<number>(),
    }),
  }),
  name: formField<string>(),
});
/** It has no values yet. */
export const newPrinterForm = () =>
  makeForm(["PrinterForm"], printerForm, {
    copies: between(1, 10),
    info: {
      FiscalNetworkPrinter: {
        ...networkAddress,
        protocol: {
          options: validDyn(
            makesWith("protocol").map((make) => selectOption(makes[make].protocol, makes[make].protocol)),
          ),
        },
      },
      VoucherNetworkPrinter: { ...networkAddress, charactersPerLine: between(32, 128) },
    },
    name: requiredText,
  });
export type PrinterForm = ReturnType<typeof newPrinterForm>;

// What it does

/** How fiscal printers are tried, which speak protocols of their own. */
interface FiscalPrinterTrials {
  /** Shows in a dialog how it goes. */
  readonly testConnection: (connection: FiscalPrinterConnection) => void;
  /** Prints once. A refusal says what staff can do, and what the printer has answered. */
  readonly printNonFiscal: (
    connection: FiscalPrinterConnection,
    document: readonly PrintCommand[],
    signal: AbortSignal,
  ) => Promise<Result<unknown, { readonly message: string; readonly error: string }>>;
}

type OfSession = "accountId" | "globalInfo" | "networkError" | "openMessageBox" | "showMessage" | "timer";
export interface PrinterFormEnv extends Pick<Session, OfSession> {
  readonly backend: Pick<Backend, "addPrinter" | "editPrinter" | "getPrintersForAccount">;
  readonly device: Pick<MobileDevice, "bluetooth" | "printSilent" | "supportedPrinters">;
  readonly print: Pick<PrintService, "changePrinter" | "filterPrinters" | "lookupPrinter" | "performPrinterSync">;
  readonly fiscalPrinters: FiscalPrinterTrials;
  /** Absent for a new printer, whose form starts with the `initial` fields. */
  readonly printerId: PrinterId | undefined;
  readonly initial: PrinterFields | undefined;
  /** Goes on to the printer's page. */
  readonly saved: (id: PrinterId) => void;
  readonly exit: () => void;
}

/** Changes the printer, or adds it, also when it has been deleted elsewhere. */
async function storePrinter(
  env: PrinterFormEnv,
  fields: PrinterFields,
  signal: AbortSignal,
): Promise<Result<PrinterId, string>> {
  const { accountId, backend, print, printerId } = env;
  // Asks the list at the time of saving. An id whose printer is gone falls through to adding, and
  // the result then carries the new id.
  if (printerId !== undefined && print.lookupPrinter(printerId).read()) {
    // The fields go over the newest record, so copies, info and name are replaced and everything
    // else stays. The id is passed separately because in the form's own environment it may be
    // undefined.
    const edited = await editPrinter({ ...env, printerId }, (printer) => ({ ...printer, ...fields }));
    return edited.ok ? { ok: true, value: printerId } : edited;
  }
  const { copies, info: printerInfo, name } = fields;
  return backend.addPrinter({ accountId, copies, name, printerInfo }, signal);
}

export function savePrinter(env: PrinterFormEnv): Call<PrinterFields> {
  const { networkError, print, saved, showMessage } = env;
  // The ids as they were before saving. They tell a printer that this save has added from an older
  // one with equal fields.
  const known = new Set(
    print
      .filterPrinters(() => true)
      .read()
      .map(({ printer }) => printer.id),
  );
  // Finishes by the answer or by the effect. With ids 1 and 2 known, a new printer 3 with the
  // entered copies, info and name counts as the saved one, even if the answer was lost. An edit
  // keeps its known id and so depends on the answer.
  return newCall(
    async (fields, signal) => {
      const answer = await storePrinter(env, fields, signal);
      print.performPrinterSync(); // also after a failure: it may have been added, or be deleted elsewhere
      return answer;
    },
    {
      tell: networkError,
      // Else staff add it a second time, and every order comes out twice.
      effect: (fields) =>
        print
          .filterPrinters(({ printer }) => !known.has(printer.id) && equal(PrinterFields, printer, fields))
          .map(([added]) => added?.printer.id),
      follow: () => showMessage(translateText("views.settings.printing.savePrinterSuccess")),
      done: saved,
    },
  );
}

/**
 * Keyed by every tag, so a new kind of printer doesn't compile without advice of its own.
 */
const advice: { readonly [T in PrinterInfo["tag"]]: PlainKey } = {
  BluetoothPrinter: "print.messages.checkBluetoothPrinterConnection",
  FiscalNetworkPrinter: "print.messages.checkPrinterOn",
  SystemPrinter: "views.settings.printing.noUsbPrintersFoundDescription",
  VoucherNetworkPrinter: "print.messages.checkNetworkPrinterConnection",
};

/** Gives what a printer says against it that has words of its own. */
async function printTestPage(
  { device, fiscalPrinters }: PrinterFormEnv,
  info: PrinterInfo,
  signal: AbortSignal,
): Promise<string | undefined> {
  const { document } = testPrintout();
  // One copy whatever the form says, since a single page is enough for a test.
  const job = { document, copies: 1, encoding: cp852Encoding };
  switch (info.tag) {
    case "BluetoothPrinter":
      await printOnBluetoothEscPosPrinter({ bluetooth: device.bluetooth, address: info.ident }, job, signal);
      break;
    case "FiscalNetworkPrinter": {
      // A refusal comes back as a value and isn't thrown, which keeps the printer's own
      // explanation. The other kinds report trouble by throwing, and the caller adds the general
      // advice.
      const printed = await fiscalPrinters.printNonFiscal(fiscalConnectionOf(info), document, signal);
      if (!printed.ok) return withDetails(printed.error.message, printed.error.error);
      break;
    }
    case "SystemPrinter":
      // The identifier of a system printer is the name under which the desktop knows it.
      await desktopPrintOnSystemPrinter(device, { ...job, printerName: info.ident }, signal);
      break;
    case "VoucherNetworkPrinter":
      await printEscPosOverTcp(info, job, signal);
  }
  return undefined;
}

/** Prints a test page on the printer as it is entered, saved or not. */
export const testPrinter = (env: PrinterFormEnv): Call<PrinterInfo> =>
  newCall(
    async (info, signal) => {
      env.showMessage(translateText("print.printing"));
      // The signal handed to the printing is the one that tryPrinter gives, not the call's own, so
      // printing stops when tryPrinter says so.
      const printed = await tryPrinter((running) => printTestPage(env, info, running), signal);
      // Three outcomes meet here. Undefined means that the page was printed, a string is a fiscal
      // printer's refusal and is shown as it is, and a failed attempt gets the advice for its kind
      // together with the error.
      const problem = printed.ok ? printed.value : withDetails(translateText(advice[info.tag]), printed.error);
      return problem === undefined ? { ok: true, value: undefined } : { ok: false, error: problem };
    },
    {
      // Opens a box instead of a passing message, so that staff can read the advice while they
      // look after the printer.
      tell(message) {
        const title = translateText("views.settings.printing.testPrintout.failed");
        env.openMessageBox(simpleMessage({ title, message }));
      },
    },
  );
