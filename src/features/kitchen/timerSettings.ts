import { bool, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import type { Storage } from "../../core/storage.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import { focusRef } from "../../fennic/ref.ts";
import type { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import { iconMoreVert } from "../../ui/icons.ts";
import { toolbarMenu, toolbarMenuToggle } from "../../ui/toolbarMenu.ts";

const kdsTimerSettings = record({ showRemainingTime: bool, showRequestedTime: bool });
/** Which times the cards show. */
export interface KdsTimerSettings extends TypeOf<typeof kdsTimerSettings> {}
export const KdsTimerSettings: Schema<KdsTimerSettings> = kdsTimerSettings;
export const defaultKdsTimerSettings: KdsTimerSettings = { showRequestedTime: true, showRemainingTime: false };

export const newKdsTimerSettingsRef = (storage: Storage): Ref<KdsTimerSettings> =>
  persistentRef(KdsTimerSettings, storage, "kdsTimerSettings", defaultKdsTimerSettings);

export function kitchenTimerMenu(settings: Ref<KdsTimerSettings>): void {
  function onClose(): void {
    const { showRequestedTime, showRemainingTime } = settings.read();
    if (!showRequestedTime && !showRemainingTime) settings.write(defaultKdsTimerSettings);
  }
  const testId = "kitchenTimeConfigMenu";
  const additionalMenuSurfaceClasses = ["kitchen--timer-settings-menu"];
  toolbarMenu({ testId, icon: iconMoreVert, onClose, additionalMenuSurfaceClasses }, () => {
    for (const flag of ["showRequestedTime", "showRemainingTime"] as const) {
      toolbarMenuToggle({
        testId: `${testId}:${flag}`,
        label: translateText(`views.kitchen.timer.${flag}`),
        value: focusRef({ get: (all) => all[flag], set: (all, isOn) => ({ ...all, [flag]: isOn }) }, settings),
        action: () => {},
        allowTextWrap: true,
      });
    }
  });
}
