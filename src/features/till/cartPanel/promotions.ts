import { additiveNegate } from "../../../core/money.ts";
import { equal, optional, string as textSchema } from "../../../core/schema.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { dynText, text } from "../../../fennic/dom/builder.ts";
import { dynList } from "../../../fennic/dom/dynList.ts";
import { dynWidgetWith, dynWidgetWithUniq } from "../../../fennic/dom/dynWidget.ts";
import { dynAttr, dynClassWhen, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { selectChoices, selectOption } from "../../../form/fieldOperations.ts";
import { mdcRadioListDialog } from "../../../form/mdcRadio.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import type { ExtraDiscountPrize, PromotionalItemInput } from "../../../model/checkout/promotionalItem.ts";
import { inLocale } from "../../../model/menu/localizedText.ts";
import { dataFieldId, pressable } from "../../../ui/attributes.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import {
  listCol,
  listItemDiv,
  listItemSecondaryText,
  listItemText,
  mdcListDiv,
  paragraph,
  listColMain,
} from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { icon } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listCheckbox, listItemLink } from "../../../ui/listItems.ts";
import { cartExtraDiscount } from "../../cart/cart.ts";
import type { Cart, ValuedExtraDiscount } from "../../cart/cart.ts";
import { cartPromotionalItemValue, isPromotionOn, splitSelectablePromotions } from "../../cart/cartPromotionalItem.ts";
import type { CartPromotionalItem } from "../../cart/cartPromotionalItem.ts";
import { diagnosticLine, diagnosticsForKey } from "../diagnostics.ts";
import type { Diagnostic, Diagnostics } from "../diagnostics.ts";
import { couponLine } from "./coupon.ts";
import type { CouponLineEnv } from "./coupon.ts";

export interface PromotionsEnv extends CouponLineEnv {
  readonly currency: Currency;
  readonly enableCoupons: boolean;
  readonly cart: Dynamic<Cart>;
  readonly diagnostics: Dynamic<Diagnostics>;
  /** Opens the page of the extra discount. */
  readonly editExtraDiscount: (discount: ExtraDiscount | undefined) => void;
}

const mainCol = withClass("list__col--main");
const valueCol = withClass("list__col--no-shrink u-text-nowrap");

// Free products

const noSelection = "?";
type SetInput = (item: CartPromotionalItem, input: PromotionalItemInput) => void;

/** Asks which of a promotion's free products the customer wants. */
function freeProductChoiceDialog(setInput: SetInput, item: CartPromotionalItem, close: () => void): void {
  const { description, inputOptions, name } = item.details;
  const { input } = item.engineItem;
  const choice = newRef(input.tag === "FreeProductInput" ? input.selection : noSelection);
  function submit(): void {
    setInput(item, { tag: "FreeProductInput", selection: choice.read() });
    close();
  }
  formDialog({ title: inLocale(name), submit, close, testId: "Cart" }, () => {
    if (inLocale(description) !== "") paragraph([withClass("u-mt0")], () => text(inLocale(description)));
    if (inputOptions.tag !== "FreeProductChoice") return;
    mdcRadioListDialog({
      field: selectChoices(choice, textSchema, constDyn(inputOptions.choices.map((one) => selectOption(one, one)))),
      groupName: "free-products",
      testId: "PromotionalItemInputDialog.FreeProductInputOptions",
    });
  });
}

// What the cart offers

interface ShownPromotion {
  readonly item: CartPromotionalItem;
  /** It doesn't go together with those that are on. */
  readonly isBlocked: boolean;
  readonly messages: readonly Diagnostic[];
}

/** A line of thousands has thousands of equal offers. As many are shown; one that is ticked makes room for the next. */
const mostAlike = 50;
function withoutCrowds(items: readonly CartPromotionalItem[]): readonly CartPromotionalItem[] {
  const counts = new Map<string, number>();
  return items.filter((item) => {
    const kind = `${item.promotion.id} ${isPromotionOn(item)}`;
    const count = (counts.get(kind) ?? 0) + 1;
    counts.set(kind, count);
    return count <= mostAlike;
  });
}

function promotionTexts({ item: { details, engineItem }, messages }: ShownPromotion): void {
  messages.forEach(diagnosticLine);
  listItemText(() => text(inLocale(details.name)));
  const { input } = engineItem;
  const more = input.tag === "FreeProductInput" ? input.selection : inLocale(details.description);
  if (more !== "") listItemSecondaryText(() => text(more));
}

