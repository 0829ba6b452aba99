import { expect, test } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { setFieldValue } from "../../../form/field.ts";
import { RestaurantId } from "../../../model/ids.ts";
import type { DeliveryAddress } from "../../../model/places.ts";
import { build, byId, dialogOpened, find, lines, pressId, soon, texts } from "../../../ui/testPage.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import { deliveryAddressSearch } from "./addressSearch.ts";
import { addressIn, openForm } from "./customerForm.fixture.ts";
import { newOrderCustomerTab } from "./customerTab.ts";

const terms = (): readonly string[] => lines(".delivery-zone, .alert");

const open = () =>
  build(() => {
    const opened = openForm();
    newOrderCustomerTab(opened.form, {
      currency: "PLN",
      deliveryPrice: constDyn(undefined),
      diagnostics: constDyn([]),
      searchDeliveryAddresses: () => {},
      showMap: () => {},
      timeText: String,
    });
    return opened;
  });

test("what is known of an address stays in its place until more is known of the next one", async () => {
  const { clock, form } = open();
  const top = (): number => byId("NewOrder.vatId").getBoundingClientRect().top;
  const empty = top();
  form.takeAddress(addressIn("Near"));
  const known = ["Centre 1.3 km", "Delivery cost: 7,00 zł, free delivery from 100,00 zł Change"];
  await expect.poll(terms).toEqual(known);
  const full = top();
  expect(full).toBeGreaterThan(empty);
  setFieldValue(form.address.street, "Slow");
  expect([form.addressLookup.read().tag, terms(), top()]).toEqual(["Loading", known, full]);
  await clock.pass(8000);
  await expect.poll(terms).toEqual(["Error loading address data", "Delivery price Change"]);
});

test("whoever wants another price can type it at once", async () => {
  const { form } = open();
  form.takeAddress(addressIn("Near"));
  await soon(() => pressId("NewOrder.changeDeliveryPrice"));
  const input = find("[data-field-id='NewOrder.overrideDeliveryPrice'] input");
  await expect.poll(() => document.activeElement).toBe(input);

  form.takeAddress(addressIn("Far")); // here a price is needed, but nobody has asked for the field
  find("[data-field-id='NewOrder.deliveryAddress.floor'] input").focus();
  await expect.poll(terms).toEqual([]);
  expect(document.activeElement?.closest("label")).toBe(byId("NewOrder.deliveryAddress.floor"));
});

test("an address that food was brought to before is one touch away", async () => {
  const answers: Awaited<ReturnType<Backend["findDeliveryAddressesByPhone"]>>[] = [
    { ok: false, error: "Down" },
    { ok: true, value: [] },
    { ok: true, value: [addressIn("Near", { floor: "2" }), addressIn("Far")] },
  ];
  const asked: string[] = [];
  const chosen: DeliveryAddress[] = [];
  const findDeliveryAddressesByPhone: Backend["findDeliveryAddressesByPhone"] = async ({ phone }) => {
    asked.push(phone);
    return answers.shift()!;
  };
  const search = build(() =>
    deliveryAddressSearch({
      ...testSession({ backend: { findDeliveryAddressesByPhone } }),
      choose: (address) => chosen.push(address),
      phone: constDyn("123 456"),
      restaurantId: RestaurantId(2),
    }),
  );
  const content = (): string => find(".mdc-dialog__content").innerText;
  const closed = () => expect.poll(() => document.querySelector(".mdc-dialog")).toBeNull();
  for (const message of ["Data loading failed.", "Could not find phone number in customer database"]) {
    search();
    await dialogOpened();
    expect(content()).toBe(message);
    pressId("DeliveryAddressSearch.close");
    await closed();
  }
  search();
  await dialogOpened();
  const rows = document.querySelectorAll<HTMLElement>(".mdc-dialog .list__item");
  expect(texts(".mdc-dialog .list__item")).toEqual(["Oslo\nNear 5\nfloor 2", "Oslo\nFar 5"]);
  await expect.poll(() => document.activeElement).toBe(rows[0]);
  rows[1]!.click();
  rows[0]!.click(); // the dialog is on its way out
  await closed();
  expect([chosen, asked]).toEqual([[addressIn("Far")], ["123 456", "123 456", "123 456"]]);
});
