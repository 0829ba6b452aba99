/*
 * Builds the form in which a dish is composed, on top of the state that newItemCreator holds. The
 * choices for the whole dish come first, then a section for each part with its product and its own
 * choices, and last the button that splits the dish. The fields write into the creator, and the
 * caller gets the creator's value to follow. Fields join one shared error context before they are
 * drawn.
 */
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetFor, dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import { showErrorsContext } from "../../../form/context.ts";
import { refLike, selectLike } from "../../../form/fieldOperations.ts";
import { addContext } from "../../../form/form.ts";
import { formGroup, formGroupDense, formGroupField, formHeading } from "../../../form/formLayout.ts";
import { deleteListItem } from "../../../form/listForm.ts";
import { deleteListItemProps, listFormSection } from "../../../form/listWidgets.ts";
import { mdcRadioGroupField } from "../../../form/mdcRadio.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { errorLine } from "../../../form/widgetParts.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { CartProductKey } from "../../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import { withFieldId } from "../../../ui/action.ts";
import { mdcTextButton } from "../../../ui/buttons.ts";
import { newItemCreator } from "../../cart/creator/itemCreator.ts";
import type { ModifierGroup } from "../../cart/creator/modifierGroup.ts";
import type { PlaceState } from "../../cart/creator/parts.ts";
import type { MenuEnv } from "../../cart/menuEnv.ts";
import { modifierDialogs, multiSelectField } from "./modifierField.ts";
import type { ItemLook } from "./modifierField.ts";

interface ProductCreatorSettings extends ItemLook {
  readonly catalogue: Catalogue;
  readonly initial: CartProductKey;
  readonly menuEnv: MenuEnv;
  readonly showErrors: Dynamic<boolean>;
}

/** What the menu's own mistake makes wrong, where there is nothing to choose. */
function hiddenGroupErrors({ field, modifierName }: ModifierGroup): void {
  const { displayedErrors, fieldId } = refLike(field);
  // A hidden group has no label on the page, so each message has to say whom it concerns: for a
  // group "Sauce", "Required" becomes "Sauce: Required".
  const named = displayedErrors.map((messages) => messages.map((message) => `${modifierName}: ${message}`));
  errorLine({ fieldId, displayedErrors: named }, "form__error-message");
}

/** Fields for a dish of the menu with all that can be chosen. Gives it as composed, while everything about it is right. */
export function productCreatorForm(settings: ProductCreatorSettings): Dynamic<CartProductKey | undefined> {
  const creator = newItemCreator({
    ...settings,
    initialProductKey: settings.initial,
    menuConsumer: "VEK",
    showUnavailableInSelect: false,
  });
  const { canSplit, displayAsParts, partOf, parts, productSelectorVisible, split, toplevel, value } = creator;
  // One pair of dialogs serves the groups of the dish and of all its parts, since the group is
  // passed only at opening.
  const dialogs = modifierDialogs(settings);
  const context = showErrorsContext(settings.showErrors);

  // Used for the whole dish as well as for each part, which offer their custom parameters and
  // modifiers in the same shape.
  function choices({ customParameters, modifiers }: PlaceState): void {
    dynWidgetFor(customParameters, ({ field, name: label }) => {
      addContext(context, field);
      mdcRadioGroupField({ field: selectLike(field, MenuEntityId), label, groupModifiers: [formGroupDense] });
    });
    dynWidgetFor(modifiers, (group) => {
      // This comes before the mode is looked at, so that the errors of a hidden group belong to
      // the context too.
      addContext(context, group.field);
      // A hidden group leaves here, so userEditableWhen has no say in whether its errors are
      // drawn.
      if (group.actualDisplayMode === "ModifierHidden") return hiddenGroupErrors(group);
      whenDyn(group.userEditableWhen, () =>
        formGroup([formGroupDense], () => multiSelectField(settings, dialogs, group)),
      );
    });
  }

  choices(toplevel);
  listFormSection(parts, (position, item) => {
    const part = partOf(item);
    // Only the heading and its remove button depend on displayAsParts; the fields of the part are
    // drawn either way.
    whenDyn(displayAsParts, () =>
      formHeading(() => {
        // Positions count from 0, while people count from 1: position 0 is shown as part 1.
        text(`${translateWith("views.newOrder.itemCreator.pizza.pizzaPart", { index: String(position + 1) })} `);
        const remove = withFieldId("ProductCreator.deleteItem", () => deleteListItem(item));
        mdcTextButton(remove, deleteListItemProps(item), () => text(translateText("generic.remove")));
      }),
    );
    addContext(context, part.productId);
    dynWidgetWith(productSelectorVisible, (hasSelect) => {
      const field = selectLike(part.productId, MenuEntityId);
      if (!hasSelect) return errorLine(field, "form__error-message"); // a dish may be missing in the chosen size
      const label = translateText("menu.part.attributes.productId.label");
      const valid = field.displayedErrors.map((messages) => messages.length === 0);
      formGroup([formGroupDense], () => formGroupField(() => mdcSelectField({ field, label, valid })));
    });
    // Stays outside the widget above, so that showing or hiding the product select doesn't rebuild
    // the choices of the part.
    choices(part);
  });
  whenDyn(canSplit, () =>
    mdcTextButton(withFieldId("Creator.split", split), [], () =>
      text(translateText("views.newOrder.itemCreator.actions.split")),
    ),
  );
  // Returned once, after drawing, but it goes on changing as the fields are written.
  return value;
}
