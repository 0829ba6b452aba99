import { execFileSync } from "node:child_process";
import type { HtmlTagDescriptor, Plugin } from "vite";
import { deployment } from "../src/model/deployment.ts";
import type { Deployment } from "../src/model/deployment.ts";

const commit = (): string => {
  try {
    return execFileSync("git", ["rev-parse", "HEAD"], { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] }).trim();
  } catch {
    return "unknown"; // built from an archive
  }
};

const [, date = "", hour, minute, second] = /^(.*)T(\d\d):(\d\d):(\d\d)/.exec(new Date().toISOString())!;
/** What `src/device/pageConfig.ts` is told. `PLATFORM=Android SECURITY_POLICY=play npm run build` builds for a store. */
export const build = {
  platform: process.env["PLATFORM"] ?? "Web",
  securityPolicy: process.env["SECURITY_POLICY"] ?? "unrestricted",
  appVersion: `${date.replaceAll("-", "")}${hour}${minute}${second}`,
  commit: commit(),
  label: `on-prod-since-${date}-${hour}-${minute}`,
};

const origins = (...addresses: readonly string[]): readonly string[] =>
  addresses.filter((address) => address !== "").map((address) => new URL(address).origin);
const withSockets = (found: readonly string[]): readonly string[] =>
  found.flatMap((origin) => [origin, origin.replace(/^http/, "ws")]);

/** Where the SDK for push messages and analytics sends its requests, and the script that it loads. */
const sdkOrigins = {
  connect: ["https://*.googleapis.com", "https://*.google-analytics.com", "https://www.googletagmanager.com"],
  script: ["https://www.googletagmanager.com"],
};

/** Lets the page reach its own origin and the services of this deployment, nothing else. */
export function contentSecurityPolicy({ furtherOrigins: further, ...d }: Deployment): string {
  const sdk = d.firebase ? sdkOrigins : { connect: [], script: [] };
  const scripts = origins(d.analyticsScriptUrl, d.sessionRecorderScriptUrl, d.surveyScriptUrl);
  const images = [...origins(d.defaultImagePrefix, d.makerSiteUrl), ...further.image];
  const policy = {
    "default-src": [],
    "script-src": [...scripts, ...sdk.script, ...further.script],
    "style-src": ["'unsafe-inline'"],
    "connect-src": [
      ...withSockets(origins(d.defaultBackendUrl, ...d.alternativeBackendUrls)),
      ...origins(d.alertUrl, d.cmsUrl, d.crashReportsDsn, d.mapStyleUrl, d.liveOrdersApiUrl, d.liveOrdersWebsocketUrl),
      ...scripts,
      ...sdk.connect,
      ...further.connect,
    ],
    "frame-src": [...origins(d.embedMapUrl, d.sessionRecorderScriptUrl), ...further.frame],
    "img-src": ["data:", "blob:", "content:", ...images],
    "font-src": ["data:", "blob:", "content:", ...images],
    "worker-src": ["blob:"],
  };
  return Object.entries(policy)
    .map(([kind, sources]) => [kind, "'self'", ...new Set(sources)].join(" "))
    .join("; ");
}

/** Puts the version into the page's title, and the policy and the phone app's own script into the page. */
export function page(): Plugin {
  const policy = `<meta http-equiv="Content-Security-Policy" content="${contentSecurityPolicy(deployment)}" />`;
  const isPhone = build.platform === "Android" || build.platform === "IOS";
  const bridge: HtmlTagDescriptor = { tag: "script", attrs: { src: "phone-bridge.js" }, injectTo: "body-prepend" };
  return {
    name: "page",
    config: () => ({ define: { __BUILD__: JSON.stringify(build) } }),
    transformIndexHtml: (html) => ({
      html: html.replace(/<title>(Korvane .*)<\/title>/, `${policy}\n    <title>$1 ${build.appVersion}</title>`),
      tags: isPhone ? [bridge] : [],
    }),
  };
}
