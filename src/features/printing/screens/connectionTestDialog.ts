/*
 * Builds a dialog that tries a printer connection and shows how it went. A test pairs the task to
 * run with the advice for a failure; one maker covers network printers, the other Bluetooth.
 * Opening the dialog starts the task through a call, whose result moves a single state between
 * running, passed and failed. Title, content and buttons all follow that state, so a new attempt
 * has to set it back to running before the call starts again.
 */
import type { Task } from "../../../core/task.ts";
import { delay, hostTimer } from "../../../core/timer.ts";
import type { BluetoothSerial } from "../../../device/mobileDevice.ts";
import type { TcpAddress } from "../../../device/tcpSocket.ts";
import { newCall } from "../../../fennic/call.ts";
import { dynText, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import { newRef } from "../../../fennic/ref.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { withBluetoothPrinter, withNetworkEscPosPrinter } from "../../../printers/escPos/escPosPrinter.ts";
import { withFieldId } from "../../../ui/action.ts";
import { disabledWhen, visibleWhen } from "../../../ui/attributes.ts";
import { dialogButton } from "../../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogSurface, dialogTitle, makeDialog } from "../../../ui/dialog.ts";
import { plainDiv } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconDone, iconError } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import { tryPrinter } from "../settings/tryPrinter.ts";

interface ConnectionTest {
  readonly run: Task<unknown>;
  /** What staff should look at when it fails. */
  readonly advice: PlainKey;
}

/** No address: the form's isn't good yet. */
export const networkConnectionTest = (address: TcpAddress | undefined): ConnectionTest => ({
  advice: "print.messages.checkNetworkPrinterConnection",
  // An absent address fails when the test is run, not when it is made, so the form can hand over
  // what it has and staff read the reason in the dialog.
  run(signal) {
    if (!address) throw new Error(translateText("print.errors.hostAndPortFieldsRequired"));
    return withNetworkEscPosPrinter(address, () => {}, signal);
  },
});

/** A success ends it at once, an early failure only when the time is up. */
export const bluetoothConnectionTest = (bluetooth: BluetoothSerial, address: string): ConnectionTest => ({
  advice: "print.messages.checkBluetoothPrinterConnection",
  // Promise.any settles on the first success and ignores a rejection while another promise is
  // pending. The timer's branch can only reject, so it can't win: a printer that refuses after
  // 1000 ms shows as failed at 5000 ms, one that answers after 1000 ms passes right then.
  run: (signal) =>
    Promise.any([
      withBluetoothPrinter(bluetooth, address, () => {}, signal),
      delay(hostTimer, 5000, signal).then(() => Promise.reject(new Error("Test connection timeout."))),
    ]),
});

type TestState = "running" | "passed" | "failed";
const titles: { readonly [S in TestState]: PlainKey } = {
  running: "print.testing.connectionTest",
  passed: "print.progress.connected",
  failed: "print.errors.connectionError",
};

/**
 * Shared by both final states, which differ in icon, colour and text.
 */
const outcome = (shown: Icon, colour: string, key: PlainKey): void => {
  iconWith([withClass(`md-36 ${colour}`)], shown);
  plainDiv(() => text(translateText(key)));
};
/**
 * Only the failed state uses the advice. The switch covers the whole of TestState, so a new state
 * needs a case here and an entry in the titles.
 */
function showState(state: TestState, advice: PlainKey): void {
  switch (state) {
    case "running":
      mdcIndeterminateProgress();
      return plainDiv(() => text(`${translateText("print.progress.connecting_")}...`));
    case "passed":
      return outcome(iconDone, "u-color-success", "print.messages.everythingIsFine");
    case "failed":
      return outcome(iconError, "u-color-error", advice);
  }
}

/** Made with the screen; the returned function opens the dialog, which runs the test at once. */
export const connectionTestDialog = (): ((test: ConnectionTest) => void) =>
  makeDialog(({ run, advice }, close) => {
    const state = newRef<TestState>("running");
    // The signal goes on to the printer's task, so that stopping the call can stop the attempt
    // too.
    const testing = newCall((_: void, signal) => tryPrinter(run, signal), {
      done: () => state.write("passed"),
      failed: () => state.write("failed"),
      tell() {}, // whoever has closed the dialog doesn't wait for it
    });
    // For a repeated attempt: the state still says failed, and without this write the old error
    // and the button would stay in view during the new run.
    const start = (): void => {
      state.write("running");
      testing.run();
    };
    dialogSurface(() => {
      dialogTitle(() => dynText(state.dynamic.map((now) => translateText(titles[now]))));
      dialogContent([withClass("connection-test"), attr("aria-live", "polite")], () =>
        dynWidgetWith(state.dynamic, (now) => showState(now, advice)),
      );
      dialogActions(() => {
        const hasFailed = state.dynamic.map((now) => now === "failed");
        // Reuses the test the dialog was opened with, address included; a changed address needs a
        // new test.
        dialogButton(withFieldId("TestConnectionDialog.tryAgain", start), [visibleWhen(hasFailed)], () =>
          text(translateText("generic.tryAgain")),
        );
        dialogButton(
          withFieldId("TestConnectionDialog.close", close),
          [disabledWhen(state.dynamic.map((now) => now === "running"))],
          () => text(translateText("generic.close")),
        );
      });
    });
    // The state begins as running, so the first attempt needs no reset.
    testing.run();
  });
