import { TZLabel } from "../../../core/localDateTime.ts";
import { RestaurantId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import { defaultOrderFormat } from "../../../model/printing/orderFormat.ts";
import type { OrderFormatSection } from "../../../model/printing/orderFormat.ts";
import type { OrderPrintoutConfig } from "./orderPrintout.ts";

// For tests: a restaurant's printout with every section there is.

const crmContent: OrderFormatSection = {
  tag: "CrmContent",
  separatorOnTop: true,
  textStyle: { bold: false, size: "Small" },
};
export const everySection: readonly OrderFormatSection[] = [...defaultOrderFormat.sections, crmContent];

export const sampleConfig: OrderPrintoutConfig = {
  orderFormat: { tag: "OrderFormat", sections: everySection },
  country: "PL",
  timezone: TZLabel("Europe/Warsaw"),
  servingAreas: [],
  siteUrl: "https://venezia.example.com",
  restaurantId: RestaurantId(1),
  locale: "PL",
  catalogue: emptyMenu.catalogue,
};
