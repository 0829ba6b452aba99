import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { string as textSchema } from "../core/schema.ts";
import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import { attr, onDomClickRun } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import { selectChoices, selectOption } from "../form/fieldOperations.ts";
import { mdcRadioGroupField } from "../form/mdcRadio.ts";
import { withFieldId } from "./action.ts";
import { autofocus } from "./attributes.ts";
import { dialogButton, submitButton } from "./buttons.ts";
import {
  dialogActions,
  dialogContent,
  dialogShell,
  dialogSurface,
  formDialogSurface,
  makeDialog,
  makeSimpleDialog,
} from "./dialog.ts";
import type { DialogStatus } from "./dialog.ts";
import { dismissDialog, ignoreEarlierTaps, watchPage } from "./dialogStack.ts";
import { contentWrapper } from "./elements.ts";
import { confirmDialog, messageBox, simpleMessage } from "./messageBox.ts";
import { snackbarHost } from "./snackbar.ts";
import type { SnackbarMessage } from "./snackbar.ts";
import { build, dialogOpened as opened, find, soon, tap, texts, wait } from "./testPage.fixture.ts";

const dialogs = (): string[] => [...document.querySelectorAll("[role=dialog]")].map((dialog) => dialog.textContent);
const gone = () => expect.poll(dialogs).toEqual([]);
const pageIsFree = (): void => {
  expect(getComputedStyle(document.body).overflow).toBe("visible");
  expect(document.body.className).toBe("");
};

/** A page with a button that opens a dialog with a button of its own. */
function pageWithDialog(used: () => void = () => {}): { readonly page: ReturnType<typeof newSlot>; open: () => void } {
  return build(() => {
    const page = newSlot();
    const open = page.replace(() => {
      const openDialog = makeDialog<string>((name, close) =>
        dialogSurface(() => {
          dialogContent(() => text(name));
          dialogActions(() =>
            dialogButton(
              withFieldId("use", () => {
                used();
                close();
              }),
              [autofocus],
              () => text("!"),
            ),
          );
        }),
      );
      const ask = (): void => openDialog("Sure?");
      el("button", [attr("id", "opener"), onDomClickRun(ask)], () => text("Open"));
      return ask;
    });
    return { page, open };
  });
}

test("a dialog takes the keyboard, and gives it back when it closes", async () => {
  pageWithDialog();
  find("#opener").focus();
  await userEvent.keyboard("{Enter}");
  expect(find("[role=dialog]").contains(document.activeElement)).toBe(true);
  await opened();
  expect(document.activeElement).toBe(find("[data-field-id=use]"));
  expect(getComputedStyle(document.body).overflow).toBe("hidden");
  find("#opener").focus();
  expect(document.activeElement).toBe(find("[data-field-id=use]"));
  await userEvent.keyboard("{Enter}");
  await gone();
  expect(document.activeElement).toBe(find("#opener"));
  pageIsFree();
});

test("a double tap opens one dialog, and its second half neither confirms nor closes it", async () => {
  const used = vi.fn<() => void>();
  pageWithDialog(used);
  find("#opener").style.cssText = "position: fixed; inset: 0; width: 100%"; // under everything in the dialog
  await userEvent.dblClick(find("#opener"));
  await opened();
  expect(dialogs()).toEqual(["Sure?!"]);
  await userEvent.dblClick(find("[data-field-id=use]"));
  await gone();
  await wait(50);
  expect(dialogs()).toEqual([]);
  expect(used).toHaveBeenCalledTimes(1);
  pageIsFree();
});

test("the second half of a double tap presses nothing in the page that the first half has opened", async () => {
  const pressed: string[] = [];
  build(() =>
    contentWrapper(() => {
      watchPage();
      const place = newSlot();
      const show = (name: string, press: () => void): void =>
        place.replace(() => el("main", [], () => el("button", [onDomClickRun(press)], () => text(name))));
      show("list", () => show("order", () => void pressed.push("finish")));
    }),
  );
  await userEvent.dblClick(find("button"));
  expect([texts("button"), pressed]).toEqual([["order"], []]);
  await wait(600);
  await userEvent.click(find("button"));
  expect(pressed).toEqual(["finish"]);
});

