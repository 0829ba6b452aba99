import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { form } from "../form/form.ts";
import type { Form, FormKind } from "../form/form.ts";
import { pureResult } from "../form/result.ts";
import type { FieldPath } from "../form/value.ts";

/** What a button or row does when it is used; X is what the click tells it. */
export type Action<X = void> = ((x: X) => void) | WithFieldId<Action<X>> | TriggerField<X>;

/** An action under the name by which outside test drivers find its button. */
interface WithFieldId<A> {
  readonly fieldId: string;
  readonly action: A;
}
export const withFieldId = <A>(fieldId: string, action: A): WithFieldId<A> => ({ fieldId, action });

/** A button as a part of a record form: named by its place there, without a value of its own. */
interface TriggerField<X = void> extends Form<undefined> {
  readonly name: FieldPath;
  readonly handler: Ref<(x: X) => void>;
}
/** Its options are what the button does; until they come it does nothing. */
export const triggerField = <X = void>(): FormKind<TriggerField<X>, (x: X) => void> => ({
  make: (name) => ({
    name,
    handler: newRef<(x: X) => void>(() => {}),
    [form]: {
      merge: () => {},
      addContext: () => {},
      query: () => constDyn(pureResult(undefined)),
      dumpState: () => constDyn({}),
    },
  }),
  init(field, handler) {
    if (handler) field.handler.write(handler);
  },
});

export function runAction<X>(action: Action<X>, x: X): void {
  if (typeof action === "function") action(x);
  else if ("action" in action) runAction(action.action, x);
  else action.handler.read()(x); // read only now: the form may have been set up after its button
}

export function fieldIdOf<X>(action: Action<X>): string {
  if (typeof action === "function") return "";
  return "action" in action ? action.fieldId : action.name.join(".");
}
