import type { AccountId } from "../src/core/uuid.ts";
import { nowUTCTime } from "../src/core/utcTime.ts";
import type { UTCTime } from "../src/core/utcTime.ts";
import type { DeliveryJobInfo, DriverInfo, DriverPosition, Trip } from "../src/model/delivery/deliveryJob.ts";
import type { DriverAccountHistory } from "../src/model/delivery/deliveryRequests.ts";
import type { ExternalCourierJob } from "../src/model/delivery/externalCourier.ts";
import type {
  DeliveryJobId,
  OrderId,
  PrinterId,
  PromotionId,
  RestaurantId,
  StaffId,
  TerminalId,
  TripId,
} from "../src/model/ids.ts";
import type { DisplayConfig } from "../src/model/kitchen/displayConfig.ts";
import type { OrderDraft } from "../src/model/checkout/checkoutRequest.ts";
import type { MenuDocument } from "../src/model/menu/menuDocument.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import type { RestaurantPhoneCall } from "../src/model/orders/phoneCall.ts";
import type { ServingArea } from "../src/model/orders/servingArea.ts";
import type { Printer } from "../src/model/printing/printer.ts";
import type { ScheduledPrintJob } from "../src/model/printing/printerRequests.ts";
import type { SubscribeMultiRequest } from "../src/model/staff/sessionRequests.ts";
import type { RestaurantInfo, StaffInfo } from "../src/model/staff/staffInfo.ts";
import { newHardware } from "./hardware.ts";
import type { Hardware } from "./hardware.ts";
import { initialHostState } from "./hosts/hostState.ts";
import type { HostState } from "./hosts/hostState.ts";
import type { LiveConnection } from "./liveConnection.ts";
import { newFiscalMemories } from "./printers/fiscalMemory.ts";
import type { FiscalDeviceName, FiscalMemory } from "./printers/fiscalMemory.ts";
import { emptyPaper } from "./printers/paper.ts";
import type { Paper } from "./printers/paper.ts";
import type { Rule } from "./rules.ts";
import { Changes, Table } from "./table.ts";

/** Somebody who can log in. */
export interface StaffMember {
  /** One word: it names the person's address, such as cook.localhost, and their tokens. */
  readonly name: string;
  readonly job: string;
  readonly loginCode: string;
  readonly pin: number;
  readonly restaurantIds: readonly RestaurantId[];
  readonly info: Omit<StaffInfo, "restaurants">;
}

/** A notice of the platform's operators. */
export interface Notice {
  /** In markup. */
  readonly message: string;
  readonly action: { readonly caption: string; readonly url: string } | undefined;
  readonly alarm: boolean;
}

/** What a coupon's code is good for. */
interface Coupon {
  readonly restaurantId: RestaurantId;
  readonly promotionId: PromotionId;
}

/** One call of the backend as the control page and tests see it. */
export interface Call {
  readonly number: number;
  readonly time: UTCTime;
  /** The caller's one-word name; absent before a login. */
  readonly staff: string | undefined;
  /** The operation, such as archiveOrder, or the last part of a path. */
  readonly name: string;
  readonly params: unknown;
  /** "ok", "refused: …" or the failure; absent until it is answered. */
  outcome: string | undefined;
}

/** What left the backend for somebody who has no terminal: login codes, mails, or reports that nobody answers. */
export interface Message {
  readonly time: UTCTime;
  readonly kind: string;
  readonly text: string;
}

interface QueuedPrintJob extends ScheduledPrintJob {
  readonly printerId: PrinterId;
}

export interface WorldOptions {
  /** The average time between two online orders that come by themselves, in milliseconds; 0 for none. */
  readonly orderEvery?: number;
  readonly now?: () => UTCTime;
  /** The start of the random numbers. */
  readonly seed?: number;
}

/** Everything that the simulated backend knows. */
export interface World {
  readonly options: WorldOptions;
  readonly now: () => UTCTime;
  /** From 0 to just below 1; the same sequence in each run. */
  readonly random: () => number;
  /** Names this run in the versions of live data: those of an earlier run count as none. */
  readonly run: string;
  readonly changes: Changes;

