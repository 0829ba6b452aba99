import type { Schema } from "./schema.ts";
import type { StorageKey } from "./storage.ts";

/** For tests of the storage itself: something that no table lists. */
export const storedItem = <T>(key: string, schema: Schema<T>) => ({ key: key as StorageKey, schema });
