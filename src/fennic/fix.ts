import { Event, newRootEvent, subscribeEvent } from "./event.ts";

/**
 * For an event that depends on its own earlier occurrences: f makes the output from the input, and what occurs there comes
 * back as the input in a stabilisation of its own.
 */
export function fixFRP<T, R>(f: (input: Event<T>) => readonly [output: Event<T>, result: R]): R {
  const { event, fire } = newRootEvent<T>();
  const [output, result] = f(event);
  subscribeEvent(fire, output);
  return result;
}

interface Loop {
  readonly event: Event<unknown>;
  readonly fire: (value: never) => void;
}
type Loops = { readonly [label: string]: Loop | Loops };
type EventsOf<L> = { readonly [K in keyof L]: L[K] extends Loop ? L[K]["event"] : EventsOf<L[K]> };

/** The same for several events, given as a record of new root events, which may hold further records. */
export function fixRecord<L extends Loops, R>(
  loops: L,
  f: (inputs: EventsOf<L>) => readonly [outputs: EventsOf<L>, result: R],
): R {
  const [outputs, result] = f(inputsOf(loops) as EventsOf<L>);
  close(loops, outputs as Events);
  return result;
}
type Events = { readonly [label: string]: Event<never> | Events };

const isLoop = (loop: Loop | Loops): loop is Loop => loop["event"] instanceof Event;
const inputsOf = (loops: Loops): unknown =>
  Object.fromEntries(Object.entries(loops).map(([label, loop]) => [label, isLoop(loop) ? loop.event : inputsOf(loop)]));
function close(loops: Loops, outputs: Events): void {
  for (const label of Object.keys(loops).sort().reverse()) {
    const loop = loops[label]!;
    if (isLoop(loop)) subscribeEvent(loop.fire, outputs[label] as Event<never>);
    else close(loop, outputs[label] as Events);
  }
}
