/*
 * Receives push messages while the page is in the background. Each one is forwarded to an open
 * window, if there is one, and shown as a notification when it carries a title. The notification
 * keeps the whole message as its data, so a click can send it to the page and focus the window.
 * Handlers pass their promises to waitUntil, since the browser may stop an idle worker before the
 * work is done.
 */
import { initializeApp } from "@firebase/app";
import { getMessaging, onBackgroundMessage } from "@firebase/messaging/sw";
import type { MessagePayload } from "@firebase/messaging/sw";

// The few members used here: the page's own types know no service workers.
interface WaitEvent extends Event {
  readonly waitUntil: (work: Promise<unknown>) => void;
}
interface Client {
  readonly postMessage: (message: unknown) => void;
  readonly focus: () => Promise<unknown>;
}
interface WorkerScope {
  readonly location: Location;
  readonly registration: { readonly showNotification: (title: string, options: NotificationOptions) => Promise<void> };
  readonly clients: {
    readonly claim: () => Promise<void>;
    readonly matchAll: (options: { type: "window"; includeUncontrolled: boolean }) => Promise<readonly Client[]>;
    readonly openWindow: (url: string) => Promise<unknown>;
  };
  readonly skipWaiting: () => Promise<void>;
  readonly addEventListener: {
    (type: "install" | "activate", handler: (event: WaitEvent) => void): void;
    (type: "notificationclick", handler: (event: WaitEvent & { readonly notification: Notification }) => void): void;
  };
}
const worker = self as unknown as WorkerScope;

/**
 * Includes windows that this worker doesn't control, such as those loaded before it took over.
 * With several windows, the first in the browser's list is used.
 */
const findClient = async (): Promise<Client | undefined> =>
  (await worker.clients.matchAll({ type: "window", includeUncontrolled: true }))[0];

function sendMessage(client: Client, payload: unknown): void {
  console.log("[SW] Sending message to Client");
  client.postMessage({ type: "fcm_message_received", payload });
}

async function handleClick(notification: Notification): Promise<void> {
  console.log("[SW] Notification clicked");
  notification.close();
  const client = await findClient();
  if (client === undefined) {
    console.log("[SW] No client found, opening window");
    // The new window isn't sent the message; only a window that was already open gets it.
    await worker.clients.openWindow("/");
    return;
  }
  sendMessage(client, notification.data);
  console.log("[SW] Focusing window");
  await client.focus();
}

async function handleMessage(message: MessagePayload): Promise<void> {
  console.log(`[SW] Message incoming in the background: ${JSON.stringify(message)}`);
  const client = await findClient();
  if (client === undefined) console.log("[SW] No Clients, only showing notification");
  else sendMessage(client, message);
  // The title is read from the message's data. Without one the message still goes to the window,
  // but this handler shows nothing.
  const title = message.data?.["web.title"];
  if (title !== undefined) await worker.registration.showNotification(title, { data: message });
}

// Skips the wait for pages that still use an older worker; claim then takes over the open pages
// without a reload.
worker.addEventListener("install", (event) => event.waitUntil(worker.skipWaiting()));
worker.addEventListener("activate", (event) => event.waitUntil(worker.clients.claim()));
worker.addEventListener("notificationclick", (event) => event.waitUntil(handleClick(event.notification)));

// The page puts the settings into the address of this script.
const settings = Object.fromEntries(new URL(worker.location.href).searchParams);
// The SDK waits for the handler's promise, though its type doesn't say so.
const handler: (message: MessagePayload) => unknown = handleMessage;
onBackgroundMessage(getMessaging(initializeApp(settings)), handler);
