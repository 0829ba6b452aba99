/*
 * Decides whether the page gets a simulated host and which one, then fills `hostGlobals` and some
 * browser globals to match. Everything installed shares a single `HostLink`, and so one state and
 * one connection. Desktop gets its bridges and raw sockets, desktop and browser get notifications
 * and web services, and the remaining hosts get a phone app with bridge and plugins.
 */
import { hostGlobals } from "../../../src/device/hostGlobals.ts";
import { installSocketShim } from "../../../src/device/socketShim.ts";
import { hosts } from "../hostState.ts";
import type { HostState } from "../hostState.ts";
import { desktopBridge } from "./desktop.ts";
import { iosRegistry } from "./iosRegistry.ts";
import { askSimulator, HostLink } from "./link.ts";
import { startPhoneApp } from "./phoneApp.ts";
import { liveOrdersClient } from "./liveOrders.ts";
import { phoneBridge } from "./phoneBridge.ts";
import { phonePlugins } from "./phonePlugins.ts";
import { socketApi } from "./sockets.ts";
import { simulateNotifications, simulatePushWorker, simulateWebServices } from "./webServices.ts";
import { webSocketBridge } from "./webSockets.ts";

/** Puts into the page what its host would bring. */
function installHost(state: HostState): void {
  const wanted = new URLSearchParams(location.search).get("host");
  // A missing or unknown name in the address means the desktop.
  const host = hosts.find((name) => name === wanted) ?? "desktop";
  const link = new HostLink(host, state);
  if (host === "desktop") {
    hostGlobals.desktopBridge = desktopBridge(link);
    hostGlobals.SocketAPI = socketApi;
    hostGlobals.webSocketBridge = webSocketBridge();
    hostGlobals.TakeawayLiveOrders = liveOrdersClient(link, (order) => askSimulator("confirmed-live-order", order));
  }
  if (host === "desktop" || host === "browser") {
    simulateNotifications(link);
    simulateWebServices(link);
    if (host === "browser") simulatePushWorker(link);
    // Tells a reload from a first visit: only a reload in the browser takes up a waiting upgrade,
    // so only then is the flag cleared.
    const isReload = performance
      .getEntriesByType("navigation")
      .some((load) => "type" in load && load.type === "reload");
    if (host === "browser" && isReload && state.isUpgradeReady) link.change({ isUpgradeReady: false }); // it is the newer one
    return;
  }
  // Bridge and plugins must get the same app, since it holds whether the page is in front and
  // which sound is playing.
  const app = startPhoneApp(link, askSimulator);
  hostGlobals.phoneBridge = phoneBridge(link, app);
  hostGlobals.phonePlugins = phonePlugins(link, app, host);
  installSocketShim(socketApi); // gives a page the socket that phones have
  if (host === "ios") hostGlobals.pluginRegistry = iosRegistry(link, app);
}

// Frames and the simulator's own pages have no host.
const { simulatedHost } = globalThis as { readonly simulatedHost?: HostState };
if (simulatedHost && window === window.top && !location.pathname.startsWith("/simulator")) installHost(simulatedHost);
