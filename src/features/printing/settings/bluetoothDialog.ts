import type { BluetoothSerial } from "../../../device/mobileDevice.ts";
import { newCall } from "../../../fennic/call.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidget, dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import { combine } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { BluetoothDeviceInfo } from "../../../model/printing/hostPrinters.ts";
import { withBluetoothConnection } from "../../../printers/escPos/escPosPrinter.ts";
import { withFieldId } from "../../../ui/action.ts";
import { alertBox } from "../../../ui/alertBox.ts";
import { mdcTextButton } from "../../../ui/buttons.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "../../../ui/dialog.ts";
import { listItemText, mdcListDiv, paragraph, plainDiv } from "../../../ui/elements.ts";
import { loadPageData } from "../../../ui/loading.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { bluetoothDeviceName } from "./printerKinds.ts";
import { tryPrinter, withDetails } from "./tryPrinter.ts";

function progress(label: string): void {
  mdcIndeterminateProgress();
  paragraph(() => text(label));
}

function failure(error: string, again: () => void): void {
  alertBox("error", error);
  mdcTextButton(withFieldId("BluetoothDialog.tryAgain", again), [], () => text(translateText("generic.tryAgain")));
}

/** The phone's own devices, and below them what else is in reach. */
function deviceList(bluetooth: BluetoothSerial, pick: (device: BluetoothDeviceInfo) => void): void {
  const paired = loadPageData((signal) => tryPrinter((running) => bluetooth.list(running), signal));
  const discovered = loadPageData((signal) => tryPrinter((running) => bluetooth.discoverUnpaired(running), signal));
  const group = ({ answer, loadAgain }: typeof paired): void =>
    dynWidgetWith(answer, (found) => {
      if (!found) return;
      if (!found.ok) return failure(found.error, loadAgain);
      for (const device of found.value) {
        listItemLink(
          actionLink(() => pick(device)),
          () => listItemText(() => text(bluetoothDeviceName(device))),
        );
      }
    });
  mdcListDiv([withClass("list-auto-height")], () => {
    group(paired);
    group(discovered);
  });
  // Always there: the kit sets a list apart that is all that a dialog holds.
  plainDiv(() => {
    whenDyn(
      discovered.answer.map((found) => !found),
      () => progress(translateText("print.progress.discovering")),
    );
    whenDyn(
      combine(paired.answer, discovered.answer, (...groups) =>
        groups.every((found) => found?.ok && !found.value.length),
      ),
      () => paragraph(() => text(translateText("views.settings.printing.noPrintersFound"))),
    );
  });
}

/** Made with the screen; the returned function lets staff choose a printer, which is stored once it has answered. */
export const bluetoothPrinterDialog = (
  bluetooth: BluetoothSerial,
  selected: Ref<BluetoothDeviceInfo | undefined>,
): (() => void) =>
  makeSimpleDialog((close) => {
    const step = newRef(() => progress(translateText("print.progress.enablingBluetooth")));
    const showDevices = (problem?: string): void =>
      step.write(() => {
        if (problem !== undefined) alertBox("error", problem);
        deviceList(bluetooth, choosing.run);
      });
    const choosing = newCall(
      async (device: BluetoothDeviceInfo, signal) => {
        const deviceName = bluetoothDeviceName(device);
        const disconnecting = (): void => step.write(() => progress(translateText("print.progress.disconnecting")));
        step.write(() => progress(translateWith("print.progress.connecting", { deviceName })));
        const tried = await tryPrinter(
          (running) => withBluetoothConnection(bluetooth, device.address, disconnecting, running),
          signal,
        );
        return tried.ok ? { ok: true, value: device } : tried;
      },
      {
        done(device) {
          selected.write(device);
          close();
        },
        failed: (error) =>
          showDevices(withDetails(translateText("print.messages.checkBluetoothPrinterConnection"), error)),
        tell() {}, // whoever has closed the dialog wants another printer, or none
      },
    );
    const enabling = newCall((_: void, signal) => tryPrinter((running) => bluetooth.enable(running), signal), {
      done: () => showDevices(),
      failed: (error) => step.write(() => failure(error, enabling.run)),
      tell() {},
    });

    dialogSurface([attr("id", "print-dialog")], () => {
      dialogTitle([attr("id", "print-dialog-label")], () => text(translateText("print.choosePrinter")));
      dialogContent([withClass("bluetooth-devices"), attr("id", "print-dialog-description")], () =>
        dynWidget(step.dynamic),
      );
      dialogClose(withFieldId("BluetoothDialog.close", close));
    });
    enabling.run();
  });
