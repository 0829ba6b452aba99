import { decodeJsonText } from "../../src/core/jsonText.ts";
import { int, number, record, unsafeDecode } from "../../src/core/schema.ts";
import type { JsonObject } from "../../src/core/schema.ts";
import { ExternalSourceName, RestaurantId } from "../../src/model/ids.ts";
import type { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import { command, jsonField, optionalNumberField, optionField, refuse, switchField, textField } from "../command.ts";
import { changeHosts } from "../hosts/hostPages.ts";
import { serveWebSockets } from "../hosts/webSocketShell.ts";
import { isOwnOrigin } from "../ownOrigin.ts";
import { partyNames } from "../portal/relayParties.ts";
import type { RelayParties } from "../portal/party.ts";
import { sampleRestaurantId } from "../sampleIds.ts";
import { RpcRefusal } from "../subject.ts";
import type { Reply, Subject, Visit } from "../subject.ts";
import type { World } from "../world.ts";
import { changeOrder } from "./orders.ts";
import { placeOrder, restaurantField } from "./placeOrder.ts";

const liveOrder = record({ id: int });
const confirmed = record({ restaurantId: RestaurantId, orderId: int, duration: number });

const byPortalId = (world: World, restaurantId: RestaurantId, id: number): OrderInfo | undefined =>
  world.orders
    .all()
    .find((order) => order.restaurantId === restaurantId && order.externalId?.externalId === String(id));

/** The portal learns that the restaurant has accepted an order, and counts it as settled. */
function confirmLiveOrder({ headers, body }: Visit, world: World): Reply {
  if (!isOwnOrigin(headers)) return { status: 403, json: { message: "Only for pages of this server" } };
  const request = decodeJsonText(confirmed, String(body));
  if (!request.ok) return { status: 400, json: { message: request.error } };
  const { restaurantId, orderId } = request.value;
  const order = byPortalId(world, restaurantId, orderId);
  if (order) changeOrder(world, order.id, { externalConfirmationStatus: "Delivered" });
  changeHosts(world, { liveOrders: world.hostState.liveOrders.filter(({ id }) => id !== orderId) });
  return { json: {} };
}

const partiesOf = ({ hardware }: World): RelayParties =>
  hardware.relayParties ?? refuse("The portal's programs don't run");
const parties = ["relayService", "gateway", "terminalApp"] as const;
const faults = ["falls silent", "speaks again", "loses its connections"] as const;

/** The takeaway portal: what its relay connects, and its live orders. */
export const takeaway: Subject = {
  sockets: { "/simulator/websockets": serveWebSockets },
  routes: { "/simulator/confirmed-live-order": confirmLiveOrder },

  answers: {
    getEnabledIntegrations: (_, { world }) => ({
      tag: "GetEnabledIntegrationsResponse",
      takeaway: world.hasTakeawayRelay,
    }),
  },
  services: {
    upsertTakeawayOrders({ restaurantId, orders }, { world, staff }) {
      if (!staff.restaurantIds.includes(restaurantId)) throw new RpcRefusal(3, "Restaurant not found");
      for (const { id } of orders.map((json) => unsafeDecode(liveOrder, json))) {
        if (byPortalId(world, restaurantId, id)) continue;
        const source = ExternalSourceName("Takeaway");
        placeOrder(world, {
          restaurantId,
          origin: { tag: "ExternalIntegration", externalOrderOrigin: "Takeaway", integratorName: "LiveOrders" },
          fields: {
            externalId: { displayId: `T-${id}`, externalId: String(id), source },
            externalConfirmationStatus: undefined, // until the portal has heard of it
          },
        });
      }
    },
  },

  commands: {
    placeLiveOrder: command(
      "The takeaway portal has a live order",
      { restaurant: restaurantField },
      (world, { restaurant: restaurantId = sampleRestaurantId }) => {
        const id = 700_000 + Math.floor(world.random() * 100_000);
        changeHosts(world, { liveOrders: [...world.hostState.liveOrders, { id, restaurantId }] });
        return `Order ${id} waits for a terminal that is logged in at the portal`;
      },
    ),
    reachPortal: command(
      "The portal's live orders can't be reached, or can again",
      { on: switchField(false) },
      (world, { on }) => {
        changeHosts(world, { isPortalReachable: on });
        return on ? "Terminals connect again" : "Terminals wait for it";
      },
    ),
    switchTakeawayRelay: command(
      "The account's portal relay is switched on or off",
      { on: switchField(false) },
      (world, { on }) => {
        world.hasTakeawayRelay = on;
        return `It is ${on ? "on" : "off"}: reload to see it. Restaurants with live orders don't use it`;
      },
    ),
    sendRelayOrder: command("The portal's gateway sends an order through the relay", {}, (world) => {
      const id = 1 + partiesOf(world).terminalApp.received.length;
      partiesOf(world).gateway.say(`5:::{"name":"order","args":[{"id":${id}}]}`);
      return `Order ${id}: T-Connect answers it`;
    }),
    sendRelayEnvelope: command(
      "The relay service sends something to the portal's programs",
      { to: optionField("both", ["TConnect", "Takeaway"]), payload: jsonField },
      (world, { to, payload }) => {
        const envelope: JsonObject = {
          source: "Moraine",
          targets: to ? [to] : ["TConnect", "Takeaway"],
          payload: payload?.json ?? { name: "hello", args: [] },
        };
        partiesOf(world).relayService.say(JSON.stringify(envelope));
        return "Sent";
      },
    ),
    disturbRelay: command(
      "One of the programs around the relay fails",
      {
        who: optionField("gateway", parties),
        fault: optionField("loses its connections", faults),
        code: optionalNumberField,
      },
      (world, { who = "gateway", fault = "loses its connections", code }) => {
        const party = partiesOf(world)[who];
        if (fault === "loses its connections") party.cut(code);
        else party.beSilent(fault === "falls silent");
        return `${partyNames[who]} ${fault}`;
      },
    ),
    nameTConnectRestaurants: command(
      "T-Connect knows other restaurants",
      { restaurants: textField("Bistro:aaa|Bar:bbb"), fails: switchField(false) },
      (world, { restaurants, fails }) => {
        changeHosts(world, { tconnectRestaurants: fails ? "fails" : { names: restaurants || undefined } });
        return fails ? "Reading them fails" : "Terminals ask when they start";
      },
    ),
  },
};
