import { isNativeMobilePlatform } from "../core/nativePlatform.ts";
import type { Schema } from "../core/schema.ts";
import type { ChoiceRef } from "../fennic/choiceRef.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynList } from "../fennic/dom/dynList.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import {
  attr,
  dynAttr,
  dynAttrWhen,
  dynClassWhen,
  onDomClickPrevent,
  withClass,
  withClassWhen,
} from "../fennic/dom/props.ts";
import { selectEntryOptions, toOptionId } from "../fennic/dom/select.ts";
import type { SelectOption } from "../fennic/dom/select.ts";
import { choiceFieldWithLabels } from "./fieldOperations.ts";
import type { SelectLike } from "./fieldOperations.ts";
import { deferredScope } from "./form.ts";
import { dynOptions } from "./widgetParts.ts";
import { fieldIdAttr, isSelected } from "./widgets.ts";

interface OptionButton<K> {
  readonly field: SelectLike<K>;
  readonly key: K;
  readonly selectedClass: string;
  readonly props: readonly Prop[];
}
/** A button that chooses its option, and shows when that is the chosen one. */
function optionButton<K>({ field, key, selectedClass, props }: OptionButton<K>, content: () => void): void {
  const own = [
    attr("type", "button"),
    dynClassWhen(isSelected(field, key), selectedClass),
    onDomClickPrevent(() => field.selectWriteValue(key)),
  ];
  el("button", [...own, ...props], content);
}
const optionHooks = <K>(field: SelectLike<K>, key: K, optionId = toOptionId(field.keys, key)): readonly Prop[] => [
  attr("data-option-type", "custom"),
  attr("data-option-id", optionId),
  dynAttrWhen(isSelected(field, key), "data-option-selected", ""),
];

interface Chip<K> extends Omit<OptionButton<K>, "selectedClass"> {}
function chip<K>({ field, key, props }: Chip<K>, content: () => void): void {
  const pressed = dynAttr("aria-pressed", isSelected(field, key).map(String));
  optionButton({ field, key, selectedClass: "mdc-chip--selected", props: [pressed, ...props] }, content);
}

interface ChoiceChipsOptions<K> {
  readonly field: SelectLike<K>;
  readonly rectangularTiles?: boolean;
}
/** All options as chips; disabled ones can be chosen too. */
export function mdcChoiceChips<K>({ field, rectangularTiles = false }: ChoiceChipsOptions<K>): void {
  const look = withClass(`mdc-chip ${rectangularTiles ? "chip--rectangular-tile" : "chip--tile"}`);
  const own = [withClass("mdc-chip-set mdc-chip-set--choice"), fieldIdAttr(field)];
  el("div", [...own, attr("data-field-type", "radioGroup")], () =>
    dynOptions(field.keys, field.selectGetOptions, (options) =>
      options.forEach(({ key, label }) =>
        chip({ field, key, props: [look, ...optionHooks(field, key)] }, () =>
          el("div", [withClass("mdc-chip_ripple")], () =>
            el("span", [], () =>
              el("span", [withClass("mdc-chip__primary-action")], () =>
                el("span", [withClass("mdc-chip__text")], () => text(label)),
              ),
            ),
          ),
        ),
      ),
    ),
  );
}

const optionsDyn = <K>({ selectGetOptions }: SelectLike<K>): Dynamic<readonly SelectOption<K>[]> =>
  selectGetOptions.map((entries) => selectEntryOptions(entries));

/** Chips in one row that scrolls sideways. */
export function mdcChipTabs<K>({ field }: { readonly field: SelectLike<K> }): void {
  const onTouchscreen = withClassWhen(isNativeMobilePlatform(), "chip-tabs__on-touchscreen");
  el("div", [withClass("chip-tabs mdc-chip-set--choice"), onTouchscreen], () =>
    dynList(optionsDyn(field), (option) =>
      dynWidgetWith(option, ({ key, label }) =>
        chip({ field, key, props: [withClass("mdc-chip")] }, () =>
          el("span", [withClass("mdc-chip__primary-action mdc-chip__text mdc-chip_ripple")], () => text(label)),
        ),
      ),
    ),
  );
}

interface TabBar {
  readonly fieldId: string | undefined;
  readonly modifiers: readonly Prop[];
}
function tabBar({ fieldId, modifiers }: TabBar, tabs: () => void): void {
  const hooks = [attr("data-field-type", "radioGroup"), ...(fieldId === undefined ? [] : [fieldIdAttr(fieldId)])];
  el("nav", [withClass("mdc-tab-bar"), attr("role", "tablist"), ...hooks, ...modifiers], () =>
    el("div", [withClass("mdc-tab-scroller")], () =>
      el("div", [withClass("mdc-tab-scroller__scroll-area")], () =>
        el("div", [withClass("mdc-tab-scroller__scroll-content")], tabs),
      ),
    ),
  );
}
/** Of more tabs than fit the chosen one is in sight when the page opens, which stays where it is. */
function scrollToTab(tab: HTMLElement): void {
  const area = tab.closest(".mdc-tab-scroller__scroll-area")!;
  area.scrollLeft = tab.offsetLeft - (area.clientWidth - tab.offsetWidth) / 2;
}
function tab<K>(field: SelectLike<K>, key: K, hooks: readonly Prop[], label: () => void): void {
  const isActive = isSelected(field, key);
  const own = [withClass("mdc-tab"), attr("role", "tab"), dynAttr("aria-selected", isActive.map(String)), ...hooks];
  const inSight: Prop = (node) => {
    if (isActive.read()) deferredScope(() => scrollToTab(node));
  };
  optionButton({ field, key, selectedClass: "mdc-tab--active", props: [...own, inSight] }, () => {
    el("span", [withClass("mdc-tab__content")], () => el("span", [withClass("mdc-tab__text-label")], label));
    el("span", [withClass("mdc-tab-indicator"), dynClassWhen(isActive, "mdc-tab-indicator--active")], () =>
      el("span", [withClass("mdc-tab-indicator__content mdc-tab-indicator__content--underline")]),
    );
    el("span", [withClass("mdc-tab__ripple")]);
  });
}

interface TabBarFieldOptions<K> {
  readonly field: SelectLike<K>;
  /** How outside test drivers name the tabs. */
  readonly showOptionId?: (key: K) => string;
  readonly modifiers?: readonly Prop[];
  readonly fieldId?: string;
}
/** A field's options as tabs. */
export function mdcTabBarField<K>(options: TabBarFieldOptions<K>): void {
  const { field, showOptionId, modifiers = [], fieldId = field.fieldId } = options;
  tabBar({ fieldId, modifiers }, () =>
    dynList(optionsDyn(field), (option) =>
      dynWidgetWith(option, ({ key, label }) =>
        tab(field, key, optionHooks(field, key, showOptionId?.(key)), () => text(label)),
      ),
    ),
  );
}

interface TabBarRadioOptions<K> {
  readonly field: ChoiceRef<K>;
  readonly keys: Schema<K>;
  /** What a tab shows. */
  readonly display: (choice: K) => void;
  readonly modifiers?: readonly Prop[];
  readonly fieldId?: string;
}
/** The choices of a ref as tabs. */
export function mdcTabBarRadio<K>({ field, keys, display, modifiers = [], fieldId }: TabBarRadioOptions<K>): void {
  const choices = choiceFieldWithLabels(field, () => "", keys);
  tabBar({ fieldId, modifiers }, () =>
    dynList(field.choices, (choice) =>
      dynWidgetWith(choice, (key) => tab(choices, key, optionHooks(choices, key), () => display(key))),
    ),
  );
}
