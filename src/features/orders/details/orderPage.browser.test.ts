import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Backend } from "../../../backend/backend.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import { StaffId } from "../../../model/ids.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { ConfirmOrderResult } from "../../../model/orders/orderInfo.ts";
import { decided } from "../../../stores/scriptedLiveData.fixture.ts";
import { byId, find, press, texts } from "../../../ui/testPage.fixture.ts";
import { confirmed, noon, openPage, waiting } from "./orderPage.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const content = (): readonly string[] => texts(".mdc-dialog__content");
const inHours = (hours: number): UTCTime => addMilliseconds(noon, hours * 3_600_000);
const answer = (result: ConfirmOrderResult) => ({ ok: true, value: { success: true, result } }) as const;

test("an order is accepted as soon as the backend says so, whatever becomes of its ticket", async () => {
  const errors = vi.spyOn(console, "error").mockReturnValue();
  const { clock, confirmOrder, viewOrder, orderStore, printOrder, trackEvent } = openPage(waiting());
  printOrder.mockRejectedValueOnce(new Error("no paper"));
  press("[testid=accept]");
  clock.advance(180_000); // the tiles are others now, but mean the same minutes
  expect(texts("[testid=acceptConfirm]")[2]).toBe("15 min.\n(13:18)");
  press("[testid=acceptConfirm]", 2);
  await expect.poll(() => viewOrder).toHaveBeenCalledTimes(1);
  const status = { tag: "Accepted", deliveryTime: addMilliseconds(noon, 18 * 60_000) };
  expect(confirmOrder.mock.calls[0]![0]).toMatchObject({ orderId: 7, confirmationStatus: status });
  expect(orderStore.incomingOrders.read()).toEqual([]);
  expect(viewOrder.mock.calls[0]![0].confirmation).toMatchObject({ status, source: { staffName: "anna" } });
  const success = ["success", true];
  expect(trackEvent).toHaveBeenCalledWith("vek:order_confirmation", [["orderId", 7], success]);
  expect(texts("footer .mdc-button__label")).toEqual(["Finish"]);
  await expect.poll(() => errors).toHaveBeenCalledTimes(1);
  expect(printOrder).toHaveBeenCalledTimes(1);
});

test("an answer that comes after the page was left still counts, but leads nowhere", async () => {
  const { confirmOrder, viewOrder, orderStore, leave, printOrder, trackEvent } = openPage(waiting());
  let send = (): void => {};
  confirmOrder.mockReturnValue(new Promise((resolve) => (send = () => resolve(answer(confirmed)))));
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  expect(texts(".order-progress [role=progressbar]")).toHaveLength(1);
  leave();
  send();
  await expect.poll(() => trackEvent).toHaveBeenCalled();
  expect(orderStore.incomingOrders.read()).toEqual([]);
  await expect.poll(() => printOrder).toHaveBeenCalledTimes(1);
  expect(viewOrder).not.toHaveBeenCalled();
});

const earlier = (status: Confirmation["status"]): ConfirmOrderResult => ({
  tag: "AlreadyConfirmed",
  confirmation: { ...decided.confirmation!, status, source: { tag: "PR", staffId: StaffId(6), staffName: "Jan" } },
});
const failed = "The order taking was unsuccessful. Try again.";
const refusals: readonly [string, Awaited<ReturnType<Backend["confirmOrder"]>>, message: string, open: boolean][] = [
  ["the call fails", { ok: false, error: "offline" }, failed, true],
  ["the backend doesn't take it", answer({ tag: "Confirmed", status: false }), failed, true],
  [
    "somebody has accepted",
    answer(earlier({ tag: "Accepted", deliveryTime: noon })),
    "The order has already been confirmed.\n\nAccepted by: Jan",
    false,
  ],
  ["somebody has rejected", answer(earlier({ tag: "Rejected" })), "The order has already been cancelled.", false],
];
test.each(refusals)("no success is shown when %s", async (_, refusal, message, isOpen) => {
  const { confirmOrder, viewOrder, orderStore, printOrder, trackEvent } = openPage(waiting());
  confirmOrder.mockResolvedValue(refusal);
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  await expect.poll(content).toEqual([message]);
  expect(find("[role=alertdialog]").id).toBe("message-dialog");
  expect(texts("[testid=accept]")).toHaveLength(isOpen ? 1 : 0);
  expect(orderStore.incomingOrders.read()).toHaveLength(1);
  expect(trackEvent.mock.lastCall![1]).toContainEqual(["success", false]);
  expect([viewOrder.mock.calls, printOrder.mock.calls]).toEqual([[], []]);
});

