import type { Table } from "../keys.ts";

export const es: Table = {};
