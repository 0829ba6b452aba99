import { translateText } from "../../../i18n/texts.ts";
import {
  partitionAdditionalProducts,
  partitionSelectedItems,
  printablesSelectionSource,
  runCatalogueQuery,
} from "../../../model/kitchen/selectItems.ts";
import type { CatalogueQueryArgs } from "../../../model/kitchen/selectItems.ts";
import type { ItemInfo } from "../../../model/orders/item.ts";
import { orderItemsDiff, orderItemsDiffUngrouped } from "../../../model/orders/itemsDiff.ts";
import { orderLines } from "../../../model/orders/orderInfo.ts";
import type { OrderChange } from "../../../model/owedKinds.ts";
import { defaultStyle, separatorLine, wrappedTextLines } from "../../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import type { Printables } from "../../../model/printing/printer.ts";
import { orderItemLines, otherProductLines } from "./orderItemLines.ts";
import type { ItemsSectionOptions } from "./orderItemLines.ts";

/** Prints the lines of one order as the layout's section of items wants them. */
export type ItemsRenderer = (options: ItemsSectionOptions) => readonly PrintCommand[];

export const bigHeading = (text: string): readonly PrintCommand[] =>
  wrappedTextLines({ ...defaultStyle, alignment: "AlignCenter", fontSize: "Double" }, text);

const headedItems = (
  heading: string,
  items: readonly ItemInfo[],
  lines: (item: ItemInfo) => readonly PrintCommand[],
): readonly PrintCommand[] =>
  items.length === 0 ? [] : [...bigHeading(heading), ...items.flatMap(lines), ...separatorLine];

/** All lines, or after a change those that were added or removed. */
export const orderItemsSection =
  ({ order, mPreviousOrder }: OrderChange): ItemsRenderer =>
  (options) => {
    const lines = (item: ItemInfo): readonly PrintCommand[] => orderItemLines(order.currency, options, item);
    const changes = mPreviousOrder && orderItemsDiffUngrouped({ previous: mPreviousOrder, current: order });
    if (!changes || (changes.addedItems.length === 0 && changes.removedItems.length === 0)) {
      return orderLines(order).flatMap(lines);
    }
    return [
      ...headedItems(translateText("order.attributes.added"), changes.addedItems, lines),
      ...headedItems(translateText("order.attributes.removed"), changes.removedItems, lines),
    ];
  };

/** The same for a printer that prints chosen dishes only; some of the others it lists briefly. */
export const printerItemsSection =
  (config: CatalogueQueryArgs, printables: Printables, { order, mPreviousOrder }: OrderChange): ItemsRenderer =>
  (options) =>
    runCatalogueQuery(config, (tables) => {
      const applied = {
        source: printablesSelectionSource,
        selection: printables,
        fulfillment: order.fulfillmentMethod,
      };
      const select = (items: readonly ItemInfo[]) => partitionSelectedItems(applied, items)(tables);
      const lines = (item: ItemInfo): readonly PrintCommand[] => orderItemLines(order.currency, options, item);

      const changes = mPreviousOrder && orderItemsDiff({ previous: mPreviousOrder, current: order });
      if (changes && (changes.addedItems.length > 0 || changes.removedItems.length > 0)) {
        const removed = translateText(order.invalidation ? "order.attributes.cancelled" : "order.attributes.removed");
        return [
          ...headedItems(translateText("order.attributes.added"), select(changes.addedItems).yes, lines),
          ...headedItems(removed, select(changes.removedItems).yes, lines),
        ];
      }
      const { yes: selected, no: others } = select(orderLines(order));
      const { yes: additional } = partitionAdditionalProducts(applied, others)(tables);
      return [
        ...selected.flatMap(lines),
        ...(selected.length > 0 && additional.length > 0 ? separatorLine : []),
        ...additional.flatMap((item) => otherProductLines(options, item)),
      ];
    });
