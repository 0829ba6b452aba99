import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { moneyFromNumber } from "../../../core/money.ts";
import type { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import { emptyGlobalInfo } from "../../../ui/globalInfo.ts";
import { build, byId, find, inputOf, pressId, texts } from "../../../ui/testPage.fixture.ts";
import { extraDiscountFormView } from "./extraDiscountPage.ts";

function open(current?: ExtraDiscount) {
  const save = vi.fn<(discount: ExtraDiscount) => void>();
  const [cancel, remove] = [vi.fn<() => void>(), vi.fn<() => void>()];
  build(() =>
    extraDiscountFormView({ globalInfo: emptyGlobalInfo, currency: "PLN", current, cancel, save, delete: remove }),
  );
  return { save, cancel, remove };
}
const input = (name: string): HTMLInputElement => inputOf(`ExtraDiscountForm.${name}`);
const submit = (): Promise<void> => userEvent.click(byId("ExtraDiscount.save"));
const messages = (): readonly string[] => texts(".mdc-text-field-helper-text").filter(Boolean);
const value = "prize.PercentageDiscount";

test("a percentage takes a few keys", async () => {
  const { save } = open();
  await expect.poll(() => document.activeElement).toBe(input(value));
  await userEvent.keyboard("10{Enter}");
  expect(save.mock.calls).toEqual([[{ name: "Extra discount", prize: { tag: "PercentageDiscount", contents: 10 } }]]);
});

test("what can't be taken off is said at its field, and nothing is taken off for nothing", async () => {
  const { save } = open();
  await submit();
  for (const [entered, message] of [
    ["150", "Value should be less than or equal to 100"],
    ["-1", "Value should be greater than or equal to 0"],
    ["ten", "Enter a valid number"],
  ] as const) {
    await userEvent.fill(input(value), entered);
    await submit();
    await expect.poll(messages).toEqual([message]);
  }
  await userEvent.click(find("[data-option-id*=PriceDiscount] input"));
  await userEvent.fill(input("prize.PriceDiscount"), "-2,5");
  await submit();
  expect(texts(".mdc-text-field-helper-text").filter(Boolean)).toEqual(["Value should be greater than or equal to 0"]);
  await userEvent.fill(input("name"), "");
  await userEvent.fill(input("prize.PriceDiscount"), "2,5");
  await submit();
  expect(save).not.toHaveBeenCalled();
  await userEvent.fill(input("name"), "Sorry");
  await submit();
  expect(save.mock.calls).toEqual([
    [{ name: "Sorry", prize: { tag: "PriceDiscount", contents: moneyFromNumber(2.5) } }],
  ]);
});

test("a discount that is there can be changed or removed", async () => {
  const { remove, save } = open({ name: "Regular", prize: { tag: "PriceDiscount", contents: moneyFromNumber(5) } });
  expect([input("name").value, input("prize.PriceDiscount").value]).toEqual(["Regular", "5.00"]);
  expect(texts(".mdc-text-field__icon")).toEqual(["zł"]);
  await submit();
  pressId("ExtraDiscount.delete");
  expect([save.mock.calls.length, remove.mock.calls.length]).toEqual([1, 1]);
});
