import { expect, test } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import { DisplayConfig } from "../../model/kitchen/displayConfig.ts";
import type { KdsDisplaySetting } from "../../model/kitchen/displayConfig.ts";
import { buildPage, find, texts, wait, withText } from "../../ui/testPage.fixture.ts";
import { kdsDisplaySettingsPage } from "./displaySettingsPage.ts";
import { kitchenSettings, openTab, save, saveButton } from "./kitchenSettings.fixture.ts";

const dishes = unsafeDecode(DisplayConfig, {
  products: [{ tag: "SingleProduct", product: "5b1c7f9e-7d0f-4a52-9d53-0c1c2d3e4f50", restaurant: 7 }],
  otherProducts: [{ tag: "EveryOtherProduct", fulfillmentMethod: "DineIn", restaurant: 7 }],
});
const showing = (...settings: KdsDisplaySetting[]): DisplayConfig => ({ ...dishes, displaySettings: { settings } });

function open(stored: DisplayConfig) {
  const settings = kitchenSettings(stored);
  buildPage(() => kdsDisplaySettingsPage(settings.env));
  return settings;
}
const lines = (): readonly string[] => texts(".info-line .list__col--main");
const line = (title: string): HTMLElement => withText(".info-line", title);
const press = (title: string): void => line(title).querySelector("button")!.click();
const box = (): HTMLInputElement => find(".info-line__options input") as HTMLInputElement;

test("saves what was chosen, in the fixed order, and the choice of dishes as another terminal has just saved it", async () => {
  const settings = open(showing({ tag: "DishesAndCategories", showCategories: false }, { tag: "UserNotes" }));
  expect(lines()).toEqual(["Client notes", "Dishes and categories"]);
  line("Dishes").click();
  expect(box().checked).toBe(false);
  press("Dishes");
  expect(document.querySelector(".info-line__options")).toBeNull();
  press("Client");
  openTab(1);
  expect(lines()).toEqual(["Delivery address", "Order number", "Client notes", "Table number"]);
  press("Table");
  press("Order");
  settings.syncNow.mockImplementationOnce(async () => settings.config.write({ ...dishes, otherProducts: [] }));
  const chosen = showing(
    { tag: "OrderNumber" },
    { tag: "TableNumber" },
    { tag: "DishesAndCategories", showCategories: false },
  );
  expect(await save(settings)).toEqual({ accountId: 5, displayConfig: { ...chosen, otherProducts: [] } });
});

test("an account that hasn't chosen shows everything, and another terminal's choice replaces edits", () => {
  const { config, initialized } = open(dishes);
  expect(lines()).toHaveLength(5);
  line("Dishes").click();
  expect(box().checked).toBe(true);
  box().click();
  press("Order");
  config.write({ ...dishes, products: [] });
  expect([lines().length, box().checked]).toEqual([4, false]); // only the dishes have changed
  config.write(showing({ tag: "OrderNumber" }));
  expect(lines()).toEqual(["Order number"]);
  config.write(dishes);
  openTab(1);
  expect(texts("h2")).toEqual(["No removed information"]);
  initialized.write(false);
  expect(saveButton().hasAttribute("disabled")).toBe(true);
});

test("leaves once it is saved, and says when it isn't", async () => {
  const settings = open(dishes);
  const { done, answers } = settings;
  const saving = ["kdsdisplaysettings_save", "sync"];
  press("Order");
  await save(settings);
  saveButton().click();
  answers[0]!("NetworkError: none");
  await expect.poll(() => done).toEqual([...saving, "NetworkError: none"]);
  expect(lines()).toHaveLength(4);
  await save(settings);
  answers[1]!();
  await expect.poll(() => done.slice(3).sort()).toEqual(["exit", ...saving, "sync"]);
});

test("a save waits for an earlier one that is still under way, and leaves in what that has changed", async () => {
  const { answers, config, env, saved } = kitchenSettings(showing());
  const openPage = () => buildPage(() => kdsDisplaySettingsPage(env));
  const leave = openPage();
  await save({ saved });
  leave();
  openPage();
  saveButton().click();
  await wait(50);
  expect(saved).toHaveLength(1);
  config.write({ ...showing(), otherProducts: [] });
  answers[0]!();
  await expect.poll(() => saved[1]?.displayConfig.otherProducts).toEqual([]);
});
