/*
 * Opens the creator for a margherita and checks the suggestions beside it: which tiles appear, how
 * touches change the quantities, what the total says and what is saved. The saved lines begin with
 * the dish, followed by one for each suggestion in the order of the tiles, including those with
 * quantity 0. The last test uses a menu in which one suggestion is unavailable.
 */
import { expect, test } from "vitest";
import { entities } from "../../../../sim/menuParts.ts";
import { dishes, pizzas, sizes } from "../../../../sim/sampleIds.ts";
import { find, lines, pressId } from "../../../ui/testPage.fixture.ts";
import { usualMenu } from "../../cart/cart.fixture.ts";
import { dish, openCreator } from "./itemCreator.fixture.ts";

const tile = (name: string): HTMLElement => find(`.tilesgrid__tile[title="${name}"]`);
const tiles = (): readonly string[] => lines(".tilesgrid__tile");
const margherita = dish({ dish: [pizzas.margherita] });

test("what goes with a dish is added by touch, and saved behind it", () => {
  const saved = openCreator(margherita, { manualCrossSellingEnabled: true });
  expect(tiles()).toEqual(["Cola 0,5 l 9,00 zł", "Pieczywo czosnkowe 16,00 zł", "Tiramisu 21,00 zł"]);
  // The first touch takes one and the other two add to it, which makes three.
  for (let i = 0; i < 3; i++) tile("Tiramisu").click();
  tile("Cola 0,5 l").click();
  // A click within the stepper must not count as a touch of the tile, or there would be a fourth.
  tile("Tiramisu").querySelector("input")!.click(); // to type into it
  tile("Tiramisu").querySelector<HTMLElement>(".input-quantity__btn--remove")!.click();
  const fewer = tile("Cola 0,5 l").querySelector<HTMLElement>(".input-quantity__btn--remove")!;
  // A scripted click doesn't move the focus, so it is set by hand. The button then vanishes with
  // the last cola, and the tile has to take the focus over.
  fewer.focus();
  fewer.click();
  expect(tile("Cola 0,5 l").querySelector("input")).toBeNull();
  expect(document.activeElement).toBe(tile("Cola 0,5 l"));
  // Two tiramisu make 42,00 zł, which leaves 29,00 zł for the dish; the cola is back at none.
  expect(find(".item-total").innerText).toBe("71,00 zł");
  pressId("Order.addProduct");
  expect(saved[0]!.map(({ quantity }) => quantity)).toEqual([1, 0, 0, 2]);
  expect(saved[0]![3]!.product.key).toMatchObject({ contents: { parts: [{ productId: dishes.tiramisu }] } });
});

test("without the dish itself, what goes with it is paid and saved", () => {
  const saved = openCreator(margherita, { manualCrossSellingEnabled: true });
  tile("Tiramisu").click();
  // The button found here is the one of the dish itself, whose quantity goes from 1 to 0. The
  // tiramisu remains and makes up the whole total.
  find(".input-quantity__btn--remove").click();
  expect(find(".item-total").innerText).toBe("21,00 zł");
  pressId("Order.addProduct");
  expect(saved[0]!.map(({ quantity }) => quantity)).toEqual([0, 0, 0, 1]);
});

test("each choice for the dish brings new ones, while quantity and note leave them alone", () => {
  openCreator(margherita, { manualCrossSellingEnabled: true });
  tile("Tiramisu").click();
  find(".input-quantity__btn--add").click();
  const note = find("textarea") as HTMLTextAreaElement;
  note.value = "Hot";
  // Setting the value from a script fires no event, so the typing has to be announced.
  note.dispatchEvent(new Event("input", { bubbles: true }));
  expect(tile("Tiramisu").querySelector("input")).not.toBeNull();
  // Another size changes the product ids, so the tiles are drawn anew and the tiramisu taken
  // before is gone.
  find(`[data-option-id="${sizes.large}"] input`).click();
  expect(tile("Tiramisu").querySelector("input")).toBeNull();
});

/** Of the restaurant's own three suggestions the bread is sold out. */
const { catalogue } = usualMenu;
const bread = { ...catalogue.products.get(dishes.garlicBread)!, availability: "TemporarilyUnavailable" } as const;
const products = entities([...catalogue.products, [dishes.garlicBread, bread]]);
/**
 * The spreads make copies, so the usual menu of the tests above keeps its bread.
 */
const menu = { ...usualMenu, catalogue: { ...catalogue, products } };

test.each([
  { manual: false, automatic: false, count: 0, first: [] },
  { manual: true, automatic: false, count: 2, first: ["Cola 0,5 l 9,00 zł", "Tiramisu 21,00 zł"] },
  { manual: true, automatic: true, count: 3, first: ["Cola 0,5 l 9,00 zł", "Tiramisu 21,00 zł"] },
  { manual: false, automatic: true, count: 3, first: [] },
])("manual suggestions $manual, automatic ones $automatic: $count", ({ automatic, count, first, manual }) => {
  openCreator(margherita, { menu, manualCrossSellingEnabled: manual, automaticCrossSellingEnabled: automatic });
  expect(tiles()).toHaveLength(count);
  // Only the manual suggestions are known by name. With both kinds on, two manual ones leave room
  // for one automatic, and which one that is stays open here, as does the order.
  expect(tiles()).toEqual(expect.arrayContaining(first));
});
