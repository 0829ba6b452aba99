import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dayOf } from "../src/core/day.ts";
import { runCleanupScope } from "../src/core/environment.ts";
import type { Money } from "../src/core/money.ts";
import { standIn } from "../src/core/standIn.fixture.ts";
import { memoryStorage } from "../src/core/storage.ts";
import { hostTimer } from "../src/core/timer.ts";
import { replaceReport } from "../src/core/uncaught.ts";
import { nowUTCTime } from "../src/core/utcTime.ts";
import type { UTCTime } from "../src/core/utcTime.ts";
import { idleDevice } from "../src/device/mobileDevice.ts";
import { memoryTexts } from "../src/device/sharedTexts.ts";
import { loadFiscalParts, receiptFiscalAction } from "../src/features/fiscal/fiscalActions.ts";
import { runOnDevice } from "../src/printers/runOnDevice.ts";
import { loadFiscalizationSettings } from "../src/features/fiscal/fiscalSettings.ts";
import { currentReceipt } from "../src/features/fiscal/orderReceipt.ts";
import { failureOf } from "../src/printers/outcome.ts";
import type { FiscalTaskError } from "../src/printers/outcome.ts";
import { resumeReceipts } from "../src/features/fiscal/resumeReceipts.ts";
import { resumeInvoices } from "../src/features/invoices/owedInvoices.ts";
import { submitInvoice } from "../src/features/invoices/submitInvoice.ts";
import type { InvoiceEntry } from "../src/features/invoices/submitInvoice.ts";
import { orderAnswer } from "../src/features/orders/details/confirmation.ts";
import { orderWithFallback } from "../src/stores/orderById.ts";
import type { OrderPage } from "../src/features/orders/details/orderPageEnv.ts";
import { orderCancellation } from "../src/features/orders/details/invalidation.ts";
import * as rules from "../src/features/orders/details/orderRules.ts";
import { printOwed } from "../src/features/orders/details/owedPrinting.ts";
import { loadPrintoutParts } from "../src/features/printing/printoutParts.ts";
import { jobsBeingPrinted } from "../src/features/printing/printers/printJobListener.ts";
import { newPrintService } from "../src/features/printing/service/newPrintService.ts";
import { testSession } from "../src/features/testSession.fixture.ts";
import { constDyn, onceJustDyn } from "../src/fennic/dynamic.ts";
import { neverEvent } from "../src/fennic/event.ts";
import { IntegrationId, OrderId, PrinterId } from "../src/model/ids.ts";
import { testCompany } from "../src/model/invoices/testInvoice.fixture.ts";
import { OrdersUpdate } from "../src/model/liveData.ts";
import { toOrderCompoundId } from "../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { isAwaitingConfirmation, isInvalidated } from "../src/model/orders/orderQuestions.ts";
import { newLiveQueryMonitor } from "../src/stores/liveDataMonitor.ts";
import type { LiveSource } from "../src/stores/liveStore.ts";
import { newOrderStore } from "../src/stores/orderStore.ts";
import { openOwedWork } from "../src/stores/owedWork.ts";
import type { Message } from "../src/ui/messageBox.ts";
import type { Faults } from "./printers/device.ts";
import { startElzabPrinter } from "./printers/elzab.ts";
import { startEscPosPrinter } from "./printers/escPosPrinters.ts";
import { startFiscalRegister } from "./printers/fiscalRegister.ts";
import { fiscalDeviceNames } from "./printers/fiscalMemory.ts";
import type { FiscalDeviceName } from "./printers/fiscalMemory.ts";
import { FiscalWorks, receiptSum } from "./printers/fiscalWorks.ts";
import { startNovitusPrinter } from "./printers/novitus.ts";
import { startPosnetPrinter } from "./printers/posnet.ts";
import { drinks, pizzas, sampleRestaurantId } from "./sampleIds.ts";
import { createWorld } from "./seed.ts";
import { answers, commands, live } from "./subjects.ts";
import { acceptedIn, decideOrder } from "./subjects/orders.ts";
import { placeOrder } from "./subjects/placeOrder.ts";
import { callerOfToken, newToken } from "./tokens.ts";
import {
  closeHost,
  closeWindow,
  endOf,
  fetchFromRegister,
  fiscalConnectionTo,
  openBackend,
  inWindow,
  newWindow,
  openHost,
  outside,
  passTime,
} from "./windows.fixture.ts";
import type { AppWindow } from "./windows.fixture.ts";
import { pick, staffInfoOf } from "./world.ts";
import type { World } from "./world.ts";

