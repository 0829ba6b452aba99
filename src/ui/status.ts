import { dynText, el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attr, dynAttr, dynClasses, withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { iconWith } from "./icon.ts";
import { iconCheck, iconCheckCircle, iconClose, iconPause, iconPlayArrow, iconStop } from "./icons.ts";
import type { Icon } from "./icons.ts";

const kinds = {
  StatusSuccess: { class: "status--success", icon: iconCheck },
  StatusProgress: { class: "status--progress", icon: iconPlayArrow },
  StatusWaiting: { class: "status--waiting", icon: iconPause },
  StatusError: { class: "status--error", icon: iconClose },
  StatusMuted: { class: "status--muted", icon: iconStop },
  StatusNeutral: { class: "status--neutral", icon: iconCheckCircle },
} as const satisfies { readonly [name: string]: { readonly class: string; readonly icon: Icon } };

/** How something stands, as a colour and an icon. */
export type Status = keyof typeof kinds;

export const statusClass = (status: Status): string => kinds[status].class;

const following = (status: Dynamic<Status>): Prop => dynClasses(status.map((now) => [statusClass(now)]));

/** A coloured dot; its meaning stands in the title. */
export const statusBadge = (status: Dynamic<Status>, title: Dynamic<string>): void =>
  el("span", [withClass("status"), following(status), attr("role", "img"), dynAttr("title", title)]);

export const staticStatusWithText = (status: Status, label: string): void =>
  el("span", [withClass(`status ${statusClass(status)}`)], () =>
    el("span", [withClass("status__text")], () => text(label)),
  );

export const textOnlyStatus = (status: Dynamic<Status>, label: Dynamic<string>): void =>
  el("span", [withClass("status status--text-only"), following(status)], () => dynText(label));

/** The kind's icon in white on its colour. */
export const staticStatusIcon = (status: Status, title: string): void =>
  el("span", [withClass(`icon-status icon-${statusClass(status)}`), attr("role", "img"), attr("title", title)], () =>
    iconWith([withClass("md-14")], kinds[status].icon),
  );
