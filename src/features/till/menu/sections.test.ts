/*
 * Checks which sections are visible at a given hour and in what order, and which entries a section
 * yields. The first test puts its own sections and menus into the sample catalogue, while the
 * second reads one made-up section against the sample's products and combos.
 */
import { expect, test } from "vitest";
import { entities, section, words } from "../../../../sim/menuParts.ts";
import { sampleCatalogue } from "../../../../sim/sampleCatalogue.ts";
import { combos, parameters, pizzas, schedules, sizes } from "../../../../sim/sampleIds.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import { wednesday } from "../cartPanel/openOrder.fixture.ts";
import { sectionEntries, sectionName, visibleSections } from "./sections.ts";

/**
 * Serves as a template: catalogueOf replaces just its name and its sections.
 */
const [usualMenu] = [...sampleCatalogue.menus.values()];
type Section = ReturnType<typeof section>;
/** Menus by name with the numbers of their sections; the first has the greatest id. */
function catalogueOf(
  sections: readonly Section[],
  menus: readonly (readonly [string, readonly number[]])[],
): Catalogue {
  // Builds a throwaway section to learn which id a number leads to, so a menu can also name a
  // section that doesn't exist.
  const idOf = (number: number) => section(number, words(""), [])[0];
  return {
    ...sampleCatalogue,
    sections: entities(sections),
    menus: entities(
      menus.map(([name, numbers], i) => [idOf(99 - i), { ...usualMenu!, name, sections: numbers.map(idOf) }]),
    ),
  };
}
const namesAt = (hour: number, catalogue: Catalogue): readonly string[] =>
  visibleSections(catalogue, wednesday(hour)).map(sectionName);

test("menus come by name, and their sections while they are open", () => {
  // The id of a pizza stands where a schedule's belongs, so the lookup finds no schedule and the
  // section must count as open.
  const unknownSchedule = pizzas.salami;
  const sections = [
    section(1, words("Lunch"), [], { visibilitySchedule: schedules.lunch }),
    section(2, words("Drinks"), []),
    section(3, words("Hidden"), [], { visible: false }),
    section(4, words("Site"), [], { visibleIn: new Set(["Site"] as const) }),
    section(5, words("Always"), [], { visibilitySchedule: unknownSchedule }),
  ];
  // Number 77 has no section and must be passed over; section 2 stands in both menus and must
  // appear once for each.
  const menus = [
    ["Menu B", [5, 77, 2, 3, 4]],
    ["Menu A", [2, 1]],
  ] as const;
  const catalogue = catalogueOf(sections, menus);
  // Menu A gives Drinks and Lunch in its own order, then Menu B gives Always and Drinks. At 16 the
  // lunch schedule is closed, so just Lunch drops out.
  expect(namesAt(13, catalogue)).toEqual(["Drinks", "Lunch", "Always", "Drinks"]);
  expect(namesAt(16, catalogue)).toEqual(["Drinks", "Always", "Drinks"]);
});

test("a dish's own choice goes before its section's; what can't be ordered in one go has no entry", () => {
  const size = (choice: (typeof sizes)["small"]) => entities([[parameters.size, choice]]);
  const single = (itemProduct: (typeof pizzas)["salami"], customParameterValues = entities<never>()) =>
    ({ tag: "SingleProduct", itemProduct, customParameterValues }) as const;
  const halves = {
    tag: "ProductCreator",
    creatorName: words("Halves"),
    creatorDescription: words(""),
    creatorPhoto: undefined,
    creatorProducts: [pizzas.salami],
  } as const;
  const [, pizza] = section(
    1,
    words("Pizza"),
    [
      single(pizzas.salami),
      single(pizzas.tonno, size(sizes.large) as never),
      single(schedules.lunch),
      { tag: "ProductCombo", combo: combos.forTwo },
      halves,
    ],
    { customParameterValues: size(sizes.small) },
  );
  const entries = sectionEntries(sampleCatalogue, pizza);
  // Salami has no choice of its own and takes the section's small, tonno keeps its large, and the
  // combo takes small. The schedule's id, which is no product, and the creator leave nothing
  // behind.
  expect(entries.map(({ customParameterValues, id }) => [id, customParameterValues.get(parameters.size)])).toEqual([
    [pizzas.salami, sizes.small],
    [pizzas.tonno, sizes.large],
    [combos.forTwo, sizes.small],
  ]);
  expect(sectionEntries(sampleCatalogue, { ...pizza, content: { tag: "MostPopular", howMany: 3 } })).toEqual([]);
});