test("who taps a button until something happens doesn't press the one that comes in its place", async () => {
  const pressed: string[] = [];
  const show = build(() => {
    watchPage();
    const place = newSlot();
    return (name: string, ...props: readonly Prop[]): void =>
      place.replace(() => el("button", [onDomClickRun(() => void pressed.push(name)), ...props], () => text(name)));
  });
  show(
    "accept",
    onDomClickRun(() => show("finish", ignoreEarlierTaps)),
  );
  tap(find("button"));
  tap(find("button"));
  expect([texts("button"), pressed]).toEqual([["finish"], ["accept"]]);
  await wait(1050);
  show("finish", ignoreEarlierTaps); // once more, long after the taps
  tap(find("button"));
  expect(pressed).toEqual(["accept", "finish"]);
});

test("quick taps in a dialog all count, though the page behind it is built anew", async () => {
  const pressed = vi.fn<() => void>();
  const open = build(() =>
    contentWrapper(() => {
      watchPage();
      const place = newSlot();
      const show = (): void => place.replace(() => el("main", [], () => text("page")));
      show();
      const more = onDomClickRun(() => {
        pressed();
        show();
      });
      return makeDialog<string>(() => dialogSurface(() => dialogContent(() => el("button", [more], () => text("+")))));
    }),
  );
  open("amount");
  await opened();
  await userEvent.tripleClick(find("[role=dialog] button"));
  expect(pressed).toHaveBeenCalledTimes(3);
});

test("a new value replaces an open dialog, also one that is just closing", async () => {
  const open = build(() => makeDialog<string>((name) => dialogSurface(() => dialogContent(() => text(name)))));
  open("one");
  open("two");
  expect(dialogs()).toEqual(["two"]);
  await opened();
  await userEvent.keyboard("{Escape}");
  open("three");
  await opened();
  await wait(150);
  expect(dialogs()).toEqual(["three"]);
  await userEvent.keyboard("{Escape}");
  await gone();
  pageIsFree();
});

test.each([0, 60, 300])("the page can be used when it changes %i ms after a dialog has opened", async (ms) => {
  const tasks: string[] = [];
  Object.assign(globalThis, {
    __addTask__: (name: string) => tasks.push(`+${name}`),
    __doneTask__: (name: string) => tasks.push(`-${name}`),
  });
  const { page, open } = pageWithDialog();
  open();
  await wait(ms);
  page.replace(() => el("input", []));
  await expect.poll(() => tasks).toHaveLength(2);
  await wait(200);
  Object.assign(globalThis, { __addTask__: undefined, __doneTask__: undefined });
  expect(dialogs()).toEqual([]);
  expect(tasks).toEqual(["+mdcDialogShow", "-mdcDialogShow"]);
  pageIsFree();
  find("input").focus();
  expect(document.activeElement).toBe(find("input"));
});

test("Escape closes the uppermost dialog only, even one in which nothing can take the focus", async () => {
  const [below, above] = build(() => [
    makeSimpleDialog(() => dialogSurface(() => el("button", [attr("id", "below")]))),
    makeSimpleDialog(() => dialogSurface(() => text("Wait"))),
  ]);
  below();
  await opened();
  find("#below").focus();
  above();
  await expect.poll(() => document.querySelectorAll(".mdc-dialog--open")).toHaveLength(2);
  await userEvent.keyboard("{Escape}");
  await expect.poll(dialogs).toEqual([""]);
  expect(document.activeElement).toBe(find("#below"));
  expect(getComputedStyle(document.body).overflow).toBe("hidden");
  await userEvent.keyboard("{Escape}");
  await gone();
  pageIsFree();
});

test("a shell tells a dismissal from a close request", async () => {
  const opening = newRootEvent<void>();
  const closing = newRootEvent<void>();
  const seen: (DialogStatus | "dismissed")[] = [];
  const config = {
    openDialogEvent: opening.event,
    closeDialogEvent: closing.event,
    dialogStatusCb: (status: DialogStatus) => void seen.push(status),
    dismissCb: () => void seen.push("dismissed"),
  };
  build(() => dialogShell("shell", config, () => dialogSurface(() => dialogContent(() => text("Hello")))));
  const seenNext = async (...expected: typeof seen): Promise<void> => {
    await expect.poll(() => seen).toEqual(expected);
    seen.length = 0;
  };
  closing.fire(); // closed already: must not count for the next time
  opening.fire();
  opening.fire();
  await seenNext("DialogOpened");
  expect(find("#shell").getAttribute("aria-labelledby")).toBe(find(".mdc-dialog__content").id);
  await userEvent.keyboard("{Escape}");
  await seenNext("dismissed", "DialogClosed");
  opening.fire();
  await seenNext("DialogOpened");
  closing.fire();
  closing.fire();
  await seenNext("DialogClosed");
});

