/*
 * Defines the messages about printers and their print queue; it only describes their shape and
 * sends nothing. One group lists, adds, edits, deletes, assigns and claims printers. The other
 * follows a job: a `PrintDocument` is enqueued for a printer, comes back inside a
 * `ScheduledPrintJob` with an id and a state, and is deleted by account and number. Each message
 * is a private schema, an interface derived from it and an exported schema under the interface's
 * name.
 */
import { array, enumeration, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { AccountId } from "../../core/uuid.ts";
import { PrinterId, RestaurantId } from "../ids.ts";
import { PrintCommand } from "./printCommand.ts";
import { Printer, PrinterForAccount, PrinterInfo } from "./printer.ts";

/**
 * A sum with a single case, so a job carries the tag "PrintDocument" in its JSON, next to
 * `copies`, `document` and `title`.
 */
const printDocument = sum({
  PrintDocument: { copies: int, document: array(PrintCommand), title: optional(string) },
});
export type PrintDocument = SumOf<typeof printDocument>;
export const PrintDocument: Schema<PrintDocument> = printDocument;

export const PrintJobState = enumeration(["Pending", "Printed", "Failed"]);
export type PrintJobState = TypeOf<typeof PrintJobState>;

/**
 * Wraps the same `PrintDocument` that was enqueued. It doesn't name the printer, which is known
 * from the `GetPrintJobs` request that it answers.
 */
const scheduledPrintJob = record({ createdAt: UTCTime, id: int, job: PrintDocument, state: PrintJobState });
/** A job in the backend's queue, for the terminal that operates the printer. */
export interface ScheduledPrintJob extends TypeOf<typeof scheduledPrintJob> {}
export const ScheduledPrintJob: Schema<ScheduledPrintJob> = scheduledPrintJob;

const getPrintersForAccountRequest = record({ accountId: AccountId });
export interface GetPrintersForAccountRequest extends TypeOf<typeof getPrintersForAccountRequest> {}
export const GetPrintersForAccountRequest: Schema<GetPrintersForAccountRequest> = getPrintersForAccountRequest;

const getPrintersForAccountResponse = record({ printersForAccount: array(PrinterForAccount) });
export interface GetPrintersForAccountResponse extends TypeOf<typeof getPrintersForAccountResponse> {}
export const GetPrintersForAccountResponse: Schema<GetPrintersForAccountResponse> = getPrintersForAccountResponse;

/**
 * Covers how the printer is reached but not its printables, layout or restaurants. What `Printer`
 * calls `info` is `printerInfo` here.
 */
const addPrinterRequest = record({ accountId: AccountId, copies: int, name: string, printerInfo: PrinterInfo });
/** The answer is the new printer's id. */
export interface AddPrinterRequest extends TypeOf<typeof addPrinterRequest> {}
export const AddPrinterRequest: Schema<AddPrinterRequest> = addPrinterRequest;

/**
 * The printer's own `id` and `accountId` say which one is meant. Start from the complete printer,
 * since an optional field left undefined doesn't mean "keep the old value".
 */
const editPrinterRequest = record({ printer: Printer });
/** Replaces the whole record. */
export interface EditPrinterRequest extends TypeOf<typeof editPrinterRequest> {}
export const EditPrinterRequest: Schema<EditPrinterRequest> = editPrinterRequest;

/**
 * A plain map of fields, not a schema, so that it can be spread into larger records. Five requests
 * are built on it, and a field added here changes them all.
 */
const onePrinter = { accountId: AccountId, printerId: PrinterId };

const deletePrinterRequest = record(onePrinter);
export interface DeletePrinterRequest extends TypeOf<typeof deletePrinterRequest> {}
export const DeletePrinterRequest: Schema<DeletePrinterRequest> = deletePrinterRequest;

const assignPrinterToRestaurantsRequest = record({ ...onePrinter, restaurantIds: array(RestaurantId) });
export interface AssignPrinterToRestaurantsRequest extends TypeOf<typeof assignPrinterToRestaurantsRequest> {}
export const AssignPrinterToRestaurantsRequest: Schema<AssignPrinterToRestaurantsRequest> =
  assignPrinterToRestaurantsRequest;

/**
 * There is no terminal field, so a caller can't claim a printer on behalf of another terminal.
 */
const claimPrinterForTerminalRequest = record(onePrinter);
/** Makes the calling terminal the one that operates the printer. */
export interface ClaimPrinterForTerminalRequest extends TypeOf<typeof claimPrinterForTerminalRequest> {}
export const ClaimPrinterForTerminalRequest: Schema<ClaimPrinterForTerminalRequest> = claimPrinterForTerminalRequest;

/**
 * The job brings its own number of copies, separate from the `copies` in the printer's record.
 */
const enqueuePrintJob = record({ ...onePrinter, job: PrintDocument });
export interface EnqueuePrintJob extends TypeOf<typeof enqueuePrintJob> {}
export const EnqueuePrintJob: Schema<EnqueuePrintJob> = enqueuePrintJob;

/** The answer is an array of `ScheduledPrintJob`. */
const getPrintJobs = record(onePrinter);
export interface GetPrintJobs extends TypeOf<typeof getPrintJobs> {}
export const GetPrintJobs: Schema<GetPrintJobs> = getPrintJobs;

/**
 * Unlike the requests for a single printer, this one has no printer id: the account and the job
 * numbers are all it carries.
 */
const deletePrintJobs = record({ accountId: AccountId, jobs: array(int) });
export interface DeletePrintJobs extends TypeOf<typeof deletePrintJobs> {}
export const DeletePrintJobs: Schema<DeletePrintJobs> = deletePrintJobs;
