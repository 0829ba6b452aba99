/*
 * Draws the inside of a transaction's row: the icon, then the title with optional details under
 * it, then the amount. The caller supplies the surrounding list item.
 */
import { text } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { listCol, listColMain, listItemGraphic, listItemSecondaryText, listItemText } from "../../ui/elements.ts";
import { icon } from "../../ui/icon.ts";
import type { Icon } from "../../ui/icons.ts";

interface TransactionLine {
  readonly kind: Icon;
  readonly title: string;
  readonly details: string | undefined;
  /**
   * Already formatted, as no currency is known here.
   */
  readonly amount: string;
}
/** What the row of a transaction shows. */
export function transactionLine({ kind, title, details, amount }: TransactionLine): void {
  listItemGraphic(() => icon(kind));
  listColMain(() => {
    listItemText(() => text(title));
    // Undefined leaves the second line out altogether.
    if (details !== undefined) listItemSecondaryText(() => text(details));
  });
  listCol([withClass("u-text-nowrap")], () => text(amount));
}
