import { MenuEntityId } from "../../../core/uuid.ts";
import { formField } from "../../../form/field.ts";
import type { FormField } from "../../../form/field.ts";
import type { FormOf } from "../../../form/form.ts";
import { mappingForm } from "../../../form/mappingForm.ts";
import type { MappingItem } from "../../../form/mappingForm.ts";
import { mapValidatedDyn, validDyn } from "../../../form/value.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import { localizedTextFor } from "../../../model/menu/localizedText.ts";
import type { MenuEnv } from "../menuEnv.ts";

/** What the creator reads; it doesn't follow later changes of either. */
export interface CreatorMenu {
  readonly catalogue: Catalogue;
  readonly menuEnv: MenuEnv;
}

const choiceField = formField(MenuEntityId);
/** Custom parameter → its choice. */
export const parameterChoices = mappingForm(MenuEntityId, choiceField);
export type ParameterChoices = FormOf<typeof parameterChoices>;

/** A parameter of the restaurant's own, such as the size, with a field for its choice. */
export interface CustomParameter {
  readonly id: MenuEntityId;
  readonly name: string;
  readonly field: FormField<MenuEntityId>;
}

/** Prepares the field. A parameter that the menu lacks has nothing to choose, and only a value that was merged. */
export function initCustomParameter(
  { catalogue, menuEnv: { locale } }: CreatorMenu,
  { key: id, subform: field }: MappingItem<MenuEntityId, FormField<MenuEntityId>>,
): CustomParameter | undefined {
  const parameter = catalogue.customParameters.get(id);
  if (parameter === undefined) {
    choiceField.init(field, undefined);
    return undefined;
  }
  const { choices, defaultChoice, name } = parameter;
  const options = choices.entries
    .filter(([, { availability }]) => availability !== "Hidden")
    .map(([key, choice]) => ({
      tag: "Option" as const,
      key,
      label: localizedTextFor(locale, choice.name),
      disabled: choice.availability === "TemporarilyUnavailable",
    }));
  choiceField.init(field, {
    ...(defaultChoice && { defaultValue: validDyn(defaultChoice) }),
    options: validDyn(options),
    validations: [
      (value) =>
        mapValidatedDyn((chosen) => {
          const isSoldOut = options.some(({ disabled, key }) => disabled && key === chosen);
          return isSoldOut ? [translateText("_common.form.errors.invalid")] : [];
        }, value),
    ],
  });
  return { id, name: localizedTextFor(locale, name), field };
}
