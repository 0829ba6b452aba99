import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { NodeSocket } from "../../../sim/hosts/nodeSocket.ts";
import { logIn } from "../../../sim/logIn.ts";
import { faultTexts, noFaults } from "../../../sim/printers/device.ts";
import type { Device, Faults } from "../../../sim/printers/device.ts";
import { startElzabPrinter } from "../../../sim/printers/elzab.ts";
import { startEscPosPrinter } from "../../../sim/printers/escPosPrinters.ts";
import type { FiscalDeviceName } from "../../../sim/printers/fiscalMemory.ts";
import { registerAccount, startFiscalRegister } from "../../../sim/printers/fiscalRegister.ts";
import { FiscalWorks } from "../../../sim/printers/fiscalWorks.ts";
import { startNovitusPrinter } from "../../../sim/printers/novitus.ts";
import { startPosnetPrinter } from "../../../sim/printers/posnet.ts";
import { pizzas, sampleRestaurantId } from "../../../sim/sampleIds.ts";
import { startSimulator } from "../../../sim/startSimulator.ts";
import type { RunningSimulator } from "../../../sim/startSimulator.ts";
import { changeOrder } from "../../../sim/subjects/orders.ts";
import { placeOrder } from "../../../sim/subjects/placeOrder.ts";
import type { Backend } from "../../backend/backend.ts";
import { hostTimer } from "../../core/timer.ts";
import { addMilliseconds, nowUTCTime } from "../../core/utcTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { hostGlobals } from "../../device/hostGlobals.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { memoryTexts } from "../../device/sharedTexts.ts";
import type { SharedTexts } from "../../device/sharedTexts.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { PrinterId, VatId } from "../../model/ids.ts";
import { toOrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { defaultStyle, textLines } from "../../model/printing/printCommand.ts";
import type { Printer } from "../../model/printing/printer.ts";
import { testPrinter } from "../../model/printing/testPrinter.fixture.ts";
import type { FiscalPrinterConnection } from "../../printers/makes.ts";
import { failureOf } from "../../printers/outcome.ts";
import type { FiscalTaskError } from "../../printers/outcome.ts";
import { printNonFiscal, runOnDevice } from "../../printers/runOnDevice.ts";
import { fetchNatively } from "../../printers/simulatedPrinter.fixture.ts";
import { newOwedWork, openOwedWork } from "../../stores/owedWork.ts";
import type { Message } from "../../ui/messageBox.ts";
import { receiptFiscalAction } from "./fiscalActions.ts";
import { receiptOfOrder } from "./orderReceipt.ts";
import type { PrintableReceipt } from "./receiptAction.ts";
import { reserveReceiptOnServer } from "./receiptOnServer.ts";
import { resumeReceipts } from "./resumeReceipts.ts";

const { signal } = new AbortController();
let simulator: RunningSimulator;
let backend: Backend;
const devices = new Map<FiscalDeviceName | "kitchen", Device>();
beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  simulator = await startSimulator();
  const { world } = simulator;
  devices.set("kitchen", await startEscPosPrinter(world, "kitchen"));
  devices.set("posnet", await startPosnetPrinter(world));
  devices.set("elzab", await startElzabPrinter(world));
  devices.set("novitus", await startNovitusPrinter(world, 0, 10));
  devices.set("fiscalRegister", await startFiscalRegister(world));
  backend = await logIn(simulator.url, "1001");
});
afterAll(async () => {
  await Promise.all([...devices.values()].map((device) => device.close()));
  await simulator.close();
});
beforeEach(() => {
  for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  hostGlobals.Socket = NodeSocket;
  // Nobody waits long for an answer, but for the one that comes after a printout.
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) =>
    inTime(ms > 15_000 ? 700 : ms >= 3000 ? 250 : ms, task),
  );
});
afterEach(() => {
  vi.restoreAllMocks();
  delete hostGlobals.Socket;
});

