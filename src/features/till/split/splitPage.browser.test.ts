import { expect, test } from "vitest";
import { entityId } from "../../../../sim/menuParts.ts";
import { lineOf } from "../../../../sim/orderLines.ts";
import { pizzas } from "../../../../sim/sampleIds.ts";
import { additiveSum, moneyFromNumber } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { unsafeDecode } from "../../../core/schema.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import type { StoredCartItem } from "../../../model/checkout/cartState.ts";
import type { SplitDineInOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { CheckoutError, CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import { OrderId, RestaurantId } from "../../../model/ids.ts";
import type { ItemInfo } from "../../../model/orders/item.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../../model/orders/wholeOrder.fixture.ts";
import { buildPage, byId, dialogOpened, find, lines, pressId, soon, wait } from "../../../ui/testPage.fixture.ts";
import { dishKey, usualMenu } from "../../cart/cart.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import { outgoing } from "../outbox/outgoing.fixture.ts";
import { ordered } from "./split.fixture.ts";
import { splitOrderPage } from "./splitPage.ts";

const restaurantId = RestaurantId(2);
const cartOf = (...items: readonly StoredCartItem[]) => ({
  couponCode: "TEA",
  extraDiscount: undefined,
  items,
  promotionalItems: [],
  restaurantId,
});
const draftOf = (...items: readonly StoredCartItem[]): OrderDraft =>
  withDraftItem(withDraftItem({ city: '"Oslo"' }, "userNote", "Window"), "cartState", cartOf(...items));

const line = (name: string, price: Money, quantity = 1): readonly ItemInfo[] => [
  lineOf(name, price, { description: { tag: "NoDescription" }, quantity }),
];
const totalOf = (items: OrderInfo["items"]): Money => additiveSum(items.flat().map(({ total }) => total));
/** What was typed in, as the order has it. */
const linesOf = (draft: OrderDraft | undefined): Partial<OrderInfo> => {
  const lineFor = ({ key, quantity }: StoredCartItem) =>
    key.tag === "CustomProduct" ? line(key.contents.name, key.contents.price, quantity) : [];
  const items = draft && readDraftItem(draft, "cartState")?.items.map(lineFor);
  return items ? { items, total: totalOf(items) } : {};
};

type Answer = Result<CheckoutResult<readonly OrderId[]>, string>;
const success: Answer = { ok: true, value: { tag: "CheckoutSuccess", errors: [], result: [OrderId(8)] } };

const answered = <T>(error: string | undefined, value: T): Result<T, string> =>
  error === undefined ? { ok: true, value } : { ok: false, error };

/** The backend holds a draft; `answer` tells what becomes of a split. */
function open(
  draft: OrderDraft | undefined,
  answer: (request: SplitDineInOrderRequest) => Answer = () => success,
  failures: { getOrderDetails?: string | undefined; getOrderDraft?: string | undefined } = {},
  changes: Partial<OrderInfo> = {},
) {
  const held = { draft };
  const done: unknown[] = [];
  /** All orders but this one. */
  const others = newRef<readonly OrderInfo[]>([]);
  const drafts = new Map<OrderId, OrderDraft>();
  const requests: SplitDineInOrderRequest[] = [];
  const location = { tag: "ServingLocation", areaId: 7, areaName: "Room", pointName: "1" };
  const placed = unsafeDecode(OrderInfo, {
    ...wholeOrder,
    currency: "PLN",
    discounts: [],
    fulfillmentMethod: { tag: "DineIn", location },
    hasOrderDraft: true,
    invalidation: null,
    invoiceInfo: null,
    receiptInfo: null,
    originV2: { tag: "Bar" },
    tip: null,
  });
  const order = { ...placed, ...changes };
  const menus = newRef<ReadonlyMap<RestaurantId, MenuDocument>>(new Map([[restaurantId, usualMenu]]));
  const stored = newRef<OrderInfo>(order);
  const live = newRef<OrderInfo | undefined>(undefined);
  const splitOff = ({ destination }: SplitDineInOrderRequest): void => {
    for (const part of destination) {
      const id = OrderId(order.id + 1 + drafts.size);
      drafts.set(id, part.draft);
      others.modify((before) => [...before, { ...order, id, restaurantId, shortId: undefined }]);
    }
  };
  const session = testSession({
    backend: {
      getOrderDetails: async () =>
        answered(failures.getOrderDetails, { order: { ...stored.read(), ...linesOf(held.draft), ...changes } }),
      getOrderDraft: async ({ orderId }) => answered(failures.getOrderDraft, drafts.get(orderId) ?? held.draft),
      async splitDineInOrderRequest(request) {
        requests.push(request);
        return answer(request);
      },
    },
    orderStore: { allOrders: others.dynamic, order: () => live.dynamic, syncNow: async () => {} },
    menuStore: { menusFull: menus.dynamic },
    networkError: (error) => done.push(error),
    openMessageBox: (message) => done.push(message),
    showMessage: (message) => done.push(message),
  });
  buildPage(() =>
    splitOrderPage({
      ...session,
      orderCompoundId: { orderId: OrderId(5), restaurantId },
      exit: (area) => done.push(`left for ${area}`),
      cancel: () => done.push("cancelled"),
    }),
  );
  return { done, held, live, menus, order, owedWork: session.owedWork, requests, splitOff, stored };
}
const cards = (): readonly string[] => lines(".split-receipt");
const splitButton = (): HTMLElement => byId("Order.splitOrder");
const split = (): void => splitButton().click();
async function moveTea(): Promise<void> {
  await soon(() => pressId("SourceOrder.1"));
  pressId("Move.DestinationOrder.0");
}

test("the bill is divided by touch, down to single pieces, and the parts add up to the whole", async () => {
  const { done, requests } = open(draftOf(ordered("Soup", 3), ordered("Tea", 2, "hot")));
  await expect
    .poll(cards)
    .toEqual(["Receipt Soup 3 pcs. 12,00 zł Tea 2 pcs. 6,00 zł Total 18,00 zł", "Receipt Total 0,00 zł"]);
  byId("SourceOrder.0").querySelector("button")!.click();
  expect(byId("SourceOrder.0").querySelector("input")!.checked).toBe(false);
  pressId("SourceOrder.0.1");
  expect(byId("SourceOrder.0").querySelector("input")).toMatchObject({ checked: true, indeterminate: true });
  pressId("SourceOrder.0");
  expect(document.querySelectorAll(".split-line--chosen")).toHaveLength(0);
  pressId("SourceOrder.0.1");
  pressId("Move.DestinationOrder.0");
  pressId("Order.addSubOrder");
  pressId("SourceOrder.1");
  pressId("Move.DestinationOrder.1");
  expect(cards()).toEqual([
    "Receipt Soup 2 pcs. 8,00 zł Total 8,00 zł",
    "Receipt Tea 2 pcs. 6,00 zł Total 6,00 zł",
    "Receipt Soup 1 pcs. 4,00 zł Total 4,00 zł",
  ]);
  pressId("Order.addSubOrder");
  split();
  expect(splitButton()).toHaveProperty("disabled", true);
  await expect.poll(() => done).toEqual(["left for 7"]);

  const [request] = requests;
  expect(request).toMatchObject({ orderId: 5, restaurantId: 2, userNote: "Window" });
  const parts = [request!.source, ...request!.destination];
  expect(parts.map(({ items }) => items.map(({ note, quantity }) => [quantity, note]))).toEqual([
    [[2, undefined]],
    [[2, "hot"]],
    [[1, undefined]],
  ]);
  expect(parts.map(({ draft }) => readDraftItem(draft, "cartState"))).toEqual(
    [ordered("Soup", 2), ordered("Tea", 2, "hot"), ordered("Soup")].map((item) => ({
      ...cartOf(item),
      couponCode: undefined,
    })),
  );
  expect(parts.map(({ draft }) => readDraftItem(draft, "city"))).toEqual(["Oslo", "Oslo", "Oslo"]);
});

test("an order isn't divided while its change is still being sent from here: its dishes would be there twice", async () => {
  const { done, order, owedWork, requests } = open(draftOf(ordered("Soup"), ordered("Tea")));
  const change = outgoing(null, { edited: { draft: undefined, orderInfo: { ...order, id: OrderId(5) } } });
  await owedWork.orders.inTurn("5", ({ write }) => write(change), new AbortController().signal);
  await moveTea();
  split();
  expect([done, requests]).toEqual([["Not sent yet. The order goes out by itself as soon as it can."], []]);
});

test("a receipt without dishes, on either side, or a refusal leaves everything as it was", async () => {
  const errors: readonly CheckoutError[] = [
    { tag: "TipsNotAllowed" },
    { tag: "NotInDeliveryArea" },
    { tag: "InvalidEmail" },
  ];
  const refusals = [errors, errors.slice(1, 2)].map(([first, ...others]): Answer => ({
    ok: true,
    value: { tag: "CheckoutFailure", errors: [], fatalError: [first!, ...others] },
  }));
  const { done } = open(
    draftOf(ordered("Soup"), ordered("Tea")),
    () => refusals.shift() ?? { ok: false, error: "Offline" },
  );
  const told = async (text: string): Promise<void> => {
    split();
    await expect.poll(() => done).toEqual([text]);
    expect(splitButton()).toHaveProperty("disabled", false);
    done.length = 0;
  };
  await soon(() => byId("SourceOrder.1"));
  await told("Add at least one non empty target order");
  await moveTea();
  await told("Tips are not allowed, Invalid email address");
  await told("Unknown error");
  await told("Offline");
  pressId("SourceOrder.0");
  pressId("Move.DestinationOrder.0");
  await told("Source order cannot be empty");
  expect(cards()).toEqual(["Receipt Total 0,00 zł", "Receipt Tea 1 pcs. 3,00 zł Soup 1 pcs. 4,00 zł Total 7,00 zł"]);
});

test("a split whose answer got lost isn't made again", async () => {
  const { done, held, requests } = open(draftOf(ordered("Soup"), ordered("Tea")), ({ source }) => {
    held.draft = source.draft;
    return { ok: false, error: "Offline" };
  });
  await moveTea();
  split();
  await expect.poll(() => done).toEqual(["left for 7"]);
  expect(requests).toHaveLength(1);
});

test("staff are told of each receipt that is there twice, since the browser has repeated the call", async () => {
  const { done, order, splitOff } = open(draftOf(ordered("Soup", 3)), (request) => {
    splitOff(request);
    splitOff(request);
    return success;
  });
  await soon(() => byId("SourceOrder.0").querySelector("button")!.click());
  pressId("Order.addSubOrder");
  for (const receipt of [0, 1]) {
    pressId("SourceOrder.0.1");
    pressId(`Move.DestinationOrder.${receipt}`);
    if (receipt === 0) byId("SourceOrder.0").querySelector("button")!.click();
  }
  split();
  await expect.poll(() => done).toHaveLength(3);
  const told = (number: number) => expect.objectContaining({ title: expect.stringContaining(`${order.id + number}`) });
  expect(done).toEqual(expect.arrayContaining(["left for 7", told(1), told(2)]));
});

test("staff are told of a receipt from a failed attempt that has arrived only with the next one", async () => {
  let failed: SplitDineInOrderRequest | undefined;
  const { done, order, splitOff } = open(draftOf(ordered("Soup", 2), ordered("Tea")), (request) => {
    if (!failed) {
      failed = request;
      return { ok: false, error: "Offline" };
    }
    splitOff(failed);
    splitOff(request);
    return success;
  });
  await moveTea();
  split();
  await expect.poll(() => done).toEqual(["Offline"]);
  byId("SourceOrder.0").querySelector("button")!.click();
  pressId("SourceOrder.0.1");
  pressId("Move.DestinationOrder.0");
  split();
  await expect.poll(() => done).toHaveLength(3);
  const told = expect.objectContaining({ title: expect.stringContaining(`${order.id + 1}`) });
  expect(done).toEqual(expect.arrayContaining(["left for 7", told]));
});

test("what a colleague has added to the order meanwhile isn't lost", async () => {
  const { done, held, requests } = open(draftOf(ordered("Soup"), ordered("Tea")));
  await moveTea();
  held.draft = draftOf(ordered("Cake"), ordered("Soup"), ordered("Tea"));
  split();
  const told = "Somebody has changed this order. Divide it again.";
  await expect.poll(() => done).toEqual([told]);
  expect(cards()[0]).toBe("Receipt Cake 1 pcs. 4,00 zł Soup 1 pcs. 4,00 zł Tea 1 pcs. 3,00 zł Total 11,00 zł");
  await moveTea();
  split();
  await expect.poll(() => done).toEqual([told, "left for 7"]);
  expect(requests[0]!.source.items).toHaveLength(2);
});

test("the note that a colleague has written meanwhile is on every receipt", async () => {
  const { done, held, requests } = open(draftOf(ordered("Soup"), ordered("Tea")));
  await moveTea();
  held.draft = withDraftItem(held.draft!, "userNote", "No nuts");
  split();
  await expect.poll(() => done).toEqual(["left for 7"]);
  const { destination, source, userNote } = requests[0]!;
  const notes = [source, ...destination].map(({ draft }) => readDraftItem(draft, "userNote"));
  expect([userNote, ...notes]).toEqual(["No nuts", "No nuts", "No nuts"]);
});

test("guests don't get receipts over another sum than their bill before staff have read so", async () => {
  const { done, requests } = open(
    draftOf(ordered("Soup"), ordered("Tea")),
    undefined,
    {},
    { discounts: [{ name: "Friend", description: "", value: moneyFromNumber(1) }], total: moneyFromNumber(6) },
  );
  await moveTea();
  split();
  expect((await dialogOpened()).innerText).toContain("The receipts come to 7,00 zł in all, and the order to 6,00 zł");
  pressId("Order.splitOtherSum.cancel");
  await expect.poll(() => document.querySelector(".mdc-dialog")).toBeNull();
  expect([splitButton().hasAttribute("disabled"), requests]).toEqual([false, []]);
  split();
  await dialogOpened();
  pressId("Order.splitOtherSum.accept");
  await expect.poll(() => done).toEqual(["left for 7"]);
});

type Menus = ReadonlyMap<RestaurantId, MenuDocument>;
test.each<[string, (menus: Ref<Menus>, withDish: Menus, without: Menus) => Promise<void>]>([
  [
    "has left the menu is on its receipt as it was ordered, also where the menu comes late",
    async (menus, _, without) => {
      menus.write(new Map());
      await wait(50);
      menus.write(without);
      await moveTea();
    },
  ],
  [
    "leaves the menu while the bill is being divided stays on the receipt where staff have put it",
    async (menus, withDish, without) => {
      menus.write(withDish);
      await moveTea();
      menus.write(without);
    },
  ],
])("a dish that %s", async (_, divide) => {
  const { catalogue } = usualMenu;
  const gone = entityId(9000, 1);
  const products = new Map([...catalogue.products, [gone, catalogue.products.get(pizzas.salami)!]]);
  const before = { ...usualMenu, catalogue: { ...catalogue, products } };
  const items = [line("Soup", moneyFromNumber(4)), line("Salami", moneyFromNumber(30))];
  const draft = draftOf(ordered("Soup"), { ...ordered("Salami"), key: dishKey(before.catalogue, gone) });
  const { done, menus, requests } = open(draft, undefined, {}, { items, total: totalOf(items) });
  await divide(menus, new Map([[restaurantId, before]]), menus.read());
  expect(cards()[1]).toBe("Receipt Salami 1 pcs. 30,00 zł Total 30,00 zł");
  split();
  await expect.poll(() => done).toEqual(["left for 7"]);
  const typedIn = { name: "Salami", price: moneyFromNumber(30), vatRate: undefined };
  expect(requests[0]!.destination[0].items[0]!.productKey).toEqual({ tag: "CustomProduct", contents: typedIn });
});

test("where the till has kept nothing, the order can only be left", async () => {
  const { done, requests } = open(undefined);
  await expect.poll(cards).toHaveLength(2);
  split();
  expect(splitButton()).toHaveProperty("disabled", true);
  pressId("Order.splitCancel");
  expect([done, requests]).toEqual([["cancelled"], []]);
});

test.each([
  ["order", "getOrderDetails"],
  ["cart", "getOrderDraft"],
] as const)("when its %s can't be loaded the page says so, and tries again", async (_, call) => {
  const failures: Partial<Record<typeof call, string>> = { [call]: "Offline" };
  open(draftOf(ordered("Soup"), ordered("Tea")), undefined, failures);
  await expect.poll(() => find("main h2").innerText).toBe("Data loading failed.");
  expect(splitButton()).toHaveProperty("disabled", true);
  delete failures[call];
  find("main button").click();
  await moveTea();
  expect(splitButton()).toHaveProperty("disabled", false);
});

test("what has been billed before isn't divided, whatever address leads there", async () => {
  const { receiptInfo } = unsafeDecode(OrderInfo, wholeOrder);
  open(draftOf(ordered("Soup"), ordered("Tea")), undefined, {}, { receiptInfo });
  await expect.poll(() => find("main h2").innerText).toBe("Cannot edit order");
  expect(cards()).toEqual([]);
});

test("what a colleague has billed meanwhile isn't divided any more", async () => {
  const { done, live, order, requests, stored } = open(draftOf(ordered("Soup"), ordered("Tea")));
  await moveTea();
  const { invoiceInfo, receiptInfo } = unsafeDecode(OrderInfo, wholeOrder);
  const told = "Cannot edit order";
  for (const bill of [{ receiptInfo }, { invoiceInfo }]) {
    live.write({ ...order, ...bill });
    split();
  }
  expect(done).toEqual([told, told]);
  live.write(order);
  stored.write({ ...order, receiptInfo }); // the live data lag behind
  split();
  await expect.poll(() => done).toEqual([told, told, told]);
  expect(requests).toEqual([]);
});