// A restaurant on a bad day: whatever can happen between its terminals, the backend and the printers does, by the dice of a seed.

const second = 1000;
const minute = 60 * second;
const pause = (ms: number): Promise<void> => new Promise((resolve) => void setTimeout(resolve, ms));

interface Terminal {
  readonly name: string;
  readonly token: string;
  readonly texts: ReturnType<typeof memoryTexts>;
  readonly storage: ReturnType<typeof memoryStorage>;
  readonly fiscal: FiscalDeviceName;
  readonly programs: Set<Program>;
  /** What its staff have read. */
  readonly told: string[];
}
const plugIn = async (to: World) => ({
  kitchen: await startEscPosPrinter(to, "kitchen"),
  bar: await startEscPosPrinter(to, "bar"),
  posnet: await startPosnetPrinter(to),
  elzab: await startElzabPrinter(to),
  novitus: await startNovitusPrinter(to),
  fiscalRegister: await startFiscalRegister(to),
});
let world: World;
let devices: Awaited<ReturnType<typeof plugIn>>;
let terminals: readonly Terminal[];
/** Nothing breaks any more. */
let isCalm: boolean;
const between = (least: number, most: number): number => least + Math.floor(world.random() * (most - least));
const falls = (chance: number): boolean => world.random() < chance;

// What surrounds a terminal

/** Calls and answers get lost, come late, or arrive twice. */
function throughNetwork(answer: () => Promise<Response>): Promise<Response> {
  const lose = (): never => {
    throw new TypeError("Failed to fetch");
  };
  if (isCalm || !falls(0.15)) return outside(answer, between(5, 60));
  const ways = [
    () => outside(lose),
    () => outside(() => answer().then(lose)),
    () => outside(answer, 20, between(second, 40 * second)),
    () => outside(answer, between(second, 10 * second)),
    () => outside(() => answer().then(answer)),
    () => outside(() => answer().then(() => pause(5 * minute).then(lose))),
  ];
  return pick(world, ways)();
}

function liveData(token: string): LiveSource {
  const events = { onConnectionClosed: neverEvent, onPause: neverEvent, onResume: neverEvent };
  const signals = { ...events, noInternet: constDyn(false) };
  return {
    monitorInit: () => newLiveQueryMonitor({ ...signals, currentTimeD: constDyn(nowUTCTime()) }),
    liveQueryClient: {
      subscribe(_, _onSubscribed, onUpdate) {
        let since: number | undefined;
        let last = Promise.resolve();
        async function bring(ms: number): Promise<void> {
          const orders = await outside(() => {
            const news = live.Orders!(callerOfToken(world, token)!, since);
            since = world.changes.count;
            return news && OrdersUpdate.encode(news);
          }, ms);
          if (orders) onUpdate(orders);
        }
        const syncNow = (): Promise<void> => (last = last.then(() => bring(20)));
        async function follow(): Promise<never> {
          for (;;) {
            const isSlow = !isCalm && falls(0.05);
            await (last = last.then(() => bring(isSlow ? between(0, 30 * second) : between(20, 500))));
          }
        }
        void follow();
        return { unsubscribe() {}, syncNow };
      },
    },
  };
}

const receiptsOf = (id: OrderId) =>
  fiscalDeviceNames.flatMap((name) =>
    world.paper[name].flatMap((one) =>
      one.tag === "Receipt" && !one.isCancelled && one.footer.includes(`Korvane ${id}`) ? one : [],
    ),
  );

