/*
 * Draws the field for one modifier group of a dish. It first asks whether the group has an enabled
 * item, and from that and the display mode shows either a select or a box of chosen chips that
 * opens a dialog. Select, box and dialog work on the same group field, a multiset of item ids, so
 * a change made in one shows in the others without being passed along. The dialogs are made
 * beforehand and get their group when they are opened.
 */
import { sameItems } from "../../../core/arrays.ts";
import { onCleanup } from "../../../core/environment.ts";
import { multiSetCount, multiSetDistinct, multiSetEmpty } from "../../../core/multiSet.ts";
import { optional } from "../../../core/schema.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import { dynText, el, text } from "../../../fennic/dom/builder.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, dynWidgetWithUniq } from "../../../fennic/dom/dynWidget.ts";
import { attr, dynAttr, dynClassWhen, onDomClick, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import type { SelectEntry } from "../../../fennic/dom/select.ts";
import { combine, uniqDyn } from "../../../fennic/dynamic.ts";
import { fieldValue, touchField } from "../../../form/field.ts";
import { optionalSelectOptions, refLike } from "../../../form/fieldOperations.ts";
import type { Field, SelectLike } from "../../../form/fieldOperations.ts";
import { formGroupField } from "../../../form/formLayout.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { requiredSignClass } from "../../../form/mdcTextField.ts";
import { errorLine } from "../../../form/widgetParts.ts";
import { fieldIdAttr } from "../../../form/widgets.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import { ariaLabel, pressable } from "../../../ui/attributes.ts";
import { submitButton } from "../../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogTitle, formDialogSurface, makeDialog } from "../../../ui/dialog.ts";
import { listGroupSubheader, paragraph } from "../../../ui/elements.ts";
import type { ModifierGroup, ModifierItemView } from "../../cart/creator/modifierGroup.ts";

/** How the items of a modifier group are shown. */
export interface ItemLook {
  readonly currency: Currency;
  /** A photo's address starts with it. */
  readonly imagePrefix: string;
}

const isCreatorItemEnabled = ({ disabled }: ModifierItemView): boolean => !disabled;
const hasErrors = ({ displayedErrors }: Field) => displayedErrors.map((messages) => messages.length > 0);

// The chip of one item

const photoOf =
  (address: string): Prop =>
  (element) => {
    element.style.backgroundImage = `url(${JSON.stringify(address)})`; // quoted as CSS wants it, too
  };

interface ChipOptions {
  readonly look: ItemLook;
  readonly group: ModifierGroup;
  readonly item: ModifierItemView;
  /** What a touch does; without it the chip only shows what is chosen. */
  readonly toggle?: () => void;
}
/**
 * Count and selection are derived from the group's field, so the chip follows the multiset by
 * itself. A field without a value counts as an empty multiset, which gives x0. With a toggle it is
 * the chip of the dialog, without one the chip of the box.
 */
function modifierItemChip({ group, item, look, toggle }: ChipOptions): void {
  const { id, name, photo, price } = item;
  const count = fieldValue(group.field).map((chosen) => multiSetCount(id, chosen?.value ?? multiSetEmpty));
  const isChosen = count.map((times) => times > 0);
  // An undefined price leaves out the suffix; a price of zero would still be shown. Spaces within
  // the amount become no-break spaces, so a line can break before the bracket but not between the
  // number and its currency.
  const priced = price === undefined ? "" : ` (+${formatMoney(look.currency, price).replaceAll(" ", "\u00a0")})`;
  const whenTouched = onDomClick((event) => {
    // In the box a chip lies inside an element that opens the dialog on a click. The event ends
    // here, so touching a chip doesn't reach that element.
    event.stopPropagation();
    toggle?.();
  });
  // The button lies inside the chip, so without the stop its click would go on to the chip's
  // handler, and in the dialog that would toggle the item just taken away.
  const reset = onDomClick((event) => {
    event.stopPropagation();
    const button = event.currentTarget as HTMLElement;
    // This is the box, or in the dialog the chip itself. It has to be found before the item is
    // deselected: the box then draws its chips anew, and a button already detached would no longer
    // find what surrounded it.
    const place = button.closest(".select-multiple") ?? button.parentElement!;
    group.setItemSelected(id, false);
    place.querySelector<HTMLElement>("[role=button]")?.focus({ preventScroll: true }); // it goes with what it took away
  });
  el("div", [withClass("mdc-chip chip"), dynClassWhen(isChosen, "mdc-chip--selected"), whenTouched], () => {
    el("span", [withClass("chip__photo"), ...(photo === undefined ? [] : [photoOf(look.imagePrefix + photo)])]);
    const spoken = dynAttr(
      "aria-label",
      count.map((times) => `${name}${priced} x${times}`),
    );
    // Chips that can be toggled are buttons with a pressed state. The count stands in a span
    // outside the button, so the spoken label repeats it, as in "Olives (+2.00) x1".
    const asButton = toggle ? [pressable, dynAttr("aria-pressed", isChosen.map(String)), spoken] : [];
    el("span", [withClass("mdc-chip__text"), ...asButton], () => text(name + priced));
    el("span", [withClass("chip__count")], () => dynText(count.map((times) => `x${times}`)));
    const own = [attr("type", "button"), ariaLabel(`${translateText("generic.remove")} ${name}`), reset];
    el("button", [withClass("chip__reset material-icons"), ...own], () => text("cancel"));
  });
}

// The dialogs behind a group

interface ModifierDialogs {
  readonly onSomeModifiersAvailable: (group: ModifierGroup) => void;
  readonly onNoModifiersAvailable: (group: ModifierGroup) => void;
}

export function modifierDialogs(look: ItemLook): ModifierDialogs {
  // Both dialogs share this frame and differ in their content, which is drawn for the group given
  // at opening.
  const groupDialog = (testId: string, content: (group: ModifierGroup) => void) =>
    makeDialog<ModifierGroup>((group, close) => {
      onCleanup(() => touchField(group.field)); // whoever has been here learns what is still missing
      formDialogSurface(close, () => {
        dialogTitle(() => text(group.modifierName));
        dialogContent(() => content(group));
        dialogActions(() =>
          submitButton(testId, [withClass("mdc-dialog__button")], () => text(translateText("generic.close"))),
        );
      });
    });
  return {
    onSomeModifiersAvailable: groupDialog("EditModifierDialog", (group) => {
      // Nothing can change them while the dialog is open.
      for (const { items, name } of group.sections.read()) {
        const offered = items.filter(isCreatorItemEnabled);
        // A section with nothing enabled is passed over, or its heading would stand above an empty
        // set.
        if (offered.length === 0) continue;
        if (name !== "") listGroupSubheader(() => text(name));
        el("div", [withClass("mdc-chip-set mdc-chip-set--filter")], () => {
          for (const item of offered) {
            modifierItemChip({ look, group, item, toggle: () => group.toggleItem(item.id) });
          }
        });
      }
    }),
    onNoModifiersAvailable: groupDialog("ProductCreator.NoModifierAvailable", ({ required }) =>
      paragraph(() =>
        text(
          translateText(`views.newOrder.errors.${required ? "noRequiredModifierAvailable" : "noModifierAvailable"}`),
        ),
      ),
    ),
  };
}

// The group in the form

/** One item at a time: whatever was chosen gives way to it. Where none is needed, it can be taken back. */
function modifierSelectLike(group: ModifierGroup): SelectLike<MenuEntityId | undefined> {
  const { field, required, sections, selectOnlyItem, setItemSelected } = group;
  // Distinct ids: an item held twice is still one choice for the select.
  const chosen = fieldValue(field).map((held) => multiSetDistinct(held?.value ?? multiSetEmpty));
  // A select shows one value, so reading has to reduce the multiset. One distinct id reads as that
  // key. None reads as the key undefined in an optional group, but as no value at all in a
  // required one. Two distinct ids read as no value in either.
  return {
    fieldId: "???",
    displayedErrors: refLike(field).displayedErrors,
    keys: optional(MenuEntityId),
    // Without an item each held id is deselected: with A and B held, first A, then B. The list is
    // read once, before the first of them goes.
    selectWriteValue(item) {
      if (item) selectOnlyItem(item);
      else for (const one of chosen.read()) setItemSelected(one, false);
    },
    selectReadValue: chosen.map(([key, ...others]) =>
      others.length > 0 || (key === undefined && required) ? undefined : { key },
    ),
    selectGetOptions: sections.map((all) => {
      const entries = all.flatMap(({ items, name }): readonly SelectEntry<MenuEntityId>[] => {
        const options = items
          .filter(isCreatorItemEnabled)
          .map(({ id, name: label }) => ({ key: id, label, disabled: false }));
        if (name === "") return options.map((option) => ({ tag: "Option", ...option }));
        return [{ tag: "OptionGroup", label: name, disabled: false, options }];
      });
      // The added entry stands for no item, which selectWriteValue turns into taking everything
      // back. A required group doesn't offer it.
      return required ? entries : optionalSelectOptions(translateText("generic.none"), entries);
    }),
    selectTouch: () => touchField(field),
  };
}

/** A box with the chosen items; a touch opens the dialog in which they are chosen. */
function chosenItemsBox(look: ItemLook, group: ModifierGroup, open: () => void): void {
  const { modifierName, required, sections } = group;
  const field = refLike(group.field);
  // The items follow the order of the sections, not the order in which they were chosen. An item
  // held several times is listed once, and its chip tells the count.
  const chosen = combine(sections, fieldValue(group.field), (all, selection) =>
    all
      .flatMap(({ items }) => items)
      .filter((item) => isCreatorItemEnabled(item) && multiSetCount(item.id, selection?.value ?? multiSetEmpty) > 0),
  );
  const own = [dynClassWhen(hasErrors(field), "mdc-select--invalid"), fieldIdAttr(field), onDomClickRun(open)];
  el("div", [withClass("mdc-select select-multiple"), ...(required ? [requiredSignClass] : []), ...own], () => {
    // The name stands for the box: to the keyboard a button can't have others in it.
    const name = [withClass("mdc-floating-label mdc-floating-label--float-above"), pressable];
    el("span", [...name, attr("aria-haspopup", "dialog")], () => text(modifierName));
    el("i", [withClass("mdc-select__dropdown-icon")]);
    // Chips are built anew when the list of items differs by sameItems. A changed count alone
    // needs no rebuilding, as each chip reads it from the field.
    el("div", [withClass("mdc-chip-set")], () =>
      dynWidgetWithUniq(sameItems, chosen, (items) => items.forEach((item) => modifierItemChip({ look, group, item }))),
    );
    el("span", [withClass("mdc-line-ripple")]);
  });
  errorLine(field, "mdc-select-helper-line");
}

export function multiSelectField(look: ItemLook, dialogs: ModifierDialogs, group: ModifierGroup): void {
  const { actualDisplayMode, modifierName: label, sections } = group;
  // Sections may change while the answer stays the same; uniqDyn keeps the field below from being
  // rebuilt then.
  const hasChoice = uniqDyn(sections.map((all) => all.some(({ items }) => items.some(isCreatorItemEnabled))));
  dynWidgetWith(hasChoice, (has) => {
    // The select is used only while there is something to choose. With nothing enabled even this
    // mode gets the box, whose dialog can say that no modifier is available.
    if (has && actualDisplayMode === "ModifierRadioButtonList") {
      const field = modifierSelectLike(group);
      const valid = hasErrors(field).map((wrong) => !wrong);
      return formGroupField(() => mdcSelectField({ field, label, valid }));
    }
    const open = has ? dialogs.onSomeModifiersAvailable : dialogs.onNoModifiersAvailable;
    chosenItemsBox(look, group, () => open(group));
  });
}
