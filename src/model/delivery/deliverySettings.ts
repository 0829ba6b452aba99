import { int, sum } from "../../core/schema.ts";
import type { Schema, SumOf } from "../../core/schema.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";

const deliveryJobFilter = sum({ LastHours: [int], Today: [], HideCompleted: [] });
/** Which finished trips and jobs the lists still show. */
export type DeliveryJobFilter = SumOf<typeof deliveryJobFilter>;
export const DeliveryJobFilter: Schema<DeliveryJobFilter> = deliveryJobFilter;

export const deliveryJobFilterChoices: readonly DeliveryJobFilter[] = [
  { tag: "LastHours", contents: 12 },
  { tag: "LastHours", contents: 24 },
  { tag: "Today" },
  { tag: "HideCompleted" },
];

export function deliveryJobFilterLabel(filter: DeliveryJobFilter): string {
  switch (filter.tag) {
    case "LastHours":
      return translateWith("views.settings.filter.lastHours", { hours: String(filter.contents) });
    case "Today":
      return translateText("views.settings.filter.today");
    case "HideCompleted":
      return translateText("views.settings.filter.hideCompleted");
  }
}

const autoTripsMode = sum({ OnlyAuto: [], OnlyManual: [], AutoAndManual: [] });
/** How delivery jobs are put into trips. */
export type AutoTripsMode = SumOf<typeof autoTripsMode>;
export const AutoTripsMode: Schema<AutoTripsMode> = autoTripsMode;

export const autoTripsModeChoices: readonly AutoTripsMode[] = [
  { tag: "OnlyAuto" },
  { tag: "OnlyManual" },
  { tag: "AutoAndManual" },
];

const autoTripsModeKeys = {
  OnlyAuto: "onlyAuto",
  OnlyManual: "onlyManual",
  AutoAndManual: "autoAndManual",
} as const satisfies { readonly [M in AutoTripsMode["tag"]]: string };

export const autoTripsModeLabel = ({ tag }: AutoTripsMode): string =>
  translateText(`views.settings.autoTrips.${autoTripsModeKeys[tag]}`);
