/*
 * Works out which custom parameters and modifier groups can be chosen at a place, and prepares the
 * parts of a dish. For both the whole and a part, choicesAt returns options for initialising the
 * form and the state to show; the caller must pass those options to the form's init, since the
 * initialisers fill the maps that the state reads from. A part adds its product field, checks that
 * the product can be had under the known values, and takes over the product's default modifiers
 * when staff pick another.
 */
import { array, equal } from "../../../core/schema.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import { combine, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import type { SelectEntry } from "../../../fennic/dom/select.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { fieldUserEdits, fieldValue, formField } from "../../../form/field.ts";
import type { FormField } from "../../../form/field.ts";
import { merge, queryParsedOrDefault } from "../../../form/form.ts";
import type { FormOf, OptionsOf } from "../../../form/form.ts";
import { listForm } from "../../../form/listForm.ts";
import type { ListItem } from "../../../form/listForm.ts";
import { mappingItemsDyn } from "../../../form/mappingForm.ts";
import { recordForm } from "../../../form/recordForm.ts";
import { valid, validDyn } from "../../../form/value.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import { ParameterCondition } from "../../../model/menu/parametric.ts";
import type { CatalogueProduct } from "../../../model/menu/product.ts";
import type { CustomParameterValues } from "../../../model/menu/vocabulary.ts";
import type { ProductEntry } from "../defaultKeys.ts";
import { isParameterOfParts, productDefaultModifierSelections, productParameters } from "../menuLookup.ts";
import { customParameterIds, fromCustomParameterValues, isPossible, joinParameterValues } from "../parametric.ts";
import type { ParameterValues } from "../parametric.ts";
import { initCustomParameter, parameterChoices } from "./customParameters.ts";
import type { CreatorMenu, CustomParameter, ParameterChoices } from "./customParameters.ts";
import { initModifierGroup, modifierSelections } from "./modifierGroup.ts";
import type { CreatorPartId, ModifierGroup, ModifierSelections } from "./modifierGroup.ts";

/** The choices that are made at one place: for the whole product, or for a part of it. */
export const choices = { customParameters: parameterChoices, modifiers: modifierSelections };
/**
 * Satisfied by the form of the whole and by that of a part, since both records are built from
 * choices.
 */
interface ChoiceForms {
  readonly customParameters: ParameterChoices;
  readonly modifiers: ModifierSelections;
}

/**
 * Like the form of the whole, but with a product of its own, as the parts of a dish may differ.
 */
const partForm = recordForm({ ...choices, productId: formField(MenuEntityId) });
export type PartForm = FormOf<typeof partForm>;
export const partsForm = listForm(partForm);

/**
 * What choicesAt needs to know about its surroundings. The whole passes the products of its parts,
 * while a part passes a list with just its own.
 */
interface Place {
  readonly partId: CreatorPartId;
  readonly forms: ChoiceForms;
  /** What is chosen here. Absent where nothing is chosen yet or the menu has lost it. */
  readonly products: Dynamic<readonly (ProductEntry | undefined)[]>;
  /** What is known from outside; it goes before the choices made here. */
  readonly outer: Dynamic<ParameterValues>;
  readonly categoryModifiers: readonly MenuEntityId[];
  readonly openEditor: Ref<string | undefined>;
}

/**
 * What a screen reads. The lists follow the items of the forms and leave out those for which the
 * menu had nothing.
 */
export interface PlaceState {
  readonly partId: CreatorPartId;
  readonly known: Dynamic<ParameterValues>;
  readonly customParameters: Dynamic<readonly CustomParameter[]>;
  readonly modifiers: Dynamic<readonly ModifierGroup[]>;
}

/**
 * Compares the ids rather than the arrays, since each recomputation makes a new array that would
 * otherwise count as a change.
 */
const uniqIds = (ids: Dynamic<readonly MenuEntityId[]>): Dynamic<readonly MenuEntityId[]> =>
  uniqDynBy((before, now) => equal(array(MenuEntityId), before, now), ids);

