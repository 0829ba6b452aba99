/*
 * Plays the takeaway portal for the program: it keeps a status for each restaurant, reports
 * changed orders and passes on confirmations. Calls from the program only store what they bring
 * and then, like each `State` message, run `goOn`, which derives everything else from tokens,
 * network and host state. `init` comes first, since it forgets the statuses, reports and tokens of
 * an earlier run.
 */
import { isObject } from "../../../src/core/schema.ts";
import type { Json, JsonObject } from "../../../src/core/schema.ts";
import type { LiveOrdersClient, LiveOrdersListener } from "../../../src/device/hostGlobals.ts";
import type { ConfirmedLiveOrder } from "../hostState.ts";
import type { HostLink } from "./link.ts";

type Status = "LoginWaiting" | "Connected" | "ReconnectWaiting" | "Stopped";

/** The takeaway portal's own script. The orders and whether the portal can be reached come with the host's state. */
export function liveOrdersClient(link: HostLink, confirm: (order: ConfirmedLiveOrder) => Promise<unknown>) {
  const statuses = new Map<string, Status>();
  /** What each restaurant's orders were when they were last reported. */
  const reported = new Map<string, string>();
  // Orders whose confirmation is under way.
  const confirming = new Set<number>();
  let listener: LiveOrdersListener | undefined;
  let tokens: { [restaurant: string]: Json } = {};
  let toConfirm: readonly ConfirmedLiveOrder[] = [];
  let isOnline = true;

  const ordersOf = (id: string) => link.state.liveOrders.filter(({ restaurantId }) => String(restaurantId) === id);
  function show(id: string, status: Status): void {
    if (statuses.get(id) === status) return;
    // Stored before the listener hears of it, so that a call it makes back into this client meets
    // the new status.
    statuses.set(id, status);
    const isKnown = status === "Connected" || status === "ReconnectWaiting";
    const portalsOwn = {
      takeawayRestaurantId: isKnown ? `R${id}` : "",
      takeawayRestaurantName: isKnown ? "Portal" : "",
    };
    listener?.onConnectionStatusChanged(id, { status, ...portalsOwn });
  }
  function report(id: string): void {
    const orders = ordersOf(id);
    const text = JSON.stringify(orders);
    // A restaurant without orders counts as already reported, so a first `[]` is silent. After one
    // order has been reported, `[]` differs from the stored text and is passed on.
    if (text === (reported.get(id) ?? "[]")) return;
    reported.set(id, text);
    listener?.onOrdersUpdated(id, { restaurant: { id: `R${id}` }, orders });
  }
  async function confirmOrder(order: ConfirmedLiveOrder): Promise<void> {
    // `goOn` runs with each `State` message, so without this check an order would be sent again
    // while its first request is still running. Once that has ended, a later `goOn` may send it
    // again if it is still open and still listed.
    if (confirming.has(order.orderId)) return;
    confirming.add(order.orderId);
    try {
      await confirm(order);
    } finally {
      confirming.delete(order.orderId);
    }
  }
  /** Does whatever the portal, the network and the program allow now. */
  function goOn(): void {
    for (const [id, status] of statuses) {
      if (status === "Stopped") continue;
      if (tokens[id] === undefined) show(id, "LoginWaiting");
      else show(id, isOnline && link.state.isPortalReachable ? "Connected" : "ReconnectWaiting");
      // Read anew, because `status` is the value from before `show`. Orders are reported and
      // confirmed only while connected.
      if (statuses.get(id) !== "Connected") continue;
      report(id);
      const open = ordersOf(id).map((order) => order.id);
      for (const order of toConfirm) if (open.includes(order.orderId)) void confirmOrder(order);
    }
  }
  link.on("State", goOn);

  return {
    setEventListener: (given) => void (listener = given),
    async init(_, storedTokens) {
      statuses.clear();
      reported.clear();
      toConfirm = [];
      tokens = {};
      const stored = await storedTokens;
      if (isObject(stored)) tokens = { ...stored };
    },
    setRestaurantSettings(settings) {
      const wanted = settings as { readonly [id: string]: JsonObject };
      // A restaurant that is missing from the new settings stops just like a disabled one.
      for (const id of statuses.keys()) if (!wanted[id]?.["enabled"]) show(id, "Stopped");
      for (const [id, { enabled }] of Object.entries(wanted)) {
        // Only a new or stopped restaurant is started. One that is running keeps its status, so
        // sending the same settings again doesn't break its connection. With a token it begins at
        // `ReconnectWaiting`, and `goOn` below makes that `Connected` in the same call if the
        // portal can be reached.
        if (enabled && (statuses.get(id) ?? "Stopped") === "Stopped") {
          show(id, tokens[id] === undefined ? "LoginWaiting" : "ReconnectWaiting");
        }
      }
      goOn();
    },
    setInternetConnectionAvailable(isAvailable) {
      isOnline = isAvailable;
      goOn();
    },
    setOrdersToConfirm(orders) {
      toConfirm = orders as unknown as readonly ConfirmedLiveOrder[];
      goOn();
    },
    login(id) {
      // A new object each time, so the tokens the listener received earlier don't change under it.
      tokens = { ...tokens, [id]: `portal-token-${Math.random().toString(36).slice(2)}` };
      listener?.onStoredTokensChanged(tokens);
      goOn();
    },
  } satisfies LiveOrdersClient;
}
