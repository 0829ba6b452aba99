/*
 * Answers the page's calls to the phone's native service from the simulator's state. `call` looks
 * the action up by name in one table, made up of generated checks and fixes and the actions
 * written out here, and runs it in a later task. Checks read `link.state`, fixes and switches
 * write it through `link.change`, and matters of sound and foreground go to the `PhoneApp`.
 */
import { errorText } from "../../../src/core/errorText.ts";
import type { Json } from "../../../src/core/schema.ts";
import type { PhoneBridge } from "../../../src/device/hostGlobals.ts";
import type { DeviceCheck, DeviceFix } from "../../../src/device/mobileDevice.ts";
import { plainText } from "../../plainText.ts";
import { solvedBy } from "../hostState.ts";
import type { HostLink } from "./link.ts";
import type { PhoneApp } from "./phoneApp.ts";

type Answer = (value?: unknown) => void;
/**
 * `success` may be called many times: the actions that listen call it for each event, and nothing
 * here ends the listening.
 */
type Action = (args: readonly Json[], success: Answer, failure: Answer) => void;

/** Puts right what a fix is for; the real plugin shows the phone's settings or asks. */
export function fix(link: HostLink, name: DeviceFix): void {
  link.report("Phone settings", `${solvedBy[name]} is put right`);
  // Builds a new list without the problem; if it wasn't there, the list keeps its contents.
  link.change({ problems: link.state.problems.filter((problem) => problem !== solvedBy[name]) });
}

/** The phone app's bridge with the service `VEK`. Like the real one it answers later, never within the call. */
export function phoneBridge(link: HostLink, app: PhoneApp): PhoneBridge {
  const done: Action = (_, success) => success();
  // Turns a promise into the two callbacks. Both are given to one `then`, so an error thrown by
  // `success` itself isn't reported as a failure of the action.
  const promised =
    (run: (args: readonly Json[]) => Promise<unknown>): Action =>
    (args, success, failure) =>
      void run(args).then(success, (error: unknown) => failure(errorText(error)));

  // Each check answers whether its problem exists, so `true` is the bad case. The power save check
  // is added by hand, as it isn't taken from `solvedBy`.
  const checks = (Object.values(solvedBy) as readonly DeviceCheck[])
    .concat("isPowerSaveModeEnabled")
    .map((name): [string, Action] => [name, (_, success) => success(link.state.problems.includes(name))]);
  const fixes = (Object.keys(solvedBy) as readonly DeviceFix[]).map((name): [string, Action] => [
    name,
    (_, success) => {
      fix(link, name);
      success();
    },
  ]);
  // Takes these two out of the table, so that calling them fails like any unknown action.
  const {
    isBackgroundRefreshPermissionDenied: _check,
    fixBackgroundRefreshPermission: _fix,
    ...conditions
  } = Object.fromEntries([...checks, ...fixes]);

  const actions: { readonly [name: string]: Action } = {
    ...conditions,
    // With any other setting neither callback is called, and the caller goes on waiting.
    getToken(_, success, failure) {
      const { pushRegistration } = link.state;
      if (pushRegistration === "works") success(link.token);
      if (pushRegistration === "is refused") failure("Refused by the simulator");
    },
    onMessage: (_, success) =>
      link.on("Push", ({ push: { id, data, notification } }) =>
        success({ messageId: id, payload: data, notification }),
      ),
    onTokenRefresh: (_, success) => link.on("NewPushToken", ({ token }) => success(token)),
    onConfigurationChanged: (_, success) => link.onProblemsChanged(success),
    isVekCallerEnabled: (_, success) => success(link.state.isVekCallerOn),
    enableVekCaller([on], success) {
      link.change({ isVekCallerOn: on === true });
      success();
    },
    // The arguments count by position: the first is the restaurant, the fourth the locale, the
    // seventh the title.
    configureVekCaller([restaurantId, , , locale, , , title], success) {
      link.report("Caller identification", `is set up for ${[restaurantId, locale, title].map(plainText).join(", ")}`);
      success();
    },
    fetch: promised(([url, , options]) => app.fetch(url, options)),
    acquireLocks: done,
    releaseLocks: done,
    bringToForeground(_, success) {
      app.toForeground();
      success();
    },
    enableBluetoothImmediately: done,
    disableBluetoothImmediately: done,
    playNotification: promised(([name, isLooped]) => app.play(plainText(name), isLooped === true)),
    stopNotification(_, success) {
      app.silence();
      success();
    },
  };

  return {
    call(service, action, args, success, failure) {
      // Only the table's own names count; `toString`, say, would otherwise be found on the
      // object's prototype.
      const run = service === "VEK" && Object.hasOwn(actions, action) ? actions[action] : undefined;
      // The unknown action fails in a later task as well, so callers see one order of events in
      // both cases.
      setTimeout(() => {
        if (run) run(args, success, failure);
        else failure(`There is no action ${action} of the service ${service}`);
      });
    },
    exitApp() {
      link.report("Phone", "The app has been closed");
      // Leaves a moment for the report to go out before the page is replaced.
      setTimeout(() => location.replace("/simulator"), 100);
    },
  };
}
