import { combine, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { validationErrors } from "./converters.ts";
import type { Converter, Validated } from "./converters.ts";
import type { TextInput } from "./fieldOperations.ts";

interface TextEntryOptions<Final> {
  /** How outside test drivers name the field. */
  readonly fieldId: string;
  readonly converter: Converter<Final>;
  readonly initial?: string;
}
interface TextEntry<Final> {
  /** For the text field that shows it; it takes every keystroke. */
  readonly input: TextInput;
  readonly text: Ref<string>;
  /** For a button that waits for a good one. */
  readonly value: Dynamic<Validated<Final>>;
  /** Gives the value to be sent. From here on the field tells what speaks against its text. */
  readonly submit: () => Validated<Final>;
}

/** The text that a small form or dialog asks for. Nothing is said against it until it has been submitted. */
export function newTextEntry<Final>({ fieldId, converter, initial = "" }: TextEntryOptions<Final>): TextEntry<Final> {
  const text = newRef(initial);
  const isSubmitted = newRef(false);
  const value = text.dynamic.map((entered) => converter.toFinal(entered));
  const displayedErrors = combine(isSubmitted.dynamic, value, (submitted, result) =>
    submitted ? validationErrors(result) : [],
  );
  return {
    input: {
      fieldId,
      displayedErrors,
      onChange: (entered) => text.write(entered),
      onTouch() {},
      displayedValue: text.dynamic,
      placeholder: constDyn(""),
      isLive: true,
    },
    text,
    value,
    submit() {
      isSubmitted.write(true);
      return value.read();
    },
  };
}
