import { onCleanup } from "../../core/environment.ts";
import { readHash, splitUrlPathParams } from "../routes/routeAddress.ts";

/** The code of a login link "#Login?authCode=…", which leaves the address at once: the router logs and keeps addresses. */
export function takeLoginCode(): string | undefined {
  const params = readHash((address) => {
    const { path, params } = splitUrlPathParams(address);
    return path === "Login" ? params : undefined;
  });
  if (params) window.history.replaceState(window.history.state, "", window.location.href.split("#", 1)[0]);
  return params?.get("authCode");
}

/** A link that is opened where the login page is already only changes the address: until the scope ends that starts anew. */
export function followLoginLinks(): void {
  const follow = (): void => {
    if (window.location.hash.startsWith("#Login?")) window.location.reload();
  };
  window.addEventListener("popstate", follow);
  onCleanup(() => window.removeEventListener("popstate", follow));
}

/** Login links do nothing until the scope ends. Called before the router is made, it sees each address first. */
export function ignoreLoginLinks(): void {
  const drop = (): void => void takeLoginCode();
  drop();
  window.addEventListener("popstate", drop, { capture: true });
  onCleanup(() => window.removeEventListener("popstate", drop, { capture: true }));
}
