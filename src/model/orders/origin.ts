import { enumeration, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

/** The outside platform of an order that came through an integrator. */
export const ExternalOrderOrigin = enumeration(["Takeaway", "Uber", "Glovo", "Wolt"]);
export type ExternalOrderOrigin = TypeOf<typeof ExternalOrderOrigin>;

const orderOrigin = sum({
  Online: [],
  Phone: [],
  Bar: [],
  QrWaiter: [],
  Portal: [],
  Other: [],
  Pyszne: [],
  PizzaPortal: [],
  Custom: [string],
  ExternalIntegration: { externalOrderOrigin: ExternalOrderOrigin, integratorName: string },
  AndroidApp: [],
  IosApp: [],
  Quillmar: [],
});
/** The channel through which an order was placed. */
export type OrderOrigin = SumOf<typeof orderOrigin>;
export const OrderOrigin: Schema<OrderOrigin> = orderOrigin;
