import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { attr, combineProps, dynAttr, dynClassWhen, onDomClickRun, withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { Ref } from "../fennic/ref.ts";
import { dataFieldId, pressable } from "./attributes.ts";

interface Tile<V> {
  readonly tag: "Tile";
  readonly widget: () => void;
  readonly value: V;
  /** A CSS colour for the background. */
  readonly color?: string | undefined;
  readonly tooltip: string;
  readonly testId?: string | undefined;
}
export type TilesGridItem<V> = Tile<V> | { readonly tag: "Heading"; readonly widget: () => void };
export const makeTile = <V>(options: Omit<Tile<V>, "tag">): Tile<V> => ({ tag: "Tile", ...options });
export const tilesHeading = (widget: () => void): TilesGridItem<never> => ({ tag: "Heading", widget });

/** What a tile of a selectable grid does: it chooses a value, or it acts. */
export type TileValue<T> =
  | { readonly tag: "Select"; readonly value: T }
  | { readonly tag: "Action"; readonly run: () => void };

const grid = withClass("tilesgrid mdclist");
const tileClasses = withClass("tilesgrid__tile mdc-ripple-surface mdc-ripple-surface--primary");

function tileProps({ tooltip, color, testId }: Tile<unknown>, run: () => void): readonly Prop[] {
  return [
    tileClasses,
    pressable,
    attr("title", tooltip),
    ...(color === undefined ? [] : [attr("style", `background-color: ${color};`)]),
    ...(testId === undefined ? [] : [dataFieldId(testId)]),
    onDomClickRun(run),
  ];
}

interface SelectableTilesOptions<T> {
  readonly same: (a: T, b: T) => boolean;
  readonly items: readonly TilesGridItem<TileValue<T>>[];
  readonly selection: Ref<T | undefined>;
  readonly gridProps?: readonly Prop[];
}

/** Tiles of which the chosen one is marked. */
export function selectableTilesGrid<T extends {}>(options: SelectableTilesOptions<T>): void {
  const { same, items, selection, gridProps = [] } = options;
  const markedWhenChosen = (value: T): Prop => {
    const isChosen = selection.dynamic.map((chosen) => chosen !== undefined && same(value, chosen));
    return combineProps(
      dynClassWhen(isChosen, "tilesgrid__tile--selected"),
      dynAttr("aria-pressed", isChosen.map(String)),
    );
  };
  el("div", [grid, ...gridProps], () => {
    for (const item of items) {
      if (item.tag === "Heading") {
        el("div", [tileClasses], item.widget);
        continue;
      }
      const { value } = item;
      if (value.tag === "Action") el("div", tileProps(item, value.run), item.widget);
      else {
        const choose = (): void => selection.write(value.value);
        el("div", [...tileProps(item, choose), markedWhenChosen(value.value)], item.widget);
      }
    }
  });
}

/** Tiles that tell which one was touched last; none is marked. */
export const tilesGrid = <T extends {}>(
  items: Dynamic<readonly TilesGridItem<T>[]>,
  target: Ref<T | undefined>,
  gridProps: readonly Prop[] = [],
): void =>
  el("div", [grid, ...gridProps], () =>
    dynWidgetWith(items, (all) => {
      for (const item of all) {
        if (item.tag === "Heading") {
          el("div", [withClass("tilesgrid__separator")], () =>
            el("span", [withClass("tilesgrid__tile-label tilesgrid__tile-label--heading")], item.widget),
          );
        } else {
          el(
            "div",
            tileProps(item, () => target.write(item.value)),
            () => el("span", [withClass("tilesgrid__tile-label")], item.widget),
          );
        }
      }
    }),
  );
