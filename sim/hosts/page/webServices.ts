import type { JsonObject } from "../../../src/core/schema.ts";
import { hostGlobals } from "../../../src/device/hostGlobals.ts";
import type { HostLink } from "./link.ts";

// The outside services that the browser and the desktop shell use through their SDK: push messages and analytics.

const settings = {
  apiKey: "simulated",
  authDomain: "simulated.example.com",
  databaseURL: "https://simulated.example.com",
  projectId: "simulated",
  storageBucket: "simulated.example.com",
  messagingSenderId: "1",
  appId: "1:1:web:1",
  measurementId: "G-SIMULATED",
};

const tomorrow = { token: "simulated.token.simulated", expiresIn: "86400s" };
/** What each service answers, by the last part of its address. */
const answers = (link: HostLink): { readonly [last: string]: JsonObject } => ({
  installations: { fid: "fsimulated-installation", refreshToken: "simulated", authToken: tomorrow },
  "authTokens:generate": tomorrow,
  registrations: { token: link.token },
  webConfig: { measurementId: settings.measurementId, appId: settings.appId },
});

/** Gives the page settings for the services, and answers in their place. */
export function simulateWebServices(link: HostLink): void {
  hostGlobals.configOverride = { firebase: settings, ...hostGlobals.configOverride };
  const send = globalThis.fetch.bind(globalThis);
  globalThis.fetch = async (input, init) => {
    const { hostname, pathname } = new URL(input instanceof Request ? input.url : input, location.href);
    if (!hostname.endsWith(".googleapis.com")) return send(input, init);
    return Response.json(answers(link)[pathname.split("/").at(-1)!] ?? {});
  };
  // The SDK loads its script unless the page has one; this type is never run.
  document.addEventListener("DOMContentLoaded", () => {
    const script = document.createElement("script");
    script.type = "text/plain";
    script.src = "https://www.googletagmanager.com/gtag/js?l=dataLayer";
    document.head.append(script);
  });
}

/** The system's notifications, shown on the simulator's page. Whether they are allowed is one of the settings there. */
export function simulateNotifications(link: HostLink): void {
  const permission = (): NotificationPermission =>
    link.state.problems.includes("isNotificationPermissionDenied") ? "denied" : "granted";
  class SimulatedNotification extends EventTarget {
    static get permission(): NotificationPermission {
      return permission();
    }
    static requestPermission = (): Promise<NotificationPermission> => Promise.resolve(permission());
    constructor(title: string, options: NotificationOptions = {}) {
      super();
      link.report("Notification", [title, options.body].filter(Boolean).join(": "));
    }
    close(): void {}
  }
  Object.defineProperty(globalThis, "Notification", { value: SimulatedNotification, configurable: true });
}

/** The browser's push service with a worker of its own: the development server has none. */
export function simulatePushWorker(link: HostLink): void {
  const { serviceWorker } = navigator as { readonly serviceWorker?: ServiceWorkerContainer };
  if (serviceWorker === undefined) return; // not a secure address
  const subscription = {
    endpoint: "https://push.example.com/simulated",
    getKey: () => new Uint8Array([1, 2, 3]).buffer,
    unsubscribe: () => Promise.resolve(true),
  };
  const subscribe = (): Promise<unknown> => {
    const { pushRegistration } = link.state;
    if (pushRegistration === "works") return Promise.resolve(subscription);
    return pushRegistration === "is refused"
      ? Promise.reject(new Error("Refused by the simulator"))
      : new Promise(() => {});
  };
  const registration = Object.create(ServiceWorkerRegistration.prototype, {
    installing: { value: null },
    waiting: { value: null },
    active: { value: {} },
    scope: { value: location.origin },
    pushManager: { value: { getSubscription: () => Promise.resolve(null), subscribe } },
  }) as ServiceWorkerRegistration;
  serviceWorker.register = () => Promise.resolve(registration);
  link.on("Push", ({ push: { id, data, notification } }) => {
    const payload = { fcmMessageId: id, data, notification };
    serviceWorker.dispatchEvent(new MessageEvent("message", { data: { type: "fcm_message_received", payload } }));
  });
}
