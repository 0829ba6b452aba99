/*
 * Tests the simulator's printers from outside, over HTTP, WebSocket and the backend's methods. The
 * first group opens a page's tunnel to a simulated kitchen printer and checks the ticket, the
 * errors and which origins get in. The second logs in two terminals of one account and follows who
 * operates a printer and how a print job reaches its queue. All the tests share one simulator and
 * one kitchen device, started before them, so each has to leave faults, printers and queues in a
 * state that the later ones can work with.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { Backend } from "../../src/backend/backend.ts";
import type { Result } from "../../src/core/result.ts";
import type { Json } from "../../src/core/schema.ts";
import { AccountId } from "../../src/core/uuid.ts";
import { PrinterId } from "../../src/model/ids.ts";
import { separatorLine } from "../../src/model/printing/printCommand.ts";
import type { PrinterForAccount } from "../../src/model/printing/printer.ts";
import { logIn } from "../logIn.ts";
import { startSimulator } from "../startSimulator.ts";
import type { RunningSimulator } from "../startSimulator.ts";
import { startEscPosPrinter } from "./escPosPrinters.ts";
import type { TcpDevice } from "./tcpDevice.ts";

let simulator: RunningSimulator;
let kitchen: TcpDevice;
beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  simulator = await startSimulator();
  kitchen = await startEscPosPrinter(simulator.world, "kitchen");
});
afterAll(async () => {
  await simulator.close();
  vi.restoreAllMocks();
});

const post = (path: string, body: Json, headers: { readonly [name: string]: string } = {}): Promise<Response> =>
  fetch(simulator.url + path, { method: "POST", body: JSON.stringify(body), headers });

/** What a page gets to hear from its tunnel until that closes. */
async function throughTunnel(query: string, origin: string | undefined, data?: string): Promise<readonly string[]> {
  const heard: string[] = [];
  const address = `${simulator.url.replace("http", "ws")}/simulator/tcp?${query}`;
  const socket = new WebSocket(address, origin === undefined ? {} : { origin });
  // Needed for the refused origins: a failed handshake emits an error, which would be thrown
  // without a listener. The close event still follows, so the promise below settles.
  socket.on("error", () => heard.push("refused"));
  socket.on("message", (message: Buffer) => {
    heard.push(message.toString());
    if (heard.at(-1) === "opened") socket.send(Buffer.from(data ?? ""));
    // Only a successful exchange is closed from this side. After a message that starts with
    // "error" the test relies on the server to close, or it would wait until its timeout.
    if (heard.at(-1) === "written") socket.close();
  });
  await new Promise((resolve) => socket.on("close", resolve));
  return heard;
}

describe("a page's TCP connection", () => {
  // A function, because the body of describe runs before beforeAll has set kitchen.
  const toKitchen = (): string => `host=127.0.0.1&port=${kitchen.port}`;
  test("leads to the printer, whose ticket appears on the paper page", async () => {
    const { world, url } = simulator;
    const events = await fetch(`${url}/simulator/paper/events`);
    const news = events.body!.getReader();
    // Takes what the stream sends on opening, so that the read after the printing gets the news of
    // the ticket.
    await news.read();
    expect(await throughTunnel(toKitchen(), url, "<b>Soup</b>\n\x1bm")).toEqual(["opened", "written"]);
    expect(new TextDecoder().decode((await news.read()).value)).toBe("data: new\n\n");
    await news.cancel();
    // The number 1 holds only while no earlier test prints in the kitchen.
    expect(world.paper.kitchen).toMatchObject([{ text: "<b>Soup</b>", isCut: true, number: 1 }]);
    // The ticket's text must arrive in the page escaped, not as markup.
    expect(await (await fetch(`${url}/simulator/paper`)).text()).toContain("&lt;b&gt;Soup&lt;/b&gt;");
  });
  test("says why there is none", async () => {
    await kitchen.setFaults({ off: true });
    expect(await throughTunnel(toKitchen(), simulator.url)).toEqual([expect.stringMatching(/^error .*ECONNREFUSED/)]);
    // The device is shared, so the fault has to be lifted for the tests that follow.
    await kitchen.setFaults({});
    expect(await throughTunnel("host=127.0.0.1&port=x", simulator.url)).toEqual([
      expect.stringMatching(/^error .*port/i),
    ]);
  });
  test("is for pages of this server only", async () => {
    const port = new URL(simulator.url).port;
    // No origin at all, the opaque "null", another host with the right port, and the right host
    // with another port: each must fail, so both host and port count.
    for (const origin of [undefined, "null", `http://elsewhere.example:${port}`, "http://127.0.0.1:1"]) {
      expect(await throughTunnel(toKitchen(), origin)).toEqual(["refused"]);
    }
    const request = { url: `${simulator.url}/alert`, method: "get" };
    expect((await post("/simulator/fetch", request, { Origin: "http://elsewhere.example" })).status).toBe(403);
    const answer = await post("/simulator/fetch", request, { Origin: simulator.url });
    expect(await answer.json()).toEqual({ status: 200, text: "{}" });
  });
});

