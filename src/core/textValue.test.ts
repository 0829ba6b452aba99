import { expect, test } from "vitest";
import { TZLabel } from "./localDateTime.ts";
import { DecodeError } from "./schema.ts";
import { UTCTime } from "./utcTime.ts";
import { UUID } from "./uuid.ts";

test.each([
  [UUID, "Invalid UUID: now"],
  [UTCTime, "invalid datetime"],
  [TZLabel, "unsafeParseTZLabel: Invalid TZLabel: now"],
])("a wrong constant is the program's own error: %#", (make, message) => {
  const error = (() => {
    try {
      return make("now");
    } catch (thrown) {
      return thrown;
    }
  })();
  expect(error).toEqual(new Error(message));
  expect(error).not.toBeInstanceOf(DecodeError);
});
