import { decodeJsonText } from "../../src/core/jsonText.ts";
import { int, optional, record, string } from "../../src/core/schema.ts";
import { SortedMap, SortedSet } from "../../src/core/sortedMap.ts";
import { MenuEntityId } from "../../src/core/uuid.ts";
import type { TerminalId } from "../../src/model/ids.ts";
import { IntegrationId, PrinterId, RestaurantId } from "../../src/model/ids.ts";
import { allSelectionFulfillments } from "../../src/model/kitchen/productSelection.ts";
import { isAwaitingConfirmation } from "../../src/model/orders/orderQuestions.ts";
import { printsNothing } from "../../src/model/printing/printer.ts";
import type { Printables, Printer, PrinterInfo } from "../../src/model/printing/printer.ts";
import { choiceField, command, numberField, optionalNumberField, refuse, switchField, textField } from "../command.ts";
import type { Field } from "../command.ts";
import { changeHosts, pushSync } from "../hosts/hostPages.ts";
import { allSystemPrinters } from "../hosts/hostState.ts";
import { faultTexts } from "../printers/device.ts";
import { escPosPrinters } from "../printers/escPosPrinters.ts";
import { putOnPaper, refreshPaper } from "../printers/paper.ts";
import { followPaper, paperPage } from "../printers/paperPage.ts";
import { RpcRefusal } from "../subject.ts";
import type { Caller, Reply, Subject, Visit } from "../subject.ts";
import { haveSamePerson } from "../tokens.ts";
import { report } from "../world.ts";
import type { World } from "../world.ts";
import { acceptedIn, chosenOrder, decideOrder, orderField } from "./orders.ts";

/** The dishes of those categories, in all restaurants; every other dish is known and not chosen. */
function dishesOf(world: World, isChosen: (category: string) => boolean): Printables {
  const menus = world.menus.entries().map(([restaurant, { catalogue }]) => ({ restaurant, catalogue }));
  const known = (ids: (menu: (typeof menus)[number]) => Iterable<MenuEntityId>) =>
    new SortedMap(
      RestaurantId,
      menus.map((menu) => [menu.restaurant, new SortedSet(MenuEntityId, ids(menu))] as const),
    );
  return {
    ...printsNothing,
    includedCategories: known(({ catalogue }) => catalogue.categories.keys()),
    includedProducts: known(({ catalogue }) => catalogue.products.keys()),
    printedOrdersWithProducts: menus.flatMap(({ restaurant, catalogue }) =>
      [...catalogue.categories]
        .filter(([, { name }]) => isChosen(name))
        .flatMap(([category]) =>
          allSelectionFulfillments.map(
            (fulfillmentMethod) =>
              ({ tag: "EveryProductFromCategory", category, restaurant, fulfillmentMethod }) as const,
          ),
        ),
    ),
  };
}

const networkPrinter = ({ port, width }: { readonly port: number; readonly width: number }): PrinterInfo => ({
  tag: "VoucherNetworkPrinter",
  host: "127.0.0.1",
  port,
  charactersPerLine: width,
});
const isDrinks = (category: string): boolean => category === "Napoje";

/** A printer for the food at the manager's terminal, and one for drinks at the cook's. */
export function seedPrinters(world: World): void {
  const add = (name: string, terminal: string, info: PrinterInfo, printables: Printables): void => {
    const id = PrinterId(world.printers.all().length + 1);
    const terminalId = world.staff.all().find((member) => member.name === terminal)?.info.terminalId;
    const { accountId } = world;
    world.printers.set(id, {
      accountId,
      id,
      name,
      info,
      printables,
      terminalId,
      copies: 1,
      orderFormat: undefined,
      restaurants: world.restaurants.entries().map(([restaurant]) => restaurant),
    });
  };
  add("Kitchen", "manager", networkPrinter(escPosPrinters.kitchen), {
    ...dishesOf(world, (category) => !isDrinks(category)),
    printsCategoryReports: true,
    printsInvoices: 1,
    printsReports: true,
    printsSalesReports: true,
  });
  add("Bar", "cook", networkPrinter(escPosPrinters.bar), dishesOf(world, isDrinks));
}

const terminalOf = ({ staff }: Caller): TerminalId | undefined => staff.info.terminalId;

function change(caller: Caller, id: PrinterId, changed: Partial<Printer>): undefined {
  if (caller.world.printers.update(id, () => changed) === undefined) throw new RpcRefusal(3, "Printer not found");
  tellOthers(caller);
}
const tellOthers = (caller: Caller): void =>
  pushSync(caller.world, ["Printers"], (terminal) => terminal !== terminalOf(caller));

const systemJob = record({ deviceName: optional(string), html: string, copies: int });
/** The desktop shell's silent printing. */
function printOnSystem({ body }: Visit, world: World): Reply {
  const { systemPrinters, systemPrinterRefusal } = world.hostState;
  const job = decodeJsonText(systemJob, String(body));
  if (!job.ok) return { status: 400, json: { message: job.error } };
  const { deviceName, html, copies } = job.value;
  const printer = deviceName === undefined ? systemPrinters[0] : systemPrinters.find(({ name }) => name === deviceName);
  const refusal = systemPrinterRefusal ?? (printer ? undefined : `There is no printer ${deviceName ?? "at all"}`);
  if (refusal !== undefined || printer === undefined) return { json: { error: refusal ?? "" } };
  putOnPaper(world, "system", { printerName: printer.displayName, html, copies });
  return { json: {} };
}

