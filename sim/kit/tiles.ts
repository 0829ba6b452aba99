import { el, text } from "../../src/fennic/dom/builder.ts";
import { withClass } from "../../src/fennic/dom/props.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { makeTile, selectableTilesGrid, tilesGrid, tilesHeading } from "../../src/ui/tiles.ts";
import type { TileValue } from "../../src/ui/tiles.ts";
import type { Demos } from "./page.ts";

const minutes = (count: number) =>
  makeTile<TileValue<number>>({
    widget: () =>
      el("span", [withClass("tilesgrid__tile-label tilesgrid__tile-label--centered")], () => text(`${count} min`)),
    value: { tag: "Select", value: count },
    tooltip: `${count} minutes`,
    testId: `Kit.${count}`,
  });
const dish = (name: string, color?: string) =>
  makeTile({ widget: () => text(name), value: name, tooltip: name, color });

export const demos: Demos = {
  "Preparation times": () =>
    selectableTilesGrid({
      same: (a, b) => a === b,
      selection: newRef<number | undefined>(20),
      items: [5, 10, 15, 20, 30, 45, 60].map(minutes),
      gridProps: [withClass("tilesgrid--tiny_columns")],
    }),
  Menu: () =>
    tilesGrid(
      constDyn([
        tilesHeading(() => text("Pizza")),
        ...[
          "Margherita",
          "Capricciosa with a very long list of things on top that no tile could ever show in full",
          "Quattro formaggi",
        ].map((name) => dish(name)),
        tilesHeading(() => text("Drinks")),
        dish("Water", "#e3f1fb"),
        dish("Lemonade", "#fdf3c8"),
      ]),
      newRef<string | undefined>(undefined),
    ),
  "Wide columns": () =>
    tilesGrid(
      constDyn(["Network printer", "Bluetooth printer"].map((name) => dish(name))),
      newRef<string | undefined>(undefined),
      [withClass("tilesgrid--wide_columns")],
    ),
};
