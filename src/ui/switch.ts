import type { Dynamic } from "../fennic/dynamic.ts";
import type { Ref } from "../fennic/ref.ts";
import { checkboxInput } from "../form/fieldOperations.ts";
import { mdcSwitchField } from "../form/mdcCheckbox.ts";

/** A switch over a ref. Its name comes from the label or row around it. */
export const mdcSwitch = (disabled: Dynamic<boolean>, value: Ref<boolean>): void =>
  mdcSwitchField({ field: checkboxInput(value), disabled });
