import "./orderList.css";
import { onCleanup } from "../../core/environment.ts";
import { hostTimer } from "../../core/timer.ts";
import type { TimerHandle } from "../../core/timer.ts";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../fennic/dom/keyedList.ts";
import type { KeyedItem } from "../../fennic/dom/keyedList.ts";
import { attachMdcComponent, material } from "../../fennic/dom/materialComponent.ts";
import { dynAttr, withClass } from "../../fennic/dom/props.ts";
import { combine, forEachDyn, uniqDynBy } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { OrderId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { dataFieldId } from "../../ui/attributes.ts";
import { actionLink } from "../../ui/link.ts";

/** A text is the heading of the orders behind it. */
export type OrderRowEntry = OrderInfo | string;
type Entries = Dynamic<readonly OrderRowEntry[]>;
const keyOf = (entry: OrderRowEntry): OrderId | string => (typeof entry === "string" ? entry : entry.id);

/** The entries, but only so many new ones at a time: hundreds of rows built at once would hold the page still. */
function inPortions(entries: Entries): Entries {
  const shown = newRef<readonly OrderRowEntry[]>([]);
  let known: ReadonlySet<OrderId | string> = new Set();
  let timer: TimerHandle | undefined;
  const stop = (): void => {
    if (timer !== undefined) hostTimer.cancelTimeout(timer);
    timer = undefined;
  };
  function update(): void {
    stop();
    const all = entries.read();
    let room = 20;
    const now = all.filter((entry) => known.has(keyOf(entry)) || room-- > 0);
    known = new Set(now.map(keyOf));
    shown.write(now);
    if (now.length < all.length) timer = hostTimer.setTimeout(0, update);
  }
  forEachDyn(update, entries);
  onCleanup(stop);
  return shown.dynamic;
}

interface OrderRowsOptions {
  readonly entries: Entries;
  readonly viewOrder: (order: OrderInfo) => void;
  /** Fills a row, and does so again when its order has changed. */
  readonly row: (order: OrderInfo) => void;
}

/** Orders that can be opened, each on a card. A row stays the same element for as long as its order is listed. */
export function orderRows({ entries, viewOrder, row }: OrderRowsOptions): void {
  const shown = inPortions(entries);
  const orders = entries.map((now) => new Map(now.map((entry) => [keyOf(entry), entry])));
  const heading = (title: string): KeyedItem => ({
    tag: "h2",
    props: [withClass("mdc-list-group__subheader")],
    body: () => text(title),
  });
  function orderLink(first: OrderInfo): KeyedItem {
    const order = uniqDynBy(
      (before, now) => before === now,
      orders.map((now) => (now.get(first.id) ?? first) as OrderInfo),
    );
    return {
      tag: "a",
      props: [
        actionLink(() => viewOrder(order.read())),
        withClass("mdc-list-item list__item order-row"),
        attachMdcComponent(material.MDCRipple),
        dataFieldId(`OrderDetails.${first.id}`),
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
    keyOf,
    render: (_, entry) => (typeof entry === "string" ? heading(entry) : orderLink(entry)),
  });
}
