import type { Backend } from "../../../backend/backend.ts";
import type { Result } from "../../../core/result.ts";
import { array, equal } from "../../../core/schema.ts";
import { startTask } from "../../../core/task.ts";
import { keepTrying, withTimeout } from "../../../core/timer.ts";
import type { Timer } from "../../../core/timer.ts";
import type { AccountId } from "../../../core/uuid.ts";
import { sendInTurn } from "../../../device/windowLocks.ts";
import { constDyn, newRootDynamic } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import type { PrinterId, RestaurantId } from "../../../model/ids.ts";
import { PrinterForAccount } from "../../../model/printing/printer.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import type { PrintService } from "../printService.ts";

/** The account's printers, as the backend has them. */
export interface PrinterStore extends Pick<PrintService, "changePrinter"> {
  readonly printers: Dynamic<readonly PrinterForAccount[]>;
  /** Waits until the list has come once; fails with the reason why it hasn't. */
  readonly whenLoaded: (signal: AbortSignal) => Promise<void>;
}

interface PrinterStoreEnv {
  /** Without them nothing is asked for, and the list stays empty. */
  readonly printersEnabled: boolean;
  readonly backend: Pick<Backend, "getPrintersForAccount">;
  readonly accountId: AccountId;
  readonly timer: Timer;
  readonly syncEvent: Event<void>;
}

type Loaded = Result<undefined, string>;
const done: Loaded = { ok: true, value: undefined };

/** Milliseconds that a ticket waits for the list: after a start with a bad network it may take several requests. */
const patience = 60_000;

/** The list together with its loading, which ends by itself: whoever waits for it may be gone. */
function printerList({ backend, accountId, timer }: PrinterStoreEnv) {
  const list = newRootDynamic<readonly PrinterForAccount[]>([]);
  let requests = 0;
  /** The number of the last request whose answer would show nothing new. */
  let outdated = 0;
  /** The backend is known to have something newer. */
  let isBehind = true;
  let isLoaded = false;

  async function load(signal: AbortSignal): Promise<Loaded> {
    const request = (requests += 1);
    const answer = await backend.getPrintersForAccount({ accountId }, signal);
    if (!answer.ok) return isBehind ? answer : done; // another request may have brought it meanwhile
    if (request <= outdated) return done; // screens send whole records back: an old one would undo a change
    outdated = request;
    isBehind = false;
    isLoaded = true;
    const { printersForAccount } = answer.value;
    if (!equal(array(PrinterForAccount), list.read(), printersForAccount)) list.set(printersForAccount);
    return done;
  }
  async function catchUp(signal: AbortSignal): Promise<Loaded> {
    while (isBehind) {
      const loaded = await load(signal);
      if (!loaded.ok) return loaded;
    }
    return done;
  }
  const whenLoaded = async (signal: AbortSignal): Promise<void> => {
    const loadNow = async (running: AbortSignal): Promise<void> => {
      const loaded = isLoaded ? done : await catchUp(running);
      if (!loaded.ok) throw new Error(loaded.error);
    };
    await withTimeout(timer, patience, (running) => keepTrying(timer, loadNow, running), signal);
    await loadNow(signal);
  };
  const noteChange = (): void => {
    outdated = requests;
    isBehind = true;
  };
  return { printers: list.dynamic, load, catchUp, whenLoaded, noteChange };
}

const printerChanges =
  (list: ReturnType<typeof printerList>): PrintService["changePrinter"] =>
  (id, call) =>
    sendInTurn(`change of printer ${id}`, async (signal) => {
      const loaded = await list.catchUp(signal);
      if (!loaded.ok) return loaded;
      const result = await call(list.printers.read().find(isPrinter(id))?.printer, signal);
      if (!result.ok) return result;
      list.noteChange();
      await list.catchUp(signal);
      return result;
    });

/** Loads the list now, after each interval in milliseconds and whenever asked to, until the scope ends. */
export function newPrinterStore(env: PrinterStoreEnv, interval: number): PrinterStore {
  if (!env.printersEnabled) {
    return {
      printers: constDyn([]),
      whenLoaded: async () => {},
      changePrinter: (_, call) => call(undefined, new AbortController().signal),
    };
  }
  const list = printerList(env);
  const syncNow = (): void => startTask(list.load);
  subscribeEvent(syncNow, tickEvery(env.timer, interval));
  subscribeEvent(syncNow, env.syncEvent);
  syncNow();
  return { printers: list.printers, whenLoaded: list.whenLoaded, changePrinter: printerChanges(list) };
}

// Questions

/** A printer that names no restaurants serves them all. */
export const printerServesRestaurant = (ids: readonly RestaurantId[], { restaurants }: Printer): boolean =>
  restaurants === undefined || restaurants.some((id) => ids.includes(id));
export const filterPrintersForRestaurants = (
  ids: readonly RestaurantId[],
  printers: readonly PrinterForAccount[],
): readonly PrinterForAccount[] => printers.filter(({ printer }) => printerServesRestaurant(ids, printer));
export const filterPrintersForRestaurant = (
  id: RestaurantId,
  printers: readonly PrinterForAccount[],
): readonly PrinterForAccount[] => filterPrintersForRestaurants([id], printers);

type Printers = Pick<PrinterStore, "printers">;
const isPrinter =
  (id: PrinterId) =>
  ({ printer }: PrinterForAccount): boolean =>
    printer.id === id;
export const lookupAccountPrinter = ({ printers }: Printers, id: PrinterId): Dynamic<PrinterForAccount | undefined> =>
  printers.map((list) => list.find(isPrinter(id)));
export const lookupPrinter = (store: Printers, id: PrinterId): Dynamic<Printer | undefined> =>
  lookupAccountPrinter(store, id).map((found) => found?.printer);
export const filterPrinters = (
  { printers }: Printers,
  isIn: (printer: PrinterForAccount) => boolean,
): Dynamic<readonly PrinterForAccount[]> => printers.map((list) => list.filter(isIn));
