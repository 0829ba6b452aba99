import { expect, test } from "vitest";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { VatId } from "../../model/ids.ts";
import { build, byId, complaints, dialogOpened, inputOf, pressId, texts } from "../../ui/testPage.fixture.ts";
import type { BuyerDetails } from "./buyerDetails.ts";
import { gusCompanyData } from "./companyData.ts";

const [first, second] = [VatId("1234563218"), VatId("5555555555")];
const details = (name: string): BuyerDetails => ({
  name,
  street: "Długa",
  streetNumber: "5",
  apartmentNumber: "3",
  postcode: "31-146",
  city: "Kraków",
});

/** The component with what its caller holds, and a register that answers when it is told to. */
function open(editMode = false, company?: BuyerDetails, vatId?: VatId) {
  const asked: string[] = [];
  const answers: ((answer: Response) => void)[] = [];
  const nipField = newRef(vatId);
  const gusDataField = newRef(company);
  const isShown = build(() =>
    gusCompanyData({
      nipField,
      gusDataField,
      backend: {
        url: "",
        requestHeaders: [],
        fetch(_, { body }) {
          asked.push((JSON.parse(body as string) as { readonly vatId: string }).vatId);
          return new Promise((resolve) => answers.push(resolve));
        },
      },
      readOnly: constDyn(false),
      editMode,
    }),
  );
  /** Answers the oldest open question; without a company there is none of that VAT id. */
  const answer = (found?: Partial<BuyerDetails>): void =>
    answers.shift()!(new Response(JSON.stringify(found ?? {}), { status: found ? 200 : 404 }));
  return { asked, answer, nipField, gusDataField, isShown };
}
const input = (id: string): HTMLInputElement => inputOf(id);
function type(id: string, text: string): void {
  input(id).value = text;
  input(id).dispatchEvent(new Event("input", { bubbles: true }));
}
function leave(id: string): void {
  input(id).dispatchEvent(new Event("change", { bubbles: true }));
  input(id).dispatchEvent(new Event("blur"));
}
const press = (id: string): void => pressId(`GUSCompanyData.${id}`);
const summary = (): readonly string[] => texts(".invoice-buyer__summary");
const isEditing = (): boolean => document.querySelector("[data-field-id='gusData.name']") !== null;

test("a VAT id is looked up with its last digit, and what is wrong with one is said when it is finished", async () => {
  const { asked, answer, nipField, isShown } = open();
  type("nip", "123-456-32-1");
  expect([asked, complaints()]).toEqual([[], []]);
  leave("nip");
  expect(complaints()).toEqual(["VAT ID is too short, it should consist of 10 digits"]);
  type("nip", "1234563217");
  expect(complaints()).toEqual(["Invalid VAT ID format"]);
  type("nip", "123-456-32-18");
  expect([asked, complaints(), input("nip").value]).toEqual([[first], [], "123-456-32-18"]);
  answer(details("Złota Kaczka"));
  await expect.poll(summary).toEqual(["Złota Kaczka\nDługa 5 / 3\n31-146 Kraków"]);
  expect([nipField.read(), isShown.read()]).toEqual([first, true]);
  type("nip", "123-456-32");
  expect([nipField.read(), isShown.read(), summary()]).toEqual([first, false, []]);
  type("nip", first);
  expect([asked, summary().length]).toEqual([[first], 1]); // it is known
});

test("a company that comes late, or that was there before, is never taken for that of another VAT id", async () => {
  const { asked, answer, gusDataField } = open();
  type("nip", first);
  type("nip", second);
  answer(details("First"));
  answer(details("Second"));
  await expect.poll(() => gusDataField.read()?.name).toBe("Second");
  press("edit");
  type("nip", first);
  expect([asked, gusDataField.read(), input("gusData.name").value]).toEqual([[first, second, first], undefined, ""]);
  answer();
  await expect.poll(() => complaints()[0]).toMatch(/could not be retrieved/);
  type("gusData.name", "By hand");
  type("nip", second); // the first one had a wrong digit
  answer();
  await expect.poll(() => complaints()[0]).toMatch(/could not be retrieved/);
  expect([gusDataField.read(), input("gusData.name").value]).toEqual([undefined, "By hand"]);
});

test("what the register lacks staff type in; it counts once it is whole and confirmed", async () => {
  const { answer, gusDataField } = open();
  type("nip", first);
  const { street: _, ...incomplete } = details("Złota Kaczka");
  answer({ ...incomplete, postcode: "31146" });
  await expect.poll(isEditing).toBe(true);
  type("gusData.street", "Polna");
  leave("gusData.postcode");
  expect(complaints()).toEqual(["Kod pocztowy to np. 25-437"]);
  expect(byId("GUSCompanyData.confirm").getAttribute("disabled")).toBe("true");
  type("gusData.postcode", "31-146");
  press("confirm");
  await dialogOpened();
  expect(gusDataField.read()?.street).toBe("");
  press("submit");
  expect([gusDataField.read(), isEditing()]).toEqual([{ ...details("Złota Kaczka"), street: "Polna" }, false]);

  press("edit");
  type("gusData.street", "Krzywa");
  press("cancel");
  press("edit");
  expect(input("gusData.street").value).toBe("Polna");
});

test("the buyer of an old invoice stays until another VAT id is typed", async () => {
  const { asked, answer, nipField, gusDataField } = open(true, details("As it was"));
  nipField.write(first); // the order has come
  expect([input("nip").value, summary().length, asked]).toEqual([first, 1, []]);
  type("nip", `${first}0`);
  type("nip", first);
  expect([gusDataField.read()?.name, asked]).toEqual(["As it was", []]);
  type("nip", second);
  expect([gusDataField.read(), nipField.read(), asked]).toEqual([undefined, second, [second]]);
  answer(details("Second"));
  await expect.poll(() => gusDataField.read()?.name).toBe("Second");
});
