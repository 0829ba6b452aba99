import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Result } from "../core/result.ts";
import { runCleanupScope } from "../core/environment.ts";
import { pinDisplayState } from "./pinEditionDialog.ts";
import type { ShownPin } from "./pinEditionDialog.ts";
import { pinEntryDialog } from "./pinEntryDialog.ts";
import type { PinEntry } from "./pinEntryDialog.ts";
import { build, find, noDialog, texts } from "./testPage.fixture.ts";

const tooShort = "PIN must be 3-digit long";
const error = (): readonly string[] => texts(".mdc-text-field-helper-line");

test.each([
  ["123", 123],
  ["042", 42],
  ["+12", 12],
])("%s is a PIN: the dialog closes, then acts", async (typed, expected) => {
  const ask = build(pinEntryDialog);
  const action = vi.fn<PinEntry["action"]>();
  ask({ initialErrorToShow: undefined, action });
  await expect.poll(() => document.activeElement).toBe(find("input"));
  expect(error()).toEqual([]);
  await userEvent.keyboard(typed);
  expect(action.mock.calls).toEqual([[expected]]);
  await noDialog();
});

test("a refusal shows before anything is typed; then the entry's own errors do", async () => {
  const ask = build(pinEntryDialog);
  ask({ initialErrorToShow: "Wrong PIN", action() {} });
  expect(error()).toEqual(["Wrong PIN"]);
  await userEvent.fill(find("input"), "12");
  expect(error()).toEqual([tooShort]);
  await userEvent.fill(find("input"), "abc");
  expect(error()).toEqual([tooShort]);
  await userEvent.fill(find("input"), "");
  expect(error()).toEqual(["PIN must not be empty"]);
});

test("a PIN that was loaded slowly doesn't replace the one drawn since", async () => {
  const answers: ((answer: Result<number, unknown>) => void)[] = [];
  const call = (): Promise<Result<number, unknown>> => new Promise((resolve) => answers.push(resolve));
  const [{ pin, regeneratePin }, end] = runCleanupScope(() => pinDisplayState(call, call));
  const shows = (expected: ShownPin) => expect.poll(() => pin.read()).toEqual(expected);
  regeneratePin();
  await shows({ tag: "Loading" });
  answers[1]!({ ok: true, value: 7 });
  await shows({ tag: "Shown", pin: "007" });
  answers[0]!({ ok: true, value: 1234 });
  await Promise.resolve();
  await shows({ tag: "Shown", pin: "007" });
  regeneratePin();
  answers[2]!({ ok: false, error: "" });
  await shows({ tag: "Failed", message: "PIN undefined" });
  end();
});
