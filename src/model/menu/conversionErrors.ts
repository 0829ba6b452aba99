import { tuple } from "../../core/containers.ts";
import { sum } from "../../core/schema.ts";
import type { Schema, SumOf } from "../../core/schema.ts";
import { set } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { InternalParameterId, ParameterId } from "./parametric.ts";

const parametricErrorReason = sum({ MissingParameters: [set(ParameterId)], MissingValue: [] });
/** Why a parametric value has no value: choices that it needs are unknown, or no option holds for them. */
export type ParametricErrorReason = SumOf<typeof parametricErrorReason>;
export const ParametricErrorReason: Schema<ParametricErrorReason> = parametricErrorReason;

const idInGroup = tuple(MenuEntityId, MenuEntityId);
const fatalError = sum({
  ProductNotFound: [MenuEntityId],
  CategoryNotFound: [],
  DistinctCategories: [],
  TooManyParts: [],
  ParameterNotFound: [MenuEntityId],
  ParametricError: [ParametricErrorReason],
  CustomParameterNotSet: [MenuEntityId],
  InternalParameterNotSet: [InternalParameterId],
  InvalidParameterValue: [MenuEntityId],
  ModifierNotFound: [MenuEntityId],
  ModifierNotSet: [MenuEntityId],
  InvalidModifierValue: [idInGroup],
  ComboNotFound: [MenuEntityId],
  ComboElementNotSet: [idInGroup],
  InvalidComboChoice: [idInGroup],
  AvailabilityScheduleNotFound: [MenuEntityId],
  VariantNotAvailable: [MenuEntityId],
  PackagingContainerNotFound: [MenuEntityId],
});
/** What keeps a cart line from becoming order items. Pairs name the group or combo first, then the item or element. */
export type FatalError = SumOf<typeof fatalError>;
export const FatalError: Schema<FatalError> = fatalError;

const softError = sum({
  ParameterChoiceNotAvailable: [MenuEntityId],
  InvalidModifierItemCount: [MenuEntityId],
  InvalidModifierItemDuplicateCount: [idInGroup],
  ModifierItemNotAvailable: [idInGroup],
  IrremovableModifierItem: [idInGroup],
  ComboNotAvailable: [MenuEntityId],
  ProductNotAvailable: [MenuEntityId],
});
/** What is wrong with a cart line that can become order items all the same. */
export type SoftError = SumOf<typeof softError>;
export const SoftError: Schema<SoftError> = softError;