test("a form in a dialog submits once for a click", async () => {
  const submit = vi.fn<() => void>();
  const open = build(() => makeSimpleDialog(() => formDialogSurface(submit, () => submitButton("Form", [], () => {}))));
  open();
  find("[data-field-id='Form.submit']").click();
  expect(submit).toHaveBeenCalledTimes(1);
});

test("a question without content is its header; an answer closes the dialog, then acts", async () => {
  const heard: string[] = [];
  const ask = build(() => confirmDialog());
  const question = { header: "Remove?", testId: "Remove", yes: () => heard.push("yes"), no: () => heard.push("no") };
  ask(question);
  expect(dialogs()).toEqual(["Remove?CancelConfirm"]);
  find("[data-field-id='Remove.cancel']").click();
  await gone();
  ask({ ...question, content: "For good.", accept: "Remove" });
  expect(dialogs()).toEqual(["Remove?For good.CancelRemove"]);
  find("[data-field-id='Remove.accept']").click();
  await gone();
  expect(heard).toEqual(["no", "yes"]);
});

test("each message waits for the one before, and its button acts once", async () => {
  const action = vi.fn<() => void>();
  const show = build(messageBox);
  const lost = simpleMessage({ title: undefined, message: "Lost" });
  show({ ...lost, mAction: { label: "Again", action } });
  show(lost);
  show(lost); // of another ticket
  expect(dialogs()).toEqual(["LostCloseAgain"]);
  await userEvent.click(find("[data-field-id='MessageBox.action']"));
  expect(action).toHaveBeenCalledTimes(1);
  async function closeNext(): Promise<void> {
    await expect.poll(dialogs).toEqual(["LostClose"]);
    await userEvent.click(find("[data-field-id='MessageBox.close']"));
    await expect.poll(() => document.querySelector(".mdc-dialog--closing")).toBeNull();
  }
  await closeNext();
  await closeNext();
  await gone();
});

test("messages that join stand in one box until somebody has read them", async () => {
  const show = build(messageBox);
  const lost = (name: string) => ({ ...simpleMessage({ title: undefined, message: name }), joins: true });
  show(lost("Kitchen"));
  show(simpleMessage({ title: undefined, message: "Other" }));
  show(lost("Bar"));
  await opened();
  expect(texts(".mdc-dialog__content")).toEqual(["Kitchen\nBar"]);
  await userEvent.click(find("[data-field-id='MessageBox.close']"));
  await expect.poll(() => texts(".mdc-dialog__content")).toEqual(["Other"]);
  show(lost("Oven"));
  await expect.poll(() => document.querySelector("[aria-disabled]")).toBeNull();
  await userEvent.click(find("[data-field-id='MessageBox.close']"));
  await expect.poll(() => texts(".mdc-dialog__content")).toEqual(["Oven"]);
});

test("a message that comes while somebody types or taps stays until it has been seen", async () => {
  const show = build(() => {
    el("input", []);
    return messageBox();
  });
  const type = (key: string): unknown =>
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  const isOpen = (): boolean => document.querySelector(".mdc-dialog--closing") === null;
  const close = "[data-field-id='MessageBox.close']";
  find("input").focus();
  type("a");
  show(simpleMessage({ title: undefined, message: "Lost" }));
  dismissDialog();
  tap(find(close));
  find(close).click(); // as a key does
  expect(isOpen()).toBe(true);
  await soon(() => {
    type("a");
    expect([document.querySelector("[aria-disabled]"), document.activeElement]).toEqual([null, find(close)]);
  });
  find(close).click();
  tap(find(".mdc-dialog__scrim"));
  expect(isOpen()).toBe(true);
  await wait(1000);
  await userEvent.keyboard(" ");
  await gone();
  expect(document.activeElement).toBe(find("input"));
});

