import { el } from "../fennic/dom/builder.ts";
import { withClass, withClassWhen } from "../fennic/dom/props.ts";
import { scrollable } from "./attributes.ts";
import { iconNote } from "./icons.ts";
import { multilineText } from "./textLines.ts";
import { titledCardBlock } from "./titledCardBlock.ts";

/**
 * What a customer asks for. A pinned one stays in sight while the page above it scrolls, if it is a direct child of that
 * page.
 */
export const customerNote = (title: string, note: string, isPinned = true): void =>
  el("div", [withClass("customer-note"), withClassWhen(isPinned, "customer-note--pinned")], () =>
    el("div", [withClass("customer-note__text"), scrollable], () =>
      titledCardBlock(iconNote, title, () => multilineText(note)),
    ),
  );
