/*
 * Draws the demos of cards, the customer's note, two columns and tables. The demos are functions
 * under their titles, so nothing is drawn until one is called. The note card is used twice, alone
 * and as the first of two columns, and the rows of the striped table share one helper.
 */
import { el, text } from "../../src/fennic/dom/builder.ts";
import { withClass } from "../../src/fennic/dom/props.ts";
import { card, cardBody, cardHeader, cardHeaderStatusIcon, cardText, cardTitle } from "../../src/ui/elements.ts";
import { customerNote } from "../../src/ui/customerNote.ts";
import { distanceMapButton } from "../../src/ui/distanceMapButton.ts";
import { icon } from "../../src/ui/icon.ts";
import { iconNote, iconWarning } from "../../src/ui/icons.ts";
import { plainTable, stripedTable } from "../../src/ui/table.ts";
import { multilineText } from "../../src/ui/textLines.ts";
import { titledCardBlock } from "../../src/ui/titledCardBlock.ts";
import { twoColumns } from "../../src/ui/twoColumns.ts";
import type { Demos } from "./page.ts";

/** Figures stand at the right. */
const cells = (tag: string, [name, ...figures]: readonly string[]): void =>
  el("tr", [], () => {
    // The type can't promise a first element, so a row must be given at least one text.
    el(tag, [], () => text(name!));
    figures.forEach((value) => el(tag, [withClass("u-text-right")], () => text(value)));
  });

const noteCard = (): void =>
  card(() => {
    cardHeader(() => {
      el("div", [], () => {
        cardTitle(() => text("Table 12"));
        cardText(() => text("Terrace, 4 guests"));
      });
      cardHeaderStatusIcon([withClass("u-color-warning")], () => icon(iconWarning));
    });
    cardBody(() => titledCardBlock(iconNote, "Customer's note", () => multilineText("No onions,\nplease")));
  });

export const demos: Demos = {
  Card: noteCard,
  "What the customer asks for": () => customerNote("Customer's note", "No nuts!\nRing twice."),
  "Two columns, 5 and 7 twelfths": () =>
    twoColumns({ first: 5, firstWide: 4 }, noteCard, () =>
      card(() =>
        plainTable([
          ["Address", () => text("Długa 15/3, 31-147 Kraków")],
          ["Distance", () => distanceMapButton(1250, () => {})],
          ["Payment", () => text("Card")],
        ]),
      ),
    ),
  "Striped table": () =>
    card(() =>
      stripedTable({
        head: () => cells("th", ["Payment", "Orders", "Sum"]),
        body: () =>
          ["Cash", "Card", "Online"].forEach((name, i) => cells("td", [name, `${i + 3}`, `${i * 120 + 85},00 zł`])),
        // The total is written by hand and must follow the rows above: 3 + 4 + 5 orders make 12,
        // and 85 + 205 + 325 make 615.
        foot: () => cells("td", ["Total", "12", "615,00 zł"]),
      }),
    ),
};
