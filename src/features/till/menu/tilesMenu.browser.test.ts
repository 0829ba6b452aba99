import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { itemAttributesOf } from "../../../../sim/itemAttributes.ts";
import { customers } from "../../../../sim/customers.ts";
import { condition, entities, parametricOf, section as menuSection, words, zloty } from "../../../../sim/menuParts.ts";
import { dishLine } from "../../../../sim/orderLines.ts";
import type { Wish } from "../../../../sim/orderLines.ts";
import { bases, dishes, drinks, ingredients, noodles, pizzas, sizes } from "../../../../sim/sampleIds.ts";
import { noMoney } from "../../../core/money.ts";
import { el } from "../../../fennic/dom/builder.ts";
import { attr } from "../../../fennic/dom/props.ts";
import type { ItemAttributes } from "../../../model/orders/itemAttributes.ts";
import type { OrderSummary } from "../../../model/orders/phoneCall.ts";
import { build, byId, drawn, find, texts, wait } from "../../../ui/testPage.fixture.ts";
import { cartItemDetailsDescription, cartItemDetailsName } from "../../cart/itemTexts.ts";
import { orderedFrom, usualMenu } from "../../cart/cart.fixture.ts";
import { menuLayoutSwitch, menuProductsOrderSwitch } from "./menuSettings.ts";
import { tilesMenu } from "./tilesMenu.ts";
import { largeMenu, openTiles } from "./tilesMenu.fixture.ts";

function open(caller: Parameters<typeof openTiles>[0] = {}, behind = (): void => {}) {
  const order = build(() => {
    const made = openTiles(caller);
    menuLayoutSwitch(made.tileLayout);
    menuProductsOrderSwitch(made.env.logAnalytics, made.menuProductsOrder);
    tilesMenu(made.env);
    behind();
    return made;
  });
  const lines = (): readonly string[] =>
    order.cart
      .read()
      .products.map(({ details, note = "", quantity }) =>
        [quantity, cartItemDetailsName("PL", details), cartItemDetailsDescription("PL", details), note]
          .filter(Boolean)
          .join(" | "),
      );
  return { ...order, lines };
}
const sectionNames = (): readonly string[] => texts(".tilesmenu__sections .tilesgrid__tile");
const section = (name: string): HTMLElement => find(`.tilesmenu__sections [title="${name}"]`);
const names = (): readonly string[] => texts(".tilesmenu__products .tilesgrid__tile-label");
const tile = (id: string): HTMLElement => byId(`NewOrder.menu.products.${id}`);

test("one tap puts a dish into the cart, unless it leaves something to choose", () => {
  const { events, lines, opened, selectedSection } = open();
  tile(dishes.tiramisu).click();
  tile(dishes.tiramisu).click();
  tile(drinks.lemonade).click();
  expect(lines()).toEqual(["2 | Tiramisu"]);
  expect(opened.map(({ tag }) => tag)).toEqual(["MenuProduct"]);
  expect(events).toEqual(Array(3).fill("new_order_all_sections_product_chosen"));
  section("Sets").click();
  expect(selectedSection.read()).toMatchObject({ tag: "ShowSection" });
  find(".tilesmenu__products .tilesgrid__tile").click();
  section("Other product").click();
  expect(opened.slice(1)).toMatchObject([
    { tag: "MenuCombo" },
    { tag: "CustomProduct", contents: { vatRate: "VatB" } },
  ]);
  expect([events.slice(3), section("Sets").getAttribute("aria-pressed")]).toEqual([
    ["new_order_other_product"],
    "true",
  ]);
});

test("a section's own choices go with its dishes", () => {
  const { lines } = open();
  section("Lunch 32 cm").click();
  tile(pizzas.salami).click();
  expect(lines()).toEqual([expect.stringContaining("32 cm")]);
});

test("dishes stand by the alphabet or as in the menu, and only those that can be had", () => {
  const { events, menuProductsOrder, method } = open();
  section("Drinks").click();
  const usual = [
    "Cola 0,5 l",
    "Cola Zero 0,5 l",
    "Kawa",
    "Lemoniada 0,4 l",
    "Sok pomarańczowy 0,3 l",
    "Woda gazowana 0,5 l",
    "Woda niegazowana 0,5 l",
  ];
  expect(names()).toEqual(usual);
  const first = find(".tilesmenu__products .tilesgrid__tile");
  method.write("Delivery");
  expect(first.isConnected).toBe(true); // the same dishes: their tiles stay
  method.write("DineIn");
  expect(names()).toEqual([...usual.slice(0, 4), "Piwo pszeniczne 0,5 l", ...usual.slice(4)]);
  find("[data-testid=newOrderOrderedAsInRestaurateurPanel]").click();
  expect(names().slice(-2)).toEqual(["Kawa", "Piwo pszeniczne 0,5 l"]);
  expect([menuProductsOrder.read().tag, events]).toEqual(["Original", ["neworder_sortoriginal"]]);
});

