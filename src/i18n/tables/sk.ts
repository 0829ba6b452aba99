import type { Table } from "../keys.ts";

export const sk: Table = {};
