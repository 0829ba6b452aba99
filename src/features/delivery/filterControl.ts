import { dynText, text } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import type { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import {
  DeliveryJobFilter,
  deliveryJobFilterChoices,
  deliveryJobFilterLabel,
} from "../../model/delivery/deliverySettings.ts";
import { pressable } from "../../ui/attributes.ts";
import { lineBreak, paragraph } from "../../ui/elements.ts";
import { actionLink, linkElement } from "../../ui/link.ts";
import { valueDialog } from "../../ui/selectDialog.ts";

/** Says which finished trips and jobs a list still shows, and lets people choose others. */
export function jobFilterControl(filter: Ref<DeliveryJobFilter>): void {
  const openDialog = valueDialog({
    value: filter,
    keys: DeliveryJobFilter,
    options: () => deliveryJobFilterChoices,
    display: deliveryJobFilterLabel,
    testId: "ChangeFilter.SelectDialog",
  });
  paragraph([withClass("u-text-center u-text-secondary-color")], () => {
    text(`${translateText("views.settings.filter.label")}:`);
    lineBreak();
    dynText(filter.dynamic.map((chosen) => `${deliveryJobFilterLabel(chosen)}. `));
    linkElement(actionLink(openDialog), [withClass("touch-link"), pressable], () =>
      text(translateText("generic.change")),
    );
  });
}
