import { array, bool, optional, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { AccountId } from "../../core/uuid.ts";
import {
  AdditionalProductsInPrintedOrder,
  EveryOtherProduct,
  KnownEntities,
  ProductSelection,
} from "./productSelection.ts";

const kdsDisplaySetting = sum({
  DeliveryAddress: [],
  OrderNumber: [],
  UserNotes: [],
  TableNumber: [],
  DishesAndCategories: { showCategories: bool },
});
/** One piece of the order that the kitchen display shows. */
export type KdsDisplaySetting = SumOf<typeof kdsDisplaySetting>;
export const KdsDisplaySetting: Schema<KdsDisplaySetting> = kdsDisplaySetting;

const displaySettings = record({ settings: array(KdsDisplaySetting) });
export interface DisplaySettings extends TypeOf<typeof displaySettings> {}
export const DisplaySettings: Schema<DisplaySettings> = displaySettings;
/** Everything: so it is until a restaurant chooses otherwise. */
export const defaultDisplaySettings: DisplaySettings = {
  settings: [
    { tag: "DeliveryAddress" },
    { tag: "OrderNumber" },
    { tag: "UserNotes" },
    { tag: "TableNumber" },
    { tag: "DishesAndCategories", showCategories: true },
  ],
};

const displayConfig = record({
  additionalProducts: optional(array(AdditionalProductsInPrintedOrder)),
  displaySettings: optional(DisplaySettings),
  includedCategories: optional(KnownEntities),
  includedProducts: optional(KnownEntities),
  otherProducts: array(EveryOtherProduct),
  products: array(ProductSelection),
});
/** What the kitchen display shows. */
export interface DisplayConfig extends TypeOf<typeof displayConfig> {}
export const DisplayConfig: Schema<DisplayConfig> = displayConfig;

const setKdsSettingsRequest = record({ accountId: AccountId, displayConfig: DisplayConfig });
export interface SetKdsSettingsRequest extends TypeOf<typeof setKdsSettingsRequest> {}
export const SetKdsSettingsRequest: Schema<SetKdsSettingsRequest> = setKdsSettingsRequest;
