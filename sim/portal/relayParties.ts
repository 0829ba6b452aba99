/*
 * Plays the three outside programs that a terminal's relay talks to over WebSockets. What they
 * hear goes into their `received` lists and into the world's report, except for signs of life. The
 * relay service wants a login before it takes anything else, while the other two confirm orders at
 * once. Creating the set stores it in the world; connections come only when the parties are
 * started on their ports.
 */
import { errorText } from "../../src/core/errorText.ts";
import { decodeJsonTextMaybe } from "../../src/core/jsonText.ts";
import { array, record, string } from "../../src/core/schema.ts";
import { callerOfToken } from "../tokens.ts";
import { report } from "../world.ts";
import type { World } from "../world.ts";
import { Party } from "./party.ts";
import type { RelayParties } from "./party.ts";

export const partyNames = { relayService: "Relay service", gateway: "Portal gateway", terminalApp: "T-Connect" };

const heartbeat = "2:::";
const authentication = record({
  tconnectIds: array(string),
  authToken: string,
  securityPolicy: string,
  locale: string,
  appVersion: string,
});

function newRelayService(world: World): Party {
  // Holds the connections that have logged in. A new connection has to log in again, and the weak
  // set lets go of closed ones by itself.
  const known = new WeakSet<object>();
  const party: Party = new Party((text, socket) => {
    // Comes before the login check, so a ping is answered on any connection and never recorded.
    if (text === "ping") return socket.send('{"source":"Moraine","targets":[],"payload":null}');
    if (known.has(socket)) return hear(text);
    const who = decodeJsonTextMaybe(authentication, text);
    const caller = who && callerOfToken(world, who.authToken);
    if (!caller) return socket.close(4401, "Nobody is logged in");
    known.add(socket);
    hear(`${caller.staff.name} for ${who.tconnectIds.join(", ") || "no restaurant"}`);
  });
  function hear(text: string): void {
    party.received.push(text);
    report(world, partyNames.relayService, text);
  }
  return party;
}

/** A program of the portal itself, which answers each order that it gets. */
function newPortalProgram(world: World, name: string): Party {
  const party: Party = new Party((text) => {
    if (text === heartbeat) return;
    party.received.push(text);
    report(world, name, text);
    // Only the first match is replaced, which is the name, so the rest of the order goes back
    // unchanged. `say` sends it on all open connections of the party.
    if (text.startsWith('5:::{"name":"order"')) party.say(text.replace('"order"', '"orderReceived"'));
  });
  return party;
}

export function newRelayParties(world: World): RelayParties {
  const parties = {
    relayService: newRelayService(world),
    gateway: newPortalProgram(world, partyNames.gateway),
    terminalApp: newPortalProgram(world, partyNames.terminalApp),
  };
  const life = setInterval(() => {
    parties.gateway.say(heartbeat);
    parties.terminalApp.say(heartbeat);
  }, 30_000);
  const close = (): void => {
    // Otherwise the interval would go on and keep the process running.
    clearInterval(life);
    for (const party of Object.values(parties)) party.stop();
  };
  return (world.hardware.relayParties = { ...parties, close });
}

/** Starts them where the terminal's settings look for them at first. */
export async function startRelayParties(world: World): Promise<void> {
  const { relayService, gateway, terminalApp } = newRelayParties(world);
  terminalApp.lookFor(12345);
  const listening = [
    [partyNames.relayService, relayService, 8442],
    [partyNames.gateway, gateway, 12346],
  ] as const;
  for (const [name, party, port] of listening) {
    // Each party has its own catch: a port in use costs a warning, and the next one still starts.
    try {
      await party.listen(port);
    } catch (error) {
      console.warn(`  The simulated ${name} is away: ${errorText(error)}`);
    }
  }
}
