import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import type { HtmlTagDescriptor, Plugin } from "vite";
import { pageStyle } from "../src/features/printing/render/pageStyle.ts";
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
const build = {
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

const printoutSheet = `'sha256-${createHash("sha256").update(pageStyle).digest("base64")}'`;

/**
 * Lets the page reach its own origin and the services of this deployment, nothing else. Only the development server and a
 * survey write sheets of their own into the page.
 */
function contentSecurityPolicy({ furtherOrigins: further, ...d }: Deployment, isDevelopment: boolean): string {
  const sdk = d.firebase ? sdkOrigins : { connect: [], script: [] };
  const scripts = origins(d.analyticsScriptUrl, d.sessionRecorderScriptUrl, d.surveyScriptUrl);
  const images = [...origins(d.defaultImagePrefix, d.makerSiteUrl), ...further.image];
  const policy = {
    "default-src": [],
    "script-src": [...scripts, ...sdk.script, ...further.script],
    "style-src": [isDevelopment || d.surveyScriptUrl !== "" ? "'unsafe-inline'" : printoutSheet],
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
  const reachable = Object.entries(policy).map(([kind, sources]) => [kind, "'self'", ...new Set(sources)].join(" "));
  return [...reachable, "style-src-attr 'unsafe-inline'", "base-uri 'none'", "form-action 'none'"].join("; ");
}

/** Puts the version into the page's title, and the policy and the phone app's own script into the page. */
export function page(): Plugin {
  const isPhone = build.platform === "Android" || build.platform === "IOS";
  const bridge: HtmlTagDescriptor = { tag: "script", attrs: { src: "phone-bridge.js" }, injectTo: "body-prepend" };
  return {
    name: "page",
    config: () => ({ define: { __BUILD__: JSON.stringify(build) } }),
    transformIndexHtml(html, { server }) {
      const policy = contentSecurityPolicy(deployment, server !== undefined);
      const head = `<meta http-equiv="Content-Security-Policy" content="${policy}" />\n    <title>$1 ${build.appVersion}</title>`;
      return { html: html.replace(/<title>(Korvane .*)<\/title>/, head), tags: isPhone ? [bridge] : [] };
    },
  };
}
