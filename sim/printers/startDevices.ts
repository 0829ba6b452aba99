import { errorText } from "../../src/core/errorText.ts";
import type { World } from "../world.ts";
import { escPosPrinters, startEscPosPrinter } from "./escPosPrinters.ts";
import type { EscPosPrinter } from "./escPosPrinters.ts";

/** Opens the devices at the ports that are meant for them. A port in use, perhaps by a second simulator, is reported. */
export async function startDevices(world: World): Promise<void> {
  for (const name of Object.keys(escPosPrinters) as readonly EscPosPrinter[]) {
    const { title, port } = escPosPrinters[name];
    try {
      await startEscPosPrinter(world, name, port);
    } catch (error) {
      const device = await startEscPosPrinter(world, name);
      const reason = errorText(error);
      console.warn(`  The simulated printer ${title} listens on port ${device.port}: ${reason}`);
    }
  }
}
