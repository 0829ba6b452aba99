/*
 * Prepares one modifier group at one place, the whole product or a part, and returns what a screen
 * needs to show and change it. The known parameter values drive the sections, whose availability
 * in turn decides which chosen items the field keeps. Changes to a single item run through one
 * function that reads the field, computes a new count and keeps it above the item's floor;
 * selectOnlyItem instead merges a fresh selection. Groups at different places share one ref for
 * the open editor.
 */
import type { Money } from "../../../core/money.ts";
import {
  multiSet,
  multiSetAlter,
  multiSetCount,
  multiSetEmpty,
  multiSetFromFoldable,
  multiSetFromOccurrences,
  multiSetSize,
} from "../../../core/multiSet.ts";
import type { MultiSet } from "../../../core/multiSet.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import { combine, constDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { fieldValue, formField, mergeFormField, setFieldValue } from "../../../form/field.ts";
import type { FormField } from "../../../form/field.ts";
import type { FormOf } from "../../../form/form.ts";
import { mappingForm } from "../../../form/mappingForm.ts";
import type { MappingItem } from "../../../form/mappingForm.ts";
import { validateWhen } from "../../../form/validations.ts";
import { mapValidatedDyn, validDyn } from "../../../form/value.ts";
import type { Locale } from "../../../i18n/locale.ts";
import { translateWith } from "../../../i18n/texts.ts";
import { emptyLocalizedText, localizedTextFor } from "../../../model/menu/localizedText.ts";
import type { Modifier, ModifierDisplayMode, ModifierItem } from "../../../model/menu/modifier.ts";
import type { CatalogueProduct } from "../../../model/menu/product.ts";
import type { Photo } from "../../../model/menu/vocabulary.ts";
import { modifierSectionItems } from "../menuLookup.ts";
import { evaluateParametric, isPossible } from "../parametric.ts";
import type { ParameterValues } from "../parametric.ts";
import type { CreatorMenu } from "./customParameters.ts";

/**
 * Item ids with how often each is chosen, so the same item can be taken twice.
 */
type Selection = MultiSet<MenuEntityId>;
const selectionField = formField(multiSet(MenuEntityId));
/** Modifier group → its chosen items. */
export const modifierSelections = mappingForm(MenuEntityId, selectionField);
export type ModifierSelections = FormOf<typeof modifierSelections>;

/** The whole product, or one part of it by its key in the list. */
export type CreatorPartId = "toplevel" | `parts.${number}`;

/**
 * An item as it stands under the values known now; it is made anew whenever those values change.
 */
export interface ModifierItemView {
  readonly id: MenuEntityId;
  readonly name: string;
  readonly photo: Photo | undefined;
  /** Absent while the choices made so far don't settle it. */
  readonly price: Money | undefined;
  readonly visible: boolean;
  /**
   * True for hidden items too, which is how they drop out of the selection in the field's
   * normalize.
   */
  readonly disabled: boolean;
}
interface ModifierSectionView {
  readonly name: string;
  readonly items: readonly ModifierItemView[];
}

export interface ModifierGroup {
  readonly id: MenuEntityId;
  readonly field: FormField<Selection>;
  readonly modifierName: string;
  /**
   * Also decides whether the group has an editor to open: ModifierPizzaGrid has one, other modes
   * don't.
   */
  readonly actualDisplayMode: ModifierDisplayMode;
  /** Something must be chosen. */
  readonly required: boolean;
  readonly sections: Dynamic<readonly ModifierSectionView[]>;
  /**
   * While false, staff can't change the group, and its limits on the number of items aren't
   * enforced.
   */
  readonly userEditableWhen: Dynamic<boolean>;
  /** One more, and after the most that may be chosen none again. */
  readonly toggleItem: (item: MenuEntityId) => void;
  readonly increaseItem: (item: MenuEntityId) => void;
  readonly decreaseItem: (item: MenuEntityId) => void;
  /**
   * Selecting sets the count to one, also when it was higher: three becomes one. Deselecting goes
   * to zero or to the item's floor.
   */
  readonly setItemSelected: (item: MenuEntityId, selected: boolean) => void;
  /** Replaces whatever was chosen, also what can't be left out. */
  readonly selectOnlyItem: (item: MenuEntityId) => void;
  /**
   * Does nothing for a group whose display mode has no editor.
   */
  readonly toggleEditor: () => void;
  /** What no screen shows; for the trace of the creator's state. */
  readonly traced: { readonly [label: string]: Dynamic<unknown> };
}

