import { expect, test } from "vitest";
import { constDyn } from "../../../fennic/dynamic.ts";
import { RestaurantId } from "../../../model/ids.ts";
import { defaultOrderFormat } from "../../../model/printing/orderFormat.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { buildPage, find, texts } from "../../../ui/testPage.fixture.ts";
import { printerPage } from "./printerPage.fixture.ts";
import { printoutSettingsPage } from "./printoutSettingsPage.ts";

function open(fields?: Partial<Printer>) {
  const page = printerPage(fields);
  const { backend, env } = page;
  const show = () =>
    buildPage(() =>
      printoutSettingsPage({
        ...env,
        backend,
        print: { ...env.print, printOnPrinter: async () => {} },
        menuStore: { menusFull: constDyn(new Map()) },
        servingLocationsStore: { servingLocations: constDyn(new Map()) },
        restaurantId: RestaurantId(7),
      }),
    );
  return { ...page, show };
}
const displayed = (): readonly string[] => texts(".printout-entry__head .list__col--main");
const removed = (): readonly string[] => texts(".printout-removed .list__col--main");
const openTab = (position: number): void => document.querySelectorAll<HTMLElement>("[role=tab]")[position]!.click();
const entry = (name: string, nth = 0): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>(".printout-entry")].filter(({ innerText }) => innerText.includes(name))[
    nth
  ]!;
const press = (row: HTMLElement, title: string): void => row.querySelector<HTMLElement>(`[title="${title}"]`)!.click();
const choose = (row: HTMLElement, label: string): void =>
  [...row.querySelectorAll("label")].find(({ innerText }) => innerText.trim() === label)!.click();
const saveButton = (): HTMLElement => find("footer .mdc-button--raised");

test("what is removed comes back on top, as it was; dishes and time stay", async () => {
  const { done, show, stored } = open();
  show();
  expect(displayed()).toHaveLength(24);
  press(entry("Order ID"), "More");
  choose(entry("Order ID"), "Bold");
  press(entry("Order ID"), "Remove");
  press(entry("Tip"), "Remove");
  expect(entry("Fulfillment time").querySelector("[title=Remove]")).toBeNull();
  openTab(1);
  expect(removed()).toEqual(["Tip", "Order ID", expect.stringContaining("Customer relationship")]);
  document.querySelectorAll<HTMLElement>(".printout-removed button")[1]!.click();
  openTab(0);
  expect(displayed().slice(0, 2)).toEqual(["Order ID", "Order placement date and time"]);
  expect(document.querySelector(".printout-entry__controls")).toBeNull();
  saveButton().click();
  await expect.poll(() => done).toEqual(["editprintoutsettings_save", "exit"]);
  const { sections } = stored.read()!.orderFormat!;
  expect(sections[0]).toEqual({ tag: "OrderId", separatorOnTop: false, textStyle: { bold: true, size: "Small" } });
  expect(sections).toHaveLength(23);
});

test("two sections of one kind are edited apart; what changes in the printer meanwhile undoes nothing", async () => {
  const items = defaultOrderFormat.sections.find(({ tag }) => tag === "Items")!;
  const time = defaultOrderFormat.sections.find(({ tag }) => tag === "FulfillmentTime")!;
  const { done, failures, show, stored } = open({
    orderFormat: { tag: "OrderFormat", sections: [items, time, items] },
  });
  const printer = stored.read()!;
  stored.write(undefined);
  show();
  expect([displayed(), saveButton().hasAttribute("disabled")]).toEqual([[], true]);
  stored.write(printer);
  const second = entry("Dishes and categories", 1);
  press(second, "More");
  choose(second, "Large");
  choose(second, "Show dish price");
  choose(second, "Show separator above");
  expect(second.querySelector(".printout-entry__name--large")).not.toBeNull();
  press(entry("Fulfillment time"), "More");
  const [, , deadline] = entry("Fulfillment time").querySelectorAll<HTMLElement>(".printout-styles > div");
  choose(deadline!, "Large");

  failures.push("Offline");
  saveButton().click();
  await expect.poll(() => done).toEqual(["editprintoutsettings_save", "Offline"]);
  stored.write({ ...printer, name: "Oven", orderFormat: undefined });
  expect(displayed()).toHaveLength(3);
  saveButton().click();
  await expect.poll(() => done.at(-1)).toBe("exit");
  const edited = { textStyle: { bold: false, size: "Large" }, showItemPrice: false, separatorOnTop: false };
  expect(stored.read()).toEqual({
    ...printer,
    name: "Oven",
    orderFormat: {
      tag: "OrderFormat",
      sections: [items, { ...time, onHourTextStyle: { bold: false, size: "Large" } }, { ...items, ...edited }],
    },
  });
});
