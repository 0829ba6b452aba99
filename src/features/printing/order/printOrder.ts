import type { UTCTime } from "../../../core/utcTime.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import {
  isItemInProductSelection,
  printablesSelectionSource,
  runCatalogueQuery,
} from "../../../model/kitchen/selectItems.ts";
import type { CatalogueQueryArgs } from "../../../model/kitchen/selectItems.ts";
import { orderItemsDiff } from "../../../model/orders/itemsDiff.ts";
import { orderTitle } from "../../../model/orders/orderTexts.ts";
import type { ServingArea } from "../../../model/orders/servingArea.ts";
import type { OrderChange } from "../../../model/owedKinds.ts";
import { defaultOrderFormat } from "../../../model/printing/orderFormat.ts";
import type { PrinterForAccount } from "../../../model/printing/printer.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { printOnManagedPrinters } from "../dispatch/managedPrinters.ts";
import type { ManagedPrintEnv } from "../dispatch/managedPrinters.ts";
import { loadOrderPrintout } from "../printoutParts.ts";
import type { OrderPrintRequest } from "../printService.ts";
import { filterPrintersForRestaurant } from "../printers/printerStore.ts";
import { isDueSoon } from "../shouldPrintOrderNow.ts";
import type { OrderPrintoutConfig } from "./orderPrintout.ts";

/** What the tickets of one restaurant's orders need. */
export interface OrderPrintEnv extends ManagedPrintEnv, OrderPrintRequest {
  readonly now: () => UTCTime;
  readonly staffInfo: StaffInfo;
  readonly servingAreas: readonly ServingArea[];
}

const hasMenu = ({ catalogue }: Pick<OrderPrintRequest, "catalogue">): boolean => catalogue.products.size > 0;
const printsDishes = ({ printer: { printables } }: PrinterForAccount): boolean =>
  printables.printedOrdersWithProducts.length + (printables.printedOtherProducts?.length ?? 0) > 0;

/** Those with a line among the changed ones that they are there for; before the menu has come, all that print dishes. */
function printersOfChange(
  args: CatalogueQueryArgs,
  printers: readonly PrinterForAccount[],
  { order, mPreviousOrder }: OrderChange,
): readonly PrinterForAccount[] {
  const { addedItems, removedItems } = orderItemsDiff({ previous: mPreviousOrder, current: order });
  const changed = [...addedItems, ...removedItems];
  if (!hasMenu(args)) return changed.length === 0 ? [] : printers.filter(printsDishes);
  return runCatalogueQuery(args, (tables) =>
    printers.filter(({ printer: { printables: selection } }) => {
      const applied = { source: printablesSelectionSource, selection, fulfillment: order.fulfillmentMethod };
      return changed.some((item) => isItemInProductSelection(applied, item)(tables));
    }),
  );
}

/** The layout is the default one until a printer's own takes its place. */
export function printoutConfig(env: Omit<OrderPrintEnv, keyof ManagedPrintEnv | "now">): OrderPrintoutConfig {
  const { staffInfo, restaurantId, servingAreas, catalogue, siteUrl } = env;
  const { country, timezone } = staffInfo;
  const locale = currentLocale();
  return {
    orderFormat: defaultOrderFormat,
    country,
    timezone,
    restaurantId,
    servingAreas,
    locale,
    catalogue,
    siteUrl,
  };
}

/** A cancelled order keeps its lines: the kitchen would get it once more. */
export const withoutCancelledLines = (change: OrderChange): OrderChange =>
  change.order.invalidation && change.mPreviousOrder ? { ...change, order: { ...change.order, items: [] } } : change;

/** Prints the order, or after a change what has changed, on the restaurant's printers that it concerns. */
export async function printOrderOnManagedPrinters(
  env: OrderPrintEnv,
  printers: Dynamic<readonly PrinterForAccount[]>,
  change: OrderChange,
  signal: AbortSignal,
): Promise<void> {
  const { orderPrintoutDocument, orderPrintoutForPrinter } = await loadOrderPrintout();
  const config = printoutConfig(env);
  const own = filterPrintersForRestaurant(env.restaurantId, printers.read());
  const title = orderTitle(change.order);
  const items = printersOfChange(config, own, change).map((printerForAccount) => {
    const { orderFormat = defaultOrderFormat, printables, copies } = printerForAccount.printer;
    const layout = { ...config, orderFormat };
    const document = hasMenu(config)
      ? orderPrintoutForPrinter(layout, printables, change)
      : orderPrintoutDocument(layout, withoutCancelledLines(change));
    return { printerForAccount, copies, titledDocument: { title, document } };
  });
  await printOnManagedPrinters({ ...env, isUrgent: isDueSoon(env.now(), change.order) }, items, signal);
}
