/*
 * Runs the kit's components in a real browser and checks that they work while their scope lives
 * and leave nothing behind when it ends. The first group mounts each component in the page, opens
 * those that can open, ends the scope and looks for leftover page listeners, reported errors and
 * classes on the body. The other two tests drive a progress bar and a text input through refs and
 * hand-made DOM events, and compare what the elements then show.
 */
import { expect, onTestFinished, test } from "vitest";
import { replaceReport } from "../../core/uncaught.ts";
import { combine } from "../dynamic.ts";
import { subscribeEvent } from "../event.ts";
import { newRef } from "../ref.ts";
import { el, elWithNode, rawHtml, runBuilder } from "./builder.ts";
import { bindMdcProgress, material, mdcEvent, newMdcComponent, withMdcComponent } from "./materialComponent.ts";
import type { Material } from "./materialComponent.ts";
import {
  combineVisibility,
  inputValidValues,
  mdcTextInput,
  newInputState,
  setInputError,
  setInputValueQuiet,
} from "./mdcTextInput.ts";
import type { InputState } from "./mdcTextInput.ts";
import { mountInBody } from "./mount.ts";
import { withClass } from "./props.ts";

/** The least that each component finds on its element. */
const markup: { readonly [Name in keyof typeof material]: readonly [className: string, inner: string] } = {
  MDCCheckbox: ["mdc-checkbox", '<input type="checkbox" class="mdc-checkbox__native-control">'],
  MDCChip: ["mdc-chip", '<span class="mdc-chip__primary-action"></span>'],
  MDCDialog: ["mdc-dialog", '<div class="mdc-dialog__container"><button class="mdc-dialog__content"></button></div>'],
  MDCDrawer: ["mdc-drawer mdc-drawer--modal", '<ul class="mdc-list"></ul>'],
  MDCLinearProgress: [
    "mdc-linear-progress",
    '<p class="mdc-linear-progress__buffer"></p><p class="mdc-linear-progress__primary-bar"></p>',
  ],
  MDCList: ["mdc-list", '<li class="mdc-list-item"></li>'],
  MDCMenu: ["mdc-menu mdc-menu-surface", '<ul class="mdc-list"><li class="mdc-list-item"></li></ul>'],
  MDCRadio: ["mdc-radio", '<input type="radio" class="mdc-radio__native-control">'],
  MDCRipple: ["mdc-button", ""],
  MDCSelect: [
    "mdc-select",
    '<select class="mdc-select__native-control"></select><label class="mdc-floating-label"></label>',
  ],
  MDCSnackbar: ["mdc-snackbar", '<div class="mdc-snackbar__surface"><div class="mdc-snackbar__label"></div></div>'],
  MDCTextField: ["mdc-text-field", '<input class="mdc-text-field__input">'],
};

/** Watches the listeners on the page itself, outside its elements. Returns the types of those that are left. */
function watchPageListeners(): () => readonly string[] {
  // One entry for each listener added and not yet removed, so a type can stand here several times.
  const left: string[] = [];
  // oxlint-disable-next-line typescript/unbound-method -- called with their target
  const { addEventListener, removeEventListener } = EventTarget.prototype;
  // Listeners on a component's own elements can go with those elements, but these three targets
  // stay after the scope has ended.
  const isPage = (target: EventTarget): boolean => target === window || target === document || target === document.body;
  EventTarget.prototype.addEventListener = function (...given) {
    if (isPage(this) && given[0] !== "test") left.push(given[0]); // with "test" the kit once finds out what browsers can
    addEventListener.apply(this, given);
  };
  EventTarget.prototype.removeEventListener = function (...given) {
    if (isPage(this) && left.includes(given[0])) left.splice(left.indexOf(given[0]), 1);
    removeEventListener.apply(this, given);
  };
  // Puts the browser's own methods back even if the test fails, since the change affects the whole
  // page.
  onTestFinished(() => void Object.assign(EventTarget.prototype, { addEventListener, removeEventListener }));
  return () => left;
}
const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

