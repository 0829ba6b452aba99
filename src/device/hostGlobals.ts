/*
 * Describes the objects that the phone apps and the desktop application place in the page's global
 * scope, and gives typed access to them. Apart from the last line it is all types, so nothing here
 * checks that a host keeps to them. Every host object is optional: code looks up the one it needs
 * on `hostGlobals` and must deal with its absence. Phone plugins mostly answer through callbacks
 * and the iOS registry's through promises, while the desktop's bridges use promises, callbacks and
 * opaque handles.
 */
import type { Json, JsonObject } from "../core/schema.ts";

/**
 * Mostly used with `unknown`, because what native code hands over is unchecked; the receiver has
 * to narrow it.
 */
type Answer<T> = (value: T) => void;

/** Calls a native service of the phone app. Some actions succeed again and again, once for each event. */
export interface PhoneBridge {
  /**
   * A promise settles once, so wrapping this call in one would lose every answer after the first
   * of a repeating action.
   */
  readonly call: (
    service: string,
    action: string,
    args: readonly Json[],
    success: Answer<unknown>,
    failure: Answer<unknown>,
  ) => void;
  readonly exitApp: () => void;
}

interface DeviceInformation {
  readonly manufacturer: string;
  readonly model: string;
  readonly serial: string;
  readonly version: string;
}
export interface LocalNotifications {
  readonly schedule: (options: JsonObject) => void;
  readonly update: (options: JsonObject) => void;
  readonly clear: (id: number) => void;
  /**
   * There is no counterpart for removing a handler, so one registered here can't be taken back
   * through this interface.
   */
  readonly on: (event: "click", handler: (notification: { readonly id: number }) => void) => void;
}
/**
 * The commands return nothing. News of the mode's state comes only through `on`, whose handlers
 * must cope without a message.
 */
export interface BackgroundMode {
  readonly setDefaults: (options: JsonObject) => void;
  readonly on: (
    event: "enable" | "disable" | "activate" | "deactivate" | "failure",
    handler: (message?: string) => void,
  ) => void;
  readonly enable: () => void;
  readonly disable: () => void;
  readonly wakeUp: () => void;
  readonly moveToBackground: () => void;
  readonly disableWebViewOptimizations: () => void;
}
interface PhoneAnalytics {
  readonly setUserId: (id: string) => void;
  readonly logEvent: (name: string, parameters: JsonObject) => void;
}
/**
 * Both callbacks are required. Methods with arguments of their own put them in front through
 * `Parameters<BluetoothCall>`, so `connect` takes address, success, failure.
 */
type BluetoothCall = (success: Answer<unknown>, failure: Answer<unknown>) => void;
export interface BluetoothSerialPlugin {
  readonly enable: BluetoothCall;
  readonly list: BluetoothCall;
  readonly discoverUnpaired: BluetoothCall;
  readonly connect: (address: string, ...answers: Parameters<BluetoothCall>) => void;
  readonly disconnect: BluetoothCall;
  readonly isConnected: BluetoothCall;
  /**
   * Takes the buffer itself, not a view. The `buffer` of a 3-byte `Uint8Array` over 8 bytes has
   * all 8, so such a view must be copied out first.
   */
  readonly write: (bytes: ArrayBuffer, ...answers: Parameters<BluetoothCall>) => void;
}
export interface BackgroundGeolocation {
  readonly activityProvider: number;
  readonly highAccuracy: number;
  readonly configure: (options: JsonObject) => void;
  readonly start: () => void;
  readonly stop: () => void;
  readonly on: (event: "abort_requested", handler: () => void) => void;
}
/**
 * Has no method for reading: through this type the page can only write entries or clear them.
 */
interface NativeStorage {
  readonly clear: (success: () => void, failure: Answer<unknown>) => void;
  /**
   * The value is text, so the caller has to serialize it first.
   */
  readonly setItem: (key: string, json: string, success: () => void, failure: Answer<unknown>) => void;
}
export interface PackageUpdater {
  readonly download: (
    url: string,
    success: () => void,
    failure: Answer<unknown>,
    onProgress: (percent: number) => void,
  ) => void;
  /**
   * Takes no address, so what it installs depends on an earlier `download`.
   */
  readonly install: (success: () => void, failure: Answer<unknown>) => void;
}
/** Plugins that both phone apps bring. */
export interface PhonePlugins {
  readonly device: DeviceInformation;
  readonly notifications: LocalNotifications;
  readonly backgroundMode: BackgroundMode;
  readonly analytics: PhoneAnalytics;
  readonly bluetoothSerial: BluetoothSerialPlugin;
  readonly backgroundGeolocation: BackgroundGeolocation;
  readonly nativeStorage: NativeStorage;
  readonly packageUpdater: PackageUpdater;
}