test("a section with nothing for the chosen way says so", () => {
  const { method, selectedSection } = open();
  const [, contents] = menuSection(1, words("Beer"), [drinks.beer]);
  selectedSection.write({ tag: "ShowSection", contents });
  const shown = (): string => find(".tilesmenu__products").innerText;
  expect(shown()).toBe("No dishes");
  method.write("DineIn");
  expect(shown()).toBe("Piwo pszeniczne 0,5 l");
});

test("the sections stand beside the dishes, above them, or in their place", () => {
  const { events, isTablet, selectedSection } = open();
  const panes = (): readonly string[] => [...find(".tilesmenu").children].map(({ classList }) => classList[1]!);
  const next = (): void => find(".mdc-toolbar__buttons > button").click();
  expect([panes(), events]).toEqual([["tilesmenu__left", "tilesmenu__right"], []]);
  next();
  expect(panes()).toEqual(["tilesmenu__top", "tilesmenu__bottom"]);
  next();
  expect(panes()).toEqual(["tilesmenu__bottom"]);
  selectedSection.write(undefined);
  expect(panes()).toEqual(["tilesmenu__top"]);
  section("Pizza").click();
  expect(panes()).toEqual(["tilesmenu__bottom"]);
  next();
  expect([panes(), events]).toEqual([
    ["tilesmenu__left", "tilesmenu__right"],
    Array(3).fill("new_order_layout_switch"),
  ]);
  isTablet.write(false);
  expect(panes()).toEqual(["tilesmenu__bottom"]);
});

test("the keyboard goes from tile to tile, and from pane to pane", async () => {
  const { lines } = open({}, () => el("button", [attr("id", "cart")]));
  const press = (keys: string): Promise<void> => userEvent.keyboard(keys);
  const focused = (): string => document.activeElement!.getAttribute("title") ?? document.activeElement!.id;
  section("Desserts").focus();
  await press("{Enter}{Tab}");
  expect(focused()).toBe("Panna cotta");
  await press("{ArrowRight}{ArrowRight}{ArrowRight}{ArrowLeft}");
  expect(focused()).toBe("Szarlotka z lodami");
  await press("{ArrowLeft}{ArrowDown}{ArrowDown}");
  expect(focused()).toBe("Tiramisu");
  await press("{Enter}{ArrowUp}{ArrowUp} {Tab}");
  expect([focused(), lines()]).toEqual(["cart", ["1 | Panna cotta", "1 | Tiramisu"]]);
  await press("{Shift>}{Tab}{Tab}{/Shift}");
  expect(focused()).toBe("Other product");
});

test("on a phone the way back leads to where the section stood", async () => {
  const { isTablet, selectedSection } = open();
  isTablet.write(false);
  selectedSection.write(undefined);
  find(".tilesmenu").style.height = "200px";
  const pane = (): HTMLElement => find(".tilesmenu__sections");
  await drawn();
  pane().scrollTop = 90;
  await drawn();
  section("Desserts").click();
  selectedSection.write(undefined);
  await expect.poll(() => pane().scrollTop).toBe(90);
});

test("a banner that comes or goes above moves no dish", async () => {
  open();
  const places: number[] = [];
  for (const bannerHeight of [0, 100, 0]) {
    find(".tilesmenu").style.cssText = `position: fixed; inset: ${bannerHeight}px 0 200px; height: auto`;
    await drawn();
    places.push(tile(pizzas.tonno).getBoundingClientRect().top);
  }
  expect(new Set(places).size).toBe(1);
});

test("a section that closes meanwhile stays until the menu is built again", () => {
  const { isTablet, selectedSection, time } = open();
  expect(sectionNames()).toContain("Lunch 32 cm");
  time.write({ ...time.read(), time: 20 * 3_600_000 });
  expect(sectionNames()).toContain("Lunch 32 cm");
  isTablet.write(false);
  selectedSection.write(undefined);
  expect(sectionNames()).not.toContain("Lunch 32 cm");
});

// The caller's last order

