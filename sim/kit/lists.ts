/*
 * Draws the demos of lists: rows that are links or buttons, rows of columns, cards, rows with
 * buttons in them and rows of two lines. Two helpers supply the content that several demos share,
 * and they are passed as functions, so each row draws its own copy. Most handlers do nothing; the
 * ones that act flip a ref, and what is drawn from it follows.
 */
import { el, text } from "../../src/fennic/dom/builder.ts";
import { withClass } from "../../src/fennic/dom/props.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { checkboxInput } from "../../src/form/fieldOperations.ts";
import { withFieldId } from "../../src/ui/action.ts";
import { iconButton } from "../../src/ui/buttons.ts";
import {
  avatar,
  listCol,
  listGroup,
  listGroupSubheader,
  listItem,
  listItemGraphic,
  listItemMeta,
  listItemSecondaryText,
  listItemText,
  listRow,
  mdcList,
  mdcListDiv,
  section,
  listColMain,
} from "../../src/ui/elements.ts";
import { icon } from "../../src/ui/icon.ts";
import { iconChevronRight, iconDelete, iconShoppingBag } from "../../src/ui/icons.ts";
import { routeLink } from "../../src/ui/link.ts";
import { listCheckbox, listItemButton, listItemLink, listItemSelectedWhen } from "../../src/ui/listItems.ts";
import { expandButton, insideRow } from "../../src/ui/rowButtons.ts";
import type { Demos } from "./page.ts";

/**
 * Long enough to need wrapping or cutting in a narrow row, which is what these demos make visible.
 */
const order = "Anna Kowalska, Długa 15/3, 31-147 Kraków (Stare Miasto), second entrance behind the yard";

/**
 * The content of one row: an avatar, a main column with two lines of text, and the time.
 */
function columns(): void {
  listCol(() => avatar("AK", "Anna Kowalska"));
  listColMain(() => {
    listItemText(() => text(order));
    listItemSecondaryText(() => text("3x Margherita, Tiramisu"));
  });
  // The time must not be squeezed when the long address beside it takes up the room.
  listCol([withClass("list__col--no-shrink")], () => text("18:45"));
}

/**
 * The content of one list item made of three rows, a header, a body and a footer, where columns
 * makes a single row.
 */
function rows(): void {
  listRow([withClass("list__row--header")], () => {
    listColMain(() => text("1204"));
    listCol(() => text("86,00 zł"));
  });
  listRow(() => {
    listColMain(() => text(order));
    listCol([withClass("list__col--supporting list__col--supporting--text-align-right")], () => text("in 25 minutes"));
  });
  listRow([withClass("list__row--footer")], () => listColMain(() => text("Paid by card")));
}

export const demos: Demos = {
  "Rows that can be touched": () =>
    section(() =>
      mdcListDiv(() => {
        // Shared by two rows: the checkbox sits in the first, and pressing the second flips it
        // from outside.
        const ticked = newRef(true);
        listItemLink(routeLink("Help"), () => {
          listCheckbox(checkboxInput(ticked), { name: "Order 1204" });
          columns();
        });
        // The wrapper gives the handler a field id, which the plain handlers in these demos go
        // without.
        listItemButton(
          withFieldId("Kit.row", () => ticked.modify((value) => !value)),
          columns,
        );
        // Selected for good, because the value it follows is constant; pressing the row changes
        // nothing.
        listItemButton(() => {}, [listItemSelectedWhen(constDyn(true))], columns);
      }),
    ),
  "Rows of columns": () =>
    section(() => mdcList(() => [1, 2].forEach(() => listItem([withClass("list__item--cols")], rows)))),
  "Text that wraps": () => section(() => mdcList([withClass("list-multiline")], () => listItem(columns))),
  "Separate cards": () =>
    mdcListDiv([withClass("list--card")], () => {
      listItemButton(() => {}, columns);
      listItemButton(() => {}, [listItemSelectedWhen(constDyn(true))], columns);
      listItemButton(() => {}, columns);
    }),
  "Buttons in rows": () => {
    // One ref for both rows, so expanding one of them turns the button of the other as well.
    const isExpanded = newRef(false);
    section(() =>
      mdcListDiv([withClass("list--sortable")], () =>
        ["Order number", "Customer's notes"].forEach((name) =>
          listItemLink(routeLink("Help"), () => {
            el("span", [withClass("list__drag-handle")], () => text(".. .. .. .."));
            listColMain(() => text(name));
            // The button lies within a row that is itself a link, so its handler goes through
            // insideRow instead of being passed bare.
            iconButton(
              insideRow(() => {}),
              { icon: iconDelete, name: "Delete" },
            );
            expandButton(isExpanded.dynamic, () => isExpanded.modify((open) => !open));
          }),
        ),
      ),
    );
  },
  "Rows of two lines": () =>
    section(() =>
      mdcList([withClass("mdc-list--two-line")], () =>
        ["Pizzeria", "Bistro"].forEach((name) =>
          el("li", [withClass("mdc-list-item")], () =>
            listItemText(() => {
              el("span", [withClass("mdc-list-item__primary-text")], () => text(name));
              el("span", [withClass("mdc-list-item__secondary-text")], () => text(order));
            }),
          ),
        ),
      ),
    ),
  "The kit's own parts": () =>
    section(() =>
      listGroup(() => {
        // Names the group and stands outside the list, so it isn't counted as one of its items.
        listGroupSubheader(() => text("Take away"));
        mdcList(() =>
          listItem(() => {
            // The order in the code is the order in the row: the graphic first, then the text, and
            // the chevron at the end.
            listItemGraphic(() => icon(iconShoppingBag));
            listItemText(() => text("Order 1204"));
            listItemMeta(() => icon(iconChevronRight));
          }),
        );
      }),
    ),
};
