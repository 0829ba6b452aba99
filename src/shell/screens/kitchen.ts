import { comingLater, screens } from "./screenRows.ts";

export const rows = screens({
  KdsSettings: comingLater,
  KdsDisplaySettings: comingLater,
  KitchenEditDishes: comingLater,
  Kitchen: comingLater,
});
