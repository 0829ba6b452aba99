import { expect, test } from "vitest";
import { standIn } from "./standIn.fixture.ts";

interface Till {
  readonly open: () => void;
  readonly drawer: { readonly read: () => boolean } | undefined;
  readonly count: () => number;
}

test("what a test hasn't given fails by its name", async () => {
  const till = standIn<Till>("till", { count: () => 3, drawer: undefined });
  expect([till.count(), till.drawer]).toEqual([3, undefined]);
  expect(() => till.open()).toThrow("till.open was called");
  expect(() => standIn<Till>("till", {}).drawer!.read()).toThrow("till.drawer was used");
  expect(await Promise.resolve(till)).toBe(till);
});
