import type { Table } from "../keys.ts";

export const cs: Table = {};
