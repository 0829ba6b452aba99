import type { Dynamic } from "../fennic/dynamic.ts";
import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { bindMdcProgress, material, withMdcComponent } from "../fennic/dom/materialComponent.ts";
import { attrs, withClass } from "../fennic/dom/props.ts";
import { translateText } from "../i18n/texts.ts";

const progress = (props: readonly Prop[]): void =>
  el("div", [attrs({ role: "progressbar", "aria-label": translateText("spoken.progress") }), ...props], () => {
    el("div", [withClass("mdc-linear-progress__buffering-dots")]);
    el("div", [withClass("mdc-linear-progress__buffer")]);
    for (const bar of ["primary", "secondary"]) {
      el("div", [withClass(`mdc-linear-progress__bar mdc-linear-progress__${bar}-bar`)], () =>
        el("span", [withClass("mdc-linear-progress__bar-inner")]),
      );
    }
  });

/** How far something has come, from 0 to 1. */
export const mdcProgressBar = (done: Dynamic<number>): void =>
  progress([
    withMdcComponent(material.MDCLinearProgress, (bar) => bindMdcProgress(bar, done)),
    withClass("mdc-linear-progress"),
  ]);
export const mdcIndeterminateProgress = (): void =>
  progress([withClass("mdc-linear-progress mdc-linear-progress--indeterminate")]);