/** Where a group is chosen, and what its items depend on there. */
interface GroupPlace {
  readonly partId: CreatorPartId;
  readonly known: Dynamic<ParameterValues>;
  /** Whose settings count; a group of the whole product has none. */
  readonly product: Dynamic<CatalogueProduct | undefined>;
  /** The one group whose editor is open, by its place and id. */
  readonly openEditor: Ref<string | undefined>;
}

function itemView(locale: Locale, known: ParameterValues, [id, item]: readonly [MenuEntityId, ModifierItem]) {
  // Both conditions must still be possible: an item without a price for the chosen size can't be
  // had, even if the item itself is available.
  const canBeHad = isPossible(item.availableWhen, known) && isPossible(item.price, known);
  // An item that can't be had is shown greyed out rather than removed, but a hidden one stays
  // hidden. Available with an impossible price thus becomes TemporarilyUnavailable: visible and
  // disabled.
  const availability = canBeHad || item.availability === "Hidden" ? item.availability : "TemporarilyUnavailable";
  // The price can be possible yet still open, for instance while a parameter it depends on has no
  // value. The item then stays selectable without a price.
  const price = evaluateParametric(item.price, known);
  return {
    id,
    name: localizedTextFor(locale, item.name),
    photo: item.photo,
    price: price.ok ? price.value : undefined,
    visible: availability !== "Hidden",
    disabled: availability !== "Available",
  };
}

/**
 * Equal limits get one text instead of two: with both at 2, a count of 1 asks for exactly 2. With
 * limits 1 and 3, a count of 0 fails the lower and 4 the upper. Without maxItems there is no upper
 * check.
 */
function countErrors({ maxItems, minItems }: Modifier, count: number): readonly string[] {
  if (maxItems === minItems) {
    const key = "_core_types_sites.menu.creator.errors.chooseExactlyNModifierItems";
    return count === minItems ? [] : [translateWith(key, { expectedItems: String(minItems) })];
  }
  const [atLeast, atMost] = [
    "_core_types_sites.menu.creator.errors.chooseAtLeastNModifierItems",
    "_core_types_sites.menu.creator.errors.chooseAtMostNModifierItems",
  ] as const;
  return [
    ...(count < minItems ? [translateWith(atLeast, { minItems: String(minItems) })] : []),
    ...(maxItems !== undefined && count > maxItems ? [translateWith(atMost, { maxItems: String(maxItems) })] : []),
  ];
}