const wishes: readonly Wish[] = [
  { dish: [pizzas.margherita, pizzas.salami], added: [ingredients.olives], quantity: 2, note: "Hot" },
  { dish: [dishes.bolognese], added: [noodles.glutenFree] },
  { dish: [pizzas.tonno], choices: [sizes.large, bases.cream] },
];
function caller(fields: Partial<OrderSummary> = {}) {
  const { menu, menuEnv } = orderedFrom(usualMenu);
  const items = wishes.map((wish) => {
    const line = dishLine(menu.catalogue, menuEnv, wish);
    const { name, note, quantity } = line;
    return { attributes: itemAttributesOf(menu, line), name, note, quantity };
  });
  const lastOrderSummary: OrderSummary = {
    fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined },
    items,
    ...fields,
  };
  return { lastOrderSummary, recentlyOrderedItems: ["Margherita / Salami", "Cola 0,5 l", "Gone"] };
}

test("a caller's usual dishes are there, and the last order as it was, once", () => {
  const { cart, events, lines } = open(caller());
  section("Recently ordered").click();
  expect(names()).toEqual(["Cola 0,5 l", "Margherita", "Margherita", "Salami", "Salami"]);
  const block = find(".tilesmenu__products .section");
  expect(block.className).toContain("section--interactive");
  block.click();
  block.click();
  expect(lines()).toEqual([
    "1 | Tonno | 42 cm, Sos czosnkowy, Śmietanowy, Mozzarella, Tuńczyk, Cebula",
    "1 | Spaghetti Bolognese | Bezglutenowy",
    [
      "2 | Margherita / Salami | 32 cm, Sos czosnkowy",
      "Margherita: Pomidorowy, Mozzarella, Oliwki",
      "Salami: Pomidorowy, Mozzarella, Salami, Oliwki | Hot",
    ].join("; "),
  ]);
  expect(cart.read().products[0]!.checkoutTrackingItem?.list).toEqual({ tag: "LastOrder" });
  section("All").click();
  section("Recently ordered").click();
  find(".tilesmenu__products .u-inactive").click();
  expect([lines().length, events]).toEqual([3, []]);
});

test("the last order costs what it would cost now", () => {
  const { catalogue } = usualMenu;
  const whenDelivered = condition([
    { tag: "InternalParameter", contents: { tag: "FulfillmentMethod" } },
    { tag: "InternalParameterChoice", contents: { tag: "FulfillmentMethodChoice", contents: "Delivery" } },
  ]);
  const price = parametricOf([condition(), zloty(20)], [whenDelivered, zloty(25)]);
  const tonno = [pizzas.tonno, { ...catalogue.products.get(pizzas.tonno)!, price }] as const;
  const menu = { ...usualMenu, catalogue: { ...catalogue, products: entities([...catalogue.products, tonno]) } };
  const [, , last] = caller().lastOrderSummary.items;
  const { method } = open({ menu, ...caller({ items: [last!] }) });
  section("Recently ordered").click();
  const block = (): string => find(".tilesmenu__products .section").innerText;
  expect(block()).not.toContain("can't be ordered");
  const before = block();
  method.write("Delivery");
  expect(block()).not.toBe(before);
});

test("the last order tells where it went, and is left out when the menu has lost all of it", () => {
  const { selectedSection } = open();
  const show = (fields: Partial<OrderSummary>): void =>
    selectedSection.write({ tag: "ShowRecentlyOrdered", ...caller(fields) });
  const delivery = {
    deliveryAddress: customers[0]!.address,
    deliveryCost: noMoney,
    deliveryCostForRestaurant: undefined,
    deliveryZoneName: undefined,
  };
  show({ fulfillmentMethod: { tag: "Delivery", ...delivery } });
  expect(texts(".tilesmenu__products .mdc-list-group")).toEqual(["Karmelicka 34/7 Kraków, 31-128, Floor 2"]);
  const [first] = caller().lastOrderSummary.items;
  const attributes = { ...first!.attributes, productParts: [] } as ItemAttributes;
  show({
    items: [
      { ...first!, attributes },
      { ...first!, attributes: { tag: "NoAttributes" } },
    ],
  });
  expect([names().length, texts(".tilesmenu__products .section-header")]).toEqual([5, []]);
});

test("of a large menu every dish comes, bit by bit", async () => {
  open({ menu: largeMenu });
  expect(names().length).toBeLessThan(300);
  await expect.poll(() => names().length).toBe(1500 + 20);
  section("Section 20").click();
  expect(names()).toHaveLength(75);
  section("All").click();
  section("Section 1").click();
  await wait(50);
  expect(names()).toHaveLength(75);
});
