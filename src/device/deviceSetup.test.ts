/*
 * Checks which problems of a terminal are found, reported and mended for a given person. `start`
 * builds a `newDeviceSetup` inside a cleanup scope around a device whose checks answer from a set
 * that the test changes. Each test alters that set, gives an occasion for a verification, waits
 * with `settled`, and then compares the reports and the current issues. The last test needs none
 * of this and only counts the fixes that each build offers.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { AccountId } from "../core/uuid.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import { subscribeEventUnscoped } from "../fennic/event.ts";
import type { AppConfig } from "./appConfig.ts";
import { allConfigurationIssues, configurationIssues } from "./configurationIssues.ts";
import type { ConfigurationIssue } from "./configurationIssues.ts";
import { configurationIssueFix, locationTrackingStatus, newDeviceSetup } from "./deviceSetup.ts";
import { byName, deviceChecks, deviceFixes, idleDevice } from "./mobileDevice.ts";

const page = globalThis as { config?: unknown };
const texts = ["alertUrl", "appVersion", "cmsUrl", "currentBackendUrl", "defaultBackendUrl", "embedMapApiKey"];
const config = {
  ...Object.fromEntries([...texts, "mapboxAccessToken", "mapStyleUrl", "sentryRelease"].map((key) => [key, ""])),
  alternativeBackendUrls: [],
  deviceTest: false,
  environment: "test",
  liveOrdersConfirmForReal: false,
  platform: "Android",
  securityPolicy: "unrestricted",
};
/**
 * A timer fires only after the pending promise callbacks have run. As the device's checks and the
 * backend here answer without timers of their own, a verification is through by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const accountId = AccountId(7);
beforeEach(() => {
  page.config = config;
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  delete page.config;
  vi.restoreAllMocks();
});

/** A terminal whose problems are a list, with what it reports and the fixes that were asked for. */
function start(staff: { readonly isDriver?: boolean; readonly isOrderManager?: boolean }) {
  // Read anew at each check, so a test can add or clear problems between two verifications.
  const problems = new Set<ConfigurationIssue>();
  const reported: (readonly string[])[] = [];
  const fixes: string[] = [];
  // All start as false, so issues that matter only for printing or for recognising callers don't
  // count until a test says otherwise.
  const [operatesPrinter, printsOverBluetooth, identifiesCallers] = [1, 2, 3].map(() => newRootDynamic(false));
  let handlers: (() => void)[] = [];
  let changed = (): void => {};
  // Goes from the check back to the issues: a check answers true as long as an issue in the set
  // names it.
  const isPresent = (check: string): boolean =>
    [...problems].some((issue) => configurationIssues[issue].check === check);
  const device = {
    ...idleDevice,
    ...byName(deviceChecks, (check) => () => Promise.resolve(isPresent(check))),
    ...byName(deviceFixes, (fix) => () => void fixes.push(fix)),
    onConfigurationChanged: (handler: () => void) => void (changed = handler),
    onResume(handler: () => void) {
      handlers.push(handler);
      // Makes a new array instead of changing the old one, so a handler may remove itself while
      // `resume` is still going through the list.
      return () => void (handlers = handlers.filter((other) => other !== handler));
    },
  };
  const [setup, end] = runCleanupScope(() =>
    newDeviceSetup({
      device,
      backend: {
        async reportConfigurationIssues(request) {
          expect(request.accountId).toBe(accountId);
          reported.push(request.configurationIssues);
        },
      },
      staffInfo: { accountId, isDriver: false, isOrderManager: false, ...staff },
      use: {
        operatesPrinter: operatesPrinter!.dynamic,
        printsOverBluetooth: printsOverBluetooth!.dynamic,
        identifiesCallers: identifiesCallers!.dynamic,
      },
    }),
  );
  const resume = (): void => handlers.forEach((handler) => handler());
  return {
    setup,
    end,
    problems,
    reported,
    fixes,
    identifiesCallers: identifiesCallers!,
    resume,
    // Wrapped so that the handler is looked up at the time of the call; passing `changed` itself
    // would fix whichever function it held when `start` returned.
    changed: () => changed(),
  };
}

