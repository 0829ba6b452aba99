import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { WebSocket } from "ws";
import type { Json, JsonObject } from "../../src/core/schema.ts";
import { startSimulator } from "../startSimulator.ts";
import type { RunningSimulator } from "../startSimulator.ts";
import { startEscPosPrinter } from "./escPosPrinters.ts";
import type { TcpDevice } from "./tcpDevice.ts";

let simulator: RunningSimulator;
let kitchen: TcpDevice;
beforeAll(async () => {
  simulator = await startSimulator();
  kitchen = await startEscPosPrinter(simulator.world, "kitchen");
});
afterAll(() => simulator.close());

const post = (path: string, body: Json, headers: { readonly [name: string]: string } = {}): Promise<Response> =>
  fetch(simulator.url + path, { method: "POST", body: JSON.stringify(body), headers });

/** What a page gets to hear from its tunnel until that closes. */
async function throughTunnel(query: string, origin: string | undefined, data?: string): Promise<readonly string[]> {
  const heard: string[] = [];
  const address = `${simulator.url.replace("http", "ws")}/simulator/tcp?${query}`;
  const socket = new WebSocket(address, origin === undefined ? {} : { origin });
  socket.on("error", () => heard.push("refused"));
  socket.on("message", (message: Buffer) => {
    heard.push(message.toString());
    if (heard.at(-1) === "opened") socket.send(Buffer.from(data ?? ""));
    if (heard.at(-1) === "written") socket.close();
  });
  await new Promise((resolve) => socket.on("close", resolve));
  return heard;
}

describe("a page's TCP connection", () => {
  const toKitchen = (): string => `host=127.0.0.1&port=${kitchen.port}`;
  test("leads to the printer, whose ticket appears on the paper page", async () => {
    const { world, url } = simulator;
    const events = await fetch(`${url}/simulator/paper/events`);
    const news = events.body!.getReader();
    await news.read();
    expect(await throughTunnel(toKitchen(), url, "<b>Soup</b>\n\x1bm")).toEqual(["opened", "written"]);
    expect(new TextDecoder().decode((await news.read()).value)).toBe("data: new\n\n");
    await news.cancel();
    expect(world.paper.kitchen).toMatchObject([{ text: "<b>Soup</b>", isCut: true, number: 1 }]);
    expect(await (await fetch(`${url}/simulator/paper`)).text()).toContain("&lt;b&gt;Soup&lt;/b&gt;");
  });
  test("says why there is none", async () => {
    await kitchen.setFaults({ off: true });
    expect(await throughTunnel(toKitchen(), simulator.url)).toEqual([expect.stringMatching(/^error .*ECONNREFUSED/)]);
    await kitchen.setFaults({});
    expect(await throughTunnel("host=127.0.0.1&port=x", simulator.url)).toEqual([
      expect.stringMatching(/^error .*port/i),
    ]);
  });
  test("is for pages of this server only", async () => {
    const port = new URL(simulator.url).port;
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
  const accountId = 77;
  async function logIn(code: string) {
    const call = async (path: string, method: string, params: Json, token = ""): Promise<Json> => {
      const answer = await post(path, { id: "1", method, params }, { Authorization: `Token token="${token}"` });
      return ((await answer.json()) as JsonObject)["result"]!;
    };
    const login = await call("/api/v1/vek_unauth/rpc", "LoginWithAuthCodeRequest", { code, deviceName: "" });
    const { authToken } = login as { readonly authToken: string };
    return (method: string, params: JsonObject) => call("/api/v1/vek/rpc", method, { accountId, ...params }, authToken);
  }
  interface Listed {
    readonly operatedByThisTerminal: boolean;
    readonly printer: { readonly id: number; readonly name: string; readonly info: JsonObject };
  }
  const list = async (call: Awaited<ReturnType<typeof logIn>>): Promise<readonly Listed[]> =>
    ((await call("GetPrintersForAccountRequest", {})) as unknown as { readonly printersForAccount: Listed[] })
      .printersForAccount;
  const owned = (printers: readonly Listed[]) =>
    printers.filter(({ operatedByThisTerminal: own }) => own).map(({ printer }) => printer.name);

  test("belong to the terminal that added or claimed them last", async () => {
    const [manager, cook] = [await logIn("1001"), await logIn("1003")];
    const before = await list(manager);
    expect(owned(before)).toEqual(["Kitchen"]);
    expect(before[0]?.printer.info["port"]).toBe(kitchen.port);
    expect(owned(await list(cook))).toEqual(["Bar"]);
    const printerInfo = { tag: "SystemPrinter", ident: "PDF" };
    const printerId = await cook("AddPrinterRequest", { copies: 1, name: "Office", printerInfo });
    expect(owned(await list(cook))).toEqual(["Bar", "Office"]);
    await manager("ClaimPrinterForTerminalRequest", { printerId });
    expect(owned(await list(cook))).toEqual(["Bar"]);
    expect(owned(await list(manager))).toEqual(["Kitchen", "Office"]);
    await manager("DeletePrinterRequest", { printerId });
    expect(await list(manager)).toHaveLength(2);
  });

  test("have a queue, and its terminal hears of a new job", async () => {
    const [manager, cook] = [await logIn("1001"), await logIn("1003")];
    await cook("SubscribeMultiRequest", { deviceId: null, fcmToken: "cook's" });
    const page = new WebSocket(`${simulator.url.replace("http", "ws")}/simulator/host?host=desktop&token=cook's`, {
      origin: simulator.url,
    });
    const pushed = new Promise<unknown>((resolve) => {
      page.on("message", (data: Buffer) => {
        const message = JSON.parse(data.toString()) as { tag: string; push: { data: unknown } };
        if (message.tag === "Push") resolve(message.push.data);
      });
    });
    await new Promise((resolve) => page.once("open", resolve));
    const job = { tag: "PrintDocument", copies: 2, document: [{ tag: "Separator" }], title: "Order 5" };
    await manager("EnqueuePrintJob", { printerId: 2, job });
    expect(await pushed).toEqual({ sync: '["PrintJobs"]' });
    page.close();
    const jobs = (await cook("GetPrintJobs", { printerId: 2 })) as readonly { readonly id: number }[];
    expect(jobs).toMatchObject([{ job, state: "Pending" }]);
    await cook("DeletePrintJobs", { jobs: jobs.map(({ id }) => id) });
    expect(await cook("GetPrintJobs", { printerId: 2 })).toEqual([]);
    await manager("EnqueuePrintJob", { printerId: 2, job });
    const [next] = (await cook("GetPrintJobs", { printerId: 2 })) as readonly { readonly id: number }[];
    expect(next!.id).toBeGreaterThan(jobs[0]!.id);
  });
});
