import { errorText } from "../core/errorText.ts";
import type { Result } from "../core/result.ts";
import { int, record, string, unsafeDecode } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import { abortable } from "../core/task.ts";
import type { FetchRequest, FetchResponse } from "./mobileDevice.ts";

const response = record({ status: int, text: string });

/** The options of a request as the phones' plugins take them. */
export const phoneFetchOptions = ({ method, body }: FetchRequest) =>
  method === "FetchGet" ? { method: "GET" } : { method: "POST", body: body ?? "{}" };

/** A host's answer to a request; its refusal is a result too. */
export async function fetchResult(
  answer: Promise<unknown>,
  signal: AbortSignal,
): Promise<Result<FetchResponse, string>> {
  try {
    return { ok: true, value: unsafeDecode(response, (await abortable(answer, signal)) as Json) };
  } catch (error) {
    if (signal.aborted) throw error;
    return { ok: false, error: errorText(error) };
  }
}
