/*
 * Shows one printer of the account and lets staff change it in place. The page follows a single
 * dynamic lookup: while the printer is there its sections are drawn from it, and once it is gone a
 * notice takes their place. Switches save at once by editing the newest record from the backend,
 * and show the wanted value until the save has ended. Deleting runs as a call that also finishes
 * when the printer vanishes from the list, so a lost answer doesn't keep staff on the page.
 */
import type { Backend } from "../../../backend/backend.ts";
import { int } from "../../../core/schema.ts";
import { startTask } from "../../../core/task.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { renderUnlessDyn, unlessDyn, whenDyn, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { focusRef, newRef, Ref } from "../../../fennic/ref.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import { printablesSelectionSource } from "../../../model/kitchen/selectItems.ts";
import type {
  Printables,
  Printer,
  PrinterForAccount,
  PrinterInfo,
  PrinterType,
} from "../../../model/printing/printer.ts";
import type { ScheduledPrintJob } from "../../../model/printing/printerRequests.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { makeSimpleDialog } from "../../../ui/dialog.ts";
import { countSelectedProducts } from "../../../ui/dishSelection.ts";
import type { DishChoice } from "../../../ui/dishSelection.ts";
import { pageColumn } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { iconDelete } from "../../../ui/icons.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { settingsChoiceItem } from "../../../ui/settingsChoiceItem.ts";
import {
  settingsListItem,
  settingsNavigationItem,
  settingsSection,
  settingsSwitchItem,
} from "../../../ui/settingsItems.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import type { Session } from "../../session.ts";
import { printerServesRestaurant } from "../printers/printerStore.ts";
import type { PrintService } from "../printService.ts";
import { canOperate, printerTypeLabel, printerTypeOf } from "../settings/printerKinds.ts";
import { missingPrinter } from "./missingPrinter.ts";
import { editPrinter } from "./printerChange.ts";
import { restaurantsDialog } from "./restaurantsDialog.ts";
import type { RestaurantsDialogEnv } from "./restaurantsDialog.ts";

/**
 * The whole object is handed on to the restaurants dialog, the notice for a deleted printer and
 * the function that edits printers, so it has to meet the needs of each.
 */
interface PrinterDetailsPageEnv
  extends
    RestaurantsDialogEnv,
    Pick<Session, "device" | "globalInfo" | "openMessageBox" | "timer">,
    Pick<DishChoice<never>, "menuStore"> {
  readonly backend: RestaurantsDialogEnv["backend"] &
    Pick<Backend, "claimPrinterForTerminal" | "deletePrinter" | "getPrintJobs">;
  readonly print: Pick<PrintService, "changePrinter" | "lookupAccountPrinter">;
  readonly restaurants: readonly Pick<RestaurantInfo, "id" | "name" | "vekInvoicingEnabled">[];
  /** To the settings. */
  readonly exit: () => void;
  /** Opens the form that a printer of this type has. */
  readonly editConnection: (type: PrinterType) => void;
  readonly editDishes: (restaurant: RestaurantId) => void;
  readonly editPrintoutSettings: (restaurant: RestaurantId) => void;
}

// What it prints besides orders

type Duties = Required<
  Pick<Printables, "printsCategoryReports" | "printsInvoices" | "printsReports" | "printsSalesReports">
>;
type DutyOf<K extends keyof Duties> = NonNullable<Duties[K]>;

