/*
 * Checks how a parametric value, a set of options each under a condition, is settled by what is
 * known of an order. The table runs every case through both `evaluateParametric` and `isPossible`,
 * because the two answer differently while a parameter is open. Two further tests pin down that an
 * open condition doesn't count as true, and what a partial evaluation leaves over. Conditions and
 * known values have the same shape, so the same helpers build both.
 */
import { expect, test } from "vitest";
import { always, condition, customChoice, entityId, parametricOf } from "../../../sim/menuParts.ts";
import type { InternalParameterChoiceId, InternalParameterId, Parametric } from "../../model/menu/parametric.ts";
import type { MenuFulfillmentMethod, MenuOrderOrigin } from "../../model/menu/vocabulary.ts";
import { evaluateParametric, isPossible, parametricIsTrue, partiallyEvaluateParametric } from "./parametric.ts";
import type { ParameterValues } from "./parametric.ts";

/**
 * Gives one entry of a condition, the parameter with its choice. `as const` keeps it a pair with
 * literal tags instead of a loose array.
 */
const internal = (id: InternalParameterId, choice: InternalParameterChoiceId) =>
  [
    { tag: "InternalParameter", contents: id },
    { tag: "InternalParameterChoice", contents: choice },
  ] as const;
const by = (contents: MenuFulfillmentMethod) =>
  internal({ tag: "FulfillmentMethod" }, { tag: "FulfillmentMethodChoice", contents });
const from = (contents: MenuOrderOrigin) => internal({ tag: "Origin" }, { tag: "OriginChoice", contents });
const size = entityId(1, 1);
const large = customChoice(size, entityId(2, 1));

/**
 * With "Delivery" known, both conditions shrink to the empty one. The option whose condition sorts
 * last then replaces the other, which gives 12 and not 10.
 */
const dearerDelivered = parametricOf([condition(), 10], [condition(by("Delivery")), 12]);
const none = parametricOf<number>();
// The columns are name, value, what is known, the expected value or error tag, and whether it is
// still possible. In the row about the greatest condition, both options hold for a delivery
// ordered by phone; the sort order of the conditions decides for 12, not the number of parameters
// they name.
test.each<readonly [string, Parametric<unknown>, ParameterValues, unknown, boolean]>([
  ["the only option holds always", always(5), condition(by("Delivery")), 5, true],
  ["no option", none, condition(), "Impossible", false],
  ["a condition beats none", dearerDelivered, condition(by("Delivery")), 12, true],
  ["where no condition holds", dearerDelivered, condition(by("Takeaway")), 10, true],
  ["nothing known", dearerDelivered, condition(), "Undetermined", true],
  [
    "the greatest condition, not the most specific",
    parametricOf([condition(by("Delivery")), 12], [condition(from("Phone"), by("Delivery")), 11]),
    condition(from("Phone"), by("Delivery")),
    12,
    true,
  ],
  [
    "a parameter that only a ruled-out option names",
    parametricOf([condition(from("Online"), large), 1], [condition(from("Phone")), 2]),
    condition(from("Phone")),
    "Undetermined",
    true,
  ],
  ["ruled out", parametricOf([condition(from("Online")), 1]), condition(from("Phone")), "Impossible", false],
  ["false for sure", always(false), condition(), false, false],
  ["false either way", parametricOf([condition(large), false]), condition(), "Undetermined", false],
  [
    "true for some size",
    parametricOf([condition(), false], [condition(large), true]),
    condition(),
    "Undetermined",
    true,
  ],
])("%s", (_, value, known, expected, possible) => {
  const evaluation = evaluateParametric(value, known);
  // An error is reduced to its tag, so one column can hold values and failures alike.
  expect(evaluation.ok ? evaluation.value : evaluation.error.tag).toBe(expected);
  // `isPossible` ignores missing parameters and looks for a remaining option that holds something
  // other than false. That is why "Undetermined" occurs with true as well as with false.
  expect(isPossible(value, known)).toBe(possible);
});

// `parametricIsTrue` needs a settled evaluation: with the size unknown the result is
// "Undetermined", which counts as false here even though `isPossible` would say true.
test("an open condition is no true one", () => {
  expect(parametricIsTrue(parametricOf([condition(large), true]), condition())).toBe(false);
  expect(parametricIsTrue(parametricOf([condition(large), true]), condition(large))).toBe(true);
});

test("what is known drops out of the conditions that remain", () => {
  const value = parametricOf([condition(from("Online"), large), 1], [condition(from("Phone")), 2]);
  const { missingParameters, remainingOptions } = partiallyEvaluateParametric(value, condition(from("Phone")));
  // "Phone" rules out the first option, yet the size that it names is still reported as missing.
  expect([...missingParameters]).toEqual([large[0]]);
  // The second option loses its one parameter because that is known, so its condition has size 0
  // while its value 2 stays.
  expect([...remainingOptions.values].map(([left, held]) => [left.size, held])).toEqual([[0, 2]]);
});
