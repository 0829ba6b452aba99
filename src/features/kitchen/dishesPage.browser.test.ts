import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { RestaurantId } from "../../model/ids.ts";
import { DisplayConfig } from "../../model/kitchen/displayConfig.ts";
import { Catalogue } from "../../model/menu/catalogue.ts";
import { emptyMenu } from "../../model/menu/menuDocument.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { menuIds as ids, wholeCatalogue } from "../../model/menu/wholeMenu.fixture.ts";
import { testRestaurant } from "../../model/staff/testStaff.fixture.ts";
import { buildPage, find, texts, withText } from "../../ui/testPage.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import { kdsEditDishesPage } from "./dishesPage.ts";
import { kitchenSettings, openTab, save, saveButton } from "./kitchenSettings.fixture.ts";
import { kdsSettingsPage } from "./kitchenSettingsPage.ts";

// Pizza: Capricciosa, Margherita. Drinks: Cola.
const { [ids.margherita]: margherita, [ids.cola]: cola } = wholeCatalogue.products;
const capricciosa = ids.entry1;
const catalogue = unsafeDecode(Catalogue, {
  ...wholeCatalogue,
  categories: {
    [ids.pizzas]: wholeCatalogue.categories[ids.pizzas]!,
    [ids.drinks]: { ...wholeCatalogue.categories[ids.pizzas]!, name: "Drinks" },
  },
  products: {
    [ids.margherita]: margherita!,
    [ids.cola]: cola!,
    [capricciosa]: { ...margherita!, name: { pl: "Capricciosa" } },
  },
});
const [here, elsewhere] = [RestaurantId(42), RestaurantId(9)];
const menus = new Map([[here, { ...emptyMenu, catalogue }]]);

const side = (fulfillmentMethod: string | null, restaurant = 42) => ({ fulfillmentMethod, restaurant });
const category = (id: string, ...of: Parameters<typeof side>) => ({
  tag: "EveryProductFromCategory",
  category: id,
  ...side(...of),
});
const product = (id: string, ...of: Parameters<typeof side>) => ({ tag: "SingleProduct", product: id, ...side(...of) });
const config = (fields: object): DisplayConfig =>
  unsafeDecode(DisplayConfig, { products: [], otherProducts: [], ...fields } as Json);
const known = {
  includedCategories: { 42: [ids.pizzas, ids.drinks] },
  includedProducts: { 42: [ids.margherita, ids.cola, capricciosa] },
};

function open(stored: DisplayConfig, isReady = true) {
  const settings = kitchenSettings(stored);
  settings.initialized.write(isReady);
  const menusFull = newRef<ReadonlyMap<RestaurantId, MenuDocument>>(isReady ? menus : new Map());
  const env = { ...settings.env, menuStore: { menusFull: menusFull.dynamic }, restaurantId: here };
  buildPage(() => kdsEditDishesPage(env));
  return { ...settings, menusFull };
}
const line = (name: string): HTMLElement => withText(".dish-line", name);
const box = (name: string): HTMLInputElement => line(name).querySelector("input")!;
/** Each line's name with "+" when it is ticked, "-" when some of its dishes are. */
const ticks = (): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLElement>(".dish-line"), (one) => {
    const { checked, indeterminate } = one.querySelector("input")!;
    return `${indeterminate ? "-" : checked ? "+" : ""}${one.querySelector<HTMLElement>(".list__col--main")!.innerText}`;
  });
const expand = (name: string): void => line(name).querySelector("button")!.click();

test("a restaurant that hasn't chosen gets every dish; a save leaves all else as it was", async () => {
  const others = {
    products: [category(ids.pizzas, null, 9), product(ids.cola, "DineIn", 9)],
    otherProducts: [{ tag: "EveryOtherProduct", ...side("DineIn", 9) }],
    displaySettings: { settings: [{ tag: "UserNotes" }] },
    includedProducts: { 9: [ids.cola] },
  };
  const settings = open(config(others));
  expect(ticks()).toEqual(["+Drinks", "+Pizza", "Other product"]);
  line("Other").click();
  const all = (of: string) => [category(ids.drinks, of), category(ids.pizzas, of)];
  expect((await save(settings)).displayConfig).toEqual(
    config({
      ...others,
      products: [...all("DineIn"), ...all("TakeawayAndDelivery"), ...others.products],
      otherProducts: [{ tag: "EveryOtherProduct", ...side("DineIn") }, ...others.otherProducts],
      additionalProducts: [],
      includedCategories: known.includedCategories,
      includedProducts: { ...others.includedProducts, ...known.includedProducts },
    }),
  );
});

