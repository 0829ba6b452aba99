import { whenDyn } from "../../fennic/dom/dynWidget.ts";
import { settingsSection } from "../../ui/settingsItems.ts";
import { takeawayConnectionSettingsSection } from "./connectionSettings.ts";
import type { TakeawayIntegration } from "./integrationRecord.ts";
import { takeawayLiveOrdersSettingsSection } from "./liveOrdersSettings.ts";

/** The takeaway portal among the settings, as soon as the restaurants turn out to have it. */
export const takeawaySettings = (takeaway: TakeawayIntegration): void =>
  whenDyn(
    takeaway.enabled.map((state) => state !== "Disabled"),
    () =>
      settingsSection("Takeaway", () => {
        takeawayConnectionSettingsSection(takeaway);
        takeawayLiveOrdersSettingsSection(takeaway);
      }),
  );
