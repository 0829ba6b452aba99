import type { Backend } from "../../backend/backend.ts";
import type { Storage } from "../../core/storage.ts";
import { runLoggingFailure, scopedTasks } from "../../core/task.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { WkfAuth } from "../../model/fiscal/fiscalConnection.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { userItems } from "../../model/storedItems.ts";

interface WkfConfigurationEnv {
  /** Names this terminal to the register. */
  readonly sessionId: string;
  readonly backend: Pick<Backend, "getWkfConfig">;
  readonly userStorage: Storage;
  readonly staffInfo: Pick<StaffInfo, "isOrderManager" | "restaurants">;
  readonly fiscalizationEnabled: boolean;
}

async function fetchWkfConfig(
  { sessionId, backend, staffInfo }: WkfConfigurationEnv,
  auth: Ref<WkfAuth | undefined>,
  signal: AbortSignal,
): Promise<void> {
  const answer = await backend.getWkfConfig({ restaurantIds: staffInfo.restaurants.map(({ id }) => id) }, signal);
  if (!answer.ok) throw new Error(`Failed to fetch wkf configuration: ${answer.error}`);
  auth.write({ ...answer.value, vendorDeviceId: sessionId });
}

/**
 * What a virtual cash register accepts this terminal by; only order managers get it. The last known value counts until the
 * backend has answered.
 */
export function wkfAuthConfiguration(env: WkfConfigurationEnv): Dynamic<WkfAuth | undefined> {
  if (!env.staffInfo.isOrderManager || !env.fiscalizationEnabled) return constDyn(undefined);
  const auth = persistentRef(userItems["wkf:configuration"], env.userStorage);
  scopedTasks()((signal) => runLoggingFailure((running) => fetchWkfConfig(env, auth, running), signal));
  return auth.dynamic;
}
