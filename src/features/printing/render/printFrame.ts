import { runBuilder } from "../../../fennic/dom/builder.ts";

let frame: HTMLIFrameElement | undefined;

/** Builds the widget in a page of its own, out of sight. The page stays until the next one takes its place. */
function renderInFrame(widget: () => void): { readonly page: Window; readonly body: HTMLElement } {
  frame?.remove();
  frame = document.createElement("iframe");
  // With `display: none` an empty page may be printed.
  frame.style.cssText = "position: fixed; width: 0; height: 0; border: 0; visibility: hidden;";
  frame.setAttribute("aria-hidden", "true");
  document.body.append(frame);
  const page = frame.contentWindow!;
  const { body } = page.document;
  runBuilder(body, widget);
  return { page, body };
}

/** In a page that is never shown: the frame may hold a printout that waits for its pictures. */
export function renderWidgetToHtml(widget: () => void): string {
  const { body } = document.implementation.createHTMLDocument();
  runBuilder(body, widget);
  return body.innerHTML;
}

/** Opens the host's print dialog. */
export async function printHtmlInIframe(widget: () => void, signal: AbortSignal): Promise<void> {
  const { page, body } = renderInFrame(widget);
  // Printed at once, the paper would lack them; one that can't be loaded holds nothing up.
  await Promise.allSettled(Array.from(body.querySelectorAll("img"), (image) => image.decode()));
  signal.throwIfAborted();
  if (page.closed) throw new Error("Another printout has taken the place of this one");
  page.print();
}
