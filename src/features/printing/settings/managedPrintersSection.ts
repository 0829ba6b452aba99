import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { dynWidgetFor, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PrinterId, RestaurantId } from "../../../model/ids.ts";
import { iconAdd } from "../../../ui/icons.ts";
import { settingsListItem, settingsNavigationItem, settingsSection } from "../../../ui/settingsItems.ts";
import type { PrintService } from "../printService.ts";
import { printerServesRestaurant } from "../printers/printerStore.ts";
import { printerTypeIcon, printerTypeLabel, printerTypeOf } from "./printerKinds.ts";

interface ManagedPrintersEnv {
  readonly device: Pick<MobileDevice, "supportedPrinters">;
  readonly print: Pick<PrintService, "filterPrinters">;
  readonly restaurants: readonly { readonly id: RestaurantId }[];
  readonly addPrinter: () => void;
  readonly editPrinter: (id: PrinterId) => void;
}

/** The account's printers that serve this person's restaurants. */
export function managedPrintersSection({ device, print, restaurants, ...env }: ManagedPrintersEnv): void {
  const canAdd = device.supportedPrinters.length > 0;
  const ids = restaurants.map(({ id }) => id);
  const printers = print.filterPrinters(({ printer }) => printerServesRestaurant(ids, printer));
  settingsSection(translateText("views.settings.section.printingOfVouchers"), () => {
    if (canAdd) {
      const title = translateText("views.settings.printing.addPrinter");
      settingsNavigationItem({ id: "Printer.add", icon: iconAdd, title, run: env.addPrinter });
    }
    dynWidgetFor(printers, ({ printer: { id, name, info } }) => {
      const type = printerTypeOf(info);
      settingsNavigationItem({
        id: `Printer.edit.${id}`,
        icon: printerTypeIcon(type),
        title: name,
        secondary: printerTypeLabel(type),
        run: () => env.editPrinter(id),
      });
    });
    if (canAdd) return;
    whenDyn(
      printers.map(({ length }) => length === 0),
      () =>
        settingsListItem({
          title: translateText("views.settings.printing.printer.noPrinters"),
          secondary: translateText("views.settings.printing.printer.addPrintersInApplication"),
        }),
    );
  });
}
