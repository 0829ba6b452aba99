import type { Result } from "../../../core/result.ts";
import { equal } from "../../../core/schema.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { ConfirmationStatus } from "../../../model/orders/confirmation.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { ConfirmOrderResponse } from "../../../model/orders/orderRequests.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";

// The restaurant's answer to an order: what it says, and what has come of it. Nothing here acts: confirmation.ts does.

export type ConfirmationChoice =
  | { readonly tag: "AcceptIn"; /** In minutes from now. */ readonly duration: number }
  | { readonly tag: "AcceptAt"; readonly deliveryTime: UTCTime }
  | { readonly tag: "RejectWith"; readonly reason: string };

export type ConfirmationError =
  | { readonly tag: "ConfirmRequestFailed"; readonly reason: string }
  /** Somebody else was faster. */
  | { readonly tag: "AlreadyHandled"; readonly confirmation: Confirmation }
  /** The customer or an integration was: there is nothing left to answer. */
  | { readonly tag: "AlreadyCancelled" }
  | { readonly tag: "ConfirmStatusFalse" };

interface Moment {
  readonly confirmedAt: UTCTime;
  readonly staffInfo: StaffInfo;
}
const confirmationBy = (
  { confirmedAt, staffInfo: { staffId, username } }: Moment,
  status: ConfirmationStatus,
  message: string | undefined,
): Confirmation => ({
  confirmedAt,
  message,
  source: { tag: "VEK", vekConfirmationType: "Other", staffId, staffName: username, terminalId: undefined },
  status,
});
export const acceptedConfirmation = (moment: Moment, deliveryTime: UTCTime): Confirmation =>
  confirmationBy(moment, { tag: "Accepted", deliveryTime }, undefined);
const rejectedConfirmation = (moment: Moment, reason: string): Confirmation =>
  confirmationBy(moment, { tag: "Rejected" }, reason);

export function confirmationOf(choice: ConfirmationChoice, moment: Moment): Confirmation {
  switch (choice.tag) {
    case "AcceptIn":
      return acceptedConfirmation(moment, addMilliseconds(moment.confirmedAt, choice.duration * 60_000));
    case "AcceptAt":
      return acceptedConfirmation(moment, choice.deliveryTime);
    case "RejectWith":
      return rejectedConfirmation(moment, choice.reason);
  }
}

export const setOrderConfirmation = (confirmation: Confirmation, order: OrderInfo): OrderInfo => ({
  ...order,
  confirmation,
  canBeInvalidated: confirmation.status.tag === "Accepted",
  canBeInvalidatedFromVentarro: false,
});

/** Why the order isn't confirmed as it was asked for; nothing when it is. */
export function confirmationFailure(answer: Result<ConfirmOrderResponse, string>): ConfirmationError | undefined {
  if (!answer.ok) return { tag: "ConfirmRequestFailed", reason: answer.error };
  const { result } = answer.value;
  if (result.tag === "AlreadyConfirmed") return { tag: "AlreadyHandled", confirmation: result.confirmation };
  return result.status ? undefined : { tag: "ConfirmStatusFalse" };
}

/** How far the clocks of a terminal and the backend may differ, in milliseconds. */
const clockDifference = 5000;

/** Whether the backend keeps this very time, be it without its seconds or parts of one. A moment later it would be another. */
const isKeptAs = (sent: UTCTime, kept: UTCTime): boolean =>
  [1, 1000, 60_000].some((unit) => kept % unit === 0 && Math.abs(sent - kept) < unit);
const isSameStatus = (a: ConfirmationStatus, b: ConfirmationStatus): boolean =>
  a.tag === "Accepted" && b.tag === "Accepted" ? isKeptAs(a.deliveryTime, b.deliveryTime) : a.tag === b.tag;

/**
 * Whether an order's decision is the one that was sent from here. A browser repeats a call whose connection breaks, and the
 * second one then finds the order decided by the first; but the same person may also have decided at another terminal.
 */
export function isOwnDecision(
  { staffId, terminalId }: Pick<StaffInfo, "staffId" | "terminalId">,
  { requestedFulfillmentTime }: Pick<OrderInfo, "requestedFulfillmentTime">,
  sent: Confirmation,
  { confirmedAt, source, status }: Confirmation,
): boolean {
  if (source.tag !== "VEK" || source.staffId !== staffId || !isSameStatus(sent.status, status)) return false;
  if (source.terminalId !== undefined) return source.terminalId === terminalId;
  // Nobody else chooses a time from now to the millisecond. The one that the customer has asked for is everybody's.
  const isExact = equal(ConfirmationStatus, sent.status, status);
  if (isExact && status.tag === "Accepted" && status.deliveryTime !== requestedFulfillmentTime) return true;
  return confirmedAt >= sent.confirmedAt - clockDifference;
}

/** Whether both tell the customer the same. Who tries again promises so many minutes from a later moment. */
export function saysTheSame({ status: a }: Confirmation, { status: b }: Confirmation): boolean {
  if (a.tag !== "Accepted" || b.tag !== "Accepted") return a.tag === b.tag;
  return Math.abs(a.deliveryTime - b.deliveryTime) < 3 * 60_000;
}
