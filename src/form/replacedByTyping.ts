import type { Prop } from "../fennic/dom/builder.ts";
import { onDomEvent } from "../fennic/dom/props.ts";

/** What stands in the field gives way to what is typed next; another touch places the cursor. */
export const replacedByTyping: Prop = (element) => {
  const input = element as HTMLInputElement;
  let isNew = false;
  onDomEvent("focus", () => {
    isNew = true;
    input.select();
  })(input);
  onDomEvent("click", () => {
    if (isNew) input.select(); // the touch itself has taken the selection away
    isNew = false;
  })(input);
};
