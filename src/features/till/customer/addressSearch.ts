import { asyncRequestEach } from "../../../fennic/asyncRequest.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import { addressDisplayLines } from "../../../model/orders/orderTexts.ts";
import type { DeliveryAddress } from "../../../model/places.ts";
import { withFieldId } from "../../../ui/action.ts";
import { autofocus } from "../../../ui/attributes.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, makeDialog } from "../../../ui/dialog.ts";
import { lineBreak, listItemText, mdcListDiv } from "../../../ui/elements.ts";
import { listItemButton } from "../../../ui/listItems.ts";
import type { Session } from "../../session.ts";

interface AddressSearchEnv extends Pick<Session, "backend" | "logAnalytics"> {
  readonly restaurantId: RestaurantId;
  readonly phone: Dynamic<string | undefined>;
  readonly choose: (address: DeliveryAddress) => void;
}

function addressRows(addresses: readonly DeliveryAddress[], choose: (address: DeliveryAddress) => void): void {
  mdcListDiv([withClass("list-auto-height")], () =>
    addresses.forEach((address, i) =>
      listItemButton(
        () => choose(address),
        i === 0 ? [autofocus] : [],
        () =>
          listItemText(() =>
            addressDisplayLines(address).forEach((line, at) => {
              if (at > 0) lineBreak();
              text(line);
            }),
          ),
      ),
    ),
  );
}

/** The addresses to which somebody with that phone number has had food brought. The returned function asks for them. */
export function deliveryAddressSearch({
  backend,
  choose,
  logAnalytics,
  phone,
  restaurantId,
}: AddressSearchEnv): () => void {
  const open = makeDialog<{ readonly phone: string }>((wanted, close) => {
    const found = asyncRequestEach(
      constDyn((signal) => backend.findDeliveryAddressesByPhone({ ...wanted, restaurantId }, signal)),
    );
    let isAnswered = false; // the rows can still be touched while the dialog fades out
    const answer = (address: DeliveryAddress): void => {
      if (isAnswered) return;
      isAnswered = true;
      close();
      choose(address);
    };
    dialogSurface(() => {
      dialogTitle(() => text(translateText("deliveryAddress.search.selectAddress")));
      dialogContent(() =>
        dynWidgetWith(found, (state) => {
          if (state.tag !== "RequestDone") return mdcIndeterminateProgress();
          const { contents } = state;
          if (!contents.ok) text(translateText("generic.loadingFailed"));
          else if (contents.value.length === 0) text(translateText("deliveryAddress.search.notFound"));
          else addressRows(contents.value, answer);
        }),
      );
      dialogClose(withFieldId("DeliveryAddressSearch.close", close), translateText("generic.cancel"));
    });
  });
  return () => {
    logAnalytics("delivery_address_search_clicked");
    open({ phone: phone.read() ?? "" });
  };
}
