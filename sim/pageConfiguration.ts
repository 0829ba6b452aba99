import { subjects } from "./subjects.ts";
import type { World } from "./world.ts";

/** Points the program at the simulator, which has the page's own address. */
const configuration = `window.configOverride = {
  environment: "development",
  platform: "Web",
  securityPolicy: "unrestricted",
  defaultBackendUrl: location.origin,
  currentBackendUrl: location.origin,
  alternativeBackendUrls: [],
  cmsUrl: location.origin + "/cms",
  alertUrl: location.origin + "/alert",
  ...window.configOverride,
};`;

/** The script that runs in the program's page before all others. */
export const pageConfiguration = (world: World): string =>
  [configuration, ...subjects.flatMap(({ pageScript }) => pageScript?.(world) ?? [])].join("\n");
