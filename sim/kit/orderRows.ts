import { unsafeDecode } from "../../src/core/schema.ts";
import type { TZLabel } from "../../src/core/localDateTime.ts";
import type { UTCTime } from "../../src/core/utcTime.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { orderListRow } from "../../src/features/orders/orderListRow.ts";
import { orderRowCell } from "../../src/features/orders/orderRowCell.ts";
import { orderRows } from "../../src/features/orders/orderRows.ts";
import { OrderId } from "../../src/model/ids.ts";
import { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import { wholeOrder } from "../../src/model/orders/wholeOrder.fixture.ts";
import { emptyExternalCourierJobsStore } from "../../src/stores/deliveryStore.ts";
import { staticStatusWithText } from "../../src/ui/status.ts";
import { windowAtLeast } from "../../src/ui/windowSize.ts";
import type { Demos } from "./page.ts";

const whole = unsafeDecode(OrderInfo, wholeOrder);
const sample = (id: number, changes: Partial<OrderInfo> = {}): OrderInfo => ({
  ...whole,
  id: OrderId(id),
  invalidation: undefined,
  ...changes,
});
const delivered = sample(1, { shortId: "P279" });
const cancelled = sample(2, { invalidation: whole.invalidation, shortId: undefined });
const plain = sample(3, { invoiceInfo: undefined, receiptInfo: undefined, requestedFulfillmentTime: undefined });

const rows = (withKdsIndicators: boolean) => (): void => {
  const env = {
    currentTime: constDyn(Date.now() as UTCTime),
    dates: "None" as const,
    externalCourierJobsStore: emptyExternalCourierJobsStore,
    isTablet: windowAtLeast(768),
    tz: "Europe/Warsaw" as TZLabel,
  };
  orderRows({
    entries: constDyn([delivered, cancelled, plain]),
    viewOrder() {},
    row(order) {
      orderListRow({ ...env, order, withKdsIndicators });
      if (order !== delivered) return;
      orderRowCell("delivery", () => staticStatusWithText("StatusProgress", "On the way, trip 17"));
    },
  });
};

export const demos: Demos = {
  "With what the kitchen does": rows(true),
  "Without a kitchen display": rows(false),
};
