/*
 * Starts the relay parties and then every simulated printer and register of the two device tables,
 * each at its own port. The devices are opened one after another, and one whose start fails is
 * tried again at a free port, with a warning that names it.
 */
import { errorText } from "../../src/core/errorText.ts";
import { startRelayParties } from "../portal/relayParties.ts";
import type { World } from "../world.ts";
import type { Device } from "./device.ts";
import { startElzabPrinter } from "./elzab.ts";
import { escPosPrinters, startEscPosPrinter } from "./escPosPrinters.ts";
import type { EscPosPrinter } from "./escPosPrinters.ts";
import { fiscalDevices } from "./fiscalMemory.ts";
import { startFiscalRegister } from "./fiscalRegister.ts";
import { startNovitusPrinter } from "./novitus.ts";
import { startPosnetPrinter } from "./posnet.ts";

type Start = (world: World, port: number) => Promise<Device>;

/** Opens the devices at the ports that are meant for them. A port in use, perhaps by a second simulator, is reported. */
export async function startDevices(world: World): Promise<void> {
  await startRelayParties(world);
  const receiptPrinters = (Object.keys(escPosPrinters) as readonly EscPosPrinter[]).map((name) => {
    // Brings the receipt printers to the signature of the others by fixing their name.
    const start: Start = (in_, port) => startEscPosPrinter(in_, name, port);
    return { ...escPosPrinters[name], start };
  });
  const devices: readonly { readonly title: string; readonly port: number; readonly start: Start }[] = [
    ...receiptPrinters,
    { ...fiscalDevices.posnet, start: startPosnetPrinter },
    { ...fiscalDevices.elzab, start: startElzabPrinter },
    { ...fiscalDevices.novitus, start: startNovitusPrinter },
    { ...fiscalDevices.fiscalRegister, start: startFiscalRegister },
  ];
  for (const { title, port, start } of devices) {
    try {
      await start(world, port);
    } catch (error) {
      // With port 0 the system picks a free one, which is why the message reads it from the
      // device. If this fails as well, the error reaches the caller.
      const device = await start(world, 0);
      const reason = errorText(error);
      console.warn(`  The simulated printer ${title} listens on port ${device.port}: ${reason}`);
    }
  }
}
