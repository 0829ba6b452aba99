import { startInBackground } from "../core/task.ts";
import { rawHtml, text } from "../fennic/dom/builder.ts";
import { newSlot } from "../fennic/dom/slot.ts";

/** Markup from outside; only its words until what makes markup harmless has been fetched. */
export function foreignMarkup(markup: string): void {
  const place = newSlot();
  const words = new DOMParser().parseFromString(markup, "text/html").body.textContent;
  place.replace(() => text(words));
  async function show(): Promise<void> {
    const { sanitizeMarkup } = await import("./sanitizeMarkup.ts");
    place.replace(() => rawHtml(sanitizeMarkup(markup)));
  }
  startInBackground(show);
}
