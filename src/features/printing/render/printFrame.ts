import { runBuilder } from "../../../fennic/dom/builder.ts";

/** In a page that is never shown: the markup is all that is wanted. */
export function renderWidgetToHtml(widget: () => void): string {
  const { body } = document.implementation.createHTMLDocument();
  runBuilder(body, widget);
  return body.innerHTML;
}

/** The printout before: some hosts put it on paper only after its print dialog. */
let lastFrame: HTMLIFrameElement | undefined;

/** Builds the widget in a page of its own, out of sight, and opens the host's print dialog. */
export async function printHtmlInIframe(widget: () => void, signal: AbortSignal): Promise<void> {
  const frame = document.createElement("iframe");
  // With `display: none` an empty page may be printed.
  frame.style.cssText = "position: fixed; width: 0; height: 0; border: 0; visibility: hidden;";
  frame.setAttribute("aria-hidden", "true");
  document.body.append(frame);
  const page = frame.contentWindow!;
  const { body } = page.document;
  runBuilder(body, widget);
  // Printed at once, the paper would lack them; one that can't be loaded holds nothing up.
  await Promise.allSettled(Array.from(body.querySelectorAll("img"), (image) => image.decode()));
  lastFrame?.remove();
  lastFrame = frame;
  signal.throwIfAborted();
  page.print();
}
