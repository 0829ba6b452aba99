import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { el } from "../fennic/dom/builder.ts";
import { attr, withClass } from "../fennic/dom/props.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import { newRootEvent } from "../fennic/event.ts";
import { snackbarHost } from "./snackbar.ts";
import type { SnackbarMessage } from "./snackbar.ts";
import { build, find, soon, texts, wait } from "./testPage.fixture.ts";

function host() {
  const { event, fire } = newRootEvent<SnackbarMessage>();
  const close = build(() => snackbarHost(event));
  const show = (message: string, actionHandler?: () => void): void =>
    fire({ message, action: actionHandler && { actionText: "Again", actionHandler }, timeout: 1 });
  const fail = (message: string, ...failed: readonly string[]): void =>
    fire({ message, action: undefined, failed, timeout: 1000 });
  return { show, fail, close };
}
const fixed = (classText: string, style: string): void => el("div", [withClass(classText), attr("style", style)]);

test("the latest message shows with its own action, also after a quick change", async () => {
  const { show, close } = host();
  show("One", () => {});
  await wait(50);
  show("Two");
  expect(texts(".mdc-snackbar button")).toEqual([]);
  await wait(1200);
  expect(find(".mdc-snackbar__label").textContent).toBe("Two");
  expect(find(".mdc-snackbar").getAttribute("aria-hidden")).toBe("false");
  close();
  await expect.poll(() => find(".mdc-snackbar").getAttribute("aria-hidden")).toBe("true");
});

test("a double tap acts once, and what the action says stays", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }); // the strip waits for the tap, however late it comes
  onTestFinished(() => void vi.useRealTimers());
  const { show } = host();
  const act = vi.fn<() => void>(() => show("Sent"));
  show("Failed", act);
  const shown = () => soon(() => find(".mdc-snackbar--open .mdc-snackbar__label").textContent);
  await shown();
  await userEvent.dblClick(find(".mdc-snackbar button"));
  expect(await shown()).toBe("Sent");
  expect(act).toHaveBeenCalledTimes(1);
});

test("what has failed stands its time beside other messages, and equal failures become one", async () => {
  const { show, fail, close } = host();
  const label = (): string => find(".mdc-snackbar__label").textContent;
  show("Long gone");
  close();
  fail("Kitchen: off", "Order 12");
  expect(label()).toBe("Kitchen: off (Order 12)");
  const act = vi.fn<() => void>();
  show("Finished", act);
  fail("Bar: no paper");
  fail("Kitchen: off", "Order 13");
  const failures = "Kitchen: off (Order 13, Order 12)\nBar: no paper";
  expect(label()).toBe(`Finished\n${failures}`);
  await soon(() => find(".mdc-snackbar--open"));
  find(".mdc-snackbar button").click();
  expect([act.mock.calls.length, label(), texts(".mdc-snackbar button")]).toEqual([1, failures, []]);
  close();
  expect(label()).toBe(failures);
  fail("Kitchen: off", "Order 14");
  fail("Kitchen: off", "Order 15");
  expect(label()).toBe("Kitchen: off (Order 15, Order 14, +2)\nBar: no paper");
  await wait(1100);
  show("Later");
  expect(label()).toBe("Later");
  close();
});

test("the focus returns from an action that goes", async () => {
  const { show, close } = host();
  build(() => el("input", []));
  find("input").focus();
  show("Failed", () => {});
  await soon(() => find(".mdc-snackbar--open"));
  find(".mdc-snackbar button").focus();
  close();
  expect(document.activeElement).toBe(find("input"));
});

test("the strip stands above what is fixed at the lower edge", async () => {
  const { show, close } = host();
  const bottom = (): string => find(".mdc-snackbar").style.bottom;
  show("Free");
  expect(bottom()).toBe("");
  const leave = build(() => {
    const page = newSlot();
    page.replace(() =>
      fixed("footer-fixed", "position: fixed; left: 0; right: 0; bottom: 0; box-sizing: border-box; height: 40px"),
    );
    return () => page.replace(() => {});
  });
  await expect.poll(bottom).toBe("40px");
  leave();
  await expect.poll(bottom).toBe("");
  build(() => {
    fixed("footer-fixed", "position: fixed; left: 0; right: 0; bottom: 0; box-sizing: border-box; height: 56px");
    fixed("fab--fixed", "position: fixed; right: 0; bottom: 16px; height: 56px; width: 100%");
    fixed("footer-fixed", "display: none; bottom: 300px");
  });
  show("Lifted");
  expect(bottom()).toBe("72px");
  document.querySelectorAll(".fab--fixed, .footer-fixed").forEach((element) => element.remove());
  show("Down again");
  expect(bottom()).toBe("");
  close();
});
