/*
 * Exercises list and mapping forms through their functions, with a text field as the subform. Each
 * test makes its form inside a cleanup scope, because `init` registers the end of the items there,
 * and closes that scope with `end`. In between it writes keys, values or conditions and reads the
 * queries again, so the expectations cover both the values and which items were made, kept or
 * ended.
 */
import { expect, test } from "vitest";
import { onCleanup, runCleanupScope } from "../core/environment.ts";
import { int, string } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { showErrorsContext } from "./context.ts";
import { displayedErrorsFormField, formField, setFieldValue } from "./field.ts";
import type { FormField } from "./field.ts";
import { addContext, dumpState, makeForm, merge, queryForm, queryParsed, queryValidated } from "./form.ts";
import { addListItem, deleteListItem, listForm, mergeListPairs, queryNonEmptyList } from "./listForm.ts";
import type { ListItem } from "./listForm.ts";
import { initEmptyMapping, mappingForm, mappingItemsDyn, setMappingKeys } from "./mappingForm.ts";
import type { MappingItem } from "./mappingForm.ts";
import { errorsToArray, valid } from "./value.ts";
import type { Validation } from "./value.ts";

const textField = formField(string);
/**
 * A failed result becomes `false`, which matches no expected entries. Spread into pairs, the
 * entries are compared in their order too.
 */
const entriesOf = <K, V>(result: Validation<ReadonlyMap<K, V>>) => result.ok && [...result.value];
const keysOf = (items: Iterable<{ readonly key: unknown }>) => [...items].map(({ key }) => key);

test("a list counts its items and never gives a key twice", () => {
  const ended: number[] = [];
  // `onCleanup` registers in the scope that is opened for the single item, so `ended` records the
  // keys in the order in which the items end.
  const initItem = ({ key }: ListItem<FormField<string>>) => onCleanup(() => ended.push(key));
  const [list, end] = runCleanupScope(() => makeForm(["lines"], listForm(textField), { initItem }));
  const [first, second, third] = [addListItem(list), addListItem(list), addListItem(list)];
  expect([first, second, third].map(({ name }) => name.join("."))).toEqual(["lines.1", "lines.2", "lines.3"]);
  deleteListItem(second);
  addListItem(list);
  expect(keysOf(list.items.read().values())).toEqual([1, 3, 4]);
  // Merging draws the new keys 5 and 6 and ends 1, 3 and 4 in list order. Item 2 ended when it was
  // deleted and isn't ended again.
  merge(["a", "b"], list);
  expect([keysOf(list.items.read().values()), ended]).toEqual([
    [5, 6],
    [2, 1, 3, 4],
  ]);
  expect(queryValidated(list).read()).toEqual(valid(["a", "b"]));
  // A key from the caller lifts the count from 6 to 9, so the next item gets 10.
  mergeListPairs([[9, "z"]], list);
  expect(addListItem(list).key).toBe(10);
  end();
  expect(ended).toEqual([2, 1, 3, 4, 5, 6, 9, 10]);
  // The list is over by now: the item is still made, but ended at once.
  addListItem(list);
  expect(ended.at(-1)).toBe(11);
});

test("only items that are present count, and an empty list can be an error", () => {
  const isShown = newRef(false);
  const kind = listForm(textField);
  const [list, end] = runCleanupScope(() => makeForm(["lines"], kind, { presentWhen: () => isShown.dynamic }));
  addListItem(list);
  // The empty text would be an error, but an item that isn't present adds neither a value nor an
  // error.
  expect(queryValidated(list).read()).toEqual(valid([]));
  // Queried while the item is hidden and read after the write, so the same result has to follow
  // `isShown`.
  const result = queryForm("QueryValidated", list);
  isShown.write(true);
  expect(result.read().value).toBeUndefined();
  isShown.write(false);
  // The list still holds one item, yet none counts. The error carries the path of the list, not
  // that of an item.
  const [error] = errorsToArray(queryNonEmptyList("QueryValidated", list).read().errors);
  expect(error).toEqual({ fieldName: ["lines"], fieldLabel: undefined, message: "Required", internal: false });
  end();
});

test("items get the context of their list, also later ones", () => {
  const [list, end] = runCleanupScope(() => makeForm([], listForm(textField), {}));
  const early = addListItem(list);
  addContext(showErrorsContext(constDyn(true)), list);
  // `early` got the context when it was added to the list, the later item when it was created.
  const shown = [early, addListItem(list)].map(({ subform }) => displayedErrorsFormField(subform).read());
  expect(shown).toEqual([["Required"], ["Required"]]);
  end();
});

test("a mapping follows the chosen keys and keeps what was typed under the others", () => {
  const [mapping, end] = runCleanupScope(() => makeForm(["m"], mappingForm(string, textField), {}));
  setFieldValue(mapping.editableKeys, ["x", "y"]);
  const [x, y] = mappingItemsDyn(mapping).read();
  merge("1", x!.subform);
  expect(x!.name).toEqual(["m", "x"]);
  // The field under "y" is still empty: parsing leaves it out, validating fails because of it.
  expect(entriesOf(queryParsed(mapping).read())).toEqual([["x", "1"]]);
  expect(queryValidated(mapping).read().ok).toBe(false);
  merge("2", y!.subform);
  setFieldValue(mapping.editableKeys, ["y"]);
  expect(entriesOf(queryValidated(mapping).read())).toEqual([["y", "2"]]);
  setFieldValue(mapping.editableKeys, ["y", "x"]);
  // The order is that of the chosen keys, and "x" is the item from before, not a new one.
  expect(mappingItemsDyn(mapping).read()).toEqual([y, x]);
  merge(new Map([["z", "3"]]), mapping);
  expect(entriesOf(queryValidated(mapping).read())).toEqual([["z", "3"]]);
  expect(dumpState(mapping).read()).toMatchObject({ items: [{ key: "x" }, { key: "y" }, { key: "z" }] });
  end();
});

test("a mapping's update that starts inside another one waits for it", () => {
  const keys = newRef<readonly number[]>([]);
  const made: number[] = [];
  const initItem = ({ key }: MappingItem<number, FormField<string>>) => {
    made.push(key);
    // Item 1 isn't in `items` yet when this write asks for an update. Run at once, that update
    // would make a second item 1; since it waits, 3 is made before 2.
    if (key === 1) keys.write([1, 2]);
  };
  const [mapping, end] = runCleanupScope(() => {
    const kind = mappingForm(int, textField);
    return makeForm([], kind, { initItem, keys: keys.dynamic });
  });
  keys.write([1, 3]);
  expect([made, keysOf(mapping.items.read().values())]).toEqual([
    [1, 3, 2],
    [1, 2, 3],
  ]);
  setMappingKeys(constDyn([3, 4]), mapping);
  expect(keysOf(mappingItemsDyn(mapping).read())).toEqual([3, 4]);
  const seen: number[] = [];
  // Runs at once for the held items 1 to 4, chosen or not, and for 5 when it is made.
  initEmptyMapping(({ key }) => seen.push(key), mapping);
  setMappingKeys(constDyn([5]), mapping);
  expect(seen).toEqual([1, 2, 3, 4, 5]);
  end();
});
