import { Day } from "../../src/core/day.ts";
import { businessDate } from "../../src/core/localDateTime.ts";
import { add, additiveSum, moneyFromNumber, noMoney, sub } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import { SortedMap, SortedSet } from "../../src/core/sortedMap.ts";
import type { RestaurantId, StaffId } from "../../src/model/ids.ts";
import { ReportKey } from "../../src/model/invoices/reports.ts";
import type { CategorySummary } from "../../src/model/invoices/reports.ts";
import type { ItemInfo } from "../../src/model/orders/item.ts";
import { orderLines } from "../../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import { isAccepted, isInvalidated } from "../../src/model/orders/orderQuestions.ts";
import { OrderOrigin } from "../../src/model/orders/origin.ts";
import type {
  GetRestaurantTransactionSummaryWithFilter,
  StaffTransactions,
  Transaction,
} from "../../src/model/staff/transactions.ts";
import type { Caller, Subject } from "../subject.ts";

/** The restaurant's accepted orders of these business days. */
function soldOrders({ world, staff }: Caller, id: RestaurantId, from: Day, to: Day): readonly OrderInfo[] {
  const { timezone, startOfDayOffset } = staff.info;
  return world.orders.all().filter((order) => {
    if (order.restaurantId !== id || order.orderedAt === undefined || !isAccepted(order) || isInvalidated(order)) {
      return false;
    }
    const day = businessDate(timezone, startOfDayOffset, order.orderedAt);
    return Day.compare(day, from) >= 0 && Day.compare(day, to) <= 0;
  });
}

const categoryOf = ({ description }: ItemInfo): string =>
  (description.tag === "ProductDescription" ? description.productParts[0]?.category : undefined) ?? "Inne";

/** An order's lines, and what its price holds beside them. */
function soldParts(order: OrderInfo): readonly CategorySummary[] {
  const lines = orderLines(order);
  const rest = sub(order.total, additiveSum(lines.map(({ total }) => total)));
  return [
    ...lines.map((line) => ({ categoryName: categoryOf(line), quantity: line.quantity, total: line.total })),
    ...(rest === 0 ? [] : [{ categoryName: "Rabaty, dostawa, napiwki", quantity: 1, total: rest }]),
  ];
}

// Settlements

const amounts = { amountCard: noMoney, amountCash: noMoney, amountOnline: noMoney };

function paid({ fulfillmentMethod, paymentMethod, splitPaymentInfo, total }: OrderInfo): Partial<typeof amounts> {
  if (paymentMethod === "Online" || paymentMethod === "Prepaid") return { amountOnline: total };
  if (fulfillmentMethod.tag === "Delivery") return {}; // the driver answers for it
  if (paymentMethod === "Cash") return { amountCash: total };
  if (paymentMethod === "Card") return { amountCard: total };
  if (paymentMethod !== "CashAndCard") return {};
  return { amountCash: splitPaymentInfo?.cashAmount ?? total, amountCard: splitPaymentInfo?.cardAmount ?? noMoney };
}

/** Who accepts an order has been paid for it. Everybody takes change for 20 zł out and hands 50 zł in. */
function settlementsOf(
  caller: Caller,
  { reportingDay, restaurantId, transactionFilter }: GetRestaurantTransactionSummaryWithFilter,
  staffId: StaffId,
): StaffTransactions {
  const { world } = caller;
  const orders = soldOrders(caller, restaurantId, reportingDay, reportingDay).filter(({ confirmation }) => {
    const source = confirmation?.source;
    return source?.tag === "VEK" && source.staffId === staffId;
  });
  const createdAt = world.now();
  const cashOnly = (tag: "Withdrawal" | "Settlement", cash: number): Transaction => ({
    ...amounts,
    amountCash: moneyFromNumber(cash),
    createdAt,
    transactionType: { tag },
  });
  const payments = orders.map((order): Transaction => {
    const { id: orderId, shortId } = order;
    return { ...amounts, ...paid(order), createdAt, transactionType: { tag: "Order", orderId, shortId } };
  });
  const others = orders.length > 0 ? [cashOnly("Withdrawal", -20), cashOnly("Settlement", -50)] : [];
  const transactions = [...payments, ...others].filter(({ transactionType }) =>
    transactionFilter.has(transactionType.tag),
  );
  const sumOf = (part: keyof typeof amounts): Money => additiveSum(transactions.map((one) => one[part]));
  return {
    transactions,
    summary: {
      staffId,
      staffName: world.staff.get(staffId)?.info.fullName ?? "",
      amountCard: sumOf("amountCard"),
      amountCash: sumOf("amountCash"),
      amountOnline: sumOf("amountOnline"),
    },
  };
}

export const reports: Subject = {
  answers: {
    getSalesReportDataForDate({ day, restaurantId }, caller) {
      let sales: SortedMap<ReportKey, Money> = new SortedMap(ReportKey);
      for (const { originV2: orderOrigin, paymentMethod, total } of soldOrders(caller, restaurantId, day, day)) {
        const key = { orderOrigin, paymentMethod };
        sales = new SortedMap(ReportKey, [...sales, [key, add(sales.get(key) ?? noMoney, total)]]);
      }
      const { customOrigins = [] } = caller.world.restaurants.get(restaurantId) ?? {};
      const activeOrigins = customOrigins.map((contents) => ({ tag: "Custom", contents }) as const);
      return { activeOrigins: new SortedSet<OrderOrigin>(OrderOrigin, activeOrigins), sales };
    },
    getCategoryReportData({ from, restaurantId, to }, caller) {
      const categories = new Map<string, CategorySummary>();
      for (const { categoryName, quantity, total } of soldOrders(caller, restaurantId, from, to).flatMap(soldParts)) {
        const before = categories.get(categoryName) ?? { quantity: 0, total: noMoney };
        categories.set(categoryName, {
          categoryName,
          quantity: before.quantity + quantity,
          total: add(before.total, total),
        });
      }
      return { categories: [...categories.values()] };
    },
    getStaffTransactionsWithFilter: ({ staffId, ...request }, caller) => settlementsOf(caller, request, staffId),
    getRestaurantTransactionSummaryWithFilter: (request, caller) => ({
      summary: caller.world.staff
        .entries()
        .map(([staffId]) => settlementsOf(caller, request, staffId))
        .filter(({ transactions }) => transactions.length > 0)
        .map(({ summary }) => summary),
    }),
  },
};