function connectionTo(name: FiscalDeviceName): FiscalConnection {
  const address = { host: "127.0.0.1", port: devices.get(name)!.port };
  if (name === "fiscalRegister") {
    const nonFiscalPrinter = { tag: "ManagedEscPosPrinterRef", contents: PrinterId(1) } as const;
    return { tag: "WKF", ...address, nonFiscalPrinter, auth: { ...registerAccount, vendorDeviceId: "t1" } };
  }
  const tag = ({ posnet: "POSNET", elzab: "ElZab", novitus: "Novitus" } as const)[name];
  return { tag, ...address, cashDrawerEnabled: true };
}
const kitchen = (): Printer => {
  const info = { tag: "VoucherNetworkPrinter", host: "127.0.0.1", charactersPerLine: 48 } as const;
  return testPrinter(1, { info: { ...info, port: devices.get("kitchen")!.port } });
};

const newOrder = (): OrderInfo =>
  placeOrder(simulator.world, {
    restaurantId: sampleRestaurantId,
    fulfillment: "Takeaway",
    dishes: [{ dish: [pizzas.margherita] }],
  });

type SetAnswer = ReturnType<Backend["setOrderReceiptInfo"]>;
interface Around {
  readonly texts?: SharedTexts;
  readonly backend?: Backend;
}
/** A terminal's receipt of an order. Each call of `run` is a press of the button; it gives what staff see. */
function receiptOf(
  name: FiscalDeviceName,
  order: OrderInfo,
  changes: Partial<PrintableReceipt> = {},
  { texts = memoryTexts(), backend: server = backend }: Around = {},
) {
  const receipt = receiptOfOrder("VatB", order);
  if (!receipt.ok) throw new Error(receipt.error.join(","));
  const updateReceiptInfo = vi.fn<PrintableReceipt["updateReceiptInfo"]>();
  const onSuccess = vi.fn<PrintableReceipt["onSuccess"]>();
  const owedWork = newOwedWork({ texts, stored: new Map(), now: nowUTCTime });
  const action = receiptFiscalAction(
    { backend: server, timer: hostTimer, now: nowUTCTime, openMessageBox() {}, owedWork },
    {
      mOrderId: toOrderCompoundId(order),
      mkReceipt: receipt.value,
      receiptType: { tag: "Paper" },
      reprint: false,
      openCashDrawer: true,
      updateReceiptInfo,
      onSuccess,
      ...changes,
    },
  );
  const device = { bluetooth: idleDevice.bluetooth, fetch: fetchNatively };
  const env = { device, lookupPrinter: () => constDyn(kitchen()) };
  async function run(until = signal): Promise<FiscalTaskError | undefined> {
    try {
      await runOnDevice(env, connectionTo(name), await action.tasks(), () => {}, until);
      return undefined;
    } catch (error) {
      return failureOf(error);
    }
  }
  return { run, updateReceiptInfo, onSuccess, owedReceipts: owedWork.receipts };
}

const printed = (name: FiscalDeviceName, { id }: OrderInfo) =>
  simulator.world.paper[name].filter(
    (one) => one.tag === "Receipt" && !one.isCancelled && one.footer.includes(`Korvane ${id}`),
  );

const works = (name: FiscalDeviceName): FiscalWorks => new FiscalWorks(simulator.world, name);