/** What staff want, as long as it is being saved; else what the printer does. */
function duty<K extends keyof Duties>(
  env: PrinterDetailsPageEnv,
  printer: Dynamic<Printer>,
  name: K,
  absent: DutyOf<K>,
): Ref<DutyOf<K>> {
  // The wish is wrapped in an object for two reasons: false and 0 are wishes as well and would
  // look like none if stored bare, and each wish can be told from a later one with the same value.
  const wanted = newRef<{ readonly value: DutyOf<K> } | undefined>(undefined);
  // Records may lack the field; the given default then stands in, false for a switch and 0 for
  // copies.
  const stored = printer.map(({ printables }) => (printables[name] ?? absent) as DutyOf<K>);
  const shown = combine(wanted.dynamic, stored, (wish, value) => (wish ? wish.value : value));
  return new Ref(shown, (f) => {
    // Starts from what is shown, not from what is stored. Two quick taps on a switch that is off
    // thus wish for true and then for false, even if the first save is still under way.
    const wish = { value: f(shown.read()) };
    wanted.write(wish);
    // Applied to the record fetched for the save, and it replaces one field only, so what other
    // terminals have changed in the meantime is kept.
    const change = ({ printables, ...rest }: Printer): Printer => ({
      ...rest,
      printables: { ...printables, [name]: wish.value },
    });
    // Runs in the background, as writing to a ref can't wait for the backend.
    startTask(async () => {
      try {
        const saved = await editPrinter(env, change);
        if (!saved.ok) env.networkError(saved.error);
      } finally {
        // Only the latest wish is cleared. When the first of two saves ends, the second wish is
        // still there and the row doesn't jump back. After a failure the row returns to the stored
        // value, since this runs in that case too.
        if (wanted.read() === wish) wanted.write(undefined);
      }
    });
  });
}

function invoiceRows(env: PrinterDetailsPageEnv, printer: Dynamic<Printer>): void {
  const copies = duty(env, printer, "printsInvoices", 0);
  // Presents the number of copies as a switch. A count of 2 reads as on, switching off writes 0
  // and switching on writes 1, so an earlier 2 isn't restored.
  const isOn = focusRef({ get: (count) => count > 0, set: (_, on) => (on ? 1 : 0) }, copies);
  const title = translateText("views.settings.printing.printer.invoicesCopies");
  const description = translateText("views.settings.printing.printer.invoicesPrinterDescription");
  const noRestaurant = translateText("print.errors.noRestaurantSelected");
  // The switch and the choice below share one ref, so a change to either shows in both before it
  // is saved.
  settingsSwitchItem({
    title: translateText("views.settings.printing.printer.invoicesPrinter"),
    // Unlike orders, invoices are printed only for restaurants that the printer names.
    secondary: combine(isOn.dynamic, printer, (on, { restaurants }) =>
      on && restaurants === undefined ? noRestaurant : description,
    ),
    value: isOn,
  });
  // Offered while invoices are on. Zero isn't among the options because the switch stands for it.
  whenDyn(isOn.dynamic, () =>
    settingsChoiceItem({
      id: "Printer.invoicesCopies",
      title,
      value: copies,
      keys: int,
      options: [1, 2],
      display: String,
      dialogId: "InvoicesCopies.SelectDialog",
      dialogTitle: title,
    }),
  );
}

// How it is reached, and by whom

function connectionText(info: PrinterInfo): string {
  // The host kinds give an address, the local ones their identifier. With every tag covered, a new
  // kind of printer makes the compiler ask for a case here.
  switch (info.tag) {
    case "FiscalNetworkPrinter":
      return `${info.protocol} ${info.host}:${info.port}`;
    case "VoucherNetworkPrinter":
      return `${info.host}:${info.port}`;
    case "SystemPrinter":
    case "BluetoothPrinter":
      return info.ident;
  }
}

/**
 * Whether this terminal can take the printer over depends on the printer's kind and on what the
 * device supports, and is worked out anew when the connection changes.
 */
function operationRow(env: PrinterDetailsPageEnv, found: Dynamic<PrinterForAccount>): void {
  const { accountId, backend, device, networkError, print, printerId } = env;
  // Sends ids and no record, so unlike an edit it needn't fetch the newest printer first.
  const claim: Call = newCall(
    () =>
      print.changePrinter(printerId, (_, signal) => backend.claimPrinterForTerminal({ accountId, printerId }, signal)),
    { tell: networkError },
  );
  const remote = translateText("views.settings.printing.printer.operatedRemote");
  const local = translateText("views.settings.printing.printer.operatedLocal");
  const makeLocal = translateText("views.settings.printing.printer.operatedMakeLocal");
  const canClaim = found.map(({ printer }) => canOperate(device, printer.info));
  whenDyn(canClaim, () =>
    settingsNavigationItem({
      id: "Printer.claim",
      title: found.map(({ operatedByThisTerminal: isOwn }) => (isOwn ? local : remote)),
      secondary: found.map(({ operatedByThisTerminal: isOwn }) => (isOwn ? "" : makeLocal)),
      run: claim.run,
    }),
  );
  // A device that can't drive this kind of printer gets the same words without an action.
  unlessDyn(canClaim, () => settingsListItem({ title: remote }));
}

