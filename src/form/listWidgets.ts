import { sameItems } from "../core/arrays.ts";
import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynListWithIndex } from "../fennic/dom/dynList.ts";
import { dynWidgetWith, dynWidgetWithUniq } from "../fennic/dom/dynWidget.ts";
import { attr, attrs } from "../fennic/dom/props.ts";
import type { Form } from "./form.ts";
import { getFieldId } from "./fieldOperations.ts";
import { listItemsDyn } from "./listForm.ts";
import type { ListForm, ListItem } from "./listForm.ts";
import { mappingItemsDyn } from "./mappingForm.ts";
import type { MappingForm, MappingItem } from "./mappingForm.ts";
import { fieldIdAttr } from "./widgets.ts";

/** The items below each other; a position is built anew when another item moves to it. */
export const listItemsWidget = <F extends Form<unknown>>(
  list: ListForm<F>,
  render: (position: number, item: ListItem<F>) => void,
): void =>
  dynListWithIndex(listItemsDyn(list), (position, item) => dynWidgetWith(item, (current) => render(position, current)));

export const listFormSection = <F extends Form<unknown>>(
  list: ListForm<F>,
  render: (position: number, item: ListItem<F>) => void,
): void =>
  el("div", [fieldIdAttr(list), attr("data-field-type", "list")], () =>
    listItemsWidget(list, (position, item) =>
      el("div", [fieldIdAttr(item), attr("data-field-type", "list-item")], () => render(position, item)),
    ),
  );

/** For an item's delete button. */
export const deleteListItemProps = (item: ListItem<unknown>): readonly Prop[] => [
  attrs({ "data-item-id": getFieldId(item), "button-action-type": "deleteListItem" }),
];
/** For a button that adds an item of this case to a list of variants. */
export const createNewListItemProps = <F extends Form<unknown>>(list: ListForm<F>, tag: string): readonly Prop[] => [
  attrs({
    "button-action-target": getFieldId(list),
    "button-action-type": "createNewListItem",
    "button-action-data": `{ "tag": ${JSON.stringify(tag)} }`,
  }),
];

/** The items of the chosen keys; all are built anew when another is chosen. */
export const mappingItemsWidget = <K, F extends Form<unknown>>(
  mapping: MappingForm<K, F>,
  render: (item: MappingItem<K, F>) => void,
): void => dynWidgetWithUniq(sameItems, mappingItemsDyn(mapping), (items) => items.forEach(render));