test("What disturbs this person is reported, in a fixed order, at each occasion", async () => {
  const { setup, end, problems, reported, resume, changed, identifiesCallers } = start({ isDriver: true });
  await settled();
  // Every known issue is present, yet only the nine that concern a driver may be reported.
  for (const issue of allConfigurationIssues) problems.add(issue);
  resume();
  await settled();
  const driving = [
    "BackgroundRefreshPermissionDenied",
    "BatteryOptimisationEnabled",
    "PowerSaveModeEnabled",
    "LocationServiceDisabled",
    "LocationPermissionDenied",
    "FullAccuracyLocationDenied",
    "BackgroundLocationPermissionDenied",
    "ManageOverlayPermissionDenied",
    "NotificationPermissionDenied",
  ];
  // The empty list comes from the verification that the setup makes by itself at its start, the
  // second from `resume`.
  expect(reported).toEqual([[], driving]);
  expect(locationTrackingStatus(setup).read()).toBe(false);

  // The change alone sets off a verification, without a call to `resume`. The new issue takes the
  // eighth place, between two that were already known, so the order doesn't depend on when an
  // issue was found.
  identifiesCallers.set(true);
  await settled();
  expect(reported[2]).toEqual([...driving.slice(0, 7), "ReadCallLogDenied", ...driving.slice(7)]);
  problems.clear();
  let occasions = 0;
  const forget = subscribeEventUnscoped(() => (occasions += 1), setup.configurationChangedEvent);
  changed();
  await settled();
  // One change of the configuration gives one event and one report, and that report is empty
  // because the problems are gone.
  expect([reported[3], occasions, [...setup.currentIssues.read()]]).toEqual([[], 1, []]);
  expect(locationTrackingStatus(setup).read()).toBe(true);
  forget();
  end();
});

test("A check that fails keeps what was found before", async () => {
  const { setup, end, problems, reported } = start({ isOrderManager: true });
  await settled();
  problems.add("PowerSaveModeEnabled");
  setup.verifyIssues();
  await settled();
  // Makes the mere lookup of this issue throw, and so the verification that reads it.
  const broken = vi.spyOn(configurationIssues, "NotificationPermissionDenied", "get");
  broken.mockImplementation(() => {
    throw new Error("no answer");
  });
  problems.clear();
  setup.verifyIssues();
  await settled();
  broken.mockRestore();
  // The power save problem was already cleared, but the failed verification is given up as a
  // whole: the old result stays and no third report is sent. The failure shows only in the
  // console.
  expect([...setup.currentIssues.read()]).toEqual(["PowerSaveModeEnabled"]);
  expect(reported).toHaveLength(2);
  expect(console.error).toHaveBeenCalledOnce();
  end();
});

test("A fix is followed by a verification", async () => {
  const { setup, end, fixes, reported } = start({ isDriver: true });
  await settled();
  // Gives a function where a fix exists, and undefined where the person has to help themselves, as
  // with the power save mode.
  setup.fixIssue("LocationServiceDisabled")!();
  expect(setup.fixIssue("PowerSaveModeEnabled")).toBeUndefined();
  await settled();
  // The first report comes from the start, the second from the verification after the fix.
  expect([fixes, reported.length]).toEqual([["fixLocationService"], 2]);
  end();
});

test("Once its scope has ended, it does nothing any more", async () => {
  const { setup, end, problems, reported, resume, changed } = start({ isDriver: true });
  problems.add("PowerSaveModeEnabled"); // while the first verification runs
  // Ends the scope while the first verification is still waiting for its checks. Its result must
  // then be neither stored nor reported, and the three occasions below must not begin another one.
  // The quiet console shows that this end doesn't count as a failure.
  end();
  resume();
  changed();
  setup.verifyIssues();
  await settled();
  expect([reported, setup.currentIssues.read().size]).toEqual([[], 0]);
  expect(console.error).not.toHaveBeenCalled();
});

// On Android each step from "unrestricted" over "play" to "appstore" takes away one fix, from 11
// down to 9. The numbers have to be adapted when an issue gains or loses a fix.
test.for<[build: Pick<AppConfig, "platform" | "securityPolicy">, fixes: number]>([
  [{ platform: "Android", securityPolicy: "unrestricted" }, 11],
  [{ platform: "Android", securityPolicy: "play" }, 10],
  [{ platform: "Android", securityPolicy: "appstore" }, 9],
  [{ platform: "IOS", securityPolicy: "appstore" }, 5],
  [{ platform: "Web", securityPolicy: "unrestricted" }, 1],
  [{ platform: "Windows", securityPolicy: "unrestricted" }, 0],
])("%o can mend %i issues", ([build, fixes]) => {
  // Only asks whether a fix exists and runs none, so the idle device is enough.
  const mended = allConfigurationIssues.filter((issue) => configurationIssueFix(idleDevice, build, issue));
  expect(mended).toHaveLength(fixes);
});