/**
 * Pairs the stored field with the stem of its texts: salesReport leads to the keys
 * printer.salesReport and printer.salesReportDescription. The const assertion keeps the literal
 * types that both the text lookup and the duty function need.
 */
const reports = [
  ["printsReports", "reportsPrinter"],
  ["printsSalesReports", "salesReport"],
  ["printsCategoryReports", "categoryReport"],
] as const;

function details(env: PrinterDetailsPageEnv, found: Dynamic<PrinterForAccount>): void {
  const { editConnection, restaurants } = env;
  // Derived values, not copies: the rows below follow changes from other terminals without being
  // built again.
  const printer = found.map((one) => one.printer);
  const type = printer.map(({ info }) => printerTypeOf(info));
  settingsNavigationItem({
    id: "Printer.connection",
    title: type.map(printerTypeLabel),
    secondary: printer.map(({ info }) => connectionText(info)),
    // Read at the click, so the form fits the printer's present type even if it was changed after
    // the page was drawn.
    run: () => editConnection(type.read()),
  });
  // Ids without a name here are left out of the list: with 50 and 7 assigned and only 7 known, the
  // row shows the name of 7 alone.
  const nameOf = new Map(restaurants.map(({ id, name }) => [id, name]));
  const chooseRestaurants = restaurantsDialog(env);
  settingsNavigationItem({
    id: "Printer.restaurants",
    title: translateText("print.restaurants.assignedRestaurants"),
    secondary: printer.map(({ restaurants: ids = [] }) => ids.flatMap((id) => nameOf.get(id) ?? []).join(", ")),
    // Gets the full list of ids, including those that the row can't name, so that the dialog is
    // able to keep them. No list counts as an empty one.
    run: () => chooseRestaurants(printer.read().restaurants ?? []),
  });
  operationRow(env, found);
  for (const [name, key] of reports) {
    settingsSwitchItem({
      title: translateText(`views.settings.printing.printer.${key}`),
      secondary: translateText(`views.settings.printing.printer.${key}Description`),
      value: duty(env, printer, name, false),
    });
  }
  // One restaurant with invoicing is enough. This is decided when the section is drawn, while the
  // rows themselves follow the printer.
  if (restaurants.some(({ vekInvoicingEnabled }) => vekInvoicingEnabled)) invoiceRows(env, printer);
}

// What it prints of orders

const countText = (count: number): string =>
  count === 0
    ? translateText("views.settings.printing.noDishes")
    : translateWith("views.settings.printing.selectedDishesCount", { count: String(count) });

/**
 * Draws one row for each restaurant that the printer serves; assigning or removing a restaurant
 * makes its row come or go.
 */
function dishes({ editDishes, menuStore, restaurants }: PrinterDetailsPageEnv, printer: Dynamic<Printer>): void {
  const selection = printer.map(({ printables }) => printables);
  for (const { id, name } of restaurants) {
    // The printer has one selection for all restaurants, so the restaurant's id narrows the count
    // to its own menu.
    const count = countSelectedProducts({ source: printablesSelectionSource, selection, menuStore, restaurantId: id });
    whenDyn(
      printer.map((one) => printerServesRestaurant([id], one)),
      () =>
        settingsNavigationItem({
          id: `Printer.dishes.${id}`,
          title: name,
          secondary: count.map(countText),
          run: () => editDishes(id),
        }),
    );
  }
}

function sections(env: PrinterDetailsPageEnv, found: Dynamic<PrinterForAccount>): void {
  const { editPrintoutSettings, restaurants } = env;
  settingsSection(translateText("views.settings.printing.printer.details"), () => details(env, found));
  settingsSection(translateText("views.settings.printing.printer.dishesList"), () =>
    dishes(
      env,
      found.map(({ printer }) => printer),
    ),
  );
  settingsSection(translateText("views.settings.printing.printer.settings"), () => {
    // The settings page needs some restaurant to open with, and the first one serves. Without any,
    // the section has a heading and no row.
    const [first] = restaurants;
    if (!first) return;
    settingsNavigationItem({
      id: "Printer.printoutSettings",
      title: translateText("views.settings.printing.printer.printoutSettings"),
      secondary: translateText("views.settings.printing.printer.printoutSettingsDescription"),
      run: () => editPrintoutSettings(first.id),
    });
  });
}

