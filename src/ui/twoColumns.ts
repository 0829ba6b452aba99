import { el } from "../fennic/dom/builder.ts";
import { attr, withClass, withClassWhen } from "../fennic/dom/props.ts";

interface TwoColumnsOptions {
  /** Twelfths of the width that the first column takes. */
  readonly first: number;
  /** The same in windows that have room for it beside the drawer, from 1440 px, if they differ there. */
  readonly firstWide?: number;
  /** Puts the first column at the right; where there is only one, it stays on top. */
  readonly swap?: boolean;
}

/** Below each other in narrow windows, side by side from 768 px. */
export function twoColumns(
  { first, firstWide = first, swap = false }: TwoColumnsOptions,
  a: () => void,
  b: () => void,
): void {
  const shares = attr("style", `--first: ${first}; --first-wide: ${firstWide}`);
  el("div", [withClass("two-columns"), withClassWhen(swap, "two-columns--swap"), shares], () => {
    el("div", [], a);
    el("div", [], b);
  });
}
