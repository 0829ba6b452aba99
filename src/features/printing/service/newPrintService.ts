import type { Backend } from "../../../backend/backend.ts";
import { backendClock } from "../../../backend/backendClock.ts";
import { exposeDebugAction } from "../../../core/pageHooks.ts";
import type { Storage } from "../../../core/storage.ts";
import { startInBackground } from "../../../core/task.ts";
import type { Timer } from "../../../core/timer.ts";
import type { TrackEvent } from "../../../core/timeTrace.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { newWindowDuty } from "../../../device/windowLocks.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import type { PrinterId, RestaurantId } from "../../../model/ids.ts";
import { orderTitle } from "../../../model/orders/orderTexts.ts";
import type { OrderChange } from "../../../model/owedKinds.ts";
import type { PrinterForAccount } from "../../../model/printing/printer.ts";
import { hasDevelopmentFeature } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import type { MenuStore } from "../../../stores/menuStore.ts";
import type { AllOwedWork } from "../../../stores/owedWork.ts";
import type { ServingLocationsStore } from "../../../stores/servingLocationsStore.ts";
import type { Session } from "../../session.ts";
import { printTicketWithLegacySettings, printWithLegacySettings } from "../dispatch/legacyPrinting.ts";
import type { LegacyPrintEnv } from "../dispatch/legacyPrinting.ts";
import { printOnManagedPrinter, printOnManagedPrinters, printPart } from "../dispatch/managedPrinters.ts";
import type { ManagedPrintEnv } from "../dispatch/managedPrinters.ts";
import type { PrintProgress } from "../dispatch/printDocument.ts";
import { ShownError, showPrintingFailed, showUntilRead, timeToRead } from "../dispatch/printErrors.ts";
import type { OpenMessageBox, ShowFailure } from "../dispatch/printErrors.ts";
import { startExternallyConfirmedOrdersPrintTask } from "../order/externallyConfirmed.ts";
import type { ExternallyConfirmedEnv } from "../order/externallyConfirmed.ts";
import { printOrderOnManagedPrinters, printoutConfig, withoutCancelledLines } from "../order/printOrder.ts";
import type { OrderPrintEnv } from "../order/printOrder.ts";
import { loadOrderPrintout } from "../printoutParts.ts";
import type { OrderPrintRequest, PrintService } from "../printService.ts";
import { startRemotePrintJobListeners } from "../printers/printJobListener.ts";
import { filterPrinters, lookupAccountPrinter, lookupPrinter, newPrinterStore } from "../printers/printerStore.ts";
import type { PrinterStore } from "../printers/printerStore.ts";
import { isDueSoon } from "../shouldPrintOrderNow.ts";
import { legacyPrintBackendReady, loadLegacyPrintSettings } from "./legacyPrintSettings.ts";
import { printReportOnManagedPrinters } from "./printReport.ts";

interface PrintServiceEnv {
  readonly device: MobileDevice;
  readonly backend: Backend;
  readonly staffInfo: StaffInfo;
  readonly userStorage: Storage;
  readonly owedWork: Pick<AllOwedWork, "orderChanges">;
  readonly orderStore: ExternallyConfirmedEnv["orderStore"];
  readonly menuStore: Pick<MenuStore, "menusFull" | "syncNow">;
  readonly servingLocationsStore: Pick<ServingLocationsStore, "servingLocations">;
  readonly timer: Timer;
  readonly trackEvent: TrackEvent;
  readonly fiscalizationSettings: Pick<Session["fiscalizationSettings"], "connection">;
  readonly showFailure: ShowFailure;
  readonly openMessageBox: OpenMessageBox;
}

type PrintEnv = ManagedPrintEnv & LegacyPrintEnv;
interface Shared {
  readonly env: PrintEnv;
  readonly staffInfo: StaffInfo;
  readonly printerStore: PrinterStore;
  readonly orderEnv: (request: OrderPrintRequest) => OrderPrintEnv;
}
type Printing = Pick<
  PrintService,
  "printOrder" | "printOrderChange" | "printReport" | "printInvoice" | "autoPrint" | "voucherPrintersAvailable"
> & { readonly printsInvoices: (id: RestaurantId) => Dynamic<boolean> };

