/*
 * Turns the errors of cart conversion into text for people. The tag of an error selects a
 * translation key, the key is translated, and the item's name is added if the caller knows it.
 * Fatal and soft errors have separate tables, since their tags are separate sets.
 */
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FatalError, SoftError } from "./conversionErrors.ts";

/**
 * The mapped type demands an entry for every tag, so a new kind of fatal error doesn't compile
 * until it has a text here.
 */
const fatalErrors: { readonly [Tag in FatalError["tag"]]: PlainKey } = {
  ProductNotFound: "cart.errors.productNotFound",
  CategoryNotFound: "cart.errors.categoryNotFound",
  DistinctCategories: "cart.errors.distinctCategories",
  TooManyParts: "cart.errors.tooManyParts",
  ParameterNotFound: "cart.errors.parameterNotFound",
  ParametricError: "cart.errors.parameterChoiceNotAvailable",
  CustomParameterNotSet: "cart.errors.customParameterNotSet",
  InternalParameterNotSet: "cart.errors.internalParameterNotSet",
  InvalidParameterValue: "cart.errors.invalidParameterValue",
  ModifierNotFound: "cart.errors.modifierNotFound",
  ModifierNotSet: "cart.errors.modifierNotSet",
  InvalidModifierValue: "cart.errors.invalidModifierValue",
  ComboNotFound: "cart.errors.comboNotFound",
  ComboElementNotSet: "cart.errors.comboElementNotSet",
  InvalidComboChoice: "cart.errors.invalidComboChoice",
  AvailabilityScheduleNotFound: "cart.errors.availabilityScheduleNotFound",
  VariantNotAvailable: "cart.errors.variantNotAvailable",
  PackagingContainerNotFound: "cart.errors.packagingContainerNotFound",
};
/**
 * `ParameterChoiceNotAvailable` shares its text with the fatal `ParametricError`, so the wording
 * alone doesn't tell which of the two occurred.
 */
const softErrors: { readonly [Tag in SoftError["tag"]]: PlainKey } = {
  ParameterChoiceNotAvailable: "cart.errors.parameterChoiceNotAvailable",
  InvalidModifierItemCount: "cart.errors.invalidModifierItemCount",
  InvalidModifierItemDuplicateCount: "cart.errors.invalidModifierItemDuplicateCount",
  ModifierItemNotAvailable: "cart.errors.modifierItemNotAvailable",
  IrremovableModifierItem: "cart.errors.irremovableModifierItem",
  ComboNotAvailable: "cart.errors.comboUnavailable",
  ProductNotAvailable: "cart.errors.productUnavailable",
};

/**
 * With the name "Cola" the text "Not found" becomes "Not found: Cola". Only undefined leaves the
 * name out; an empty name would still add the colon.
 */
const withName = (text: string, itemName: string | undefined): string =>
  itemName === undefined ? text : `${text}: ${itemName}`;

/**
 * Only the tag is read. The ids that an error carries don't reach the text, so the caller has to
 * find the name.
 */
export const fatalErrorText = (itemName: string | undefined, error: FatalError): string =>
  withName(translateText(fatalErrors[error.tag]), itemName);

export const softErrorText = (itemName: string | undefined, error: SoftError): string =>
  withName(translateText(softErrors[error.tag]), itemName);