/** The program, from its start on. */
async function startProgram(terminal: Terminal, window: AppWindow) {
  const { fiscal, storage, texts, token, told } = terminal;
  const staffInfo = staffInfoOf(world, callerOfToken(world, token)!.staff);
  /** Who reloads at once hasn't read it. */
  const tell = (text: string): void => void outside(() => {}, 0, 3 * second).then(() => told.push(text));
  function openMessageBox({ title = "", message, mAction }: Message): void {
    tell(`${title}: ${message}`);
    const isTrue = (): boolean => receiptsOf(OrderId(Number(/\d+$/.exec(title)?.[0]))).length > 0;
    void outside(isTrue, between(second, 30 * second)).then((isThere) => isThere && mAction?.action());
  }
  const backend = openBackend(world, token, throughNetwork);
  const owedWork = await openOwedWork(texts, nowUTCTime);
  const userStorage = { ...storage, onModification: () => () => {} };
  const device = { ...idleDevice, fetch: fetchFromRegister(world) };
  const menuStore = { menusFull: constDyn(new Map(world.menus.entries())), syncNow: async () => {} };
  return runCleanupScope(() => {
    const currentTimeD = constDyn(nowUTCTime());
    const orderStore = newOrderStore({ ...liveData(token), staffInfo, currentTimeD });
    const shared = { backend, device, menuStore, openMessageBox, orderStore, owedWork, timer: hostTimer, userStorage };
    const print = newPrintService({
      ...shared,
      staffInfo,
      servingLocationsStore: { servingLocations: constDyn(new Map()) },
      trackEvent: () => {},
      fiscalizationSettings: loadFiscalizationSettings(userStorage),
      showFailure: (text, titles) => tell([text, ...titles.map((title) => `(${title})`)].join(" ")),
    });
    const messages = { networkError: tell, showMessage: tell };
    const session = { ...testSession({ ...shared, ...messages, now: nowUTCTime, print }), staffInfo };
    resumeReceipts(session);
    printOwed(session);
    resumeInvoices(session);
    const registerEnv = { device, lookupPrinter: print.lookupPrinter };
    const runFiscal = (tasks: Parameters<typeof runOnDevice>[2], signal: AbortSignal) =>
      runOnDevice(registerEnv, fiscalConnectionTo(world, fiscal), tasks, () => {}, signal);
    return { terminal, window, session, runFiscal };
  })[0];
}
type Program = Awaited<ReturnType<typeof startProgram>>;

async function openWindow(terminal: Terminal): Promise<() => void> {
  const window = newWindow(terminal.name);
  window.held.add(() => jobsBeingPrinted.clear()); // else a page keeps them as long as it lives
  const program = await inWindow(window, () => startProgram(terminal, window));
  terminal.programs.add(program);
  return () => {
    terminal.programs.delete(program);
    closeWindow(window);
  };
}

// What staff do

/** Waits for what the window tells; nothing comes once it is closed. */
function hear<T>({ window }: Program, begin: (tell: (value: T) => void) => void): Promise<T | undefined> {
  return new Promise((resolve) => {
    if (!window.isOpen) return resolve(undefined);
    window.held.add(() => resolve(undefined));
    inWindow(window, () => begin(resolve));
  });
}

/** The order's page with what staff press there, once it has the order. */
async function openPage(program: Program, order: OrderInfo) {
  const { session, window } = program;
  const found = await hear<Pick<OrderPage, "order" | "reload">>(program, (tell) =>
    runCleanupScope(() => {
      const { answer, loadAgain } = orderWithFallback(session, toOrderCompoundId(order));
      const shown = answer.map((loaded) => (loaded?.ok ? loaded.value : undefined));
      onceJustDyn((now) => tell({ order: now, reload: loadAgain }), shown);
    }),
  );
  if (!found) return undefined;
  let end = (_isDone: boolean): void => {};
  const ending = { done: () => end(true), failed: () => end(false) };
  const page = standIn<OrderPage>("page", { ...session, ...found, isOpen: () => true, viewOrder() {} });
  const refuse = (text: string): void => {
    session.showMessage(text);
    end(false);
  };
  const { id: orderId, restaurantId } = order;
  const invoicing = { ...session, orderId, restaurantId, exit: ending.done, networkError: refuse, showMessage: refuse };
  const [calls, leave] = inWindow(window, () =>
    runCleanupScope(() => ({
      answer: orderAnswer(page, ending),
      cancellation: orderCancellation(page, ending),
      invoice: submitInvoice({ ...invoicing, mode: "CreateInvoice" }),
      correction: submitInvoice({ ...invoicing, mode: "EditInvoice" }),
    })),
  );
  return {
    ...calls,
    order: found.order,
    leave: () => window.isOpen && inWindow(window, leave),
    /** Whether it has come off. */
    press: (run: () => void) =>
      hear<boolean>(program, (tell) => {
        end = tell;
        run();
      }),
  };
}
type Page = NonNullable<Awaited<ReturnType<typeof openPage>>>;

const entryWith = (note: string, { terminal }: Program): InvoiceEntry => {
  const day = dayOf(nowUTCTime());
  // Two may bill the same order, for different guests.
  const buyer = { ...testCompany, nip: terminal.name === "manager" ? testCompany.nip : "5555555555" };
  return { buyer, invoiceServiceType: "ProductNames", issueDate: day, saleDate: day, dueDate: day, note };
};