test("who has left the page of an order learns that it isn't accepted", async () => {
  const { confirmOrder, leave, showMessage } = openPage(waiting());
  confirmOrder.mockResolvedValue({ ok: false, error: "offline" });
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  leave();
  await expect.poll(() => showMessage.mock.calls.map(([text]) => text)).toEqual([`A17: ${failed}`]);
});

/** As the backend has it, which knows who sent it. */
const stored = ({ confirmationStatus: status }: Parameters<Backend["confirmOrder"]>[0]): Confirmation => ({
  ...decided.confirmation!,
  confirmedAt: noon,
  status,
  source: { tag: "VEK", staffId: StaffId(5), staffName: "Anna", terminalId: undefined, vekConfirmationType: undefined },
});

test("a call that the browser had to repeat finds its own decision: the order is accepted", async () => {
  const { confirmOrder, viewOrder, printOrder } = openPage(waiting());
  confirmOrder.mockImplementation(async (request) =>
    answer({ tag: "AlreadyConfirmed", confirmation: stored(request) }),
  );
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  await expect.poll(() => printOrder).toHaveBeenCalledTimes(1);
  expect([content(), viewOrder.mock.calls.length]).toEqual([[], 1]);
});

test("live data that are faster than the answer count more", async () => {
  const { confirmOrder, update, viewOrder } = openPage(waiting());
  confirmOrder.mockImplementation(async (request) => {
    update(waiting({ confirmation: stored(request), canBeInvalidatedFromVentarro: true }));
    return answer(confirmed);
  });
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  await expect.poll(() => viewOrder).toHaveBeenCalledTimes(1);
  expect(viewOrder.mock.calls[0]![0].canBeInvalidatedFromVentarro).toBe(true);
});

test("what the same person has accepted at another terminal isn't printed again here", async () => {
  const { clock, confirmOrder, printOrder } = openPage(waiting({ requestedFulfillmentTime: inHours(3) }));
  confirmOrder.mockImplementation(async (request) =>
    answer({ tag: "AlreadyConfirmed", confirmation: stored(request) }),
  );
  clock.advance(60_000);
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  await expect.poll(content).toEqual(["The order has already been confirmed.\n\nAccepted by: Anna"]);
  expect(printOrder).not.toHaveBeenCalled();
});

test("an order that the same person is just accepting in another window keeps its ticket", async () => {
  const { confirmOrder, owedWork, printOrder } = openPage(waiting());
  confirmOrder.mockImplementation(async (request, signal) => {
    const confirmation = stored({ ...request, confirmationStatus: { tag: "Accepted", deliveryTime: inHours(1) } });
    await owedWork.tickets.inTurn("7", (note) => note.write([...note.read()!, confirmation]), signal);
    return answer({ tag: "AlreadyConfirmed", confirmation });
  });
  press("[testid=accept]");
  press("[testid=acceptConfirm]");
  await expect.poll(content).toEqual(["The order has already been confirmed.\n\nAccepted by: Anna"]);
  await expect.poll(() => printOrder).toHaveBeenCalledTimes(1);
});

test("an order that another window has accepted while the question was open gets no second ticket", async () => {
  const requestedFulfillmentTime = inHours(3); // both send the same time
  const { confirmOrder, printOrder, update } = openPage(waiting({ requestedFulfillmentTime }));
  press("[testid=accept]");
  update(waiting({ requestedFulfillmentTime, confirmation: decided.confirmation }));
  press("[testid=acceptConfirm]");
  await expect.poll(content).toEqual([expect.stringContaining("The order has already been confirmed.")]);
  expect([confirmOrder.mock.calls, printOrder.mock.calls]).toEqual([[], []]);
});

test("an order whose acceptance got no answer still gets its one ticket, once the live data say it was taken", async () => {
  const requested = inHours(3); // each try sends the same time
  const { confirmOrder, leave, printOrder, update } = openPage(waiting({ requestedFulfillmentTime: requested }));
  confirmOrder.mockResolvedValue({ ok: false, error: "offline" });
  for (const tries of [1, 2]) {
    press("[testid=accept]");
    press("[testid=acceptConfirm]");
    await expect.poll(content).toEqual([failed]);
    expect(confirmOrder).toHaveBeenCalledTimes(tries);
  }
  leave();
  update(waiting({ requestedFulfillmentTime: requested }));
  expect(printOrder).not.toHaveBeenCalled();
  const confirmation = stored(confirmOrder.mock.calls[0]![0]);
  update(waiting({ requestedFulfillmentTime: requested, confirmation }));
  update(waiting({ requestedFulfillmentTime: requested, confirmation, userBadge: "Bang" }));
  await expect.poll(() => printOrder).toHaveBeenCalledTimes(1);
});

