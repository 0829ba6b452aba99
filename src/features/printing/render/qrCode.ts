import { renderSVG } from "uqr";

/** An image of the QR code, without a margin; readable with a third of it damaged. */
export function qrCodeDataUrl(text: string): string {
  const image = renderSVG(text, { ecc: "H", border: 0 });
  // Without the attribute hairlines appear between the squares.
  return `data:image/svg+xml,${encodeURIComponent(image.replace("<svg", '<svg shape-rendering="crispEdges"'))}`;
}