/** Somebody sees to a device. What it has held back comes out; an Elzab's open receipt can only be cancelled there. */
async function mend(name: keyof typeof devices): Promise<void> {
  const onHold = devices[name].faults.refuse?.code;
  await devices[name].setFaults({});
  if (name !== "elzab") return;
  const works = new FiscalWorks(world, name);
  const open = works.receipt;
  if (onHold === 711 && open?.footer.length) {
    works.change((receipt) => ({ total: receiptSum(receipt) }));
    return void works.issueReceipt();
  }
  await pause(5 * second);
  if (works.receipt === open) works.cancelReceipt();
}

type Wish = (program: Program, page: Page) => Promise<boolean | undefined>;
/** What staff want of an order. Each is one try, and gives whether there is nothing left to do. */
const wishes = {
  async accept(_, { answer, order, press }) {
    if (!isAwaitingConfirmation(order.read())) return true;
    return press(() => answer.run({ tag: "AcceptIn", duration: pick(world, [15, 30, 45]) }));
  },
  async cancel(_, { cancellation, order, press }) {
    if (isInvalidated(order.read())) return true;
    if (!rules.canInvalidateOrder(order.read(), nowUTCTime())) return false;
    return press(() => cancellation.run({ reason: "Klient zrezygnował", waiterPin: undefined }));
  },
  async invoice(program, { invoice, order, press }) {
    const { invoiceInfo, receiptInfo } = order.read();
    if (isInvalidated(order.read()) || invoiceInfo) return true;
    if (!rules.canIssueInvoice(order.read(), program.session.staffInfo)) return receiptInfo !== undefined;
    const isDone = await press(() => invoice.run(entryWith("First version", program)));
    if (!isDone) unsure.add(order.read().id);
    return isDone;
  },
  async correction(program, { correction, order, press }) {
    const { id: orderId, invoiceInfo } = order.read();
    if (isInvalidated(order.read()) || !invoiceInfo) return true;
    const caller = callerOfToken(world, program.terminal.token)!;
    const { invoiceData } = await answers.getInvoiceCompanyData!({ orderId }, caller);
    if (invoiceData?.note === "Second version") return true;
    if (!rules.canEditInvoice(order.read(), program.session.staffInfo)) return false;
    return press(() => correction.run(entryWith("Second version", program)));
  },
  async receipt(program, { order }) {
    const { runFiscal, session, terminal, window } = program;
    const { id, invoiceInfo, receiptInfo } = order.read();
    if (isInvalidated(order.read()) || invoiceInfo || receiptInfo?.preparedOnly === false) return true;
    if (!rules.canPrintReceipt(order.read())) return false;
    if (receiptInfo && receiptsOf(id).length > 0) return true; // they are asked to look
    const action = receiptFiscalAction(session, {
      mOrderId: toOrderCompoundId(order.read()),
      mkReceipt: (mode, stored = order.read()) => currentReceipt(session.deliveryVatRate, stored, mode),
      receiptType: { tag: "Paper" },
      reprint: receiptInfo !== undefined,
      openCashDrawer: true,
      updateReceiptInfo: (known) => order.modify((now) => ({ ...now, receiptInfo: known })),
      onSuccess() {},
    });
    const run = async (signal: AbortSignal) => runFiscal(await action.tasks(), signal);
    for (;;) {
      const outcome = await hear<FiscalTaskError | "printed" | "busy">(program, (tell) => {
        const { printerLock } = session.print.legacyPrintSettings;
        void printerLock.tryRun(run, new AbortController().signal).then(
          (held) => tell(held ? "printed" : "busy"),
          (error: unknown) => tell(failureOf(error)),
        );
      });
      if (outcome === "printed") return true;
      if (!outcome) return false;
      await pause(between(second, 20 * second));
      if (outcome === "busy") continue;
      terminal.told.push(`Receipt ${id}: ${outcome.title}, ${outcome.message}, ${outcome.error}`);
      await mend(terminal.fiscal);
      const isThere = receiptsOf(id).length > 0;
      if (isThere && outcome.otherwise) inWindow(window, outcome.otherwise.choose);
      else if (isThere || falls(0.3)) return isThere; // they close the dialog, and perhaps come back later
    }
  },
} satisfies { readonly [name: string]: Wish };

