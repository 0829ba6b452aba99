/*
 * Writes a printout as HTML elements with inline styles, command by command, after a `style`
 * element for the page. `printDocumentWidget` must run within a builder, such as the one that
 * `renderWidgetToHtml` or `printHtmlInIframe` starts. Texts and signs within a line all go through
 * `element`. Styles are strings joined in order, so of two for the same property the later one
 * wins.
 */
import { el, elAttr, elPlain, text } from "../../../fennic/dom/builder.ts";
import type { FontSettings, PrintCommand, PrintElement, Style } from "../../../model/printing/printCommand.ts";
import { pageStyle } from "./pageStyle.ts";
import { qrCodeDataUrl } from "./qrCode.ts";

// The markup leaves the page, for the desktop shell and for e-mails: what it looks like must stand in it, and mail programs
// keep little more than style attributes and tables.

const alignmentStyles = { AlignLeft: "", AlignCenter: "text-align: center;", AlignRight: "text-align: right;" };
const sizeStyles = { Normal: "", Double: "font-size: 180%;" };
const fontStyles = {
  Emphasis: "font-weight: 700;",
  Italic: "font-style: italic;",
  Underline: "text-decoration: underline;",
  Default: "",
};
const breakLongWords = "overflow-wrap: anywhere;";
const keepIndentation = "white-space: pre-wrap;";
/**
 * Each piece must end with its own semicolon, since only a space is put between them.
 */
const styled = (...styles: readonly string[]): { readonly style: string } => ({
  style: styles.filter((style) => style !== "").join(" "),
});
const fontStyle = (settings: FontSettings): string =>
  `${sizeStyles[settings.fontSize]} ${fontStyles[settings.fontStyle]}`.trim();

/**
 * The size is relative to the line: in one of double size a sign is 1.8 × 1.5 = 2.7 times as large
 * as normal text.
 */
const sign = (character: string): void =>
  elAttr("span", styled("display: inline-block; min-width: 0.7cm; text-align: center; font-size: 150%;"), () =>
    text(character),
  );
function element(printed: PrintElement): void {
  switch (printed.tag) {
    case "Text":
      text(printed.contents);
      return;
    case "Checkbox":
      sign("\u25A1");
      return;
    case "Percent":
      sign("%");
  }
}

/**
 * `layout` stands before the alignment, so `justify` gives way to `center` or `right` but stays
 * with `AlignLeft`, which adds nothing.
 */
const line = (style: Style, elements: readonly PrintElement[], layout: string): void =>
  elAttr("div", styled(layout, alignmentStyles[style.alignment], fontStyle(style), breakLongWords), () => {
    // A `div` without content would have no height; the `br` gives it that of a line.
    if (elements.length === 0) el("br", []);
    elements.forEach(element);
  });

/** The left text may wrap; when even its longest word finds no room beside the right one, that takes a line of its own. */
function sideBySide(left: readonly PrintElement[], right: readonly PrintElement[], settings: FontSettings): void {
  // Not `breakLongWords`: with `anywhere` the left cell's smallest width would be about one
  // letter, and the right cell would hardly ever move to a line of its own. `break-word` breaks
  // words too but leaves that width at the longest word.
  elAttr("div", styled(fontStyle(settings), "overflow-wrap: break-word;"), () => {
    elAttr("table", styled("table-layout: fixed; width: 100%; border-collapse: collapse; font: inherit;"), () => {
      elAttr("tr", styled("display: flex; flex-wrap: wrap; align-items: baseline;"), () => {
        // It starts at the width of its longest word and grows into the room that is left; a word
        // wider than the paper is held to 100%.
        const leftStyle = "flex: 1 1 min-content; min-width: 0; max-width: 100%; padding: 0; white-space: normal;";
        elAttr("td", styled(leftStyle), () => left.forEach(element));
        // The automatic margin keeps it at the right edge also on a line of its own; with
        // `border-box` the gap of 1ch counts towards the 100%.
        const rightStyle = "box-sizing: border-box; max-width: 100%; margin-left: auto; padding: 0 0 0 1ch;";
        elAttr("td", styled(rightStyle, "text-align: right;"), () => right.forEach(element));
      });
    });
  });
}

function htmlOfPrintCommand(command: PrintCommand): void {
  switch (command.tag) {
    case "Simple": {
      const [style, elements] = command.contents.contents;
      line(style, elements, command.contents.tag === "WordWrap" ? "text-align: justify;" : keepIndentation);
      return;
    }
    case "Separator":
      elAttr("hr", styled("border: 0; border-top: 1px solid black;"));
      return;
    case "SideBySide":
      sideBySide(command.left, command.right, command.style);
      return;
    case "QRCode":
      elAttr("img", {
        ...styled("display: block; margin: 12px auto; width: 200px; max-width: 100%;"),
        src: qrCodeDataUrl(command.contents),
      });
  }
}

export function printDocumentWidget(document: readonly PrintCommand[]): void {
  elPlain("style", () => text(pageStyle));
  document.forEach(htmlOfPrintCommand);
}
