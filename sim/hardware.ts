import type { WebSocket } from "ws";
import type { Host } from "./hosts/hostState.ts";
import type { RelayParties } from "./portal/party.ts";
import type { Device } from "./printers/device.ts";

/** A page with the program in it. */
export interface OpenPage {
  readonly socket: WebSocket;
  readonly host: Host;
  /** Under which push messages reach it. */
  token: string;
}

/** What is connected to the simulator. It stays when the world starts anew. */
export interface Hardware {
  /** By name: that of their paper. */
  readonly devices: Map<string, Device>;
  readonly pages: Set<OpenPage>;
  /** The takeaway portal's programs, once they have been started. */
  relayParties: RelayParties | undefined;
  /** Told when something has been printed. */
  readonly paperReaders: Set<() => void>;
}
export const newHardware = (): Hardware => ({
  devices: new Map(),
  pages: new Set(),
  relayParties: undefined,
  paperReaders: new Set(),
});