const [noAnswer, refused, unclear] = [
  "Connection error",
  "Printer does not respond",
  "The receipt may have been printed",
];
const already = /already been printed/;
type Row = readonly [FiscalDeviceName, Partial<Faults>, seen: readonly (string | RegExp)[]];
const rows: readonly Row[] = [
  ["posnet", {}, []],
  ["posnet", { off: true }, [noAnswer]],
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
  ["elzab", {}, []],
  ["elzab", { off: true }, [noAnswer]],
  ["elzab", { noPaper: true }, ["Printer error"]],
  ["elzab", { receiptOpen: true }, ["Receipt or invoice is open"]],
  ["elzab", { silent: "LOR" }, [noAnswer]],
  ["elzab", { refuse: { command: "LIT", code: 435 } }, ["Incorrect receipt sent to the printer"]],
  ["elzab", { refuse: { command: "LCL", code: 465 } }, ["Total inconsistent with provided"]],
  ["elzab", { silent: "LCL" }, []],
  ["elzab", { garbled: "LCL" }, []],
  ["novitus", {}, []],
  ["novitus", { off: true }, [noAnswer]],
  ["novitus", { receiptOpen: true }, [refused]],
  ["novitus", { noPaper: true }, [refused]],
  ["novitus", { refuse: { command: "paragon", code: 1 } }, [unclear]],
  ["novitus", { breakAfter: 300 }, [unclear]],
  ["novitus", { silent: "paragon" }, [unclear]],
  ["novitus", { garbled: "paragon" }, [unclear]],
  ["fiscalRegister", {}, []],
  ["fiscalRegister", { off: true }, [/^Error: Could not connect to WKF app/]],
  ["fiscalRegister", { late: 400 }, [/^Error: Could not connect to WKF app: Connection error$/]],
  ["fiscalRegister", { offline: true }, []],
  ["fiscalRegister", { cancelled: true }, [/Receipt was cancelled/]],
  ["fiscalRegister", { status: 500, times: 2 }, [unclear]],
  ["fiscalRegister", { breakAfter: 100 }, [unclear]],
  ["fiscalRegister", { garbled: "print" }, [unclear]],
];
test.each(rows.map((row) => [row[0], faultTexts({ ...noFaults, ...row[1] }).join(", ") || "works", ...row] as const))(
  "%s %s: one receipt, which the backend knows, and a true word to staff",
  async (name, _, _name, faults, expected) => {
    const device = devices.get(name)!;
    const { world } = simulator;
    await device.setFaults({ times: 1, ...faults });
    const order = newOrder();
    const before = world.paper[name].length;
    const { run, onSuccess, updateReceiptInfo, owedReceipts } = receiptOf(name, order);
    const seen: string[] = [];
    let isConfirmed = false;
    for (let failure = await run(); failure && seen.length < 5; failure = await run()) {
      seen.push(`${failure.title}: ${failure.message}`);
      await device.setFaults({});
      if (name === "elzab") works(name).cancelReceipt(); // only by hand, at the printer
      isConfirmed = failure.otherwise !== undefined && printed(name, order).length > 0;
      if (isConfirmed) failure.otherwise!.choose();
    }
    expect(seen).toEqual(expected.map((text) => expect.stringMatching(text) as string));
    const [receipt, ...others] = printed(name, order);
    expect(others).toEqual([]);
    const number = isConfirmed ? undefined : (receipt as { readonly receiptNumber: string }).receiptNumber;
    const stored = world.orders.get(order.id)?.receiptInfo;
    expect(stored).toMatchObject({ preparedOnly: false, number, total: order.total });
    expect(updateReceiptInfo.mock.calls).toEqual([[stored]]);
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
  await devices.get(name)!.setFaults(faults);
  const order = newOrder();
  const { run, onSuccess } = receiptOf(name, order);
  expect((await run())?.error).not.toMatch(already);
  await devices.get(name)!.setFaults({});
  expect((await run())?.error).toMatch(already);
  expect(printed(name, order)).toHaveLength(1);
  expect(simulator.world.orders.get(order.id)?.receiptInfo?.preparedOnly).toBe(false);
  expect(onSuccess).toHaveBeenCalledOnce();
});

test("a receipt that the register has issued is brought to paper as soon as its printer works", async () => {
  await devices.get("kitchen")!.setFaults({ off: true });
  const order = newOrder();
  const { run } = receiptOf("fiscalRegister", order);
  expect((await run())?.title).toBe(noAnswer);
  await devices.get("kitchen")!.setFaults({});
  expect(await run()).toBeUndefined();
  expect(printed("fiscalRegister", order)).toHaveLength(1);
  const tickets = simulator.world.paper.kitchen.filter(({ text }) => text.includes(`Korvane ${order.id}`));
  expect(tickets).toHaveLength(1);
});

