import { TZLabel } from "../src/core/localDateTime.ts";
import { SortedMap } from "../src/core/sortedMap.ts";
import { PromotionId } from "../src/model/ids.ts";
import { keyPromotionById } from "../src/model/menu/menuDocument.ts";
import type { MenuDocument } from "../src/model/menu/menuDocument.ts";
import { sampleCatalogue } from "./sampleCatalogue.ts";
import { samplePromotions } from "./samplePromotions.ts";

/** The menu of a pizzeria: it serves the simulator and the tests of everything that reads menus. */
export const sampleMenu: MenuDocument = {
  catalogue: sampleCatalogue,
  enableCoupons: true,
  enableFod: false,
  enableMarketingConsents: true,
  imagePrefix: "/simulator/images/",
  // Those that need a code come only with it: whatever is in a menu is offered to everybody.
  promotions: new SortedMap(
    PromotionId,
    samplePromotions.filter(({ promotionType }) => promotionType !== "RequiresCoupon").map(keyPromotionById),
  ),
  timeZone: TZLabel("Europe/Warsaw"),
};
