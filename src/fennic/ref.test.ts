/*
 * Checks refs by writing through a derived ref and reading the outcome at its source, and the
 * other way round. Where `changesOf` is used, the test pins the number and order of the changes as
 * well as the last value. The tests on choices start from a value that isn't offered, so that a
 * refused write can be told from an accepted one.
 */
import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { int } from "../core/schema.ts";
import { makeChoiceRef, newMultiChoiceRef } from "./choiceRef.ts";
import { dynChanges, newRootDynamic } from "./dynamic.ts";
import { newRootEvent, subscribeEventUnscoped } from "./event.ts";
import {
  bindRefWidget,
  constRef,
  focusRef,
  focusRefDyn,
  invariantRef,
  newRef,
  newRefWithUpdates,
  switchRef,
} from "./ref.ts";
import type { Ref } from "./ref.ts";

/**
 * Hears changes from this call on, not the value held at the time. Nothing releases the
 * subscription, so the returned array keeps filling while the test goes on.
 */
const changesOf = <T>(ref: Ref<T>): T[] => {
  const seen: T[] = [];
  subscribeEventUnscoped((value) => void seen.push(value), dynChanges(ref.dynamic));
  return seen;
};

interface Table {
  readonly seats: number;
  readonly guests: number;
}
const seats = {
  get: (table: Table) => table.seats,
  set: (table: Table, value: number) => ({ ...table, seats: value }),
};
const guests = {
  get: (table: Table) => table.guests,
  set: (table: Table, value: number) => ({ ...table, guests: value }),
};

test("refs made of a ref read and change its value", () => {
  const table = newRef<Table>({ seats: 4, guests: 2 });
  const changes = changesOf(table);
  const lens = newRef(seats);
  // `part` looks up the lens anew at each write, so the same ref goes to the seats first and to
  // the guests once `lens` has changed.
  const part = focusRefDyn(lens.dynamic, table);
  const textOfSeats = invariantRef(String, Number, focusRef(seats, table));
  focusRef(seats, table).modify((n) => n + 1);
  // The 5 reads as "5", the appended zero makes "50", and `Number` brings 50 back into the table.
  textOfSeats.modify((text) => `${text}0`);
  part.write(6);
  // Changes what `part` reads but not the table itself, hence no entry in `changes` for this step.
  lens.write(guests);
  part.modify((n) => n + 1);
  expect(changes.map((now) => [now.seats, now.guests])).toEqual([
    [5, 2],
    [50, 2],
    [6, 2],
    [6, 3],
  ]);
  expect([part.read(), textOfSeats.read()]).toEqual([3, "6"]);
});

test("a constant stays, a switched ref writes the present one, updates and widgets write until the scope ends", () => {
  const constant = constRef(1);
  constant.write(2);
  const [a, b] = [newRef(1), newRef(2)];
  const which = newRef(a);
  const switched = switchRef(which.dynamic);
  which.write(b);
  // Reaches the ref held at the moment: `b` goes from 2 to 20 while `a` keeps its 1.
  switched.modify((value) => value * 10);
  expect([constant.read(), a.read(), b.read(), switched.read()]).toEqual([1, 1, 20, 20]);

  const updates = newRootEvent<(value: number) => number>();
  const entered = newRootEvent<number>();
  // Both subscriptions are made inside this scope, so the one `end` releases them together.
  const [ref, end] = runCleanupScope(() => {
    const made = newRefWithUpdates(1, updates.event);
    bindRefWidget(() => entered.event, made);
    return made;
  });
  updates.fire((value) => value + 1);
  updates.fire((value) => value * 5);
  // (1 + 1) * 5 is 10; in the other order it would be 6.
  expect(ref.read()).toBe(10);
  entered.fire(7);
  end();
  updates.fire(() => 0);
  entered.fire(0);
  expect(ref.read()).toBe(7);
});

test("a choice takes only what is offered; a refused write tells the present value again", () => {
  const { dynamic: choices, set } = newRootDynamic([1, 2, 3]);
  const { currentChoice } = makeChoiceRef(int, choices, newRef(9));
  const changes = changesOf(currentChoice);
  currentChoice.write(2);
  currentChoice.write(4);
  // Withdrawing 2 neither removes it from the ref nor tells a change. The new list counts for the
  // writes that follow.
  set([1]);
  expect(currentChoice.read()).toBe(2);
  currentChoice.write(3);
  // The refused 3 left 2 in place, so this gives 1, the one number still offered.
  currentChoice.modify((value) => value - 1);
  expect(changes).toEqual([2, 2, 2, 1]);
});

// Repeats count: 3 is offered twice and may be taken twice, 1 only once. Order doesn't matter, and
// an empty selection is fine.
test.each([
  [[2, 1], true],
  [[], true],
  [[3, 3], true],
  [[1, 1], false],
  [[4], false],
])("of the choices 1, 2, 3, 3 the selection %j is taken: %s", (selection, isTaken) => {
  const { currentChoices } = newMultiChoiceRef(int, newRootDynamic([1, 2, 3, 3]).dynamic, [9]);
  currentChoices.write(selection);
  expect(currentChoices.read()).toEqual(isTaken ? selection : [9]);
});
