import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Backend } from "../../../backend/backend.ts";
import { StaffId } from "../../../model/ids.ts";
import type { Invalidation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { decided } from "../../../stores/scriptedLiveData.fixture.ts";
import { find, noDialog, press, soon, texts } from "../../../ui/testPage.fixture.ts";
import { noon, openPage, openPageAs, sold, waiting } from "./orderPage.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const accepted = (changes: Partial<OrderInfo> = {}): OrderInfo =>
  waiting({ confirmation: decided.confirmation, canBeInvalidatedFromVentarro: true, state: "Completed", ...changes });
const reason = "Gość zrezygnował ";
const invalidation: Invalidation = {
  invalidatedAt: noon,
  message: reason,
  originator: { tag: "RestaurantStaff", contents: StaffId(5) },
  refunded: undefined,
};
type Answer = Awaited<ReturnType<Backend["invalidateOrder"]>>;
const done: Answer = { ok: true, value: { invalidation } };
const offline: Answer = { ok: false, error: { tag: "UnexpectedStatus", contents: 500 } };
const wrongPin: Answer = { ok: false, error: { tag: "RPCError", contents: { code: 2, message: "" } } };

const entry = "[data-testid='Order.orderDetailsContextMenu.invalidate']";
const notices = () => texts(".alert");
const submit = (): void => press("[data-field-id='OrderInvalidationDialog.submit']");
const fill = (fieldId: string, text: string) =>
  soon(() => find(`[data-field-id='${fieldId}'] input`)).then((input) => userEvent.fill(input, text));
const enter = (text: string) => fill("OrderInvalidationDialog.invalidationReason", text);
const enterPin = (pin: string) => fill("PinDialog.pin", pin);
const failed = "Could not cancel the order";

test("a cancelled order is shown, stored and printed as such, and can't be cancelled again", async () => {
  const { invalidateOrder, orderStore, printOrderChange } = openPage(accepted());
  invalidateOrder.mockResolvedValueOnce(offline).mockResolvedValueOnce(done);
  press(entry);
  await enter(" ");
  submit();
  expect(texts(".mdc-text-field-helper-text")).toEqual(["Fill in"]);
  await enter(reason);
  submit();
  await expect.poll(notices).toContain(failed);
  submit();
  expect(notices()).not.toContain(failed);
  await expect.poll(() => printOrderChange).toHaveBeenCalledTimes(1);
  const { id: orderId, restaurantId } = accepted();
  expect(invalidateOrder.mock.calls.map(([request]) => request)).toEqual(
    [1, 2].map(() => ({ orderId, restaurantId, reason, waiterPin: undefined })),
  );
  expect(printOrderChange.mock.calls[0]![0]).toMatchObject({ old: { invalidation: undefined }, new: { invalidation } });
  expect(orderStore.allOrders.read()).toMatchObject([{ invalidation, canBeInvalidated: false }]);
  expect([texts("[role=dialog]"), texts(entry)]).toEqual([[], []]);
});

test("on a shared account each try needs a PIN", async () => {
  const { invalidateOrder } = openPageAs({ isSharedAccount: true }, accepted());
  invalidateOrder
    .mockResolvedValueOnce(wrongPin)
    .mockResolvedValueOnce({ ok: true, value: { invalidation: undefined } });
  invalidateOrder.mockResolvedValueOnce(done);
  press(entry);
  submit();
  await enterPin("007");
  expect(invalidateOrder).not.toHaveBeenCalled();
  await enter(reason);
  submit();
  await enterPin("008");
  await expect.poll(() => texts("[role=dialog]").join()).toContain("Authorization failed");
  await enterPin("042");
  await expect.poll(notices).toContain(failed);
  submit();
  await enterPin("042");
  await expect.poll(() => texts(entry)).toEqual([]);
  expect(invalidateOrder.mock.calls.map(([{ waiterPin }]) => waiterPin)).toEqual([8, 42, 42]);
});

test("a cancellation that got no answer is printed once the live data show it; who has left learns of the failure", async () => {
  const { invalidateOrder, leave, printOrderChange, showMessage, update } = openPage(accepted());
  invalidateOrder.mockResolvedValue(offline);
  press(entry);
  await enter(reason);
  submit();
  await expect.poll(notices).toContain(failed);
  submit();
  leave();
  await expect.poll(() => showMessage.mock.calls.map(([text]) => text)).toEqual([`A17: ${failed}`]);
  update(accepted({ invalidation, state: "Cancelled" }));
  await expect.poll(() => printOrderChange).toHaveBeenCalledTimes(1);
});

test("a cancellation that the live data don't know of yet isn't sent and printed once more", async () => {
  const { getOrderDetails, invalidateOrder, printOrderChange, showMessage } = openPage(accepted());
  getOrderDetails.mockResolvedValueOnce({ ok: true, value: { order: accepted({ invalidation }) } });
  press(entry);
  await enter(reason);
  submit();
  await expect.poll(() => texts(entry)).toEqual([]);
  await noDialog();
  expect([invalidateOrder.mock.calls, printOrderChange.mock.calls, showMessage.mock.calls]).toEqual([
    [],
    [],
    [["The order has already been cancelled."]],
  ]);
});

const grown = accepted({ items: [...accepted().items, ...sold().items] });
test.each([
  ["also of what a colleague has just added", { ok: true, value: { order: grown } }, grown],
  ["or what the page shows, if the backend can't tell", { ok: false, error: "Offline" }, accepted()],
] as const)("the kitchen learns of all that is cancelled, %s", async (_, answer, stored) => {
  const { getOrderDetails, invalidateOrder, printOrderChange } = openPage(accepted());
  getOrderDetails.mockResolvedValueOnce(answer);
  invalidateOrder.mockResolvedValueOnce(done);
  press(entry);
  await enter(reason);
  submit();
  await expect.poll(() => printOrderChange).toHaveBeenCalledTimes(1);
  expect(printOrderChange.mock.calls[0]![0].old.items).toHaveLength(stored.items.length);
});

test("where the live data don't have the order any more, the backend tells what a lost answer has done", async () => {
  const { getOrderDetails, invalidateOrder, showMessage } = openPage();
  getOrderDetails.mockResolvedValueOnce({ ok: true, value: { order: accepted() } });
  await soon(() => press("main button")); // asks once more
  await soon(() => press(entry));
  getOrderDetails.mockResolvedValueOnce({ ok: true, value: { order: accepted() } });
  getOrderDetails.mockResolvedValueOnce({ ok: true, value: { order: accepted({ invalidation }) } });
  invalidateOrder.mockResolvedValue(offline);
  await enter(reason);
  submit();
  await expect.poll(() => showMessage.mock.calls).toEqual([["The order has already been cancelled."]]);
  await noDialog();
});

test.each([false, true])(
  "an order cancelled elsewhere meanwhile isn't cancelled again; PIN: %s",
  async (isSharedAccount) => {
    const { invalidateOrder, printOrderChange, showMessage, update } = openPageAs({ isSharedAccount }, accepted());
    press(entry);
    if (isSharedAccount) {
      await enter(reason);
      submit();
    }
    update(accepted({ invalidation: decided.invalidation }));
    if (isSharedAccount) await enterPin("042");
    await expect.poll(() => showMessage.mock.calls).toEqual([["The order has already been cancelled."]]);
    await expect.poll(() => texts("[role=dialog]")).toEqual([]);
    expect([invalidateOrder.mock.calls, printOrderChange.mock.calls]).toEqual([[], []]);
  },
);

const always = "This cannot be undone!";
test.each<[string, Partial<OrderInfo>, readonly string[]]>([
  ["by phone", { originV2: { tag: "Phone" }, paymentMethod: "Online" }, []],
  ["paid in the app", { originV2: { tag: "IosApp" }, paymentMethod: "Online" }, ["Online payment will be refunded."]],
  [
    "of a portal",
    { originV2: { tag: "Pyszne" } },
    ["Cancellation of portal order does not cancel it in the portal system."],
  ],
])("the dialog tells what cancelling an order %s doesn't do", (_, changes, expected) => {
  openPage(accepted(changes));
  press(entry);
  expect(notices()).toEqual([always, ...expected]);
});