/** On the printers that the backend keeps for the account. */
function managedPrinting({ env, printerStore, orderEnv }: Shared): Printing {
  const { printers, whenLoaded } = printerStore;
  async function print(request: OrderPrintRequest, change: OrderChange, signal: AbortSignal): Promise<void> {
    try {
      await whenLoaded(signal);
      await printOrderOnManagedPrinters(orderEnv(request), printers, change, signal);
    } catch (error) {
      console.error(error);
      if (error instanceof ShownError) showPrintingFailed(env.showFailure, error); // a box has named the order
      else showPrintingFailed(orderEnv(request).showFailure, error, orderTitle(change.order));
      await timeToRead(request.parts, signal);
    }
  }
  const invoicePrinters = (id: RestaurantId, all: readonly PrinterForAccount[]) =>
    all
      .filter(({ printer }) => printer.restaurants?.includes(id))
      .map((printerForAccount) => ({
        printerForAccount,
        copies: printerForAccount.printer.printables.printsInvoices ?? 0,
      }))
      .filter(({ copies }) => copies > 0);
  return {
    /** Of a cancelled order the kitchen gets that it is cancelled, not the order once more. */
    printOrder: (request, order, signal) =>
      print(request, { order, mPreviousOrder: order.invalidation && order }, signal),
    printOrderChange: ({ new: order, old, ...request }, signal) =>
      print(request, { order, mPreviousOrder: old }, signal),
    printReport: (report, signal) => printReportOnManagedPrinters({ ...env, printerStore }, report, signal),
    async printInvoice(id, titledDocument, signal, parts) {
      await whenLoaded(signal);
      const items = invoicePrinters(id, printers.read()).map((item) => ({ ...item, titledDocument }));
      await printOnManagedPrinters({ ...env, parts }, items, signal);
    },
    printsInvoices: (id) => printers.map((all) => invoicePrinters(id, all).length > 0),
    autoPrint: constDyn(true),
    voucherPrintersAvailable: printers.map(({ length }) => length > 0),
  };
}

const ownPrinter = "own printer";
/** In this device's own way. */
function legacyPrinting({ env, staffInfo, orderEnv }: Shared): Printing {
  const { printInvoices, autoPrintAfterAccept, numCopies, invoicesNumCopies } = env.printSettings;
  const isReady = legacyPrintBackendReady(env.printSettings);
  const printsInvoices = (restaurantId: RestaurantId): Dynamic<boolean> =>
    staffInfo.restaurants.some(({ id, vekInvoicingEnabled }) => id === restaurantId && vekInvoicingEnabled)
      ? printInvoices.dynamic
      : constDyn(false);
  return {
    async printOrder(request, order, signal) {
      if (request.parts?.isOver(ownPrinter)) return;
      const { orderPrintoutDocument } = await loadOrderPrintout();
      const change = withoutCancelledLines({ order, mPreviousOrder: order.invalidation && order });
      const document = orderPrintoutDocument(printoutConfig(orderEnv(request)), change);
      const owed = { isUrgent: isDueSoon(backendClock.now(), order), parts: request.parts };
      const print = (progress: PrintProgress): Promise<void> =>
        printTicketWithLegacySettings(env, { document, ...progress }, signal);
      await printPart(owed, ownPrinter, print, signal);
    },
    async printOrderChange() {},
    printReport: ({ document }, signal) => printWithLegacySettings(env, { document, copies: numCopies.read() }, signal),
    async printInvoice(id, { document }, signal) {
      if (!printsInvoices(id).read()) return;
      await printWithLegacySettings(env, { document, copies: invoicesNumCopies.read() }, signal);
    },
    printsInvoices,
    autoPrint: combine(isReady, autoPrintAfterAccept.dynamic, (ready, isOn) => ready && isOn),
    voucherPrintersAvailable: isReady,
  };
}

/** Prints what other terminals queue for this one's printers. */
function startRemotePrinting(
  env: PrintEnv,
  options: PrintServiceEnv,
  { printerStore, isOurDuty, syncEvent }: RemoteQueue,
): void {
  const { device, backend, staffInfo, timer, userStorage } = options;
  const own = filterPrinters(printerStore, ({ operatedByThisTerminal }) => operatedByThisTerminal);
  /** What fails is tried again at every look: staff read of it once, until that printer has printed something. */
  const told = new Map<PrinterId, readonly string[]>();
  startRemotePrintJobListeners(
    {
      backend,
      device,
      timer,
      now: backendClock.now,
      staffInfo,
      userStorage,
      syncEvent,
      accountId: env.accountId,
      printers: combine(own, isOurDuty, (printers, isOurs) => (isOurs ? printers.map(({ printer }) => printer) : [])),
      async print({ id, name, info }, job, signal) {
        const openMessageBox: OpenMessageBox = (problem) => {
          const before = told.get(id) ?? [];
          if (before.includes(problem.message)) return;
          told.set(id, [...before, problem.message]);
          env.openMessageBox({ ...problem, title: `${problem.title}: ${name}` });
        };
        await printOnManagedPrinter({ ...env, openMessageBox }, { ...job, info }, signal);
        told.delete(id);
      },
    },
    device.pollingInterval * 1000,
  );
}
interface RemoteQueue {
  readonly printerStore: PrinterStore;
  readonly isOurDuty: Dynamic<boolean>;
  readonly syncEvent: Event<void>;
}

