/*
 * Draws the menu from `navigationParts`, part by part: title, leading widget, entries and perhaps
 * a line below. Whether an entry is seen depends on the right to open its route and on its own
 * condition; titles and lines hang on the same values, so they come and go with their entries. A
 * click either runs the entry's own action or logs and passes the route to `select`. The mark
 * doesn't follow the click but the current route, or else the parent route.
 */
import { el, text } from "../../fennic/dom/builder.ts";
import { whenDyn, whenJustDyn } from "../../fennic/dom/dynWidget.ts";
import { dynAttrWhen, dynClassWhen, withClass } from "../../fennic/dom/props.ts";
import { combine, combineAll, constDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { dataFieldId, tabIndex } from "../../ui/attributes.ts";
import { listDivider } from "../../ui/elements.ts";
import { iconWith } from "../../ui/icon.ts";
import { iconExitToApp } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { actionLink, linkElement } from "../../ui/link.ts";
import { statusBadge } from "../../ui/status.ts";
import type { Status } from "../../ui/status.ts";
import type { Route } from "../routes/route.ts";
import { canAccessRoute, navigationItemForRoute } from "../routes/routeRules.ts";
import { navigationParts } from "./navigationItems.ts";
import type { NavigationEntry, NavigationEnv, NavigationPart } from "./navigationItems.ts";

export interface DrawerListEnv extends NavigationEnv {
  readonly currentRoute: Dynamic<Route>;
  /**
   * Asked only when the current route belongs to no item.
   */
  readonly parentRoute: Dynamic<Route>;
}
interface DrawerListActions {
  /**
   * The caller also closes a modal drawer here, so entries that open a screen have to go through
   * it.
   */
  readonly select: (route: Route) => void;
  /** Asks whether to end the program, where that is possible. */
  readonly openExitDialog: (() => void) | undefined;
}

interface EntryLink extends Pick<NavigationEntry, "label"> {
  readonly icon: Icon | Dynamic<Icon>;
  readonly isActive: Dynamic<boolean>;
  readonly run: () => void;
  readonly status: Dynamic<Status | undefined>;
}
function entryLink(item: string, { icon, label, isActive, run, status }: EntryLink): void {
  const props = [
    withClass("mdc-list-item navigation-item"),
    dynClassWhen(isActive, "mdc-list-item--activated"),
    dynAttrWhen(isActive, "aria-current", "page"),
    tabIndex(0),
    dataFieldId(`Navigation.${item}`),
  ];
  linkElement(actionLink(run), props, () => {
    iconWith([withClass("mdc-list-item__graphic navigation-item__icon")], icon);
    el("span", [withClass("mdc-list-item__text")], () => text(translateText(label)));
    // There is a badge only while the status is defined; undefined means no dot.
    whenJustDyn(status, (shown) =>
      el("span", [withClass("mdc-list-item__meta")], () =>
        statusBadge(shown, constDyn(translateText("generic.requiresAttention"))),
      ),
    );
  });
}
const never = constDyn(false);
const noStatus = constDyn(undefined);

/** The screens that this person may open, by area. */
export function drawerList(env: DrawerListEnv, { select, openExitDialog }: DrawerListActions): void {
  const { staffInfo, logAnalytics } = env;
  // An item without an entry, such as "Licenses", still counts as an answer: the parent isn't
  // asked then, and nothing is marked.
  const marked = combine(
    env.currentRoute,
    env.parentRoute,
    (current, parent) => navigationItemForRoute(current) ?? navigationItemForRoute(parent),
  );
  const navigationItemRoute = ({ route }: NavigationEntry): Route =>
    typeof route === "function" ? route(staffInfo.staffId) : route;
  // Without the right to the route the entry's own condition isn't even called. The right is
  // checked when the list is built, while the condition may change later.
  const isSeen = (entry: NavigationEntry): Dynamic<boolean> =>
    canAccessRoute(staffInfo, navigationItemRoute(entry)) ? (entry.isSeen?.(env) ?? constDyn(true)) : never;
  // Shows the widget while at least one entry of these parts is seen. Parts without entries give
  // an empty list and so show nothing.
  const whenAnySeen = (parts: readonly NavigationPart[], widget: () => void): void =>
    whenDyn(
      combineAll(parts.flatMap(({ entries }) => Object.values(entries).map(isSeen))).map((all) => all.includes(true)),
      widget,
    );

  function openEntry(item: string, entry: NavigationEntry): void {
    // Such an entry neither changes the screen nor writes the log line below; it does its own
    // logging.
    if (entry.run) return entry.run(env);
    // "AssignedTrips" is logged as "navigateto_assignedtrips", so renaming an item also changes
    // its log name.
    logAnalytics(`navigateto_${item.toLowerCase()}`);
    select(navigationItemRoute(entry));
  }
  // The wider type lets optional fields be read from parts that leave them out.
  const parts: readonly NavigationPart[] = navigationParts;
  parts.forEach((part, place) => {
    const { title, first, entries, line = 0 } = part;
    whenAnySeen([part], () => {
      if (title) el("h6", [withClass("mdc-list-group__subheader")], () => text(translateText(title)));
      first?.(env);
      for (const [item, entry] of Object.entries(entries)) {
        whenDyn(isSeen(entry), () =>
          entryLink(item, {
            label: entry.label,
            icon: typeof entry.icon === "function" ? entry.icon(env) : entry.icon,
            isActive: holdUniqDyn(marked.map((now) => now === item)),
            run: () => openEntry(item, entry),
            status: entry.status?.(env) ?? noStatus,
          }),
        );
      }
    });
    // Stands outside the block above, since a line for several parts is needed even if the last of
    // them is hidden. For the trips, at place 6 with `line` 2, the slice is 5 to 7: delivery jobs
    // and trips.
    if (line > 0) whenAnySeen(parts.slice(place + 1 - line, place + 1), listDivider);
  });
  if (openExitDialog) {
    const exit = { icon: iconExitToApp, label: "exitDialog.title", isActive: never, status: noStatus } as const;
    // Runs directly and not through `select`, so the drawer stays as it is. It shares the id of
    // Help but is never marked with it.
    entryLink("Help", { ...exit, run: openExitDialog });
  }
}
