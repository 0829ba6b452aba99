/*
 * Finds out which settings of the device stand in the way of its use and keeps the answer current.
 * A verification runs the device's check for each relevant issue, writes what it found to a shared
 * ref and then reports it to the backend. It is started through the dynamic set of relevant
 * issues, by the device's change and resume signals, after a fix, or by a caller. Readers such as
 * the location status follow the ref and start no checks themselves.
 */
import { onCleanup } from "../core/environment.ts";
import type { SortedSet } from "../core/sortedMap.ts";
import { abortable, scopedTasks } from "../core/task.ts";
import { forEachDyn, uniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import type { ReportConfigurationIssues } from "../model/staff/sessionRequests.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import { readAppConfig } from "./appConfig.ts";
import type { AppConfig } from "./appConfig.ts";
import { configurationIssues, issueSet, relevantConfigurationIssues } from "./configurationIssues.ts";
import type { ConfigurationIssue, TerminalUse } from "./configurationIssues.ts";
import type { DeviceCheck, DeviceFix, MobileDevice } from "./mobileDevice.ts";

export interface DeviceSetup {
  /** What the last verification found. */
  readonly currentIssues: Ref<SortedSet<ConfigurationIssue>>;
  /** Asks the device to mend the issue; absent where it can't. The issue stays until a verification no longer finds it. */
  readonly fixIssue: (issue: ConfigurationIssue) => (() => void) | undefined;
  readonly verifyIssues: () => void;
  /** After each change that the device has reported. */
  readonly configurationChangedEvent: Event<void>;
}

export const isConfigurationIssuePresent = (
  device: Pick<MobileDevice, DeviceCheck>,
  issue: ConfigurationIssue,
  signal: AbortSignal,
): Promise<boolean> => abortable(device[configurationIssues[issue].check](signal), signal);

/** The issue itself when it is present. */
export const detectConfigurationIssue = async (
  ...given: Parameters<typeof isConfigurationIssuePresent>
): Promise<ConfigurationIssue | undefined> => ((await isConfigurationIssuePresent(...given)) ? given[1] : undefined);

export function configurationIssueFix(
  device: Pick<MobileDevice, DeviceFix>,
  config: Pick<AppConfig, "platform" | "securityPolicy">,
  issue: ConfigurationIssue,
): (() => void) | undefined {
  // The issue table picks the method's name from the platform and security policy, and may pick
  // none. The method is handed out detached from the device, so it must not rely on `this`.
  const fix = configurationIssues[issue].fix(config);
  return fix && device[fix];
}

interface DeviceSetupOptions {
  readonly device: Pick<MobileDevice, DeviceCheck | DeviceFix | "onConfigurationChanged" | "onResume">;
  readonly backend: {
    readonly reportConfigurationIssues: (request: ReportConfigurationIssues, signal: AbortSignal) => Promise<unknown>;
  };
  readonly staffInfo: Pick<StaffInfo, "accountId" | "isDriver" | "isOrderManager">;
  readonly use: TerminalUse;
}

/** Watches the device's settings until the scope ends, and tells the backend what is wrong with them. */
export function newDeviceSetup({ device, backend, staffInfo, use }: DeviceSetupOptions): DeviceSetup {
  const config = readAppConfig();
  const relevant = relevantConfigurationIssues(staffInfo, use);
  const currentIssues = newRef(issueSet());
  const changed = newRootEvent<void>();
  const startScoped = scopedTasks(); // the device can't forget its handlers

  // Checks run one after another. If one rejects, the whole pass ends: the ref keeps its former
  // set and nothing is reported.
  async function verify(signal: AbortSignal): Promise<void> {
    const found: ConfigurationIssue[] = [];
    for (const issue of relevant.read()) {
      if (await isConfigurationIssuePresent(device, issue, signal)) found.push(issue);
    }
    // The signal may abort after the last check has answered; without this line an outdated pass
    // would still overwrite the ref.
    signal.throwIfAborted();
    // Written before the report, so the page sees the new issues even when the backend can't be
    // reached.
    currentIssues.write(issueSet(found));
    await backend.reportConfigurationIssues({ accountId: staffInfo.accountId, configurationIssues: found }, signal);
  }
  const verifyIssues = (): void =>
    startScoped((signal) =>
      verify(signal).catch((error: unknown) => {
        // Rejecting is the normal end of an aborted pass, so only other errors are logged.
        if (!signal.aborted) console.error("Unable to check the device's configuration", error);
      }),
    );

  forEachDyn(verifyIssues, relevant);
  device.onConfigurationChanged(() => {
    // This doesn't wait for the result, so listeners of the event can't count on `currentIssues`
    // being up to date yet.
    verifyIssues();
    startScoped(() => changed.fire());
  });
  onCleanup(device.onResume(verifyIssues));

  return {
    currentIssues,
    verifyIssues,
    configurationChangedEvent: changed.event,
    fixIssue(issue) {
      const fix = configurationIssueFix(device, config, issue);
      return (
        fix &&
        (() => {
          // A fix returns nothing to wait for. The verification that follows may therefore still
          // find the issue, and a later change or resume checks again.
          fix();
          verifyIssues();
        })
      );
    },
  };
}

/** The device gives its position. */
export const locationTrackingStatus = ({ currentIssues }: Pick<DeviceSetup, "currentIssues">): Dynamic<boolean> =>
  uniqDyn(
    currentIssues.dynamic.map(
      (issues) => !issues.has("LocationServiceDisabled") && !issues.has("LocationPermissionDenied"),
    ),
  );
