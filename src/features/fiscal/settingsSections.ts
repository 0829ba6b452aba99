import { utcToLocalDateTime } from "../../core/localDateTime.ts";
import { equal } from "../../core/schema.ts";
import { hostGlobals } from "../../device/hostGlobals.ts";
import { newMultiChoiceRef } from "../../fennic/choiceRef.ts";
import { text } from "../../fennic/dom/builder.ts";
import { whenDyn, whenJustDyn } from "../../fennic/dom/dynWidget.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Ref } from "../../fennic/ref.ts";
import { multiSelectChoiceRef, selectOption } from "../../form/fieldOperations.ts";
import { mdcCheckboxListDialog } from "../../form/mdcCheckbox.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import { allCashDrawerTriggers, CashDrawerTrigger } from "../../model/fiscal/fiscalConnection.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { makesWith } from "../../printers/makes.ts";
import { dataFieldId } from "../../ui/attributes.ts";
import { makeSimpleDialog } from "../../ui/dialog.ts";
import { hint, listDivider } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import {
  settingsListItem,
  settingsNavigationItem,
  settingsSection,
  settingsSwitchItem,
} from "../../ui/settingsItems.ts";
import type { Session } from "../session.ts";
import { fiscalConnectionDialog } from "./connectionDialog.ts";
import type { ConnectionDialogEnv } from "./connectionDialog.ts";
import { cancelTransactionFiscalAction, connectionTestFiscalAction, dailyReportFiscalAction } from "./fiscalActions.ts";
import type { FiscalAction } from "./fiscalActions.ts";
import { connectionCashDrawerEnabled } from "./fiscalSettings.ts";

export interface FiscalSettingsEnv extends ConnectionDialogEnv, Pick<Session, "fiscalizationEnabled" | "now" | "tz"> {}

function connectionText(connection: FiscalConnection | undefined): string {
  if (!connection) return "";
  if (connection.tag === "Dummy") return translateText("views.settings.fiscalization.simulation");
  const { tag, host, port } = connection;
  if (tag !== "WKF") return `${tag}: ${host}:${port}`;
  const printerStatus = translateText(connection.nonFiscalPrinter ? "generic.yes" : "generic.none");
  return translateWith("views.settings.fiscalization.wkfConfigPreview", { host, port: `${port}`, printerStatus });
}

/** The fiscal device: which one it is, and what can be asked of it here. */
function fiscalPrinterSettingsSection(env: FiscalSettingsEnv): void {
  const { fiscal, fiscalizationSettings, now, tz } = env;
  const connection = fiscalizationSettings.connection.dynamic;
  const isOneOf = (...tags: readonly FiscalConnection["tag"][]) =>
    connection.map((device) => device !== undefined && tags.includes(device.tag));
  settingsSection(translateText("views.settings.section.fiscalization"), () => {
    settingsNavigationItem({
      id: "Fiscalization.edit",
      title: translateText("views.settings.fiscalPrinterAddress"),
      secondary: connection.map(connectionText),
      run: makeSimpleDialog((close) => fiscalConnectionDialog(env, close)),
    });
    whenJustDyn(fiscal.posTaskCb, (run) => {
      function row(id: string, title: PlainKey, action: () => FiscalAction): void {
        listDivider();
        settingsNavigationItem({
          id: `Fiscalization.${id}`,
          title: translateText(title),
          run: () => run.read()(action()),
        });
      }
      row("testConnection", "views.settings.printing.fiscal.testConnection", connectionTestFiscalAction);
      whenDyn(isOneOf(...makesWith("cancels")), () =>
        row(
          "cancelCurrentTransaction",
          "views.settings.fiscalization.action.cancelCurrentTransaction",
          cancelTransactionFiscalAction,
        ),
      );
      row("printDailyReport", "views.settings.fiscalization.action.printDailyReport", () =>
        dailyReportFiscalAction(utcToLocalDateTime(now(), tz).date),
      );
      listDivider();
      settingsSwitchItem({
        title: translateText("views.settings.fiscalization.autoPrint"),
        secondary: translateText("views.settings.fiscalization.autoPrintDescription"),
        value: fiscalizationSettings.autoPrintEnabled,
      });
      whenDyn(isOneOf("WKF"), () => {
        listDivider();
        const warning = translateText("views.settings.printing.fiscal.wkfWarning");
        settingsListItem({ title: () => hint(() => text(warning)) });
      });
    });
  });
}

const triggerTexts: { readonly [T in CashDrawerTrigger["tag"]]: PlainKey } = {
  ReceiptPrintedTrigger: "views.settings.cashDrawer.receiptPrintedTrigger",
  OrderArchivedTrigger: "views.settings.cashDrawer.orderArchivedTrigger",
  ButtonClickedTrigger: "views.settings.cashDrawer.buttonClickedTrigger",
};
const triggerText = ({ tag }: CashDrawerTrigger): string => translateText(triggerTexts[tag]);

function cashDrawerTriggerDialog(triggers: Ref<readonly CashDrawerTrigger[]>, close: () => void): void {
  const chosen = newMultiChoiceRef(CashDrawerTrigger, constDyn(allCashDrawerTriggers), triggers.read());
  function save(): void {
    const ticked = chosen.currentChoices.read();
    triggers.write(allCashDrawerTriggers.filter((one) => ticked.some((other) => equal(CashDrawerTrigger, one, other))));
    close();
  }
  const title = translateText("views.settings.cashDrawer.openTriggerDialogTitle");
  const confirmProps = [dataFieldId("DrawerTrigger.save")];
  formDialog({ title, submit: save, close, testId: "DrawerTrigger", confirmProps }, () =>
    mdcCheckboxListDialog(
      multiSelectChoiceRef(chosen, (trigger) => selectOption(triggerText(trigger), trigger), CashDrawerTrigger),
    ),
  );
}

/** When the cash drawer opens. */
const cashDrawerTriggerSetting = (triggers: Ref<readonly CashDrawerTrigger[]>): void =>
  settingsSection(translateText("views.settings.section.cashDrawer"), () =>
    settingsNavigationItem({
      id: "Fiscalization.cashDrawer",
      title: translateText("views.settings.cashDrawer.openTrigger"),
      secondary: triggers.dynamic.map((chosen) =>
        chosen.length === 0 ? translateText("views.settings.cashDrawer.neverOpen") : chosen.map(triggerText).join(", "),
      ),
      run: makeSimpleDialog((close) => cashDrawerTriggerDialog(triggers, close)),
    }),
  );

/** Both among the settings, where there is a device or could be one. */
export function fiscalSettings(env: FiscalSettingsEnv): void {
  const { fiscal, fiscalizationEnabled, fiscalizationSettings } = env;
  const canBeSet = fiscalizationEnabled && hostGlobals.Socket !== undefined;
  whenDyn(
    fiscal.fiscalPrinterConfigured.map((isSet) => isSet || canBeSet),
    () => fiscalPrinterSettingsSection(env),
  );
  whenDyn(connectionCashDrawerEnabled(fiscalizationSettings.connection.dynamic), () =>
    cashDrawerTriggerSetting(fiscalizationSettings.cashDrawerOpenTriggers),
  );
}
