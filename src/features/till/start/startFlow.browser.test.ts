import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { dishes, drinks, sampleRestaurantId } from "../../../../sim/sampleIds.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { memoryStorage } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { addMilliseconds, UTCTime } from "../../../core/utcTime.ts";
import { UUID } from "../../../core/uuid.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { newSlot } from "../../../fennic/dom/slot.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { CheckoutRequest } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { OrderId, PromotionId, RestaurantId } from "../../../model/ids.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { userItems } from "../../../model/storedItems.ts";
import { emptyDeliveryStore } from "../../../stores/deliveryStore.ts";
import { decided, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import type { GlobalInfo } from "../../../ui/globalInfo.ts";
import { messageBox, simpleMessage } from "../../../ui/messageBox.ts";
import type { Message } from "../../../ui/messageBox.ts";
import {
  build,
  byId,
  dialogOpened,
  drawn,
  find,
  inputOf,
  lines,
  noDialog,
  press,
  pressId,
  soon,
  texts,
} from "../../../ui/testPage.fixture.ts";
import { dishKey, usualMenu } from "../../cart/cart.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import type { Outbox } from "../outbox.ts";
import { newOutbox } from "../outbox/newOutbox.ts";
import { newOrderInitFlow } from "./startFlow.ts";
import type { NewOrderInitMode } from "./startFlow.ts";

const restaurant = testRestaurant({ id: sampleRestaurantId, posEnabled: true, vekServingLocationsEnabled: true });
const takeaway: NewOrderInitMode = {
  tag: "InitNewOrder",
  fulfillmentMethod: "Takeaway",
  mRestaurantId: sampleRestaurantId,
};

const change: NewOrderInitMode = { tag: "InitEditOrder", orderId: OrderId(8), restaurantId: sampleRestaurantId };
const unbilled = testOrder(8, { hasOrderDraft: true, invoiceInfo: undefined, receiptInfo: undefined });
/** The till with a phone customer's order of that dish: unfinished, or placed. The restaurant takes none for a certain time. */
function open(
  mode: NewOrderInitMode,
  {
    dish = dishes.tiramisu,
    info,
    isTablet = true,
    order = unbilled,
    outbox: given,
    storage,
    ...customer
  }: {
    readonly dish?: MenuEntityId;
    readonly info?: Partial<GlobalInfo>;
    readonly isTablet?: boolean;
    readonly order?: OrderInfo;
    /** That of a till that was open before. */
    readonly outbox?: Outbox | undefined;
    readonly phone?: undefined;
    readonly storage?: Storage;
  } = {},
) {
  const item = {
    checkoutTrackingItem: { list: undefined, trackingId: UUID("00000000-0000-4000-8000-000000000001") },
    key: dishKey(usualMenu.catalogue, dish),
    note: undefined,
    quantity: 1,
  };
  const cart = { couponCode: undefined, extraDiscount: undefined, items: [item], promotionalItems: [] };
  let draft = withDraftItem(null, "cartState", { ...cart, restaurantId: sampleRestaurantId });
  draft = withDraftItem(draft, "fulfillmentMethod", "Takeaway");
  draft = withDraftItem(draft, "origin", { tag: "Phone" });
  draft = withDraftItem(draft, "phone", "phone" in customer ? undefined : "512100201");
  const userStorage = storage ?? memoryStorage();
  if (!storage) userStorage.setRawItem(userItems.draftOrder.key, JSON.stringify(draft));
  const held = {
    answered: Promise.resolve(),
    checked: Promise.resolve(),
    draft,
    hangs: false,
    losesAnswers: false,
    /** Where the live data lag. */
    stored: undefined as OrderInfo | undefined,
    wantsPin: false,
  };
  const back = newRootEvent<void>();
  const live = newRef(order);
  const allOrders = newRef<readonly OrderInfo[]>([]);
  const menus = newRef(new Map([[sampleRestaurantId, usualMenu]]));

  const clock = handClock();
  let slept = 0;
  const done: unknown[] = [];
  const messages: Message[] = [];
  const check = ({ requestedFulfillmentTime }: CheckoutRequest): CheckoutResult<OrderInfo> =>
    requestedFulfillmentTime === undefined
      ? { tag: "CheckoutSuccess", errors: [], result: testOrder(8) }
      : { tag: "CheckoutFailure", errors: [], fatalError: [{ tag: "DelayedDeliveryOutsideOfOrderingHours" }] };
  const session = testSession({
    backend: {
      getOrderDetails: async () => ({ ok: true, value: { order: held.stored ?? live.read() } }),
      getOrderDraft: async () => ({ ok: true, value: held.draft }),
      async placePhoneOrder({ checkoutRequest, existingOrderId }) {
        if (held.hangs) await new Promise<void>((resolve) => onTestFinished(() => resolve()));
        if (held.losesAnswers) {
          held.draft = checkoutRequest.draft ?? null;
          done.push(existingOrderId ?? "new");
          return { ok: false, error: { tag: "NetworkError", contents: "" } };
        }
        if (held.wantsPin && checkoutRequest.waiterPin !== 42) {
          return { ok: false, error: { tag: "RPCError", contents: { code: 2, message: "" } } };
        }
        const value = check(checkoutRequest);
        await held.answered;
        done.push(value.tag);
        return { ok: true, value };
      },
      async validatePhoneOrder({ checkoutRequest }) {
        await held.checked;
        return { ok: true, value: check(checkoutRequest) };
      },
    },
    deliveryStore: emptyDeliveryStore,
    backButtonClicked: back.event,
    getAutoCrossSellingWeights: async () => new Map(),
    ...(info && { globalInfo: info }),
    hasServingLocations: constDyn(true),
    isTablet: constDyn(isTablet),
    menuStore: { menusVek: menus.dynamic },
    now: () => addMilliseconds(clock.now(), slept),
    orderStore: { addOrder() {}, allOrders: allOrders.dynamic, order: () => live.dynamic, syncNow: async () => {} },
    openMessageBox: (message) => messages.push(message),
    print: { autoPrint: constDyn(false) },
    showMessage: (message) => done.push(message),
    staffInfo: { isOrderManager: true, permissions: ["Invoices_Access", "Invoices_Edit"], restaurants: [restaurant] },
    timer: clock.timer,
    userStorage,
  });
  const opened: Outbox[] = [];
  let isLeft = false;
  const openTill = (): void => void done.push("back to it");
  const leave = build(() => {
    const outbox = given ?? newOutbox({ ...session, closeMessage() {}, openTill });
    opened.push(outbox);
    const shown = newSlot();
    shown.replace(() =>
      newOrderInitFlow({
        ...session,
        outbox,
        mode,
        changeDineInLocation: () => {},
        isLeft: () => isLeft,
        exit: () => {},
        openTill,
        newOrderWithRestaurantId: (id) => done.push(id),
        orderSubmitted: ({ id }) => done.push(`order ${id}`),
      })(),
    );
    return () => {
      isLeft = true;
      shown.replace(() => {});
    };
  });
  /** The device does, and its timers with it. */
  const sleep = (ms: number): void => void (slept += ms);
  const [outbox] = opened;
  return { allOrders, clock, done, goBack: back.fire, held, leave, live, menus, messages, outbox, sleep, userStorage };
}

test("an order of a restaurant that isn't one's own says so; a new one can be taken for another", () => {
  const elsewhere = RestaurantId(999);
  open({ tag: "InitEditOrder", orderId: OrderId(5), restaurantId: elsewhere });
  expect(texts("h2").join()).toContain("Access denied");
  const { done } = open({ ...takeaway, mRestaurantId: elsewhere });
  pressId(`RestaurantSelection.${sampleRestaurantId}`);
  expect(done).toEqual([sampleRestaurantId]);
});

/** Answers when the order is wanted: as soon as possible, or at a certain time. */
async function pick(section: "asap" | "specific"): Promise<void> {
  const dialog = await dialogOpened();
  const tiles = dialog.querySelectorAll(".fulfillment-time-dialog__section")[section === "asap" ? 0 : 1]!;
  tiles.querySelector<HTMLElement>("[role=button]")!.click();
}
const choose = (section: "asap" | "specific") => pick(section).then(noDialog);

test("after a time that the restaurant refuses, staff choose another", async () => {
  const { done } = open(takeaway);
  pressId("NewOrder.accept");
  await pick("specific");
  await expect.poll(() => done).toEqual(["CheckoutFailure"]);
  expect((await dialogOpened()).innerText).toContain("Order outside");
  pressId("DiagnosticsDialog.close");
  await noDialog();
  pressId("NewOrder.accept");
  await choose("asap");
  await expect.poll(() => done).toEqual(["CheckoutFailure", "CheckoutSuccess", "order 8"]);
});

test("an order goes its way though a message opens while it is checked", async () => {
  const { done, held } = open(takeaway);
  const tell = build(() => messageBox());
  let answer = (): void => {};
  held.checked = new Promise((resolve) => (answer = resolve));
  pressId("NewOrder.accept");
  tell(simpleMessage({ title: undefined, message: "A ticket didn't come out" }));
  await dialogOpened();
  answer();
  await soon(() => press(".fulfillment-time-dialog__section [role=button]"));
  await expect.poll(() => done).toEqual(["CheckoutSuccess", "order 8"]);
});

test("whose account has become a shared one since the program started is asked for a PIN", async () => {
  const { done, held } = open(takeaway);
  held.wantsPin = true;
  pressId("NewOrder.accept");
  await pick("asap");
  await userEvent.fill(await soon(() => inputOf("PinDialog.pin")), "042");
  await expect.poll(() => done).toEqual(["CheckoutSuccess", "order 8"]);
});

const noAnswer: unknown = expect.stringContaining("No answer");
const beingSent: unknown = expect.stringContaining("512100201: The order is being sent");
const notYet: unknown = expect.stringContaining("512100201: Not sent yet");

test.each([
  ["leads to it", false, true, ["new", noAnswer, "order 8"], []],
  ["that was left says no more than that", true, true, ["new", beingSent, notYet], []],
  ["that was left tells when it isn't there", true, false, expect.arrayContaining(["new"]), ["512100201"]],
])("once an order whose answer got lost is there, the page %s", async (_, isLeft, isThere, expected, told) => {
  const { allOrders, clock, done, held, leave, messages } = open(takeaway);
  held.losesAnswers = true;
  pressId("NewOrder.accept");
  await choose("asap");
  await expect.poll(() => done).toEqual(["new"]);
  if (isLeft) leave();
  else await clock.pass(2999);
  if (isThere) allOrders.write([{ ...unbilled, restaurantId: sampleRestaurantId }]);
  for (let i = 0; i < 25; i++) await clock.pass(3000);
  expect(done).toEqual(expected);
  expect(messages.map(({ title }) => title)).toEqual(told);
});

test("once an order has arrived after all, nobody reads any more that this can't be told", async () => {
  const { allOrders, clock, done, held, messages } = open(takeaway);
  held.losesAnswers = true;
  pressId("NewOrder.accept");
  await choose("asap");
  for (let i = 0; i < 25; i++) await clock.pass(3000);
  const isTold = () => messages.map(({ isOpen, message }) => isOpen?.read() !== false && message);
  expect(isTold()).toEqual([expect.stringContaining("nobody can tell yet")]);
  allOrders.write([{ ...unbilled, restaurantId: sampleRestaurantId }]);
  await expect.poll(() => done.at(-1)).toBe("order 8");
  expect(isTold()).toEqual([false]);
});

test.each([
  ["a new order", takeaway],
  ["what was added to a placed one", change],
])("%s goes out by itself once the network is back, also for those who have gone on", async (_, mode) => {
  const { clock, done, held, leave, userStorage } = open(mode);
  await soon(() => byId("NewOrder.accept"));
  const { draft } = held;
  held.losesAnswers = true;
  pressId("NewOrder.accept");
  await choose("asap");
  await expect.poll(() => done).toHaveLength(1);
  held.draft = draft; // it hasn't arrived
  leave();
  expect(userStorage.getRawItem(userItems[mode === change ? "editedOrder" : "draftOrder"].key)).toBe(undefined);
  held.losesAnswers = false;
  const passing = async () => (await clock.pass(1000), done.slice(1)); // the pause begins once the lost answer is noted
  await expect.poll(passing).toEqual([beingSent, notYet, "CheckoutSuccess"]);
});

test("who leaves an order before they are asked for its time reads that it hasn't been sent", async () => {
  const { done, held, leave, messages } = open(takeaway);
  held.checked = new Promise(() => {});
  pressId("NewOrder.accept");
  leave();
  expect(messages).toMatchObject([{ title: "512100201", message: "The order hasn't been sent." }]);
  messages[0]!.closed!();
  await expect.poll(() => done).toEqual(["back to it"]);
});

test("an order that can't be sent comes back to the till; the next guest's dishes wait meanwhile", async () => {
  const at = (number: number): NewOrderInitMode => ({ tag: "InitNewDineInOrder", ...tableMode(number) });
  const { clock, done, held, leave, messages, outbox, userStorage: storage } = open(at(4));
  await dialogOpened();
  pressId("EnteredForOthers.accept");
  await noDialog();
  held.losesAnswers = true;
  pressId("NewOrder.accept");
  leave();
  const next = open(at(5), { outbox, storage });
  expect(dishNames()).toEqual([]);
  press(".tilesmenu__products .tilesgrid__tile");
  const chosen = dishNames();
  for (let i = 0; i < 25; i++) await clock.pass(3000);
  expect(messages).toMatchObject([{ title: "Table 4, 512100201", message: expect.stringContaining("no answer") }]);
  next.leave();
  messages[0]!.closed!();
  await expect.poll(() => done.at(-1)).toBe("back to it");
  const again = open(at(4), { outbox, storage });
  expect(dishNames()).toEqual(["Tiramisu"]);
  held.losesAnswers = false;
  pressId("NewOrder.accept");
  await expect.poll(() => again.done).toEqual(["order 8"]);
  again.leave();
  open(at(5), { outbox, storage });
  expect([chosen.length, dishNames()]).toEqual([1, chosen]);
});

test("what a colleague changes while staff are asked for the time isn't undone", async () => {
  const { done, held } = open(change);
  await soon(() => pressId("NewOrder.accept"));
  await dialogOpened();
  held.draft = withDraftItem(held.draft, "userNote", "No sugar");
  await choose("asap");
  await expect.poll(() => done).toEqual([expect.stringContaining("Somebody has changed this order")]);
  await expect.poll(() => find("textarea")).toHaveProperty("value", "No sugar");
  pressId("NewOrder.accept");
  await choose("asap");
  await expect.poll(() => done.slice(1)).toEqual(["CheckoutSuccess", "order 8"]);
});

test("who adds to an order that a colleague has finished meanwhile reads so, and may accept it all the same", async () => {
  const { done, live } = open(change);
  await soon(() => pressId("NewOrder.accept"));
  await dialogOpened();
  live.write({ ...unbilled, lifecycle: "Archived" });
  await choose("asap");
  const told: unknown = expect.stringContaining("Somebody has finished this order");
  await expect.poll(() => done).toEqual([told]);
  await soon(() => pressId("NewOrder.accept"));
  await choose("asap");
  await expect.poll(() => done).toEqual([told, "CheckoutSuccess", "order 8"]);
});

test("an invoice that a colleague has issued meanwhile changes too; after a receipt nothing does", async () => {
  const { done, live } = open(change);
  const accept = await soon(() => byId("NewOrder.accept"));
  accept.click();
  await dialogOpened();
  const { invoiceInfo, receiptInfo } = testOrder(8);
  live.write({ ...unbilled, invoiceInfo });
  await choose("asap");
  await expect.poll(() => done).toEqual([expect.stringContaining("Somebody has changed this order")]);
  await expect.poll(() => byId("NewOrder.accept")).not.toBe(accept);
  live.write({ ...unbilled, receiptInfo });
  pressId("NewOrder.accept");
  expect(done.at(-1)).toBe("Cannot edit order");
});

test.each([
  ["billed", { receiptInfo: testOrder(8).receiptInfo }, "Cannot edit order"],
  ["cancelled", { invalidation: decided.invalidation }, "The order has already been cancelled."],
])("an order that was %s before isn't opened, whatever address leads there", async (_, changes, problem) => {
  open(change, { order: { ...unbilled, ...changes } });
  await expect.poll(() => texts("h2")).toEqual([problem]);
});

const dishNames = () => lines(".swipeable__view:not([inert]) .cart-line__name");
const tableMode = (number: number) => ({
  dineInLocation: { tag: "Table", number } as const,
  restaurantId: sampleRestaurantId,
});

test("what was added to an order that is billed at that moment stays to be seen", async () => {
  const { done, held } = open(change);
  await soon(() => press(".tilesmenu__products .tilesgrid__tile"));
  const chosen = dishNames();
  pressId("NewOrder.accept");
  await dialogOpened();
  held.stored = { ...unbilled, receiptInfo: testOrder(8).receiptInfo };
  await choose("asap");
  await expect.poll(() => done).toEqual(["Cannot edit order"]);
  expect(dishNames()).toEqual(chosen);
});

test("while the connection hangs staff are told so, and not only once they give up", async () => {
  const { clock, done, held } = open(takeaway);
  held.hangs = true;
  pressId("NewOrder.accept");
  await choose("asap");
  await clock.pass(3000);
  expect(done).toEqual([noAnswer]);
});

test("the device's back button leads from the customer to the cart at once", () => {
  const { goBack } = open(takeaway);
  const shownTab = () => texts("[role=tab][aria-selected=true]").join();
  byId("NewOrder.tab").querySelectorAll<HTMLElement>("[role=tab]")[1]!.click();
  expect(shownTab()).toContain("Customer");
  goBack();
  expect(shownTab()).toContain("Menu");
});

test("whoever has accepted an order among its dishes leaves it with one touch", () => {
  let hasLeft = false;
  const goBack = (): void => void (hasLeft = true);
  const info: Partial<GlobalInfo> = { goBack, navigationButtonToDisplay: constDyn("BackButton") };
  const { held } = open(
    { tag: "InitNewDineInOrder", ...tableMode(4) },
    { info, isTablet: false, storage: memoryStorage() },
  );
  held.hangs = true;
  pressId("NewOrder.menu.allProducts");
  press(".tilesmenu__products .tilesgrid__tile");
  pressId("NewOrder.accept");
  press("[aria-label=Back]");
  expect(hasLeft).toBe(true);
});

test("who accepts by the keyboard is led to what is missing, and on to the next step", async () => {
  open({ ...takeaway, fulfillmentMethod: "Delivery" }, { phone: undefined });
  byId("NewOrder.accept").focus();
  pressId("NewOrder.accept");
  await expect.poll(() => document.activeElement).toBe(inputOf("NewOrder.customer.phone"));
  pressId("NewOrder.accept");
  const dialog = await dialogOpened();
  expect([...dialog.querySelectorAll<HTMLElement>("*")].filter(({ tabIndex }) => tabIndex > 0)).toEqual([]);
  pressId("DiagnosticsDialog.close");
  await noDialog();
  await expect.poll(() => document.activeElement).toBe(inputOf("NewOrder.customer.phone"));
});

test("dishes that were entered for one table come along to another only if staff want them to", async () => {
  const at = (number: number): NewOrderInitMode => ({ tag: "InitNewDineInOrder", ...tableMode(number) });
  const { leave, userStorage: storage } = open(at(4));
  const question = () => lines("[role=dialog] .mdc-dialog__content")[0];
  expect(question()).toContain("Pick up");
  await dialogOpened();
  pressId("EnteredForOthers.accept");
  await noDialog();
  leave();
  open(at(4), { storage }).leave();
  expect(question()).toBe(undefined);

  open(at(6), { storage }).leave(); // a wrong tap
  open(at(4), { storage }).leave();
  expect(question()).toBe(undefined);

  open(at(6), { storage });
  expect(question()).toContain("Table 4");
  expect(dishNames()).toEqual(["Tiramisu"]);
  await dialogOpened();
  pressId("EnteredForOthers.cancel");
  await noDialog();
  expect(dishNames()).toEqual([]);
  expect(storage.getRawItem(userItems.draftOrder.key)).not.toContain("trackingId");
});

test("a table or a delivery form that was only looked at says nothing of where the next order comes from", async () => {
  async function originFor(mode: NewOrderInitMode, storage: Storage): Promise<string> {
    const { leave } = open(mode, { storage });
    await drawn(); // the till notes it
    const [chosen = ""] = texts('[data-field-id="NewOrder.origin"] .mdc-form-field:has(:checked)');
    leave();
    return chosen;
  }
  const delivery: NewOrderInitMode = { ...takeaway, fulfillmentMethod: "Delivery" };
  const table: NewOrderInitMode = { tag: "InitNewDineInOrder", ...tableMode(4) };
  const looked = memoryStorage();
  expect(await originFor(table, looked)).toBe("Bar");
  expect(await originFor(delivery, looked)).toBe("Phone");
  expect(await originFor(takeaway, looked)).toBe("Bar");

  const { leave, userStorage } = open(delivery); // with a dish
  leave();
  await originFor(table, userStorage); // a wrong tap
  expect(await originFor(delivery, userStorage)).toBe("Phone");
});

test("what has been added to a placed order is still there once another table is chosen for it", async () => {
  const order = { orderId: OrderId(8), restaurantId: sampleRestaurantId };
  const { leave, userStorage: storage } = open({ tag: "InitEditDineInOrder", ...order, ...tableMode(4) });
  await soon(() => press(".tilesmenu__products .tilesgrid__tile"));
  const chosen = dishNames();
  expect(chosen).toHaveLength(2);
  pressId("NewOrder.selectServingPoint");
  leave();
  const { leave: thinkBetter } = open({ tag: "InitEditDineInOrder", ...order, ...tableMode(6) }, { storage });
  await expect.poll(dishNames).toEqual(chosen);
  thinkBetter();
  open({ tag: "InitEditOrder", ...order }, { storage });
  await expect.poll(dishNames).toEqual(["Tiramisu"]);
});

test("what has been added to a placed order is still there for those whom a banner has led away", async () => {
  const ledAway = newRootEvent<void>();
  const { leave, userStorage: storage } = open(change, { info: { ledAway: ledAway.event } });
  await soon(() => press(".tilesmenu__products .tilesgrid__tile"));
  const chosen = dishNames();
  ledAway.fire();
  leave();
  const { leave: leaveAgain } = open(change, { storage });
  await expect.poll(dishNames).toEqual(chosen);
  leaveAgain();
});

test("what was accepted before a banner led away isn't there to be accepted again", async () => {
  const ledAway = newRootEvent<void>();
  const { done, held, leave, userStorage: storage } = open(change, { info: { ledAway: ledAway.event } });
  await soon(() => press(".tilesmenu__products .tilesgrid__tile"));
  let answer = (): void => {};
  held.answered = new Promise((resolve) => (answer = resolve));
  pressId("NewOrder.accept");
  await pick("asap");
  ledAway.fire();
  leave();
  answer();
  await expect.poll(() => done).toEqual(["CheckoutSuccess"]);
  await expect.poll(() => storage.getRawItem(userItems.editedOrder.key)).toBe(undefined);
});

test("an order that was accepted at another table than its dishes were entered for leaves nothing in the till", async () => {
  const at = (number: number): NewOrderInitMode => ({ tag: "InitNewDineInOrder", ...tableMode(number) });
  const { done, leave, userStorage } = open(at(6));
  const question = await dialogOpened();
  question.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  await noDialog();
  pressId("NewOrder.accept");
  leave();
  await expect.poll(() => done).toEqual(["CheckoutSuccess"]);
  expect(userStorage.getRawItem(userItems.draftOrder.key)).toBe(undefined);
});

test("whoever opens a placed order again while its change is sent sees that, and goes on once it is there", async () => {
  const first = open(change);
  await soon(() => press(".tilesmenu__products .tilesgrid__tile"));
  const chosen = dishNames();
  let answer = (): void => {};
  first.held.answered = new Promise((resolve) => (answer = resolve));
  pressId("NewOrder.accept");
  await choose("asap");
  first.leave();
  const { done, leave, outbox } = open(change, { outbox: first.outbox });
  await expect.poll(dishNames).toEqual(chosen);
  expect(byId("NewOrder.accept")).toHaveProperty("disabled", true);
  answer();
  await expect.poll(() => byId("NewOrder.accept")).toHaveProperty("disabled", false);
  expect([done, outbox!.opened.read()]).toEqual([[], undefined]);
  leave();
});

test("staff read that a dish of a placed order has left the menu before they accept its change", async () => {
  const { catalogue } = usualMenu;
  const [dish] = unbilled.items.flat();
  const order = { ...unbilled, items: [[{ ...dish!, name: "Tiramisu", note: undefined, quantity: 1 }]] };
  const { done, menus } = open(change, { order });
  const products = new Map([...catalogue.products].filter(([id]) => id !== dishes.tiramisu));
  menus.write(new Map([[sampleRestaurantId, { ...usualMenu, catalogue: { ...catalogue, products } }]]));
  await soon(() => pressId("NewOrder.accept"));
  const dialog = await dialogOpened();
  expect(dialog.innerText).toMatch(/Tiramisu.*: The menu has changed/);
  dialog.querySelector<HTMLElement>("[type=submit]")!.click();
  await expect.poll(() => dialog.isConnected).toBe(false);
  await choose("asap");
  await expect.poll(() => done).toEqual(["CheckoutSuccess", "order 8"]);
});

test("the time that a customer was promised holds when their order is changed, unless staff want another", async () => {
  const status = { tag: "Accepted", deliveryTime: UTCTime("2025-03-05T12:20Z") } as const;
  const confirmation = { ...decided.confirmation!, status };
  const order: OrderInfo = { ...unbilled, confirmation, fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined } };
  const { done, leave } = open(change, { order });
  await expect.poll(() => lines(".delivery-zone")).toEqual(["Order delivery time: 13:20 Change"]);
  pressId("NewOrder.accept");
  await expect.poll(() => done).toEqual(["CheckoutSuccess", "order 8"]);
  leave();
  const { clock, menus } = open(change, { order });
  await soon(() => pressId("NewOrder.changeTime"));
  menus.write(new Map([[sampleRestaurantId, { ...usualMenu, promotions: new SortedMap(PromotionId) }]]));
  await clock.pass(1000); // the screen is built anew
  pressId("NewOrder.accept");
  await choose("asap");
});

