import type { Table } from "../keys.ts";

export const sl: Table = {};
