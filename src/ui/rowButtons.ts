import { dynAttr, withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { translateText } from "../i18n/texts.ts";
import { fieldIdOf, runAction, withFieldId } from "./action.ts";
import type { Action } from "./action.ts";
import { mdcButtonWithEvent } from "./buttons.ts";
import { iconWith } from "./icon.ts";
import { iconExpandLess, iconExpandMore } from "./icons.ts";

/** Keeps a click from the row around it. */
export function keepFromRow(event: Event): void {
  event.stopPropagation();
  event.preventDefault(); // browsers follow a link around a button, whoever has heard the click
}
/** What a button does that stands in a row which can be touched itself. */
export const insideRow = (action: Action): Action<MouseEvent> =>
  withFieldId(fieldIdOf(action), (event: MouseEvent) => {
    keepFromRow(event);
    runAction(action, undefined);
  });

/** The arrow at the end of a row that shows or hides what belongs to it. */
export function expandButton(isExpanded: Dynamic<boolean>, toggle: () => void): void {
  const name = isExpanded.map((isOpen) => translateText(isOpen ? "generic.hide" : "generic.more"));
  const props = [dynAttr("title", name), dynAttr("aria-expanded", isExpanded.map(String))];
  const arrow = isExpanded.map((isOpen) => (isOpen ? iconExpandLess : iconExpandMore));
  mdcButtonWithEvent(insideRow(toggle), { props }, () => iconWith([withClass("u-va-middle-extra")], arrow));
}
