/*
 * Checks in a browser how the printout's markup is laid out and when it is printed. The first two
 * tests turn commands into a string and load it into an iframe as wide as the paper, to measure
 * widths, heights and computed styles. The last one goes through `printHtmlInIframe`, with each
 * frame's `print` replaced. Both ways leave iframes in the test's own page, which are removed
 * after each test.
 */
import { afterEach, expect, test } from "vitest";
import { defaultStyle, qrCodeCommand, textLines, wrappedTextLines } from "../../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import { testPrintout } from "../../../printers/testPrintout.ts";
import { orderPrintoutDocument } from "../order/orderPrintout.ts";
import { everySection, sampleConfig } from "../order/printout.fixture.ts";
import { sampleOrder } from "../order/sampleOrder.ts";
import { printDocumentWidget } from "./html.ts";
import { printHtmlInIframe, renderWidgetToHtml } from "./printFrame.ts";

const frames = (): readonly HTMLIFrameElement[] => [...document.querySelectorAll("iframe")];
const htmlOf = (printed: readonly PrintCommand[]): string => renderWidgetToHtml(() => printDocumentWidget(printed));
afterEach(() => frames().forEach((frame) => frame.remove()));

/** The markup as the desktop shell gets it, on a page as wide as the paper. */
async function onPaper(html: string): Promise<Document> {
  const paper = document.createElement("iframe");
  paper.style.cssText = "width: 80mm; height: 200mm; border: 0";
  paper.srcdoc = html;
  // The listener must be there before the frame is appended, since that starts the loading.
  const loaded = new Promise((resolve) => paper.addEventListener("load", resolve));
  document.body.append(paper);
  await loaded;
  return paper.contentDocument!;
}

const large = { bold: true, size: "Large" } as const;
const largeFormat = {
  tag: "OrderFormat",
  sections: everySection.map((section) => ({ ...section, textStyle: large })),
} as const;
const order = { order: sampleOrder, mPreviousOrder: undefined };
test.each([
  ["the sample order", () => orderPrintoutDocument(sampleConfig, order)],
  [
    "the sample order in large letters",
    () => orderPrintoutDocument({ ...sampleConfig, orderFormat: largeFormat }, order),
  ],
  ["the test printout", () => testPrintout().document],
  ["a long word", () => textLines({ ...defaultStyle, fontSize: "Double" }, "x".repeat(200))],
  [
    "long words side by side",
    (): readonly PrintCommand[] => {
      // Without a space neither side can wrap between words, so the words themselves must break.
      const long = [{ tag: "Text", contents: "x".repeat(100) }] as const;
      return [{ tag: "SideBySide", left: long, right: long, style: { fontSize: "Double", fontStyle: "Default" } }];
    },
  ],
])("%s fits 80 mm paper", async (_, printed) => {
  const page = await onPaper(htmlOf(printed()));
  const width = page.documentElement.clientWidth;
  expect(page.documentElement.scrollWidth).toBe(width);
  const edges = [...page.body.querySelectorAll("*")].map((element) => element.getBoundingClientRect().right);
  // 80 mm are about 302 CSS pixels, and the page's side padding of 0.5 mm leaves nearly 2 of them
  // free, so a rounded width does no harm.
  expect(Math.max(...edges)).toBeLessThanOrEqual(width);
});

test("texts are never markup, an empty line takes its place, and centred text isn't justified", async () => {
  const centred = { ...defaultStyle, alignment: "AlignCenter" } as const;
  const page = await onPaper(
    htmlOf([...textLines(defaultStyle, "<b>1 & 2</b>\n"), ...wrappedTextLines(centred, "a b")]),
  );
  // The line break at the end of the first text makes a second, empty line, hence three `div`s
  // from two calls.
  const [text, empty, wrapped] = page.querySelectorAll("div");
  expect(text!.textContent).toBe("<b>1 & 2</b>");
  expect(empty!.offsetHeight).toBe(text!.offsetHeight);
  expect(getComputedStyle(wrapped!).textAlign).toBe("center");
});

test("each page is printed when its QR code has loaded, whatever else is printed or becomes markup meanwhile", async () => {
  const print = (address: string) =>
    printHtmlInIframe(() => printDocumentWidget(qrCodeCommand(address)), new AbortController().signal);
  const printing = [print("https://example.com"), print("https://example.org")];
  expect(htmlOf(textLines(defaultStyle, "An invoice"))).toContain("An invoice");
  const printed: boolean[] = [];
  // The frames are there already, because `printHtmlInIframe` runs up to its wait for the images
  // before it returns. So `print` is replaced before either page gets to it.
  for (const { contentDocument, contentWindow } of frames()) {
    contentWindow!.print = () => {
      // `complete` is true for a broken image too; a width above 0 shows that it was loaded.
      printed.push([...contentDocument!.images].every((image) => image.complete && image.naturalWidth > 0));
    };
  }
  await Promise.all(printing);
  // Each printout removes the frame of the one before, so of two frames one is left.
  expect([printed, frames().length]).toEqual([[true, true], 1]);
});
