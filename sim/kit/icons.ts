/*
 * Draws the icons, the logo and the illustrations. The list of icons is taken from the icon module
 * itself, so an icon added there appears here without a change.
 */
import { el, text } from "../../src/fennic/dom/builder.ts";
import { attr, withClass } from "../../src/fennic/dom/props.ts";
import { section } from "../../src/ui/elements.ts";
import { icon, iconWith } from "../../src/ui/icon.ts";
import * as icons from "../../src/ui/icons.ts";
import {
  illustrationAllHandled,
  illustrationKitchenEmpty,
  illustrationNoServingPoints,
  productLogo,
} from "../../src/ui/illustrations.ts";
import type { Demos } from "./page.ts";

/**
 * The module's namespace may also hold functions or plain values; only objects are kept, and the
 * guard tells the type checker that these are icons.
 */
const all = Object.entries(icons).filter((entry): entry is [string, icons.Icon] => typeof entry[1] === "object");
const row = attr("style", "display: flex; flex-wrap: wrap; gap: 1rem");

export const demos: Demos = {
  "All icons": () =>
    section([withClass("u-base-padding")], () =>
      el("div", [row], () =>
        all.forEach(([name, shown]) =>
          el("div", [attr("style", "width: 9rem; font-size: 0.875rem; overflow-wrap: anywhere")], () => {
            el("div", [attr("style", "height: 24px; width: 24px")], () => icon(shown));
            // Removes only the first "icon", so iconPrint is labelled "Print".
            text(name.replace("icon", ""));
          }),
        ),
      ),
    ),
  Sizes: () =>
    section([withClass("u-base-padding")], () =>
      ["md-14", "md-18", "", "md-36"].forEach((size) => iconWith([withClass(size)], icons.iconPrint)),
    ),
  Logo: () =>
    el("div", [attr("style", "background: var(--bar); color: #fff; padding: 1rem")], () =>
      el("div", [attr("style", "width: 150px; height: 30px")], productLogo),
    ),
  Illustrations: () =>
    el("div", [row], () =>
      [illustrationAllHandled, illustrationKitchenEmpty, illustrationNoServingPoints].forEach((picture) =>
        el("div", [withClass("empty-message__icon-halo")], () =>
          el("div", [withClass("empty-message__icon-container")], picture),
        ),
      ),
    ),
};
