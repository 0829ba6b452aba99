import { whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { editObstacle } from "../../model/orders/changeObstacles.ts";
import { toOrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import { isAwaitingConfirmation } from "../../model/orders/orderQuestions.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { fixedFab } from "../../ui/buttons.ts";
import { customerNote } from "../../ui/customerNote.ts";
import { card, cardBody, container, section } from "../../ui/elements.ts";
import { iconEdit, iconRateReview } from "../../ui/icons.ts";
import type { LinkTarget } from "../../ui/link.ts";
import { multilineText } from "../../ui/textLines.ts";
import { titledCardBlock } from "../../ui/titledCardBlock.ts";
import { twoColumns } from "../../ui/twoColumns.ts";
import { orderAttributes } from "./orderAttributes.ts";
import type { OrderAttributesInput } from "./orderAttributes.ts";
import { orderLinesList } from "./orderLines.ts";

/** Everything about the order, and what staff can do with it from here. */
export interface OrderDetailsInput extends OrderAttributesInput {
  readonly staffInfo: StaffInfo;
  readonly editOrder: (order: OrderCompoundId) => LinkTarget;
  /** Whether the page's bottom action bar is there: the floating button then stands above it. */
  readonly withFooter: Dynamic<boolean>;
}

/** Everything that the terminal knows of one order. */
export function orderDetailsView(input: OrderDetailsInput): void {
  const { order } = input;
  container([withClass("order-details")], () =>
    twoColumns(
      { first: 5, firstWide: 4 },
      () => section([withClass("section--no-header")], () => orderAttributes(input)),
      () => {
        section([withClass("section--no-header")], () => orderLinesList(order));
        notesCard(order);
      },
    ),
  );
  editButton(input);
}

/** What the customer has written, for this order and about the last one. Each block is a card of its own to the eye. */
function notesCard(order: OrderInfo): void {
  const { previousReview, userNote } = order;
  if (!userNote && !previousReview) return;
  card([withClass("card--mobile-section order-notes")], () => {
    if (userNote) customerNote(translateText("order.attributes.customerNote"), userNote, isAwaitingConfirmation(order));
    if (previousReview) {
      const { content } = previousReview;
      cardBody(() =>
        titledCardBlock(iconRateReview, translateText("order.attributes.lastReview"), () => multilineText(content)),
      );
    }
  });
}

function editButton({ deliveryStatuses, editOrder, order, staffInfo, withFooter }: OrderDetailsInput): void {
  const canEdit = deliveryStatuses.map((statuses) => {
    const trips = statuses.map(({ tripStatus }) => tripStatus);
    return editObstacle(order, staffInfo, trips) === undefined;
  });
  whenDyn(canEdit, () =>
    fixedFab({
      fieldId: "Order.edit",
      classes: withFooter.map((isThere) => (isThere ? ["fab--fixed__footer"] : [])),
      title: constDyn(translateText("order.actions.edit")),
      icon: constDyn(iconEdit),
      target: editOrder(toOrderCompoundId(order)),
    }),
  );
}
