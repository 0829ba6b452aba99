/*
 * Draws the demos of buttons, the floating button, switches and status marks. The buttons do
 * nothing when pressed. Fixed values are wrapped by constDyn where a widget expects one that can
 * change, while the switches get real refs and can be flipped.
 */
import { el, text } from "../../src/fennic/dom/builder.ts";
import { attr, withClass } from "../../src/fennic/dom/props.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { disabledWhen } from "../../src/ui/attributes.ts";
import { fixedFab, iconButton, leadingIcon, mdcButton, mdcTextButton } from "../../src/ui/buttons.ts";
import { section } from "../../src/ui/elements.ts";
import { iconAdd, iconDelete, iconPrint } from "../../src/ui/icons.ts";
import { actionLink } from "../../src/ui/link.ts";
import { staticStatusIcon, staticStatusWithText, statusBadge, textOnlyStatus } from "../../src/ui/status.ts";
import type { Status } from "../../src/ui/status.ts";
import { mdcSwitch } from "../../src/ui/switch.ts";
import type { Demos } from "./page.ts";

const nothing = (): void => {};
const raised = withClass("mdc-button--raised");
/**
 * Disabled for good, since the value it follows never changes.
 */
const disabled = disabledWhen(constDyn(true));
/**
 * Gives back a function instead of drawing at once, so that the section appears only when its demo
 * is called.
 */
const padded = (content: () => void) => (): void => section([withClass("u-base-padding")], content);

/**
 * The mapped type asks for a label for each Status, so a new status doesn't compile until it gets
 * one here, and with it a row in the demo.
 */
const statuses: { readonly [S in Status]: string } = {
  StatusSuccess: "Delivered",
  StatusProgress: "On the way",
  StatusWaiting: "Waiting",
  StatusError: "Failed",
  StatusMuted: "Switched off",
  StatusNeutral: "Archived",
};

export const demos: Demos = {
  Buttons: padded(() => {
    mdcTextButton(nothing, [], () => text("Reject"));
    mdcTextButton(nothing, [disabled], () => text("Disabled"));
    mdcButton(nothing, { icons: leadingIcon(iconPrint) }, () => text("Print"));
    mdcButton(nothing, { props: [withClass("mdc-button--dense")] }, () => text("Dense"));
    iconButton(nothing, { icon: iconDelete, name: "Delete" });
    mdcTextButton(nothing, [raised], () => text("Accept"));
    mdcButton(nothing, { icons: leadingIcon(iconAdd), props: [raised] }, () => text("Add a delivery"));
    mdcTextButton(nothing, [raised, disabled], () => text("Disabled"));
  }),
  "Floating button (at the lower right)": () =>
    fixedFab({
      fieldId: "Kit.add",
      classes: constDyn([]),
      title: constDyn("Add"),
      icon: constDyn(iconAdd),
      target: actionLink(nothing),
    }),
  Switches: padded(() =>
    [newRef(true), newRef(false)].forEach((value) =>
      [false, true].forEach((isDisabled) =>
        el("label", [attr("style", "display: flex; gap: 1rem; align-items: center; min-height: 3rem")], () => {
          mdcSwitch(constDyn(isDisabled), value);
          text(isDisabled ? "Disabled" : "Sounds");
        }),
      ),
    ),
  ),
  Status: padded(() =>
    Object.entries(statuses).forEach(([name, label]) => {
      // Object.entries gives its keys as plain strings; the cast holds because the keys of
      // statuses are exactly the Status names.
      const status = name as Status;
      el("div", [attr("style", "display: flex; gap: 1rem; align-items: center; min-height: 2rem")], () => {
        // The same status and label go to four widgets, so a row compares the ways to show one
        // status.
        statusBadge(constDyn(status), constDyn(label));
        staticStatusIcon(status, label);
        staticStatusWithText(status, label);
        textOnlyStatus(constDyn(status), constDyn(label));
      });
    }),
  ),
};
