import { readJsonText, renderForeignError, writeJsonText } from "../../core/jsonText.ts";
import type { Result } from "../../core/result.ts";
import type { Schema } from "../../core/schema.ts";
import type { FetchRequest, FetchResponse } from "../../device/mobileDevice.ts";
import type { TcpAddress } from "../../device/tcpSocket.ts";
import type { WkfAuth } from "../../model/fiscal/fiscalConnection.ts";
import {
  answerWith,
  cancelReceiptOperation,
  createDailyReportOperation,
  printOperation,
  requestWith,
  StatusResponsePayload,
} from "./registerTypes.ts";
import type {
  CreateDailyReportRequestPayload,
  CreateDailyReportResponsePayload,
  Operation,
  PrintReceiptRequestPayload,
  PrintReceiptResponsePayload,
} from "./registerTypes.ts";

/** Where the register is, and what it knows this terminal by. */
export interface RegisterAccess {
  readonly address: TcpAddress;
  readonly auth: WkfAuth;
  readonly fetch: (request: FetchRequest) => Promise<Result<FetchResponse, string>>;
}
export interface RegisterFailure {
  /** For staff. */
  readonly text: string;
  /** Whether the register has said no. After anything else, it may have done what it was asked for. */
  readonly kind: "NoAnswer" | "Refused" | "Unclear";
}
type Answer<T> = Promise<Result<T, RegisterFailure>>;
const failed = (kind: RegisterFailure["kind"], text: string) => ({ ok: false, error: { kind, text } }) as const;

const log = (text: string): void => console.log(`[wkf] ${text}`);
const urlOf = ({ address: { host, port } }: RegisterAccess, operation: string): string =>
  `http://${host}:${port}/${operation}`;

async function ask<T>({ fetch }: RegisterAccess, request: FetchRequest, result: Schema<T>): Answer<T> {
  const answer = await fetch(request);
  if (!answer.ok) {
    log(`Request failed. Error: ${JSON.stringify(answer.error)}`);
    return failed("NoAnswer", answer.error);
  }
  const { status, text } = answer.value;
  if (status !== 200) {
    log(`Request failed. Status: ${status}, Error: ${text}`);
    return failed(status >= 400 && status < 500 ? "Refused" : "Unclear", `${status}:${text}`);
  }
  log("Request successful");
  const read = readJsonText(answerWith(result), text, true);
  if (read.ok) return { ok: true, value: read.value.result };
  return failed("Unclear", read.error.map(renderForeignError).join("\n"));
}

/** The envelope goes into no log. */
function send<P, R>(access: RegisterAccess, { name, payload, result }: Operation<P, R>, opPayload: P): Answer<R> {
  const body = writeJsonText(requestWith(payload), { ...access.auth, opPayload });
  return ask(access, { method: "FetchPost", url: urlOf(access, name), ssl: false, body }, result);
}

export async function wkfStatus(access: RegisterAccess): Answer<StatusResponsePayload> {
  const status = await ask(access, { method: "FetchGet", url: urlOf(access, ""), ssl: false }, StatusResponsePayload);
  log(`status: ${status.ok ? writeJsonText(StatusResponsePayload, status.value) : status.error.text}`);
  return status;
}

/**
 * Has the register issue something, whatever it says of its state: whoever looks into it later finds that in the log. One that
 * can't be reached isn't sent anything, so that nobody must wonder what became of it.
 */
async function issue<P, R>(access: RegisterAccess, operation: Operation<P, R>, payload: P): Answer<R> {
  const status = await wkfStatus(access);
  if (!status.ok && status.error.kind === "NoAnswer") return failed("Refused", status.error.text);
  const { name } = operation;
  log(`Sending json to server: ${writeJsonText(operation.payload, payload)} - url: ${urlOf(access, name)}`);
  return send(access, operation, payload);
}

const payloadOf = <T, E>(response: Result<{ readonly opPayload: T }, E>): Result<T, E> =>
  response.ok ? { ok: true, value: response.value.opPayload } : response;

export const wkfPrintReceipt = async (
  access: RegisterAccess,
  receipt: PrintReceiptRequestPayload,
): Answer<PrintReceiptResponsePayload> => payloadOf(await issue(access, printOperation, receipt));

export const wkfCreateDailyReport = (
  access: RegisterAccess,
  report: CreateDailyReportRequestPayload,
): Answer<CreateDailyReportResponsePayload> => issue(access, createDailyReportOperation, report);

export const wkfCancelReceipt = async (access: RegisterAccess): Answer<PrintReceiptResponsePayload> =>
  payloadOf(await send(access, cancelReceiptOperation, { receiptPrint: true }));
