import { expect, test } from "vitest";
import { openSharedTexts } from "./sharedTexts.ts";

test("each person finds their own texts, as they are now", async () => {
  const [anna, jan] = [openSharedTexts("5"), openSharedTexts("51")];
  await anna.write("tickets:7", "a");
  await anna.write("tickets:8", "b");
  await jan.write("tickets:7", "c");
  await anna.write("tickets:8", undefined);
  expect([await anna.read("tickets:7"), await anna.read("tickets:8")]).toEqual(["a", undefined]);
  expect(await openSharedTexts("5").all()).toEqual(new Map([["tickets:7", "a"]]));
  expect(await jan.all()).toEqual(new Map([["tickets:7", "c"]]));
  await Promise.all([anna, jan].map((one) => one.write("tickets:7", undefined)));
});
