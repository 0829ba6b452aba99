import "../till.css";
import { additiveSum, scale } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { dynText, text } from "../../../fennic/dom/builder.ts";
import { scheduleTimeout } from "../../../fennic/dom/later.ts";
import { attr, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { optionalTextConverter } from "../../../form/converters.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formSection,
  hiddenSubmitButton,
  onSubmitPrevent,
  sectionNoBorderTop,
} from "../../../form/formLayout.ts";
import { mdcTextArea } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import { fatalErrorText } from "../../../model/menu/conversionErrorTexts.ts";
import type { Weights } from "../../../model/menu/crossSelling.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { MenuOrderOrigin } from "../../../model/menu/vocabulary.ts";
import { withFieldId } from "../../../ui/action.ts";
import { autofocus, dataFieldId, dataTestId, disabledWhen } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton } from "../../../ui/buttons.ts";
import { plainSpan, section, pageColumn } from "../../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconSaveAlt } from "../../../ui/icons.ts";
import { defaultToolbar } from "../../../ui/pageLayout.ts";
import { appToolbar } from "../../../ui/toolbar.ts";
import { hasFinePointer } from "../../../ui/windowSize.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { resolveCartItemDetails } from "../../cart/itemDetails.ts";
import { cartItemDetailsName } from "../../cart/itemTexts.ts";
import type { MenuEnv } from "../../cart/menuEnv.ts";
import { runMenuQuery } from "../../cart/menuQuery.ts";
import { productKeyPrice } from "../../cart/price.ts";
import type { Session } from "../../session.ts";
import { customProductEditor } from "./customProduct.ts";
import { productCreatorForm } from "./productCreator.ts";
import { newQuantity, quantityStepper } from "./quantityStepper.ts";
import { crossSellingRecommendations } from "./recommendations.ts";

export interface ItemCreatorSettings extends Pick<Session, "globalInfo" | "fiscalizationEnabled"> {
  readonly currency: Currency;
  readonly menu: MenuDocument;
  readonly menuEnv: Dynamic<MenuEnv>;
  /** The composed line first, then the recommended ones; closes the creator. */
  readonly saveItems: (items: readonly [OrderedItem, ...OrderedItem[]]) => void;
  readonly cancel: () => void;
  /** The line is in the cart already. */
  readonly isEditing: boolean;
  readonly orderOrigin: Dynamic<MenuOrderOrigin>;
  readonly automaticCrossSellingEnabled: boolean;
  readonly manualCrossSellingEnabled: boolean;
  /** Read when the creator opens: they come some time after the screen. */
  readonly autoCrossSellingWeights: Dynamic<Weights>;
}

/** The name of what is edited, as it was when the screen opened. */
function titleOf({ menu, menuEnv }: ItemCreatorSettings, key: ProductKey): Dynamic<string> {
  const locale = currentLocale();
  return menuEnv.map((env) => {
    const details = runMenuQuery(menu, (queried) => resolveCartItemDetails(queried, env, key));
    return details.ok ? cartItemDetailsName(locale, details.value) : "?";
  });
}

const isTaken = ({ quantity }: OrderedItem): boolean => quantity > 0;

/** Absent while one of the lines can't be priced. */
function totalOf(catalogue: Catalogue, env: MenuEnv, items: readonly OrderedItem[]): Money | undefined {
  const prices = items.map(({ product, quantity }) => {
    const { price } = productKeyPrice(catalogue, env, product.key);
    return price === undefined ? undefined : scale(quantity, price);
  });
  return prices.every((price) => price !== undefined) ? additiveSum(prices) : undefined;
}

/** Why the dish has no price as it is composed, though each of its fields is right. */
function whyUnpriced(catalogue: Catalogue, env: MenuEnv, key: ProductKey): string {
  const { errors = [] } = productKeyPrice(catalogue, env, key);
  if (!("tag" in errors)) return "";
  return errors.tag === "TooManyParts"
    ? translateText("_core_types_sites.menu.creator.errors.productNotDivisibleInThisVariant")
    : fatalErrorText(undefined, errors);
}

interface KeyEditor {
  readonly settings: ItemCreatorSettings;
  readonly initial: ProductKey;
  readonly showErrors: Dynamic<boolean>;
}
/** The fields for what the line holds; of a combo only quantity and note can be changed here. */
function keyEditor({ initial, settings, showErrors }: KeyEditor): Dynamic<ProductKey | undefined> {
  const { currency, fiscalizationEnabled, isEditing, menu, menuEnv } = settings;
  switch (initial.tag) {
    case "MenuProduct":
      return productCreatorForm({
        catalogue: menu.catalogue,
        imagePrefix: menu.imagePrefix,
        currency,
        menuEnv: menuEnv.read(),
        initial: initial.contents,
        showErrors,
      }).map((contents) => contents && { tag: "MenuProduct", contents });
    case "CustomProduct":
      return customProductEditor({
        initial: initial.contents,
        currency,
        fiscalizationEnabled,
        isNew: !isEditing,
        showErrors,
      }).map((contents) => contents && { tag: "CustomProduct", contents });
    case "MenuCombo":
      return constDyn(initial);
  }
}

