import { expect, test } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { memoryStorage } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import type { CreateDeliveryJobRequest } from "../../../model/delivery/deliveryRequests.ts";
import { RestaurantId } from "../../../model/ids.ts";
import { minutesFromNoon, noon } from "../deliveries.fixture.ts";
import { deliveryDraft } from "./deliveryDraft.ts";
import { deliveryJobRequest, newDeliveryForm } from "./deliveryForm.ts";
import type { DeliveryForm, DeliveringRestaurant } from "./deliveryForm.ts";

const restaurants: readonly DeliveringRestaurant[] = [
  { id: RestaurantId(1), name: "Pod Platanem", city: "Kraków", country: "PL", currency: "PLN" },
  { id: RestaurantId(2), name: "Beim Wirt", city: "Görlitz", country: "DE", currency: "EUR" },
];
const coordinates = { lat: 50.06, lon: 19.94 };
const place = { coordinates, deliveryInfo: undefined, distance: 1200 };

const openForm = (draft: Storage = memoryStorage(), offered = restaurants): DeliveryForm =>
  runCleanupScope(() => newDeliveryForm(draft, offered))[0];
type TextName = {
  [N in keyof DeliveryForm["fields"]]: "editRef" extends keyof DeliveryForm["fields"][N] ? N : never;
}[keyof DeliveryForm["fields"]];
const type = ({ fields }: DeliveryForm, entries: { readonly [N in TextName]?: string }): void => {
  for (const [name, entry] of Object.entries(entries)) fields[name as TextName].editRef.write(entry);
};
const request = (form: DeliveryForm, offered = restaurants): CreateDeliveryJobRequest | undefined =>
  deliveryJobRequest(form, { restaurants: offered, now: noon, place });

test("a delivery is sent as it was entered", () => {
  const form = openForm();
  expect(request(form)).toBeUndefined();
  type(form, {
    name: "Anna",
    phone: " 600 100 200 ",
    street: "Długa",
    streetNumber: "5",
    note: "Ring",
    value: "12,50",
  });
  const entered = {
    currency: "PLN",
    deliveryAtExactTime: false,
    deliveryRef: { tag: "OtherDelivery" },
    deliveryTime: minutesFromNoon(60),
    destinationAddress: { apartmentNumber: undefined, city: "Kraków", coordinates, country: "PL", street: "Długa" },
    destinationName: "Anna",
    destinationPhone: "600 100 200",
    note: "Ring",
    paymentDue: moneyFromNumber(12.5),
    paymentMethod: { tag: "Cash" },
    value: moneyFromNumber(12.5),
  };
  expect(request(form)).toMatchObject(entered);

  form.fields.restaurant.write(RestaurantId(2));
  form.fields.source.write("Pyszne");
  form.fields.deliveryTime.write({ tag: "SpecificTime", contents: minutesFromNoon(90) });
  form.fields.paymentMethod.write(undefined); // paid already: what is due doesn't count, right or wrong
  type(form, { externalId: "48", paymentDue: "a lot" });
  expect(request(form)).toMatchObject({
    currency: "EUR",
    deliveryAtExactTime: true,
    deliveryRef: { tag: "ExternalDelivery", source: "Pyszne", externalId: "48" },
    deliveryTime: minutesFromNoon(90),
    destinationAddress: { city: "Görlitz", country: "DE" },
    paymentDue: 0,
    paymentMethod: { tag: "Cash" },
  });
});

test.each([
  [{ value: "-3" }, true],
  [{ value: "12.5" }, false],
  [{ value: " 12" }, false],
  [{ paymentDue: "12,500" }, false],
  [{ phone: "+48 600-100-200" }, true],
  [{ phone: "600 ext. 2" }, false],
  [{ name: " " }, false],
])("%o can be sent: %s", (entries, isGood) => {
  const form = openForm();
  type(form, { name: "Anna", ...entries });
  expect(request(form) !== undefined).toBe(isGood);
});

test("without a restaurant that delivers there is still a request", () => {
  const form = openForm(undefined, []);
  type(form, { name: "Anna" });
  expect(request(form, [])).toMatchObject({ currency: "PLN", destinationAddress: { country: "PL" }, restaurantId: 0 });
});

test("a draft is there again, and what was entered in it by hand stays", () => {
  const storage = memoryStorage();
  const first = openForm(deliveryDraft(storage));
  type(first, { streetNumber: "12a", value: "50" });
  expect(first.fields.paymentDue.editRef.read()).toBe("50");
  type(first, { paymentDue: "30", city: "Skawina" });
  first.fields.paymentMethod.write(undefined);
  expect(JSON.parse(storage.items.get("delivery")!)).toMatchObject({ "address.stretNumber": '"12a"' });

  const again = openForm(deliveryDraft(storage));
  expect([again.fields.streetNumber.editRef.read(), again.fields.paymentMethod.read()]).toEqual(["12a", undefined]);
  type(again, { value: "60" });
  again.fields.restaurant.write(RestaurantId(2));
  expect([again.fields.paymentDue.editRef.read(), again.fields.city.editRef.read()]).toEqual(["30", "Skawina"]);
});

test("what is due follows the value, also after the form was sent in vain, until somebody has been in its field", () => {
  const form = openForm();
  type(form, { value: "49,9" });
  form.submit();
  type(form, { value: "49,90" });
  const { paymentDue } = form.fields;
  expect(paymentDue.editRef.read()).toBe("49,90");
  paymentDue.focusOutCallback();
  type(form, { value: "59,90" });
  expect(paymentDue.editRef.read()).toBe("49,90");
});

test("the backend's messages show under their fields; those that belong to none come back", () => {
  const form = openForm();
  const number = { path: ["destinationAddress", "streetNumber"], message: "No such house" };
  const postCode = { path: ["destinationAddress", "postCode"], message: "Unknown" };
  expect(form.refuse([number, postCode])).toEqual([postCode]);
  expect(form.fields.streetNumber.remoteState.remoteErrors.read()).toEqual(["No such house"]);
});
