import { errorText } from "../core/errorText.ts";
import type { Json } from "../core/schema.ts";
import { hostGlobals } from "./hostGlobals.ts";

function bridge(): NonNullable<typeof hostGlobals.phoneBridge> {
  if (hostGlobals.phoneBridge === undefined) throw new Error("The phone bridge is missing");
  return hostGlobals.phoneBridge;
}

/** One call of a native service; fails with the host's text. */
export const callNative = (service: string, action: string, args: readonly Json[] = []): Promise<unknown> =>
  new Promise((resolve, reject) => {
    bridge().call(service, action, args, resolve, (error) => reject(new Error(errorText(error))));
  });

/** The same for an action that succeeds again and again; its failures are ignored. */
export function listenNative(
  service: string,
  action: string,
  args: readonly Json[],
  handler: (value: unknown) => void,
): void {
  bridge().call(service, action, args, handler, () => {});
}

/** The native plugin of the iOS app, which serves what the bridge doesn't; absent elsewhere. */
export const vekNative = () =>
  hostGlobals.pluginRegistry?.getPlatform() === "ios" ? hostGlobals.pluginRegistry.plugins.VekNative : undefined;
