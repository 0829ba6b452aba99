import type { Result } from "../core/result.ts";
import { startTask } from "../core/task.ts";
import { dynText } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { translateText } from "../i18n/texts.ts";
import type { RestaurantId } from "../model/ids.ts";
import { allBadges } from "../model/orders/sideRecords.ts";
import type { Badge } from "../model/orders/sideRecords.ts";
import { pressable } from "./attributes.ts";
import { actionLink, linkElement } from "./link.ts";

const signs: { readonly [B in Badge]: string } = { Dollar: "$", Percent: "%", Hash: "#", Bang: "!" };
/** A customer's distinction as it is shown: "[$]". */
export const badgeText = (badge: Badge): string => `[${signs[badge]}]`;

/** The first badge follows after none, and none after the last. */
const nextBadge = (badge: Badge | undefined): Badge | undefined =>
  allBadges[badge === undefined ? 0 : allBadges.indexOf(badge) + 1];

export interface UserBadgeRequest {
  readonly phone: string;
  readonly restaurantId: RestaurantId;
  readonly badge: Badge | undefined;
}
interface UserBadgeOptions<R> extends Omit<UserBadgeRequest, "badge"> {
  readonly mBadge: Dynamic<Badge | undefined>;
  readonly makeRequest: (request: UserBadgeRequest, signal: AbortSignal) => Promise<Result<R, unknown>>;
  readonly onBadgeChanged: (result: R) => void;
}
export interface UserBadge {
  readonly mBadge: Dynamic<Badge | undefined>;
  readonly cycleBadge: () => void;
}
/** The badge shown changes only once the order does. */
export function initUserBadge<R>(options: UserBadgeOptions<R>): UserBadge {
  const { mBadge, phone, restaurantId, makeRequest, onBadgeChanged } = options;
  const cycleBadge = (): void => {
    const badge = nextBadge(mBadge.read());
    startTask(async (signal) => {
      const result = await makeRequest({ phone, restaurantId, badge }, signal);
      if (result.ok) onBadgeChanged(result.value);
    });
  };
  return { mBadge, cycleBadge };
}

export const userBadgeLink = ({ mBadge, cycleBadge }: UserBadge): void =>
  linkElement(actionLink(cycleBadge), [withClass("touch-link"), pressable], () =>
    dynText(
      mBadge.map((badge) => (badge ? badgeText(badge) : translateText("views.incomingOrderDetails.userBadge.none"))),
    ),
  );
