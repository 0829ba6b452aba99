import "../printing.css";
import type { Storage } from "../../../core/storage.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { unlessDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import { translateText } from "../../../i18n/texts.ts";
import { userItems } from "../../../model/storedItems.ts";
import { iconButton } from "../../../ui/buttons.ts";
import { listCol, listItemText, paragraph, listColMain } from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconClose, iconPrintingBanner } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { insideRow } from "../../../ui/rowButtons.ts";

const advantages = ["secondaryListItem1", "secondaryListItem2", "secondaryListItem3"] as const;

/** Tells what printers kept by the backend can do, until this person has closed it. */
export function printingManagementBanner(storage: Storage, navigateToHelp: () => void): void {
  const dismissed = persistentRef(userItems["printing-management-banner-dismissed"], storage);
  const dismiss = insideRow(() => dismissed.write(true));
  unlessDyn(dismissed.dynamic, () =>
    listItemLink(actionLink(navigateToHelp), [withClass("printing-banner")], () => {
      listCol(() => icon(iconPrintingBanner));
      listColMain(() => {
        listItemText(() => text(translateText("views.settings.printing.banner.primaryHeader")));
        el("ul", [], () => {
          for (const key of advantages)
            el("li", [], () => text(translateText(`views.settings.printing.banner.${key}`)));
        });
        paragraph(() => text(translateText("views.settings.printing.banner.secondaryText")));
      });
      listCol(() => iconButton(dismiss, { icon: iconClose, name: translateText("generic.close") }));
    }),
  );
}
