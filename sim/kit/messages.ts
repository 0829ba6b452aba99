import { delay, hostTimer } from "../../src/core/timer.ts";
import { text } from "../../src/fennic/dom/builder.ts";
import { newRootEvent } from "../../src/fennic/event.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { RestaurantId } from "../../src/model/ids.ts";
import type { Badge } from "../../src/model/orders/sideRecords.ts";
import { alertBox } from "../../src/ui/alertBox.ts";
import { mdcTextButton } from "../../src/ui/buttons.ts";
import { emptyMessageCentered, emptyMessageWithIcon, emptyState } from "../../src/ui/emptyState.ts";
import { illustrationAllHandled } from "../../src/ui/illustrations.ts";
import { loadPageData, whenLoaded } from "../../src/ui/loading.ts";
import { snackbarHost } from "../../src/ui/snackbar.ts";
import type { SnackbarMessage } from "../../src/ui/snackbar.ts";
import { initUserBadge, userBadgeLink } from "../../src/ui/userBadge.ts";
import type { Demos } from "./page.ts";

const done = { primaryText: "All orders are handled", secondaryText: "Good job!" };

export const demos: Demos = {
  Snackbar: () => {
    const messages = newRootEvent<SnackbarMessage>();
    snackbarHost(messages.event);
    const action = { actionText: "See the order", actionHandler: () => show("Here it is", undefined) };
    const show = (message: string, next: typeof action | undefined): void =>
      messages.fire({ message, action: next, timeout: 5000 });
    mdcTextButton(
      () => show("The order has been printed", undefined),
      [],
      () => text("Short"),
    );
    mdcTextButton(
      () => show("Order 1204 has been accepted by somebody else in the meantime", action),
      [],
      () => text("With an action"),
    );
    let order = 1204;
    mdcTextButton(
      () =>
        messages.fire({ message: "Kitchen: no paper", action: undefined, failed: [`Order ${order++}`], timeout: 5000 }),
      [],
      () => text("Of a failure"),
    );
  },
  "Notices in their place": () => {
    alertBox("warning", "Online payment will be refunded.");
    alertBox("error", "Could not cancel the order");
  },
  "Customer's badge": () => {
    const badge = newRef<Badge | undefined>(undefined);
    const makeRequest = async (request: { readonly badge: Badge | undefined }) =>
      ({ ok: true, value: request.badge }) as const;
    const customer = { phone: "", restaurantId: RestaurantId(1) };
    userBadgeLink(
      initUserBadge({ ...customer, mBadge: badge.dynamic, makeRequest, onBadgeChanged: (now) => badge.write(now) }),
    );
  },
  "Loading that fails every other time": () => {
    let tries = 0;
    const loading = loadPageData(async (signal) => {
      await delay(hostTimer, 1000, signal);
      return ++tries % 2 === 0 ? { ok: true, value: "Twelve orders" } : { ok: false, error: "offline" };
    });
    whenLoaded(loading, text);
  },
  "Empty list": () => emptyState({ text: "Go to the dashboard", action: () => {} }, () => text("No orders")),
  "Empty with a picture": () => emptyMessageWithIcon({ ...done, icon: illustrationAllHandled }),
  "Empty, in the middle": () => emptyMessageCentered(done),
};
