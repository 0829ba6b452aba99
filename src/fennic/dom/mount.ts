import { onCleanup } from "../../core/environment.ts";
import { runBuilder } from "./builder.ts";
import { newSlot } from "./slot.ts";

/** Builds a widget at the end of any node. What ends it also takes its nodes out. */
export const runWidgetInSlot = <T>(parent: Node, widget: () => T): [result: T, end: () => void] =>
  runBuilder(parent, () => {
    const slot = newSlot();
    onCleanup(() => slot.destroy());
    return slot.replace(widget);
  });

/** Builds a widget elsewhere in the page; it goes with the scope that is being built. */
export function mountAt<T>(parent: Node, widget: () => T): T {
  const [result, end] = runWidgetInSlot(parent, widget);
  onCleanup(end);
  return result;
}
export const mountInBody = <T>(widget: () => T): T => mountAt(document.body, widget);

/** Builds a widget that stays as long as its parent. */
export const renderAt = <T>(parent: Node, widget: () => T): T => runWidgetInSlot(parent, widget)[0];
export const renderInBody = <T>(widget: () => T): T => renderAt(document.body, widget);
