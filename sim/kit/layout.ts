import { el, text } from "../../src/fennic/dom/builder.ts";
import { dynWidgetWith } from "../../src/fennic/dom/dynWidget.ts";
import { attr, withClass } from "../../src/fennic/dom/props.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { listItem, loadingIndicator, mdcList, section } from "../../src/ui/elements.ts";
import { alwaysTrue, filler, fixedFooter } from "../../src/ui/fixedFooter.ts";
import { moveArrayItem, sortableList } from "../../src/ui/sortableList.ts";
import { swipeableView } from "../../src/ui/swipeableView.ts";
import type { Demos } from "./page.ts";

const page = (name: string, colour: string) => ({
  key: name,
  columns: [
    {
      ratio: 65,
      scrollable: true,
      widget: () => el("div", [attr("style", `height: 30rem; background: ${colour}`)], () => text(name)),
    },
    { ratio: 35, minWidth: 120, scrollable: false, widget: () => text("Second column") },
  ],
});

export const demos: Demos = {
  "Swipeable view": () => {
    const current = newRef("Menu");
    el("div", [attr("style", "height: 12rem"), withClass("section")], () =>
      swipeableView({ same: (a, b) => a === b, current, tabs: [page("Menu", "#ecebf7"), page("Cart", "#e8f5ec")] }),
    );
  },
  "Rows that can be dragged": () => {
    const names = newRef<readonly string[]>(["Number", "Address", "Dishes", "Total"]);
    section(() =>
      dynWidgetWith(names.dynamic, (all) =>
        mdcList(
          [
            sortableList({
              animation: 150,
              dragClass: "list__item--sortable-drag",
              onEnd: (move) => names.modify((before) => moveArrayItem(move.oldIndex, move.newIndex, before)),
            }),
          ],
          () => all.forEach((name) => listItem([attr("tabindex", "0")], () => text(name))),
        ),
      ),
    );
  },
  Loading: () => loadingIndicator("Loading orders"),
  "Footer (at the lower edge)": () =>
    fixedFooter(alwaysTrue, "SpaceBetween", () => {
      filler();
      el("button", [withClass("mdc-button mdc-button--raised")], () => text("Save"));
    }),
};
