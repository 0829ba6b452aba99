import type { MobileDevice } from "../../device/mobileDevice.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import type { Route } from "../routes/route.ts";
import type { Router } from "../routes/router.ts";
import { backActionOfRoute } from "../routes/routeRules.ts";

interface BackButtonEnv {
  readonly staffInfo: StaffInfo;
  readonly device: Pick<MobileDevice, "moveToBackground">;
  readonly router: Pick<Router<Route>, "currentRoute" | "navigateLateral" | "back">;
  readonly drawerOpened: Ref<boolean>;
}

/** What a press of the device's own back button does. */
export function backButtonAction({ staffInfo, device, router, drawerOpened }: BackButtonEnv): void {
  if (drawerOpened.read()) return drawerOpened.write(false);
  const action = backActionOfRoute(staffInfo, router.currentRoute.read());
  switch (action.tag) {
    case "GoBack":
      return router.back();
    case "MoveToBackground":
      return device.moveToBackground();
    case "GoLateral":
      return router.navigateLateral(action.route);
    case "DoNothing":
  }
}
