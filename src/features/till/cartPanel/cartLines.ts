/*
 * Draws the lines of a cart as a list that follows the cart and its diagnostics. Each line is
 * joined with its own messages first, then drawn: the top row has the messages, name, quantity and
 * price, and below come the note, the choices and the changes to the dish. A combo is one line
 * with several dishes in it, and each of them goes through the same drawing of details. Whether
 * lines can be pressed depends only on whether the caller gives editItem.
 */
import { text } from "../../../fennic/dom/builder.ts";
import { dynList } from "../../../fennic/dom/dynList.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { withClass, withClassWhen } from "../../../fennic/dom/props.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateWith } from "../../../i18n/texts.ts";
import { inLocale } from "../../../model/menu/localizedText.ts";
import { pressable } from "../../../ui/attributes.ts";
import {
  listCol,
  listItem,
  listItemSecondaryText,
  listItemText,
  listRow,
  mdcList,
  mdcListDiv,
  plainDiv,
  listColMain,
} from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconAdd, iconNotes, iconRemove } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { lineTotal } from "../../cart/cart.ts";
import type { Cart, CartLine, OrderedItem } from "../../cart/cart.ts";
import type {
  CartItemDetails,
  ModifierDetails,
  ParameterChoiceDetails,
  ProductDetails,
} from "../../cart/itemDetails.ts";
import { cartItemDetailsName } from "../../cart/itemTexts.ts";
import { diagnosticLine, diagnosticsForKey } from "../diagnostics.ts";
import type { Diagnostic, Diagnostics } from "../diagnostics.ts";

interface CartLinesEnv {
  readonly currency: Currency;
  readonly cart: Dynamic<Cart>;
  readonly diagnostics: Dynamic<Diagnostics>;
  /** Runs when a line is touched; without it the lines are only there to be read. */
  readonly editItem?: (item: OrderedItem) => void;
}

/**
 * A line together with its messages, so that a change to either redraws it.
 */
interface ShownLine {
  readonly line: CartLine;
  readonly messages: readonly Diagnostic[];
}

/**
 * The space doesn't break, which keeps the icon on one line with the first word.
 */
const withSign = (sign: Icon, words: string): void => {
  iconWith([withClass("md-18 u-va-middle")], sign);
  text(`\u00a0${words}`);
};

/** What was added to a dish and what was taken away. */
function changes(groups: readonly ModifierDetails[]): void {
  // Within a group the additions come before the removals; the groups keep their order.
  const all = groups.flatMap(({ addedItems, removedItems }) => [
    ...addedItems.map((item) => [iconAdd, item] as const),
    ...removedItems.map((item) => [iconRemove, item] as const),
  ]);
  // Without this an unchanged dish would get an empty line.
  if (all.length === 0) return;
  listItemSecondaryText([withClass("cart-line__changes")], () => {
    for (const [sign, [name, count]] of all) {
      // The count is shown only from 2 on: two extra portions read "2 × " and the name, one reads
      // the name alone.
      plainDiv(() => withSign(sign, `${count > 1 ? `${count} × ` : ""}${inLocale(name)}`));
    }
  });
}

/**
 * Puts the pieces on one line, and draws no line at all when there are none.
 */
function words(pieces: readonly string[]): void {
  if (pieces.length > 0) listItemSecondaryText(() => text(pieces.join(", ")));
}
const choiceNames = (choices: readonly ParameterChoiceDetails[]): readonly string[] =>
  choices.map(({ choice }) => inLocale(choice));
/**
 * Choices and changes of the whole dish come first, then those of its parts.
 */
