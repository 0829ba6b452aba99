import { rawHtml } from "../fennic/dom/builder.ts";

const drawing = (markup: string) => (): void => rawHtml(markup);

/** The product's mark and name, in the colour of the text around it. */
export const productLogo = drawing(
  '<svg viewBox="0 0 622 126" width="100%" height="100%" role="img" aria-label="Korvane Ventarro">' +
    '<path fill="currentColor" fill-rule="evenodd" d="' +
    "M5 63A58 58 0 0 1 121 63A58 58 0 0 1 5 63ZM32 38L49 38L63.5 76L78 38L95 38L72 94L55 94ZM143 27.7L157.9 27.7L171." +
    "9 76L185.8 27.7L200.7 27.7L179.8 98.3L164 98.3ZM209.1 27.7L251.9 27.7L251.9 40.7L223 40.7L223 56.5L248.1 56.5L24" +
    "8.1 69.5L223 69.5L223 85.3L251.9 85.3L251.9 98.3L209.1 98.3ZM263 27.7L276 27.7L301.1 73.2L301.1 27.7L315.1 27.7L" +
    "315.1 98.3L302.1 98.3L277 52.8L277 98.3L263 98.3ZM323.5 27.7L371.8 27.7L371.8 40.7L354.6 40.7L354.6 98.3L340.7 9" +
    "8.3L340.7 40.7L323.5 40.7ZM391.8 27.7L407.6 27.7L429.5 98.3L414.6 98.3L410.4 84.4L389 84.4L384.8 98.3L370 98.3ZM" +
    "399.7 47.2L406.8 72.3L392.7 72.3ZM436 27.7L462 27.7A21.9 21.9 0 0 1 469.5 70.1L485.3 98.3L469 98.3L454.6 71.4L44" +
    "9.9 71.4L449.9 98.3L436 98.3ZM449.9 40.7L462 40.7A8.8 8.8 0 0 1 462 58.3L449.9 58.3ZM494.6 27.7L520.6 27.7A21.9 " +
    "21.9 0 0 1 528.1 70.1L543.9 98.3L527.6 98.3L513.2 71.4L508.5 71.4L508.5 98.3L494.6 98.3ZM508.5 40.7L520.6 40.7A8" +
    ".8 8.8 0 0 1 520.6 58.3L508.5 58.3ZM549.5 63A36.3 36.3 0 0 1 622 63A36.3 36.3 0 0 1 549.5 63ZM563.4 63A22.3 22.3" +
    " 0 0 0 608.1 63A22.3 22.3 0 0 0 563.4 63Z" +
    '"/></svg>',
);

/** A white figure for the grey disc of an empty screen; the text below it says what it means. */
const illustration = (figure: string) =>
  drawing(
    '<svg viewBox="0 0 140 140" width="140" height="140" aria-hidden="true" fill="#fff" ' +
      `style="filter: drop-shadow(0 3px 4px rgb(29 33 41 / 0.3))">${figure}</svg>`,
  );

/** A burger and a drink. */
export const illustrationAllHandled = illustration(
  '<path d="M10 72a36 30 0 0 1 72 0z"/><path d="M8 78h76v3q-6 8-13 1-6 8-13 1-6 8-13 1-6 8-13 1-6 8-13 1-5 5-11-3z"/>' +
    '<rect x="10" y="91" width="72" height="11" rx="5.5"/><path d="M11 107h70v5a12 12 0 0 1-12 12h-46a12 12 0 0 1-12-12z"/>' +
    '<path d="M94 58h36l-5.5 66h-25z"/><rect x="90" y="46" width="44" height="8" rx="4"/><path d="m108 42 5-28 13-5 2 5-10 4-5 24z"/>',
);

/** A pot that nobody has to watch: its flame is the one spot of colour. */
export const illustrationKitchenEmpty = illustration(
  '<circle cx="70" cy="30" r="6"/><path d="M30 54a40 18 0 0 1 80 0z"/>' +
    '<path d="M28 60h84v34a14 14 0 0 1-14 14h-56a14 14 0 0 1-14-14z"/><path d="M12 66h12v8h-12a4 4 0 0 1 0-8zM116 66h12a4 4 0 0 1 0 8h-12z"/>' +
    '<path fill="#1765c1" d="M70 112q10 8 6 14a7 7 0 0 1-12 0q-3-6 6-14z"/>',
);

/** A table with two chairs. */
export const illustrationNoServingPoints = illustration(
  '<rect x="34" y="54" width="72" height="8" rx="4"/><path d="M66 66h8v40h14a4 4 0 0 1 0 8h-36a4 4 0 0 1 0-8h14z"/>' +
    '<path d="M10 40a4 4 0 0 1 8 0v36h20a4 4 0 0 1 4 4v30a4 4 0 0 1-8 0v-26h-16v26a4 4 0 0 1-8 0z"/>' +
    '<path d="M130 40a4 4 0 0 0-8 0v36h-20a4 4 0 0 0-4 4v30a4 4 0 0 0 8 0v-26h16v26a4 4 0 0 0 8 0z"/>',
);
