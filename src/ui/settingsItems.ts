import { dynText, el, text } from "../fennic/dom/builder.ts";
import { whenJustDyn } from "../fennic/dom/dynWidget.ts";
import { withClass } from "../fennic/dom/props.ts";
import { constDyn, Dynamic } from "../fennic/dynamic.ts";
import type { Ref } from "../fennic/ref.ts";
import { checkboxInput } from "../form/fieldOperations.ts";
import { mdcSwitchField } from "../form/mdcCheckbox.ts";
import { translateText } from "../i18n/texts.ts";
import { dataFieldId } from "./attributes.ts";
import { listCol, listGroup, listItemDiv, listItemSecondaryText, listItemText, listColMain } from "./elements.ts";
import { listItemLabel, mdcListDiv, sectionHeader } from "./elements.ts";
import { icon } from "./icon.ts";
import { iconChevronRight } from "./icons.ts";
import type { Icon } from "./icons.ts";
import { actionLink } from "./link.ts";
import { listItemLink } from "./listItems.ts";
import { statusBadge } from "./status.ts";
import type { Status } from "./status.ts";

/** A heading above a list of rows. */
export function settingsSection(title: string, rows: () => void): void {
  sectionHeader(() => text(title));
  listGroup([withClass("section")], () => mdcListDiv([withClass("list-auto-height")], rows));
}

/** A text, one that changes, or whatever else is to stand there. */
type RowContent = string | Dynamic<string> | (() => void);
function show(content: RowContent): void {
  if (typeof content === "string") text(content);
  else if (content instanceof Dynamic) dynText(content);
  else content();
}

interface SettingsItem {
  readonly title: RowContent;
  readonly secondary?: RowContent;
}
const mainColumn = ({ title, secondary }: SettingsItem): void =>
  listColMain(() => {
    listItemText(() => show(title));
    if (secondary !== undefined && secondary !== "") listItemSecondaryText(() => show(secondary));
  });

interface SettingsNavigationItem extends SettingsItem {
  /** Follows "Settings." in the name for outside test drivers. */
  readonly id: string;
  readonly icon?: Icon;
  readonly run: () => void;
}
/** A row that opens a page or a dialog. */
export const settingsNavigationItem = ({ id, icon: leading, run, ...item }: SettingsNavigationItem): void =>
  listItemLink(actionLink(run), [dataFieldId(`Settings.${id}`)], () => {
    if (leading) listCol(() => icon(leading));
    mainColumn(item);
    listCol(() => icon(iconChevronRight));
  });

interface SettingsSwitchItem extends SettingsItem {
  readonly value: Ref<boolean>;
}
export const settingsSwitchItem = ({ value, ...item }: SettingsSwitchItem): void =>
  listItemLabel(() => {
    mainColumn(item);
    el("div", [withClass("list__col list__col--switch")], () => mdcSwitchField({ field: checkboxInput(value) }));
  });

interface SettingsStatusItem extends SettingsItem {
  readonly status: Dynamic<Status | undefined>;
}
/** A row that only tells something; while it has a status, a mark at its end asks for attention. */
export const settingsStatusItem = ({ status, ...item }: SettingsStatusItem): void =>
  listItemDiv(() => {
    mainColumn(item);
    whenJustDyn(status, (kind) =>
      listCol(() => statusBadge(kind, constDyn(translateText("generic.requiresAttention")))),
    );
  });
export const settingsListItem = (item: SettingsItem): void =>
  settingsStatusItem({ ...item, status: constDyn(undefined) });
