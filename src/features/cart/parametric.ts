import type { Result } from "../../core/result.ts";
import { equal } from "../../core/schema.ts";
import { sortedEntries, SortedMap, SortedSet } from "../../core/sortedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import { ParameterChoiceId, ParameterCondition, ParameterId } from "../../model/menu/parametric.ts";
import type { InternalParameterChoiceId, InternalParameterId, Parametric } from "../../model/menu/parametric.ts";
import type { CustomParameterValues } from "../../model/menu/vocabulary.ts";

/** What is known of an order's circumstances and of the choices made for a dish. */
export type ParameterValues = ParameterCondition;

export const fromInternalParameterValues = (
  values: ReadonlyMap<InternalParameterId, InternalParameterChoiceId>,
): ParameterValues =>
  new SortedMap<ParameterId, ParameterChoiceId>(
    ParameterId,
    [...values].map(([id, choice]) => [
      { tag: "InternalParameter", contents: id },
      { tag: "InternalParameterChoice", contents: choice },
    ]),
  );

export const fromCustomParameterValues = (values: CustomParameterValues): ParameterValues =>
  new SortedMap<ParameterId, ParameterChoiceId>(
    ParameterId,
    [...values].map(([id, choice]) => [
      { tag: "CustomParameter", contents: id },
      { tag: "CustomParameterChoice", contents: choice },
    ]),
  );

/** Both values' entries; the first one's win. */
export const joinParameterValues = (first: ParameterValues, second: ParameterValues): ParameterValues =>
  new SortedMap(ParameterId, [...second, ...first]);

export const customParameterIds = (parameters: Iterable<ParameterId>): readonly MenuEntityId[] =>
  [...parameters].flatMap((id) => (id.tag === "CustomParameter" ? id.contents : []));

/** Every parameter that a condition names, also where the order's circumstances rule that condition out. */
export const parametricParameters = ({ values }: Parametric<unknown>): readonly ParameterId[] =>
  [...values.keys()].flatMap((condition) => [...condition.keys()]);

interface PartialEvaluation<T> {
  readonly missingParameters: ReadonlySet<ParameterId>;
  /** What can still hold, under what is still to be known. */
  readonly remainingOptions: Parametric<T>;
}

function remainingOptions<T>(value: Parametric<T>, known: ParameterValues): Parametric<T> {
  const { values } = value;
  if (values.size === 1 && [...values.keys()][0]!.size === 0) return value; // most are the same always
  const remaining: (readonly [ParameterCondition, T])[] = [];
  for (const [condition, held] of sortedEntries(ParameterCondition, values)) {
    const choices = [...condition];
    const isRuledOut = choices.some(([parameter, choice]) => {
      const actual = known.get(parameter);
      return actual !== undefined && !equal(ParameterChoiceId, actual, choice);
    });
    const open = choices.filter(([parameter]) => !known.has(parameter));
    if (!isRuledOut)
      remaining.push([open.length < choices.length ? new SortedMap(ParameterId, open) : condition, held]);
  }
  // Where nothing is left to tell options apart the last one holds: the one with the greatest condition.
  return { values: new SortedMap(ParameterCondition, remaining) };
}

export const partiallyEvaluateParametric = <T>(value: Parametric<T>, known: ParameterValues): PartialEvaluation<T> => ({
  missingParameters: new SortedSet(
    ParameterId,
    parametricParameters(value).filter((parameter) => !known.has(parameter)),
  ),
  remainingOptions: remainingOptions(value, known),
});

type ParametricEvaluationError<T> =
  | ({ readonly tag: "Undetermined" } & PartialEvaluation<T>)
  | { readonly tag: "Impossible" };

export function evaluateParametric<T>(
  value: Parametric<T>,
  known: ParameterValues,
): Result<T, ParametricEvaluationError<T>> {
  const evaluation = partiallyEvaluateParametric(value, known);
  if (evaluation.missingParameters.size > 0) return { ok: false, error: { tag: "Undetermined", ...evaluation } };
  const [option] = evaluation.remainingOptions.values;
  return option ? { ok: true, value: option[1] } : { ok: false, error: { tag: "Impossible" } };
}

/** Whether a condition can still hold, or a price still be known. */
export const isPossible = (value: Parametric<unknown>, known: ParameterValues): boolean =>
  [...remainingOptions(value, known).values.values()].some((held) => held !== false);

export function parametricIsTrue(value: Parametric<boolean>, known: ParameterValues): boolean {
  const evaluation = evaluateParametric(value, known);
  return evaluation.ok && evaluation.value;
}
