import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { cartKeyOf } from "../../../../sim/orderLines.ts";
import type { Wish } from "../../../../sim/orderLines.ts";
import { bases, combos, dishes, drinks, ingredients, noodles, pizzas, sizes } from "../../../../sim/sampleIds.ts";
import { samplePromotions } from "../../../../sim/samplePromotions.ts";
import { el } from "../../../fennic/dom/builder.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import { build, byId, dialogOpened, drawn, find, noDialog, pressId, texts } from "../../../ui/testPage.fixture.ts";
import { iconAdd, iconNotes, iconRemove } from "../../../ui/icons.ts";
import type { Cart } from "../../cart/cart.ts";
import { defaultComboKey } from "../../cart/defaultKeys.ts";
import { cartPanel } from "./cartPanel.ts";
import { couponCodeStatusOf } from "./coupon.ts";
import { openOrder, wednesday } from "./openOrder.fixture.ts";

function open(
  options: Parameters<typeof openOrder>[0] = {},
  around = (panel: () => void): void => panel(),
  asShown = (cart: Cart): Cart => cart,
) {
  const order = build(() => {
    const made = openOrder(options);
    around(() => cartPanel({ ...made.panel, cart: made.cart.map(asShown) }));
    return made;
  });
  const add = (key: ProductKey, { quantity = 1, note }: Pick<Wish, "quantity" | "note"> = {}): void =>
    order.cartActions.addItem({
      productKeyWithQuantity: { product: { key, note }, quantity },
      itemList: { tag: "Menu" },
    });
  const dish = (wish: Wish): void => add({ tag: "MenuProduct", contents: cartKeyOf(order.menu.catalogue, wish) }, wish);
  return { ...order, add, dish };
}
const inOneLine = (shown: string): string => shown.replaceAll(/\s*\n\s*/g, " | ").replaceAll("\u00a0", "");
const headers = (): readonly string[] => texts(".cart .section-header");
const row = (name: string): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>(".cart .list__item")].find(({ innerText }) => innerText.includes(name))!;
const box = (name: string): HTMLInputElement => row(name).querySelector("input")!;

test("a line tells what it is, and opens when it is touched", () => {
  const { add, dish, edited, menu } = open();
  const combo = [combos.forTwo, menu.catalogue.combos.get(combos.forTwo)!] as const;
  add({ tag: "MenuCombo", contents: defaultComboKey(menu.catalogue, combo, new Map()) });
  dish({ dish: [pizzas.margherita, pizzas.salami], added: [ingredients.olives, ingredients.olives] });
  dish({ dish: [dishes.bolognese], added: [noodles.penne], quantity: 2, note: "Hot" });
  dish({ dish: [pizzas.tonno], choices: [sizes.large, bases.cream], removed: [ingredients.tuna, ingredients.onion] });
  const [more, less, note] = [iconAdd, iconRemove, iconNotes].map(({ value }) => value);
  expect(texts(".cart-line").map(inOneLine)).toEqual([
    `Tonno | 1 pcs. | 50,00 zł | 42 cm, Cream | ${more}Mozzarella`,
    `Spaghetti Bolognese | 2 pcs. | 68,00 zł | ${note}Hot | ${more}Penne${less}Spaghetti`,
    [
      "Margherita / Salami | 1 pcs. | 39,50 zł | 32 cm",
      `1. Margherita, Tomato | ${more}Mozzarella${more}2 × Olives`,
      `2. Salami, Tomato | ${more}Mozzarella${more}Salami${more}2 × Olives`,
    ].join(" | "),
    `Margherita | 1 pcs. | 45,00 zł | 42 cm, Tomato | ${more}Mozzarella | Cola 0,5 l`,
  ]);
  find(".cart-line:nth-of-type(2)").click();
  expect(edited).toMatchObject([{ product: { note: "Hot" }, quantity: 2 }]);
});

test("a dish that is tapped again shows, however long the order is", async () => {
  const column = [withClass("order-grid__item"), attr("style", "height: 300px; overflow-y: auto")];
  const ofGuestsOwnOrder = ({ products, ...others }: Cart): Cart => ({
    ...others,
    products: products.map((line) => ({ ...line, checkoutTrackingItem: undefined })),
  });
  const { dish, time } = open({}, (panel) => el("div", column, panel), ofGuestsOwnOrder);
  const all = [...Object.values(dishes), ...Object.values(drinks).slice(0, 6)];
  for (const id of all) dish({ dish: [id] });
  const box = find(".order-grid__item");
  dish({ dish: [all[0]!] });
  const room = box.getBoundingClientRect();
  const gap = (side: "top" | "bottom", line: string): number =>
    Math.round(Math.abs(find(line).getBoundingClientRect()[side] - room[side]));
  await expect.poll(() => gap("bottom", ".cart-line:last-child")).toBe(0);
  dish({ dish: [drinks.coffee] });
  await expect.poll(() => gap("top", ".cart-line")).toBe(0);

  box.scrollTop = 40;
  time.write(wednesday(16)); // all is priced anew
  await drawn();
  expect(box.scrollTop).toBe(40);
});

test("an empty cart says so, a full one sums up", () => {
  const { dish, method } = open();
  expect([headers(), texts(".cart h2")]).toEqual([["Dishes"], ["Dishes", "No dishes"]]);
  dish({ dish: [pizzas.pear] });
  expect(headers()).toEqual(["Dishes", "Packaging containers", "Promotions", "Summary"]);
  expect(inOneLine(find(".cart-line").innerText)).toMatch(/Product unavailable \| Gruszka/);
  expect(inOneLine(find(".cart__total").innerText)).toBe("Total | 36,30 zł");
  method.write("DineIn");
  expect(headers()).toEqual(["Dishes", "Promotions", "Summary"]);
});

