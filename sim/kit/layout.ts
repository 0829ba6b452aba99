/*
 * Draws the demos of larger layout parts: swipeable pages, draggable rows, tabs, a scrolling box,
 * the loading sign and a save footer. State lives in refs made when a demo is drawn; handlers
 * write to a ref, and the widgets that follow it change.
 */
import { string as textSchema } from "../../src/core/schema.ts";
import { delay, hostTimer } from "../../src/core/timer.ts";
import { el, text } from "../../src/fennic/dom/builder.ts";
import { dynWidgetWith } from "../../src/fennic/dom/dynWidget.ts";
import { attr, dynClassUnless, onDomEvent, withClass } from "../../src/fennic/dom/props.ts";
import { newChoiceRef } from "../../src/fennic/choiceRef.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { scrollable } from "../../src/ui/attributes.ts";
import { listItem, loadingIndicator, mdcList, section } from "../../src/ui/elements.ts";
import { alwaysTrue } from "../../src/ui/fixedFooter.ts";
import { pageTabs } from "../../src/ui/pageTabs.ts";
import { saveFooter } from "../../src/ui/saveFooter.ts";
import { moveArrayItem, sortableList } from "../../src/ui/sortableList.ts";
import { swipeableView } from "../../src/ui/swipeableView.ts";
import { newCall } from "../../src/fennic/call.ts";
import type { Demos } from "./page.ts";

/**
 * Makes one page of the swipeable view; its name is also its key, so names must differ. The ratios
 * 65 and 35 add up to 100.
 */
const page = (name: string, colour: string) => ({
  key: name,
  columns: [
    {
      ratio: 65,
      scrollable: true,
      // With 30rem this is taller than the 12rem box of the demo, so the column has something to
      // scroll.
      widget: () => el("div", [attr("style", `height: 30rem; background: ${colour}`)], () => text(name)),
    },
    { ratio: 35, minWidth: 120, scrollable: false, widget: () => text("Second column") },
  ],
});

export const demos: Demos = {
  "Swipeable view": () => {
    // Has to be the key of one of the tabs given below.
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
              // The drag only reports the old and the new index. Writing the moved list to names
              // redraws the rows from it, so the ref and not the page holds the true order.
              onEnd: (move) => names.modify((before) => moveArrayItem(move.oldIndex, move.newIndex, before)),
            }),
          ],
          () => all.forEach((name) => listItem([attr("tabindex", "0")], () => text(name))),
        ),
      ),
    );
  },
  "Tabs of a page, which stay in sight": () => {
    // The starting choice must be among the listed ones.
    const side = newChoiceRef(textSchema, constDyn(["Shown", "Removed"]), "Shown");
    pageTabs(side, textSchema, (name) => name);
  },
  "A box whose scrollbar shows only under the mouse": () => {
    const isOver = newRef(false);
    // Pointerenter and pointerleave don't fire when the pointer moves between the children, so the
    // scrollbar doesn't flicker on the way from one paragraph to the next.
    const hover = [
      onDomEvent("pointerenter", () => isOver.write(true)),
      onDomEvent("pointerleave", () => isOver.write(false)),
    ];
    const box = [attr("style", "height: 6rem; overflow: auto"), dynClassUnless(isOver.dynamic, "u-hide-scrollbar")];
    section([...box, ...hover, scrollable], () =>
      ["Soups", "Pizza", "Pasta", "Salads", "Desserts", "Drinks"].forEach((name) => el("p", [], () => text(name))),
    );
  },
  Loading: () => loadingIndicator("Loading orders"),
  "Footer of a page that edits something (at the lower edge)": () => {
    // Fails each time after 800 ms, so the footer can be seen both waiting and after an error.
    const store = async (signal: AbortSignal) => {
      await delay(hostTimer, 800, signal);
      // "as const" keeps ok as the literal false, which marks the result as a failure for the type
      // checker.
      return { ok: false, error: "The kitchen's printer is gone" } as const;
    };
    const save = newCall((_: void, signal) => store(signal), { tell: (error) => console.log(error) });
    saveFooter({ cancel() {}, save, canSave: alwaysTrue });
  },
};
