import { el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";

export type AlertKind = "warning" | "error";

/** A notice in its place on a page or in a dialog. */
export const alertBox = (kind: AlertKind, message: string): void =>
  el("div", [withClass(`alert alert--${kind}`)], () => el("div", [withClass("alert-body")], () => text(message)));
