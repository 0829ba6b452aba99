import { startInBackground } from "../core/task.ts";
import type { MobileDevice, PushMessage } from "../device/mobileDevice.ts";
import { holdDyn } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { MainModeEnv, PushTokenState } from "./main/main.ts";

/** Push messages and their token, for as long as the page lives: each login session takes the token as it finds it. */
interface PushRegistration {
  readonly messageReceived: MainModeEnv["messageReceived"];
  readonly token: MainModeEnv["fcmToken"];
}
type PushDevice = Pick<MobileDevice, "onPushNotification" | "onResume" | "onTokenRefresh" | "registerPushToken">;

export function registerPushMessages(device: PushDevice): PushRegistration {
  const tokens = newRootEvent<string | undefined>();
  const messages = newRootEvent<PushMessage>();
  const token = holdDyn<PushTokenState>(
    { tag: "NoToken" },
    tokens.event.map((contents) => ({ tag: "Token", contents })),
  );
  device.onPushNotification(messages.fire);
  device.onTokenRefresh(tokens.fire);
  // A host without push messages, or a user who refuses them, is no fault of the program.
  const register = (): void => startInBackground(async (signal) => tokens.fire(await device.registerPushToken(signal)));
  register();
  device.onResume(() => {
    if (token.read().tag === "NoToken") register(); // people allow them in the phone's settings, and come back
  });
  return { messageReceived: messages.event, token };
}