/** Asks before it deletes the printer. One that is gone from the list has been deleted, whatever the answer was. */
function deleteDialog(env: PrinterDetailsPageEnv, found: Dynamic<PrinterForAccount | undefined>): () => void {
  const { accountId, backend, exit, networkError, openMessageBox, print, printerId } = env;
  // Kept outside the call so that they last over several attempts: the printer's name and queue
  // can't be looked up here once it is gone, and a lost answer is noticed only then.
  let [name, lost]: [string, readonly ScheduledPrintJob[]] = ["", []];
  /** What other terminals have queued for the printer goes with it. */
  function tellOfLost(): void {
    // A set, so that jobs with the same title are named once. Jobs without a title are skipped,
    // and if none has one, no message appears.
    const titles = new Set(lost.flatMap(({ job }) => job.title ?? []));
    // Emptied before the message, which makes a second call do nothing. A deletion that succeeds
    // normally comes by here twice, from the call itself and from its end.
    lost = [];
    if (titles.size === 0) return;
    const message = translateWith("print.errors.printingFailed", { details: `${name} (${[...titles].join(", ")})` });
    openMessageBox(simpleMessage({ title: undefined, message }));
  }
  const deletion: Call = newCall(
    async () => {
      // Falls back to the name from an earlier attempt when the printer has already left the list.
      name = found.read()?.printer.name ?? name;
      const answer = await print.changePrinter(printerId, async (_, signal) => {
        // Fetched before the deletion, so the titles are at hand whichever way its answer goes. A
        // failure here doesn't stop the deletion; what an earlier attempt has fetched then stays.
        const queued = await backend.getPrintJobs({ accountId, printerId }, signal);
        if (queued.ok) lost = queued.value;
        const deleted = await backend.deletePrinter({ accountId, printerId }, signal);
        if (deleted.ok) tellOfLost();
        return deleted;
      });
      // Gives success the same value as the effect below, so both ways of finishing look alike.
      return answer.ok ? { ok: true, value: true } : answer;
    },
    {
      tell: networkError,
      done() {
        tellOfLost(); // only the answer was lost
        exit();
      },
      // Turns true when the printer is absent from the list. If the answer was Offline but the
      // deletion went through, this finishes the call: staff are told of tickets such as A1 and
      // A2, and the page closes.
      effect: () => found.map((one) => (one ? undefined : true)),
    },
  );
  return makeSimpleDialog((close) =>
    formDialog(
      {
        title: undefined,
        submit: deletion.run,
        close,
        testId: "DeletePrinterDialog",
        confirm: translateText("generic.remove"),
        isRunning: deletion.isRunning,
      },
      () => text(translateText("views.settings.printing.printer.confirmDelete")),
    ),
  );
}

/** One of the account's printers: how it is reached, which restaurants it is for and what it prints. */
export function printerDetailsPage(env: PrinterDetailsPageEnv): PageLayout {
  const { exit, globalInfo, print, printerId } = env;
  // Title, delete button and body share this one lookup, so they change together when the printer
  // goes.
  const found = print.lookupAccountPrinter(printerId);
  // Made once with the page, outside the body, so an open dialog doesn't depend on the sections,
  // which are removed along with the printer.
  const askToDelete = deleteDialog(env, found);
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: found.map((one) => one?.printer.name ?? ""),
      button: constDyn("Back"),
      navigationButtonClicked: exit,
      // Without a printer there is nothing to delete, so the button goes as well.
      extraButtons: () =>
        whenDyn(
          found.map((one) => one !== undefined),
          () =>
            toolbarIconButton({
              title: translateText("generic.remove"),
              icon: iconDelete,
              testId: "Delete",
              action: askToDelete,
            }),
        ),
    },
    body: () =>
      pageColumn(() => {
        // These two lines complement each other: one draws while there is a printer, the other
        // while there is none. Should it come back, the sections do too.
        whenJustDyn(found, (printer) => sections(env, printer));
        renderUnlessDyn(found, () => missingPrinter(env));
      }),
  });
}
