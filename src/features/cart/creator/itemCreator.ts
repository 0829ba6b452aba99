/*
 * Builds the live state for composing a dish: a form holding the choices for the whole and a list
 * of parts, with values derived from both. The products of the parts decide what can be chosen for
 * the whole, and what is then known for the whole flows down into each part as its outer values.
 * The form is initialised before the initial key is merged in, so that the parts the key brings
 * get their state prepared. The returned creator exposes dynamics, and with a trace hook present a
 * dump of the same state is sent out too.
 */
import { debugLog } from "../../../core/log.ts";
import { moneyToNumber } from "../../../core/money.ts";
import { traceJsonValue } from "../../../core/pageHooks.ts";
import type { Json } from "../../../core/schema.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import { combine, combineAll, constDyn, forEachDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { sortSelectEntries } from "../../../fennic/dom/select.ts";
import type { SelectEntry } from "../../../fennic/dom/select.ts";
import { newRef } from "../../../fennic/ref.ts";
import { plainJson } from "../../../form/fieldDump.ts";
import { dumpState, merge, queryParsed, queryValidated } from "../../../form/form.ts";
import { listItemCount, listItemsDyn } from "../../../form/listForm.ts";
import type { ListForm, ListItem } from "../../../form/listForm.ts";
import { recordForm } from "../../../form/recordForm.ts";
import { validatedDynMaybe } from "../../../form/value.ts";
import { translateText } from "../../../i18n/texts.ts";
import { CartProductPartKey } from "../../../model/menu/cartKeys.ts";
import type { CartProductKey } from "../../../model/menu/cartKeys.ts";
import { localizedTextFor } from "../../../model/menu/localizedText.ts";
import type { LocalizedText } from "../../../model/menu/localizedText.ts";
import type { CatalogueProduct } from "../../../model/menu/product.ts";
import type { MenuConsumer } from "../../../model/menu/vocabulary.ts";
import { convertProduct } from "../convertProduct.ts";
import { fromInternalParameterValues, isPossible } from "../parametric.ts";
import type { CreatorMenu } from "./customParameters.ts";
import { choices, choicesAt, chosenProduct, initPart, partsForm } from "./parts.ts";
import type { CreatorPart, PartForm, PlaceState } from "./parts.ts";

interface CreatorSettings extends CreatorMenu {
  /** Whose products may be chosen for a part. */
  readonly menuConsumer: MenuConsumer;
  /**
   * When true, hidden products and those not visible to menuConsumer are offered as well; the
   * category must match either way.
   */
  readonly showUnavailableInSelect: boolean;
  /**
   * The product of its first part fixes the category, which stays the same even after staff choose
   * another product.
   */
  readonly initialProductKey: CartProductKey;
}

/** A dish while staff compose it. */
export interface ItemCreator {
  /** The dish as composed; absent while anything about it is wrong. */
  readonly value: Dynamic<CartProductKey | undefined>;
  /** What is chosen for the whole of it. */
  readonly toplevel: PlaceState;
  readonly parts: ListForm<PartForm>;
  /**
   * Looks up the state that was prepared when the item was initialised, so it takes items of this
   * creator's own list.
   */
  readonly partOf: (item: ListItem<PartForm>) => CreatorPart;
  /**
   * True from two parts on. Conditions in the menu see the same value as the contents of
   * IsDividedChoice.
   */
  readonly displayAsParts: Dynamic<boolean>;
  /**
   * Whether the category may still be divided under what is known for the whole; false without a
   * category.
   */
  readonly productSelectorVisible: Dynamic<boolean>;
  /**
   * Needs a category that can be divided and fewer than two parts: true with one part, false once
   * a second has joined. Callers consult it, since split adds a part whatever the count.
   */
  readonly canSplit: Dynamic<boolean>;
  /** Adds a part like the first one. */
  readonly split: () => void;
}

/**
 * The choices lie beside the parts in one record, so the made form can itself be handed to
 * choicesAt as the forms of the whole.
 */
