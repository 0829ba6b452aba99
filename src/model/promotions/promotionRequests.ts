import { either, unit } from "../../core/containers.ts";
import { array, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { Promotion } from "./promotion.ts";

const getVekCouponPromotionsRequest = record({ restaurantId: RestaurantId });
/** Asks for the promotions that staff may give out as a coupon. */
export interface GetVekCouponPromotionsRequest extends TypeOf<typeof getVekCouponPromotionsRequest> {}
export const GetVekCouponPromotionsRequest: Schema<GetVekCouponPromotionsRequest> = getVekCouponPromotionsRequest;

const getVekCouponPromotionsResponse = record({ promotions: array(Promotion) });
export interface GetVekCouponPromotionsResponse extends TypeOf<typeof getVekCouponPromotionsResponse> {}
export const GetVekCouponPromotionsResponse: Schema<GetVekCouponPromotionsResponse> = getVekCouponPromotionsResponse;

const getActivePromotionsRequest = record({ couponCodes: array(string), restaurantId: RestaurantId });
/** Asks for the promotions that these coupon codes activate. */
export interface GetActivePromotionsRequest extends TypeOf<typeof getActivePromotionsRequest> {}
export const GetActivePromotionsRequest: Schema<GetActivePromotionsRequest> = getActivePromotionsRequest;

/** The error is a refused code and says no more. */
export const GetActivePromotionsResponse = either(unit, array(Promotion));
export type GetActivePromotionsResponse = TypeOf<typeof GetActivePromotionsResponse>;
