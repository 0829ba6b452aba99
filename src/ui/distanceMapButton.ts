import { text } from "../fennic/dom/builder.ts";
import { distanceText } from "../model/orders/orderTexts.ts";
import type { Action } from "./action.ts";
import { leadingIcon, mdcButton } from "./buttons.ts";
import { iconLocationOn } from "./icons.ts";

/** How far away an address lies, in metres; opens the map. */
export const distanceMapButton = (metres: number, open: Action): void =>
  mdcButton(open, { icons: leadingIcon(iconLocationOn) }, () => text(distanceText(metres)));
