import { combine, constDyn } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import type { RestaurantId } from "../../model/ids.ts";
import { kdsProductSelectionSource } from "../../model/kitchen/selectItems.ts";
import { dishSelectionPage, newDishSelection } from "../../ui/dishSelection.ts";
import type { DishChoice } from "../../ui/dishSelection.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Session } from "../session.ts";
import { saveDisplayConfig } from "./saveDisplayConfig.ts";
import type { SaveDisplayConfigEnv } from "./saveDisplayConfig.ts";

interface KitchenEditDishesPageEnv
  extends Pick<Session, "globalInfo">, Pick<DishChoice<never>, "menuStore">, SaveDisplayConfigEnv {
  readonly restaurantId: RestaurantId;
}

/** Which of a restaurant's dishes the kitchen display shows. */
export function kdsEditDishesPage(env: KitchenEditDishesPageEnv): PageLayout {
  const { globalInfo, menuStore, restaurantId, exit } = env;
  const { displayConfigD, initialized } = env.kdsSettingsStore;
  const selection = combine(initialized, displayConfigD, (isKnown, config) => (isKnown ? config : undefined));
  const dishes = newDishSelection({ source: kdsProductSelectionSource, selection, menuStore, restaurantId });
  return dishSelectionPage({
    globalInfo,
    title: translateText("views.settings.kds.selectDishes"),
    heading: translateText("views.settings.kds.settings.items.dishesAndCategories.title"),
    dishes,
    atTheBottom: {
      title: translateText("views.settings.kds.displayUncheckedItemsOnTheBottom"),
      description: translateText("views.settings.kds.displayUncheckedItemsOnTheBottomDescription"),
      isOffered: constDyn(true),
    },
    save: saveDisplayConfig(env, "kdseditdishes_save", () => (config) => {
      const { packagingContainers: _, ...chosen } = dishes.chosenDishes(config);
      return { ...config, ...chosen };
    }),
    exit,
  });
}
