// What lays out printouts isn't needed at the start: the first printout fetches it, if it hasn't come with the screens.

export const loadOrderPrintout = () => import("./order/orderPrintout.ts");
export const loadHtmlPrintout = () => import("./render/html.ts");

/** Fetches it ahead, so that printing needs no network. */
export async function loadPrintoutParts(): Promise<void> {
  await Promise.all([loadOrderPrintout(), loadHtmlPrintout()]);
}
