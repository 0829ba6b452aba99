import { isObject } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import { localStorageBackend } from "../core/storage.ts";
import { deployment } from "../model/deployment.ts";
import { deviceItems } from "../model/storedItems.ts";

function loadScript(url: string, account: string): void {
  if (url === "") return; // this deployment doesn't use the service
  const script = document.createElement("script");
  script.async = true;
  script.src = url.replace("{account}", encodeURIComponent(account));
  document.head.append(script);
}

/** What the survey service is told about the logged-in person; undefined unless a restaurant of theirs has a till. */
export function surveySettings(storedStaffInfo: string | undefined, accountToken: string) {
  if (storedStaffInfo === undefined) return undefined;
  const { restaurants, ...staffInfo } = JSON.parse(storedStaffInfo) as { readonly [key: string]: Json };
  if (!(restaurants as readonly Json[]).some((one) => isObject(one) && one["posEnabled"] === true)) return undefined;
  return {
    email: staffInfo["username"],
    account_token: accountToken,
    properties: { staffInfo: JSON.stringify(staffInfo) },
  };
}

/** The survey's script finds its settings in the page and then asks by itself. */
function runSurvey(): void {
  if (deployment.surveyScriptUrl === "") return;
  try {
    const settings = surveySettings(
      localStorageBackend().getRawItem(deviceItems.staffInfo.key),
      deployment.surveyAccountToken,
    );
    if (settings === undefined) return;
    Object.assign(globalThis, { surveySettings: settings });
    loadScript(deployment.surveyScriptUrl, deployment.surveyAccountToken);
  } catch (error) {
    console.error("Unable to ask for a survey", error);
  }
}

loadScript(deployment.analyticsScriptUrl, deployment.analyticsAccount);
loadScript(deployment.sessionRecorderScriptUrl, deployment.sessionRecorderAccount);
runSurvey();
