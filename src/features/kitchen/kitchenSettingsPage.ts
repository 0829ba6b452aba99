import { constDyn } from "../../fennic/dynamic.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { RestaurantId } from "../../model/ids.ts";
import { kdsProductSelectionSource } from "../../model/kitchen/selectItems.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import type { KdsSettingsStore } from "../../stores/kdsSettingsStore.ts";
import { countSelectedProducts } from "../../ui/dishSelection.ts";
import type { DishChoice } from "../../ui/dishSelection.ts";
import { pageColumn } from "../../ui/elements.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { settingsNavigationItem, settingsSection } from "../../ui/settingsItems.ts";
import type { Session } from "../session.ts";

interface KdsSettingsPageEnv extends Pick<Session, "globalInfo">, Pick<DishChoice<never>, "menuStore"> {
  readonly restaurants: readonly Pick<RestaurantInfo, "id" | "name" | "vekKdsEnabled">[];
  readonly kdsSettingsStore: Pick<KdsSettingsStore, "displayConfigD">;
  readonly editDishes: (restaurant: RestaurantId) => void;
  readonly editDisplaySettings: () => void;
}

const countText = (count: number): string =>
  count === 0
    ? translateText("views.settings.kds.noDishes")
    : translateWith("views.settings.kds.selectedDishesCount", { count: String(count) });

function settings({ restaurants, kdsSettingsStore, menuStore, ...env }: KdsSettingsPageEnv): void {
  const choice = { source: kdsProductSelectionSource, selection: kdsSettingsStore.displayConfigD, menuStore };
  settingsSection(translateText("views.settings.kds.section.dishes"), () => {
    for (const { id, name, vekKdsEnabled } of restaurants) {
      if (!vekKdsEnabled) continue;
      settingsNavigationItem({
        id: `kds.dishes.${id}`,
        title: name,
        secondary: countSelectedProducts({ ...choice, restaurantId: id }).map(countText),
        run: () => env.editDishes(id),
      });
    }
  });
  settingsSection(translateText("views.settings.kds.section.settings"), () =>
    settingsNavigationItem({
      id: "kds.displaySettings",
      title: translateText("views.settings.kds.settings.displaySettings"),
      secondary: translateText("views.settings.kds.settings.displaySettingsDescription"),
      run: env.editDisplaySettings,
    }),
  );
}

/** What the kitchen display shows: the dishes of each restaurant, and what its cards tell. */
export const kdsSettingsPage = (env: KdsSettingsPageEnv): PageLayout =>
  pageWithToolbar({
    toolbar: { ...defaultToolbar(env.globalInfo), title: constDyn(translateText("views.settings.section.kds")) },
    body: () => pageColumn(() => settings(env)),
  });
