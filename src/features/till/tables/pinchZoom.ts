import { domHandler } from "../../../fennic/dom/builder.ts";
import type { DomEvent, Prop } from "../../../fennic/dom/builder.ts";

interface Zoom {
  readonly read: () => number;
  readonly write: (factor: number) => void;
}

/** Two fingers on the element zoom; one still scrolls it. */
export function pinchZoom({ read, write }: Zoom): Prop {
  let startFactor = 1;
  let startDistance = 0;
  function start(): void {
    startFactor = read();
    startDistance = 0;
  }
  function move({ touches }: TouchEvent): void {
    const [a, b] = touches;
    if (touches.length !== 2 || !a || !b) return;
    const distance = Math.hypot(a.pageX - b.pageX, a.pageY - b.pageY);
    startDistance ||= distance;
    if (startDistance > 0) write((startFactor * distance) / startDistance);
  }
  // Some web views recognise the gesture themselves.
  function change(event: Event): void {
    const { scale = 1 } = event as { readonly scale?: number };
    if (scale !== 1) write(startFactor * scale);
  }
  return (element) => {
    // Passive: the browser needn't wait for them before it scrolls.
    const listen = <K extends string>(type: K, handler: (event: DomEvent<K>) => void): void =>
      element.addEventListener(type, domHandler(type, handler), { passive: true });
    listen("touchstart", start);
    listen("touchmove", move);
    listen("gesturestart", start);
    listen("gesturechange", change);
  };
}