const optionalText: Field<string | undefined> = { schema: optional(string), input: { kind: "text", value: "" } };
/** The names of the device's faults. */
const faultFields = {
  off: switchField(false),
  late: numberField(0),
  breakAfter: optionalNumberField,
  times: optionalNumberField,
  silent: optionalText,
  refuse: { schema: optional(record({ command: string, code: int })), input: { kind: "json", value: "" } },
  garbled: optionalText,
  slow: optionalText,
  noPaper: switchField(false),
  receiptOpen: switchField(false),
  noDrawer: switchField(false),
  status: optionalNumberField,
  offline: switchField(false),
  cancelled: switchField(false),
  withoutPieces: switchField(false),
  reportRefused: switchField(false),
} as const;

export const printing: Subject = {
  routes: {
    "/simulator/paper": (_, world) => paperPage(world),
    "/simulator/paper/events": (_, world) => ({ stream: (response) => followPaper(world, response) }),
    "/simulator/system-printer": printOnSystem,
  },

  answers: {
    getPrintersForAccount: (_, caller) => ({
      printersForAccount: caller.world.printers.all().map((printer) => ({
        printer,
        operatedByThisTerminal: printer.terminalId !== undefined && printer.terminalId === terminalOf(caller),
      })),
    }),
    addPrinter({ accountId, copies, name, printerInfo }, caller) {
      const { printers } = caller.world;
      const id = PrinterId(1 + Math.max(0, ...printers.entries().map(([key]) => key)));
      printers.set(id, {
        accountId,
        copies,
        id,
        info: printerInfo,
        name,
        orderFormat: undefined,
        printables: printsNothing,
        restaurants: undefined,
        terminalId: terminalOf(caller),
      });
      tellOthers(caller);
      return id;
    },
    editPrinter: ({ printer }, caller) => change(caller, printer.id, printer),
    deletePrinter({ printerId }, caller) {
      if (caller.world.printers.get(printerId) === undefined) throw new RpcRefusal(3, "Printer not found");
      caller.world.printers.delete(printerId);
      tellOthers(caller);
    },
    assignPrinterToRestaurants: ({ printerId, restaurantIds }, caller) =>
      change(caller, printerId, { restaurants: restaurantIds }),
    claimPrinterForTerminal: ({ printerId }, caller) => change(caller, printerId, { terminalId: terminalOf(caller) }),

    enqueuePrintJob({ printerId, job }, { world }) {
      const printer = world.printers.get(printerId);
      if (printer === undefined) throw new RpcRefusal(3, "Printer not found");
      const id = world.changes.count + 1; // never the id of a job that is gone: terminals remember it
      world.printJobs.set(id, { printerId, id, job, createdAt: world.now(), state: "Pending" });
      refreshPaper(world);
      pushSync(
        world,
        ["PrintJobs"],
        (terminal) => printer.terminalId !== undefined && haveSamePerson(terminal, printer.terminalId),
      );
    },
    getPrintJobs: ({ printerId }, { world }) => world.printJobs.all().filter((job) => job.printerId === printerId),
    deletePrintJobs({ jobs }, { world }) {
      for (const id of jobs) world.printJobs.delete(id);
      refreshPaper(world);
    },
  },

  commands: {
    printerFault: command(
      "A printer or fiscal device misbehaves; or it works again",
      {
        printer: choiceField(string, "kitchen", (world) =>
          [...world.hardware.devices.keys()].map((name) => [name, name] as const),
        ),
        ...faultFields,
      },
      (world, { printer: name = "kitchen", ...faults }) => {
        const device = world.hardware.devices.get(name) ?? refuse(`There is no printer ${name}`);
        device.setFaults(faults).then(
          () => refreshPaper(world),
          (error: unknown) => report(world, "Printer", String(error)),
        );
        return `${name}: ${faultTexts(device.faults).join(", ") || "works"}`;
      },
    ),
    setSystemPrinters: command(
      "The desktop's own printers change",
      { count: numberField(2), refuse: textField() },
      (world, { count, refuse: refusal }) => {
        const systemPrinters = allSystemPrinters.slice(0, Math.max(0, count));
        changeHosts(world, { systemPrinters, systemPrinterRefusal: refusal || undefined });
        const names = systemPrinters.map(({ displayName }) => displayName).join(", ") || "none";
        return refusal ? `${names}: refuse with "${refusal}"` : names;
      },
    ),
    confirmByIntegration: command(
      "An integration confirms a waiting order",
      { order: orderField(isAwaitingConfirmation) },
      (world, { order: id }) => {
        const order = chosenOrder(world, id, isAwaitingConfirmation);
        decideOrder(world, order, {
          status: acceptedIn(world, 45),
          source: { tag: "APIIntegration", integration: IntegrationId(12) },
        });
        return `Accepted ${order.id}`;
      },
    ),
  },
};