test("a printer that vanishes while it prints is asked again, before anything is printed again", async () => {
  const device = devices.get("posnet")!;
  await device.setFaults({ silent: "trftrend", times: 1 });
  const order = newOrder();
  const { run } = receiptOf("posnet", order);
  const running = run();
  await expect.poll(() => printed("posnet", order)).toHaveLength(1);
  await device.setFaults({ off: true });
  expect((await running)?.title).toBe(unclear);
  await device.setFaults({});
  const question = await run(); // somebody has tried again without looking
  expect([question?.title, printed("posnet", order).length]).toEqual([unclear, 1]);
  question!.otherwise!.choose();
  expect(await run()).toBeUndefined();
  expect(simulator.world.orders.get(order.id)?.receiptInfo?.preparedOnly).toBe(false);
});

test("a sale without an order is unknown to the backend, and has one receipt too", async () => {
  const order = newOrder();
  const { run, onSuccess } = receiptOf("novitus", order, { mOrderId: undefined });
  await devices.get("novitus")!.setFaults({ silent: "paragon", times: 1 });
  (await run())?.otherwise?.choose();
  expect(await run()).toBeUndefined();
  expect((await run())?.error).toMatch(already);
  expect(printed("novitus", order)).toHaveLength(1);
  expect(onSuccess.mock.calls).toEqual([[undefined]]);
  expect(simulator.world.orders.get(order.id)?.receiptInfo).toBeUndefined();
});

test.each<readonly [string, string | undefined, (call: () => SetAnswer) => SetAnswer]>([
  [
    "get lost",
    "Receipt print verification with the server failed.",
    (call) => call().then(() => ({ ok: false, error: "NetworkError" })),
  ],
  [
    "never come",
    "Receipt print verification with the server failed.",
    (call) => call().then(() => new Promise<never>(() => {})),
  ],
  ["belong to a call that the browser has repeated", undefined, (call) => call().then(call)],
])("answers of the backend that %s are no reason to doubt", async (_, seen, happen) => {
  const order = newOrder();
  let calls = 0;
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = (request, running) => {
    const call = (): SetAnswer => backend.setOrderReceiptInfo(request, running);
    return ++calls % 2 === 1 ? happen(call) : call();
  };
  const { run, updateReceiptInfo } = receiptOf("posnet", order, {}, { backend: { ...backend, setOrderReceiptInfo } });
  expect((await run())?.message).toBe(seen);
  if (seen !== undefined) await run();
  expect(printed("posnet", order)).toHaveLength(1);
  expect(updateReceiptInfo.mock.calls).toEqual([[simulator.world.orders.get(order.id)?.receiptInfo]]);
});

/** One that doesn't answer at first when it is asked for an order. */
function busyBackend(changes: Partial<Backend> = {}): Backend {
  let calls = 0;
  const getOrderDetails: Backend["getOrderDetails"] = async (request, running) =>
    ++calls === 1 ? { ok: false, error: "NetworkError" } : backend.getOrderDetails(request, running);
  return { ...backend, getOrderDetails, ...changes };
}

test("as long as nobody can tell whether an order has its receipt, none is printed", async () => {
  const order = newOrder();
  expect(await receiptOf("elzab", order).run()).toBeUndefined();
  const { run } = receiptOf("posnet", order, { reprint: true }, { backend: busyBackend() });
  expect((await run())?.message).toBe("Receipt print verification with the server failed.");
  expect((await run())?.message).toMatch(already);
  expect(printed("posnet", order)).toEqual([]);
});

test("as long as nobody can tell whose receipt the backend has, none is said to be the second", async () => {
  const order = newOrder();
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = async (request, running) => {
    const answer = await backend.setOrderReceiptInfo(request, running);
    return request.receiptInfo?.preparedOnly ? answer : backend.setOrderReceiptInfo(request, running); // repeated
  };
  const { run, updateReceiptInfo } = receiptOf("posnet", order, {}, { backend: busyBackend({ setOrderReceiptInfo }) });
  expect(await run()).toBeUndefined();
  expect(updateReceiptInfo).toHaveBeenCalledOnce();
});

