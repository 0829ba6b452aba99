import { enumeration } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";

/** Whether the editor issues an order's invoice or corrects it. */
export const InvoiceEditMode = enumeration(["CreateInvoice", "EditInvoice"]);
export type InvoiceEditMode = TypeOf<typeof InvoiceEditMode>;
