import { onCleanup } from "../core/environment.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";

/** Occurs when the host has a network again, until the scope ends. A page hears of it, a test in Node doesn't. */
export function networkReturn(): Event<void> {
  const { event, fire } = newRootEvent<void>();
  if (typeof window !== "undefined") {
    const tell = (): void => fire();
    window.addEventListener("online", tell);
    onCleanup(() => window.removeEventListener("online", tell));
  }
  return event;
}
