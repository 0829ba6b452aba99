import { methods } from "../../backend/methods.ts";
import type { Methods, Request } from "../../backend/methods.ts";
import type { Result } from "../../core/result.ts";
import { equal } from "../../core/schema.ts";
import type { Schema } from "../../core/schema.ts";
import { hostTimer, withTimeout } from "../../core/timer.ts";
import { newCall } from "../../fennic/call.ts";
import type { Call } from "../../fennic/call.ts";
import { combine, onceJustDyn, uniqDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { ValidationErrors } from "../../model/checkout/checkoutResult.ts";
import type { StateUpdate } from "../../model/delivery/deliveryRequests.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import type { Session } from "../session.ts";
import { inChangeTurn, newChange, whyUnsent } from "./changeQueue.ts";
import type { Change } from "./changeQueue.ts";
import { effects, stepAfterPress, whyInVain } from "./commandSteps.ts";
import type { CommandName, Effect, ResultOf } from "./commandSteps.ts";

/** Why nothing has come of a request: the call failed, or the backend has something against it. */
export type CommandFailure =
  | { readonly tag: "Failed"; readonly contents: string }
  | { readonly tag: "Refused"; readonly contents: ValidationErrors };
export const commandFailureText = (failure: CommandFailure): string =>
  failure.tag === "Failed" ? failure.contents : failure.contents.map(({ message }) => message).join(", ");

/** The answer of a call that can be refused, with both failures in one place: what `newCall` takes. */
export function commandResult<S>(answer: Result<Result<S, ValidationErrors>, string>): Result<S, CommandFailure> {
  if (!answer.ok) return { ok: false, error: { tag: "Failed", contents: answer.error } };
  return answer.value.ok ? answer.value : { ok: false, error: { tag: "Refused", contents: answer.value.error } };
}

export interface Reactions<R, Q = never> {
  /** Goes on with the page, with the id of what was made. The live data may show it only a moment later. */
  readonly done?: (result: R) => void;
  /** Sets the page right again, after staff have heard of the failure. */
  readonly failed?: () => void;
  /** Shows in the page what the backend has against the request, in place of the message. */
  readonly refused?: (errors: ValidationErrors) => void;
  /** What must follow from the success also when the page has gone. It hears what was there before, too. */
  readonly follow?: (result: R, before: DeliveryState) => void;
  /**
   * For what staff decided by what they saw: looks again just before it is sent, with the store up to date. Gives what is still
   * to be sent, or says why nothing is.
   */
  readonly lookAgain?: (request: Q, state: DeliveryState) => Q | string;
}

/** Milliseconds that one waits for the store: on a dead connection it can take much longer. */
const patience = 3000;

/** One press of a command's button. */
interface Press<Q> {
  readonly wish: Q;
  /** What is sent: the wish without what others have taken since. */
  request: Q;
  readonly change: Change;
  /** What there was as it was sent; until then, as the press before it was: that one may have made what this one wants. */
  before: DeliveryState;
}

// What has come of a press, with what the reactions need to know of it

interface Success<R> {
  readonly before: DeliveryState;
  readonly result: R;
}
interface Failure {
  readonly change: Change;
  readonly failure: CommandFailure;
}

/**
 * A call that changes deliveries, made with the page whose button runs it:
 * `const start = deliveryCommand(env, "changeTripStatus")`, then `start.run({ tripId, tripStatus: "InProgress" })`.
 * Store and staff hear of its outcome by themselves, also when the page has gone; the reactions only concern the page.
 * All changes of a session wait for each other, and one that counts on a failed one isn't sent. Something new is only made once
 * the live data show what the same command makes already.
 */
export function deliveryCommand<N extends CommandName>(
  { backend, deliveryStore, networkError }: Pick<Session, "backend" | "deliveryStore" | "networkError">,
  name: N,
  { done, failed, follow, lookAgain, refused }: Reactions<ResultOf<N>, Request<Methods[N]>> = {},
): Call<Request<Methods[N]>> {
  type Q = Request<Methods[N]>;
  type Made = { readonly result: ResultOf<N>; readonly stateUpdate: StateUpdate };
  type Sent = Result<Result<StateUpdate | Made, ValidationErrors>, string>;
  // The compiler doesn't see that the rows of both tables belong together.
  const send = backend[name] as (request: Q, signal: AbortSignal) => Promise<Sent>;
  const effect = effects[name] as Effect<Q, ResultOf<N>>;
  const schema = methods[name].request as unknown as Schema<Q>;

  const catchUp = (signal: AbortSignal) => withTimeout(hostTimer, patience, deliveryStore.syncNow, signal);
  function tell({ change, failure }: Failure): void {
    change.failure ??= { name: change.name, unsent: [] };
    networkError(commandFailureText(failure));
  }
  const call = newCall<Press<Q>, Success<ResultOf<N>>, Failure>(
    async (press, signal) => {
      const { change } = press;
      const fail = (failure: CommandFailure) => ({ ok: false, error: { change, failure } }) as const;
      const failWith = (contents: string) => fail({ tag: "Failed", contents });
      const before = (press.before = deliveryStore.state.read());
      const reason = whyUnsent(change);
      if (reason !== undefined) return failWith(reason);
      if (lookAgain) {
        await catchUp(signal);
        const next = lookAgain(press.request, deliveryStore.state.read());
        if (typeof next === "string") return failWith(next);
        press.request = next;
      }
      const answer = commandResult(await send(press.request, signal));
      if (!answer.ok) {
        await catchUp(signal); // it may have taken effect all the same
        return fail(answer.error);
      }
      const { value } = answer;
      const update = "stateUpdate" in value ? value.stateUpdate : value;
      deliveryStore.syncWith(update);
      const objection = whyInVain(name, press.request, update, before);
      if (objection !== undefined) return failWith(objection);
      return { ok: true, value: { before, result: "result" in value ? value.result : (true as ResultOf<N>) } };
    },
    {
      tell,
      failed(error) {
        if (error.failure.tag === "Refused" && refused) refused(error.failure.contents);
        else tell(error);
        failed?.();
      },
      ...(done && { done: ({ result }) => done(result) }),
      ...(follow && { follow: ({ before, result }) => follow(result, before) }),
      effect: ({ before, request }) =>
        deliveryStore.state.map((state) => {
          const result = effect(request, state, before);
          return result ? { before, result } : undefined;
        }),
    },
  );

  const idle = call.isRunning.map((isRunning) => (isRunning ? undefined : true));
  const waiting = newRef(0);
  const isRunning = uniqDyn(combine(call.isRunning, waiting.dynamic, (runs, count) => runs || count > 0));
  let latest: Press<Q> | undefined;
  return {
    isRunning,
    run(request) {
      const step = stepAfterPress(name, {
        isSent: call.isRunning.read(),
        isWaiting: waiting.read() > 0,
        isSame: isRunning.read() && equal(schema, request, latest!.wish),
      });
      if (step === "Ignore") return;
      const before = latest?.before ?? deliveryStore.state.read();
      const press: Press<Q> = { wish: request, request, change: newChange(name, request, deliveryStore), before };
      latest = press;
      if (step === "SendIfMade") call.run(press);
      else waiting.modify((count) => count + 1);
      inChangeTurn(deliveryStore, press.change, () => {
        if (step === "Send") {
          call.run(press);
          waiting.modify((count) => count - 1);
        }
        return new Promise<true>((resolve) => onceJustDyn(resolve, idle));
      });
    },
  };
}
