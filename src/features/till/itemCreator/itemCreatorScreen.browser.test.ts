import { expect, test } from "vitest";
import { condition, customChoice, entities, parametricOf, zloty } from "../../../../sim/menuParts.ts";
import {
  categories,
  dishes,
  ingredients,
  modifiers,
  noodles,
  parameters,
  pizzas,
  sizes,
} from "../../../../sim/sampleIds.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { multiSetToArray } from "../../../core/multiSet.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { Modifier } from "../../../model/menu/modifier.ts";
import { byId, dialogOpened, drawn, find, lines, pressId } from "../../../ui/testPage.fixture.ts";
import { usualMenu } from "../../cart/cart.fixture.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { defaultComboKey } from "../../cart/defaultKeys.ts";
import { dish, envFor, openCreator } from "./itemCreator.fixture.ts";

const add = (): HTMLElement => byId("Order.addProduct");
const total = (): string => find(".item-total").innerText;
const type = (selector: string, value: string): void => {
  const input = find(selector) as HTMLInputElement;
  input.value = value;
  input.dispatchEvent(new Event("input", { bubbles: true }));
};
const quantity = "input.input-quantity__input";
const buttonNamed = (name: string, within = "body"): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>(`${within} :is(button, [role=button])`)].find(({ innerText }) =>
    innerText.startsWith(name),
  )!;
const withCatalogue = (fields: Partial<Catalogue>): MenuDocument => ({
  ...usualMenu,
  catalogue: { ...usualMenu.catalogue, ...fields },
});
const menuWith = (id: MenuEntityId, fields: Partial<Modifier>): MenuDocument => {
  const { modifiers: all } = usualMenu.catalogue;
  return withCatalogue({ modifiers: entities([...all, [id, { ...all.get(id)!, ...fields }]]) });
};
const chosenOf = (items: readonly OrderedItem[] | undefined, group: MenuEntityId) => {
  const key = items![0]!.product.key;
  if (key.tag !== "MenuProduct") return undefined;
  const all = [key.contents, ...key.contents.parts].flatMap((place) => place.modifiers.get(group) ?? []);
  return all.map((items_) => multiSetToArray(items_));
};

test("a dish is composed by touch, its sum in sight, and saved with quantity and note", async () => {
  const saved = openCreator(dish({ dish: [pizzas.margherita] }), { note: "Hot" });
  expect([find("h1").innerText, total()]).toEqual(["Margherita", "29,00 zł"]);
  find(`[data-option-id="${sizes.large}"] input`).click();
  expect(total()).toBe("39,00 zł");

  buttonNamed("Toppings").click();
  const dialog = await dialogOpened();
  expect(lines(".mdc-dialog .mdc-list-group__subheader")).toEqual(["Cheese", "Meat and fish", "Vegetables and fruit"]);
  expect(dialog.innerText).not.toContain("Pear"); // sold out
  const ham = buttonNamed("Ham", ".mdc-dialog");
  ham.click();
  ham.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  buttonNamed("Salami", ".mdc-dialog").click();
  expect(ham.isConnected).toBe(true);
  pressId("EditModifierDialog.submit");
  await expect.poll(() => document.querySelector(".mdc-dialog")).toBeNull();
  expect(lines(".select-multiple .chip")).toEqual([
    "Garlic dip (+3,00 zł) x1 cancel",
    "Mozzarella (+7,00 zł) x1 cancel",
    "Ham (+8,00 zł) x2 cancel",
    "Salami (+8,00 zł) x1 cancel",
  ]);
  for (const name of ["Salami", "Mozzarella"]) find(`.select-multiple [aria-label="Remove ${name}"]`).click();
  expect(document.querySelector(".mdc-dialog")).toBeNull(); // a chip doesn't open its box

  find(".input-quantity__btn--add").click();
  expect(total()).toBe("110,00 zł");
  add().click();
  expect(saved).toMatchObject([[{ product: { note: "Hot" }, quantity: 2 }]]);
  expect(chosenOf(saved[0], modifiers.ingredients)).toEqual([
    [ingredients.mozzarella, ingredients.ham, ingredients.ham],
  ]);
});

test.each([
  { typed: ["12345"], now: "9999" },
  { typed: ["-3"], now: "0" },
  { typed: ["12", ""], now: "12" },
  { typed: ["12", "1.5"], now: "12" },
])("of the typed quantities $typed the dish takes $now", ({ now, typed }) => {
  openCreator(dish({ dish: [dishes.tiramisu] }));
  for (const text of typed) type(quantity, text);
  find(quantity).dispatchEvent(new Event("blur"));
  expect(find(quantity)).toHaveProperty("value", now);
  find(`.input-quantity__btn--${now === "0" ? "remove" : "add"}`).click();
  expect(find(quantity)).toHaveProperty("value", now === "12" ? "13" : now);
});

