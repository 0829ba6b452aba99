/*
 * Plays the desktop shell's bridge for the page. Settings and faults are read from the link's
 * state at the time of a call, and changes go back through the link. Printing and fetching are
 * handed on to the simulator, while push messages from it are reworded into the shell's form for
 * the program's listeners.
 */
import type { DesktopBridge, DesktopPushReceiver } from "../../../src/device/hostGlobals.ts";
import { askSimulator } from "./link.ts";
import type { HostLink } from "./link.ts";

/** The shell hands each listener an event of its own first, which nobody reads. */
const event = {};

const pushReceiver = (link: HostLink): DesktopPushReceiver => {
  const started: ((event: unknown, token: string) => void)[] = [];
  const failed: ((event: unknown, error: unknown) => void)[] = [];
  return {
    startNotificationService() {
      // The setting is taken at the call, the handlers 50 ms later, so listeners added shortly
      // after the start are still told. With "never answers" neither branch applies and nobody
      // hears anything.
      const { pushRegistration } = link.state;
      setTimeout(() => {
        if (pushRegistration === "works") for (const handler of started) handler(event, link.token);
        if (pushRegistration === "is refused") for (const handler of failed) handler(event, "Refused by the simulator");
      }, 50);
    },
    onNotificationServiceStarted: (handler) => void started.push(handler),
    onNotificationServiceError: (handler) => void failed.push(handler),
    onNotificationReceived: (handler) =>
      link.on("Push", ({ push: { id, data, notification } }) =>
        handler(event, { fcmMessageId: id, data, notification }),
      ),
    onTokenUpdated: (handler) => link.on("NewPushToken", ({ token }) => handler(event, token)),
  };
};

export const desktopBridge = (link: HostLink): DesktopBridge => ({
  async enableAutostart(on) {
    link.change({ startsWithSystem: on });
  },
  getPrinters: () => link.state.systemPrinters,
  printSilent: (job) => askSimulator("system-printer", job),
  // The second argument is dropped; the remaining options are laid over the `url`.
  fetchNode: (url, _ssl, options) =>
    askSimulator("fetch", { url, ...options }) as Promise<{ readonly status: number; readonly text: string }>,
  attemptAutoUpgrade: () => Promise.resolve(link.state.isUpgradeReady),
  quitAndUpgrade() {
    // Cleared before the reload, because the simulator keeps the state and hands it to the page
    // again, which would otherwise find the upgrade still ready.
    link.change({ isUpgradeReady: false });
    link.report("Desktop shell", "quits and comes back as the newer version");
    setTimeout(() => location.reload(), 500);
  },
  pushReceiver: pushReceiver(link),
  async getTConnectRestaurants() {
    const { tconnectRestaurants } = link.state;
    // As the method is async, the caller gets a rejected promise rather than an exception.
    if (tconnectRestaurants === "fails") throw new Error("T-Connect doesn't answer");
    return tconnectRestaurants.names;
  },
});
