import { expect, onTestFinished, test } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { setFieldValue, touchField } from "../../../form/field.ts";
import type { FormField } from "../../../form/field.ts";
import { ServingAreaId } from "../../../model/ids.ts";
import { addressIn, openForm } from "./customerForm.fixture.ts";

function open(options?: Parameters<typeof openForm>[0]) {
  const [opened, leave] = runCleanupScope(() => openForm(options));
  onTestFinished(leave);
  return { ...opened, leave };
}
type Opened = Pick<ReturnType<typeof open>, "form">;
const answered = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));
const enter = <T>(field: FormField<T>, value: T): void => setFieldValue(field, value);

function errorsOf({ form }: Opened): readonly string[] | "loading" {
  const result = form.result.read();
  if (result.ok) return [];
  return result.error.loading ? "loading" : result.error.errors;
}
/** Where the order goes, what staff want for that, and what it costs as a rule. */
function deliveryOf({ form }: Opened) {
  const result = form.result.read();
  if (!result.ok || result.value.fulfillmentMethod.tag !== "Delivery") return errorsOf({ form });
  const { customDeliveryPrice, deliveryAddress } = result.value.fulfillmentMethod;
  return [deliveryAddress.coordinates?.lat, customDeliveryPrice, result.value.typicalDeliveryPrice?.deliveryCost];
}
/** All that an order needs but an address. */
function openPaid(options?: Parameters<typeof openForm>[0]): ReturnType<typeof open> {
  const opened = open({ initialPhone: "123 456", ...options });
  enter(opened.form.order.paymentMethod, "Cash");
  return opened;
}

test("who must leave a phone number", () => {
  const { form } = open({ method: "Takeaway" });
  const required = (["Phone", "Bar", "Custom"] as const).map((tag) => {
    enter(form.order.origin, tag === "Custom" ? { tag, contents: "Food truck" } : { tag });
    return (["Delivery", "Takeaway", "DineIn"] as const).map((method) => {
      form.chosenFulfillmentMethod.currentChoice.write(method);
      return form.phoneRequired.read();
    });
  });
  expect(required).toEqual([
    [true, true, true],
    [true, false, false],
    [false, false, false],
  ]);
});

test("a delivery says what it lacks; at the bar nothing is asked", () => {
  const phoned = open();
  enter(phoned.form.address.city, " ");
  expect(errorsOf(phoned)).toEqual([
    "[Phone]: Required",
    "[Payment method]: Required",
    "[City]: Fill in",
    "[Street]: Fill in",
    "[House No.]: Fill in",
  ]);
  enter(phoned.form.order.customer.phone, "12a");
  expect(errorsOf(phoned)).toContain("[Phone]: Invalid phone number");

  const { clock, form } = open({ method: "Takeaway" });
  const result = form.result.read();
  const fulfillmentTime = { isASAP: true, time: clock.now() }; // the guest waits there
  expect(result).toMatchObject({
    ok: true,
    value: { fulfillmentTime, origin: { tag: "Bar" }, paymentMethod: "Offline" },
  });
});

test("an address that was searched for is looked up once, and whole", async () => {
  const opened = openPaid({ method: "Takeaway" });
  opened.form.takeAddress(addressIn("Near", { apartmentNumber: "7", city: "Bergen", floor: "" }));
  expect(errorsOf(opened)).toBe("loading");
  await answered();
  expect(opened.lookedUp).toEqual([{ city: "Bergen", street: "Near", streetNumber: "5" }]);
  const result = opened.form.result.read();
  expect(result.ok && result.value.fulfillmentMethod).toEqual({
    tag: "Delivery",
    customDeliveryPrice: undefined,
    deliveryAddress: addressIn("Near", {
      apartmentNumber: "7",
      city: "Bergen",
      coordinates: { lat: 59.9, lon: 10.7 },
    }),
  });
});

