import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { renderWidgetToHtml } from "./render/printFrame.ts";

// What lays out printouts isn't needed at the start: the first printout fetches it, if it hasn't come with the screens.

export const loadOrderPrintout = () => import("./order/orderPrintout.ts");
export const loadHtmlPrintout = () => import("./render/html.ts");
export const loadEscPos = () => import("../../printers/escPos/escPos.ts");

/** Fetches it ahead, so that printing needs no network. */
export async function loadPrintoutParts(): Promise<void> {
  await Promise.all([loadOrderPrintout(), loadHtmlPrintout(), loadEscPos()]);
}

/** The document as the desktop prints it, and as e-mails show it. */
export async function printoutHtml(document: readonly PrintCommand[]): Promise<string> {
  const { printDocumentWidget } = await loadHtmlPrintout();
  return renderWidgetToHtml(() => printDocumentWidget(document));
}
