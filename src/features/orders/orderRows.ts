import "./orderList.css";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../fennic/dom/keyedList.ts";
import type { KeyedItem } from "../../fennic/dom/keyedList.ts";
import { attachMdcComponent, material } from "../../fennic/dom/materialComponent.ts";
import { dynAttr, withClass } from "../../fennic/dom/props.ts";
import { combine, mapUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { OrderId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { dataFieldId } from "../../ui/attributes.ts";
import { inPortions } from "../../ui/inPortions.ts";
import { actionLink } from "../../ui/link.ts";

/** A text is the heading of the orders behind it. */
export type OrderRowEntry = OrderInfo | string;
const keyOf = (entry: OrderRowEntry): OrderId | string => (typeof entry === "string" ? entry : entry.id);

interface OrderRowsOptions {
  readonly entries: Dynamic<readonly OrderRowEntry[]>;
  readonly viewOrder: (order: OrderInfo) => void;
  /** Fills a row, and does so again when its order has changed. */
  readonly row: (order: OrderInfo) => void;
}

/** Orders that can be opened, each on a card. A row stays the same element for as long as its order is listed. */
export function orderRows({ entries, viewOrder, row }: OrderRowsOptions): void {
  const shown = inPortions(entries.map((now) => now.map(keyOf)));
  const orders = entries.map((now) => new Map(now.map((entry) => [keyOf(entry), entry])));
  const heading = (title: string): KeyedItem => ({
    tag: "h2",
    props: [withClass("mdc-list-group__subheader")],
    body: () => text(title),
  });
  function orderLink(id: OrderId): KeyedItem {
    const first = orders.read().get(id) as OrderInfo;
    const order = mapUniqDyn((now) => (now.get(id) ?? first) as OrderInfo, orders);
    return {
      tag: "a",
      props: [
        actionLink(() => viewOrder(order.read())),
        withClass("mdc-list-item list__item order-row"),
        attachMdcComponent(material.MDCRipple),
        dataFieldId(`OrderDetails.${id}`),
      ],
      body: () => dynWidgetWith(order, row),
    };
  }
  const missing = combine(entries, shown, (all, now) => all.length - now.length);
  keyedList({
    tag: "div",
    props: [
      withClass("mdc-list list list--card u-base-margin-y order-rows"),
      dynAttr(
        "style",
        missing.map((count) => `--missing: ${count}`),
      ),
    ],
    items: shown,
    keyOf: (key) => key,
    render: (_, key) => (typeof key === "string" ? heading(key) : orderLink(key)),
  });
}
