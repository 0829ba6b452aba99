import type { Backend } from "../../backend/backend.ts";
import type { Storage } from "../../core/storage.ts";
import type { AppConfig } from "../../device/appConfig.ts";
import type { MobileDevice, PushMessage } from "../../device/mobileDevice.ts";
import type { Session } from "../../features/session.ts";
import type { TakeawayIntegration } from "../../features/takeaway/integrationRecord.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Event, RootEvent } from "../../fennic/event.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import type { AllOwedWork } from "../../stores/owedWork.ts";
import type { Message } from "../../ui/messageBox.ts";
import type { Status } from "../../ui/status.ts";
import type { Route } from "../routes/route.ts";
import type { Router } from "../routes/router.ts";

/** `NoToken` until the device has answered; a host without push messages answers without a token. */
export type PushTokenState =
  | { readonly tag: "NoToken" }
  | { readonly tag: "Token"; readonly contents: string | undefined };

/** What the main mode starts with, once somebody has logged in. */
export interface MainModeEnv {
  readonly staffInfo: StaffInfo;
  readonly backend: Backend;
  readonly device: MobileDevice;
  /** Shared by everybody who uses this device. */
  readonly globalStorage: Storage;
  readonly userStorage: Storage;
  readonly owedWork: AllOwedWork;
  readonly messageReceived: Event<PushMessage>;
  readonly fcmToken: Dynamic<PushTokenState>;
  readonly openMessageBox: (message: Message) => void;
  readonly embedMapApiKey: string;
  readonly config: AppConfig;
  readonly deviceId: string;
  readonly backendUrl: string;
  readonly authToken: string;
  readonly sessionId: string;
}

/** Everything that a session has, from which each screen's row takes its record; the labels here are the shell's own. */
export interface Main extends Session, MainModeEnv {
  readonly router: Router<Route>;
  /** Fires when something else than staff themselves opens another screen. */
  readonly ledAway: RootEvent<void>;
  readonly drawerOpened: Ref<boolean>;
  /** The current page shows the delivery map beside it. */
  readonly isMapDisplayed: Ref<boolean>;
  readonly takeaway: TakeawayIntegration;
  /** An error while the connection to the takeaway portal needs a look. */
  readonly settingsAttentionRequired: Dynamic<Status>;
  /** Closes the program, where it can close itself. */
  readonly onAppExit: (() => void) | undefined;
}
