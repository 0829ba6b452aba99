import type { Day } from "../../core/day.ts";
import type { TZLabel } from "../../core/localDateTime.ts";
import { whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import type { DeliveryStatus, TripRef, TripStatus } from "../../model/delivery/deliveryJob.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import { toOrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import type { CouponInfo } from "../../model/orders/sideRecords.ts";
import type { Country } from "../../model/places.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { fixedFab } from "../../ui/buttons.ts";
import { customerNote } from "../../ui/customerNote.ts";
import { card, cardBody, container, section } from "../../ui/elements.ts";
import { iconEdit, iconRateReview } from "../../ui/icons.ts";
import type { LinkTarget } from "../../ui/link.ts";
import { multilineText } from "../../ui/textLines.ts";
import { titledCardBlock } from "../../ui/titledCardBlock.ts";
import { twoColumns } from "../../ui/twoColumns.ts";
import type { UserBadge } from "../../ui/userBadge.ts";
import { canEditOrder } from "./details/orderRules.ts";
import { orderAttributes } from "./orderAttributes.ts";
import { orderLinesList } from "./orderLines.ts";

/** A delivery job made for the order, and how the trip stands that carries it. */
export interface OrderDeliveryStatus {
  readonly deliveryJobId: DeliveryJobId;
  readonly deliveryJobStatus: DeliveryStatus;
  readonly tripRef: TripRef | undefined;
  readonly tripStatus: TripStatus | undefined;
  readonly openDeliveryJob: () => void;
}

export interface OrderCourier {
  /** What the courier service tells of the order. */
  readonly mExternalCourierJob: ExternalCourierJob | undefined;
  /** The delivery job that an outside courier could take. */
  readonly mDeliveryJobId: DeliveryJobId | undefined;
  /** The courier's job to which that delivery job refers already. */
  readonly mExternalCourierJobId: number | undefined;
}

/** An action that is absent has no button. */
export interface OrderDetailsInput {
  readonly order: OrderInfo;
  readonly staffInfo: StaffInfo;
  readonly showMap: () => void;
  readonly timezone: TZLabel;
  /** Phone numbers of this country are written in its own form. */
  readonly country: Country;
  readonly userBadgeView?: UserBadge | undefined;
  /** Whether the order's id and number are shown. */
  readonly displayOrderId: boolean;
  readonly deliveryStatuses: Dynamic<readonly OrderDeliveryStatus[]>;
  readonly vekCourierMarketEnabled: boolean;
  readonly externalCourierJobInfoD: Dynamic<OrderCourier>;
  readonly editOrder: (order: OrderCompoundId) => LinkTarget;
  readonly canAddCouponsD: Dynamic<boolean>;
  readonly addCoupon?: (() => void) | undefined;
  readonly deleteCoupon?: ((coupon: CouponInfo) => void) | undefined;
  readonly changePaymentMethodDialog?: (() => void) | undefined;
  readonly openExternalCourierDialog?: ((job: DeliveryJobId) => void) | undefined;
  readonly editVatIdDialog?: (() => void) | undefined;
  /** Whether the page's bottom action bar is there: the floating button then stands above it. */
  readonly withFooter: Dynamic<boolean>;
  /** The date in `timezone`. */
  readonly today: Dynamic<Day>;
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
function notesCard({ previousReview, userNote }: OrderInfo): void {
  if (!userNote && !previousReview) return;
  card([withClass("card--mobile-section order-notes")], () => {
    if (userNote) customerNote(translateText("order.attributes.customerNote"), userNote);
    if (previousReview) {
      const { content } = previousReview;
      cardBody(() =>
        titledCardBlock(iconRateReview, translateText("order.attributes.lastReview"), () => multilineText(content)),
      );
    }
  });
}

function editButton({ deliveryStatuses, editOrder, order, staffInfo, withFooter }: OrderDetailsInput): void {
  const canEdit = deliveryStatuses.map((statuses) =>
    canEditOrder(
      order,
      staffInfo,
      statuses.map(({ tripStatus }) => tripStatus),
    ),
  );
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