test("staff set the price where there is none, or where they want another", async () => {
  const opened = openPaid();
  const { form } = opened;
  const to = async (street: string): Promise<ReturnType<typeof deliveryOf>> => {
    form.takeAddress(addressIn(street));
    await answered();
    return deliveryOf(opened);
  };
  const [seven, twelve] = [moneyFromNumber(7), moneyFromNumber(12.5)];
  expect(await to("Near")).toEqual([59.9, undefined, seven]);
  form.changeDeliveryPrice();
  enter(form.deliveryPrice, "12,5");
  expect(deliveryOf(opened)).toEqual(["[Delivery price]: Provide correct amount"]);
  enter(form.deliveryPrice, "12,50");
  expect(await to("Near")).toEqual([59.9, twelve, seven]);
  enter(form.address.streetNumber, "6"); // another address has its own price
  await answered();
  expect(deliveryOf(opened)).toEqual([59.9, undefined, seven]);
  expect(await to("Far")).toEqual([59.9, twelve, undefined]);
  expect(await to("Nowhere")).toEqual([undefined, twelve, undefined]);
  expect(await to("Broken")).toEqual([undefined, undefined, undefined]);
  form.changeDeliveryPrice();
  expect(deliveryOf(opened)).toEqual([undefined, twelve, undefined]);
});

test("an order doesn't wait for ever for its address", async () => {
  const opened = openPaid();
  opened.form.takeAddress(addressIn("Slow"));
  await opened.clock.pass(7000);
  expect(errorsOf(opened)).toBe("loading");
  await opened.clock.pass(1000);
  await answered();
  expect(deliveryOf(opened)).toEqual([undefined, undefined, undefined]);
});

test("everything is there again after a visit, also a price that staff have set", async () => {
  const first = openPaid();
  first.form.takeAddress(addressIn("Near", { floor: "2" }));
  await answered();
  first.form.changeDeliveryPrice();
  enter(first.form.deliveryPrice, "9");
  enter(first.form.order.origin, { tag: "Bar" });
  enter(first.form.order.userNote, "Ring twice");
  enter(first.form.order.customer.phone, "12"); // unfinished
  first.leave();

  const { storage } = first;
  const second = open({ storage, initialPhone: "999 999", initialUserName: "Somebody else" });
  await answered();
  expect(second.lookedUp).toHaveLength(1);
  expect(errorsOf(second)).toEqual(["[Phone]: Invalid phone number"]);
  enter(second.form.order.customer.phone, "123 456");
  expect(deliveryOf(second)).toEqual([59.9, moneyFromNumber(9), moneyFromNumber(7)]);
  expect(second.form.result.read()).toMatchObject({
    value: {
      customer: { fullName: "", phone: "123 456" },
      fulfillmentMethod: { deliveryAddress: { floor: "2" } },
      origin: { tag: "Bar" },
      userNote: "Ring twice",
    },
  });
});

test("guests sit at the table that was touched last", () => {
  const terrace = { tag: "ServingLocation", areaId: ServingAreaId(7), areaName: "Terrace", pointName: "T2" } as const;
  const opened = open({ method: "DineIn", mInitialDineInLocation: terrace });
  const location = (): unknown => {
    const result = opened.form.result.read();
    return result.ok && "location" in result.value.fulfillmentMethod && result.value.fulfillmentMethod.location;
  };
  expect([opened.form.tableNumbers, location(), opened.form.table.read()]).toEqual([[1, 2, 3], terrace, undefined]);
  opened.form.table.write(3);
  expect([location(), opened.form.table.read()]).toEqual([{ tag: "Table", number: 3 }, 3]);
});

test("the mark at the customer's tab", async () => {
  const { accept, form } = open();
  const status = (): string => form.customerStatus.read();
  expect(status()).toBe("CustomerUntouched");
  touchField(form.order.customer.fullName);
  expect(status()).toBe("CustomerIncomplete");
  touchField(form.order.customer.phone);
  expect(status()).toBe("CustomerInvalid");
  enter(form.order.customer.phone, "123 456");
  form.takeAddress(addressIn("Far"));
  expect(status()).toBe("CustomerValid");
  await answered(); // now it needs a price
  expect(status()).toBe("CustomerIncomplete");
  accept();
  expect(status()).toBe("CustomerInvalid");
  form.chosenFulfillmentMethod.currentChoice.write("Takeaway");
  expect(status()).toBe("CustomerValid");
});