test.each<readonly [string, Partial<Faults>, failure: string | undefined]>([
  ["was refused", { refuse: { command: "trend", code: 2805 } }, refused],
  ["came out unheard", { silent: "trftrend" }, undefined],
])(
  "a receipt that %s isn't taken for that of a terminal which has waited for the printer",
  async (_, faults, title) => {
    await devices.get("posnet")!.setFaults({ ...faults, times: 1 });
    const [here, there] = [newOrder(), newOrder()];
    const outcomes = await Promise.all([here, there].map((order) => receiptOf("posnet", order).run()));
    expect(outcomes.map((failure) => failure?.title)).toEqual([title, undefined]);
    const stored = simulator.world.orders.get(here.id)?.receiptInfo;
    expect(stored).toMatchObject({ preparedOnly: title !== undefined, number: undefined });
  },
);

test.each(["trline", "trend"])("a receipt cut short at %s leaves neither an obstacle nor a doubt", async (silent) => {
  await devices.get("posnet")!.setFaults({ silent, times: 1 });
  const order = newOrder();
  const { run, owedReceipts } = receiptOf("posnet", order);
  expect((await run())?.title).toBe(noAnswer);
  expect(owedReceipts.all()).toEqual([]);
  expect(await receiptOf("posnet", newOrder()).run()).toBeUndefined();
  expect(await run()).toBeUndefined();
  expect(printed("posnet", order)).toHaveLength(1);
});

test("a receipt that somebody else has open isn't cancelled by who tries again", async () => {
  const device = devices.get("posnet")!;
  await device.setFaults({ refuse: { command: "trline", code: 2000 }, times: 1 });
  const { run } = receiptOf("posnet", newOrder());
  expect((await run())?.title).toBe(refused);
  await device.setFaults({ receiptOpen: true });
  expect((await run())?.error).toBe("The printer is printing another receipt");
  await device.setFaults({});
  expect(await run()).toBeUndefined();
});

test("an order whose VAT id the printer would refuse isn't reserved, so that staff can correct it", async () => {
  const order = { ...newOrder(), vatId: VatId("676-249-99") };
  const failure = await receiptOf("posnet", order).run();
  expect(failure?.message).toBe("VAT ID should consist of 10 digits");
  expect(simulator.world.orders.get(order.id)?.receiptInfo).toBeUndefined();
});

test("an order that got its receipt at another terminal meanwhile gets none here", async () => {
  const order = newOrder();
  const [here, there] = [receiptOf("posnet", order), receiptOf("elzab", order, { reprint: true })];
  await devices.get("posnet")!.setFaults({ refuse: { command: "trline", code: 2000 }, times: 1 });
  expect((await here.run())?.title).toBe(refused);
  expect(await there.run()).toBeUndefined();
  expect((await here.run())?.message).toMatch(already);
  expect(printed("posnet", order)).toEqual([]);
});

test("of two terminals that begin at the same moment, one prints", async () => {
  const order = toOrderCompoundId(newOrder());
  const begin = (printedAt: UTCTime) => {
    const none = { number: undefined, receiptType: undefined, total: undefined, url: undefined };
    const receiptInfo = { ...none, preparedOnly: true, printedAt, printerType: "POSNET" };
    return reserveReceiptOnServer(
      { backend, timer: hostTimer },
      { order, receiptInfo, retry: false, tried: [] },
      signal,
    );
  };
  const now = nowUTCTime();
  expect([await begin(now), await begin(addMilliseconds(now, 3))]).toEqual([undefined, "receipt.error.alreadyPrinted"]);
});

