import { onCleanup } from "../../core/environment.ts";
import type { Call } from "../../fennic/call.ts";
import { attr } from "../../fennic/dom/props.ts";
import { constDyn, forEachDyn, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { TextInput } from "../../form/fieldOperations.ts";
import { mdcTextArea } from "../../form/mdcTextField.ts";
import { formTextArea } from "../../form/widgets.ts";
import { disabledWhen } from "../../ui/attributes.ts";

interface NoteField {
  readonly fieldId: string;
  readonly label: string;
  /** As everybody has it. */
  readonly note: Dynamic<string | undefined>;
  readonly isDisabled: Dynamic<boolean>;
  /** Makes the call that saves it, which tells of its failures. */
  readonly saving: (failed: () => void) => Call<string | undefined>;
}

/**
 * A note that several people may change. It follows the others' changes until somebody writes here, and is saved when the
 * field or the page is left.
 */
export function noteField({ fieldId, isDisabled, label, note, saving }: NoteField): void {
  const stored = uniqDyn(note.map((held) => held ?? ""));
  const text = newRef(stored.read());
  let saved: string | undefined = text.read(); // or on its way
  const { isRunning, run } = saving(() => (saved = undefined));
  forEachDyn((now) => {
    if (isRunning.read()) return; // what is being saved replaces it
    if (text.read() === saved) text.write(now);
    saved = now;
  }, stored);

  function save(): void {
    const written = text.read();
    if (written === saved) return; // what was written before the field was disabled is still to be saved
    saved = written;
    run(written || undefined);
  }
  onCleanup(save);
  const field: TextInput = {
    fieldId,
    displayedErrors: constDyn([]),
    onChange: (entered) => text.write(entered),
    onTouch: save,
    displayedValue: text.dynamic,
    placeholder: constDyn(""),
    isLive: true,
  };
  const widget = (props: Parameters<typeof formTextArea>[1] = []): void =>
    formTextArea(field, [...props, attr("rows", "2"), disabledWhen(isDisabled)]);
  mdcTextArea({ field, label, disabled: isDisabled, widget });
}
