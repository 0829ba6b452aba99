import type { Backend } from "../backend/backend.ts";
import { onCleanup } from "../core/environment.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { scopedTasks, startTask } from "../core/task.ts";
import type { Timer } from "../core/timer.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { tickEvery } from "../fennic/tickEvery.ts";
import { RestaurantId } from "../model/ids.ts";
import type { RestaurantPhoneCall } from "../model/orders/phoneCall.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";

/** Calls to the restaurants that nobody has taken yet. */
export interface PhoneCallsStore {
  readonly phoneCallsD: Dynamic<readonly RestaurantPhoneCall[]>;
  /** Takes the call for this terminal, then runs the effect; doesn't run it when somebody else was faster. */
  readonly claimPhoneCall: (call: RestaurantPhoneCall, effect: () => void) => void;
  /** The call being taken, as long as the effect runs: for the order that the effect opens. */
  readonly claimedPhoneCallD: Dynamic<RestaurantPhoneCall | undefined>;
  /** Asks for the calls now, without waiting for the answer. */
  readonly syncNow: (signal: AbortSignal) => Promise<void>;
  readonly restaurantNames: ReadonlyMap<RestaurantId, string>;
}

interface PhoneCallsStoreOptions {
  readonly backend: Pick<Backend, "claimPhoneCall" | "getUnclaimedRestaurantsPhoneCalls">;
  readonly device: Pick<MobileDevice, "pollingInterval">;
  readonly staffInfo: Pick<StaffInfo, "isOrderManager" | "restaurants">;
  readonly timer: Timer;
}

const emptyPhoneCallsStore: PhoneCallsStore = {
  phoneCallsD: constDyn([]),
  claimPhoneCall: () => {},
  claimedPhoneCallD: constDyn(undefined),
  syncNow: async () => {},
  restaurantNames: new SortedMap(RestaurantId),
};

export function newPhoneCallsStore({ backend, device, staffInfo, timer }: PhoneCallsStoreOptions): PhoneCallsStore {
  const { isOrderManager, restaurants } = staffInfo;
  if (!isOrderManager || !restaurants.some((one) => one.vekCallerEnabled)) return emptyPhoneCallsStore;
  const restaurantIds = restaurants.map(({ id }) => id);
  const calls = newRootDynamic<readonly RestaurantPhoneCall[]>([]);
  const claimed = newRootDynamic<RestaurantPhoneCall | undefined>(undefined);
  let isOver = false;
  onCleanup(() => (isOver = true));

  const startPoll = scopedTasks();
  const poll = (): void =>
    startPoll(async (signal) => {
      const answer = await backend.getUnclaimedRestaurantsPhoneCalls({ restaurantIds }, signal);
      if (answer.ok) calls.set(answer.value);
    });
  subscribeEvent(poll, tickEvery(timer, device.pollingInterval * 1000));
  poll();

  return {
    phoneCallsD: calls.dynamic,
    claimPhoneCall: (call, effect) =>
      startTask(async (signal) => {
        const { phoneNumber, restaurantId } = call;
        const answer = await backend.claimPhoneCall({ phoneNumber, restaurantId }, signal);
        if (isOver) return;
        poll(); // its banner goes, also when a colleague was faster
        if (!answer.ok) return;
        claimed.set(call);
        try {
          effect();
        } finally {
          claimed.set(undefined);
        }
      }),
    claimedPhoneCallD: claimed.dynamic,
    syncNow: async () => poll(),
    restaurantNames: new SortedMap(
      RestaurantId,
      restaurants.map(({ id, name }) => [id, name] as const),
    ),
  };
}
