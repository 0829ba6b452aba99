import "./kitchen.css";
import { enumeration, equal } from "../../core/schema.ts";
import { newChoiceRef } from "../../fennic/choiceRef.ts";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, unlessDyn, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn, forEachDyn, uniqDynBy } from "../../fennic/dynamic.ts";
import { focusRef, newRef } from "../../fennic/ref.ts";
import type { Lens, Ref } from "../../fennic/ref.ts";
import { checkboxInput } from "../../form/fieldOperations.ts";
import { mdcCheckboxLabelled } from "../../form/mdcCheckbox.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { defaultDisplaySettings, DisplaySettings } from "../../model/kitchen/displayConfig.ts";
import type { KdsDisplaySetting } from "../../model/kitchen/displayConfig.ts";
import { withFieldId } from "../../ui/action.ts";
import { iconButton, mdcTextButton } from "../../ui/buttons.ts";
import { listGroup, listItemDiv, mdcListDiv, plainDiv, listColMain, pageColumn } from "../../ui/elements.ts";
import { emptyState } from "../../ui/emptyState.ts";
import { iconDelete } from "../../ui/icons.ts";
import { actionLink } from "../../ui/link.ts";
import { listItemLink } from "../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { pageTabs } from "../../ui/pageTabs.ts";
import { expandButton } from "../../ui/rowButtons.ts";
import { saveFooter } from "../../ui/saveFooter.ts";
import type { Session } from "../session.ts";
import { saveDisplayConfig } from "./saveDisplayConfig.ts";
import type { SaveDisplayConfigEnv } from "./saveDisplayConfig.ts";

interface KdsDisplaySettingsPageEnv extends Pick<Session, "globalInfo">, SaveDisplayConfigEnv {}

type Settings = DisplaySettings["settings"];
type Kind = KdsDisplaySetting["tag"];
const titles: { readonly [K in Kind]: PlainKey } = {
  DeliveryAddress: "views.settings.kds.settings.items.deliveryAddress.title",
  OrderNumber: "views.settings.kds.settings.items.orderNumber.title",
  UserNotes: "views.settings.kds.settings.items.userNotes.title",
  TableNumber: "views.settings.kds.settings.items.tableNumber.title",
  DishesAndCategories: "views.settings.kds.settings.items.dishesAndCategories.title",
};

/** One of each kind, in the order of the page. */
const inOrder = (settings: Settings): Settings =>
  defaultDisplaySettings.settings.flatMap(({ tag }) => settings.find((one) => one.tag === tag) ?? []);

interface Edited {
  readonly settings: Ref<Settings>;
  /** The dishes' line shows what can be chosen for it. */
  readonly expanded: Ref<boolean>;
}
/** Starts anew when the stored settings change: what another terminal has saved wins over edits. */
function editStored({ displayConfigD }: KdsDisplaySettingsPageEnv["kdsSettingsStore"]): Edited {
  const edited: Edited = { settings: newRef<Settings>([]), expanded: newRef(false) };
  const stored = displayConfigD.map(({ displaySettings = defaultDisplaySettings }) => displaySettings);
  forEachDyn(
    ({ settings }) => {
      edited.settings.write(inOrder(settings));
      edited.expanded.write(false);
    },
    uniqDynBy((before, now) => equal(DisplaySettings, before, now), stored),
  );
  return edited;
}

const categoriesShown: Lens<Settings, boolean> = {
  get: (settings) => settings.some((one) => one.tag === "DishesAndCategories" && one.showCategories),
  set: (settings, showCategories) =>
    settings.map((one) => (one.tag === "DishesAndCategories" ? { ...one, showCategories } : one)),
};

const line = withClass("info-line");
const title = ({ tag }: KdsDisplaySetting): void => listColMain(() => text(translateText(titles[tag])));

/** Dishes always show; what can be chosen is whether their categories do. */
function dishesLine(item: KdsDisplaySetting, { settings, expanded }: Edited): void {
  const toggle = (): void => expanded.modify((isOpen) => !isOpen);
  listItemLink(actionLink(toggle), [line], () => {
    title(item);
    expandButton(expanded.dynamic, toggle);
  });
  const label = translateText("views.settings.kds.settings.items.dishesAndCategories.showCategories");
  whenDyn(expanded.dynamic, () =>
    plainDiv([withClass("info-line__options")], () =>
      mdcCheckboxLabelled(label, checkboxInput(focusRef(categoriesShown, settings))),
    ),
  );
}
function displayedLine(item: KdsDisplaySetting, edited: Edited): void {
  if (item.tag === "DishesAndCategories") return dishesLine(item, edited);
  const remove = (): void => edited.settings.modify((settings) => settings.filter(({ tag }) => tag !== item.tag));
  listItemDiv([line], () => {
    title(item);
    iconButton(remove, { icon: iconDelete, name: translateText("generic.remove") });
  });
}
function deletedLine(item: KdsDisplaySetting, { settings }: Edited): void {
  const restore = (): void => settings.modify((shown) => inOrder([...shown, item]));
  listItemDiv([line], () => {
    title(item);
    mdcTextButton(withFieldId("KDS.deleteItem", restore), [], () =>
      text(translateText("views.settings.kds.settings.items.restore")),
    );
  });
}

const DisplaySettingsTab = enumeration(["DisplayedItems", "DeletedItems"]);
type DisplaySettingsTab = (typeof DisplaySettingsTab)["Type"];

function settingsList(tab: DisplaySettingsTab, edited: Edited): void {
  const all = defaultDisplaySettings.settings;
  const isListed = (settings: Settings, { tag }: KdsDisplaySetting): boolean =>
    settings.some((one) => one.tag === tag) === (tab === "DisplayedItems");
  const lines = edited.settings.dynamic.map((settings) => all.filter((item) => isListed(settings, item)));
  const hasLines = lines.map(({ length }) => length > 0);
  const lineOf = tab === "DisplayedItems" ? displayedLine : deletedLine;
  whenDyn(hasLines, () =>
    listGroup([withClass("section")], () =>
      mdcListDiv(() => {
        for (const item of all) {
          whenDyn(
            lines.map((listed) => listed.includes(item)),
            () => lineOf(item, edited),
          );
        }
      }),
    ),
  );
  if (tab === "DisplayedItems") return;
  unlessDyn(hasLines, () =>
    emptyState(undefined, () => text(translateText("views.settings.kds.settings.items.noRemoved"))),
  );
}

/** What the cards of the kitchen display tell of an order. */
export function kdsDisplaySettingsPage(env: KdsDisplaySettingsPageEnv): PageLayout {
  const { globalInfo, kdsSettingsStore, exit } = env;
  const tabRef = newChoiceRef(DisplaySettingsTab, constDyn(["DisplayedItems", "DeletedItems"]), "DisplayedItems");
  const edited = editStored(kdsSettingsStore);
  const save = saveDisplayConfig(env, "kdsdisplaysettings_save", () => {
    const displaySettings = { settings: edited.settings.read() };
    return (config) => ({ ...config, displaySettings });
  });
  const tabTitle = (tab: DisplaySettingsTab): string =>
    translateText(`views.settings.kds.settings.tabs.${tab === "DisplayedItems" ? "displayed" : "deleted"}`);
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(translateText("views.settings.kds.settings.displaySettings")),
    },
    body() {
      pageColumn(() => {
        pageTabs(tabRef, DisplaySettingsTab, tabTitle);
        dynWidgetWith(tabRef.currentChoice.dynamic, (tab) => settingsList(tab, edited));
      });
      saveFooter({ cancel: exit, save, canSave: kdsSettingsStore.initialized });
    },
  });
}
