import type { CustomProductKey } from "../menu/cartKeys.ts";
import type { ItemInfo, ModifierDescription, ParameterDescription } from "./item.ts";
import type { OrderInfo } from "./orderInfo.ts";
import { modifierItemText } from "./orderTexts.ts";

// The backend takes only dishes of today's menu. One that has left it, or that it asks more about by now, stays in its order as
// if it had been typed in: with the name and the price that it has there.

const choicesOf = (parameters: readonly ParameterDescription[]): readonly string[] =>
  parameters.map(({ choice }) => choice);
const modifierTexts = ({ addedItems, removedItems }: ModifierDescription): readonly string[] => [
  ...removedItems.map((item) => `- ${modifierItemText(item)}`),
  ...addedItems.map((item) => `+ ${modifierItemText(item)}`),
];

export function asTypedIn({ description, name, unitPrice: price }: ItemInfo): CustomProductKey {
  if (description.tag === "NoDescription") return { name, price, vatRate: undefined };
  const { vatRate } = description;
  if (description.tag !== "ProductDescription") return { name, price, vatRate };
  const { modifiers, parameters, productParts } = description;
  const ofParts = productParts.flatMap((part, i) => [
    ...(productParts.length > 1 ? [`${i + 1}. ${part.product}`] : []),
    ...choicesOf(part.parameters),
    ...part.modifiers.flatMap(modifierTexts),
  ]);
  const all = [name, ...choicesOf(parameters), ...ofParts, ...modifiers.flatMap(modifierTexts)];
  return { name: all.join(", "), price, vatRate };
}

/** Whether the order has `line` in place of a dish from the menu. */
export function isTypedInFor(dish: ItemInfo, line: ItemInfo): boolean {
  if (dish.description.tag !== "ProductDescription" || line.description.tag !== "TextDescription") return false;
  const { name, price } = asTypedIn(dish);
  return line.name === name && line.unitPrice === price && line.note === dish.note;
}

/** The order with such dishes as they were, and as far as they had come: the kitchen knows its own by the menu. */
export function withDishesFromMenu(order: OrderInfo): OrderInfo {
  const { deletedItems = [], items } = order;
  const gone = [...deletedItems];
  function fromMenu(line: ItemInfo): ItemInfo {
    const at = gone.findIndex((dish) => isTypedInFor(dish, line));
    if (at < 0) return line;
    const { description, itemLifecycle, name } = gone.splice(at, 1)[0]!;
    return { ...line, description, itemLifecycle: line.itemLifecycle ?? itemLifecycle, name };
  }
  const known = items.map((group) => group.map(fromMenu));
  return gone.length === deletedItems.length ? order : { ...order, deletedItems: gone, items: known };
}