/**
 * Follows one way: products, their parameters, the values chosen for them, the modifier groups that these allow, and the
 * groups' items. Each step passes on only what has changed, or every tap would list everything anew.
 */
export function choicesAt(menu: CreatorMenu, place: Place) {
  const { catalogue } = menu;
  const { forms, openEditor, partId, products } = place;
  // Splits parameters and groups between the two levels: what belongs to parts is kept here when
  // true, the rest when false, so nothing is asked for at both.
  const ofParts = partId !== "toplevel";

  // Products that are missing are skipped, and the Set asks for a parameter once even if two parts
  // share it.
  const parameterIds = uniqIds(
    products.map((chosen) => [
      ...new Set(
        chosen
          .flatMap((entry) => (entry ? customParameterIds(productParameters(catalogue, entry[0])) : []))
          .filter((id) => isParameterOfParts(catalogue, id) === ofParts),
      ),
    ]),
  );
  // While the parameters don't parse they count as not chosen, so known falls back to the outer
  // values instead of failing.
  const chosenHere = queryParsedOrDefault<CustomParameterValues>(new Map(), forms.customParameters);
  // Compared by content, so choosing the same value again doesn't rebuild prices and sections.
  // Modifier selections play no part in it, which keeps the flow free of a loop.
  const known = uniqDynBy(
    (before, now) => equal(ParameterCondition, before, now),
    combine(place.outer, chosenHere, (outer, values) => joinParameterValues(outer, fromCustomParameterValues(values))),
  );
  // Depends on known as well as on the products, so choosing another size can add or remove
  // groups.
  const groupIds = uniqIds(
    combine(products, known, (chosen, values) => {
      const found = chosen.flatMap((entry) => (entry ? [entry[1]] : []));
      // One missing product empties the list: with two parts and one product found, 1 < 2 gives no
      // groups. Otherwise groups would be offered on the strength of half a dish.
      if (found.length < chosen.length) return [];
      return applicableModifiers(place.categoryModifiers, found, ofParts).filter((id) => {
        const modifier = catalogue.modifiers.get(id);
        // An id that the catalogue lacks gives undefined here, which equals neither true nor
        // false, so it drops out without a check of its own.
        return modifier?.divisible === ofParts && isPossible(modifier.availableWhen, values);
      });
    }),
  );

  // Keyed by the subform, which the initialisers and the item lists below have in common.
  const parameters = new WeakMap<object, CustomParameter>();
  const groups = new WeakMap<object, ModifierGroup>();
  // The whole can have several products, so none of them supplies settings there. A part has
  // exactly one entry, hence the first is enough.
  const product = products.map(([entry]) => (ofParts ? entry?.[1] : undefined));
  const options: {
    readonly customParameters: OptionsOf<typeof parameterChoices>;
    readonly modifiers: OptionsOf<typeof modifierSelections>;
  } = {
    customParameters: {
      keys: parameterIds,
      initItem(item) {
        const parameter = initCustomParameter(menu, item);
        // With no parameter recorded, the lookup in the state below finds nothing and the item is
        // left out.
        if (parameter) parameters.set(item.subform, parameter);
      },
    },
    modifiers: {
      keys: groupIds,
      initItem(item) {
        const group = initModifierGroup(menu, { partId, known, product, openEditor }, item);
        if (group) groups.set(item.subform, group);
      },
    },
  };
  // Reads the maps lazily through the dynamics, so it can be built before the form is initialised.
  const state: PlaceState = {
    partId,
    known,
    customParameters: mappingItemsDyn(forms.customParameters).map((items) =>
      items.flatMap(({ subform }) => parameters.get(subform) ?? []),
    ),
    modifiers: mappingItemsDyn(forms.modifiers).map((items) =>
      items.flatMap(({ subform }) => groups.get(subform) ?? []),
    ),
  };
  return { options, state };
}

