/*
 * Builds the page on which a printer is added or edited. The stored printer, or `initial` for a
 * new one, is merged into a single form; the fields edit that form, and saving and the test
 * printout read it back validated. Two refs remember whether saving or a test has been tried, and
 * so decide where errors show. As long as the form holds no printer info, the page shows a notice
 * in place of the fields and can't save.
 */
import "../printing.css";
import { equal, optional } from "../../../core/schema.ts";
import { text } from "../../../fennic/dom/builder.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { unlessDyn, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, forEachDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { showErrorsContext } from "../../../form/context.ts";
import type { FormField } from "../../../form/field.ts";
import { liveInput, selectLike, textInput } from "../../../form/fieldOperations.ts";
import { addContext, merge, queryParsed, queryValidated } from "../../../form/form.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formGroupNoWrap,
  formSection,
  groupFieldTight,
  onSubmitPrevent,
  sectionNoBorderTop,
} from "../../../form/formLayout.ts";
import { mdcRadioGroupField } from "../../../form/mdcRadio.ts";
import { groupTextField, requiredSignClass } from "../../../form/mdcTextField.ts";
import { fieldTextCodecInt } from "../../../form/textCodec.ts";
import { combineValidatedDyn } from "../../../form/value.ts";
import type { ValidatedDyn } from "../../../form/value.ts";
import { variantFormWidget } from "../../../form/variantForm.ts";
import { translateText } from "../../../i18n/texts.ts";
import { PrinterProtocol } from "../../../model/printing/printer.ts";
import type { PrinterInfo } from "../../../model/printing/printer.ts";
import { fiscalConnectionOf } from "../../../printers/makes.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dataFieldId, dataTestId, testIdAttr } from "../../../ui/attributes.ts";
import { mdcTextButton } from "../../../ui/buttons.ts";
import { section, pageColumn } from "../../../ui/elements.ts";
import { iconPrint } from "../../../ui/icons.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { saveFooter } from "../../../ui/saveFooter.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import { canOperate, printerTypeLabel, printerTypeOf } from "../settings/printerKinds.ts";
import { bluetoothConnectionTest, connectionTestDialog, networkConnectionTest } from "./connectionTestDialog.ts";
import { missingPrinter } from "./missingPrinter.ts";
import { newPrinterForm, PrinterFields, savePrinter, testPrinter } from "./printerForm.ts";
import type { PrinterForm, PrinterFormEnv } from "./printerForm.ts";

/**
 * A printer that has an ident, such as a Bluetooth one, is titled with it; the others get the name
 * of their type.
 */
const formTitle = (info: PrinterInfo): string => ("ident" in info ? info.ident : printerTypeLabel(printerTypeOf(info)));

const textField = (field: FormField<string>, label: string): void =>
  groupTextField({ field: liveInput(textInput(field)), label, props: [requiredSignClass] });
/**
 * The form holds a number but the input holds text. The codec goes between them, so "two" is
 * refused and never reaches a request.
 */
const numberField = (field: FormField<number>, label: string, ...size: readonly Prop[]): void =>
  groupTextField({ field: liveInput(textInput(field, fieldTextCodecInt)), label, inputMode: "numeric" }, ...size);

interface NetworkFields {
  readonly host: FormField<string>;
  readonly port: FormField<number>;
}
const addressFields = ({ host, port }: NetworkFields): void =>
  formGroup([formGroupNoWrap], () => {
    textField(host, translateText("views.settings.printing.printerIpAddress"));
    numberField(port, translateText("views.settings.printing.printerPort"), groupFieldTight);
  });

/** The value when it is good; else its fields say from now on what is wrong. */
type Check = <T>(value: ValidatedDyn<T>) => T | undefined;

/**
 * Lays out the name and then the fields of the printer's kind. The variant widget picks the branch
 * by the tag of `info`, so a branch deals only with fields that its kind has. `check` is run when
 * a test button is pressed, not while the fields are built.
 */
function fields(env: PrinterFormEnv, form: PrinterForm, check: Check): void {
  // One dialog serves the Bluetooth and the voucher printers; a fiscal printer is tested through
  // the environment instead.
  const openTest = connectionTestDialog();
  const copies = (): void => numberField(form.copies, translateText("views.settings.numberOfCopies"));
  function testButton(tag: PrinterInfo["tag"], run: () => void): void {
    if (!canOperate(env.device, { tag })) return; // a trial would tell nothing
    const props = [withClass("printer-form__test"), testIdAttr("test")];
    mdcTextButton(withFieldId(`PrinterForm.${tag}.test`, run), props, () =>
      text(translateText("views.settings.printing.fiscal.testConnection")),
    );
  }

  formGroup(() => textField(form.name, translateText("views.settings.printing.printerName")));
  variantFormWidget(form.info, {
    SystemPrinter: () => formGroup(copies),
    BluetoothPrinter({ ident }) {
      formGroup(copies);
      testButton("BluetoothPrinter", () => {
        // Undefined means that the ident was refused: its field now shows why, and no dialog
        // opens.
        const address = check(queryValidated(ident));
        if (address !== undefined) openTest(bluetoothConnectionTest(env.device.bluetooth, address));
      });
    },
    FiscalNetworkPrinter(printer) {
      mdcRadioGroupField({ field: selectLike(printer.protocol, PrinterProtocol) });
      addressFields(printer);
      formGroup(copies);
      testButton("FiscalNetworkPrinter", () => {
        // The protocol is validated along with host and port, because the connection is made from
        // all of them.
        const address = check(queryValidated(printer));
        if (address) env.fiscalPrinters.testConnection(fiscalConnectionOf(address));
      });
    },
    VoucherNetworkPrinter({ charactersPerLine, host, port }) {
      addressFields({ host, port });
      formGroup([formGroupNoWrap], () => {
        formGroupField(() =>
          numberField(charactersPerLine, translateText("views.settings.printing.charactersPerLine")),
        );
        copies();
      });
      // Combines only what is needed to reach the printer. With 31 characters per line, which
      // saving refuses, the address still counts as good.
      const address = combineValidatedDyn(queryValidated(host), queryValidated(port), (name, number) => ({
        host: name,
        port: number,
      }));
      testButton("VoucherNetworkPrinter", () => openTest(networkConnectionTest(check(address))));
    },
  });
}

