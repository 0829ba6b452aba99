import { trackTask } from "../../../core/pageHooks.ts";
import { sendInTurn } from "../../../device/windowLocks.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Converter } from "../../../form/converters.ts";
import { mdcTextField } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { translateText } from "../../../i18n/texts.ts";
import { VatId } from "../../../model/ids.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { makeSimpleDialog } from "../../../ui/dialog.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { canChangeVatId } from "./orderRules.ts";

const vatIdConverter: Converter<VatId | undefined> = {
  fromInitial: (vatId) => vatId ?? "",
  toFinal: (text) => ({ ok: true, value: text === "" ? undefined : VatId(text.trim()) }),
};

/** In which the VAT id of an order is sent: a receipt that follows waits for it. */
export const vatIdTurn = ({ id }: Pick<OrderInfo, "id">): string => `VAT id of order ${id}`;

/** Corrects the VAT id that the receipt or invoice will be for. The order itself shows whether that has worked. */
export function vatIdDialog(page: OrderPage): () => void {
  const { backend, order, reload, showMessage } = page;
  const saving = newCall(
    (vatId: VatId | undefined, signal) => {
      const request = { ...toOrderCompoundId(order.read()), vatId };
      async function send(running: AbortSignal) {
        const answer = await trackTask("updateVatId", (own) => backend.setVatId(request, own), running);
        // The live data follow later, and a receipt may come before them.
        if (answer.ok && answer.value.success) order.modify((now) => ({ ...now, vatId }));
        return answer;
      }
      return sendInTurn(vatIdTurn(order.read()), send, signal);
    },
    {
      tell(error) {
        reload();
        tellElsewhere(page, `${translateText("generic.vatId")}: ${error}`);
      },
      done: reload,
    },
  );
  return makeSimpleDialog((close) => {
    const title = translateText("generic.vatId");
    const entry = newTextEntry({
      fieldId: "VatIdDialog.vatId",
      converter: vatIdConverter,
      initial: vatIdConverter.fromInitial(order.read().vatId),
    });
    function submit(): void {
      const vatId = entry.submit();
      if (!vatId.ok) return;
      // A receipt that has come out meanwhile keeps its own: no invoice may follow it with another.
      if (canChangeVatId(order.read())) saving.run(vatId.value);
      else showMessage(translateText("receipt.error.alreadyPrinted"));
      close();
    }
    const confirm = translateText("generic.save");
    formDialog({ title, submit, close, testId: "VatIdDialog", confirm, isRunning: saving.isRunning }, () =>
      mdcTextField({ field: entry.input, label: title }),
    );
  });
}
