import { TZLabel } from "../src/core/localDateTime.ts";
import type { MenuEntityId } from "../src/core/uuid.ts";
import { RestaurantId } from "../src/model/ids.ts";
import { emptyMenu } from "../src/model/menu/menuDocument.ts";
import type { MenuDocument } from "../src/model/menu/menuDocument.ts";
import { ratio } from "../src/model/menu/packaging.ts";
import type { VatRate } from "../src/model/menu/vocabulary.ts";
import { category, entities, entityId, everywhere, product, promotion, section, words, zloty } from "./menuParts.ts";

export const bistroId = RestaurantId(102);
export const iceCreamId = RestaurantId(103);

type Course = readonly [name: string, VatRate, dishes: readonly (readonly [name: string, price: number])[]];

/** A menu without sizes or extras. `kind` sets its identifiers apart. */
function smallMenu(kind: number, courses: readonly Course[], enableCoupons: boolean): MenuDocument {
  const box = entityId(kind, 99);
  const packed = { allowedContainers: [box], volume: ratio(1, 1) };
  const categoryId = (course: number): MenuEntityId => entityId(kind, course + 1);
  const dishId = (course: number, dish: number): MenuEntityId => entityId(kind + 1 + course, dish + 1);
  const sections = courses.map(([name, , dishes], course) =>
    section(
      kind + course,
      words(name),
      dishes.map((_, i) => dishId(course, i)),
    ),
  );
  const products = courses.flatMap(([, , dishes], course) =>
    dishes.map(([name, price], i) => [dishId(course, i), product(name, categoryId(course), price)] as const),
  );
  const menu = { name: "Karta", onlineOrdering: true, calculatedCrossSellingList: undefined };
  const container = { name: words("Pojemnik na wynos"), capacity: ratio(1, 1), price: zloty(2), enabled: true };
  return {
    ...emptyMenu,
    catalogue: {
      ...emptyMenu.catalogue,
      categories: entities(
        courses.map(([name, vatRate], course) => [
          categoryId(course),
          category(name, { vatRate, packagingContainersConfig: vatRate === "VatB" ? packed : undefined }),
        ]),
      ),
      enabledMenuConsumers: everywhere,
      menus: entities([[entityId(kind, 98), { ...menu, sections: sections.map(([id]) => id) }]]),
      packagingContainers: entities([[box, { ...container, vatRate: "VatA" }]]),
      products: entities(products),
      sections: entities(sections),
    },
    enableCoupons,
    timeZone: TZLabel("Europe/Warsaw"),
  };
}

/** Comes with a code only. */
export const freeCheesecake = promotion(21, bistroId, words("Deser gratis", "Free dessert"), {
  conditions: { tag: "CartPromotion", contents: { tag: "HasCoupon" } },
  prize: { tag: "Freeby", contents: [{ productName: "Sernik krakowski", productValue: zloty(0.01), vatRate: "VatB" }] },
  promotionType: "RequiresCoupon",
  allowVekCouponsGeneration: true,
});

export const bistroMenu = smallMenu(
  200,
  [
    [
      "Zupy",
      "VatB",
      [
        ["Żurek z jajkiem i białą kiełbasą", 22],
        ["Rosół z makaronem", 18],
        ["Barszcz czerwony z uszkami", 19],
      ],
    ],
    [
      "Dania główne",
      "VatB",
      [
        ["Pierogi ruskie (10 szt.)", 32],
        ["Pierogi z mięsem (10 szt.)", 36],
        ["Kotlet schabowy z ziemniakami i mizerią", 39],
        ["Placki ziemniaczane z gulaszem", 41],
        ["Gołąbki w sosie pomidorowym", 35],
        ["Dorsz z frytkami i surówką", 46],
      ],
    ],
    [
      "Desery",
      "VatB",
      [
        ["Sernik krakowski", 18],
        ["Naleśniki z serem", 24],
      ],
    ],
    [
      "Napoje",
      "VatA",
      [
        ["Kompot", 7],
        ["Herbata z cytryną", 9],
        ["Podpiwek 0,5 l", 12],
      ],
    ],
  ],
  true,
);

export const iceCreamMenu = smallMenu(
  300,
  [
    [
      "Lody",
      "VatB",
      [
        ["Lody rzemieślnicze, 3 gałki", 19],
        ["Lody na wynos 0,5 l", 38],
        ["Gofr z bitą śmietaną", 22],
      ],
    ],
    [
      "Napoje",
      "VatA",
      [
        ["Kawa mrożona", 18],
        ["Koktajl truskawkowy", 17],
      ],
    ],
  ],
  false,
);