test.for(Object.keys(markup) as (keyof typeof material)[])("%s ends with its scope, also while open", async (name) => {
  const reported: unknown[] = [];
  onTestFinished(replaceReport((error) => reported.push(error)));
  // Has to come before the component is made, or the listeners that it adds at its creation would
  // be missed.
  const left = watchPageListeners();
  const [className, inner] = markup[name];
  const [component, end] = runBuilder(document.createElement("div"), () =>
    mountInBody(() => {
      // The modal drawer has its scrim beside it and not inside, so the markup above can't supply
      // it.
      el("div", [withClass("mdc-drawer-scrim")]);
      // The added button can take the focus: a focus trap needs at least one such element inside.
      const [element] = elWithNode("div", [withClass(className)], () => rawHtml(`${inner}<button></button>`));
      return newMdcComponent(material[name] as new (root: Element) => Material[typeof name], element);
    }),
  );
  // Menu and drawer open by a property, dialog and snackbar by a method.
  if (component instanceof material.MDCMenu || component instanceof material.MDCDrawer) component.open = true;
  if (component instanceof material.MDCDialog || component instanceof material.MDCSnackbar) component.open();
  if ("open" in component) await pause(200); // for its animation
  // The modal drawer traps the focus only once its opening transition has ended, so that event is
  // sent by hand. For the other components nothing is found and nothing is sent.
  document.querySelector(".mdc-drawer")?.dispatchEvent(new Event("transitionend"));
  end();
  // Leaves time for what the component has put off, so that an error in it is still reported.
  await pause(20);
  // The body must have no class left either, such as the one with which an open dialog stops the
  // page from scrolling.
  expect([left(), reported, document.body.className]).toEqual([[], [], ""]);
});

test("a component's events reach the scope that listens, and its progress follows", () => {
  const progress = newRef(0.25);
  let closed = 0;
  const parent = document.createElement("div");
  const [, end] = runBuilder(parent, () =>
    el(
      "div",
      [
        withMdcComponent(material.MDCLinearProgress, (component) => {
          bindMdcProgress(component, progress.dynamic);
          // The name is passed on as it is, so the plain event dispatched on the element below
          // gets here.
          subscribeEvent(() => closed++, mdcEvent("closed", component));
        }),
      ],
      () => rawHtml(markup.MDCLinearProgress[1]),
    ),
  );
  const bar = parent.querySelector<HTMLElement>(".mdc-linear-progress__primary-bar")!;
  progress.write(0.5);
  expect(bar.style.transform).toBe("scaleX(0.5)");
  parent.firstChild!.dispatchEvent(new CustomEvent("closed"));
  end();
  // The element is still in the parent, so the event does arrive there, but the subscription has
  // ended and the count stays at 1.
  parent.firstChild!.dispatchEvent(new CustomEvent("closed"));
  expect(closed).toBe(1);
});

test("the text input complains after the user has typed, or when it is told to", () => {
  const pin = newInputState<string, string>("");
  const other = newInputState<string, string>("1");
  // The result depends on the first input alone, while the visibility comes from both. So the
  // second input can make the first one's complaint show.
  const validation = combine(pin.dynamic, other.dynamic, (a, b): InputState<string, number> => ({
    result:
      a.result?.ok && a.result.value !== ""
        ? { ok: true, value: Number(a.result.value) }
        : { ok: false, error: "Required" },
    visibility: combineVisibility(a.visibility, b.visibility),
  }));
  const parent = document.createElement("div");
  const valid: number[] = [];
  const [, end] = runBuilder(parent, () => {
    // Subscribed before the field exists, so the list would also catch a value sent while it is
    // being built.
    subscribeEvent((value) => valid.push(value), inputValidValues(validation));
    mdcTextInput({ label: "PIN", fieldId: "Pin", type: "password", inputMode: "numeric", text: pin, validation });
  });
  const [field, input] = [parent.querySelector("label")!, parent.querySelector("input")!];
  // Whether the field is marked invalid, and the number of children: 1 for the field alone, 2 with
  // the helper text.
  const state = () => [field.classList.contains("mdc-text-field--invalid"), parent.firstElementChild!.children.length];
  const type = (value: string): void => {
    input.value = value;
    // Setting the value from a script sends no event, so typing needs this one as well.
    input.dispatchEvent(new Event("input"));
  };
  // The empty text is already invalid at this point, but the complaint stays hidden until
  // something makes it visible.
  expect([input.type, input.inputMode, field.dataset["fieldId"], ...state()]).toEqual([
    "password",
    "numeric",
    "Pin",
    false,
    1,
  ]);
  setInputError(other, "No");
  // The text is "Required" and not "No": the error set on the other input only changes the
  // visibility here.
  expect([...state(), parent.querySelector(".mdc-text-field-helper-text")!.textContent]).toEqual([true, 2, "Required"]);
  type("12");
  // The valid value arrives as the number 12, and the invalid states before it have sent nothing.
  expect([...state(), valid]).toEqual([false, 1, [12]]);
  type("");
  expect(state()).toEqual([true, 2]);
  setInputValueQuiet(pin, "34");
  // A value written from the program reaches the input element too, and takes the complaint away.
  expect([input.value, ...state()]).toEqual(["34", false, 1]);
  end();
});
