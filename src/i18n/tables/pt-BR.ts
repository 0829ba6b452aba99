import type { Table } from "../keys.ts";

export const ptBR: Table = {};
