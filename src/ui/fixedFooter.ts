import { el } from "../fennic/dom/builder.ts";
import { dynAttrUnless, withClass, withClassWhen } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { container } from "./elements.ts";

/** Spread from the start to the end, or all at the end. */
type FooterActionsLayout = "SpaceBetween" | "AlignEnd";
export const alwaysTrue = constDyn(true);

/** A bar with a page's actions at the lower edge of the window. */
export const fixedFooter = <T>(visible: Dynamic<boolean>, layout: FooterActionsLayout, body: () => T): T =>
  el("footer", [withClass("footer-fixed"), dynAttrUnless(visible, "style", "display: none")], () =>
    container(() =>
      el(
        "div",
        [withClass("footer-fixed__actions"), withClassWhen(layout === "AlignEnd", "footer-fixed__actions--end")],
        body,
      ),
    ),
  );

/** Takes the place of a missing action, so that the others keep theirs. */
export const filler = (): void => el("div", [withClass("filler")]);
