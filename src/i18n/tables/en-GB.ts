import type { Table } from "../keys.ts";

export const enGB: Table = {};