/** Prepares the group's field; of a group that the menu lacks nothing else is left. */
export function initModifierGroup(
  { catalogue, menuEnv: { locale } }: CreatorMenu,
  { known, openEditor, partId, product }: GroupPlace,
  { key: id, subform: field }: MappingItem<MenuEntityId, FormField<Selection>>,
): ModifierGroup | undefined {
  // A key can name a group that the catalogue doesn't have. Its field is still initialised, and
  // the undefined result makes the caller leave it out of the listed groups.
  const modifier = catalogue.modifiers.get(id);
  if (modifier === undefined) {
    selectionField.init(field, undefined);
    return undefined;
  }
  const { displayMode, maxDuplicatesPerItem: most } = modifier;
  // The items and their order come from the modifier and stay fixed; what follows the known values
  // is their price and whether they can be had.
  const sections = known.map((values) =>
    modifier.sections.map(({ items, name }) => ({
      name: name ? localizedTextFor(locale, name) : "",
      items: items.entries.map((entry) => itemView(locale, values, entry)),
    })),
  );
  // Passed through uniqDyn so that a change of parameters that leaves the answer alone doesn't set
  // off the validation and editor state again.
  const userEditableWhen = uniqDyn(known.map((values) => isPossible(modifier.userEditableWhen, values)));
  selectionField.init(field, {
    defaultValue: validDyn(multiSetEmpty),
    // Whatever can't be had now doesn't count, nor what has left the menu: nobody could take it out.
    normalize: sections.map((views) => {
      // Built once per change of the sections and then used for each selection, so the lookup
      // stays cheap.
      const offered = new Set(views.flatMap(({ items }) => items.flatMap((item) => (item.disabled ? [] : item.id))));
      return (selection) => multiSetFromOccurrences([...selection].filter(([item]) => offered.has(item)));
    }),
    validations: [
      validateWhen(userEditableWhen, (value) =>
        mapValidatedDyn((selection) => countErrors(modifier, multiSetSize(selection)), value),
      ),
    ],
  });

  const items = modifierSectionItems(modifier);
  /** How many of an item the product's settings prescribe; nothing without settings. */
  const settledCount = (item: MenuEntityId, from: CatalogueProduct | undefined): number | undefined => {
    // Settings that exist but don't list the item give 0, not undefined. Callers rely on the
    // difference to tell "none prescribed" from "no settings".
    const settings = from?.modifierSettings.get(id);
    return settings && multiSetCount(item, multiSetFromOccurrences(settings.defaultItems ?? []));
  };
  // The floor is applied after next, so it wins over whatever next returns. With 2 prescribed for
  // an irremovable item, going down from 2 gives max(1, 2) = 2; for other items the floor 0 stops
  // counts from going negative.
  const change = (item: MenuEntityId, next: (count: number) => number): void => {
    const floor = items.get(item)?.irremovable ? (settledCount(item, product.read()) ?? 0) : 0;
    // A field without a value counts as an empty selection, so the first tap starts from 0.
    const selection = fieldValue(field).read()?.value ?? multiSetEmpty;
    setFieldValue(
      field,
      multiSetAlter((count) => Math.max(next(count), floor), item, selection),
    );
  };
  // Caps the count before change applies the floor. With at most 3 per item, increasing from 3
  // gives min(4, 3) = 3; without a maximum the cap is Infinity.
  const setCount = (item: MenuEntityId, next: (count: number) => number): void =>
    change(item, (count) => Math.min(next(count), most ?? Infinity));

  const hasEditor = displayMode === "ModifierPizzaGrid";
  // The place is part of the key because the same group can appear in two parts, and their editors
  // must not open together.
  const editor = `${partId} ${id}`;
  const isOpen = openEditor.dynamic.map((open) => open === editor);
  // Mirrors the buttons for the trace: with at most 2, a count of 2 can't increase, and a count
  // equal to the floor can't decrease. Disabled items allow neither.
  const limits = combine(sections, fieldValue(field), product, (views, chosen, from) =>
    views.flatMap((section) =>
      section.items.map(({ disabled, id: item }) => {
        // The assertion relies on modifierSectionItems covering the items of the modifier's
        // sections, from which these views were made.
        const { defaultSelection, irremovable } = items.get(item)!;
        const floor = irremovable ? (settledCount(item, from) ?? defaultSelection) : 0;
        const count = multiSetCount(item, chosen?.value ?? multiSetEmpty);
        return {
          id: item,
          canIncrease: !disabled && count < (most ?? Infinity),
          canDecrease: !disabled && count > floor,
        };
      }),
    ),
  );

  return {
    id,
    field,
    modifierName: localizedTextFor(locale, modifier.name),
    actualDisplayMode: displayMode,
    required: modifier.minItems > 0,
    sections,
    userEditableWhen,
    // Wraps by remainder: with at most 2 the count goes 0, 1, 2 and back to 0, or back to the
    // floor of an irremovable item. Without a maximum it just keeps growing.
    toggleItem: (item) => change(item, (count) => (most === undefined ? count + 1 : (count + 1) % (most + 1))),
    increaseItem: (item) => setCount(item, (count) => count + 1),
    decreaseItem: (item) => setCount(item, (count) => count - 1),
    setItemSelected: (item, selected) => setCount(item, () => (selected ? 1 : 0)),
    // Goes past change, so neither the floor nor the maximum per item is applied here.
    selectOnlyItem: (item) => mergeFormField(multiSetFromFoldable([item]), field),
    toggleEditor() {
      // The ref holds one key, so writing this one closes another group's editor; a second tap
      // clears it.
      if (hasEditor) openEditor.modify((open) => (open === editor ? undefined : editor));
    },
    traced: {
      id: constDyn(id),
      modifierDescription: constDyn(localizedTextFor(locale, modifier.description ?? emptyLocalizedText)),
      sections,
      limits,
      userEditableWhen,
      displayDefaultItems: product.map((from) => from?.modifierSettings.get(id)?.displayDefaultItems ?? true),
      summaryVisible: constDyn(hasEditor),
      editorToggleVisible: userEditableWhen.map((editable) => hasEditor && editable),
      editorVisible: combine(userEditableWhen, isOpen, (editable, open) => editable && (open || !hasEditor)),
    },
  };
}
