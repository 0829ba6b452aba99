import { Day } from "../../core/day.ts";
import { Money } from "../../core/money.ts";
import { array, int, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { pairMap, set } from "../../core/sortedMap.ts";
import { RestaurantId } from "../ids.ts";
import { OrderOrigin } from "../orders/origin.ts";
import { PaymentMethod } from "../orders/payment.ts";

const getSalesReportDataForDateRequest = record({ day: Day, restaurantId: RestaurantId });
export interface GetSalesReportDataForDateRequest extends TypeOf<typeof getSalesReportDataForDateRequest> {}
export const GetSalesReportDataForDateRequest: Schema<GetSalesReportDataForDateRequest> =
  getSalesReportDataForDateRequest;

const reportKey = record({ orderOrigin: OrderOrigin, paymentMethod: PaymentMethod });
/** Row and column of a sales figure; keys compare in this order. */
export interface ReportKey extends TypeOf<typeof reportKey> {}
export const ReportKey: Schema<ReportKey> = reportKey;

const getSalesReportDataForDateResponse = record({
  activeOrigins: set(OrderOrigin),
  sales: pairMap(ReportKey, Money),
});
export interface GetSalesReportDataForDateResponse extends TypeOf<typeof getSalesReportDataForDateResponse> {}
export const GetSalesReportDataForDateResponse: Schema<GetSalesReportDataForDateResponse> =
  getSalesReportDataForDateResponse;

const getCategoryReportDataRequest = record({ from: Day, restaurantId: RestaurantId, to: Day });
export interface GetCategoryReportDataRequest extends TypeOf<typeof getCategoryReportDataRequest> {}
export const GetCategoryReportDataRequest: Schema<GetCategoryReportDataRequest> = getCategoryReportDataRequest;

const categorySummary = record({ categoryName: string, quantity: int, total: Money });
export interface CategorySummary extends TypeOf<typeof categorySummary> {}
export const CategorySummary: Schema<CategorySummary> = categorySummary;

const getCategoryReportDataResponse = record({ categories: array(CategorySummary) });
export interface GetCategoryReportDataResponse extends TypeOf<typeof getCategoryReportDataResponse> {}
export const GetCategoryReportDataResponse: Schema<GetCategoryReportDataResponse> = getCategoryReportDataResponse;