test("none of a dish gives the line back as it was, whatever is wrong with it now", () => {
  const key: ProductKey = {
    tag: "CustomProduct",
    contents: { name: "Cake", price: moneyFromNumber(9), vatRate: "VatB" },
  };
  const saved = openCreator(key, { isEditing: true, note: "Candles" });
  type("[data-field-id='CustomProduct.name'] input", "");
  expect([add().innerText, total()]).toEqual([expect.stringContaining("Save"), ""]);
  expect(add()).toHaveProperty("disabled", true);
  find(".input-quantity__btn--remove").click();
  expect(add()).toHaveProperty("disabled", false);
  (find("form") as HTMLFormElement).requestSubmit(); // the Enter key
  expect(saved).toEqual([[{ product: { key, note: "Candles" }, quantity: 0 }]]);
});

test("whoever tries to add an unfinished dish learns what is missing", async () => {
  const saved = openCreator(dish({ dish: [pizzas.margherita] }), {
    menu: menuWith(modifiers.dips, { minItems: 2, maxItems: 2 }),
  });
  expect(lines(".mdc-select-helper-line")).toEqual([]);
  add().parentElement!.click(); // where touches on a disabled button arrive
  expect(lines(".mdc-select-helper-line")).toEqual(["Choose 2"]);
  await drawn();
  (find("form") as HTMLFormElement).requestSubmit();
  expect(saved).toEqual([]);
});

test("a group without anything to choose says so", async () => {
  const { sections } = usualMenu.catalogue.modifiers.get(modifiers.dips)!;
  const soldOut = sections.map((section) => {
    const entries = section.items.entries.map(
      ([id, item]) => [id, { ...item, availability: "TemporarilyUnavailable" }] as const,
    );
    return { ...section, items: { entries, index: new Map(entries) } };
  });
  openCreator(dish({ dish: [pizzas.margherita] }), {
    menu: menuWith(modifiers.dips, { minItems: 1, sections: soldOut }),
  });
  buttonNamed("Dips").click();
  expect((await dialogOpened()).innerText).toContain("All required modifiers are unavailable");
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  await expect.poll(() => lines(".mdc-select-helper-line")).toEqual(["Choose at least 1"]);
});

test("where one of a group is chosen, it replaces all that was", () => {
  const saved = openCreator(dish({ dish: [dishes.carbonara] }), { menu: menuWith(modifiers.noodles, { maxItems: 2 }) });
  const select = find(`[data-field-id="???"] select`) as HTMLSelectElement;
  expect(select.selectedOptions[0]!.text).toBe("Spaghetti");
  select.selectedIndex = 2;
  select.dispatchEvent(new Event("change", { bubbles: true }));
  expect(total()).toBe("41,00 zł");
  add().click();
  expect(chosenOf(saved[0], modifiers.noodles)).toEqual([[noodles.glutenFree]]);
});

test("a single choice that isn't needed can be taken back", () => {
  const saved = openCreator(dish({ dish: [dishes.carbonara] }), { menu: menuWith(modifiers.noodles, { minItems: 0 }) });
  const select = find(`[data-field-id="???"] select`) as HTMLSelectElement;
  expect([...select.options].map(({ text }) => text).slice(0, 2)).toEqual(["None", "Spaghetti"]);
  select.selectedIndex = 0;
  select.dispatchEvent(new Event("change", { bubbles: true }));
  expect(select.selectedOptions[0]!.text).toBe("None");
  add().click();
  expect(chosenOf(saved[0], modifiers.noodles)).toEqual([[]]);
});

test("a dish that the menu's own mistake makes impossible says why", () => {
  const menu = menuWith(modifiers.dips, { displayMode: "ModifierHidden", minItems: 2, maxItems: 2 });
  openCreator(dish({ dish: [pizzas.margherita] }), { menu });
  add().parentElement!.click();
  expect([lines(".form__error-message"), total()]).toEqual([["Dips: Choose 2"], ""]);
});

test("where the menu has lost what the dish needs, staff learn that it can't be ordered", async () => {
  const { customParameters } = usualMenu.catalogue;
  const menu = withCatalogue({
    customParameters: entities([...customParameters].filter(([id]) => id !== parameters.size)),
  });
  const margherita = dish({ dish: [pizzas.margherita] });
  if (margherita.tag !== "MenuProduct") throw new Error("Not a dish of the menu");
  openCreator({ ...margherita, contents: { ...margherita.contents, customParameters: entities() } }, { menu });
  expect(total()).toBe("");
  add().parentElement!.click();
  await expect.poll(total).toBe("Product can't be ordered");
});

