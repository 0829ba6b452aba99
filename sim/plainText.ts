import type { Json } from "../src/core/schema.ts";

/** A JSON value as people read it: texts without quotation marks. */
export const plainText = (json: Json | undefined): string =>
  typeof json === "string" ? json : JSON.stringify(json ?? null);