test("what follows from closing a message does so however it is closed, but for its second button", async () => {
  const closed = vi.fn<() => void>();
  const show = build(() => messageBox());
  const message = simpleMessage({ title: undefined, message: "Lost" });
  const button = (name: string) => () => find(`[data-field-id='MessageBox.${name}']`).click();
  for (const close of [dismissDialog, button("close"), button("action")]) {
    show({ ...message, closed, mAction: { label: "Again", action() {} } });
    await opened();
    await expect.poll(() => document.querySelector("[aria-disabled]")).toBeNull();
    close();
    await gone();
  }
  expect(closed).toHaveBeenCalledTimes(2);
});

test("the second button may take its message away; the next one is closed as any other", async () => {
  const closed = vi.fn<() => void>();
  const show = build(() => messageBox());
  const isUntold = newRef(true);
  const message = simpleMessage({ title: undefined, message: "Lost" });
  const mAction = { label: "Again", action: () => isUntold.write(false) };
  show({ ...message, isOpen: isUntold.dynamic, mAction });
  for (const button of ["action", "close"]) {
    await opened();
    await expect.poll(() => document.querySelector("[aria-disabled]")).toBeNull();
    find(`[data-field-id='MessageBox.${button}']`).click();
    await gone();
    if (button === "action") show({ ...message, closed });
  }
  expect(closed).toHaveBeenCalledTimes(1);
});

test("a question outlives its session without the button that belongs to it, until the next one asks it again", async () => {
  const ended = newRootEvent<void>();
  const show = build(() => messageBox(ended.event));
  const action = { label: "It is out", action() {} };
  const question = { ...simpleMessage({ title: "Order 7", message: "Is it out?" }), mAction: action };
  show(question);
  const lost = simpleMessage({ title: undefined, message: "Lost" });
  show(lost);
  ended.fire();
  await expect.poll(dialogs).toEqual(["Order 7Is it out?Close"]);
  show(lost); // still so
  show(question);
  await expect.poll(dialogs).toEqual(["LostClose"]);
  await expect.poll(() => document.querySelector("[aria-disabled]")).toBeNull();
  await userEvent.click(find("[data-field-id='MessageBox.close']"));
  await expect.poll(dialogs).toEqual(["Order 7Is it out?CloseIt is out"]);
});

test("who has just been offered to undo something can still do so once a message has opened", async () => {
  const undone = vi.fn<() => void>();
  const show = build(() => {
    const messages = newRootEvent<SnackbarMessage>();
    snackbarHost(messages.event);
    messages.fire({ message: "Closed", action: { actionText: "Undo", actionHandler: undone }, timeout: 10_000 });
    return messageBox();
  });
  await soon(() => find(".mdc-snackbar--open"));
  show(simpleMessage({ title: undefined, message: "Lost" }));
  tap(find(".mdc-snackbar__action"));
  expect(undone).not.toHaveBeenCalled(); // the tap was on its way when the message came
  await expect.poll(() => document.querySelector("[aria-disabled]")).toBeNull();
  await userEvent.click(find(".mdc-snackbar__action"));
  expect([undone.mock.calls.length, dialogs()]).toEqual([1, ["LostClose"]]);
});

test("a message that is still there leaves the buttons of a tall dialog free", async () => {
  const before = [window.innerWidth, window.innerHeight] as const;
  onTestFinished(() => page.viewport(...before));
  await page.viewport(360, 740);
  const show = build(() => {
    const messages = newRootEvent<SnackbarMessage>();
    snackbarHost(messages.event);
    el("div", [attr("class", "footer-fixed"), attr("style", "position: fixed; bottom: 0; height: 56px")]);
    messages.fire({ message: "Delivered", action: undefined, timeout: 10_000 });
    return messageBox();
  });
  show(simpleMessage({ title: undefined, message: "Line\n".repeat(40) }));
  await opened();
  const { bottom } = find(".mdc-snackbar__surface").getBoundingClientRect();
  expect(bottom).toBeLessThan(find("[data-field-id='MessageBox.close']").getBoundingClientRect().top);
});

test("among radios the chosen one has the focus", async () => {
  const zone = newRef("Bar");
  const choices = constDyn(["Garden", "Bar", "Roof"].map((name) => selectOption(name, name)));
  build(() =>
    makeSimpleDialog(() =>
      dialogSurface(() =>
        dialogContent(() => mdcRadioGroupField({ field: selectChoices(zone, textSchema, choices), label: "Zone" })),
      ),
    ),
  )();
  await opened();
  expect((document.activeElement as HTMLInputElement).checked).toBe(true);
});
