import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { attrs, withClass } from "../../../fennic/dom/props.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { RequestState } from "../../../fennic/asyncRequest.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { optionalTextConverter } from "../../../form/converters.ts";
import { mdcTextField } from "../../../form/mdcTextField.ts";
import { replacedByTyping } from "../../../form/replacedByTyping.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { translateText } from "../../../i18n/texts.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dataFieldId, pressable } from "../../../ui/attributes.ts";
import { dialogButton } from "../../../ui/buttons.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import { listCol, listItemSecondaryText, listItemText, listColMain } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { icon } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { diagnosticLine, simpleDiagnostic } from "../diagnostics.ts";
import type { CouponCheck } from "../order/couponCheck.ts";
import type { CartActions } from "../order/currentCart.ts";

type CouponCodeStatus = "CouponChecking" | "CouponIncorrect" | "CouponAccepted" | "NoCouponCode";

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
  const thenHide = (run: () => void) => (): void => {
    run();
    hideDialog();
  };
  const dialog = {
    title,
    submit: thenHide(() => saveCouponCode(entry.text.read() || undefined)),
    close: withFieldId("CouponDialog.cancel", hideDialog),
    others() {
      if (initialCoupon === undefined) return;
      const remove = withFieldId("CouponDialog.remove", thenHide(removeCouponCode));
      dialogButton(remove, [], () => text(translateText("views.newOrder.cart.coupon.remove")));
    },
    testId: "CouponDialog",
    confirmProps: [dataFieldId("CouponDialog.save")],
  };
  formDialog(dialog, () => {
    // Codes aren't words.
    const inputProps = [attrs({ autocomplete: "off", autocapitalize: "off", spellcheck: "false" }), replacedByTyping];
    mdcTextField({ field: entry.input, label: title, props: [withClass("u-full-width")], inputProps });
  });
}

export interface CouponLineEnv {
  readonly cartActions: CartActions;
  readonly couponCode: Dynamic<string | undefined>;
  readonly couponCodeStatus: Dynamic<CouponCodeStatus>;
}
/** The cart's coupon code and what became of its check. */
export function couponLine({ cartActions, couponCode, couponCodeStatus }: CouponLineEnv): void {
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
    listColMain(() =>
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