/** Made once for a session; everything that it starts ends with the running build's scope. */
export function newPrintService(options: PrintServiceEnv): PrintService {
  const { device, backend, staffInfo, timer, trackEvent, openMessageBox, fiscalizationSettings } = options;
  const { accountId } = staffInfo;
  const hasPrinterManagementFeature = hasDevelopmentFeature(staffInfo, "PrinterManagement");
  const printerSync = newRootEvent<void>();
  const printJobsSync = newRootEvent<void>();
  const printerStore = newPrinterStore(
    { printersEnabled: hasPrinterManagementFeature, backend, accountId, timer, syncEvent: printerSync.event },
    device.pollingInterval * 1000,
  );
  const legacyPrintSettings = loadLegacyPrintSettings(device.printBackend(), options.userStorage);
  const env: PrintEnv = {
    backend,
    device,
    accountId,
    trackEvent,
    openMessageBox,
    printSettings: legacyPrintSettings,
    showFailure: options.showFailure,
    fiscalConnection: () => fiscalizationSettings.connection.read(),
  };
  const showFailureOf = ({ parts }: OrderPrintRequest): ShowFailure =>
    parts?.leave ? showUntilRead(openMessageBox) : env.showFailure;
  const orderEnv = (request: OrderPrintRequest): OrderPrintEnv => {
    const servingAreas = options.servingLocationsStore.servingLocations.read().get(request.restaurantId) ?? [];
    return { ...env, ...request, now: backendClock.now, staffInfo, servingAreas, showFailure: showFailureOf(request) };
  };
  /** Staff hear of every failure, also of one that no box has shown. */
  async function told(title: string, print: Promise<void>, show = env.showFailure): Promise<void> {
    try {
      await print;
    } catch (error) {
      if (!(error instanceof ShownError)) showPrintingFailed(show, error, title);
      throw error;
    }
  }
  const shared = { env, staffInfo, printerStore, orderEnv };
  const printing = hasPrinterManagementFeature ? managedPrinting(shared) : legacyPrinting(shared);
  const { autoPrint, voucherPrintersAvailable } = printing;
  if (hasPrinterManagementFeature) {
    const isOurDuty = newWindowDuty(`printing at terminal ${staffInfo.terminalId}`);
    startExternallyConfirmedOrdersPrintTask({
      printerStore,
      orderStore: options.orderStore,
      menuStore: options.menuStore,
      staffInfo,
      isOurDuty,
      userStorage: options.userStorage,
      owedWork: options.owedWork,
      now: backendClock.now,
      openMessageBox,
      makeEnv: orderEnv,
    });
    startRemotePrinting(env, options, { printerStore, isOurDuty, syncEvent: printJobsSync.event });
  }
  const printInvoice: PrintService["printInvoice"] = (id, invoice, ...rest) =>
    told(invoice.title, printing.printInvoice(id, invoice, ...rest));
  exposeDebugAction("syncPrintJobs", printJobsSync.fire);

  return {
    performPrinterSync: printerSync.fire,
    performPrintJobsSync: printJobsSync.fire,
    printOrderChange: (change, signal) => told(orderTitle(change.new), printing.printOrderChange(change, signal)),
    printOrder: (request, order, signal) =>
      told(orderTitle(order), printing.printOrder(request, order, signal), showFailureOf(request)),
    printReport: (report, signal) => told(report.title, printing.printReport(report, signal)),
    printInvoice,
    mPrintInvoiceD: (id) =>
      printing.printsInvoices(id).map((isOn) => {
        return isOn ? (invoice) => startInBackground((signal) => printInvoice(id, invoice, signal)) : undefined;
      }),
    async printOnPrinter(id, titledDocument, signal) {
      const printerForAccount = lookupAccountPrinter(printerStore, id).read();
      if (printerForAccount) {
        const items = [{ printerForAccount, copies: 1, titledDocument }];
        await told(titledDocument.title, printOnManagedPrinters(env, items, signal));
      }
    },
    legacyPrintSettings,
    autoPrint,
    hasPrinterManagementFeature,
    voucherPrintersAvailable,
    lookupPrinter: (id) => lookupPrinter(printerStore, id),
    lookupAccountPrinter: (id) => lookupAccountPrinter(printerStore, id),
    filterPrinters: (isIn) => filterPrinters(printerStore, isIn),
    changePrinter: printerStore.changePrinter,
  };
}