  readonly accountId: AccountId;
  readonly staff: Table<StaffId, StaffMember>;
  /** Where somebody is logged in. */
  readonly terminals: Set<TerminalId>;
  /** Those that were logged out, and from when on a person needs a new one. */
  readonly endedTokens: Set<string>;
  readonly endedSessions: Map<string, number>;
  readonly restaurants: Table<RestaurantId, RestaurantInfo>;
  readonly menus: Table<RestaurantId, MenuDocument>;
  readonly orders: Table<OrderId, OrderInfo>;
  /** What the till keeps with its orders, to change them later. */
  readonly orderDrafts: Map<OrderId, OrderDraft>;
  readonly servingAreas: Table<RestaurantId, readonly ServingArea[]>;
  readonly kdsSettings: Table<AccountId, DisplayConfig>;
  /** By code. */
  readonly coupons: Table<string, Coupon>;
  readonly phoneCalls: Table<string, RestaurantPhoneCall>;
  readonly pushRegistrations: Table<TerminalId, SubscribeMultiRequest>;
  readonly notices: Table<number, Notice>;
  readonly drivers: Table<StaffId, DriverInfo>;
  readonly driverPositions: Table<StaffId, DriverPosition>;
  readonly deliveryJobs: Table<DeliveryJobId, DeliveryJobInfo>;
  readonly trips: Table<TripId, Trip>;
  readonly courierJobs: Table<number, ExternalCourierJob>;
  readonly driverAccounts: Table<StaffId, DriverAccountHistory>;
  /** By the times that terminals have been told: the last change that they know of the deliveries. */
  readonly deliveryPolls: Map<UTCTime, number>;
  readonly printers: Table<PrinterId, Printer>;
  /** What waits for the terminals that operate the printers. */
  readonly printJobs: Table<number, QueuedPrintJob>;

  /** The account's orders from the takeaway portal may come through the relay. */
  hasTakeawayRelay: boolean;

  readonly paper: Paper;
  readonly fiscal: { readonly [N in FiscalDeviceName]: FiscalMemory };
  hostState: HostState;
  readonly hardware: Hardware;

  readonly calls: Call[];
  readonly messages: Message[];
  readonly rules: Rule[];
  /** The open live-query connections, and until when no new one is taken. */
  readonly connections: Set<LiveConnection>;
  offlineUntil: number;
}

/** Random numbers that can be had again: a 32-bit state, mixed. */
export function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
}

export function emptyWorld(options: WorldOptions, accountId: AccountId): World {
  const changes = new Changes();
  const table = <K extends number | string, T>(): Table<K, T> => new Table<K, T>(changes);
  return {
    options,
    now: options.now ?? nowUTCTime,
    random: randomNumbers(options.seed ?? 1),
    run: Math.random().toString(36).slice(2, 8),
    changes,
    accountId,
    staff: table(),
    terminals: new Set(),
    endedTokens: new Set(),
    endedSessions: new Map(),
    restaurants: table(),
    menus: table(),
    orders: table(),
    orderDrafts: new Map(),
    servingAreas: table(),
    kdsSettings: table(),
    coupons: table(),
    phoneCalls: table(),
    pushRegistrations: table(),
    notices: table(),
    drivers: table(),
    driverPositions: table(),
    deliveryJobs: table(),
    trips: table(),
    courierJobs: table(),
    driverAccounts: table(),
    deliveryPolls: new Map(),
    printers: table(),
    printJobs: table(),
    hasTakeawayRelay: true,
    paper: emptyPaper(),
    fiscal: newFiscalMemories(),
    hostState: initialHostState,
    hardware: newHardware(),
    calls: [],
    messages: [],
    rules: [],
    connections: new Set(),
    offlineUntil: 0,
  };
}

const kept = { calls: 500, messages: 200 };
/** Adds to the list and forgets its oldest entries. */
function keep<T>(list: T[], entry: T, most: number): T {
  list.push(entry);
  if (list.length > most) list.splice(0, list.length - most);
  return entry;
}

export function recordCall(world: World, call: Pick<Call, "staff" | "name" | "params">): Call {
  const number = (world.calls.at(-1)?.number ?? 0) + 1;
  return keep(world.calls, { ...call, number, time: world.now(), outcome: undefined }, kept.calls);
}

/** Shows something on the control page that a real backend would send out or keep. */
export const report = (world: World, kind: string, text: string): void =>
  void keep(world.messages, { time: world.now(), kind, text }, kept.messages);

export function staffInfoOf(world: World, { info, restaurantIds }: StaffMember): StaffInfo {
  return { ...info, restaurants: restaurantIds.flatMap((id) => world.restaurants.get(id) ?? []) };
}

/** One of a list that isn't empty, at random. */
export const pick = <T>({ random }: Pick<World, "random">, list: readonly T[]): T =>
  list[Math.floor(random() * list.length)]!;
