import { expect, test } from "vitest";
import { elzabErrorOfCode } from "./elzabErrors.ts";

const answered = (answer: string, code = Number(answer)) => elzabErrorOfCode("LDO", answer, code);

test.each<[code: number, title: string, message: RegExp, error: RegExp]>([
  [710, "Printer error", /^No paper/, /^Printer error$/],
  [711, "Printer error", /on hold due to no paper$/, /^Printer error$/],
  [409, "Printer error", /^SHA verification error$/, /^Printer error$/],
  [411, "Printer error", /^Day report required$/, /^Day report was not done/],
  [
    422,
    "Incorrect name",
    /^Product name is incorrect/,
    /^Printing failed: Command: LDO\[0x4c 0x44 0x4f\], response: 422/,
  ],
  [448, "Receipt or invoice is open", /^Receipt is open/, /^Printer error$/],
  [484, "Printer does not respond", /^Permission denied to open receipt$/, /^Permission denied to open receipt$/],
  [709, "Printer does not respond", /^Please ensure/, /^The device is printing$/],
  [18, "Incorrect receipt sent to the printer", /Help tab$/, /^Printing failed: .*response: 18\[0x31 0x38\]$/],
  [114, "Incorrect receipt sent to the printer", /Help tab$/, /^Printing failed: /],
  [4031, "Printer error", /service required$/, /^Call printer service.*response: 4031/],
  [61440, "Printer error", /service required$/, /^Call printer service.*Command: LDO/],
  [0, "Printer does not respond", /^Please ensure/, /^Printing failed: /],
  [19, "Printer does not respond", /^Please ensure/, /^Printing failed: /],
  [205, "Printer does not respond", /^Please ensure/, /^Printing failed: /],
])("code %i", (code, title, message, error) => {
  expect(answered(String(code))).toEqual({
    title,
    message: expect.stringMatching(message),
    error: expect.stringMatching(error),
  });
});

test("an answer without a code is shown with what can't be seen in it", () => {
  expect(answered("ERR", NaN).error).toBe(
    "Printing failed: Command: LDO[0x4c 0x44 0x4f], response: ERR[0x45 0x52 0x52]",
  );
});
