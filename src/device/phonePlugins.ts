import type { Json } from "../core/schema.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { PhonePlugins } from "./hostGlobals.ts";
import { callNative } from "./nativePlugin.ts";

/** The plugins that both phone apps bring. */
export function phonePlugins(): PhonePlugins {
  if (hostGlobals.phonePlugins === undefined) throw new Error("The phone's plugins are missing");
  return hostGlobals.phonePlugins;
}

/** A call of the app's own native service whose answer nobody needs. */
export const tellNative = (action: string, ...args: readonly Json[]): void =>
  void callNative("VEK", action, args).catch(() => {});
