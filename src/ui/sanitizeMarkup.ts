import DOMPurify from "dompurify";

/** Markup from outside without anything that runs code. Links keep their target, or they would lead away from the program. */
export const sanitizeMarkup = (markup: string): string => DOMPurify.sanitize(markup, { ADD_ATTR: ["target"] });
