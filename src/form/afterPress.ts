import { onCleanup } from "../core/environment.ts";
import { dynChanges } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";

let isPressed = false;
let isListening = false;
const waiting = new Set<() => void>();

function release(): void {
  isPressed = false;
  const updates = [...waiting];
  waiting.clear();
  for (const update of updates) update();
}
function listen(): void {
  if (isListening) return;
  isListening = true;
  // The list of a select and the context menu keep the release to themselves.
  const press = ({ button, target }: MouseEvent): void => {
    isPressed = button === 0 && !(target instanceof HTMLSelectElement);
  };
  const end = (): void => void scheduleTimeout(0, release); // the click comes right after the release
  window.addEventListener("mousedown", press, true);
  window.addEventListener("mouseup", end, true);
  window.addEventListener("dragend", end, true);
  window.addEventListener("blur", end);
}

/**
 * Follows the dynamic, but stands still while the mouse or a finger is down. Whoever presses a button leaves a field by that:
 * if the field's messages came or went at once, the button would move away before the click.
 */
export function afterPress<T>(value: Dynamic<T>): Dynamic<T> {
  listen();
  const shown = newRef(value.read());
  const update = (): void => shown.write(value.read());
  subscribeEvent(() => (isPressed ? void waiting.add(update) : update()), dynChanges(value));
  onCleanup(() => waiting.delete(update));
  return shown.dynamic;
}
