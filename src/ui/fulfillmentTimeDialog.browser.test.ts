import { expect, test, vi } from "vitest";
import { Day } from "../core/day.ts";
import { TZLabel } from "../core/localDateTime.ts";
import { UTCTime } from "../core/utcTime.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { makeFulfillmentTimeChoices } from "../model/checkout/fulfillmentTime.ts";
import type { FulfillmentTimeChoice } from "../model/checkout/fulfillmentTime.ts";
import { fulfillmentTimeDialogWidget } from "./fulfillmentTimeDialog.ts";
import { build, dialogOpened, find, pressId, texts } from "./testPage.fixture.ts";

const tzLabel = TZLabel("Europe/Warsaw");
const choicesAt = (now: string): readonly FulfillmentTimeChoice[] => makeFulfillmentTimeChoices(tzLabel, UTCTime(now));
const headings = (): readonly string[] => texts(".fulfillment-time-dialog h2");
const tiles = (): readonly string[] => texts(".fulfillment-time-dialog__section:last-child .tilesgrid__tile");

function open(isTablet = true, offered = choicesAt("2024-03-05T09:07:00Z")) {
  const dialogStatus = newRef<true | undefined>(undefined);
  const choices = newRef(offered);
  const submit = vi.fn<(choice: FulfillmentTimeChoice) => void>();
  build(() =>
    fulfillmentTimeDialogWidget({
      dialogStatus,
      tzLabel,
      preorderEnabled: true,
      fulfillmentTimeChoices: choices.dynamic,
      isTablet: constDyn(isTablet),
      today: constDyn(Day("2024-03-05")),
      submit,
    }),
  );
  dialogStatus.write(true);
  return { choices, dialogStatus, submit };
}
function choose(day: string): void {
  const input = find("input[type=date]") as HTMLInputElement;
  input.value = day;
  input.dispatchEvent(new Event("change"));
}

test("another day has its half hours, and nothing as soon as possible", () => {
  const { submit } = open();
  expect(headings()).toEqual(["As soon as possible", "Specific time"]);
  expect(tiles()[0]).toBe("10:15\n(8 min.)");
  choose("2024-03-31"); // the clock is put forward at two
  expect([headings(), tiles().length, tiles()[7]]).toEqual([["Specific time"], 48, "03:30"]);
  find("[title='03:30']").click();
  expect(submit.mock.calls[0]![0].id).toEqual({ tag: "SpecificTime", contents: UTCTime("2024-03-31T01:30:00Z") });
});

test("back on today, the list is the one that goes with the clock", () => {
  const { choices } = open(false);
  choose("2024-03-07");
  choices.write(choicesAt("2024-03-05T09:20:00Z"));
  expect(tiles()).toHaveLength(48);
  choose("2024-03-05");
  expect([headings().length, tiles()[0]]).toEqual([2, "10:30\n(10 min.)"]);
});

test("one answer is given, however often the tiles are touched", async () => {
  const { dialogStatus, submit } = open();
  const tile = find("[title='As soon as possible 30 min.']");
  expect(tile.dataset["fieldId"]).toBe('NewOrder.fulfillmentTime.{"minutes":30,"tag":"ASAP"}');
  tile.click();
  tile.click();
  expect(submit).toHaveBeenCalledOnce();
  await expect.poll(() => dialogStatus.read()).toBeUndefined();
  dialogStatus.write(true);
  pressId("FulfillmentTimeDialog.close");
  await expect.poll(() => dialogStatus.read()).toBeUndefined();
  expect(submit).toHaveBeenCalledOnce();
});

test("without a choice there is no dialog, until it is asked for again", async () => {
  const { choices, dialogStatus } = open(true, []);
  expect(document.querySelector(".mdc-dialog")).toBeNull();
  choices.write(choicesAt("2024-03-05T09:07:00Z"));
  expect(headings()).toEqual([]);
  dialogStatus.write(true);
  await dialogOpened();
  expect(headings()).toHaveLength(2);
  choices.write([]);
  await expect.poll(() => dialogStatus.read()).toBeUndefined();
});

test("the list stays where it was scrolled to when the minute changes", async () => {
  const { choices } = open();
  await dialogOpened();
  const content = find(".fulfillment-time-dialog .mdc-dialog__content");
  content.scrollTop = 300;
  const before = content.scrollTop;
  choices.write(choicesAt("2024-03-05T09:08:00Z"));
  expect([before > 0, content.scrollTop]).toEqual([true, before]);
});
