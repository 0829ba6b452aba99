/*
 * Draws the settings page as a column of sections, chosen by the rights of the logged-in person,
 * the features of the restaurants and what the device offers. settingsPage makes one state object
 * per page, and settingsView hands it to the sections that need it. That state joins places far
 * apart: clicks on the version at the bottom reveal the magic section above it, and the simulated
 * printer goes through the same updateConnection that the device sections are given. Most other
 * settings are refs from the session, passed straight to the items that edit them.
 */
import type { Backend } from "../../backend/backend.ts";
import type { AppConfig } from "../../device/appConfig.ts";
import { securityPolicyText } from "../../device/appConfig.ts";
import type { MobileDevice } from "../../device/mobileDevice.ts";
import { text } from "../../fennic/dom/builder.ts";
import { whenDyn } from "../../fennic/dom/dynWidget.ts";
import { onDomClickRun, withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import { isUnplaced } from "../../model/checkout/outgoingOrder.ts";
import {
  AutoTripsMode,
  autoTripsModeChoices,
  autoTripsModeLabel,
  DeliveryJobFilter,
  deliveryJobFilterChoices,
  deliveryJobFilterLabel,
} from "../../model/delivery/deliverySettings.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { hasDevelopmentFeature, hasPermission } from "../../model/staff/permissions.ts";
import type { DeviceInfo } from "../../model/staff/sessionRequests.ts";
import type { VekCaller } from "../../stores/callerIdentification.ts";
import { dataFieldId } from "../../ui/attributes.ts";
import { lineBreak, listDivider, paragraph, plainSpan, pageColumn } from "../../ui/elements.ts";
import { confirmDialog, simpleMessage } from "../../ui/messageBox.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { pinEditionDialog } from "../../ui/pinEditionDialog.ts";
import {
  settingsListItem,
  settingsNavigationItem,
  settingsSection,
  settingsSwitchItem,
} from "../../ui/settingsItems.ts";
import { settingsChoiceItem } from "../../ui/settingsChoiceItem.ts";
import { multilineText } from "../../ui/textLines.ts";
import type { Session } from "../session.ts";
import { vekCallerSettingsSection } from "./callerSection.ts";
import { magicOptionsSection } from "./magicOptions.ts";
import { staffAuthorizationSection } from "./staffAuthorization.ts";
import type { StaffAuthorizationEnv } from "./staffAuthorization.ts";

/**
 * The members of Session that are taken whole. Those needed in part are narrowed in SettingsEnv,
 * which leaves a test less to supply.
 */
type OfSession =
  | "autoTrips"
  | "deliveryJobFilter"
  | "enableSounds"
  | "globalInfo"
  | "logout"
  | "mEnableAutostart"
  | "networkError"
  | "openMessageBox"
  | "outbox"
  | "staffInfo"
  | "trackEvent";
export interface SettingsEnv extends Pick<Session, OfSession> {
  /**
   * Two calls for the person's own PIN, plus whatever staffAuthorizationSection requires, since
   * the env is passed on to it.
   */
  readonly backend: Pick<Backend, "generateMyPIN" | "getMyPIN"> & StaffAuthorizationEnv["backend"];
  readonly device: Pick<MobileDevice, "getDeviceInfo">;
  readonly config: Pick<AppConfig, "appVersion" | "platform" | "securityPolicy">;
  /** Absent where the phone can't identify callers. */
  readonly vekCaller: VekCaller | undefined;
  readonly fiscalizationSettings: Pick<Session["fiscalizationSettings"], "connection">;
  readonly print: { readonly legacyPrintSettings: Pick<Session["print"]["legacyPrintSettings"], "printBackend"> };
  readonly editKdsSettings: () => void;
  /** The sections of printing, fiscal devices and the takeaway portal. */
  readonly deviceSections: (state: SettingsState) => void;
}

export interface SettingsState {
  /** Somebody knows how to get at what only developers and support staff should use. */
  readonly showMagicOptions: Dynamic<boolean>;
  /** Sets the fiscal device, or says why it must stay. */
  readonly updateConnection: (connection: FiscalConnection | undefined) => void;
  readonly countVersionClick: () => void;
  readonly deviceInfo: DeviceInfo;
}

/**
 * Called once per page, so the click count starts again at 0 and the magic options are hidden
 * again whenever the page is made anew.
 */
function settingsState(env: SettingsEnv): SettingsState {
  const { device, fiscalizationSettings, openMessageBox, print, trackEvent } = env;
  // Only its dynamic leaves this function, so countVersionClick is the one place that writes it,
  // and nothing sets it back to false.
  const showMagicOptions = newRef(false);
  let clicks = 0;
  return {
    showMagicOptions: showMagicOptions.dynamic,
    countVersionClick() {
      // Clicks 1 to 4 return here and the fifth goes on, as do 10, 15 and so on; the event is then
      // tracked again although the section is already open.
      if (++clicks % 5 !== 0) return;
      trackEvent("vek:enableMagic", []);
      showMagicOptions.write(true);
    },
    updateConnection(connection) {
      // Read at the moment of the change, because the print backend may have been switched since
      // the page was drawn.
      const isPrinter = print.legacyPrintSettings.printBackend.read()?.tag === "FiscalPrinter";
      // Setting a device goes through in any case. Only removal (undefined) is refused, and only
      // while printing uses the fiscal printer, which would otherwise lose its connection.
      if (connection || !isPrinter) return fiscalizationSettings.connection.write(connection);
      const title = translateText("views.settings.fiscalization.errors.cannotRemoveFiscalPrinter");
      const message = translateText("views.settings.fiscalization.message.cannotRemoveFiscalPrinter");
      openMessageBox(simpleMessage({ title, message }));
    },
    deviceInfo: device.getDeviceInfo(),
  };
}

/** Made with the screen; the returned function asks whether to log out. */
function logoutConfirmDialog({ logout, outbox }: Pick<Session, "logout" | "outbox">): () => void {
  // The dialog is made while the section is drawn; its texts are filled in on each press.
  const ask = confirmDialog();
  return () => {
    // Read on each press, so the warning names the orders that are unplaced now, not those from
    // when the page opened. With none, content is undefined and the question stands alone.
    const orders = [...outbox.orders.read().values()].filter(isUnplaced).map(({ label }) => label);
    ask({
      header: translateText("views.settings.logoutDialog.areYouSure"),
      content:
        orders.length > 0 ? translateWith("views.newOrder.ordersStay", { orders: orders.join("; ") }) : undefined,
      accept: translateText("views.settings.logoutDialog.logout"),
      testId: "ConfirmLogoutDialog",
      yes: logout,
    });
  };
}

function accountSection(env: SettingsEnv): void {
  const { backend, staffInfo } = env;
  const { fullName, email, phone, isSharedAccount } = staffInfo;
  settingsSection(translateText("views.settings.section.account"), () => {
    // A missing email or phone is filtered out, so a lone phone number stands without a comma.
    settingsListItem({ title: fullName, secondary: [email, phone].filter(Boolean).join(", ") });
    // Both conditions must hold. The divider belongs to the row and goes with it, so two dividers
    // never meet above logout.
    if (!isSharedAccount && hasDevelopmentFeature(staffInfo, "Settlements")) {
      listDivider();
      settingsNavigationItem({
        id: "editPin",
        title: translateText("views.settings.pin"),
        secondary: translateText("views.settings.pinDescription"),
        run: pinEditionDialog(
          (signal) => backend.getMyPIN(undefined, signal),
          (signal) => backend.generateMyPIN(undefined, signal),
        ),
      });
    }
    listDivider();
    settingsNavigationItem({
      id: "logout",
      title: translateText("views.settings.logout"),
      secondary: translateText("views.settings.logoutWarning"),
      run: logoutConfirmDialog(env),
    });
  });
}

function restaurantsSection({ staffInfo: { restaurants } }: SettingsEnv): void {
  const addresses = restaurants.map(({ name, address }) => `${name}, ${address}`).join("\n");
  settingsSection(translateText("views.settings.section.orders"), () =>
    settingsListItem({
      title: translateText("views.settings.restaurants"),
      // The addresses are joined with line breaks, which multilineText draws as separate lines;
      // hence a drawing function here and not a string.
      secondary: () => multilineText(addresses),
    }),
  );
}

function switchSections({ mEnableAutostart, enableSounds }: SettingsEnv): void {
  // Where the session offers no autostart setting, the whole section is left out instead of
  // showing a dead switch.
  if (mEnableAutostart) {
    settingsSection(translateText("views.settings.section.windowsSettings"), () =>
      settingsSwitchItem({
        title: translateText("views.settings.windowsSettings.autostart"),
        secondary: translateText("views.settings.windowsSettings.autostartDescription"),
        value: mEnableAutostart,
      }),
    );
  }
  settingsSection(translateText("views.settings.section.notifications"), () =>
    settingsSwitchItem({
      title: translateText("views.settings.notifications.sounds"),
      secondary: translateText("views.settings.notifications.description"),
      value: enableSounds,
    }),
  );
}

function kitchenSection({ staffInfo, editKdsSettings }: SettingsEnv): void {
  // One and the same restaurant must have both flags; vekKdsEnabled in one and posEnabled in
  // another don't add up to a kitchen display.
  const hasKitchenDisplay = staffInfo.restaurants.some((one) => one.vekKdsEnabled && one.posEnabled);
  if (!hasKitchenDisplay || !hasPermission(staffInfo, "Kds_Access")) return;
  settingsSection(translateText("views.settings.section.kds"), () =>
    settingsNavigationItem({
      id: "kds",
      title: translateText("views.settings.kds.kds"),
      secondary: translateText("views.settings.kds.kdsDescription"),
      run: editKdsSettings,
    }),
  );
}

function deliverySection({ staffInfo, deliveryJobFilter, autoTrips }: SettingsEnv): void {
  const { restaurants, isDispatcher, isDriver } = staffInfo;
  // Some restaurant must deliver, and the person must be a driver or a dispatcher. Somebody who is
  // both gets both items below.
  if (!restaurants.some((one) => one.vekDeliveryEnabled) || !(isDispatcher || isDriver)) return;
  settingsSection(translateText("views.settings.section.delivery"), () => {
    settingsChoiceItem({
      id: "Delivery.filter",
      title: translateText("views.settings.filter.label"),
      value: deliveryJobFilter,
      keys: DeliveryJobFilter,
      options: deliveryJobFilterChoices,
      display: deliveryJobFilterLabel,
      dialogId: "ChangeDeliveryFilter.SelectDialog",
    });
    // For a driver the section ends with the filter. Returning before the divider keeps it from
    // dangling under the last item.
    if (!isDispatcher) return;
    listDivider();
    settingsChoiceItem({
      id: "Delivery.autoTrips",
      title: translateText("views.settings.autoTrips.label"),
      value: autoTrips,
      keys: AutoTripsMode,
      options: autoTripsModeChoices,
      display: autoTripsModeLabel,
      dialogId: "ChangeAutoTrips.SelectDialog",
    });
  });
}

function aboutThisTerminal({ config, staffInfo }: SettingsEnv, { deviceInfo, countVersionClick }: SettingsState): void {
  const { manufacturer, model, serialNo, platform, platformVersion } = deviceInfo;
  // A centred paragraph with the name on one line and the value beneath. The value is a function
  // because it draws its own spans.
  const fact = (name: string, value: () => void): void =>
    paragraph([withClass("u-text-center")], () => {
      text(name);
      lineBreak();
      value();
    });
  const muted = withClass("u-text-muted");
  fact(translateText("views.settings.appVersion"), () =>
    plainSpan([muted, onDomClickRun(countVersionClick)], () => {
      // The id covers the number alone, but the click is handled by the span around it, so
      // pressing the policy or the platform counts as well.
      plainSpan([dataFieldId("appVersion")], () => text(config.appVersion));
      text(` (${securityPolicyText(config.securityPolicy)}, ${config.platform})`);
    }),
  );
  // Facts the device doesn't give are dropped before joining: manufacturer Acme and model T1 alone
  // make "Acme T1", without spare spaces.
  fact(translateText("views.settings.deviceInfo"), () =>
    plainSpan([muted], () =>
      text([manufacturer, model, serialNo, platform, platformVersion].filter(Boolean).join(" ")),
    ),
  );
  fact("Terminal Id", () => plainSpan([muted], () => text(String(staffInfo.terminalId))));
}

/**
 * The order of the calls is the order of the sections on the page. The kitchen and delivery
 * sections check their own conditions and may draw nothing; for staff accounts and caller
 * identification the check stands here.
 */
function settingsView(env: SettingsEnv, state: SettingsState): void {
  const { staffInfo, vekCaller, deviceSections, globalInfo } = env;
  accountSection(env);
  restaurantsSection(env);
  switchSections(env);
  kitchenSection(env);
  deviceSections(state);
  deliverySection(env);
  if (staffInfo.isAdmin && hasDevelopmentFeature(staffInfo, "Settlements")) {
    // The env fits as it is, except for accountId, which has to be lifted out of staffInfo.
    staffAuthorizationSection({ ...env, accountId: staffInfo.accountId });
  }
  if (vekCaller) vekCallerSettingsSection(vekCaller);
  // Sets a device instead of removing one, so updateConnection doesn't refuse it even while a
  // fiscal printer is in use.
  const simulateReceiptPrinter = (): void => state.updateConnection({ tag: "Dummy" });
  // The section appears in this place once the fifth click is counted. The upgrade store supplies
  // checkForUpgrade and performUpgrade, and it is spread when the section is drawn, not when the
  // page is.
  whenDyn(state.showMagicOptions, () => magicOptionsSection({ ...globalInfo.upgradeStore, simulateReceiptPrinter }));
  aboutThisTerminal(env, state);
}

/** Who is logged in, and how this terminal is set up for this person. */
export function settingsPage(env: SettingsEnv): PageLayout {
  // Made outside body, so the click count and the revealed section don't depend on when the body
  // is drawn.
  const state = settingsState(env);
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(env.globalInfo), title: constDyn(translateText("views.settings.title")) },
    body: () => pageColumn(() => settingsView(env, state)),
  });
}
