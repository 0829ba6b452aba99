/*
 * Lets staff tick the dishes of one restaurant that a printer prints. The selection starts from
 * the printer as this terminal knows it and is kept in the page until it is saved. Saving then
 * fetches the printer's newest record, puts the chosen dishes into it and sends the whole back;
 * success leaves the page.
 */
import { newCall } from "../../../fennic/call.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import { printablesSelectionSource } from "../../../model/kitchen/selectItems.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { dishSelectionPage, newDishSelection } from "../../../ui/dishSelection.ts";
import type { DishChoice } from "../../../ui/dishSelection.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import type { Session } from "../../session.ts";
import type { PrintService } from "../printService.ts";
import { editPrinter } from "./printerChange.ts";
import type { PrinterChangeEnv } from "./printerChange.ts";

interface PrinterDishesPageEnv
  extends
    PrinterChangeEnv,
    Pick<Session, "globalInfo" | "logAnalytics" | "networkError">,
    Pick<DishChoice<never>, "menuStore"> {
  readonly print: Pick<PrintService, "changePrinter" | "filterPrinters" | "lookupPrinter">;
  readonly restaurantId: RestaurantId;
  /** Back to the page before. */
  readonly exit: () => void;
}

/** Which of a restaurant's dishes the printer prints. */
export function printerDishesPage(env: PrinterDishesPageEnv): PageLayout {
  const { exit, globalInfo, logAnalytics, menuStore, networkError, print, printerId, restaurantId } = env;
  // A printer that isn't in the list gives an undefined selection, so the page can be built before
  // it arrives.
  const selection = print.lookupPrinter(printerId).map((printer) => printer?.printables);
  const dishes = newDishSelection({ source: printablesSelectionSource, selection, menuStore, restaurantId });
  // Runs during the save, on the newest record and not on the one shown. Other duties, such as
  // invoices, are spread in first and so keep their latest values.
  function withDishes(printer: Printer): Printer {
    // Four groups have other names in a printer's record. They are taken out here so that the rest
    // can be spread without bringing these names along.
    const { additionalProducts, otherProducts, packagingContainers, products, ...known } = dishes.chosenDishes(
      printer.printables,
    );
    return {
      ...printer,
      printables: {
        ...printer.printables,
        ...known,
        additionalProductsInPrintedOrder: additionalProducts,
        printedOrdersWithProducts: products,
        printedOtherProducts: otherProducts,
        printedPackagingContainers: packagingContainers,
      },
    };
  }
  // An error is told and the page stays, with the ticks as they were.
  const save = newCall(
    () => {
      logAnalytics("printereditdishes_save");
      return editPrinter(env, withDishes);
    },
    { tell: networkError, done: exit },
  );
  // Printing unticked dishes at the bottom is offered from two printers on, and the offer follows
  // the list.
  return dishSelectionPage({
    globalInfo,
    title: translateText("views.settings.printing.selectDishes"),
    heading: translateText("views.newOrder.menu.dishes"),
    dishes,
    atTheBottom: {
      title: translateText("views.settings.printing.printUncheckedProductsOnTheBottom"),
      description: translateText("views.settings.printing.printUncheckedProductsOnTheBottomExplanation"),
      isOffered: print.filterPrinters(() => true).map(({ length }) => length > 1),
    },
    packagingContainers: translateText("_core_types_sites.menu.packagingContainer.pluralLabel"),
    save,
    exit,
  });
}
