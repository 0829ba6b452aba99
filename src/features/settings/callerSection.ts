/*
 * Builds the settings section for caller identification: a switch and, where there are several
 * restaurants, a choice between them.
 */
import { translateText } from "../../i18n/texts.ts";
import { CallerRestaurant } from "../../model/staff/callerRestaurant.ts";
import type { VekCaller } from "../../stores/callerIdentification.ts";
import { settingsChoiceItem } from "../../ui/settingsChoiceItem.ts";
import { settingsSection, settingsSwitchItem } from "../../ui/settingsItems.ts";

/** Whether this phone tells the backend who calls, and which restaurant they call. */
export const vekCallerSettingsSection = ({ enable, restaurant, restaurantOptions }: VekCaller): void =>
  settingsSection(translateText("views.settings.section.vekcaller"), () => {
    settingsSwitchItem({
      title: translateText("views.settings.vekcaller.enable"),
      secondary: translateText("views.settings.vekcaller.description"),
      value: enable,
    });
    // With one restaurant or none there is nothing to choose, so the switch stands alone. Only the
    // number of options counts: the choice is there while the switch is off, too.
    if (restaurantOptions.length < 2) return;
    settingsChoiceItem({
      id: "VekCaller.changeRestaurant",
      title: translateText("views.settings.vekcaller.restaurant"),
      value: restaurant,
      keys: CallerRestaurant,
      options: restaurantOptions,
      display: ({ name }) => name,
      dialogId: "VekCallerView.SelectDialog",
    });
  });