/** Staff try until it is so, at whatever terminal they are. */
async function insist(name: keyof typeof wishes, order: OrderInfo, places = terminals): Promise<void> {
  await pause(between(0, 30 * second));
  for (;;) {
    const program = [...pick(world, places).programs].at(-1);
    const page = program && (await openPage(program, order));
    const isDone = page && (await wishes[name](program, page));
    page?.leave();
    if (isDone) return;
    await pause(between(second, 30 * second));
  }
}
const several = (name: keyof typeof wishes, order: OrderInfo): Promise<unknown> =>
  Promise.all(Array.from({ length: between(1, 3) }, () => insist(name, order)));

// The day

/** Orders whose invoice seemed to fail: staff look what has become of it. */
const unsure = new Set<OrderId>();
/** When an order has got another dish. */
const changes = new Map<OrderId, UTCTime>();

async function serve(order: OrderInfo): Promise<void> {
  if (falls(0.3)) {
    await pause(between(0, minute));
    const source = { tag: "APIIntegration", integration: IntegrationId(12) } as const;
    decideOrder(world, order, { status: acceptedIn(world, 45), source });
  } else await several("accept", order);
  const cancelling = falls(0.2) ? several("cancel", order) : undefined;
  if (falls(0.3)) {
    changes.set(order.id, nowUTCTime());
    commands["changeOrder"]!.run(world, { order: order.id, change: "add" });
  }
  if (falls(0.6)) await several("receipt", order);
  else {
    await several("invoice", order);
    if (falls(0.5)) await insist("correction", order);
  }
  await cancelling;
}

async function reloadNowAndThen(terminal: Terminal): Promise<void> {
  while (!isCalm) {
    const close = await openWindow(terminal);
    await pause(between(second, pick(world, [10, 60, 180]) * second));
    close();
    await pause(between(0, 10 * second));
  }
}

async function breakDevices(): Promise<void> {
  const answered = ["trinit", "trline", "trend", "trftrend", "scnt", "LOR", "LIT", "LCL", "SER", "paragon", "print"];
  while (!isCalm) {
    const name = pick(world, Object.keys(devices) as (keyof typeof devices)[]);
    const times = between(1, 3);
    const faults = pick<Partial<Faults>>(world, [
      { late: 10 * minute },
      { breakAfter: between(1, 1000), times },
      { silent: pick(world, answered), times },
      { garbled: pick(world, answered), times },
      { slow: pick(world, answered), times },
      { noPaper: true, times },
      { refuse: { command: "LCL", code: pick(world, [711, 713]) } },
    ]);
    await devices[name].setFaults(faults);
    await pause(between(0, minute));
    await mend(name);
  }
}

const newOrder = (): OrderInfo =>
  placeOrder(world, {
    restaurantId: sampleRestaurantId,
    fulfillment: "Takeaway",
    dishes: [{ dish: [pizzas.margherita] }, { dish: [drinks.cola] }],
  });

/** Plays a day, and gives what was wrong in the evening. */
async function play(seed: number): Promise<readonly string[]> {
  world = createWorld({ seed, now: nowUTCTime });
  for (const { id } of world.orders.all()) world.orders.delete(id);
  devices = await plugIn(world);
  changes.clear();
  unsure.clear();
  terminals = ["manager", "waiter", "dispatcher"].map((name) => {
    const member = world.staff.all().find((one) => one.name === name)!;
    if (name === "waiter") world.printers.update(PrinterId(2), () => ({ terminalId: member.info.terminalId }));
    return {
      name,
      token: newToken(world, member),
      texts: memoryTexts(),
      storage: memoryStorage(),
      fiscal: pick(world, fiscalDeviceNames),
      programs: new Set(),
      told: [],
    };
  });
  isCalm = true;
  const wrong: string[] = [];
  const stopReporting = replaceReport((error) => void wrong.push(String((error as Error).stack ?? error)));

  const firstWindows = terminals.map(openWindow);
  await passTime(2 * second);
  isCalm = false;
  for (const opened of firstWindows) (await opened)();
  for (const terminal of terminals) for (let i = between(1, 3); i > 0; i--) void reloadNowAndThen(terminal);
  void breakDevices();
  const orders = Array.from({ length: 6 }, newOrder);
  const isServed = endOf(Promise.all(orders.map(serve)));
  await passTime(10 * minute, isServed);
  isCalm = true;
  await passTime(4 * minute); // the last windows close
  for (const terminal of terminals) void openWindow(terminal);
  if (!(await passTime(20 * minute, isServed))) wrong.push("Somebody waits for ever");
  const probes = terminals.map((terminal) => {
    const order = decideOrder(world, newOrder(), { status: acceptedIn(world, 45), source: { tag: "PosBistro" } });
    return insist("receipt", order, [terminal]);
  });
  if (!(await passTime(5 * minute, endOf(Promise.all(probes))))) wrong.push("A printer is blocked");
  await passTime(minute);
  for (const order of orders) wrong.push(...complaints(order));
  for (const { name, texts } of terminals) {
    for (const [key, text] of await texts.all()) {
      const isTold = news().some((one) => one.includes(`Order ${/\d+$/.exec(key)?.[0]}: The receipt may`));
      if (!key.startsWith("openReceipts") && !isTold) wrong.push(`${name} still owes ${key}: ${text}`);
    }
  }
  stopReporting();
  await Promise.all(Object.values(devices).map((device) => device.close()));
  return wrong.length === 0 ? [] : [...wrong, ...news()];
}

