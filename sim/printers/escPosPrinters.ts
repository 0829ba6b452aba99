import type { World } from "../world.ts";
import { EscPosReader } from "./escPosReader.ts";
import { putOnPaper } from "./paper.ts";
import { TcpDevice } from "./tcpDevice.ts";

/** `port` 0: the system chooses one. `width`: characters a line. */
export const escPosPrinters = {
  kitchen: { title: "Kitchen", port: 9100, width: 48 },
  bar: { title: "Bar", port: 9101, width: 32 },
  bluetooth: { title: "Bluetooth", port: 0, width: 32 },
} as const;
export type EscPosPrinter = keyof typeof escPosPrinters;

/** Leads the account's printers that name a usual port to the one that the device really has. */
export function correctPorts(world: World): void {
  for (const [id, { info }] of world.printers.entries()) {
    if (info.tag !== "VoucherNetworkPrinter") continue;
    const name = (["kitchen", "bar"] as const).find((one) => escPosPrinters[one].port === info.port);
    const port = name && world.hardware.devices.get(name)?.port;
    if (port !== undefined && port !== info.port) world.printers.update(id, () => ({ info: { ...info, port } }));
  }
}

/** A receipt printer whose tickets appear in `world.paper`. Fails when the port is in use. */
export async function startEscPosPrinter(world: World, name: EscPosPrinter, port = 0): Promise<TcpDevice> {
  const reader = new EscPosReader(escPosPrinters[name].width, (ticket) => putOnPaper(world, name, ticket));
  const device = new TcpDevice(port, () => ({
    receive: (bytes) => reader.receive(bytes),
    end: () => reader.end(),
  }));
  await device.open();
  world.hardware.devices.set(name, device);
  correctPorts(world);
  return device;
}
