import { equal } from "../../../core/schema.ts";
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import type { RequestState } from "../../../fennic/asyncRequest.ts";
import { PromotionId } from "../../../model/ids.ts";
import { keyPromotionById, setMenuPromotions } from "../../../model/menu/menuDocument.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import { availabilityAt } from "../../../model/menu/weeklyAvailability.ts";
import { Promotion } from "../../../model/promotions/promotion.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";

/** What the check of the coupon code has come to. */
export type CouponCheck =
  | { readonly tag: "NoCode" | "CodeRefused" | "CheckFailed" }
  /** Those that the till may use, perhaps none. */
  | { readonly tag: "CodeAccepted"; readonly contents: readonly Promotion[] };

type Promotions = MenuDocument["promotions"];

export async function checkCouponCode(
  { backend, restaurant }: Pick<NewOrderEnv, "backend" | "restaurant">,
  code: string,
  signal: AbortSignal,
): Promise<CouponCheck> {
  const answer = await backend.getActivePromotions({ restaurantId: restaurant.id, couponCodes: [code] }, signal);
  if (!answer.ok) return { tag: "CheckFailed" };
  if (!answer.value.ok) return { tag: "CodeRefused" };
  const usable = answer.value.value.filter(({ enabledMenuConsumers }) => enabledMenuConsumers.has("VEK"));
  return { tag: "CodeAccepted", contents: usable };
}

/** What a good code offers in place of the menu's own promotions. */
export const couponCheckPromotions = (state: RequestState<CouponCheck>): Promotions | undefined =>
  state.tag === "RequestDone" && state.contents.tag === "CodeAccepted"
    ? new SortedMap(PromotionId, state.contents.contents.map(keyPromotionById))
    : undefined;

export const menuWithCouponPromotions = (menu: MenuDocument, promotions: Promotions | undefined): MenuDocument =>
  promotions ? setMenuPromotions(promotions, menu) : menu;

/** Without the promotions that are closed all day, unless the guest has been given them yesterday. */
export function promotionsAvailableToday(
  now: LocalDateTime,
  menu: MenuDocument,
  given: readonly PromotionId[],
): MenuDocument {
  const open = [...menu.promotions].filter(
    ([id, { availability, enabledMenuConsumers }]) =>
      enabledMenuConsumers.has("VEK") &&
      (given.includes(id) || availabilityAt(availability, now).tag !== "UnavailableToday"),
  );
  return open.length === menu.promotions.size ? menu : setMenuPromotions(new SortedMap(PromotionId, open), menu);
}

/** Whether two forms of one menu offer the same promotions. */
export const offersTheSame = ({ promotions: a }: MenuDocument, { promotions: b }: MenuDocument): boolean =>
  a === b ||
  (a.size === b.size &&
    [...a].every(([id, promotion]) => {
      const other = b.get(id);
      return other !== undefined && equal(Promotion, promotion, other);
    }));
