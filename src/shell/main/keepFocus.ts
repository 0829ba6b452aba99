import { hasFinePointer } from "../../ui/windowSize.ts";

/** What a field is called: two of one name are told apart by their order. */
const nameOf = (field: Element): string =>
  [
    field.localName,
    field.id,
    field.getAttribute("type"),
    field.getAttribute("aria-label") ?? field.getAttribute("title"),
    field.closest<HTMLElement>("[data-field-id]")?.dataset["fieldId"],
  ].join("|");
/**
 * Runs what builds a page anew: a field that has the focus hands it to the one that takes its place. A button doesn't, as the
 * next press of a key would use another one.
 */
export function keepFocus(rebuild: () => void): void {
  const { activeElement: focused, body } = document;
  const fields = "input, select";
  if (!focused?.matches(fields)) return rebuild();
  const name = nameOf(focused);
  const namesakes = (): readonly HTMLElement[] =>
    [...document.querySelectorAll<HTMLElement>(fields)].filter((field) => nameOf(field) === name);
  const place = namesakes().indexOf(focused as HTMLElement);
  rebuild();
  if (focused.isConnected || document.activeElement !== body) return;
  // On a phone the focus would open a date's calendar again.
  if (focused.matches("[type=date]") && !hasFinePointer()) return;
  namesakes()[place]?.focus({ preventScroll: true });
}
