import { hostConfigurations } from "./hosts/hostState.ts";
import { subjects } from "./subjects.ts";
import type { World } from "./world.ts";

/** Points the program at the simulator, which has the page's own address, and names the host that the page asks for. */
const configuration = `{
  const wanted = new URLSearchParams(location.search);
  const hosts = ${JSON.stringify(hostConfigurations)};
  window.configOverride = {
    environment: wanted.get("environment") ?? "development",
    ...(hosts[wanted.get("host")] ?? hosts.desktop),
    deviceTest: wanted.has("deviceTest"),
    defaultBackendUrl: location.origin,
    currentBackendUrl: location.origin,
    alternativeBackendUrls: [],
    cmsUrl: location.origin + "/cms",
    alertUrl: location.origin + "/alert",
    mapStyleUrl: location.origin + "/simulator/map-style.json",
    ...window.configOverride,
  };
}`;

/** The script that runs in the program's page before all others. */
export async function pageConfiguration(world: World): Promise<string> {
  const scripts = await Promise.all(subjects.map(async ({ pageScript }) => pageScript?.(world)));
  return [configuration, ...scripts.filter((script) => script !== undefined)].join("\n");
}
