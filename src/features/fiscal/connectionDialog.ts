import { parseDecimalInt } from "../../core/number.ts";
import { enumeration, equal, optional } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";
import type { AppConfig } from "../../device/appConfig.ts";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { fieldUserEdits, formField, touchField } from "../../form/field.ts";
import {
  fieldWithId,
  optionalSelectOptions,
  selectChoices,
  selectLike,
  selectOption,
  textInput,
} from "../../form/fieldOperations.ts";
import type { SelectLike } from "../../form/fieldOperations.ts";
import { makeForm, merge, queryParsedOrDefault, queryValidated } from "../../form/form.ts";
import { formGroup, formGroupField, formGroupNoWrap, groupFieldFull, groupFieldTight } from "../../form/formLayout.ts";
import { mdcRadioGroupField } from "../../form/mdcRadio.ts";
import { mdcSelectField } from "../../form/mdcSelect.ts";
import { groupTextField, requiredSignClass } from "../../form/mdcTextField.ts";
import { recordForm } from "../../form/recordForm.ts";
import type { FieldTextCodec } from "../../form/textCodec.ts";
import { failWhen, validateWhen } from "../../form/validations.ts";
import { validDyn } from "../../form/value.ts";
import { translateText } from "../../i18n/texts.ts";
import { NonFiscalPrinterRef } from "../../model/fiscal/fiscalConnection.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import type { PrinterForAccount } from "../../model/printing/printer.ts";
import { hasDevelopmentFeature } from "../../model/staff/permissions.ts";
import { makes, makesWith } from "../../printers/makes.ts";
import { withFieldId } from "../../ui/action.ts";
import { dialogButton } from "../../ui/buttons.ts";
import { mdcListDiv } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import { settingsSwitchItem } from "../../ui/settingsItems.ts";
import type { Session } from "../session.ts";
import "./fiscal.css";

export interface ConnectionDialogEnv extends Pick<Session, "fiscal" | "fiscalizationSettings" | "staffInfo"> {
  readonly config: Pick<AppConfig, "platform">;
  readonly print: Pick<Session["print"], "filterPrinters" | "hasPrinterManagementFeature"> & {
    readonly legacyPrintSettings: Pick<Session["print"]["legacyPrintSettings"], "selectedBluetoothPrinter">;
  };
  readonly updateConnection: (connection: FiscalConnection | undefined) => void;
}

const Family = enumeration(makesWith("label"));
type Family = TypeOf<typeof Family>;

const PrinterChoice = optional(NonFiscalPrinterRef);
type PrinterChoice = TypeOf<typeof PrinterChoice>;
const connectionForm = recordForm({
  family: formField<Family>(),
  host: formField<string>(),
  port: formField<number>(),
  printer: formField<PrinterChoice>(),
});

const portCodec: FieldTextCodec<number> = {
  toString: String,
  parse(entered) {
    const port = parseDecimalInt(entered.trim());
    return port !== undefined && port >= 1 && port <= 65_535
      ? { ok: true, value: port }
      : { ok: false, error: translateText("generic.errors.number") };
  },
};

function familyOptions({ config, staffInfo }: ConnectionDialogEnv, current: Family) {
  const plain = makesWith("protocol").map((family) => selectOption<Family>(makes[family].label, family));
  if (!hasDevelopmentFeature(staffInfo, "WKF") && current !== "WKF") return plain;
  const register = selectOption<Family>(makes.WKF.label, "WKF");
  if (config.platform === "Android") return [...plain, register];
  const label = `${makes.WKF.label} ${translateText("views.settings.fiscalization.message.onlyOnAndroid")}`;
  return [...plain, { ...register, label, disabled: true }];
}

/** A receipt printer that this terminal can reach. */
const isReachable = ({ printer, operatedByThisTerminal }: PrinterForAccount): boolean =>
  printer.info.tag === "VoucherNetworkPrinter" || (printer.info.tag === "BluetoothPrinter" && operatedByThisTerminal);

/** What the virtual register can print on, by name. */
function registerPrinters({ print }: ConnectionDialogEnv): Dynamic<ReadonlyMap<NonFiscalPrinterRef, string>> {
  if (print.hasPrinterManagementFeature) {
    return print
      .filterPrinters(isReachable)
      .map(
        (all) =>
          new Map(
            all.map(({ printer: { id, name } }) => [{ tag: "ManagedEscPosPrinterRef", contents: id } as const, name]),
          ),
      );
  }
  return print.legacyPrintSettings.selectedBluetoothPrinter.dynamic.map(
    (device) =>
      new Map(
        device && [[{ tag: "NotManagedBtEscPosPrinterRef", contents: device } as const, device.name ?? device.address]],
      ),
  );
}