test("promotions are switched by their texts and by their boxes, and the keyboard stays where it is", async () => {
  const { dish } = open();
  dish({ dish: [pizzas.salami], quantity: 2 });
  const isOn = (): readonly boolean[] => ["Afternoon pizza", "second pizza"].map((name) => box(name).checked);
  const isMuted = (name: string): boolean => row(name).matches(".mdc-list-item--muted");
  expect([isOn(), isMuted("second pizza")]).toEqual([[true, false], true]);
  box("second pizza").focus();
  await userEvent.keyboard(" ");
  expect([isOn(), isMuted("Afternoon pizza")]).toEqual([[false, true], true]);
  expect(document.activeElement).toBe(box("second pizza"));
  expect(inOneLine(row("second pizza").innerText)).toBe("10 zł off the second pizza | -10,00 zł");
  row("second pizza").querySelector<HTMLElement>("[role=button]")!.click();
  expect(isOn()).toEqual([true, false]); // what staff have switched off makes room again
});

test("thousands of equal promotions don't hold the page still: one that is ticked makes room for the next", () => {
  const { dish } = open();
  dish({ dish: [pizzas.margherita], quantity: 2000 });
  const offers = (): number => texts(".cart .list__item").filter((shown) => shown.includes("second pizza")).length;
  const before = offers();
  expect(before).toBeLessThan(100);
  box("second pizza").click();
  expect(offers()).toBe(before + 1);
});

test("a free product is chosen in a dialog", async () => {
  const { dish } = open();
  dish({ dish: [drinks.cola] });
  const text = (): HTMLElement => row("Free dip").querySelector<HTMLElement>("[role=button]")!;
  text().click();
  const dialog = await dialogOpened();
  find("[data-field-id='PromotionalItemInputDialog.FreeProductInputOptions.free-products-1'] input").click();
  pressId("Cart.submit");
  expect(inOneLine(text().innerText)).toBe("Free dip when you collect | Sos ostry");
  await expect.poll(() => dialog.isConnected).toBe(false);
});

test("a coupon code is entered, refused and removed", async () => {
  const { couponCode, dish } = open({ answer: () => ({ ok: true, value: { ok: false, error: undefined } }) });
  dish({ dish: [drinks.cola] });
  const line = (): string => inOneLine(byId("NewOrder.addCoupon").innerText);
  const enter = async (code: string): Promise<void> => {
    pressId("NewOrder.addCoupon");
    await dialogOpened();
    await userEvent.keyboard(`${code}{Enter}`);
    await noDialog();
  };
  await enter("PIZA");
  await expect.poll(line).toMatch(/Provided coupon is not valid \| Coupon \| PIZA/);
  await enter("  "); // takes the old code's place
  expect(couponCode.read()).toBe("  ");
  pressId("NewOrder.addCoupon");
  await dialogOpened();
  pressId("CouponDialog.remove");
  expect([couponCode.read(), line()]).toEqual([undefined, expect.stringMatching(/^Coupon/)]);
});

test.each([
  [{ tag: "NotRequested" }, "CouponChecking"],
  [{ tag: "RequestPending" }, "CouponChecking"],
  [{ tag: "RequestDone", contents: { tag: "NoCode" } }, "NoCouponCode"],
  [{ tag: "RequestDone", contents: { tag: "CodeAccepted", contents: [] } }, "CouponAccepted"],
  [{ tag: "RequestDone", contents: { tag: "CodeRefused" } }, "CouponIncorrect"],
  [{ tag: "RequestDone", contents: { tag: "CheckFailed" } }, "CouponChecking"],
] as const)("the check %j means %s", (state, status) => {
  expect(couponCodeStatusOf(state)).toBe(status);
});

test("a good code's promotions stand behind it", async () => {
  const { cartActions, dish } = open({ answer: () => ({ ok: true, value: { ok: true, value: samplePromotions } }) });
  dish({ dish: [drinks.cola] });
  cartActions.updateCouponCode("PIZZA10");
  const names = (): readonly string[] =>
    texts(".cart .list-multiline:not(.cart-lines) > .list__item").map((name) => name.split("\n")[0]!);
  await expect
    .poll(names)
    .toEqual([
      "Free dip when you collect",
      "Coupon",
      "Coupon −10%",
      "Gift voucher",
      "With our apologies: −15 zł",
      "Extra discount",
    ]);
});

test("staff's own discount follows the cart", () => {
  const { cartActions, dish, edited } = open();
  dish({ dish: [drinks.cola], quantity: 2 });
  const line = (): string => inOneLine(byId("NewOrder.extraDiscount").innerText);
  expect(line()).toMatch(/^Extra discount/);
  cartActions.setExtraDiscount({ name: "Regular guest", prize: { tag: "PercentageDiscount", contents: 10 } });
  expect(line()).toBe("Regular guest | -10% | -1,80 zł");
  dish({ dish: [drinks.cola] });
  expect(line()).toBe("Regular guest | -10% | -2,70 zł");
  pressId("NewOrder.extraDiscount");
  expect(edited).toMatchObject([{ name: "Regular guest" }]);
  cartActions.setExtraDiscount({ name: "Sorry", prize: { tag: "PriceDiscount", contents: 5000 as never } });
  expect(line()).toBe("Sorry | -50,00 zł | -27,00 zł");
});
