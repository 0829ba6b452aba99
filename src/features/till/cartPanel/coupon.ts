import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { attr, attrs, withClass } from "../../../fennic/dom/props.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { RequestState } from "../../../fennic/asyncRequest.ts";
import { optionalTextConverter } from "../../../form/converters.ts";
import { mdcTextField } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { translateText } from "../../../i18n/texts.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dataFieldId, pressable } from "../../../ui/attributes.ts";
import { dialogButton } from "../../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogTitle, formDialogSurface, makeDialog } from "../../../ui/dialog.ts";
import { listCol, listItemSecondaryText, listItemText } from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { diagnosticLine, simpleDiagnostic } from "../diagnostics.ts";
import { replacedByTyping } from "../itemCreator/quantityStepper.ts";
import type { CartPanelEnv, CouponCheck, CouponCodeStatus } from "../newOrder/newOrderEnv.ts";

const statusOf: { readonly [T in CouponCheck["tag"]]: CouponCodeStatus } = {
  NoCode: "NoCouponCode",
  CodeRefused: "CouponIncorrect",
  CodeAccepted: "CouponAccepted",
  CheckFailed: "CouponChecking", // nobody knows yet; the backend judges the code again with the order
};
export const couponCodeStatusOf = (state: RequestState<CouponCheck>): CouponCodeStatus =>
  state.tag === "RequestDone" ? statusOf[state.contents.tag] : "CouponChecking";

interface CouponCodeDialog {
  readonly saveCouponCode: (code: string | undefined) => void;
  readonly removeCouponCode: () => void;
  readonly hideDialog: () => void;
  readonly initialCoupon: string | undefined;
}
function couponCodeDialog({ hideDialog, initialCoupon, removeCouponCode, saveCouponCode }: CouponCodeDialog): void {
  const title = translateText("views.newOrder.cart.coupon.title");
  const entry = newTextEntry({
    fieldId: "CouponDialog.coupon",
    converter: optionalTextConverter,
    initial: initialCoupon ?? "",
  });
  const button = (name: string, run: () => void, label: string, type = "button", classes = ""): void =>
    dialogButton(
      withFieldId(`CouponDialog.${name}`, run),
      [withClass(`mdc-dialog__button ${classes}`), attr("type", type)],
      () => text(label),
    );
  const thenHide = (run: () => void) => (): void => {
    run();
    hideDialog();
  };
  const save = thenHide(() => saveCouponCode(entry.text.read() || undefined));
  formDialogSurface(save, () => {
    dialogTitle(() => text(title));
    dialogContent(() => {
      // Codes aren't words.
      const inputProps = [attrs({ autocomplete: "off", autocapitalize: "off", spellcheck: "false" }), replacedByTyping];
      mdcTextField({ field: entry.input, label: title, props: [withClass("u-full-width")], inputProps });
    });
    dialogActions(() => {
      button("cancel", hideDialog, translateText("generic.cancel"));
      if (initialCoupon !== undefined) {
        button("remove", thenHide(removeCouponCode), translateText("views.newOrder.cart.coupon.remove"));
      }
      button("save", () => {}, translateText("generic.confirm"), "submit", "mdc-button--raised");
    });
  });
}

/** The cart's coupon code and what became of its check. */
export function couponLine({ cartActions, couponCode, couponCodeStatus }: CartPanelEnv): void {
  const { updateCouponCode } = cartActions;
  const open = makeDialog<{ readonly initialCoupon: string | undefined }>((initial, hideDialog) =>
    couponCodeDialog({
      ...initial,
      hideDialog,
      saveCouponCode: updateCouponCode,
      removeCouponCode: () => updateCouponCode(undefined),
    }),
  );
  const edit = actionLink(() => open({ initialCoupon: couponCode.read() }));
  listItemLink(edit, [dataFieldId("NewOrder.addCoupon"), pressable], () => {
    listCol([withClass("list__col--main")], () =>
      dynWidgetWith(
        combine(couponCode, couponCodeStatus, (code, status) => ({ code, status })),
        ({ code, status }) => {
          if (status === "CouponIncorrect") {
            diagnosticLine(simpleDiagnostic("Error", translateText("views.newOrder.cart.coupon.incorrect")));
          }
          if (status === "CouponChecking") {
            diagnosticLine(simpleDiagnostic("Warning", translateText("views.newOrder.cart.coupon.checking")));
          }
          listItemText(() => text(translateText("views.newOrder.cart.coupon.title")));
          if (code !== undefined) listItemSecondaryText(() => text(code));
        },
      ),
    );
    listCol(() => icon(iconChevronRight));
  });
}
