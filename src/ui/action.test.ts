import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { queryValidated } from "../form/form.ts";
import { formField } from "../form/field.ts";
import { recordForm } from "../form/recordForm.ts";
import { fieldIdOf, runAction, triggerField, withFieldId } from "./action.ts";
import type { Action } from "./action.ts";

test("an action runs with what the click tells it, under its id", () => {
  const heard: string[] = [];
  const hear = (value: string): void => void heard.push(value);
  const actions: readonly [Action<string>, string][] = [
    [hear, ""],
    [withFieldId("Order.edit", hear), "Order.edit"],
    [withFieldId("outer", withFieldId("inner", hear)), "outer"],
  ];
  for (const [action, id] of actions) {
    expect(fieldIdOf(action)).toBe(id);
    runAction(action, id);
  }
  expect(heard).toEqual(["", "Order.edit", "outer"]);
});

test("a form's button is named by its place and does what the form last told it", () => {
  const kind = recordForm({ note: formField<string>(), send: triggerField() });
  const made = kind.make(["Report"]);
  runAction(made.send, undefined); // nothing yet
  let sent = 0;
  runCleanupScope(() => kind.init(made, { note: { initial: "hot" }, send: () => void (sent += 1) }));
  runAction(made.send, undefined);
  expect([fieldIdOf(made.send), sent]).toEqual(["Report.send", 1]);
  made.send.handler.write(() => void (sent += 10));
  runAction(made.send, undefined);
  expect(sent).toBe(11);
  expect(queryValidated(made).read()).toEqual({ ok: true, value: { note: "hot", send: undefined } });
});
