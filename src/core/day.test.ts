import { expect, test } from "vitest";
import { addDays, Day, dayOf, todayUTC, weekdayOf } from "./day.ts";
import { decodeJsonValue } from "./jsonText.ts";
import { latestUTCTime, UTCTime } from "./utcTime.ts";

test("days beyond a month's end carry over, other impossible ones are refused", () => {
  const read = (text: string): unknown => decodeJsonValue(Day, text);
  expect(read("2024-02-29")).toEqual({ ok: true, value: "2024-02-29" });
  expect(read("2023-02-29")).toEqual({ ok: true, value: "2023-03-01" });
  for (const text of ["2024-13-01", "2024-00-10", "2024-3-5", "999999-01-01", "2024-03-05T10:00"]) {
    expect(read(text)).toEqual({ ok: false, error: "Invalid date" });
  }
});

test("days are counted, compared and shown", () => {
  expect(addDays(1, Day("2024-02-28"))).toBe("2024-02-29");
  expect(addDays(-60, Day("2024-02-29"))).toBe("2023-12-31");
  expect(() => addDays(1, dayOf(latestUTCTime))).toThrow("addDays(1, 275759-12-31): returned invalid datetime");
  expect([Day("10000-01-01"), Day("2024-03-05"), Day("0999-12-31")].sort(Day.compare)).toEqual(
    ["0999-12-31", "2024-03-05", "10000-01-01"], // as texts they would be in another order
  );
  expect(["2024-03-04", "2024-03-10"].map((day) => weekdayOf(Day(day)))).toEqual([0, 6]);
  expect(Day.show(Day("2024-03-05"))).toBe("(Date (Year 2024) March (Day 5))");
  expect(todayUTC(UTCTime("2024-03-05T23:59"))).toBe("2024-03-05");
});
