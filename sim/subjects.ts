import type { Subject } from "./subject.ts";
import { addresses } from "./subjects/addresses.ts";
import { coupons } from "./subjects/coupons.ts";
import { couriers } from "./subjects/couriers.ts";
import { crashReports } from "./subjects/crashReports.ts";
import { deliveries } from "./subjects/deliveries.ts";
import { devices } from "./subjects/devices.ts";
import { driverAccounts } from "./subjects/driverAccounts.ts";
import { driverPositions } from "./subjects/driverPositions.ts";
import { faults } from "./subjects/faults.ts";
import { fiscal } from "./subjects/fiscal.ts";
import { invoices } from "./subjects/invoices.ts";
import { kitchen } from "./subjects/kitchen.ts";
import { menus } from "./subjects/menus.ts";
import { notices } from "./subjects/notices.ts";
import { orders } from "./subjects/orders.ts";
import { phoneCalls } from "./subjects/phoneCalls.ts";
import { ordering } from "./subjects/placeOrder.ts";
import { printing } from "./subjects/printing.ts";
import { push } from "./subjects/push.ts";
import { reports } from "./subjects/reports.ts";
import { servingAreas } from "./subjects/servingAreas.ts";
import { session } from "./subjects/session.ts";
import { staff } from "./subjects/staff.ts";
import { takeaway } from "./subjects/takeaway.ts";
import { till } from "./subjects/till.ts";

/** Whoever builds a subject adds it here; the control page shows the commands in this order. */
export const subjects: readonly Subject[] = [
  ordering,
  orders,
  phoneCalls,
  till,
  coupons,
  invoices,
  reports,
  kitchen,
  menus,
  servingAreas,
  addresses,
  deliveries,
  driverPositions,
  couriers,
  driverAccounts,
  notices,
  session,
  staff,
  printing,
  fiscal,
  devices,
  takeaway,
  push,
  crashReports,
  faults,
];

/** One part of all subjects. A name that two of them claim is a mistake. */
function join<P extends Exclude<keyof Subject, "pageScript">>(part: P): NonNullable<Subject[P]> {
  const entries = subjects.flatMap((subject) => Object.entries(subject[part] ?? {}));
  const names = entries.map(([name]) => name);
  const twice = names.find((name, i) => names.indexOf(name) !== i);
  if (twice !== undefined) throw new Error(`Two of the simulator's subjects have ${part} for ${twice}`);
  return Object.fromEntries(entries) as NonNullable<Subject[P]>;
}
export const answers = join("answers");
export const unauthAnswers = join("unauthAnswers");
export const serviceAnswers = join("services");
export const live = join("live");
export const routes = join("routes");
export const sockets = join("sockets");
export const commands = join("commands");
