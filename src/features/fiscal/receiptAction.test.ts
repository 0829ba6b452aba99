import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { faultTexts, noFaults } from "../../../sim/printers/device.ts";
import type { Faults } from "../../../sim/printers/device.ts";
import { startElzabPrinter } from "../../../sim/printers/elzab.ts";
import { startEscPosPrinter } from "../../../sim/printers/escPosPrinters.ts";
import type { FiscalDeviceName } from "../../../sim/printers/fiscalMemory.ts";
import { startFiscalRegister } from "../../../sim/printers/fiscalRegister.ts";
import { FiscalWorks } from "../../../sim/printers/fiscalWorks.ts";
import { startNovitusPrinter } from "../../../sim/printers/novitus.ts";
import { startPosnetPrinter } from "../../../sim/printers/posnet.ts";
import { pizzas, sampleRestaurantId } from "../../../sim/sampleIds.ts";
import { createWorld } from "../../../sim/seed.ts";
import { changeOrder, invalidateOrder } from "../../../sim/subjects/orders.ts";
import { placeOrder } from "../../../sim/subjects/placeOrder.ts";
import { newToken } from "../../../sim/tokens.ts";
import {
  closeHost,
  closeWindow,
  fetchFromRegister,
  fiscalConnectionTo,
  inTime,
  inWindow,
  newWindow,
  openBackend,
  openHost,
  outside,
  passTime,
} from "../../../sim/windows.fixture.ts";
import type { Backend } from "../../backend/backend.ts";
import type { Day } from "../../core/day.ts";
import { hostTimer } from "../../core/timer.ts";
import { nowUTCTime } from "../../core/utcTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { memoryTexts } from "../../device/sharedTexts.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { StaffId, VatId } from "../../model/ids.ts";
import { toOrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import { defaultStyle, textLines } from "../../model/printing/printCommand.ts";
import { testPrinter } from "../../model/printing/testPrinter.fixture.ts";
import type { FiscalPrinterConnection } from "../../printers/makes.ts";
import { failureOf } from "../../printers/outcome.ts";
import type { FiscalTaskError } from "../../printers/outcome.ts";
import { printNonFiscal, runOnDevice } from "../../printers/runOnDevice.ts";
import { newOwedWork, openOwedWork } from "../../stores/owedWork.ts";
import type { Message } from "../../ui/messageBox.ts";
import { clearOpenFiscalAction, loadFiscalParts, receiptFiscalAction } from "./fiscalActions.ts";
import type { FiscalAction } from "./fiscalActions.ts";
import { currentReceipt } from "./orderReceipt.ts";
import type { PrintableReceipt } from "./receiptAction.ts";
import { resumeReceipts } from "./resumeReceipts.ts";

const second = 1000;
const world = createWorld({ now: nowUTCTime });
const backend = openBackend(world, newToken(world, world.staff.all()[0]!));
beforeAll(async () => {
  const start = [startPosnetPrinter, startElzabPrinter, startNovitusPrinter, startFiscalRegister];
  await Promise.all([startEscPosPrinter(world, "kitchen"), ...start.map((device) => device(world))]);
  await loadFiscalParts();
});
afterAll(() => Promise.all([...world.hardware.devices.values()].map((device) => device.close())));
beforeEach(() => {
  for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  openHost();
});
afterEach(closeHost);

const deviceOf = (name: FiscalDeviceName | "kitchen") => world.hardware.devices.get(name)!;
const newOrder = (): OrderInfo =>
  placeOrder(world, {
    restaurantId: sampleRestaurantId,
    fulfillment: "Takeaway",
    dishes: [{ dish: [pizzas.margherita] }],
  });

let count = 0;
/** Its windows share what is stored. */
const newTerminal = () => ({ name: `terminal ${++count}`, texts: memoryTexts() });
type Terminal = ReturnType<typeof newTerminal>;
interface Around {
  readonly terminal?: Terminal;
  readonly backend?: Backend;
}
/** An order's receipt in a window of its own. `press` presses the button and gives what staff see. */
function receiptOf(
  name: FiscalDeviceName,
  order: OrderInfo,
  changes: Partial<PrintableReceipt> = {},
  { backend: server = backend, terminal = newTerminal() }: Around = {},
) {
  const window = newWindow(terminal.name);
  const updateReceiptInfo = vi.fn<PrintableReceipt["updateReceiptInfo"]>();
  const onSuccess = vi.fn<PrintableReceipt["onSuccess"]>();
  const messages: string[] = [];
  const owedWork = newOwedWork({ texts: terminal.texts, stored: new Map(), now: nowUTCTime });
  const env = {
    backend: server,
    timer: hostTimer,
    now: nowUTCTime,
    openMessageBox: ({ message }: Message) => void messages.push(message),
    owedWork,
  };
  const action = receiptFiscalAction(env, {
    mOrderId: toOrderCompoundId(order),
    mkReceipt: (mode, stored = order) => currentReceipt("VatB", stored, mode),
    receiptType: { tag: "Paper" },
    reprint: false,
    openCashDrawer: true,
    updateReceiptInfo,
    onSuccess,
    ...changes,
  });
  const info = { tag: "VoucherNetworkPrinter", host: "127.0.0.1", charactersPerLine: 48 } as const;
  const kitchen = testPrinter(1, { info: { ...info, port: deviceOf("kitchen").port } });
  const device = { bluetooth: idleDevice.bluetooth, fetch: fetchFromRegister(world) };
  const registerEnv = { device, lookupPrinter: () => constDyn(kitchen) };
  const run = ({ tasks }: FiscalAction): Promise<FiscalTaskError | undefined> =>
    inWindow(window, async () => {
      const { signal } = new AbortController();
      try {
        await runOnDevice(registerEnv, fiscalConnectionTo(world, name), await tasks(), () => {}, signal);
        return undefined;
      } catch (error) {
        return failureOf(error);
      }
    });
  const start = () => run(action);
  return {
    start,
    press: () => inTime(start()),
    clearOpen: () => inTime(run(clearOpenFiscalAction(env))),
    /** Staff have seen the receipt. */
    confirm: (question: FiscalTaskError | undefined) => inWindow(window, question!.otherwise!.choose),
    close: () => closeWindow(window),
    messages,
    updateReceiptInfo,
    onSuccess,
    owedReceipts: owedWork.receipts,
  };
}

const printed = (name: FiscalDeviceName, { id }: OrderInfo) =>
  world.paper[name].flatMap((one) =>
    one.tag === "Receipt" && !one.isCancelled && one.footer.includes(`Korvane ${id}`) ? one : [],
  );
const known = ({ id }: OrderInfo) => world.orders.get(id)?.receiptInfo;
const works = (name: FiscalDeviceName): FiscalWorks => new FiscalWorks(world, name);

const [noAnswer, refused, unclear] = [
  "Connection error",
  "Printer does not respond",
  "The receipt may have been printed",
];
const unclearInApp = /^The receipt may have been printed\W+Look for the receipt in the WKF app/;
const already = /already been printed/;
const elsewhere = /^Another terminal is printing/;
type Row = readonly [FiscalDeviceName, Partial<Faults>, seen: readonly (string | RegExp)[]];
const rows: readonly Row[] = [
  ["posnet", {}, []],
  ["posnet", { late: 5 * second }, [noAnswer]],
  ["posnet", { noPaper: true }, [noAnswer]],
  ["posnet", { receiptOpen: true }, [refused]],
  ["posnet", { noDrawer: true }, []],
  ["posnet", { silent: "strns" }, [noAnswer]],
  ["posnet", { breakAfter: 150 }, [noAnswer]],
  ["posnet", { refuse: { command: "trline", code: 2000 } }, [refused]],
  ["posnet", { silent: "trline" }, [noAnswer]],
  ["posnet", { refuse: { command: "trend", code: 2805 } }, [refused]],
  ["posnet", { silent: "trend" }, [noAnswer]],
  ["posnet", { silent: "trftrend" }, []],
  ["posnet", { garbled: "trftrend" }, []],
  ["posnet", { slow: "trline" }, [noAnswer]],
  ["posnet", { slow: "trend" }, [noAnswer]],
  ["posnet", { slow: "trftrend" }, [unclear]],
  ["elzab", {}, []],
  ["elzab", { late: 5 * second }, [noAnswer]],
  ["elzab", { noPaper: true }, ["Printer error"]],
  ["elzab", { receiptOpen: true }, ["Receipt or invoice is open"]],
  ["elzab", { silent: "LOR" }, [noAnswer]],
  ["elzab", { refuse: { command: "LIT", code: 435 } }, ["Incorrect receipt sent to the printer"]],
  ["elzab", { refuse: { command: "LCL", code: 465 } }, ["Total inconsistent with provided"]],
  ["elzab", { refuse: { command: "LCL", code: 711 } }, [unclear]],
  ["elzab", { refuse: { command: "LCL", code: 713 } }, [unclear]],
  ["elzab", { silent: "LCL" }, []],
  ["elzab", { garbled: "LCL" }, []],
  ["elzab", { slow: "LIT" }, [noAnswer]],
  ["elzab", { slow: "LCL" }, [unclear]],
  ["novitus", {}, []],
  ["novitus", { late: 5 * second }, [noAnswer]],
  ["novitus", { receiptOpen: true }, [refused]],
  ["novitus", { noPaper: true }, [refused]],
  ["novitus", { refuse: { command: "paragon", code: 1 } }, [unclear]],
  ["novitus", { breakAfter: 300 }, [unclear]],
  ["novitus", { silent: "paragon" }, [unclear]],
  ["novitus", { garbled: "paragon" }, [unclear]],
  ["fiscalRegister", {}, []],
  ["fiscalRegister", { late: 20 * second }, [/^Error: Could not connect to WKF app: Connection error$/]],
  ["fiscalRegister", { offline: true }, []],
  ["fiscalRegister", { cancelled: true }, [/Receipt was cancelled/]],
  ["fiscalRegister", { status: 500, times: 2 }, [unclearInApp]],
  ["fiscalRegister", { breakAfter: 100 }, [unclearInApp]],
  ["fiscalRegister", { garbled: "print" }, [unclearInApp]],
];
test.each(rows.map((row) => [row[0], faultTexts({ ...noFaults, ...row[1] }).join(", ") || "works", ...row] as const))(
  "%s %s: one receipt, which the backend knows, and a true word to staff",
  async (name, _, _name, faults, expected) => {
    await deviceOf(name).setFaults({ times: 1, ...faults });
    const order = newOrder();
    const before = world.paper[name].length;
    const { confirm, press, onSuccess, updateReceiptInfo, owedReceipts } = receiptOf(name, order);
    const seen: string[] = [];
    let isConfirmed = false;
    for (let failure = await press(); failure && seen.length < 5; failure = await press()) {
      seen.push(`${failure.title}: ${failure.message}`);
      await deviceOf(name).setFaults({});
      if (name === "elzab") works(name).cancelReceipt(); // only by hand, at the printer
      isConfirmed = failure.otherwise !== undefined && printed(name, order).length > 0;
      if (isConfirmed) confirm(failure);
    }
    expect(seen).toEqual(expected.map((text) => expect.stringMatching(text) as string));
    const [receipt, ...others] = printed(name, order);
    expect(others).toEqual([]);
    const number = isConfirmed ? undefined : receipt!.receiptNumber;
    await passTime(second);
    expect(known(order)).toMatchObject({ preparedOnly: false, number, total: order.total });
    expect(updateReceiptInfo.mock.calls).toEqual([[known(order)]]);
    expect(onSuccess.mock.calls).toEqual([[number]]);
    expect(owedReceipts.all()).toEqual([]);
    const drawers = world.paper[name].slice(before).filter(({ tag }) => tag === "Drawer");
    expect(drawers).toHaveLength(name === "fiscalRegister" || faults.noDrawer ? 0 : 1);
  },
);

test.each<readonly [FiscalDeviceName, Partial<Faults>]>([
  ["posnet", { refuse: { command: "scnt", code: 50 } }],
  ["elzab", { garbled: "SER" }],
  ["fiscalRegister", { withoutPieces: true }],
])("a failure after the receipt of %s is told, but brings no second one", async (name, faults) => {
  await deviceOf(name).setFaults(faults);
  const order = newOrder();
  const { press, onSuccess } = receiptOf(name, order);
  expect((await press())?.error).not.toMatch(already);
  await deviceOf(name).setFaults({});
  expect((await press())?.error).toMatch(already);
  expect(printed(name, order)).toHaveLength(1);
  await passTime(second);
  expect(known(order)?.preparedOnly).toBe(false);
  expect(onSuccess).toHaveBeenCalledOnce();
});

test("a receipt that the register has issued is brought to paper as soon as its printer works", async () => {
  await deviceOf("kitchen").setFaults({ late: 60 * second });
  const order = newOrder();
  const { press } = receiptOf("fiscalRegister", order);
  expect((await press())?.title).toBe(noAnswer);
  await deviceOf("kitchen").setFaults({});
  expect(await press()).toBeUndefined();
  expect(printed("fiscalRegister", order)).toHaveLength(1);
  const tickets = world.paper.kitchen.filter(({ text }) => text.includes(`Korvane ${order.id}`));
  expect(tickets).toHaveLength(1);
});

test("a printer that vanishes while it prints is asked again, before anything is printed again", async () => {
  await deviceOf("posnet").setFaults({ silent: "trftrend", times: 1 });
  const order = newOrder();
  const { confirm, press, start } = receiptOf("posnet", order);
  const running = start();
  await passTime(second);
  expect(printed("posnet", order)).toHaveLength(1);
  await deviceOf("posnet").setFaults({ off: true });
  expect((await inTime(running))?.title).toBe(unclear);
  await deviceOf("posnet").setFaults({});
  const question = await press(); // somebody has tried again without looking
  expect([question?.title, printed("posnet", order).length]).toEqual([unclear, 1]);
  confirm(question);
  expect(await press()).toBeUndefined();
  await passTime(second);
  expect(known(order)?.preparedOnly).toBe(false);
});

test("a sale without an order is unknown to the backend, and has one receipt too", async () => {
  const order = newOrder();
  const { confirm, press, onSuccess } = receiptOf("novitus", order, { mOrderId: undefined });
  await deviceOf("novitus").setFaults({ silent: "paragon", times: 1 });
  confirm(await press());
  expect(await press()).toBeUndefined();
  expect((await press())?.error).toMatch(already);
  expect(printed("novitus", order)).toHaveLength(1);
  expect(onSuccess.mock.calls).toEqual([[undefined]]);
  expect(known(order)).toBeUndefined();
});

test("each try prints the order as the backend has it by then, and a cancelled or invoiced one gets no receipt", async () => {
  await deviceOf("posnet").setFaults({ refuse: { command: "trline", code: 2000 }, times: 2 });
  const order = newOrder();
  const { press } = receiptOf("posnet", order);
  expect((await press())?.title).toBe(refused);
  const originator = { tag: "RestaurantStaff", contents: StaffId(5) } as const;
  invalidateOrder(world, order, { originator, message: "Closed" });
  expect((await press())?.message).toBe("The order has already been cancelled.");
  const invoiceInfo = { issueDate: "2025-03-10" as Day, number: "FV 1" };
  changeOrder(world, order.id, { invalidation: undefined, invoiceInfo });
  expect((await press())?.message).toBe("The order has an invoice already, so it gets no receipt.");
  const [[line]] = order.items as [[OrderInfo["items"][number][number]]];
  changeOrder(world, order.id, { invoiceInfo: undefined, items: [[line]], total: line.total });
  expect((await press())?.title).toBe(refused);
  expect(await press()).toBeUndefined();
  await passTime(second);
  expect(line.total).not.toBe(order.total);
  expect([printed("posnet", order).map(({ total }) => total), known(order)?.total]).toEqual([[line.total], line.total]);
});

type SetAnswer = ReturnType<Backend["setOrderReceiptInfo"]>;
/** Calls that tell of a receipt fare like that, every other time. */
function badBackend(happen: (call: () => SetAnswer) => SetAnswer): Backend {
  let calls = 0;
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = (request, running) => {
    const call = (): SetAnswer => backend.setOrderReceiptInfo(request, running);
    return ++calls % 2 === 1 ? happen(call) : call();
  };
  return { ...backend, setOrderReceiptInfo };
}
test.each<readonly [string, (call: () => SetAnswer) => SetAnswer]>([
  ["get lost", (call) => call().then(() => ({ ok: false, error: "NetworkError" }))],
  ["never come", (call) => call().then(() => new Promise<never>(() => {}))],
  ["belong to a call that the browser has repeated", (call) => call().then(call)],
  ["say that nothing has got there", async () => ({ ok: false, error: "NetworkError" })],
])("answers of the backend that %s are no reason to doubt", async (_, happen) => {
  const order = newOrder();
  const { messages, press, updateReceiptInfo } = receiptOf("posnet", order, {}, { backend: badBackend(happen) });
  expect(await press()).toBeUndefined();
  await passTime(60 * second);
  expect(printed("posnet", order)).toHaveLength(1);
  expect([messages, updateReceiptInfo.mock.calls]).toEqual([[], [[known(order)]]]);
});

test("as long as nobody can tell whether an order has its receipt, none is printed", async () => {
  const order = newOrder();
  expect(await receiptOf("elzab", order).press()).toBeUndefined();
  let calls = 0;
  const getOrderDetails: Backend["getOrderDetails"] = async (request, running) =>
    ++calls === 1 ? { ok: false, error: "NetworkError" } : backend.getOrderDetails(request, running);
  const { press } = receiptOf("posnet", order, { reprint: true }, { backend: { ...backend, getOrderDetails } });
  expect((await press())?.message).toBe("Receipt print verification with the server failed.");
  expect((await press())?.message).toMatch(already);
  expect(printed("posnet", order)).toEqual([]);
});

test.each<readonly [string, (info: ReceiptInfo) => ReceiptInfo | undefined]>([
  ["shows it only later", () => undefined],
  ["notes a time of its own", (info) => ({ ...info, printedAt: (info.printedAt + 7 * second) as UTCTime })],
  ["keeps only what it must", ({ printedAt, preparedOnly }) => ({ printedAt, preparedOnly }) as ReceiptInfo],
])("a receipt that the backend has taken comes out, also after a jam, though it %s", async (_, shown) => {
  const order = newOrder();
  const getOrderDetails: Backend["getOrderDetails"] = async (request, running) => {
    const answer = await backend.getOrderDetails(request, running);
    if (!answer.ok) return answer;
    const { receiptInfo, ...rest } = answer.value.order;
    return { ok: true, value: { order: { ...rest, receiptInfo: receiptInfo && shown(receiptInfo) } } };
  };
  const { press } = receiptOf("posnet", order, {}, { backend: { ...backend, getOrderDetails } });
  await deviceOf("posnet").setFaults({ refuse: { command: "trline", code: 2000 }, times: 1 });
  expect((await press())?.title).toBe(refused);
  expect(await press()).toBeUndefined();
  expect(printed("posnet", order)).toHaveLength(1);
});

test("an order has its receipt though the backend doesn't show the order", async () => {
  const order = newOrder();
  const getOrderDetails: Backend["getOrderDetails"] = async () => ({ ok: false, error: "down" });
  expect(await receiptOf("posnet", order, {}, { backend: { ...backend, getOrderDetails } }).press()).toBeUndefined();
  expect(printed("posnet", order)).toHaveLength(1);
});

test("while the backend can't be told of a receipt, the printer prints the next ones", async () => {
  const order = newOrder();
  let isAway = true;
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = (request, running) =>
    isAway && !request.receiptInfo?.preparedOnly
      ? outside(() => ({ ok: false, error: "Unreachable" }), 10 * second)
      : backend.setOrderReceiptInfo(request, running);
  const around = { backend: { ...backend, setOrderReceiptInfo }, terminal: newTerminal() };
  const begun = nowUTCTime();
  expect(await receiptOf("posnet", order, {}, around).press()).toBeUndefined();
  expect(await receiptOf("posnet", newOrder()).press()).toBeUndefined();
  expect(await receiptOf("posnet", newOrder(), { mOrderId: undefined }).press()).toBeUndefined();
  expect([nowUTCTime() - begun < 2 * second, known(order)?.preparedOnly]).toEqual([true, true]);
  expect((await receiptOf("posnet", order, {}, around).press())?.message).toMatch(already);
  isAway = false;
  await passTime(30 * second);
  expect(known(order)?.preparedOnly).toBe(false);
});

test("while the connection stands, the next number is the receipt's own; after a break it may be another terminal's", async () => {
  const printer = deviceOf("posnet");
  await printer.setFaults({ silent: "trftrend", times: 1 });
  const order = newOrder();
  expect(await receiptOf("posnet", order).press()).toBeUndefined();
  await passTime(second);
  expect(known(order)?.number).toBe(printed("posnet", order)[0]!.receiptNumber);

  const lost = newOrder();
  const { press, start } = receiptOf("posnet", lost);
  await printer.setFaults({ silent: "trend", times: 1 });
  const running = start();
  await passTime(second);
  await printer.setFaults({ off: true });
  works("posnet").cancelReceipt(); // it forgets what was open
  expect((await inTime(running))?.title).toBe(unclear);
  await printer.setFaults({});
  expect(await receiptOf("posnet", newOrder()).press()).toBeUndefined();
  expect((await press())?.title).toBe(unclear);
  expect(printed("posnet", lost)).toEqual([]);
  expect(await press()).toBeUndefined(); // staff have looked
  expect(printed("posnet", lost)).toHaveLength(1);
});

test.each<Partial<Faults>>([
  { silent: "trline", times: 1 },
  { silent: "trend", times: 1 },
  { garbled: "scnt", silent: "trline", times: 2 }, // nobody knows the number before
])("a receipt that is cut short leaves neither an obstacle nor a doubt: %j", async (faults) => {
  await deviceOf("posnet").setFaults(faults);
  const order = newOrder();
  const { press } = receiptOf("posnet", order);
  expect((await press())?.title).toBe(noAnswer);
  expect(await receiptOf("posnet", newOrder()).press()).toBeUndefined();
  expect(await press()).toBeUndefined();
  expect(printed("posnet", order)).toHaveLength(1);
});

/** The program is closed in the middle of a receipt. */
async function closeWithin(order: OrderInfo, terminal: Terminal): Promise<void> {
  await deviceOf("posnet").setFaults({ silent: "trline", times: 1 });
  const { close, start } = receiptOf("posnet", order, {}, { terminal });
  void start();
  await passTime(second);
  close();
}

test("a receipt that a closed window has left open is cleared by the terminal's next one or next start, but nobody else's", async () => {
  const terminal = newTerminal();
  await closeWithin(newOrder(), terminal);
  expect((await receiptOf("posnet", newOrder()).press())?.error).toBe("The printer is printing another receipt");
  expect(await receiptOf("posnet", newOrder(), {}, { terminal }).press()).toBeUndefined();

  await closeWithin(newOrder(), terminal);
  await receiptOf("posnet", newOrder()).clearOpen();
  expect(works("posnet").receipt).toBeDefined();
  await receiptOf("posnet", newOrder(), {}, { terminal }).clearOpen();
  expect(works("posnet").receipt).toBeUndefined();

  works("posnet").openReceipt();
  const next = receiptOf("posnet", newOrder(), {}, { terminal });
  expect((await next.press())?.error).toBe("The printer is printing another receipt");
  works("posnet").cancelReceipt();
  expect(await next.press()).toBeUndefined();
});

test("an order whose VAT id the printer would refuse isn't reserved, so that staff can correct it", async () => {
  const order = { ...newOrder(), vatId: VatId("676-249-99") };
  const failure = await receiptOf("posnet", order).press();
  expect(failure?.message).toBe("VAT ID should consist of 10 digits");
  expect(known(order)).toBeUndefined();
});

test("who waits three minutes for another terminal, as the message says, gets the receipt, and that one none", async () => {
  const order = newOrder();
  const [here, there] = [receiptOf("posnet", order), receiptOf("elzab", order)];
  await deviceOf("posnet").setFaults({ refuse: { command: "trline", code: 2000 }, times: 1 });
  expect((await here.press())?.title).toBe(refused);
  expect((await there.press())?.error).toContain("in three minutes");
  expect((await there.press())?.error).toContain("in three minutes"); // knowing of it isn't enough
  await passTime(200 * second);
  expect(await there.press()).toBeUndefined();
  expect((await here.press())?.message).toMatch(already);
  expect([printed("posnet", order), printed("elzab", order)].map(({ length }) => length)).toEqual([0, 1]);
});

test("another terminal takes over what was announced only once that can't be printing any more, and staff have looked", async () => {
  const order = newOrder();
  const first = receiptOf("novitus", order);
  await deviceOf("novitus").setFaults({ silent: "paragon" });
  const running = first.start();
  await passTime(second);
  const messageAt = async (reprint: boolean) => (await receiptOf("posnet", order, { reprint }).press())?.message;
  expect([await messageAt(false), await messageAt(true)]).toEqual([
    expect.stringMatching(elsewhere),
    expect.stringMatching(elsewhere),
  ]);
  await inTime(running);
  await passTime(200 * second);
  expect(await messageAt(false)).toMatch(elsewhere);
  await deviceOf("novitus").setFaults({});
  first.close();
  expect(await messageAt(true)).toBeUndefined();
});

test("a second window asks before it prints again, and so does the first one after that", async () => {
  const [order, terminal] = [newOrder(), newTerminal()];
  const [first, other] = [1, 2].map(() => receiptOf("novitus", order, { reprint: true }, { terminal }));
  await deviceOf("novitus").setFaults({ refuse: { command: "paragon", code: 1 }, times: 2 });
  expect((await first!.press())?.title).toBe(unclear);
  expect((await other!.press())?.title).toBe(unclear);
  expect((await other!.press())?.title).toBe(unclear); // it has tried again, since staff wanted it
  const question = await first!.press();
  expect([question?.title, printed("novitus", order)]).toEqual([unclear, []]);
  expect(await first!.press()).toBeUndefined();
  expect((await other!.press())?.message).toMatch(already);
  expect(printed("novitus", order)).toHaveLength(1);
});

/** A backend that keeps whole seconds only. */
const coarse = (happen = (call: () => SetAnswer): SetAnswer => call()): Backend => ({
  ...backend,
  setOrderReceiptInfo({ receiptInfo: info, ...request }, running) {
    const receiptInfo = info && { ...info, printedAt: (info.printedAt - (info.printedAt % second)) as UTCTime };
    return happen(() => backend.setOrderReceiptInfo({ ...request, receiptInfo }, running));
  },
});
test.each([
  ["a fine", backend],
  ["a coarse", coarse()],
])("of two terminals that begin at the same moment one prints, with %s clock at the backend", async (_, server) => {
  const order = newOrder();
  await passTime(100);
  const [first, other] = [1, 2].map(() => receiptOf("posnet", order, {}, { backend: server }));
  const outcomes = await inTime(Promise.all([first!.start(), other!.start()]));
  expect(outcomes.filter((failure) => failure === undefined)).toHaveLength(1);
  expect(printed("posnet", order)).toHaveLength(1);
});

test("where whole seconds can't tell whose receipt was announced, none is printed; one's own can be tried again", async () => {
  const order = newOrder();
  await passTime(100);
  const repeated = coarse((call) => call().then(call));
  expect((await receiptOf("posnet", order, {}, { backend: repeated }).press())?.message).toMatch(elsewhere);
  await deviceOf("posnet").setFaults({ refuse: { command: "trline", code: 2000 }, times: 1 });
  const { press } = receiptOf("posnet", newOrder(), {}, { backend: coarse() });
  expect((await press())?.title).toBe(refused);
  expect(await press()).toBeUndefined();
});

test("two terminals that have both printed hear of it", async () => {
  const order = newOrder();
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = (request, running) => {
    const { receiptInfo } = request;
    const other = receiptInfo && { ...receiptInfo, number: "7" };
    if (receiptInfo?.preparedOnly === false) changeOrder(world, order.id, { receiptInfo: other });
    return backend.setOrderReceiptInfo(request, running);
  };
  const { messages, press } = receiptOf("posnet", order, {}, { backend: { ...backend, setOrderReceiptInfo } });
  expect(await press()).toBeUndefined();
  await passTime(second);
  expect(messages).toEqual([expect.stringMatching(/has been printed twice. Cancel receipt/)]);
  expect((await press())?.error).toMatch(already);
  expect(printed("posnet", order)).toHaveLength(1);
});

/** The program starts anew, with what the terminal has stored. Gives the message boxes that it shows. */
async function restart({ name, texts }: Terminal, { getOrderDetails }: Pick<Backend, "getOrderDetails"> = backend) {
  const shown: Message[] = [];
  const openMessageBox = (message: Message): void => void shown.push(message);
  const window = newWindow(name);
  await inWindow(window, async () => {
    const owedWork = await openOwedWork(texts, nowUTCTime);
    resumeReceipts({
      backend: { ...backend, getOrderDetails },
      now: nowUTCTime,
      timer: hostTimer,
      owedWork,
      openMessageBox,
    });
  });
  await passTime(second);
  return { shown, answer: () => inWindow(window, shown[0]!.mAction!.action) };
}

test("a receipt that the backend hasn't heard of when the program closes is stored by the next start", async () => {
  const [order, terminal] = [newOrder(), newTerminal()];
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = async (request, running) =>
    request.receiptInfo?.preparedOnly
      ? backend.setOrderReceiptInfo(request, running)
      : { ok: false, error: "Unreachable" };
  const unheard = { ...backend, setOrderReceiptInfo };
  const { close, press } = receiptOf("elzab", order, {}, { terminal, backend: unheard });
  expect(await press()).toBeUndefined();
  await passTime(second);
  close();
  expect([known(order)?.preparedOnly, (await restart(terminal)).shown]).toEqual([true, []]);
  expect(known(order)).toMatchObject({ preparedOnly: false, number: works("elzab").lastNumber.toString() });
  expect(printed("elzab", order)).toHaveLength(1);
});

test("staff learn of a receipt that hadn't got far when the program closed", async () => {
  const [order, terminal] = [newOrder(), newTerminal()];
  await closeWithin(order, terminal);
  const told = { title: `Order ${order.id}`, message: expect.stringMatching(/try printing again/) as string };
  const offline: Backend["getOrderDetails"] = async () => ({ ok: false, error: "Unreachable" });
  expect((await restart(terminal, { getOrderDetails: offline })).shown).toEqual([]); // nobody can tell yet
  expect((await restart(terminal)).shown).toMatchObject([told]);
  changeOrder(world, order.id, { invoiceInfo: { issueDate: "2025-03-10" as Day, number: "FV 2" } });
  expect((await restart(terminal)).shown).toEqual([]);
});

test("staff are asked for a receipt that was to come out when the program closed, until they know", async () => {
  const [order, terminal] = [newOrder(), newTerminal()];
  await deviceOf("novitus").setFaults({ silent: "paragon", times: 1 });
  const { close, start } = receiptOf("novitus", order, {}, { terminal });
  void start();
  await passTime(5 * second);
  close();
  const question = expect.stringMatching(/^The receipt may have been printed\. Look at/) as string;
  const asked = [expect.objectContaining({ title: `Order ${order.id}`, message: question })];
  expect((await restart(terminal)).shown).toEqual(asked);
  expect((await receiptOf("novitus", order, { reprint: true }, { terminal }).press())?.title).toBe(unclear);

  const { answer, shown } = await restart(terminal);
  expect(shown).toEqual(asked);
  answer();
  await passTime(second);
  expect(known(order)?.preparedOnly).toBe(false);
  expect(printed("novitus", order)).toHaveLength(1);
  expect(await terminal.texts.all()).toEqual(new Map());
});

test("a question about a receipt that belongs to no order names none", async () => {
  const terminal = newTerminal();
  await deviceOf("novitus").setFaults({ silent: "paragon", times: 1 });
  const { close, press } = receiptOf("novitus", newOrder(), { mOrderId: undefined }, { terminal });
  await press();
  close();
  expect((await restart(terminal)).shown.map(({ title }) => title)).toEqual(["Receipt"]);
});

test("the next start, too, sends staff to the app of a register that prints nothing itself", async () => {
  const terminal = newTerminal();
  await deviceOf("fiscalRegister").setFaults({ garbled: "print", times: 1 });
  const { close, press } = receiptOf("fiscalRegister", newOrder(), {}, { terminal });
  await press();
  close();
  expect((await restart(terminal)).shown.map(({ message }) => message)).toEqual([expect.stringMatching(unclearInApp)]);
});

test("a ticket for the same printer waits until the receipt is out, and the other way round", async () => {
  const connection = fiscalConnectionTo(world, "novitus") as FiscalPrinterConnection;
  const terminal = newTerminal();
  const { signal } = new AbortController();
  const ticket = () =>
    inWindow(newWindow(terminal.name), () => printNonFiscal(connection, textLines(defaultStyle, "Stolik 4"), signal));
  const [first, other] = [newOrder(), newOrder()];
  const receipt = (order: OrderInfo) => receiptOf("novitus", order, {}, { terminal }).start();
  const outcomes = await inTime(Promise.all([receipt(first), ticket(), ticket(), receipt(other)]));
  expect(outcomes).toEqual([undefined, { ok: true }, { ok: true }, undefined]);
  expect([printed("novitus", first), printed("novitus", other)].map(({ length }) => length)).toEqual([1, 1]);
});
