import { onCleanup } from "../core/environment.ts";
import { array, int, string as textSchema } from "../core/schema.ts";
import { localStorageBackend } from "../core/storage.ts";
import { startTask } from "../core/task.ts";
import { captureUserReportedErrorMessage } from "../device/crashReports.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { printOnBluetoothEscPosPrinter } from "../features/printing/dispatch/printDocument.ts";
import { loadLegacyPrintSettings } from "../features/printing/service/legacyPrintSettings.ts";
import { newChoiceRef } from "../fennic/choiceRef.ts";
import { dynText, el, text } from "../fennic/dom/builder.ts";
import { whenDyn } from "../fennic/dom/dynWidget.ts";
import { keyedList } from "../fennic/dom/keyedList.ts";
import { attr, withClass } from "../fennic/dom/props.ts";
import { constDyn, forEachDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { checkboxInput, textInput } from "../form/fieldOperations.ts";
import { mdcCheckbox } from "../form/mdcCheckbox.ts";
import { mdcTabBarRadio } from "../form/mdcTabs.ts";
import { mdcTextField } from "../form/mdcTextField.ts";
import { currentLocale, Locale } from "../i18n/locale.ts";
import { translateWith } from "../i18n/texts.ts";
import { defaultStyle, printLine, textContent } from "../model/printing/printCommand.ts";
import { cp852Encoding } from "../printers/escPos/escPos.ts";
import { ariaLabel, tabIndex } from "../ui/attributes.ts";
import { mdcTextButton } from "../ui/buttons.ts";
import { contentGutter, paragraph, listColMain } from "../ui/elements.ts";
import { iconWith } from "../ui/icon.ts";
import { iconMenu } from "../ui/icons.ts";
import { moveArrayItem, sortableList } from "../ui/sortableList.ts";
import { swipeableView } from "../ui/swipeableView.ts";

// For developers with a device in their hands: everything is in English, and nothing is stored.

function section(title: string, body: () => void): void {
  el("h2", [], () => text(title));
  body();
}
const button = (label: string, action: () => void): void =>
  mdcTextButton(action, [withClass("mdc-button--raised")], () => text(label));
const textField = (value: Ref<string>): void =>
  el("div", [withClass("u-half-base-margin-y")], () => mdcTextField({ field: textInput(value), label: "Text" }));

const names = array(textSchema);
function sortableNames(): void {
  const order = newRef<readonly string[]>(["Magma", "Semigroup", "Monoid", "Functor", "Applicative", "Monad", "Arrow"]);
  forEachDyn((now) => console.log(names.show(now)), order.dynamic);
  const sortable = sortableList({
    handle: ".list-item__handle",
    onEnd(move) {
      const { oldIndex, newIndex, oldDraggableIndex, newDraggableIndex } = move;
      console.log(JSON.stringify({ oldIndex, newIndex, oldDraggableIndex, newDraggableIndex }));
      order.modify((now) => moveArrayItem(oldIndex, newIndex, now));
    },
  });
  keyedList({
    tag: "div",
    props: [withClass("mdc-list list section"), sortable],
    items: order.dynamic,
    keyOf: (name) => name,
    render: (index, name) => ({
      tag: "div",
      props: [withClass("mdc-list-item list__item")],
      body() {
        listColMain(() => dynText(index.map((place) => `${place}. ${name}`)));
        const handle = [withClass("list-item__handle"), tabIndex(0), ariaLabel(`Move ${name}`), attr("role", "button")];
        el("span", handle, () => iconWith([], iconMenu));
      },
    }),
  });
}

function swipeableTabs(): void {
  const tabs = [1, 2, 3];
  const choice = newChoiceRef(int, constDyn(tabs), 2);
  mdcTabBarRadio({ field: choice, keys: int, display: (value) => text(`Tab ${value + 1}`) });
  const rows = (value: number) => (): void => {
    for (let row = 0; row < 100; row++) el("h3", [], () => text(`Tab ${value}, row ${row}`));
  };
  el("div", [attr("style", "width: 100%; height: 50vh")], () =>
    swipeableView({
      same: (a, b) => a === b,
      current: choice.currentChoice,
      tabs: tabs.map((key) => ({ key, columns: [{ ratio: 1, scrollable: true, widget: rows(key) }] })),
    }),
  );
}

function printerTest({ bluetooth }: MobileDevice): void {
  const content = newRef("Test document");
  const onlyRead = { ...localStorageBackend(), setRawItem() {} };
  const settings = loadLegacyPrintSettings([{ tag: "BluetoothPrinter" }], onlyRead);
  textField(content);
  button("Print test document", () => {
    const printer = settings.selectedBluetoothPrinter.read();
    if (!printer) return;
    const document = printLine(defaultStyle, textContent(`${content.read()}\n\n`));
    const job = { document, copies: settings.numCopies.read(), encoding: cp852Encoding };
    startTask((signal) =>
      printOnBluetoothEscPosPrinter({ bluetooth, address: printer.address }, job, signal).catch(() => {}),
    );
  });
}

function errorReports(): void {
  button("Crash", () => {
    throw new Error("Boo! [test error]");
  });
  button("Report error with extra", () =>
    captureUserReportedErrorMessage("Test report", undefined, { extra: "Extra stuff!" }),
  );
}

function notifications({ scheduleNotification, updateNotification, clearNotification }: MobileDevice): void {
  const content = newRef("notification text");
  const notification = () => ({ id: 1, title: "Notification", text: content.read() });
  textField(content);
  button("Schedule", () => scheduleNotification(notification()));
  button("Update", () => updateNotification(notification()));
  button("Clear", () => clearNotification(1));
}

function backButton({ onBackButton }: MobileDevice): void {
  const isWatched = newRef(true);
  const count = newRef(0);
  el("label", [attr("style", "display: flex; align-items: center")], () => {
    mdcCheckbox({ field: checkboxInput(isWatched) });
    text("Receive the back button's events");
  });
  whenDyn(isWatched.dynamic, () => onCleanup(onBackButton(() => count.modify((before) => before + 1))));
  paragraph(() => dynText(count.dynamic.map((times) => `Back button event received ${times} times`)));
}

/** Tries what the device can do, without a login. */
export function deviceTestPage(device: MobileDevice): void {
  device.enableBackgroundStuff({ id: 29381, title: "Background notification", text: "Background text" });
  contentGutter([withClass("container--limited")], () => {
    section("Sortable list", sortableNames);
    section("Swipeable widget", swipeableTabs);
    section("Printer test", () => printerTest(device));
    section("Noise test", () => {
      button("Start noise", device.playIncomingOrder);
      button("Stop noise", device.stopNoise);
    });
    section("Error reporting test", errorReports);
    section("Notification test", () => notifications(device));
    section("Translation test", () => {
      paragraph(() => text(`Locale: ${Locale.show(currentLocale())}`));
      const example = translateWith("example.withPlaceholders", { placeholder: "Placeholder" });
      paragraph(() => text(`Some translated stuff: ${example}`));
    });
    section("Device name", () => text(device.getDeviceName()));
    section("Back button test", () => backButton(device));
  });
}