/** The groups of the category and of the products: where the products order them, in that order, between the others. */
function applicableModifiers(
  categoryModifiers: readonly MenuEntityId[],
  products: readonly CatalogueProduct[],
  ofParts: boolean,
): readonly MenuEntityId[] {
  // The two orders are kept apart in the menu; the one matching the place is used. If two products
  // order the same group, its first position counts.
  const ordered = new Set(
    products.flatMap((product) => (ofParts ? product.divisibleModifiersOrder : product.nonDivisibleModifiersOrder)),
  );
  const own = products.flatMap(({ productModifiers }) => productModifiers);
  const offered = new Set([...categoryModifiers, ...own]);
  const isLoose = (id: MenuEntityId): boolean => !ordered.has(id);
  // With category groups A, B, C, the order D, B and the product's own D, E, this gives A, C, D,
  // B, E: loose category groups, then the ordered ones, then the product's loose ones.
  const inTurn = new Set([...categoryModifiers.filter(isLoose), ...ordered, ...own.filter(isLoose)]);
  // An order can name a group that neither the category nor a product offers; it is dropped here,
  // since being ordered doesn't make a group available.
  return [...inTurn].filter((id) => offered.has(id));
}

/** The product that the field names, if the menu has it. */
export const chosenProduct = (
  { products }: Catalogue,
  field: FormField<MenuEntityId>,
): Dynamic<ProductEntry | undefined> =>
  fieldValue(field).map((chosen) => {
    // Undefined both when nothing is chosen and when the menu has lost the product. The id travels
    // along because the product parameters are looked up from the whole entry.
    const product = chosen && products.get(chosen.value);
    return product && [chosen.value, product];
  });

/**
 * Shared by the parts; what differs between them comes from the list item.
 */
interface PartSurroundings extends Pick<Place, "outer" | "categoryModifiers" | "openEditor"> {
  readonly offeredProducts: readonly SelectEntry<MenuEntityId>[];
}

export interface CreatorPart extends PlaceState {
  readonly productId: FormField<MenuEntityId>;
  readonly product: Dynamic<CatalogueProduct | undefined>;
}

/**
 * Runs once for each item of the parts list, before its state can be looked up.
 */
export function initPart(
  menu: CreatorMenu,
  { offeredProducts, ...surroundings }: PartSurroundings,
  { key, subform }: ListItem<PartForm>,
): CreatorPart {
  const { catalogue } = menu;
  const { modifiers, productId } = subform;
  const entry = chosenProduct(catalogue, productId);
  const product = entry.map((chosen) => chosen?.[1]);
  // The list holds one entry even when that is undefined. An empty list would pass the check for
  // missing products and offer the category's groups before a product is chosen.
  const { options, state } = choicesAt(menu, {
    ...surroundings,
    partId: `parts.${key}`,
    forms: subform,
    products: entry.map((chosen) => [chosen]),
  });
  // Also gives the error when there is no product at all. Both the variants and the price must
  // remain possible, so a size chosen for the whole can make a part's product unavailable.
  const unavailable = combine(product, state.known, (chosen, known) => {
    const canBeHad = chosen && isPossible(chosen.variants, known) && isPossible(chosen.price, known);
    return valid(
      canBeHad ? [] : [translateText("_core_types_sites.menu.creator.errors.productUnavailableInThisVariant")],
    );
  });
  // The validation ignores the field's own value and returns the shared dynamic, so the error also
  // follows changes of parameters made elsewhere.
  partForm.init(subform, {
    ...options,
    productId: { options: validDyn(offeredProducts), validations: [() => unavailable] },
  });
  // Only where staff choose another product: the items of the first key stay.
  subscribeEvent(() => {
    const chosen = product.read();
    // Without a product in the menu there are no defaults to take over, so the selections stay as
    // they are.
    if (chosen) merge(productDefaultModifierSelections(catalogue, chosen), modifiers);
  }, fieldUserEdits(productId));
  return { ...state, productId, product };
}