test("an order that was cancelled while the times were open isn't accepted any more", async () => {
  const { confirmOrder, update } = openPage(waiting());
  press("[testid=accept]");
  update(waiting({ invalidation: decided.invalidation }));
  press("[testid=acceptConfirm]");
  await expect.poll(content).toEqual(["The order has already been cancelled."]);
  expect(confirmOrder).not.toHaveBeenCalled();
});

test("a rejection gives its reason in the customer's language", async () => {
  const { confirmOrder, viewOrder, printOrder } = openPage(waiting({ locale: "PL" }));
  press("[testid=reject]"); // before its texts are here
  await expect.poll(() => texts("#order-reject-dialog li")).toHaveLength(5);
  press("[testid=rejectConfirm]");
  expect(find("[testid=rejectConfirm]").hasAttribute("disabled")).toBe(true);
  const answer = { confirmationStatus: { tag: "Rejected" }, message: "Zbyt dużo zamówień" };
  await expect.poll(() => confirmOrder.mock.calls[0]?.[0]).toMatchObject(answer);
  await expect.poll(() => viewOrder).toHaveBeenCalledTimes(1);
  expect(content()).toEqual([]);
  expect(printOrder).not.toHaveBeenCalled();
});

test.each([
  ["today", inHours(3), "Order delivery time: 16:00", 1],
  ["on another day", inHours(27), "Order delivery time: 11.03.2025 16:00", 0],
])("an order for later is accepted for its own time: %s", async (_, requested, description, tickets) => {
  const { confirmOrder, viewOrder, printOrder } = openPage(waiting({ requestedFulfillmentTime: requested }));
  press("[testid=accept]");
  expect(content()).toEqual([description]);
  press("[testid=acceptConfirm]");
  await expect.poll(() => viewOrder).toHaveBeenCalledTimes(1);
  expect(confirmOrder.mock.calls[0]![0].confirmationStatus).toEqual({ tag: "Accepted", deliveryTime: requested });
  await expect.poll(() => printOrder).toHaveBeenCalledTimes(tickets);
});

test("whatever way a dialog was left, it opens again", async () => {
  openPage(waiting());
  const opened = (id: string) =>
    expect.poll(() => find(`[role=dialog].mdc-dialog--open:not(.mdc-dialog--opening) ${id}`)).toBeTruthy();
  const gone = () => expect.poll(() => texts("[role=dialog]")).toEqual([]);
  for (const leave of ["{Escape}", "{Enter}"]) {
    press("[testid=accept]");
    await opened("[data-field-id='FulfillmentTimeDialog.close']");
    byId("FulfillmentTimeDialog.close").focus();
    await userEvent.keyboard(leave);
    await gone();
  }
  press("[testid=reject]");
  await opened("#order-reject-dialog");
  press(".mdc-dialog__scrim");
  await gone();
  press("[testid=accept]");
  await opened("[testid=acceptConfirm]");
});

test("an order that the live data lack comes from the backend, until they have it", async () => {
  const { getOrderDetails, update } = openPage();
  expect(texts(".loading-progress")).toHaveLength(1);
  expect(getOrderDetails).toHaveBeenCalledTimes(1);
  update(waiting({ restaurantName: "Roma" }));
  expect(texts(".loading-progress")).toEqual([]);
  expect(find(".order-details").innerText).toContain("Roma");
});

test.each([
  ["rejected", "reject", "The order has already been cancelled."],
  ["promised sooner", "accept", "The order has already been confirmed.\n\nAccepted by: Anna"],
])("who accepts what their own lost answer has %s is told so", async (_, first, told) => {
  const { confirmOrder, viewOrder } = openPage(waiting());
  confirmOrder.mockResolvedValueOnce({ ok: false, error: "offline" });
  press(`[testid=${first}]`);
  await expect.poll(() => texts(`[testid=${first}Confirm]`).length).toBeGreaterThan(0);
  press(`[testid=${first}Confirm]`);
  await expect.poll(content).toEqual([failed]);
  confirmOrder.mockImplementation(async () =>
    answer({ tag: "AlreadyConfirmed", confirmation: stored(confirmOrder.mock.calls[0]![0]) }),
  );
  press("[testid=accept]");
  press("[testid=acceptConfirm]", 2);
  await expect.poll(content).toEqual([told]);
  expect(viewOrder).not.toHaveBeenCalled();
});

test("who answers an order hears of others that wait only after it, also when its customer was faster", () => {
  const { othersWait, update } = openPage(waiting());
  othersWait.write(true);
  expect(document.querySelector(".banner--online-orders")).toBeNull();
  update(waiting({ invalidation: decided.invalidation }));
  expect(document.querySelector(".banner--online-orders")).not.toBeNull();
});
