import { expect, test } from "vitest";
import { shortDurationText } from "./durationText.ts";

test.each([
  [0, "0 min"],
  [-0.5, "0 min"],
  [59.9, "59 min"],
  [61, "1 h 1 min"],
  [-75, "-1 h 15 min"],
  [1440, "1 d"],
  [1500, "1 d 1 h"],
])("%d minutes are %s", (minutes, text) => {
  expect(shortDurationText(minutes)).toBe(text);
});
