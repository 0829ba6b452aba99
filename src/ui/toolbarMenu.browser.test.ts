import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { el, text } from "../fennic/dom/builder.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import { newRef } from "../fennic/ref.ts";
import { dialogContent, dialogSurface, makeSimpleDialog } from "./dialog.ts";
import { iconSort } from "./icons.ts";
import { build, dialogOpened, drawn, find, noDialog } from "./testPage.fixture.ts";
import { toolbarMenu, toolbarMenuAction, toolbarMenuToggle } from "./toolbarMenu.ts";

const isOpen = (): boolean => document.querySelector(".mdc-menu-surface--open") !== null;
const turnsOpen = (expected: boolean) => expect.poll(isOpen).toBe(expected);

function menu(items: () => void): readonly string[] {
  const events: string[] = [];
  const log = (name: string) => () => void events.push(name);
  build(() => toolbarMenu({ testId: "sort", icon: iconSort, onOpen: log("open"), onClose: log("close") }, items));
  return events;
}

test("each click on the button opens or closes the menu, however quick", async () => {
  const events = menu(() => toolbarMenuAction("a", "A", () => {}));
  const button = find("[testid=sort]");
  await userEvent.click(button);
  await turnsOpen(true);
  await userEvent.click(button);
  await turnsOpen(false);
  await expect.poll(() => events).toEqual(["open", "close"]);
  await userEvent.dblClick(button);
  await drawn();
  expect(isOpen()).toBe(false);
  await userEvent.tripleClick(button);
  await drawn();
  expect(isOpen()).toBe(true);
  for (const _ of [1, 2]) button.click(); // before the next frame, as on a slow device
  await drawn();
  expect(isOpen()).toBe(true);
  await userEvent.click(document.body, { position: { x: 5, y: 300 } });
  await turnsOpen(false);
  expect(events.length % 2).toBe(0);
});

test("by keyboard: Enter opens, arrows move, the space bar uses an item, Escape gives the focus back", async () => {
  const used = vi.fn<() => void>();
  const flag = newRef(false);
  menu(() => {
    toolbarMenuAction("a", "A", used);
    toolbarMenuToggle({ testId: "b", label: "B", value: flag, action: used });
  });
  const button = find("[testid=sort]");
  button.focus();
  await userEvent.keyboard("{Enter}");
  await turnsOpen(true);
  expect(button.getAttribute("aria-expanded")).toBe("true");
  expect(find("[role=menu]").getAttribute("aria-hidden")).toBe("false");
  await userEvent.keyboard("{ArrowDown}");
  expect(document.activeElement).toBe(find("[data-testid=a]"));
  await userEvent.keyboard(" ");
  expect(used).toHaveBeenCalledTimes(1);
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect([flag.read(), find("input")]).toMatchObject([true, { checked: true }]);
  expect(isOpen()).toBe(true);
  await userEvent.keyboard("{Escape}");
  await turnsOpen(false);
  expect(document.activeElement).toBe(button);
  find("input").click();
  expect(flag.read()).toBe(false);
});

test("a dialog that an item opens closes the menu; the button then has the focus again", async () => {
  menu(() =>
    toolbarMenuAction(
      "a",
      "A",
      makeSimpleDialog(() => dialogSurface(() => dialogContent(() => text("!")))),
    ),
  );
  await userEvent.click(find("[testid=sort]"));
  await turnsOpen(true);
  await userEvent.click(find("[data-testid=a]"));
  await turnsOpen(false);
  await dialogOpened();
  await userEvent.keyboard("{Escape}");
  await noDialog();
  expect(document.activeElement).toBe(find("[testid=sort]"));
});

test("an open menu that leaves with its page leaves no listener behind", async () => {
  const page = build(newSlot);
  page.replace(() => toolbarMenu({ testId: "sort", icon: iconSort }, () => toolbarMenuAction("a", "A", () => {})));
  const spies = (["addEventListener", "removeEventListener"] as const).map((name) => vi.spyOn(document.body, name));
  await userEvent.click(find("[testid=sort]"));
  await turnsOpen(true);
  page.replace(() => el("p", []));
  const handlers = spies.map(({ mock }) =>
    mock.calls.filter(([type]) => type === "click").map(([, handler]) => handler),
  );
  spies.forEach((spy) => spy.mockRestore());
  expect(handlers[0]).toHaveLength(1);
  expect(handlers[1]).toEqual(handlers[0]);
});
