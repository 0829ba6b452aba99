import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ExternalOrderOrigin, OrderOrigin } from "../../model/orders/origin.ts";

const platforms: { readonly [O in ExternalOrderOrigin]: string } = {
  Takeaway: "Takeaway",
  Uber: "Uber Eats",
  Glovo: "Glovo",
  Wolt: "Wolt",
};

/** The name that a courier of an outside platform gives with the pickup code. */
export function orderOriginName({ originV2 }: Pick<OrderInfo, "originV2">): string | undefined {
  if (originV2.tag === "Pyszne") return "Portal 1";
  return originV2.tag === "ExternalIntegration" ? platforms[originV2.externalOrderOrigin] : undefined;
}

const external = (name: string): string => `dist/external_integration_icons/${name}.svg`;
const takenHere = "dist/internal_sources_icons/Korvane Ventarro.svg";
const online = "dist/internal_sources_icons/Korvane.svg";

function iconOf(origin: OrderOrigin): string {
  switch (origin.tag) {
    case "Quillmar":
      return external("Quillmar");
    case "Pyszne":
      return external(platforms.Takeaway);
    case "ExternalIntegration":
      return external(platforms[origin.externalOrderOrigin]);
    case "Bar":
    case "QrWaiter":
    case "Phone":
    case "Custom":
      return takenHere;
    case "Online":
    case "Portal":
    case "Other":
    case "PizzaPortal":
    case "AndroidApp":
    case "IosApp":
      return online;
  }
}
/** The address of the picture that shows where an order came from. */
export const orderOriginIcon = ({ originV2 }: Pick<OrderInfo, "originV2">): string => iconOf(originV2);
