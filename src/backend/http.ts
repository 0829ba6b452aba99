import { errorText } from "../core/errorText.ts";
import type { Result } from "../core/result.ts";
import type { Task } from "../core/task.ts";
import { hostTimer, withTimeout } from "../core/timer.ts";

export type Fetch = (address: string, init: RequestInit) => Promise<Response>;
/** Names and values in the order in which they are sent. */
export type Headers = readonly (readonly [name: string, value: string])[];

interface HttpRequest {
  readonly address: string;
  readonly headers?: Headers;
  /** Sent by POST; without one the request is a GET. */
  readonly body?: string;
}
interface HttpAnswer {
  readonly status: number;
  readonly body: string;
}

const failed = (place: string, error: unknown): Result<never, string> => ({
  ok: false,
  error: `There was a problem ${place}: ${errorText(error)}`,
});

/** Milliseconds that the answer to a quick call may take: on a connection that has died a browser waits for many minutes. */
const patience = 30_000;
/** What the call gives. Of a quick one undefined when it takes too long. */
export const inTime = <T>(
  { isQuick }: { readonly isQuick?: boolean },
  call: Task<T>,
  signal: AbortSignal,
): T | undefined | Promise<T | undefined> => (isQuick ? withTimeout(hostTimer, patience, call, signal) : call(signal));
export const noAnswer = "No answer";

/** One request. That it got no answer is a value too; only the caller's own abort rejects. */
export async function exchange(
  fetch: Fetch,
  { address, headers = [], body }: HttpRequest,
  signal: AbortSignal,
): Promise<Result<HttpAnswer, string>> {
  signal.throwIfAborted();
  const held = new globalThis.Headers();
  try {
    for (const [name, value] of headers) held.append(name, value);
  } catch {
    return failed("making the request", "a header can't be sent"); // the host's own message can quote the token
  }
  let response: Response;
  try {
    response = await fetch(address, { headers: held, signal, ...(body === undefined ? {} : { method: "POST", body }) });
  } catch (error) {
    signal.throwIfAborted();
    return failed("making the request", error);
  }
  const { status } = response;
  try {
    return { ok: true, value: { status, body: await response.text() } };
  } catch (error) {
    signal.throwIfAborted();
    // A refusal stands, whatever becomes of its text.
    return status === 200 ? failed("with the response body", error) : { ok: true, value: { status, body: "" } };
  }
}