/** Adds a printer, or changes how one is called and reached. */
export function printerFormPage(env: PrinterFormEnv): PageLayout {
  const { exit, globalInfo, initial, print, printerId } = env;
  const form = newPrinterForm();
  // Set by a connection test or a test printout, and never set back while the page is open.
  const hasTested = newRef(false);
  const hasSubmitted = newRef(false);
  // Saving shows errors in the whole form, a test only those within `info`. Testing with no name
  // and a wrong port therefore marks the port and leaves the name alone.
  addContext(showErrorsContext(hasSubmitted.dynamic), form);
  addContext(
    showErrorsContext(combine(hasSubmitted.dynamic, hasTested.dynamic, (submitted, tested) => submitted || tested)),
    form.info,
  );
  const checkAfter =
    (hasPressed: Ref<boolean>): Check =>
    (value) => {
      // Written even if the value turns out good, and before it is read, so that the press which
      // is refused also brings up the errors.
      hasPressed.write(true);
      const current = value.read();
      return current.ok ? current.value : undefined;
    };

  // A new printer has fixed starting values, while an existing one is followed in the list for as
  // long as the page is open.
  const stored = printerId === undefined ? constDyn(initial) : print.lookupPrinter(printerId);
  // The printer may be missing just because the list hasn't been loaded, so it is asked for. The
  // subscription below fills the form when it arrives.
  if (!stored.read()) print.performPrinterSync();
  // Only changes of this printer: others would wipe what is being typed.
  forEachDyn(
    (printer) => {
      // A printer that vanishes from the list leaves the form as it is, so what was typed can
      // still be saved. The comparison below looks at the form's own fields only: new printables
      // don't get here, but a name changed elsewhere does and replaces the typed one.
      if (printer) merge(printer, form);
    },
    uniqDynBy((before, now) => equal(optional(PrinterFields), before, now), stored),
  );
  // Parsed but not validated: an empty host, which validation refuses, must not take the fields
  // off the page while they are being filled in.
  const info = queryParsed(form.info);
  const isThere = info.map(({ ok }) => ok);
  const saving = savePrinter(env);
  const testing = testPrinter(env);
  function save(): void {
    const entered = checkAfter(hasSubmitted)(queryValidated(form));
    if (entered) saving.run(entered);
  }
  // Validates `info` alone, so a test page can be printed before the printer has a name.
  function printTestPage(): void {
    const entered = checkAfter(hasTested)(queryValidated(form.info));
    if (entered) testing.run(entered);
  }

  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: info.map((current) => (current.ok ? formTitle(current.value) : "")),
      // Follows what the form holds now, not what is stored, and offers the button only for a kind
      // of printer that this device can operate.
      extraButtons: () =>
        whenDyn(
          info.map((current) => current.ok && canOperate(env.device, current.value)),
          () =>
            toolbarIconButton({
              title: translateText("views.settings.testPrintout"),
              icon: iconPrint,
              testId: "PrinterForm.testPrintout",
              action: printTestPage,
            }),
        ),
    },
    body() {
      pageColumn(() => {
        // The browser's own form submission is stopped, since it would load the page anew; saving
        // goes through the footer instead.
        whenDyn(isThere, () =>
          formElement([onSubmitPrevent(() => {})], () =>
            section([withClass("section--no-header"), dataTestId("addPrinterForm")], () =>
              formSection([sectionNoBorderTop], () => fields(env, form, checkAfter(hasTested))),
            ),
          ),
        );
        unlessDyn(isThere, () => missingPrinter(env));
      });
      // Keeps everything else of the saving call but replaces its `run`, so that the footer's
      // button goes through validation first.
      saveFooter({
        cancel: exit,
        cancelProps: [testIdAttr("cancel"), dataFieldId("PrinterForm.cancel")],
        save: { ...saving, run: save },
        canSave: isThere,
        confirm: translateText(printerId === undefined ? "generic.add" : "generic.save"),
        confirmProps: [testIdAttr("add"), dataFieldId("PrinterForm.submit")],
      });
    },
  });
}
