import { kitchenPage } from "../../features/kitchen/boardPage.ts";
import { kdsEditDishesPage } from "../../features/kitchen/dishesPage.ts";
import { kdsDisplaySettingsPage } from "../../features/kitchen/displaySettingsPage.ts";
import { kdsSettingsPage } from "../../features/kitchen/kitchenSettingsPage.ts";
import { screens } from "./screenRows.ts";

export const rows = screens({
  KdsSettings: (_, main) =>
    kdsSettingsPage({
      ...main,
      editDishes: (restaurantId) => main.router.navigateForward({ tag: "KitchenEditDishes", restaurantId }),
      editDisplaySettings: () => main.router.navigateForward({ tag: "KdsDisplaySettings" }),
    }),
  KdsDisplaySettings: (_, main) => kdsDisplaySettingsPage({ ...main, exit: main.router.back }),
  KitchenEditDishes: ({ restaurantId }, main) => kdsEditDishesPage({ ...main, restaurantId, exit: main.router.back }),
  Kitchen: (_, main) => kitchenPage(main),
});
