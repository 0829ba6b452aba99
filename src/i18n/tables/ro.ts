import type { Table } from "../keys.ts";

export const ro: Table = {};
