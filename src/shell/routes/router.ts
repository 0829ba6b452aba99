import { onCleanup } from "../../core/environment.ts";
import { decodeJsonTextMaybe, writeJsonText } from "../../core/jsonText.ts";
import { bool, decode, equal, optional, record, string } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { readHash } from "./routeAddress.ts";
import type { RouteCodec } from "./routeAddress.ts";

/** Lateral screens show the drawer's button, the others lead back to where they were opened. */
type NavigationKind = "Forward" | "Replace" | "Lateral";

/** Each navigation builds the new screen before it returns. */
export interface Router<R> {
  readonly navigateForward: (route: R) => void;
  readonly navigateReplace: (route: R) => void;
  readonly navigateLateral: (route: R) => void;
  /** Ends what the present screen was for: back leads to where that was opened. */
  readonly navigateOnFrom: (route: R) => void;
  readonly navigate: (kind: NavigationKind, route: R) => void;
  readonly back: () => void;
  /** Changes at each navigation, also when it leads to an equal route. */
  readonly currentRoute: Dynamic<R>;
  /** Where the last forward or lateral navigation started. Going back doesn't change it. */
  readonly parentRoute: Dynamic<R>;
  readonly shouldDisplayBackButton: Dynamic<boolean>;
}

/** What the history keeps with each of our entries. */
const entryState = record({ isLateralNavigation: bool });

function readEntryState(): { readonly isLateralNavigation: boolean } | undefined {
  const state = decode(entryState, window.history.state as Json);
  return state.ok ? state.value : undefined;
}

/** The hash of the page that the last push left. It outlives a reload of the tab, where the tab may store anything. */
function newParentHash() {
  const key = "parentHash";
  let hash = window.location.hash.slice(1);
  const keep = (): void => {
    try {
      sessionStorage.setItem(key, writeJsonText(string, hash));
    } catch (error) {
      console.error(error);
    }
  };
  try {
    const stored = sessionStorage.getItem(key);
    if (stored === null) keep();
    else hash = decodeJsonTextMaybe(string, stored) ?? hash;
  } catch (error) {
    console.error(error);
  }
  return {
    read: (): string => hash,
    /** Takes the present page's. */
    write(): void {
      hash = window.location.hash.slice(1);
      keep();
    },
  };
}

/** Keeps the current screen in the page's history and address, until the scope of the running build ends. */
export function makeRouter<R extends {}>({ schema, toURL, fromURL }: RouteCodec<R>, initialRoute: R): Router<R> {
  const routeEntry = record({ isLateralNavigation: bool, route: schema });
  const seenFromBrowser = record({
    decodedState: optional(entryState),
    hash: string,
    route: schema,
    serializedRoute: string,
  });
  const current = newRef({ route: initialRoute, isLateralNavigation: false });
  const parent = newRef(initialRoute);
  const parentHash = newParentHash();
  /** What the entry below the present one shows, if that is known. */
  let below: R | undefined;
  const isInitial = (route: R): boolean => equal(schema, route, initialRoute);

  function takeParent(): void {
    const route = fromURL(parentHash.read());
    if (route !== undefined) parent.write(route);
  }

  function push(route: R, isLateralNavigation: boolean): void {
    const entry = { route, isLateralNavigation };
    below = current.read().route;
    parentHash.write();
    window.history.pushState({ isLateralNavigation }, "", `#${toURL(route)}`);
    console.log(`ROUTER: goto: ${routeEntry.show(entry)}`);
    current.write(entry); // builds the screen, which may navigate on from here
    window.scrollTo(0, 0);
    takeParent();
  }

  function replaceEntry(route: R, isLateralNavigation: boolean): void {
    window.history.replaceState({ isLateralNavigation }, "", `#${toURL(route)}`);
  }

  function replace(route: R, isLateralNavigation: boolean): void {
    const entry = { route, isLateralNavigation };
    replaceEntry(route, isLateralNavigation);
    console.log(`ROUTER: goto': ${routeEntry.show(entry)}`);
    current.write(entry);
    window.scrollTo(0, 0);
  }

  /** Follows the address. An entry that isn't ours becomes so, with the initial route below it when the page starts there. */
  function updateFromBrowser(lateralByDefault: boolean, isStart: boolean): void {
    const route = readHash(fromURL) ?? initialRoute;
    const decodedState = readEntryState();
    const hash = window.location.hash.slice(1);
    const seen = seenFromBrowser.show({ decodedState, hash, route, serializedRoute: toURL(route) });
    console.log(`ROUTER: updateFromBrowser: ${seen}`);
    if (decodedState === undefined && isStart && !isInitial(route)) {
      replaceEntry(initialRoute, lateralByDefault);
      return push(route, false);
    }
    const isLateralNavigation = decodedState?.isLateralNavigation ?? lateralByDefault;
    below = decodedState === undefined && !isStart ? current.read().route : undefined; // a link adds an entry
    if (decodedState === undefined) replaceEntry(route, isLateralNavigation);
    current.write({ route, isLateralNavigation });
  }

  takeParent();
  updateFromBrowser(true, true);
  const follow = (): void => updateFromBrowser(false, false);
  window.addEventListener("popstate", follow);
  onCleanup(() => window.removeEventListener("popstate", follow));

  const navigateForward = (route: R): void => push(route, isInitial(route));
  const navigateReplace = (route: R): void => replace(route, current.read().isLateralNavigation);
  const navigateLateral = (route: R): void => push(route, true);
  const byKind = { Forward: navigateForward, Replace: navigateReplace, Lateral: navigateLateral };
  return {
    navigateForward,
    navigateReplace,
    navigateLateral,
    navigateOnFrom(route) {
      if (below !== undefined && equal(schema, route, below)) window.history.back();
      else replace(route, false);
    },
    navigate: (kind, route) => byKind[kind](route),
    back: () => window.history.back(),
    currentRoute: current.dynamic.map(({ route }) => route),
    parentRoute: parent.dynamic,
    shouldDisplayBackButton: current.dynamic.map(({ isLateralNavigation }) => !isLateralNavigation),
  };
}
