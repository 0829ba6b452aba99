import { scaleMoney } from "../../src/core/money.ts";
import type { JsonObject } from "../../src/core/schema.ts";
import { SortedMap } from "../../src/core/sortedMap.ts";
import { MenuEntityId } from "../../src/core/uuid.ts";
import { RestaurantId } from "../../src/model/ids.ts";
import { localizedTextFor } from "../../src/model/menu/localizedText.ts";
import { MenuDocument } from "../../src/model/menu/menuDocument.ts";
import { command, refuse, textField } from "../command.ts";
import { entities } from "../menuParts.ts";
import { categories, dishes, drinks, sampleRestaurantId } from "../sampleIds.ts";
import type { Subject } from "../subject.ts";
import { restaurantField } from "./placeOrder.ts";

/** A menu as the backend sends it: other names, and the promotions without their ids as keys. */
export function encodeMenuDocument(menu: MenuDocument): JsonObject {
  const { catalogue, promotions } = MenuDocument.encode(menu) as JsonObject;
  return {
    catalogue: catalogue!,
    enable_coupons: menu.enableCoupons,
    enable_fod: menu.enableFod,
    enable_marketing_consents: menu.enableMarketingConsents,
    image_prefix: menu.imagePrefix,
    promotions: Object.values(promotions as JsonObject),
    time_zone: menu.timeZone,
  };
}

export const menus: Subject = {
  answers: {
    getMenu({ restaurantId }, { world }) {
      const menu = world.menus.get(restaurantId);
      return { menu: menu ? encodeMenuDocument(menu) : null };
    },
    getAcsWeights: ({ restaurantId }) =>
      restaurantId === sampleRestaurantId
        ? entities([
            [
              categories.pizza,
              entities([
                [drinks.cola, 8],
                [drinks.lemonade, 4],
                [drinks.beer, 3],
                [dishes.garlicBread, 2],
              ]),
            ],
          ])
        : undefined,
  },

  live: {
    Menus({ world, staff }, since) {
      const changed = world.menus.entriesSince(since).filter(([id]) => staff.restaurantIds.includes(id));
      if (since !== undefined && changed.length === 0) return undefined;
      return {
        menus: new SortedMap(
          RestaurantId,
          changed.map(([id, menu]) => [id, encodeMenuDocument(menu)]),
        ),
      };
    },
  },

  commands: {
    publishMenu: command(
      "A restaurant publishes its menu with prices 10 % higher, and without a dish",
      { restaurant: restaurantField, without: textField() },
      (world, { restaurant = world.menus.entries()[0]![0], without }) => {
        const menu = world.menus.get(restaurant) ?? refuse("This restaurant has no menu");
        const kept = [...menu.catalogue.products].filter(([, { name }]) => localizedTextFor("PL", name) !== without);
        if (without !== "" && kept.length === menu.catalogue.products.size) refuse("There is no such dish");
        const products = kept.map(([id, product]) => {
          const values = [...product.price.values].map(
            ([condition, price]) => [condition, scaleMoney(1.1, price)] as const,
          );
          return [id, { ...product, price: { values: new Map(values) } }] as const;
        });
        const catalogue = { ...menu.catalogue, products: new SortedMap(MenuEntityId, products) };
        world.menus.set(restaurant, { ...menu, catalogue });
        return "Published";
      },
    ),
  },
};
