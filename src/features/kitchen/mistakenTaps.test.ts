import { expect, test } from "vitest";
import { isMistaken } from "./mistakenTaps.ts";

// The first tap, at 0 ms, changes the board at 80 ms. When and where the finger comes down again:
const here = { clientX: 300, clientY: 200 };
const elsewhere = { clientX: 600, clientY: 200 };
const [changed, unchanged] = [80, -Infinity];

test.each([
  ["again, as floury fingers do", 200, here, changed, true],
  ["again, where nothing has changed but may be about to scroll", 200, here, unchanged, true],
  ["on what has taken the first one's place, and can have been seen", 400, here, changed, false],
  ["on another order that stays where it is", 200, elsewhere, unchanged, false],
  ["where another order was as the finger set off", 350, elsewhere, changed, true],
  ["on an order that has moved, and can have been seen there", 400, elsewhere, changed, false],
])("a second tap %s", (_, timeStamp, place, cameAt, mistaken) => {
  expect(isMistaken({ ...place, timeStamp }, cameAt, { ...here, timeStamp: 0 })).toBe(mistaken);
});