const creatorForm = recordForm({ ...choices, parts: partsForm });

export function newItemCreator(settings: CreatorSettings): ItemCreator {
  const { catalogue, initialProductKey, menuEnv } = settings;
  const made = creatorForm.make(["Creator"]);
  // If the catalogue lacks the first product, both this and the category are undefined: there are
  // then no category modifiers, the product select is empty and its selector stays hidden.
  const categoryId = catalogue.products.get(initialProductKey.parts[0].productId)?.category;
  const category = categoryId && catalogue.categories.get(categoryId);
  // The whole and its parts share one openEditor, so opening an editor in one place closes the one
  // open in another.
  const shared = {
    categoryModifiers: category?.categoryModifiers ?? [],
    openEditor: newRef<string | undefined>(undefined),
  };

  const count = listItemCount(made.parts);
  const displayAsParts = uniqDyn(count.map((parts) => parts > 1));
  // Follows the list as well as the product field of each part, so a new part and a changed
  // product both reach the choices for the whole.
  const products = listItemsDyn(made.parts).bind((items) =>
    combineAll(items.map(({ subform }) => chosenProduct(catalogue, subform.productId))),
  );
  // The outer values are the menu's own parameters plus the division: with one part
  // IsDividedChoice holds false, with two it holds true.
  const { options, state: toplevel } = choicesAt(settings, {
    ...shared,
    partId: "toplevel",
    forms: made,
    products,
    outer: displayAsParts.map((contents) =>
      fromInternalParameterValues(
        new Map([...menuEnv.params, [{ tag: "IsDivided" }, { tag: "IsDividedChoice", contents }]]),
      ),
    ),
  });
  const productSelectorVisible = uniqDyn(
    toplevel.known.map((known) => category !== undefined && isPossible(category.divisibleV2, known)),
  );

  // Filled by initItem and read by partOf. The weak keys let the state of a removed part go
  // together with its form.
  const parts = new WeakMap<PartForm, CreatorPart>();
  const offeredProducts = categoryId ? productsOf(settings, categoryId) : [];
  // Has to come after choicesAt, which supplies the options, and before the merge, which brings in
  // the first parts.
  creatorForm.init(made, {
    ...options,
    parts: {
      // Parts get toplevel.known as their outer values, so a condition inside a part can depend on
      // a parameter chosen for the whole.
      initItem: (item) =>
        void parts.set(item.subform, initPart(settings, { ...shared, outer: toplevel.known, offeredProducts }, item)),
    },
  });
  merge(initialProductKey, made);

  function split(): void {
    // A single read, not a subscription. If the list doesn't parse or is empty there is nothing to
    // copy, and the new part joins without a product.
    const held = queryParsed(made.parts).read();
    const first = held.ok ? held.value[0] : undefined;
    debugLog(first ? `cloned part: ${CartProductPartKey.show(first)}` : "No part to clone");
    // Filled before it joins the others: a part without a product would empty the choices for the whole.
    const part = made.parts.createItem(made.parts.generateId());
    if (first) merge(first, part.subform);
    // A new map with the part at its end keeps the earlier parts in front, so the first one
    // remains the source of the next copy.
    made.parts.items.modify((items) => new Map([...items, [part.key, part]]));
  }

  // Taking the first part out separately satisfies the key's type, which wants at least one part.
  // An empty list therefore gives undefined, just as a form with errors does.
  const value = validatedDynMaybe(queryValidated(made)).map((composed): CartProductKey | undefined => {
    const [first, ...others] = composed?.parts ?? [];
    return composed && first && { ...composed, parts: [first, ...others] };
  });
  const creator: ItemCreator = {
    value,
    toplevel,
    parts: made.parts,
    partOf: ({ subform }) => parts.get(subform)!,
    displayAsParts,
    productSelectorVisible,
    canSplit: combine(productSelectorVisible, count, (isDivisible, held) => isDivisible && held < 2),
    split,
  };
  // Looked up once, while the creator is made: a hook that appears later starts no trace, and
  // without one the dump is never built.
  if ("__traceValue__" in globalThis) {
    const state = combine(dumpState(made), derivedState(settings, creator), (form, derived) => ({ form, derived }));
    forEachDyn((dump) => traceJsonValue("creator form state", dump), state);
  }
  return creator;
}

