import { int } from "../../../core/schema.ts";
import type { ChoiceRef } from "../../../fennic/choiceRef.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { onDynChange } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { choiceFieldWithLabels } from "../../../form/fieldOperations.ts";
import { mdcRadioList } from "../../../form/mdcRadio.ts";
import { translateText } from "../../../i18n/texts.ts";
import { dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "../../../ui/dialog.ts";

/** Opens a list of numbers; the one that is touched counts at once. */
export const numberOfCopiesDialog = (copies: ChoiceRef<number>): (() => void) =>
  makeSimpleDialog((close) =>
    dialogSurface(() => {
      dialogTitle(() => text(translateText("views.settings.numberOfCopies")));
      dialogContent(() =>
        mdcRadioList({
          field: choiceFieldWithLabels(copies, String, int),
          groupName: "number-of-copies",
          testId: "NumberOfCopiesDialog",
          props: [withClass("dialog-options list-auto-height list-auto-height--slim")],
        }),
      );
      subscribeEvent(close, onDynChange(copies.currentChoice.dynamic));
    }),
  );
