/*
 * Holds the state behind editing a printer's order layout: the sections that are printed and those
 * that are left out. The printer's layout is loaded into the two lists once, and after that
 * removing and restoring move sections between them. Saving and the sample printout each put a
 * layout together from the displayed list at the moment they are asked for. A save that succeeds
 * leaves the page.
 */
import { onCleanup } from "../../../core/environment.ts";
import { startInBackground } from "../../../core/task.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { onceJustDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import { defaultOrderFormat } from "../../../model/printing/orderFormat.ts";
import type { OrderFormat, OrderFormatSection, TextStyle } from "../../../model/printing/orderFormat.ts";
import type { MenuStore } from "../../../stores/menuStore.ts";
import type { ServingLocationsStore } from "../../../stores/servingLocationsStore.ts";
import type { Session } from "../../session.ts";
import { orderPrintoutDocument } from "../order/orderPrintout.ts";
import { printoutConfig } from "../order/printOrder.ts";
import { sampleOrder } from "../order/sampleOrder.ts";
import type { PrintService } from "../printService.ts";
import { editPrinter } from "./printerChange.ts";
import type { PrinterChangeEnv } from "./printerChange.ts";

export interface PrintoutSettingsEnv
  extends PrinterChangeEnv, Pick<Session, "logAnalytics" | "networkError" | "staffInfo"> {
  readonly menuStore: Pick<MenuStore, "menusFull">;
  readonly print: Pick<PrintService, "changePrinter" | "lookupPrinter" | "printOnPrinter">;
  readonly servingLocationsStore: Pick<ServingLocationsStore, "servingLocations">;
  readonly restaurantId: RestaurantId;
  /** Back to the page before. */
  readonly exit: () => void;
}

type Sections = OrderFormat["sections"];

const large: TextStyle = { bold: false, size: "Large" };
/**
 * Matters only for sections that the loaded layout lacks. One removed during editing comes back in
 * the style it had.
 */
const isLargeWhenRestored = ({ tag }: OrderFormatSection): boolean =>
  tag === "ServingPointDescription" || tag === "ServingAreaName";
/** One of each kind, as it comes back to a layout that didn't have it. */
const allOrderFormatSections: Sections = [
  ...defaultOrderFormat.sections.map((one) => (isLargeWhenRestored(one) ? { ...one, textStyle: large } : one)),
  { tag: "CrmContent", separatorOnTop: true, textStyle: { bold: true, size: "Large" } },
];

export interface OrderFormatEntry {
  /** Tells entries apart: a layout may hold a section twice. */
  readonly key: number;
  readonly orderFormatSection: OrderFormatSection;
  /** What can be chosen for it is shown. */
  readonly expanded: boolean;
}

/** A layout that is being edited. */
export interface PrintoutSettings {
  /** In the order of the printout. */
  readonly orderFormatSectionsRef: Ref<readonly OrderFormatEntry[]>;
  /** With their styles, the last one removed first. */
  readonly removedOrderFormatSectionsRef: Ref<Sections>;
  readonly remove: (key: number) => void;
  readonly restore: (index: number) => void;
}

/** Starts with the printer's layout as soon as that is known. What changes in it later leaves alone what is being edited. */
function newPrintoutSettings({ print, printerId }: PrintoutSettingsEnv): PrintoutSettings {
  // Numbers are never reused, so a restored section counts as a new entry. In a layout of three
  // the keys are 0, 1 and 2, and the first one restored gets 3.
  let entries = 0;
  const entryOf = (orderFormatSection: OrderFormatSection): OrderFormatEntry => ({
    key: entries++,
    orderFormatSection,
    expanded: false,
  });
  const displayed = newRef<readonly OrderFormatEntry[]>([]);
  // Until the printer is known, nothing is displayed and every kind of section counts as removed.
  const removed = newRef(allOrderFormatSections);
  const stopWaiting = onceJustDyn(({ orderFormat = defaultOrderFormat }) => {
    const { sections } = orderFormat;
    displayed.write(sections.map(entryOf));
    // Only kinds that the layout doesn't have at all are offered. They are compared by tag, so a
    // section with another style still counts as there.
    removed.write(allOrderFormatSections.filter(({ tag }) => sections.every((section) => section.tag !== tag)));
  }, print.lookupPrinter(printerId));
  // Without this, a printer that turns up after the page is left would still be written into its
  // state.
  onCleanup(stopWaiting);
  return {
    orderFormatSectionsRef: displayed,
    removedOrderFormatSectionsRef: removed,
    // An unknown key changes nothing, so removing the same entry twice is harmless. The section
    // goes to the front: with A and B removed earlier, removing C gives C, A, B, and `restore(0)`
    // brings C back. If the layout holds a section twice, only the entry with this key goes.
    remove(key) {
      const entry = displayed.read().find((one) => one.key === key);
      if (!entry) return;
      displayed.modify((all) => all.filter((one) => one !== entry));
      removed.modify((all) => [entry.orderFormatSection, ...all]);
    },
    // Takes a position in the removed list, not a key, and does nothing for one outside it. The
    // section goes to the top of the layout, not to its former place, and starts collapsed.
    restore(index) {
      const section = removed.read()[index];
      if (!section) return;
      removed.modify((all) => all.filter((_, i) => i !== index));
      displayed.modify((all) => [entryOf(section), ...all]);
    },
  };
}

/** Prints the sample order in this layout, whether or not it is saved. The print service tells staff when that fails. */
function printSample(env: PrintoutSettingsEnv, orderFormat: OrderFormat): void {
  const { menuStore, print, printerId, restaurantId, servingLocationsStore, staffInfo } = env;
  // Serving areas and menu fall back to empty ones, so the sample can be printed even if the
  // stores have nothing for this restaurant.
  const config = printoutConfig({
    staffInfo,
    restaurantId,
    servingAreas: servingLocationsStore.servingLocations.read().get(restaurantId) ?? [],
    catalogue: (menuStore.menusFull.read().get(restaurantId) ?? emptyMenu).catalogue,
    siteUrl: staffInfo.restaurants.find(({ id }) => id === restaurantId)?.siteUrl,
  });
  // The layout comes after the spread so that the edited one wins over whatever `config` might
  // carry.
  const document = orderPrintoutDocument({ ...config, orderFormat }, { order: sampleOrder, mPreviousOrder: undefined });
  const title = translateText("views.settings.printing.printer.editPrintoutSettings.printoutPreview");
  startInBackground((signal) => print.printOnPrinter(printerId, { title, document }, signal));
}

interface PrintoutSettingsState extends PrintoutSettings {
  readonly save: Call;
  readonly testPrintout: () => void;
}
export function printoutSettingsState(env: PrintoutSettingsEnv): PrintoutSettingsState {
  const { exit, logAnalytics, networkError } = env;
  const settings = newPrintoutSettings(env);
  // Keys and the expanded state belong to the page and are dropped here; the order on the page
  // becomes the order on paper.
  const edited = (): OrderFormat => ({
    tag: "OrderFormat",
    sections: settings.orderFormatSectionsRef.read().map(({ orderFormatSection }) => orderFormatSection),
  });
  const save = newCall(
    () => {
      logAnalytics("editprintoutsettings_save");
      // Read before the edit begins, so that changes made while saving is under way don't slip
      // into it. Only the layout is replaced in the printer that `editPrinter` passes in; its
      // other fields stay.
      const orderFormat = edited();
      return editPrinter(env, (printer) => ({ ...printer, orderFormat }));
    },
    { tell: networkError, done: exit },
  );
  return { ...settings, save, testPrintout: () => printSample(env, edited()) };
}
