import type { Table } from "../keys.ts";

export const it: Table = {};