function productDetails({ customParameters, modifiers, parts }: ProductDetails): void {
  const isDivided = parts.length > 1;
  // A dish with one part isn't divided for the guest, so that part's choices join the dish's own
  // line. With two or more this stays empty, because each part names its choices on its own
  // numbered line below; otherwise they would appear twice.
  const ofOnlyPart = isDivided ? [] : parts.flatMap((part) => part.customParameters);
  words(choiceNames([...customParameters, ...ofOnlyPart]));
  changes(modifiers);
  parts.forEach((part, i) => {
    // Parts are numbered from 1, and a part gets its line even without choices, so that the
    // changes under it have a heading.
    if (isDivided) words([`${i + 1}. ${inLocale(part.name)}`, ...choiceNames(part.customParameters)]);
    changes(part.modifiers);
  });
}

/** Dishes with names of their own: of a combo each of its products, whose choices its one part has, too. */
const elementsOf = (details: CartItemDetails): readonly CartItemDetails[] =>
  details.tag === "ComboItemDetails"
    ? details.contents.map((element) => ({
        tag: "ProductItemDetails",
        contents: { ...element, customParameters: [], modifiers: [] },
      }))
    : [details];
const nameOf = (element: CartItemDetails): string => cartItemDetailsName(currentLocale(), element);
/**
 * Takes undefined for a line without any dish, and draws nothing for an item that isn't a product.
 */
const elementDetails = (element: CartItemDetails | undefined): void => {
  if (element?.tag === "ProductItemDetails") productDetails(element.contents);
};

function lineContent(currency: Currency, { line, messages }: ShownLine): void {
  const { details, note, quantity } = line;
  // Only a combo without products leaves first undefined; the row is then drawn with an empty
  // name.
  const [first, ...others] = elementsOf(details);
  // The first dish shares this row with the quantity and price, which belong to the whole line.
  // The other dishes of a combo follow further down without a price of their own.
  listRow([withClass("cart-line__row")], () => {
    listColMain(() => {
      messages.forEach(diagnosticLine);
      listItemText([withClass("cart-line__name")], () => text(first ? nameOf(first) : ""));
    });
    const several = withClassWhen(quantity > 1, "cart-line__quantity--several");
    listCol([withClass("cart-line__quantity"), several], () =>
      text(translateWith("order.item.quantity", { count: String(quantity) })),
    );
    const total = lineTotal(line);
    // A total that can't be told leaves the column empty but in place, so the row keeps its
    // layout.
    listCol([withClass("cart-line__price")], () => text(total === undefined ? "" : formatMoney(currency, total)));
  });
  // An empty note counts as none. The note belongs to the line, so it stands above the details of
  // the first dish.
  if (note) listItemSecondaryText([withClass("cart-line__note")], () => withSign(iconNotes, note));
  elementDetails(first);
  for (const element of others) {
    listItemText([withClass("cart-line__name")], () => text(nameOf(element)));
    elementDetails(element);
  }
}

/** The dishes of a cart with their choices, prices and problems. */
export function cartLines({ cart, currency, diagnostics, editItem }: CartLinesEnv): void {
  const lines = combine(cart, diagnostics, ({ products }, all) =>
    products.map((line): ShownLine => {
      const { key, note } = line;
      // The key has to be built just as cartDiagnostics builds it, from key and note; with a
      // different shape the messages wouldn't be found.
      return { line, messages: diagnosticsForKey({ tag: "CartLineKey", contents: { key, note } }, all) };
    }),
  );
  const look = withClass("list__item--cols cart-line");
  const list = withClass("list-multiline cart-lines");
  // Only the content is redrawn when a line changes; the list item or link around it stays.
  const content = (shown: Dynamic<ShownLine>): void => dynWidgetWith(shown, (now) => lineContent(currency, now));
  // For a cart that is only read: plain items, with nothing to press.
  if (!editItem) return mdcList([list], () => dynList(lines, (shown) => listItem([look], () => content(shown))));
  mdcListDiv([list], () =>
    dynList(lines, (shown) => {
      const edit = (): void => {
        // Reads the line at the moment of the press, so the editor gets the quantity as it is now
        // and not as it was when the link was made.
        const { key, note, quantity } = shown.read().line;
        editItem({ product: { key, note }, quantity });
      };
      listItemLink(actionLink(edit), [look, pressable], () => content(shown));
    }),
  );
}
