import { bool, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf } from "../../core/schema.ts";
import { pairMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { MenuFulfillmentMethod, MenuOrderOrigin, MenuPaymentMethod } from "./vocabulary.ts";

const internalParameterId = sum({
  Origin: [],
  FulfillmentMethod: [],
  PaymentMethod: [],
  IsDivided: [],
  Schedule: [MenuEntityId],
});
/** A circumstance of the order that every menu knows; `Schedule` asks whether that availability schedule is open. */
export type InternalParameterId = SumOf<typeof internalParameterId>;
export const InternalParameterId: Schema<InternalParameterId> = internalParameterId;

const parameterId = sum({ InternalParameter: [InternalParameterId], CustomParameter: [MenuEntityId] });
export type ParameterId = SumOf<typeof parameterId>;
export const ParameterId: Schema<ParameterId> = parameterId;

const internalParameterChoiceId = sum({
  OriginChoice: [MenuOrderOrigin],
  FulfillmentMethodChoice: [MenuFulfillmentMethod],
  PaymentMethodChoice: [MenuPaymentMethod],
  IsDividedChoice: [bool],
  ScheduleChoice: [bool],
});
export type InternalParameterChoiceId = SumOf<typeof internalParameterChoiceId>;
export const InternalParameterChoiceId: Schema<InternalParameterChoiceId> = internalParameterChoiceId;

const parameterChoiceId = sum({
  InternalParameterChoice: [InternalParameterChoiceId],
  CustomParameterChoice: [MenuEntityId],
});
export type ParameterChoiceId = SumOf<typeof parameterChoiceId>;
export const ParameterChoiceId: Schema<ParameterChoiceId> = parameterChoiceId;

/** The choices that an option of a parametric value asks for; without any it always holds. */
export type ParameterCondition = ReadonlyMap<ParameterId, ParameterChoiceId>;
export const ParameterCondition: Schema<ParameterCondition> = pairMap(ParameterId, ParameterChoiceId);

/** A value that depends on the circumstances of the order: what it is under each condition. */
export interface Parametric<T> {
  readonly values: ReadonlyMap<ParameterCondition, T>;
}
export const parametric = <T>(value: Schema<T>): Schema<Parametric<T>> =>
  record({ values: pairMap(ParameterCondition, value) });
