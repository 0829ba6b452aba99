import { focusRef } from "../../fennic/ref.ts";
import type { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { KdsTimerSettings } from "../../model/kitchen/boardSettings.ts";
import { userItems } from "../../model/storedItems.ts";
import { iconMoreVert } from "../../ui/icons.ts";
import { toolbarMenu, toolbarMenuToggle } from "../../ui/toolbarMenu.ts";

export function kitchenTimerMenu(settings: Ref<KdsTimerSettings>): void {
  function onClose(): void {
    const { showRequestedTime, showRemainingTime } = settings.read();
    if (!showRequestedTime && !showRemainingTime) settings.write(userItems.kdsTimerSettings.initial);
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
