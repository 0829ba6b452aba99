import type { Table } from "../keys.ts";

export const de: Table = {};