test("dishes are ticked one by one, for each side apart", async () => {
  const chosen = [category(ids.pizzas, null), product(ids.cola, "TakeawayAndDelivery")];
  const settings = open(config({ ...known, products: chosen }));
  expect(ticks()).toEqual(["Drinks", "+Pizza", "Other product"]);
  expand("Pizza");
  expect(ticks().slice(1, -1)).toEqual(["+Pizza", "+Capricciosa", "+Margherita"]);
  line("Margherita").click();
  expect(ticks().slice(1, -1)).toEqual([
    "-Pizza",
    "+Capricciosa",
    "Margherita",
    expect.stringContaining("under the line"),
  ]);
  line("Show unselected").click();
  openTab(1);
  expect(ticks()).toEqual(["+Drinks", "+Pizza", "Other product"]);
  line("Pizza").click();
  const { products, additionalProducts } = (await save(settings)).displayConfig;
  expect(products).toEqual(
    config({ products: [product(capricciosa, "DineIn"), category(ids.drinks, "TakeawayAndDelivery")] }).products,
  );
  expect(additionalProducts).toMatchObject([{ category: ids.pizzas, fulfillmentMethod: "DineIn" }]);
});

test("a touch or key on a line counts once; a category with any dish on goes off first", async () => {
  open(config({ ...known, products: [product(capricciosa, "DineIn")] }));
  expect(ticks()[1]).toBe("-Pizza");
  await userEvent.click(line("Pizza").querySelector(".list__col--checkbox")!);
  expect(ticks()[1]).toBe("Pizza");
  await userEvent.click(line("Pizza").querySelector(".list__col--main")!);
  expect(ticks()[1]).toBe("+Pizza");
  box("Pizza").focus();
  await userEvent.keyboard(" ");
  expect(ticks()[1]).toBe("Pizza");
  const [selectAll, unselectAll] = document.querySelectorAll<HTMLElement>(".dish-heading button");
  selectAll!.click();
  expect(ticks()).toEqual(["+Drinks", "+Pizza", "+Other product"]);
  unselectAll!.click();
  expect(ticks()).toEqual(["Drinks", "Pizza", "Other product"]);
});

test("starts with the first menu and settings that are there, and keeps what is edited when they change", () => {
  const { menusFull, initialized, config: stored } = open(config({}), false);
  const page = () => [ticks(), saveButton().hasAttribute("disabled")];
  menusFull.write(menus);
  expect(page()).toEqual([[], true]);
  stored.write(config({ ...known, includedProducts: { 42: [ids.margherita, capricciosa] } }));
  initialized.write(true);
  expect(page()).toEqual([["+Drinks", "Pizza", "Other product"], false]); // Cola has come to the menu since
  line("Other").click();
  stored.write(config({}));
  expect(ticks()).toEqual(["+Drinks", "Pizza", "+Other product"]);
});

test.each([
  ["nothing saved", {}, "Selected 6"],
  [
    "everything for one side",
    { ...known, products: [category(ids.pizzas, "DineIn"), product(ids.cola, "DineIn")] },
    "Selected 3",
  ],
  ["a dish added since", { ...known, includedProducts: { 42: [ids.margherita, ids.cola] } }, "Selected 2"],
  ["another restaurant's dishes", { ...known, products: [category(ids.pizzas, "DineIn", 9)] }, "No dishes"],
  ["unknown dishes", { ...known, otherProducts: [{ tag: "EveryOtherProduct", ...side("DineIn") }] }, "Selected 1"],
])("the number of dishes: %s", (_name, fields, expected) => {
  const restaurants = [
    testRestaurant({ id: here, name: "Pod Lipą", vekKdsEnabled: true }),
    testRestaurant({ id: elsewhere }),
  ];
  const opened: RestaurantId[] = [];
  const session = testSession({
    menuStore: { menusFull: constDyn(menus) },
    kdsSettingsStore: { displayConfigD: constDyn(config(fields)) },
    staffInfo: { restaurants },
  });
  const env = { ...session, editDishes: (id: RestaurantId) => opened.push(id), editDisplaySettings() {} };
  buildPage(() => kdsSettingsPage(env));
  expect(texts("a .list__col--main")).toEqual([`Pod Lipą\n${expected}`, expect.stringContaining("Display settings")]);
  find("a").click();
  expect(opened).toEqual([here]);
});
