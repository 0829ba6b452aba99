/*
 * Checks the reading and cutting down of menus against one complete sample menu. Most tests
 * replace single fields of that sample and look at the outcome, so they depend on what the fixture
 * holds, such as which consumers may see its section and its promotion. The expected error texts
 * are compared in full, which pins down both the wording and the place that a message names.
 */
import { expect, test } from "vitest";
import { equal, unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { deployment } from "../deployment.ts";
import { examineReader, examineSchema } from "../examineSchema.fixture.ts";
import { Promotion } from "../promotions/promotion.ts";
import { Catalogue } from "./catalogue.ts";
import {
  decodeMenuDocument,
  emptyMenu,
  filterMenuForConsumer,
  filterPromotionsForConsumer,
  MenuDocument,
} from "./menuDocument.ts";
import { menuIds as ids, wholeCatalogue, wholeMenu, wholePromotion } from "./wholeMenu.fixture.ts";

/**
 * Throws the decoder's message, so a sample that can't be read fails the test with its reason
 * instead of a later type error.
 */
function menuOf(source: Json): MenuDocument {
  const menu = decodeMenuDocument(source);
  if (!menu.ok) throw new Error(menu.error);
  return menu.value;
}

test("a whole menu is read, and each of its faults is named", () => {
  const menu = menuOf(wholeMenu);
  expect(Catalogue.encode(menu.catalogue)).toEqual(wholeCatalogue);
  expect([...menu.promotions.values()].map(Promotion.encode)).toEqual([wholePromotion]);
  // Decoding a copy made through JSON text gives an equal menu, so equality goes by content and
  // not by shared objects. The next line checks the other form: what `MenuDocument` encodes it
  // also reads back.
  expect(equal(MenuDocument, menuOf(JSON.parse(JSON.stringify(wholeMenu)) as Json), menu)).toBe(true);
  expect(equal(MenuDocument, unsafeDecode(MenuDocument, MenuDocument.encode(menu)), menu)).toBe(true);
  expect(menu).toMatchObject({ enableCoupons: true, enableFod: false, enableMarketingConsents: true });

  // The catalogue fields that may be left out, as paths without the ids of map entries. Making a
  // field optional or required in any of the catalogue's schemas means changing this list.
  const catalogue = [
    "categories.defaultCrossSellingList",
    "categories.packagingContainersConfig",
    "categories.vatRate",
    "combos.availabilitySchedule",
    "combos.crossSellingList",
    "combos.elements.choices.priceOverride",
    "combos.elements.defaultChoice",
    "combos.elements.photo",
    "combos.photo",
    "customParameters.choices.photo",
    "customParameters.defaultChoice",
    "enabledMenuConsumers",
    "menus.calculatedCrossSellingList",
    "modifiers.description",
    "modifiers.maxDuplicatesPerItem",
    "modifiers.maxItems",
    "modifiers.photo",
    "modifiers.sections.items.packagingContainersConfig",
    "modifiers.sections.items.photo",
    "modifiers.sections.name",
    "modifiers.sections.photo",
    "packagingContainers.vatRate",
    "products.availabilitySchedule",
    "products.crossSellingListOverride",
    "products.modifierSettings.defaultItems",
    "products.packagingContainersConfigOverride",
    "products.photo",
    "products.vatRate",
    "sections.color",
    "sections.columnParameter",
    "sections.content.items.creatorPhoto",
    "sections.defaultCategory",
    "sections.photo",
    "sections.preorderSettings",
    "sections.visibilitySchedule",
  ];
  // The promotions are emptied here because they are decoded one by one, without their place in
  // the message; the next test examines a promotion by itself.
  expect(examineReader(decodeMenuDocument, { ...wholeMenu, promotions: [] })).toEqual({
    optionals: [...catalogue.map((field) => `catalogue.${field}`), "image_prefix"],
    unnoticed: ["promotions"], // their faults are named without the place
  });
});

test("a whole promotion is read, and each of its faults is named", () => {
  expect(examineSchema(Promotion, wholePromotion)).toEqual({
    written: wholePromotion,
    optionals: ["enableAutoselectPos", "groupId", "imageUrl", "prize.vatRate", "requireSmsVerification"],
    unnoticed: [],
  });
});

test.each<readonly [string, Json, string]>([
  ["a promotion, without its place", { promotions: [{ ...wholePromotion, id: "7" }] }, "at .id: Expected Int"],
  ["promotions by id", { promotions: { 7: wholePromotion } }, "at .promotions: Expected Array"],
  ["a zone that nobody knows", { time_zone: "Warsaw" }, 'at .time_zone: Invalid time zone: "Warsaw"'],
  [
    "an id in capital letters",
    { catalogue: { ...wholeCatalogue, surcharges: { "AAAAAAAA-0000-4000-8000-000000000001": {} } } },
    'at .catalogue: at .surcharges: Invalid UUID: "AAAAAAAA-0000-4000-8000-000000000001"',
  ],
  [
    "a language that nobody knows",
    { promotions: [{ ...wholePromotion, name: { PL: "Napoje" } }] },
    'at .name: Unrecognized locale: "PL"',
  ],
])("the whole menu is refused for %s", (_, fault, error) => {
  // The spread replaces whole top-level fields, so each case gives the full new value of
  // `catalogue` or `promotions`, not only the faulty part.
  expect(decodeMenuDocument({ ...wholeMenu, ...(fault as object) })).toEqual({ ok: false, error });
});

test("the image prefix comes from the deployment unless the menu has one, if only an empty one", () => {
  // Null counts as absent and yields the default, while the empty string is a value and stays.
  const prefixes = [{ image_prefix: null }, { image_prefix: "" }].map(
    (change) => menuOf({ ...wholeMenu, ...change }).imagePrefix,
  );
  expect(prefixes).toEqual([deployment.defaultImagePrefix, ""]);
  expect(equal(MenuDocument, emptyMenu, emptyMenu)).toBe(true);
});

test("of two promotions with one id the later counts", () => {
  // Both entries have the same id and differ only in `groupId`, which shows which of them
  // survived.
  const menu = menuOf({ ...wholeMenu, promotions: [wholePromotion, { ...wholePromotion, groupId: "later" }] });
  expect([...menu.promotions.values()].map(({ groupId }) => groupId)).toEqual(["later"]);
});

test("a menu is cut down to what a consumer may see", () => {
  const { products } = wholeCatalogue;
  // Gives the tags of the items left in the main section. A missing section and one with other
  // content both give an empty list, so the cases below also rely on the section being visible.
  const items = (source: Json): readonly string[] => {
    const { catalogue } = filterMenuForConsumer("FilterForVek", menuOf(source));
    const content = catalogue.sections.get(MenuEntityId(ids.mainSection))?.content;
    return content?.tag === "Products" ? content.items.entries.map(([, item]) => item.tag) : [];
  };
  const withProducts = (changes: Json): Json => ({
    ...wholeMenu,
    catalogue: { ...wholeCatalogue, products: { ...products, ...(changes as object) } },
  });
  // A product that VEK may not see, though it is still in the catalogue.
  const siteOnly = { ...products[ids.margherita]!, visibleIn: ["Site"] };

  expect(items(wholeMenu)).toEqual(["SingleProduct", "ProductCombo", "ProductCreator"]);
  // Without the margherita its single item goes, but the creator stays, as cola is still visible.
  // Once cola is hidden too, the creator has no product left and goes as well. The combo stays
  // throughout, since its products aren't looked at.
  expect(items(withProducts({ [ids.margherita]: siteOnly }))).toEqual(["ProductCombo", "ProductCreator"]);
  expect(items(withProducts({ [ids.margherita]: siteOnly, [ids.cola]: siteOnly }))).toEqual(["ProductCombo"]);

  // The sample's section isn't meant for the site, so none is left. The promotion survives because
  // this filter doesn't touch promotions; only the one on the next lines does.
  const forSite = filterMenuForConsumer("FilterForSite", menuOf(wholeMenu));
  expect(forSite.catalogue.sections.size).toBe(0);
  expect(forSite.promotions.size).toBe(1);
  expect(filterPromotionsForConsumer("FilterForSite", menuOf(wholeMenu)).promotions.size).toBe(0);
  expect(filterPromotionsForConsumer("FilterForVek", menuOf(wholeMenu))).toEqual(menuOf(wholeMenu));
});
