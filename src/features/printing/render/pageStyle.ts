/**
 * A printout's own sheet, which the page's policy must name by its text. The hair's breadth at the sides is for letters that
 * reach beyond their width, such as "ł".
 */
export const pageStyle = `
@page { margin: 0; }
html, body { margin: 0; padding: 0; font-family: "DejaVu Sans", sans-serif; color: black; }
body { padding: 0 0.5mm; }
`;