test("a phone that shows all dishes goes on doing so when the menu changes", async () => {
  const { clock, menus } = open(takeaway, { isTablet: false });
  pressId("NewOrder.menu.allProducts");
  menus.write(new Map([[sampleRestaurantId, { ...usualMenu, promotions: new SortedMap(PromotionId) }]]));
  await clock.pass(1000); // the screen is built anew
  expect(texts(".tilesmenu__products .tilesgrid__tile")).not.toEqual([]);
});

test("nobody is asked twice about a dish that can't be had that way", async () => {
  const { clock } = open(takeaway, { dish: drinks.beer });
  expect(lines(".mdc-dialog li")).toEqual(["Piwo pszeniczne 0,5 l"]);
  const dialog = await dialogOpened();
  clock.advance(60_000);
  expect(dialog.isConnected).toBe(true);
  byId("UnavailableInChosenFulfillmentMethod.undo").click();
  await noDialog();
  clock.advance(60_000);
  expect(document.querySelector("[role=dialog]")).toBeNull();
});

test("a terminal that has just woken up takes orders for now", async () => {
  const { sleep } = open(takeaway);
  sleep(2 * 3_600_000);
  pressId("NewOrder.accept");
  await dialogOpened();
  expect(lines(".fulfillment-time-dialog [role=button]")[0]).toBe("5 min. (15:05)");
});
