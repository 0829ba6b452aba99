/*
 * Builds and leaves a screen full of list, input, select and component pieces again and again, and
 * checks that nothing of it stays alive. The screens read from one store that outlives them, so a
 * subscription that isn't ended would keep its screen reachable from there. A slot swaps the
 * screen in and out while the store changes in between. What is left is measured twice over: by
 * the store's own reference counts and by the browser's count of nodes and listeners after garbage
 * collection.
 */
import { expect, test, vi } from "vitest";
import { cdp } from "vitest/browser";
import { string as textKeys } from "../../core/schema.ts";
import { constDyn } from "../dynamic.ts";
import { newRef } from "../ref.ts";
import { addDomListener, dynText, el, runBuilder, text } from "./builder.ts";
import { dynList } from "./dynList.ts";
import { whenJustDyn } from "./dynWidget.ts";
import { bindValueOnInput } from "./inputs.ts";
import { keyedList } from "./keyedList.ts";
import { attachMdcComponent, material } from "./materialComponent.ts";
import { mdcTextInput, newInputState } from "./mdcTextInput.ts";
import { mountInBody } from "./mount.ts";
import { dynClassWhen, onDomClickRun } from "./props.ts";
import { selectElement } from "./select.ts";
import type { SelectedKey } from "./select.ts";
import { newSlot } from "./slot.ts";

/** What outlives the screens, as a store does. */
const store = {
  names: newRef<readonly string[]>(["a", "b", "c"]),
  chosen: newRef<string | undefined>("a"),
  key: newRef<SelectedKey<string>>(undefined),
};

/** A screen with a piece of each kind. */
function screen(): void {
  const { names, chosen, key } = store;
  const dialogs = mountInBody(newSlot);
  // The window outlives the screen, so this listener goes only if the scope's end takes it off.
  addDomListener("resize", window, () => chosen.write("a"));
  dynList(names.dynamic, dynText);
  keyedList({
    tag: "ul",
    props: [],
    items: names.dynamic,
    keyOf: (name) => name,
    render: (_, name) => ({
      tag: "li",
      props: [
        dynClassWhen(
          chosen.dynamic.map((now) => now === name),
          "chosen",
        ),
        onDomClickRun(() => chosen.write(name)),
      ],
      body: () => text(name),
    }),
  });
  whenJustDyn(chosen.dynamic, (name) => el("button", [attachMdcComponent(material.MDCRipple)], () => dynText(name)));
  el("input", [bindValueOnInput(newRef("x"))]);
  const entries = names.dynamic.map((now) =>
    now.map((label) => ({ tag: "Option" as const, key: { key: label }, label, disabled: false })),
  );
  selectElement({ keys: textKeys, props: [], entries, selection: key });
  const entered = newInputState<string, string>("");
  mdcTextInput({ label: "", fieldId: "", type: "text", inputMode: "text", text: entered, validation: entered.dynamic });
  dialogs.replace(() => dynText(chosen.dynamic));
  el("p", [], () => dynText(constDyn("end")));
}

interface Counters {
  readonly nodes: number;
  readonly jsEventListeners: number;
}
/** The renderer's own count of all nodes and listeners that are still alive. */
async function countAlive(): Promise<Counters> {
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 50))); // the kit cleans up in a frame
  const session = cdp() as unknown as { send(method: string): Promise<unknown> };
  for (let i = 0; i < 3; i++) await session.send("HeapProfiler.collectGarbage");
  return (await session.send("Memory.getDOMCounters")) as Counters;
}

test("a screen that has been shown and left a thousand times leaves nothing", { timeout: 60_000 }, async () => {
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  const page = document.body.appendChild(document.createElement("main"));
  const [slot, end] = runBuilder(page, newSlot);
  const visit = (times: number): void => {
    for (let i = 0; i < times; i++) {
      slot.replace(screen);
      // Changes the lists while they are shown, so that elements removed by an update are counted
      // too. At i = 0 the keys go from a, b, c to c, d: two end, one stays and one is built.
      store.names.write(i % 2 ? ["a", "b", "c"] : ["c", "d"]);
      store.chosen.write(i % 3 ? "b" : undefined);
      slot.replace(() => {});
    }
  };
  // Twenty visits come before the first count, so that what is made just once and then kept isn't
  // taken for a leak.
  visit(20);
  const before = await countAlive();
  visit(1000);
  const after = await countAlive();
  log.mockRestore();
  // Nothing may still follow the three refs, although they themselves live on.
  expect(Object.values(store).map((ref) => ref.dynamic.node.references)).toEqual([0, 0, 0]);
  // A visit has more than 40 nodes and 20 listeners; the test runner may make a few of its own.
  expect(after.nodes - before.nodes).toBeLessThan(20);
  // A single listener left at each visit would add 1000 here, far above the limit.
  expect(after.jsEventListeners - before.jsEventListeners).toBeLessThan(20);
  end();
  page.remove();
});