/** The category's products as a select offers them. */
function productsOf(
  { catalogue, menuConsumer, menuEnv, showUnavailableInSelect }: CreatorSettings,
  categoryId: MenuEntityId,
): readonly SelectEntry<MenuEntityId>[] {
  // A temporarily unavailable product passes this filter if the consumer can see it; it is listed
  // but disabled below.
  const offered = [...catalogue.products].filter(
    ([, { availability, category, visibleIn }]) =>
      category === categoryId &&
      (showUnavailableInSelect || (availability !== "Hidden" && visibleIn.has(menuConsumer))),
  );
  return sortSelectEntries(
    offered.map(([key, { availability, name }]) => ({
      tag: "Option",
      key,
      label: localizedTextFor(menuEnv.locale, name),
      disabled: availability === "TemporarilyUnavailable",
    })),
  );
}

/**
 * Turns a row of dynamics into one dynamic object. Values and labels are paired by index, which
 * works because Object.values and Object.keys list a plain object in the same order.
 */
const dumpAll = (row: { readonly [label: string]: Dynamic<unknown> }): Dynamic<Json> =>
  combineAll(Object.values(row)).map((values) =>
    Object.fromEntries(Object.keys(row).map((label, i) => [label, plainJson(values[i])])),
  );

/** What follows from the fields, also what no screen shows; for outside test drivers. */
function derivedState({ catalogue, menuEnv }: CreatorSettings, creator: ItemCreator): Dynamic<Json> {
  const { canSplit, displayAsParts, partOf, parts, productSelectorVisible, toplevel, value } = creator;
  const states = listItemsDyn(parts).map((items) => items.map(partOf));
  // Parts whose product is missing are dropped here, so title, description and photo come from the
  // products that were found.
  const products = states
    .bind((all) => combineAll(all.map(({ product }) => product)))
    .map((chosen) => chosen.filter((product) => product !== undefined));
  // Two parts named Ham and Tuna give "Ham/Tuna"; a single part gives its own text without a
  // slash.
  const joined = (textsOf: (product: CatalogueProduct) => LocalizedText): Dynamic<string> =>
    products.map((chosen) => chosen.map((one) => localizedTextFor(menuEnv.locale, textsOf(one))).join("/"));
  // Stays undefined while the creator has no value, so the price is then undefined and the errors
  // are empty.
  const converted = value.map((key) => key && convertProduct(catalogue, menuEnv, key));
  const placeState = ({ known, modifiers, partId }: PlaceState): Dynamic<Json> =>
    dumpAll({
      partId: constDyn(partId),
      parameterValues: known,
      modifiers: modifiers.bind((groups) => combineAll(groups.map(({ traced }) => dumpAll(traced)))),
    });
  // A failed conversion leaves the price undefined, but TooManyParts is the one failure that puts
  // a text into errors.
  return dumpAll({
    toplevel: placeState(toplevel),
    parts: states.bind((all) => combineAll(all.map(placeState))),
    title: joined(({ name }) => name),
    description: joined(({ description }) => description),
    photo: products.map(([first]) => first?.photo),
    displayAsParts,
    productSelectorVisible,
    canSplit,
    price: converted.map((result) => (result?.ok ? moneyToNumber(result.value.value.unitPrice) : undefined)),
    errors: converted.map((result) =>
      result && !result.ok && result.error.tag === "TooManyParts"
        ? [translateText("_core_types_sites.menu.creator.errors.productNotDivisibleInThisVariant")]
        : [],
    ),
  });
}
