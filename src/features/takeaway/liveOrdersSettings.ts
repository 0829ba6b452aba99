import { SortedMap } from "../../core/sortedMap.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { focusRef } from "../../fennic/ref.ts";
import type { Lens } from "../../fennic/ref.ts";
import { checkboxInput, fieldWithId } from "../../form/fieldOperations.ts";
import { mdcSwitchField } from "../../form/mdcCheckbox.ts";
import { translateText } from "../../i18n/texts.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { LiveOrdersConfiguration } from "../../model/takeaway/takeawayRecords.ts";
import {
  listColSwitch,
  listDivider,
  listGroupSubheader,
  listItemDiv,
  listItemSecondaryText,
  listItemText,
} from "../../ui/elements.ts";
import { isDesktopPlatform } from "./integrationRecord.ts";
import type { TakeawayIntegration } from "./integrationRecord.ts";
import { liveOrdersStatusLine } from "./statusIndicators.ts";
import "./takeaway.css";

type Restaurant = TakeawayIntegration["restaurants"][number];

const isServed = ({ id, name }: Restaurant): Lens<LiveOrdersConfiguration, boolean> => ({
  get: ({ enabled }) => enabled.get(id)?.enabled ?? false,
  set: ({ enabled }, isOn) => ({
    enabled: new SortedMap(RestaurantId, [...enabled, [id, { name, enabled: isOn }]]),
  }),
});

function restaurantRow(takeaway: TakeawayIntegration, restaurant: Restaurant): void {
  const { id, name } = restaurant;
  const { liveOrdersConfiguration, liveOrdersConnectionState, logIn } = takeaway;
  const status = liveOrdersConnectionState.map((state) => state.get(id));
  const served = checkboxInput(focusRef(isServed(restaurant), liveOrdersConfiguration));
  // The row can't be the label of its switch, because it also holds a button.
  const nameSwitch: Prop = (label) => label.querySelector("input")!.setAttribute("aria-label", name);
  listItemDiv([withClass("live-orders-row")], () => {
    el("div", [withClass("list__col list__col--main")], () => {
      listItemText(() => text(name));
      listItemSecondaryText(() => dynWidgetWith(status, (reported) => liveOrdersStatusLine(id, reported, logIn)));
    });
    listColSwitch([nameSwitch], () =>
      mdcSwitchField({ field: fieldWithId(`Settings.TakeawayLiveOrders.enabled.${id}.enabled`, served) }),
    );
  });
}

/** Which restaurants the portal's live-orders client serves. Restaurants that this person no longer has are forgotten. */
export function takeawayLiveOrdersSettingsSection(takeaway: TakeawayIntegration): void {
  const { platform, restaurants, liveOrdersConfiguration } = takeaway;
  if (!isDesktopPlatform(platform)) return;
  liveOrdersConfiguration.modify((stored) => ({
    enabled: new SortedMap(
      RestaurantId,
      restaurants.map(({ id, name }) => [id, { name, enabled: stored.enabled.get(id)?.enabled ?? false }] as const),
    ),
  }));
  listGroupSubheader(() =>
    text(`Live Orders ${translateText("views.settings.takeawayIntegration.liveOrdersConnectionStatusTitle")}`),
  );
  for (const restaurant of restaurants) {
    listDivider();
    restaurantRow(takeaway, restaurant);
  }
}
