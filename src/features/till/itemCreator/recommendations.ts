/*
 * Offers products to go with a dish and turns what is taken of them into order lines. Whenever the
 * product ids change, suggestions are asked for again and drawn as new tiles. A tile, its stepper
 * and its order line share one quantity, so a touch reaches the returned lines directly. The
 * quantities belong to the drawn offer: a new choice for the dish starts them again from 0.
 */
import { debugLog } from "../../../core/log.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import { el, elWithNode, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetResult, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { attr, attrs, dynAttrs, onDomClick, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import { combineAll, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { formGroup } from "../../../form/formLayout.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import { pressable } from "../../../ui/attributes.ts";
import { plainSpan, sectionHeader } from "../../../ui/elements.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { newCrossSelling } from "../../cart/crossSelling.ts";
import type { CrossSellingEnv, CrossSellingImplementation, CrossSellingSuggestion } from "../../cart/crossSelling.ts";
import { newQuantity, quantityStepper } from "./quantityStepper.ts";

interface RecommendationsEnv extends Omit<CrossSellingEnv, "menuConsumer"> {
  readonly automaticCrossSellingEnabled: boolean;
  readonly manualCrossSellingEnabled: boolean;
  readonly currency: Currency;
  /** What the dish consists of; each choice made for it brings other suggestions. */
  readonly productIds: Dynamic<readonly MenuEntityId[]>;
}

const most = 3;

type CrossSelling = ReturnType<typeof newCrossSelling>;
/**
 * Manual suggestions take precedence, and automatic ones fill the places left. With both enabled
 * and two manual ones found, one automatic is asked for; with only manual enabled, the two are all
 * there is.
 */
function suggest(
  { automaticCrossSellingEnabled, manualCrossSellingEnabled, menuOrderOrigin }: RecommendationsEnv,
  crossSelling: CrossSelling,
  productIds: readonly MenuEntityId[],
): readonly CrossSellingSuggestion[] {
  const log = (line: string): void => debugLog(`[CrossSelling] ${line}`);
  const about = `for origin ${menuOrderOrigin} and product ids ${productIds.join(", ")}`;
  // Logs the reason together with the names found, and passes the suggestions on unchanged.
  function ask(why: string, implementation: CrossSellingImplementation, maxItems: number) {
    const found = crossSelling({ implementation, maxItems, productIds });
    log(`${why} ${about}: ${found.map(({ details }) => details.name).join(", ")}`);
    return found;
  }
  // With no product chosen there is nothing to match, so crossSelling isn't asked.
  if (productIds.length === 0) {
    log("no product ids chosen");
    return [];
  }
  if (manualCrossSellingEnabled) {
    const manual = ask("manual cross selling enabled, manual suggestions", "ManualSuggestions", most);
    if (manual.length >= most || !automaticCrossSellingEnabled) return manual;
    const why = `manual suggestions are less than ${most} (${manual.length}) and automatic cross selling enabled`;
    // At least one place is free here, because a full manual list has already been returned.
    return [...manual, ...ask(`${why}, automatic suggestions`, "AutomaticSuggestions", most - manual.length)];
  }
  if (automaticCrossSellingEnabled) {
    return ask("automatic cross selling enabled, automatic suggestions", "AutomaticSuggestions", most);
  }
  log(`neither manual nor automatic cross selling enabled, no suggestions ${about}`);
  return [];
}

interface Recommended {
  readonly suggestion: CrossSellingSuggestion;
  readonly quantity: Ref<number>;
}

const wrapping = withClass("u-white-space-normal");
/** A touch takes one, the first of which brings the buttons for more and fewer. */
function recommendedTile(currency: Currency, { quantity, suggestion }: Recommended): void {
  const { name, unitPrice } = suggestion.details;
  // This changes only between none and some. Going from 1 to 2 therefore leaves the stepper
  // standing, and with it the focus of someone typing into it.
  const isTaken = uniqDyn(quantity.dynamic.map((taken) => taken > 0));
  const look = "tilesgrid__tile tilesgrid__tile--block tilesgrid__tile--constrained-width";
  const layout = "display: flex; flex-flow: column; justify-content: space-between; align-items: flex-start;";
  // An untaken tile is itself the button. Once taken it contains buttons, so it becomes a group:
  // out of the tab order, though a script can still focus it.
  const role = isTaken.map((taken) => (taken ? { role: "group", tabindex: "-1" } : { role: "button", tabindex: "0" }));
  // This stays in force after the first touch, so touching the tile beside the stepper adds
  // another.
  const take = onDomClickRun(() => quantity.modify((taken) => taken + 1));
  const own = [
    withClass(`${look} mdc-ripple-surface mdc-ripple-surface--primary`),
    attrs({ title: name, style: layout }),
  ];
  // The handler inside uses the tile before this line has finished assigning it. That works
  // because it reads it only on a click, when the element has long been returned.
  const [tile] = elWithNode("div", [...own, pressable, dynAttrs(role), take], () => {
    plainSpan([wrapping], () => text(name));
    const price = [wrapping, attr("style", "margin-top: 0.5rem; margin-bottom: 0.5rem;")];
    plainSpan(price, () => text(formatMoney(currency, unitPrice)));
    const inTile = onDomClick((event) => {
      // Without this a click on the button for more would reach the tile too and count twice.
      event.stopPropagation();
      // The event gets here after the button's own handler, so the quantity is already the new
      // one. At 0 the stepper is gone, and the focus would be lost with it.
      if (!isTaken.read()) tile.focus({ preventScroll: true }); // the button that had the focus has gone
    });
    whenDyn(isTaken, () => quantityStepper({ quantity, min: 0, props: [attr("style", "width: 100%;"), inTile] }));
  });
}

/** Offers more to go with a dish. Gives a line for each suggestion, also for those that nobody has taken. */
export function crossSellingRecommendations(env: RecommendationsEnv): Dynamic<readonly OrderedItem[]> {
  const crossSelling = newCrossSelling({ ...env, menuConsumer: "VEK" });
  function offer(suggestions: readonly CrossSellingSuggestion[]): Dynamic<readonly OrderedItem[]> {
    // Each offer makes its own quantities, all starting at 0.
    const offered = suggestions.map((suggestion): Recommended => ({ suggestion, quantity: newQuantity(0) }));
    // Without suggestions the heading is left out as well.
    if (offered.length > 0) {
      sectionHeader([withClass("section-header--with-margin")], () =>
        text(translateText("views.newOrder.itemCreator.recommend")),
      );
      formGroup(() =>
        el("div", [withClass("tilesgrid mdclist")], () => offered.forEach((one) => recommendedTile(env.currency, one))),
      );
    }
    return combineAll(
      offered.map(({ quantity, suggestion }) => {
        const key: ProductKey = { tag: "MenuProduct", contents: suggestion.item.content };
        // A line with quantity 0 is kept, so the lines match the tiles in number and order.
        return quantity.dynamic.map((taken): OrderedItem => ({ product: { key, note: undefined }, quantity: taken }));
      }),
    );
  }
  // Each change of the ids draws a new offer, which has a dynamic list of its own. The bind
  // flattens the two levels, so the caller follows the lines of the current offer.
  return dynWidgetResult(env.productIds.map((ids) => () => offer(suggest(env, crossSelling, ids)))).bind(
    (lines) => lines,
  );
}
