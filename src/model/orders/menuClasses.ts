import type { MenuFulfillmentMethod, MenuOrderOrigin } from "../menu/vocabulary.ts";
import type { OrderInfoFulfillment } from "./orderInfo.ts";
import type { OrderOrigin } from "./origin.ts";

// The menu tests three coarse classes of an order, whose own types are finer.

const menuOrigins: { readonly [O in OrderOrigin["tag"]]: MenuOrderOrigin } = {
  Online: "Online",
  AndroidApp: "Online",
  IosApp: "Online",
  Phone: "Phone",
  Bar: "Bar",
  QrWaiter: "Bar",
  Portal: "Other",
  Other: "Other",
  Pyszne: "Other",
  PizzaPortal: "Other",
  Custom: "Other",
  ExternalIntegration: "Other",
  Quillmar: "Other",
};
export const menuOrderOriginOf = (origin: OrderOrigin): MenuOrderOrigin => menuOrigins[origin.tag];

/** Of an order or of a caller's last order. */
type Fulfillment = { readonly tag: OrderInfoFulfillment["tag"] };

/** For the archive's filter and the order form: somebody brings the food of a `CourierPickup`. */
export const menuFulfillmentMethodOf = ({ tag }: Fulfillment): MenuFulfillmentMethod =>
  tag === "CourierPickup" ? "Delivery" : tag;

/** For an order that is split: the food of a `CourierPickup` leaves over the counter. */
export const splitFulfillmentMethodOf = ({ tag }: Fulfillment): MenuFulfillmentMethod =>
  tag === "CourierPickup" ? "Takeaway" : tag;
