/** A name or value as forms send it. Half a surrogate pair, which has no UTF-8 form, becomes the replacement sign. */
const encoded = (text: string): string =>
  encodeURIComponent(text.replace(/\p{Surrogate}/gu, "\uFFFD"))
    .replace(/[!'()*]/g, (character) => `%${character.charCodeAt(0).toString(16)}`)
    .replaceAll("%20", "+");

/** Pairs as a query or a form's body: name=value&name=value. */
export const encodeFormQuery = (pairs: Iterable<readonly [name: string, value: string]>): string =>
  Array.from(pairs, ([name, value]) => `${encoded(name)}=${encoded(value)}`).join("&");