const news = (): readonly string[] =>
  terminals.flatMap(({ name, told }) => told.map((text) => `${name} was told: ${text}`));

/** What guests, cooks and the tax office have to say about an order. */
function complaints({ id, shortId, total }: OrderInfo): readonly string[] {
  const wrong: string[] = [];
  const { invalidation, invoiceInfo, receiptInfo, total: totalNow } = world.orders.get(id)!;
  const isTold = (title: string): boolean => news().some((text) => text.includes(title));
  /** A receipt that was being printed when the order got another dish may be without it. */
  function amountsAt(time: UTCTime): readonly Money[] {
    const change = changes.get(id) ?? Infinity;
    if (time < change) return [total];
    return time > change + 30 * second ? [totalNow] : [total, totalNow];
  }
  const expect = (what: string, count: number, least: number, most: number): void => {
    if (count < least || count > most) wrong.push(`${id} has ${count} ${what}`);
  };
  const papersAt = (printer: "kitchen" | "bar", text: string) =>
    world.paper[printer].filter((one) => one.isCut && one.text.includes(text));
  for (const printer of ["kitchen", "bar"] as const) {
    const papers = papersAt(printer, `ID ${id}`);
    const cancelled = papers.filter(({ text }) => text.includes("Order cancelled")).length;
    const changed = papers.filter(({ text }) => text.includes("Added")).length;
    const isMissing = isTold(`Order number ${shortId}`);
    expect(`tickets at ${printer}`, papers.length - cancelled - changed, invalidation || isMissing ? 0 : 1, 1);
    expect(`cancellations at ${printer}`, cancelled, invalidation && !isMissing ? 1 : 0, invalidation ? 1 : 0);
  }
  const receipts = receiptsOf(id);
  expect("receipts", receipts.length, invoiceInfo || invalidation ? 0 : 1, 1);
  for (const receipt of receipts) {
    if (receiptInfo?.preparedOnly !== false) wrong.push(`${id}: the backend doesn't know of its receipt`);
    const amounts = amountsAt(receipt.time);
    if (!amounts.includes(receipt.total))
      wrong.push(`${id}: the receipt says ${receipt.total}, not ${amounts.join(" or ")}`);
  }
  if (!invoiceInfo) return wrong;
  const printed = papersAt("kitchen", `Faktura ${invoiceInfo.number}`);
  const corrected = printed.filter(({ text }) => text.includes("Second version")).length;
  const isMissing = unsure.has(id) || isTold(`Invoice for order No. ${id}`);
  expect("invoices", printed.length - corrected, isMissing || corrected > 0 ? 0 : 1, 1);
  expect("corrected invoices", corrected, 0, 1);
  return wrong;
}

beforeEach(async () => {
  for (const level of ["log", "info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  await Promise.all([loadFiscalParts(), loadPrintoutParts()]);
  openHost();
});
afterEach(closeHost);

// Another day each: SEED=7 plays the seventh, SEEDS=500 so many from there on.
const first = Number(process.env["SEED"] ?? 1);
const count = Number(process.env["SEEDS"] ?? 1);
test.each(Array.from({ length: count }, (_, i) => first + i))("seed %d", { timeout: 60_000 }, async (seed) => {
  expect(await play(seed)).toEqual([]);
});