function newConnectionForm(env: ConnectionDialogEnv) {
  const current = env.fiscalizationSettings.connection.read();
  const known = current?.tag === "Dummy" ? undefined : current;
  const family = known?.tag ?? "POSNET";
  const printers = registerPrinters(env);
  const offered = [...printers.read().keys()];
  const stored = known?.tag === "WKF" ? known.nonFiscalPrinter : undefined;
  const chosen = env.print.hasPrinterManagementFeature
    ? offered.find((printer) => equal(PrinterChoice, printer, stored))
    : offered[0];
  const usesNetwork = newRef(family !== "WKF");
  const isEmpty = failWhen<string>(translateText("generic.errors.nonEmpty"), (host) => host.trim() === "");
  const form = makeForm(["FiscalPrinter"], connectionForm, {
    family: { initial: family, options: validDyn(familyOptions(env, family)) },
    host: {
      initial: known?.tag === "WKF" ? "" : (known?.host ?? ""),
      validations: [validateWhen(usesNetwork.dynamic, isEmpty)],
    },
    port: { initial: known?.port ?? makes[family].port },
    printer: { initial: chosen },
  });
  const chosenFamily = queryParsedOrDefault(family, form.family);
  subscribeEvent(() => {
    const now = chosenFamily.read();
    usesNetwork.write(now !== "WKF");
    merge(makes[now].port, form.port);
  }, fieldUserEdits(form.family));
  const drawer = newRef(known?.tag !== "WKF" && (known?.cashDrawerEnabled ?? false));
  return { form, chosenFamily, drawer, printers };
}
type ConnectionForm = ReturnType<typeof newConnectionForm>;

function printerSelect({ form, printers }: ConnectionForm): void {
  const options = printers.map((all) =>
    optionalSelectOptions(
      translateText("generic.none"),
      Array.from(all, ([printer, name]) => selectOption(name, printer)),
    ),
  );
  const field: SelectLike<PrinterChoice> = selectChoices(form.printer, PrinterChoice, options);
  formGroup(() =>
    formGroupField([groupFieldFull], () => mdcSelectField({ field, label: translateText("views.settings.printer") })),
  );
}

function connectionFields(own: ConnectionForm): void {
  const { form, chosenFamily, drawer } = own;
  mdcRadioGroupField({
    field: fieldWithId("fiscal.printer.type", selectLike(form.family, Family)),
    groupModifiers: [withClass("fiscal-choice fiscal-choice--short")],
  });
  const isRegister = holdUniqDyn(chosenFamily.map((family) => family === "WKF"));
  dynWidgetWith(isRegister, (is) => {
    formGroup([formGroupNoWrap], () => {
      if (!is) {
        const label = translateText("generic.ipAddress");
        groupTextField({ field: textInput(form.host), label, props: [requiredSignClass] });
      }
      const port = { field: textInput(form.port, portCodec), label: translateText("generic.port") };
      groupTextField({ ...port, inputMode: "numeric" }, ...(is ? [] : [groupFieldTight]));
    });
    if (is) return printerSelect(own);
    mdcListDiv([withClass("list-auto-height")], () =>
      settingsSwitchItem({
        title: translateText("views.settings.cashDrawer.cashDrawer"),
        secondary: translateText("views.settings.cashDrawer.cashDrawerDescription"),
        value: drawer,
      }),
    );
  });
}

/** Which fiscal device this terminal has, and where that is. */
export function fiscalConnectionDialog(env: ConnectionDialogEnv, close: () => void): void {
  const own = newConnectionForm(env);
  const entered = queryValidated(own.form);
  function save(): void {
    const settings = entered.read();
    if (!settings.ok) return touchField(own.form.host);
    const { family: tag, host, port, printer: nonFiscalPrinter } = settings.value;
    env.updateConnection(
      tag === "WKF"
        ? { tag, host: "localhost", port, nonFiscalPrinter, auth: env.fiscal.wkfAuth.read() }
        : { tag, host: host.trim(), port, cashDrawerEnabled: own.drawer.read() },
    );
    close();
  }
  function remove(): void {
    env.updateConnection(undefined);
    close();
  }
  const dialog = {
    title: translateText("views.settings.fiscalization.printerConfiguration.title"),
    submit: save,
    close: withFieldId("FiscalPrinter.cancel", close),
    others: () =>
      dialogButton(withFieldId("FiscalPrinter.disconnect", remove), [], () => text(translateText("generic.remove"))),
    testId: "FiscalPrinter",
    confirm: translateText("generic.save"),
  };
  formDialog(dialog, () => connectionFields(own));
}
