import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { moneyFromNumber } from "../../core/money.ts";
import type { DeliveryPaymentMethod } from "../../model/delivery/deliveryJob.ts";
import { makeDialog } from "../../ui/dialog.ts";
import { build, dialogOpened, find, inputOf, pressId, texts } from "../../ui/testPage.fixture.ts";
import { deliveryPaymentMethodDialog } from "./paymentMethodDialog.ts";

const money = moneyFromNumber;
const amount = (name: "cash" | "card"): HTMLInputElement => inputOf(`ChangePaymentMethod.Mixed.${name}Amount`);
const amounts = (): readonly string[] => [amount("cash").value, amount("card").value];
const choose = (tag: DeliveryPaymentMethod["tag"]): void => find(`[data-option-id='${tag}'] input`).click();
const confirm = (): void => pressId("ChangePaymentMethod.submit");
const box = () => find(".mixed-payment input[type='checkbox']") as HTMLInputElement;

/** Opens the dialog for 40 zł; all that it is confirmed with. */
async function open(initialPaymentMethod: DeliveryPaymentMethod, paymentDue = 40) {
  const chosen: DeliveryPaymentMethod[] = [];
  const changePaymentMethod = (method: DeliveryPaymentMethod): void => void chosen.push(method);
  const payment = {
    changePaymentMethod,
    currency: "PLN",
    paymentDue: money(paymentDue),
    initialPaymentMethod,
  } as const;
  build(() => makeDialog<true>((_, close) => deliveryPaymentMethodDialog(payment, close)))(true);
  await dialogOpened();
  return chosen;
}

test("the amounts of a mixed payment complete each other, unless another sum is paid", async () => {
  const chosen = await open({ tag: "Cash" });
  choose("Mixed");
  expect([amounts(), box().checked]).toEqual([["40.00", "0.00"], false]);
  await userEvent.fill(amount("cash"), "15");
  expect(amounts()).toEqual(["15", "25.00"]);
  box().click();
  await userEvent.fill(amount("card"), "30");
  expect([amounts(), texts(".alert")]).toEqual([["15", "30"], ["Overpaid: 5,00 zł"]]);
  await userEvent.fill(amount("card"), "20,5");
  expect(texts(".alert")).toEqual(["Underpaid: 4,50 zł"]);
  box().click();
  expect([amounts(), texts(".alert")]).toEqual([["19.50", "20,5"], []]);
  confirm();
  expect(chosen).toEqual([{ tag: "Mixed", cashAmount: money(19.5), cardAmount: money(20.5) }]);
});

test("an amount that is touched gives way to what is typed", async () => {
  await open({ tag: "Cash" });
  choose("Mixed");
  await userEvent.click(amount("card"));
  await userEvent.keyboard("15");
  expect(amounts()).toEqual(["25.00", "15"]);
});

test("an amount below zero isn't taken, another method is", async () => {
  const chosen = await open({ tag: "BankTransfer" });
  choose("Mixed");
  expect(amounts()).toEqual(["0.00", "40.00"]);
  await userEvent.fill(amount("cash"), "50");
  confirm();
  expect([texts(".mdc-text-field-helper-text"), chosen]).toEqual([
    ["Value should be greater than or equal to 0.00"],
    [],
  ]);
  choose("Card");
  confirm();
  expect(chosen).toEqual([{ tag: "Card" }]);
});

test("a mixed payment that doesn't add up says so at once; where nothing is due there is nothing to split", async () => {
  const mixed = { tag: "Mixed", cashAmount: money(10), cardAmount: money(10) } as const;
  await open(mixed);
  expect([box().checked, texts(".alert")]).toEqual([true, ["Underpaid: 20,00 zł"]]);
  find(".mdc-dialog--open").remove();
  const chosen = await open(mixed, 0);
  expect(texts(".mixed-payment")).toEqual([]);
  confirm();
  expect(chosen).toEqual([mixed]);
});
