import type { FirebaseApp } from "@firebase/app";
import type { Json, JsonObject } from "../core/schema.ts";
import type { Deployment } from "../model/deployment.ts";

type Settings = NonNullable<Deployment["firebase"]>;

/** The page's settings for push messages and analytics; most deployments of the browser have none. */
export function readPushSettings(): Settings | undefined {
  const { config } = globalThis as { readonly config?: { readonly firebase?: Settings | null } };
  return config?.firebase ?? undefined;
}

export interface WebAnalytics {
  readonly setUserId: (id: string) => void;
  readonly logEvent: (name: string, parameters: JsonObject) => void;
}
export interface WebPush extends WebAnalytics {
  readonly getToken: () => Promise<string>;
  /** Messages that arrive while the page has the focus. */
  readonly onMessage: (handler: (message: JsonObject) => void) => void;
}

async function startApp(settings: Settings): Promise<FirebaseApp> {
  const { initializeApp } = await import("@firebase/app");
  return initializeApp(settings);
}

async function newAnalytics(app: FirebaseApp, appVersion: string): Promise<WebAnalytics> {
  const { getAnalytics, logEvent, setUserId, setUserProperties } = await import("@firebase/analytics");
  const analytics = getAnalytics(app);
  setUserProperties(analytics, { "App version": appVersion });
  console.log(`[Analytics] App version: ${appVersion}`);
  return {
    setUserId(id) {
      console.log(`[Analytics] User: ${id}`);
      setUserId(analytics, id);
    },
    logEvent(name, parameters) {
      console.log(`[Analytics] Event: ${name} ${JSON.stringify(parameters)}`);
      logEvent(analytics, name, parameters);
    },
  };
}

/** Analytics alone, for hosts with a push receiver of their own; undefined when the page has no settings for it. */
export async function startWebAnalytics(appVersion: string): Promise<WebAnalytics | undefined> {
  const settings = readPushSettings();
  if (settings !== undefined) return newAnalytics(await startApp(settings), appVersion);
  console.warn("No web firebase config");
  return undefined;
}

/** A new worker takes a moment until it can receive messages. */
function activated(registration: ServiceWorkerRegistration): Promise<void> {
  const worker = registration.installing ?? registration.waiting;
  if (registration.active !== null || worker === null) return Promise.resolve();
  return new Promise((resolve, reject) => {
    worker.addEventListener("statechange", () => {
      if (worker.state === "activated") resolve();
      if (worker.state === "redundant") reject(new Error("The push worker can't be installed"));
    });
  });
}

/** Push messages and analytics; asks the user for permission to notify. Undefined when there can be none. */
export async function startWebPush(appVersion: string): Promise<WebPush | undefined> {
  const settings = readPushSettings();
  if (settings === undefined) {
    console.warn("No web firebase config");
    return undefined;
  }
  const { getMessaging, getToken, isSupported, onMessage } = await import("@firebase/messaging");
  if (!(await isSupported())) {
    console.warn("FCM not supported in this browser");
    return undefined;
  }
  const app = await startApp(settings);
  const messaging = getMessaging(app);
  const analytics = await newAnalytics(app, appVersion);
  const query = new URLSearchParams(Object.entries(settings));
  const registration = await navigator.serviceWorker.register(`push-worker.js?${query}`);
  await activated(registration);
  console.log("Service worker registered");
  const requestToken = (): Promise<string> => getToken(messaging, { serviceWorkerRegistration: registration });
  try {
    await requestToken();
  } catch (error) {
    console.log("Unable to get permission to notify.", error);
    return undefined;
  }
  console.log("Notification permission granted.");
  return {
    ...analytics,
    getToken: requestToken,
    onMessage: (handler) => void onMessage(messaging, (message) => handler(message as unknown as JsonObject)),
  };
}

/** A message of the SDK as the device's push messages come, whichever way it reached the page. */
export function pushMessageJson(message: JsonObject): Json {
  return {
    messageId: message["fcmMessageId"] ?? message["messageId"] ?? null,
    payload: message["data"] ?? null,
    notification: message["notification"] ?? null,
  };
}