test("two terminals that have both printed hear of it", async () => {
  const order = newOrder();
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = (request, running) => {
    const { receiptInfo } = request;
    const other = receiptInfo && { ...receiptInfo, printerType: "ElZab" };
    if (receiptInfo?.preparedOnly === false) changeOrder(simulator.world, order.id, { receiptInfo: other });
    return backend.setOrderReceiptInfo(request, running);
  };
  const { run } = receiptOf("posnet", order, {}, { backend: { ...backend, setOrderReceiptInfo } });
  expect((await run())?.error).toMatch(/has been printed twice. Cancel receipt/);
  expect((await run())?.error).toMatch(already);
  expect(printed("posnet", order)).toHaveLength(1);
});

/** The program starts anew, with what it has stored. Gives the message boxes that it shows. */
async function restart(texts: SharedTexts): Promise<readonly Message[]> {
  const shown: Message[] = [];
  resumeReceipts({
    backend,
    timer: hostTimer,
    owedWork: await openOwedWork(texts, nowUTCTime),
    openMessageBox: (message) => void shown.push(message),
  });
  return shown;
}

test("a receipt that the backend hasn't heard of when the program closes is stored by the next start", async () => {
  const [order, texts, closing] = [newOrder(), memoryTexts(), new AbortController()];
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = async (request, running) =>
    request.receiptInfo?.preparedOnly
      ? backend.setOrderReceiptInfo(request, running)
      : { ok: false, error: "Unreachable" };
  const { run, owedReceipts } = receiptOf("elzab", order, {}, { texts, backend: { ...backend, setOrderReceiptInfo } });
  const running = run(closing.signal);
  await expect.poll(() => owedReceipts.all().some(({ work }) => work.receiptInfo.number !== undefined)).toBe(true);
  closing.abort();
  await running;
  expect(await restart(texts)).toEqual([]);
  await expect
    .poll(() => simulator.world.orders.get(order.id)?.receiptInfo)
    .toMatchObject({ preparedOnly: false, number: works("elzab").lastNumber.toString() });
  expect(printed("elzab", order)).toHaveLength(1);
});

test("staff are asked for a receipt that was to come out when the program closed, until they know", async () => {
  const [order, texts, closing] = [newOrder(), memoryTexts(), new AbortController()];
  await devices.get("novitus")!.setFaults({ silent: "paragon", times: 1 });
  const running = receiptOf("novitus", order, {}, { texts }).run(closing.signal);
  await expect.poll(() => printed("novitus", order)).toHaveLength(1);
  closing.abort();
  await running;
  const question = expect.stringMatching(/^The receipt may have been printed\. Look at/) as string;
  const asked = [expect.objectContaining({ title: `Order ${order.id}`, message: question })];
  const unanswered = await restart(texts);
  await expect.poll(() => unanswered).toEqual(asked);
  const again = receiptOf("novitus", order, { reprint: true }, { texts });
  expect((await again.run())?.title).toBe(unclear);

  const answered = await restart(texts);
  await expect.poll(() => answered).toEqual(asked);
  answered[0]!.mAction!.action();
  await expect.poll(() => simulator.world.orders.get(order.id)?.receiptInfo?.preparedOnly).toBe(false);
  expect(printed("novitus", order)).toHaveLength(1);
  await expect.poll(() => texts.all()).toEqual(new Map());
});

test("a ticket for the same printer waits until the receipt is out, and the other way round", async () => {
  await devices.get("novitus")!.close();
  devices.set("novitus", await startNovitusPrinter(simulator.world, 0, 400)); // longer than a ticket waits for an answer
  const connection = connectionTo("novitus") as FiscalPrinterConnection;
  const ticket = () => printNonFiscal(connection, textLines(defaultStyle, "Stolik 4"), signal);
  const [first, second] = [newOrder(), newOrder()];
  const outcomes = await Promise.all([
    receiptOf("novitus", first).run(),
    ticket(),
    ticket(),
    receiptOf("novitus", second).run(),
  ]);
  expect(outcomes).toEqual([undefined, { ok: true }, { ok: true }, undefined]);
  expect([printed("novitus", first), printed("novitus", second)].map(({ length }) => length)).toEqual([1, 1]);
});
