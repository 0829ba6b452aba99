import { dynText, el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attr, dynAttr, dynClasses, withClass } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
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

const following = (status: Dynamic<Status>, prefix = ""): Prop =>
  dynClasses(status.map((now) => [prefix + statusClass(now)]));
const picture = (title: Dynamic<string>): readonly Prop[] => [attr("role", "img"), dynAttr("title", title)];

/** A coloured dot; its meaning stands in the title. */
export const statusBadge = (status: Dynamic<Status>, title: Dynamic<string>): void =>
  el("span", [withClass("status"), following(status), ...picture(title)]);

const statusWithText = (status: Dynamic<Status>, text: Dynamic<string>): void =>
  el("span", [withClass("status"), following(status)], () =>
    el("span", [withClass("status__text")], () => dynText(text)),
  );
export const staticStatusWithText = (status: Status, text: string): void =>
  statusWithText(constDyn(status), constDyn(text));

export const textOnlyStatus = (status: Dynamic<Status>, text: Dynamic<string>): void =>
  el("span", [withClass("status status--text-only"), following(status)], () => dynText(text));

/** The kind's icon in white on its colour. */
const statusIcon = (status: Dynamic<Status>, title: Dynamic<string>): void =>
  el("span", [withClass("icon-status"), following(status, "icon-"), ...picture(title)], () =>
    iconWith(
      [withClass("md-14")],
      status.map((now) => kinds[now].icon),
    ),
  );
export const staticStatusIcon = (status: Status, title: string): void => statusIcon(constDyn(status), constDyn(title));
