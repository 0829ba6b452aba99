/*
 * Builds the page's configuration from deployment values, build values, this device's stored
 * choices and the host's overrides. Importing the module has effects: it publishes the result as
 * the global `config`, then sets the locale from the browser's languages and hands over the
 * service contacts. Code that reads the global must therefore run after this module.
 */
import type { Json, JsonObject } from "../core/schema.ts";
import { localStorageBackend } from "../core/storage.ts";
import type { Storage } from "../core/storage.ts";
import { setLocaleFromLanguages } from "../i18n/locale.ts";
import { setServiceContacts } from "../i18n/texts.ts";
import { deployment } from "../model/deployment.ts";
import { deviceItems } from "../model/storedItems.ts";
import { hostGlobals } from "./hostGlobals.ts";

/** What `scripts/page.ts` knows when the page is built. */
declare const __BUILD__: {
  readonly platform: string;
  readonly securityPolicy: string;
  readonly appVersion: string;
  readonly commit: string;
  readonly label: string;
};

/** The built-in configuration with this device's stored choices; whatever the host overrides wins. */
export function buildPageConfig(override: JsonObject | undefined, stored: Storage["getRawItem"]) {
  // Later entries win, so `...override` has to stay last; an override of null also replaces the
  // value before it. With `??`, a stored empty string still counts as a choice.
  const config: { [key: string]: Json } = {
    defaultBackendUrl: deployment.defaultBackendUrl,
    alternativeBackendUrls: deployment.alternativeBackendUrls,
    currentBackendUrl: stored(deviceItems.backendUrlOverride.key) ?? deployment.defaultBackendUrl,
    environment: stored(deviceItems.envOverride.key) ?? "production",
    alertUrl: deployment.alertUrl,
    cmsUrl: deployment.cmsUrl,
    overrideLocale: null,
    overrideAuthToken: null,
    overrideLiveOrdersApiUrl: null,
    overrideLiveOrdersWebsocketUrl: null,
    deviceTest: false,
    liveOrdersConfirmForReal: true,
    embedMapApiKey: deployment.embedMapApiKey,
    mapboxAccessToken: deployment.mapboxAccessToken,
    mapStyleUrl: deployment.mapStyleUrl,
    sentryRelease: __BUILD__.commit,
    platform: __BUILD__.platform,
    securityPolicy: __BUILD__.securityPolicy,
    appVersion: __BUILD__.appVersion,
    vekVersion: __BUILD__.label,
    firebase: deployment.firebase ?? null,
    crashReportsDsn: deployment.crashReportsDsn,
    ...override,
  };
  // Comes after the spread so that a stored "true" beats a host's false. It can only switch
  // confirming on: any other stored text leaves the value as it is.
  if (stored(deviceItems.liveOrdersConfirmForReal.key) === "true") config["liveOrdersConfirmForReal"] = true;
  return config;
}

(globalThis as { config?: JsonObject }).config = buildPageConfig(
  hostGlobals.configOverride,
  localStorageBackend().getRawItem,
);
setLocaleFromLanguages(navigator.languages);
setServiceContacts(deployment.serviceContacts);