/** Native plugins of the iOS app; every call gives a promise. */
export interface PluginRegistry {
  readonly getPlatform: () => string;
  readonly plugins: {
    /**
     * Any method name passes the type check, so a misspelled or absent one shows only at run time.
     * `callPlugin` in `ios.ts` therefore looks the method up before calling it.
     */
    readonly VekNative: { readonly [method: string]: (argument?: unknown) => Promise<unknown> };
    readonly PushMessaging: PushMessagingPlugin;
  };
}
export interface PushMessagingPlugin {
  /**
   * `receive` is a plain string here; `ios.ts` goes on only when it is "granted".
   */
  readonly requestPermissions: () => Promise<{ readonly receive: string }>;
  readonly getToken: () => Promise<{ readonly token: string }>;
  /**
   * One handler type serves both events, so both fields are optional and a handler must allow for
   * its own being absent.
   */
  readonly addListener: (
    event: "notificationReceived" | "tokenReceived",
    handler: (event: { readonly notification?: JsonObject; readonly token?: string }) => void,
  ) => unknown;
}

/** The desktop application around the page. */
export interface DesktopBridge {
  readonly enableAutostart: (on: boolean) => Promise<unknown>;
  /**
   * Answers directly, unlike the bridge's promise-based calls around it.
   */
  readonly getPrinters: () => readonly { readonly displayName: string; readonly name: string }[];
  readonly printSilent: (job: {
    readonly deviceName: string | null;
    readonly html: string;
    readonly copies: number;
  }) => Promise<unknown>;
  /**
   * The union ties the body to the method: a post must bring one. The answer holds just status and
   * text, so headers are out of reach and parsing is left to the caller.
   */
  readonly fetchNode: (
    url: string,
    ssl: boolean,
    options: { readonly method: "get" } | { readonly method: "post"; readonly body: string },
  ) => Promise<{ readonly status: number; readonly text: string }>;
  readonly attemptAutoUpgrade: () => Promise<boolean>;
  readonly quitAndUpgrade: () => void;
  readonly pushReceiver: DesktopPushReceiver;
  /** The restaurants of the takeaway portal's terminal app beside this one, as "name:uuid|name:uuid". */
  readonly getTConnectRestaurants: () => Promise<string | null | undefined>;
}
export interface DesktopPushReceiver {
  /**
   * Returns nothing. The token or an error arrives through the handlers below, so they belong in
   * place before this is called. Their first argument is an event; the useful value is the second.
   */
  readonly startNotificationService: (senderId: string) => void;
  readonly onNotificationServiceStarted: (handler: (event: unknown, token: string) => void) => void;
  readonly onNotificationServiceError: (handler: (event: unknown, error: unknown) => void) => void;
  readonly onNotificationReceived: (handler: (event: unknown, message: Json) => void) => void;
  readonly onTokenUpdated: (handler: (event: unknown, token: string) => void) => void;
}

/**
 * Exists for the type checker alone. The name inside `Handle` keeps a socket's handle from being
 * passed where a WebSocket's is expected, though neither shows anything of its contents.
 */
declare const handle: unique symbol;
type Handle<Name> = { readonly [handle]: Name };
/** The desktop application's raw sockets, which the page's `Socket` is made of. */
export type SocketDescriptor = Handle<"socket">;
export interface SocketAPI {
  /**
   * The descriptor is returned directly, while success is told by callback, so having one doesn't
   * mean that the connection stands. The data, close and error handlers are fixed here and can't
   * be added later.
   */
  readonly open: (
    host: string,
    port: number,
    success: () => void,
    failure: Answer<unknown>,
    onData: (data: Uint8Array) => void,
    onClose: (hadError: boolean) => void,
    onError: Answer<unknown>,
  ) => SocketDescriptor;
  /**
   * The callbacks may be undefined but not left out, so callers pass all four arguments.
   */
  readonly write: (
    socket: SocketDescriptor,
    data: Uint8Array,
    success: (() => void) | undefined,
    failure: Answer<unknown> | undefined,
  ) => void;
  readonly shutdownWrite: (
    socket: SocketDescriptor,
    success: (() => void) | undefined,
    failure: Answer<unknown> | undefined,
  ) => void;
  readonly close: (
    socket: SocketDescriptor,
    success: (() => void) | undefined,
    failure: Answer<unknown> | undefined,
  ) => void;
}
/** A raw TCP socket; phones bring it, on the desktop the shim does. `state`: 0 closed, 1 opening, 2 opened, 3 closing. */
export interface PlatformSocket {
  readonly state: number;
  /**
   * Handlers are plain properties, one for each kind of event: assigning another replaces the
   * former. In `SocketAPI` they are arguments of `open` instead.
   */
  onData?: ((data: Uint8Array) => void) | undefined;
  onClose?: ((hadError: boolean) => void) | undefined;
  onError?: Answer<unknown> | undefined;
  open(host: string, port: number, success?: () => void, failure?: Answer<unknown>): void;
  write(data: Uint8Array, success?: () => void, failure?: Answer<unknown>): void;
  shutdownWrite(success?: () => void, failure?: Answer<unknown>): void;
  close(success?: () => void, failure?: Answer<unknown>): void;
}
interface PlatformSocketConstructor {
  new (): PlatformSocket;
}

