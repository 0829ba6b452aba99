import { equal } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import type { Dynamic } from "./dynamic.ts";
import { Ref, newRef } from "./ref.ts";

/** A choice that takes only what is offered. One that is no longer offered stays until the next write. */
export interface ChoiceRef<T> {
  readonly choices: Dynamic<readonly T[]>;
  readonly currentChoice: Ref<T>;
}
/** Several choices at a time, each at most as often as it is offered. */
export interface MultiChoiceRef<T> {
  readonly choices: Dynamic<readonly T[]>;
  readonly currentChoices: Ref<readonly T[]>;
}

export function makeChoiceRef<T>(schema: Schema<T>, choices: Dynamic<readonly T[]>, ref: Ref<T>): ChoiceRef<T> {
  const isOffered = (offered: readonly T[], chosen: T): boolean =>
    offered.some((choice) => equal(schema, chosen, choice));
  return { choices, currentChoice: guarded(isOffered, choices, ref) };
}
export const newChoiceRef = <T>(schema: Schema<T>, choices: Dynamic<readonly T[]>, initial: T): ChoiceRef<T> =>
  makeChoiceRef(schema, choices, newRef(initial));

export function makeMultiChoiceRef<T>(
  schema: Schema<T>,
  choices: Dynamic<readonly T[]>,
  ref: Ref<readonly T[]>,
): MultiChoiceRef<T> {
  const areOffered = (offered: readonly T[], chosen: readonly T[]): boolean => {
    const left = [...chosen];
    for (const choice of offered) {
      const at = left.findIndex((one) => equal(schema, one, choice));
      if (at >= 0) left.splice(at, 1);
    }
    return left.length === 0;
  };
  return { choices, currentChoices: guarded(areOffered, choices, ref) };
}
export const newMultiChoiceRef = <T>(
  schema: Schema<T>,
  choices: Dynamic<readonly T[]>,
  initial: readonly T[],
): MultiChoiceRef<T> => makeMultiChoiceRef(schema, choices, newRef(initial));

/** A refused write changes the ref to the value that it has, so that whatever shows it is set right again. */
const guarded = <T, V>(
  accepts: (offered: readonly T[], value: V) => boolean,
  choices: Dynamic<readonly T[]>,
  ref: Ref<V>,
): Ref<V> =>
  new Ref(ref.dynamic, (f) => {
    const offered = choices.read();
    ref.modify((before) => {
      const value = f(before);
      return accepts(offered, value) ? value : before;
    });
  });
