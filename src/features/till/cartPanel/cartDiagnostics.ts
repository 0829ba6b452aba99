/*
 * Works out, as a live value, what is wrong with a cart. Each subject gets its own messages under
 * its own key: the order as a whole, each line and each promotion. The promotions depend on the
 * time of day, so their availability is computed apart and passed on only when it changes.
 * Severity and relevance are set here; what they mean for accepting the order is up to the reader
 * of the result.
 */
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { equal, int } from "../../../core/schema.ts";
import { intMap, SortedMap } from "../../../core/sortedMap.ts";
import { combine, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { inLocale } from "../../../model/menu/localizedText.ts";
import { availabilityAt, AvailabilityStatus, availabilityText } from "../../../model/menu/weeklyAvailability.ts";
import { isCartEmpty } from "../../cart/cart.ts";
import type { Cart, CartLine } from "../../cart/cart.ts";
import { isPromotionOn } from "../../cart/cartPromotionalItem.ts";
import type { CartPromotionalItem } from "../../cart/cartPromotionalItem.ts";
import { diagnosticsFor, mergeDiagnostics, orderKey, simpleDiagnostic } from "../diagnostics.ts";
import type { Diagnostic, Diagnostics } from "../diagnostics.ts";

/** By `promotionalItemId`. */
type Availabilities = ReadonlyMap<number, AvailabilityStatus>;
/**
 * The schema beside the type is there for comparing two maps by content, which equal needs below.
 */
const Availabilities = intMap(int, AvailabilityStatus);

interface CartDiagnosticsEnv {
  readonly cart: Dynamic<Cart>;
  readonly localTime: Dynamic<LocalDateTime>;
  /** Whether staff have tried to accept the order. */
  readonly hasSubmitted: Dynamic<boolean>;
}

/**
 * A line without errors gives no messages.
 */
function lineDiagnostics({ errors = [] }: CartLine): readonly Diagnostic[] {
  // Errors are either a list or one tagged value. A list has no tag property, so this catches the
  // single value, which means that the dish can't be ordered at all.
  if ("tag" in errors) return [simpleDiagnostic("Error", translateText("cart.errors.productCantBeOrdered"))];
  // The dish or combo is merely unavailable, so it gets a warning. Other tags add nothing.
  return errors.flatMap(({ tag }) => {
    if (tag === "ProductNotAvailable") {
      return simpleDiagnostic("Warning", translateText("cart.errors.productUnavailable"));
    }
    return tag === "ComboNotAvailable"
      ? simpleDiagnostic("Warning", translateText("cart.errors.comboUnavailable"))
      : [];
  });
}

/** A promotion that is open at another time of the day counts once it is on. */
function promotionDiagnostics(
  item: CartPromotionalItem,
  status: AvailabilityStatus | undefined,
): readonly Diagnostic[] {
  // Covers a promotion without a known status as well as one that is available now or not bound to
  // hours.
  if (status?.tag !== "AvailableAtOtherTimes") return [];
  const availability = availabilityText(status.contents);
  const message = translateWith("views.newOrder.errors.notAvailableAtTheTime", { availability });
  const name = inLocale(item.details.name).trim();
  // The summary stands away from the promotion and so needs its name in front: "Afternoon pizza
  // −20%: Now unavailable (14:00-17:00)". A promotion that is switched off keeps its warning, but
  // with relevant false.
  return [{ severity: "Warning", message, summaryMessage: `${name}: ${message}`, relevant: isPromotionOn(item) }];
}

/** What speaks against the cart's lines and promotions. */
export function cartDiagnostics({ cart, hasSubmitted, localTime }: CartDiagnosticsEnv): Dynamic<Diagnostics> {
  // Runs again at each change of the cart or the time and builds a new map each time, even when no
  // status differs.
  const computed = combine(
    cart,
    localTime,
    ({ promotionalItems }, now): Availabilities =>
      new SortedMap(
        int,
        promotionalItems.map(({ engineItem, promotion }) => [
          engineItem.promotionalItemId,
          availabilityAt(promotion.availability, now),
        ]),
      ),
  );
  // Compares the maps by content, so a clock that moves from 15:00 to 15:01 doesn't make all the
  // messages anew. They follow only when some promotion's status changes, as at 17:00 for one that
  // ends then.
  const availabilities = uniqDynBy((before, now) => equal(Availabilities, before, now), computed);
  return combine(cart, hasSubmitted, availabilities, (held, submitted, statuses) => {
    const orderEmpty = simpleDiagnostic("Error", translateText("views.newOrder.orderEmpty"));
    // The key of a line includes its note, so the same dish with two notes keeps its messages
    // apart. cartLines looks them up by the same pair.
    return mergeDiagnostics([
      diagnosticsFor(orderKey, submitted && isCartEmpty(held) ? [orderEmpty] : []),
      ...held.products.map((line) =>
        diagnosticsFor({ tag: "CartLineKey", contents: { key: line.key, note: line.note } }, lineDiagnostics(line)),
      ),
      ...held.promotionalItems.map((item) => {
        const { promotionalItemId } = item.engineItem;
        const key = { tag: "PromotionalItemKey", contents: promotionalItemId } as const;
        return diagnosticsFor(key, promotionDiagnostics(item, statuses.get(promotionalItemId)));
      }),
    ]);
  });
}