interface Composed {
  readonly key: Dynamic<ProductKey | undefined>;
  readonly recommended: Dynamic<readonly OrderedItem[]>;
}
function recommendations(settings: ItemCreatorSettings, key: Composed["key"]): Composed["recommended"] {
  const { autoCrossSellingWeights, menuEnv, orderOrigin } = settings;
  return crossSellingRecommendations({
    ...settings,
    menuEnv: menuEnv.read(),
    menuOrderOrigin: orderOrigin.read(),
    weights: autoCrossSellingWeights.read(),
    random: Math.random,
    productIds: key.map((now) =>
      now?.tag === "MenuProduct" ? now.contents.parts.map(({ productId }) => productId) : [],
    ),
  });
}

const wrong = ".mdc-select--invalid, .mdc-text-field--invalid, .form__error-message";

/** Where staff say how many of a dish they want, compose it and note what the kitchen must know. */
export function itemCreatorScreen(settings: ItemCreatorSettings, { product, quantity: initial }: OrderedItem): void {
  const { cancel, currency, globalInfo, isEditing, menu, menuEnv, saveItems } = settings;
  const quantity = newQuantity(initial);
  const note = newTextEntry({
    fieldId: "NewOrder.ItemCreator.note",
    converter: optionalTextConverter,
    initial: product.note ?? "",
  });
  const hasTried = newRef(false);
  /** Staff can't mend it: nothing that they see is wrong. */
  const isHopeless = newRef(false);
  let form: HTMLElement;

  function fields(): Composed {
    const isNamedFirst = product.key.tag === "CustomProduct" && !isEditing;
    const key = section([withClass("section--no-header")], () =>
      formSection([sectionNoBorderTop], () => {
        quantityStepper({
          quantity,
          min: 1,
          props: [dataFieldId("NewOrder.ItemCreator.quantity")],
          inputProps: hasFinePointer() && !isNamedFirst ? [autofocus] : [], // a finger would get a keyboard in its way
        });
        const edited = keyEditor({ settings, initial: product.key, showErrors: hasTried.dynamic });
        formGroup(() =>
          formGroupField(() =>
            mdcTextArea({ field: note.input, label: translateText("views.newOrder.itemCreator.note") }),
          ),
        );
        return edited;
      }),
    );
    return { key, recommended: recommendations(settings, key) };
  }

  appToolbar({
    ...defaultToolbar(globalInfo),
    title: titleOf(settings, product.key),
    button: constDyn("Back"),
    navigationButtonClicked: cancel,
  });
  const own = [withClass("till-form"), dataTestId("itemCreatorForm"), attr("novalidate", ""), onSubmitPrevent(save)];
  const { key, recommended } = pageColumn(() =>
    formElement([...own, (element) => void (form = element)], () => {
      hiddenSubmitButton();
      return fields();
    }),
  );
  /** None of the dish is the line as it was, whatever is wrong with it now. */
  const line = combine(key, quantity.dynamic, note.text.dynamic, (now, count, noted): OrderedItem | undefined => {
    if (count === 0) return { product, quantity: 0 };
    return now && { product: { key: now, note: noted || undefined }, quantity: count };
  });
  const total = combine(menuEnv, line, recommended, (env, first, others) => {
    if (first?.quantity === 0) return totalOf(menu.catalogue, env, others.filter(isTaken));
    return first && totalOf(menu.catalogue, env, [first, ...others]);
  });

  function save(): void {
    const first = line.read();
    if (first && total.read() !== undefined) return saveItems([first, ...recommended.read()]);
    hasTried.write(true);
    // The messages come once the finger is up.
    scheduleTimeout(0, () => {
      const first = form.querySelector(wrong);
      if (first) first.scrollIntoView({ block: "center" });
      else isHopeless.write(true);
    });
  }

  fixedFooter(alwaysTrue, "AlignEnd", () => {
    const why = combine(menuEnv, line, isHopeless.dynamic, (env, first, hopeless) => {
      if (first) return first.quantity === 0 ? "" : whyUnpriced(menu.catalogue, env, first.product.key);
      return hopeless ? translateText("cart.errors.productCantBeOrdered") : "";
    });
    plainSpan([withClass("item-total")], () => {
      dynText(total.map((sum) => (sum === undefined ? "" : formatMoney(currency, sum))));
      plainSpan([withClass("mdc-typography--body2 u-color-error"), attr("role", "status")], () => dynText(why));
    });
    const isDisabled = total.map((sum) => sum === undefined);
    const props = [withClass("mdc-button--raised order-accept"), disabledWhen(isDisabled)];
    // A touch on the disabled button arrives here alone: it is told what is missing.
    plainSpan([onDomClickRun(save)], () =>
      mdcButton(
        withFieldId("Order.addProduct", () => {}),
        { icons: leadingIcon(iconSaveAlt), props },
        () => text(translateText(isEditing ? "generic.save" : "generic.add")),
      ),
    );
  });
}