/** The desktop application's WebSockets: a browser's own can neither listen nor drop a connection at once. */
export type WsServerHandle = Handle<"webSocketServer">;
export type WsSocketHandle = Handle<"webSocket">;
/**
 * The page holds only handles and passes them back with each call; the sockets themselves stay
 * behind the bridge.
 */
export interface WebSocketBridge {
  readonly createServer: (address: { readonly host: string; readonly port: number }) => WsServerHandle;
  readonly onServerConnection: (
    server: WsServerHandle,
    handler: (socket: WsSocketHandle, request: unknown) => void,
  ) => void;
  readonly closeServer: (server: WsServerHandle) => void;
  readonly create: (url: string, options: { readonly handshakeTimeout: number | null } | null) => WsSocketHandle;
  /**
   * Overloaded by event name because the arguments differ: closing brings a code and a reason, the
   * others a single value.
   */
  readonly attachHandler: {
    (socket: WsSocketHandle, event: "open", handler: (event: unknown) => void): void;
    (socket: WsSocketHandle, event: "close", handler: (code: number, reason: string) => void): void;
    (socket: WsSocketHandle, event: "error", handler: (error: unknown) => void): void;
  };
  /**
   * Text and binary messages both arrive as strings, so `isBinary` must be looked at before the
   * data is used. `sendBinary` likewise takes a string.
   */
  readonly onMessage: (socket: WsSocketHandle, handler: (data: string, isBinary: boolean) => void) => void;
  /**
   * A function rather than a field, so the state has to be asked for anew each time.
   */
  readonly readyState: (socket: WsSocketHandle) => number;
  readonly close: (socket: WsSocketHandle, code: number, reason: string) => void;
  readonly sendText: (socket: WsSocketHandle, data: string) => void;
  readonly sendBinary: (socket: WsSocketHandle, data: string) => void;
  readonly terminate: (socket: WsSocketHandle) => void;
}

/** The takeaway portal's own client, a script in the desktop page. */
export interface LiveOrdersClient {
  readonly setEventListener: (listener: LiveOrdersListener) => void;
  /**
   * Takes the tokens as a promise, so the call can be made before they have been read. Changed
   * tokens come back through `onStoredTokensChanged`.
   */
  readonly init: (config: JsonObject, storedTokens: Promise<Json>) => Promise<unknown>;
  readonly setRestaurantSettings: (settings: Json) => void;
  readonly setInternetConnectionAvailable: (available: boolean) => void;
  readonly setOrdersToConfirm: (orders: Json) => void;
  readonly login: (restaurantId: number) => void;
}
/**
 * Restaurant ids may come as numbers or strings, while `login` takes a number. Convert them before
 * comparing, as `7 === "7"` is false.
 */
export interface LiveOrdersListener {
  readonly onOrdersUpdated: (
    restaurantId: number | string,
    update: { readonly restaurant: Json; readonly orders: readonly Json[] },
  ) => void;
  readonly onDebugEvent: (name: string, data: JsonObject, options: { readonly localOnly: boolean }) => void;
  readonly onStoredTokensChanged: (tokens: Json) => void;
  readonly onConnectionStatusChanged: (restaurantId: number | string, status: Json) => void;
}

/** What a host places in the page's global scope; each is there only in its own host. */
interface HostGlobals {
  phoneBridge?: PhoneBridge;
  phonePlugins?: PhonePlugins;
  pluginRegistry?: PluginRegistry;
  desktopBridge?: DesktopBridge;
  SocketAPI?: SocketAPI;
  /**
   * Not readonly, so the desktop's shim can be put in this place.
   */
  Socket?: PlatformSocketConstructor;
  webSocketBridge?: WebSocketBridge;
  TakeawayLiveOrders?: LiveOrdersClient;
  /** Set by a test harness before the page loads. */
  E2E?: boolean;
  /** Wins over the page's built-in configuration. */
  configOverride?: JsonObject;
}
/**
 * The same object as `globalThis`, not a copy: what a host adds later is seen here too. The cast
 * only informs the type checker, so test an entry before using it.
 */
export const hostGlobals = globalThis as unknown as HostGlobals;
