import type { Backend } from "../../../backend/backend.ts";
import { newCall } from "../../../fennic/call.ts";
import { newMultiChoiceRef } from "../../../fennic/choiceRef.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { multiSelectChoiceRef, selectOption } from "../../../form/fieldOperations.ts";
import { mdcCheckboxListDialog } from "../../../form/mdcCheckbox.ts";
import { translateText } from "../../../i18n/texts.ts";
import { RestaurantId } from "../../../model/ids.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { dialogWhileJust } from "../../../ui/dialog.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import type { Session } from "../../session.ts";
import { changeNewestPrinter } from "./printerChange.ts";
import type { PrinterChangeEnv } from "./printerChange.ts";

export interface RestaurantsDialogEnv extends PrinterChangeEnv, Pick<Session, "networkError" | "showMessage"> {
  readonly backend: PrinterChangeEnv["backend"] & Pick<Backend, "assignPrinterToRestaurants">;
  readonly restaurants: readonly Pick<RestaurantInfo, "id" | "name">[];
}

/** Asks which restaurants the printer is for; the returned function opens it with those that it is for now. */
export function restaurantsDialog(env: RestaurantsDialogEnv): (assigned: readonly RestaurantId[]) => void {
  const { accountId, backend, networkError, printerId, restaurants, showMessage } = env;
  const own = restaurants.map(({ id }) => id);
  const shown = newRef<readonly RestaurantId[] | undefined>(undefined);
  const assign = newCall(
    (chosen: readonly RestaurantId[]) =>
      changeNewestPrinter(env, (printer, signal) => {
        const others = (printer.restaurants ?? []).filter((id) => !own.includes(id));
        const restaurantIds = [...chosen, ...others];
        return backend.assignPrinterToRestaurants({ accountId, printerId, restaurantIds }, signal);
      }),
    { tell: networkError, done: () => shown.write(undefined) },
  );

  dialogWhileJust(shown, (assigned, close) => {
    const ticked = newMultiChoiceRef(
      RestaurantId,
      constDyn(own),
      own.filter((id) => assigned.includes(id)),
    );
    const nameOf = new Map(restaurants.map(({ id, name }) => [id, name]));
    function submit(): void {
      const chosen = ticked.currentChoices.read();
      if (chosen.length === 0) showMessage(translateText("print.errors.noRestaurantSelected"));
      else assign.run(own.filter((id) => chosen.includes(id)));
    }
    formDialog(
      {
        title: translateText("print.restaurants.restaurantChoiceDialogHeader"),
        submit,
        close,
        testId: "PrinterRestaurantsDialog",
        isRunning: assign.isRunning,
      },
      () =>
        mdcCheckboxListDialog(
          multiSelectChoiceRef(ticked, (id) => selectOption(nameOf.get(id) ?? "", id), RestaurantId),
        ),
    );
  });
  return (assigned) => shown.write(assigned);
}
