import type { IncomingHttpHeaders, ServerResponse } from "node:http";
import type { WebSocket } from "ws";
import type { Answer, ErrorDetails, Methods, Request, RpcServices, UnauthMethods } from "../src/backend/methods.ts";
import type { LiveQueryType } from "../src/backend/liveQueryProtocol.ts";
import type { Json, TypeOf } from "../src/core/schema.ts";
import {
  DeliveriesUpdate,
  DriverLocationsUpdate,
  ExternalCourierJobsUpdate,
  KdsSettingsUpdate,
  MenusUpdate,
  OrdersUpdate,
  ServingLocationsUpdate,
} from "../src/model/liveData.ts";
import type { Command } from "./command.ts";
import type { StaffMember, World } from "./world.ts";

/** Somebody who hasn't logged in. */
export interface Visitor {
  readonly world: World;
}
/** Who calls, and the world in which the call counts. */
export interface Caller extends Visitor {
  readonly staff: StaffMember;
  readonly token: string;
}

type Handlers<Table, Who> = {
  readonly [M in keyof Table]?: (
    request: Request<Table[M]>,
    caller: Who,
  ) => Answer<Table[M]> | Promise<Answer<Table[M]>>;
};

/** What an update of each live query holds. */
export const liveQueries = {
  Orders: OrdersUpdate,
  Deliveries: DeliveriesUpdate,
  KdsSettings: KdsSettingsUpdate,
  Menus: MenusUpdate,
  ServingLocations: ServingLocationsUpdate,
  ExternalCourierJobs: ExternalCourierJobsUpdate,
  DriverLocations: DriverLocationsUpdate,
};
type LiveQueries = typeof liveQueries;

/** A plain HTTP request. */
export interface Visit {
  readonly method: string;
  readonly url: URL;
  readonly headers: IncomingHttpHeaders;
  readonly body: Buffer;
}
export interface Reply {
  readonly status?: number;
  /** By default text/plain, and application/json for `json`. */
  readonly type?: string;
  readonly body?: string | Uint8Array;
  readonly json?: Json;
  /** Writes the answer itself, and may go on for as long as the page listens. */
  readonly stream?: (response: ServerResponse) => void;
}

/** Everything that the simulator does about one matter. */
export interface Subject {
  /**
   * Answers to the backend's methods, by the names of their operations. Browsers repeat calls whose connection has broken:
   * what may happen only once says the second time that it is done, in the words that the answer has for it.
   */
  readonly answers?: Handlers<Methods, Caller>;
  readonly unauthAnswers?: Handlers<UnauthMethods, Visitor>;
  /** Answers to the methods with an address of their own. */
  readonly services?: Handlers<RpcServices, Caller>;
  /**
   * What has changed after that change of the world, of what this person may see: undefined when it is nothing. Without
   * `since` it is all there is, and an empty value rather than none: terminals wait for it.
   */
  readonly live?: {
    readonly [K in keyof LiveQueries & LiveQueryType]?: (
      caller: Caller,
      since: number | undefined,
    ) => TypeOf<LiveQueries[K]> | undefined;
  };
  /** By path; one that ends in "/" also takes all paths below it. */
  readonly routes?: { readonly [path: string]: (visit: Visit, world: World) => Reply | Promise<Reply> };
  readonly sockets?: { readonly [path: string]: (socket: WebSocket, visit: Visit, world: World) => void };
  /** By name: `POST /simulator/NAME` runs it. */
  readonly commands?: { readonly [name: string]: Command };
  /** Script that runs in the program's page before its own, after `window.configOverride` has been set. */
  readonly pageScript?: (world: World) => string | Promise<string>;
}

/** Thrown by an answer: the call fails with this RPC error. */
export class RpcRefusal extends Error {
  readonly code: number;
  constructor(code: number, message: string) {
    super(message);
    this.code = code;
  }
}

/** Thrown by the answer of a service: one of its own errors with its details. */
export class ServiceRefusal extends Error {
  readonly label: string;
  readonly details: Json;
  readonly status: number;
  constructor(label: string, details: Json, message: string, status = 422) {
    super(message);
    this.label = label;
    this.details = details;
    this.status = status;
  }
}
/** The same, checked: `serviceRefusal(services.updateExternalCourier, "CourierCannotHandlePaymentError", …)`. */
export const serviceRefusal = <E extends ErrorDetails, L extends keyof E & string>(
  { errors }: { readonly errors: E },
  label: L,
  details: TypeOf<E[L]>,
  message: string,
  status?: number,
): ServiceRefusal => new ServiceRefusal(label, errors[label]!.encode(details), message, status);

/** On a shared account a change needs the PIN of one of the account's people, who then counts as the one who made it. */
export function requirePin({ world, staff }: Caller, pin: number | undefined): StaffMember {
  if (!staff.info.isSharedAccount) return staff;
  const person = world.staff.all().find((one) => one.pin === pin && !one.info.isSharedAccount);
  if (person === undefined) throw new RpcRefusal(2, "Authorization failed");
  return person;
}