describe("the account's printers", () => {
  // Nothing aborts this signal; the backend's methods merely ask for one.
  const { signal } = new AbortController();
  const accountId = AccountId(77);
  async function answered<T>(call: Promise<Result<T, string>>): Promise<T> {
    const answer = await call;
    // Turns a refused call into a failed test that shows the backend's own error.
    if (!answer.ok) throw new Error(answer.error);
    return answer.value;
  }
  // Logs in anew for each test. The results keep the order of the codes, so the first is the
  // manager and the second the cook.
  const terminals = () => Promise.all(["1001", "1003"].map((code) => logIn(simulator.url, code)));
  const list = async ({ getPrintersForAccount }: Backend): Promise<readonly PrinterForAccount[]> =>
    (await answered(getPrintersForAccount({ accountId }, signal))).printersForAccount;
  const owned = (printers: readonly PrinterForAccount[]) =>
    printers.filter(({ operatedByThisTerminal: own }) => own).map(({ printer }) => printer.name);

  test("belong to the terminal that added or claimed them last", async () => {
    const [manager, cook] = await terminals();
    const before = await list(manager!);
    expect(owned(before)).toEqual(["Kitchen"]);
    // The account's printer leads to the very device that beforeAll has opened.
    expect(before[0]?.printer.info).toMatchObject({ port: kitchen.port });
    expect(owned(await list(cook!))).toEqual(["Bar"]);
    const printerInfo = { tag: "SystemPrinter", ident: "PDF" } as const;
    const added = await answered(cook!.addPrinter({ accountId, copies: 1, name: "Office", printerInfo }, signal));
    const printer = { accountId, printerId: added };
    expect(owned(await list(cook!))).toEqual(["Bar", "Office"]);
    // Claiming takes the printer away from the other terminal: Office leaves the cook's list and
    // joins the manager's.
    await answered(manager!.claimPrinterForTerminal(printer, signal));
    expect(owned(await list(cook!))).toEqual(["Bar"]);
    expect(owned(await list(manager!))).toEqual(["Kitchen", "Office"]);
    // Puts the account back to its two printers for the next test.
    await answered(manager!.deletePrinter(printer, signal));
    expect(await list(manager!)).toHaveLength(2);
  });

  test("have a queue, and its terminal hears of a new job", async () => {
    const [manager, cook] = await terminals();
    // The page below carries the same token in its address, which is how the push for this
    // subscription finds it.
    await answered(cook!.subscribe({ deviceId: undefined, fcmToken: "cook's" }, signal));
    const page = new WebSocket(`${simulator.url.replace("http", "ws")}/simulator/host?host=desktop&token=cook's`, {
      origin: simulator.url,
    });
    // The listener is in place before the connection opens, and the job is sent only after that,
    // so the push can't be missed. Messages with other tags are passed over.
    const pushed = new Promise<unknown>((resolve) => {
      page.on("message", (data: Buffer) => {
        const message = JSON.parse(data.toString()) as { tag: string; push: { data: unknown } };
        if (message.tag === "Push") resolve(message.push.data);
      });
    });
    await new Promise((resolve) => page.once("open", resolve));
    const printer = { accountId, printerId: PrinterId(2) };
    const job = { tag: "PrintDocument", copies: 2, document: separatorLine, title: "Order 5" } as const;
    await answered(manager!.enqueuePrintJob({ ...printer, job }, signal));
    // The push only says what to fetch, not what is to be printed; the cook's terminal then asks
    // for the jobs itself.
    expect(await pushed).toEqual({ sync: '["PrintJobs"]' });
    page.close();
    const paper = await fetch(`${simulator.url}/simulator/paper`);
    expect(await paper.text()).toContain("1 waiting until cook has a terminal open");
    const jobs = await answered(cook!.getPrintJobs(printer, signal));
    expect(jobs).toMatchObject([{ job, state: "Pending" }]);
    // Emptying the queue first makes the last check meaningful: the next job must still get a
    // higher id, so ids aren't counted from what is left.
    await answered(cook!.deletePrintJobs({ accountId, jobs: jobs.map(({ id }) => id) }, signal));
    expect(await answered(cook!.getPrintJobs(printer, signal))).toEqual([]);
    await answered(manager!.enqueuePrintJob({ ...printer, job }, signal));
    const [next] = await answered(cook!.getPrintJobs(printer, signal));
    expect(next!.id).toBeGreaterThan(jobs[0]!.id);
  });
});
