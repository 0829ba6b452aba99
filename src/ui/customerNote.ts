import { el } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { scrollable } from "./attributes.ts";
import { iconNote } from "./icons.ts";
import { multilineText } from "./textLines.ts";
import { titledCardBlock } from "./titledCardBlock.ts";

/** What a customer asks for. It stays in sight while the page above it scrolls, if it is a direct child of that page. */
export const customerNote = (title: string, note: string): void =>
  el("div", [withClass("customer-note"), scrollable], () =>
    titledCardBlock(iconNote, title, () => multilineText(note)),
  );