interface PromotionActions {
  readonly currency: Currency;
  readonly setEnabled: (item: CartPromotionalItem, enabled: boolean) => void;
  readonly chooseProduct: (item: CartPromotionalItem) => void;
}
function promotionRow(actions: PromotionActions, shown: Dynamic<ShownPromotion>): void {
  const { chooseProduct, currency, setEnabled } = actions;
  const isOn = shown.map(({ item }) => isPromotionOn(item));
  const current = (): CartPromotionalItem => shown.read().item;
  const use = (): void =>
    current().details.inputOptions.tag === "FreeProductChoice"
      ? chooseProduct(current())
      : setEnabled(current(), !isOn.read());
  const muted = dynClassWhen(
    shown.map(({ isBlocked }) => isBlocked),
    "mdc-list-item--muted",
  );
  // The row stays while its promotion changes: whoever ticks it by keyboard keeps the focus.
  listItemDiv([muted], () => {
    listCol([mainCol, pressable, onDomClickRun(use)], () => dynWidgetWith(shown, promotionTexts));
    listCol([valueCol], () => dynText(shown.map(({ item }) => formatMoney(currency, cartPromotionalItemValue(item)))));
    const name = shown.map(({ item }) => inLocale(item.details.name));
    const nameInput: Prop = (box) => dynAttr("aria-label", name)(box.querySelector("input")!);
    listCheckbox(
      {
        fieldId: "",
        displayedErrors: constDyn([]),
        displayedValue: isOn,
        onChange: (enabled) => setEnabled(current(), enabled),
      },
      { props: [nameInput] },
    );
  });
}

// The discount that staff grant

const prizeText = (currency: Currency, prize: ExtraDiscountPrize): string =>
  prize.tag === "PriceDiscount" ? formatMoney(currency, additiveNegate(prize.contents)) : `${-prize.contents}%`;
const sameDiscount = (a: ValuedExtraDiscount | undefined, b: ValuedExtraDiscount | undefined): boolean =>
  a?.value === b?.value && equal(optional<ExtraDiscount>(ExtraDiscount), a, b);

function extraDiscountLine({ cart, currency, editExtraDiscount }: PromotionsEnv): void {
  const edit = actionLink(() => editExtraDiscount(cart.read().extraDiscount));
  listItemLink(edit, [dataFieldId("NewOrder.extraDiscount"), pressable], () =>
    dynWidgetWithUniq(sameDiscount, cart.map(cartExtraDiscount), (discount) => {
      listColMain(() => {
        listItemText(() => text(discount?.name ?? translateText("views.newOrder.cart.extraDiscount")));
        if (discount) listItemSecondaryText(() => text(prizeText(currency, discount.prize)));
      });
      if (discount) listCol([valueCol], () => text(formatMoney(currency, additiveNegate(discount.value))));
      else listCol(() => icon(iconChevronRight));
    }),
  );
}

/** What makes the order cheaper: the restaurant's promotions, a coupon, and what staff take off. */
export function promotionsList(env: PromotionsEnv): void {
  const { cart, cartActions, currency, diagnostics, enableCoupons } = env;
  const chooseProduct = makeDialog<CartPromotionalItem>((item, close) =>
    freeProductChoiceDialog(
      (chosen, input) => cartActions.callback({ tag: "SetPromotionalItemInput", item: chosen, input }),
      item,
      close,
    ),
  );
  const actions: PromotionActions = {
    currency,
    chooseProduct,
    setEnabled: (item, enabled) => cartActions.callback({ tag: "SetPromotionalItemEnabled", item, enabled }),
  };
  const all = combine(cart, diagnostics, ({ promotionalItems }, messages) => {
    const [, blocked] = splitSelectablePromotions(promotionalItems);
    return withoutCrowds(promotionalItems).map((item): ShownPromotion => {
      const contents = item.engineItem.promotionalItemId;
      const own = diagnosticsForKey({ tag: "PromotionalItemKey", contents }, messages);
      return { item, isBlocked: blocked.includes(item), messages: own };
    });
  });
  const rows = (withCoupon: boolean): void =>
    dynList(
      all.map((items) =>
        items.filter(({ item }) => (item.promotion.promotionType === "RequiresCoupon") === withCoupon),
      ),
      (shown) => promotionRow(actions, shown),
    );
  mdcListDiv([withClass("list-multiline")], () => {
    rows(false);
    if (enableCoupons) couponLine(env);
    rows(true);
    extraDiscountLine(env);
  });
}
