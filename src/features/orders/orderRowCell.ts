import { el } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";

/** The places in an order's row. The sheet says where each stands, in any window; a missing one leaves no gap. */
export type OrderRowPlace =
  | "kitchen"
  | "origin"
  | "name"
  | "address"
  | "items"
  /** How the delivery stands. */
  | "delivery"
  | "state"
  | "time"
  | "payment";

export function orderRowCell(place: OrderRowPlace, body: () => void, props: readonly Prop[] = []): void {
  el("div", [withClass(`order-row__${place}`), ...props], body);
}