test("a pizza can have two halves", () => {
  const saved = openCreator(dish({ dish: [pizzas.margherita] }));
  pressId("Creator.split");
  expect([lines(".form__heading"), document.querySelector("[data-field-id='Creator.split']")]).toEqual([
    ["Half 1 Remove", "Half 2 Remove"],
    null,
  ]);
  const select = [...document.querySelectorAll("select")].at(-1)!;
  select.selectedIndex = [...select.options].findIndex((option) => option.text === "Salami");
  select.dispatchEvent(new Event("change", { bubbles: true }));
  expect(total()).toBe("31,50 zł");
  pressId("ProductCreator.deleteItem");
  expect([lines(".form__heading"), total()]).toEqual([[], "34,00 zł"]);
  add().click();
  expect(saved[0]![0]!.product.key).toEqual(dish({ dish: [pizzas.salami] }));
});

const onlyLarge = parametricOf(
  [condition(customChoice(parameters.size, sizes.small)), false],
  [condition(customChoice(parameters.size, sizes.large)), true],
);
const chooseSize = (size: MenuEntityId): void => find(`[data-option-id="${size}"] input`).click();

test("a pizza that can't be divided in the size chosen later says so in the sum's place", () => {
  const { categories: all } = usualMenu.catalogue;
  const pizza = { ...all.get(categories.pizza)!, divisibleV2: onlyLarge };
  const menu = withCatalogue({ categories: entities([...all, [categories.pizza, pizza]]) });
  openCreator(dish({ dish: [pizzas.margherita, pizzas.salami], choices: [sizes.large] }), { menu });
  expect(total()).toBe("42,00 zł");
  chooseSize(sizes.small);
  expect(total()).toBe("Product is not divisible in this variant");
  pressId("ProductCreator.deleteItem");
  expect(total()).toBe("34,00 zł");
});

test("a dish that can't be had in the chosen size says so, also where it can't be exchanged", () => {
  const { products: all } = usualMenu.catalogue;
  const cake = { ...all.get(dishes.tiramisu)!, variants: onlyLarge };
  const menu = withCatalogue({ products: entities([...all, [dishes.tiramisu, cake]]) });
  openCreator(dish({ dish: [dishes.tiramisu] }), { menu });
  add().parentElement!.click();
  expect([total(), lines(".form__error-message")]).toEqual(["", ["Product unavailable in selected configuration"]]);
  chooseSize(sizes.large);
  expect([total(), lines(".form__error-message")]).toEqual(["21,00 zł", []]);
});

test("something that isn't in the menu gets name and price, and a VAT rate where receipts are fiscal", () => {
  const key: ProductKey = {
    tag: "CustomProduct",
    contents: { name: "Other", price: moneyFromNumber(0), vatRate: "VatB" },
  };
  const saved = openCreator(key, { fiscalizationEnabled: false });
  type("[data-field-id='CustomProduct.name'] input", "Birthday cake");
  const price = "[data-field-id='CustomProduct.price'] input";
  type(price, "-1");
  expect(add()).toHaveProperty("disabled", true);
  find(price).dispatchEvent(new Event("blur"));
  expect(lines(".mdc-text-field-helper-line")).toEqual(["Value should be greater than or equal to 0.00"]);
  type(price, "45,5");
  expect([total(), document.querySelector("select")]).toEqual(["45,50 zł", null]);
  add().click();
  expect(saved[0]![0]!.product.key).toEqual({
    tag: "CustomProduct",
    contents: { name: "Birthday cake", price: moneyFromNumber(45.5), vatRate: undefined },
  });
});

test("of a set only quantity and note can be changed", () => {
  const [entry] = [...usualMenu.catalogue.combos];
  const key: ProductKey = { tag: "MenuCombo", contents: defaultComboKey(usualMenu.catalogue, entry!, new Map()) };
  const saved = openCreator(key, { automaticCrossSellingEnabled: true });
  expect([find("h1").innerText, total()]).toEqual(["Margherita + Cola 0,5 l", "45,00 zł"]);
  expect(document.querySelectorAll("select, [type=radio], .tilesgrid")).toHaveLength(0);
  type("textarea", "Later");
  add().click();
  expect(saved).toEqual([[{ product: { key, note: "Later" }, quantity: 1 }]]);
});

test("the sum follows what changes about the order meanwhile; what was chosen stays", () => {
  const { catalogue } = usualMenu;
  const whenDelivered = condition([
    { tag: "InternalParameter", contents: { tag: "FulfillmentMethod" } },
    { tag: "InternalParameterChoice", contents: { tag: "FulfillmentMethodChoice", contents: "Delivery" } },
  ]);
  const price = parametricOf([condition(), zloty(20)], [whenDelivered, zloty(25)]);
  const cake = [dishes.tiramisu, { ...catalogue.products.get(dishes.tiramisu)!, price }] as const;
  const menu = { ...usualMenu, catalogue: { ...catalogue, products: entities([...catalogue.products, cake]) } };
  const menuEnv = newRef(envFor("Delivery"));
  openCreator(dish({ dish: [dishes.tiramisu] }), { menu, menuEnv: menuEnv.dynamic });
  find(".input-quantity__btn--add").click();
  expect(total()).toBe("50,00 zł");
  menuEnv.write(envFor("Takeaway"));
  expect(total()).toBe("40,00 zł");
});
