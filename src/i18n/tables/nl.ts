import type { Table } from "../keys.ts";

export const nl: Table = {};
