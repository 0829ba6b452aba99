import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { TakeawayConnectionSettings } from "../../../model/takeaway/takeawayRecords.ts";
import { memoryBridge } from "./memoryBridge.fixture.ts";
import type { MemorySocket } from "./memoryBridge.fixture.ts";
import { superviseTakeawayConnections } from "./supervisor.ts";

const lines: string[] = [];
beforeEach(() => {
  lines.length = 0;
  for (const level of ["log", "warn", "error"] as const) {
    vi.spyOn(console, level).mockImplementation(
      (...values: unknown[]) => void lines.push(`${level} ${values.join(" ")}`),
    );
  }
});
afterEach(() => vi.restoreAllMocks());

const usual: TakeawayConnectionSettings = {
  tconnectHost: "127.0.0.1",
  tconnectPort: 12345,
  takeawayAddress: "ws://gateway",
  moraineAddress: "ws://relay",
};

function start(initial: TakeawayConnectionSettings | undefined = usual) {
  const clock = handClock();
  const network = memoryBridge();
  const settings = newRef<TakeawayConnectionSettings | undefined>(initial);
  const tconnectIds = newRef<readonly string[]>(["aaa"]);
  const forceReconnect = newRef(0);
  const authData = { appVersion: "1", locale: "PL", securityPolicy: "unrestricted", authToken: "secret" } as const;
  const [status, end] = runCleanupScope(() =>
    superviseTakeawayConnections({
      bridge: network.bridge,
      timer: clock.timer,
      settings: settings.dynamic,
      tconnectIds: tconnectIds.dynamic,
      forceReconnect,
      authData,
    }),
  );
  const shown = () => {
    const states = status.current.read();
    return states && [states.moraine, states.takeaway, states.tconnect].map(({ tag }) => tag).join(" ");
  };
  return { ...network, clock, settings, tconnectIds, forceReconnect, status, shown, end };
}
/** With all three others there, and what they got at the start taken away. */
function startWhole() {
  const relay = start();
  const [gateway, service, app] = [relay.to("ws://gateway").open(), relay.to("ws://relay").open(), relay.connect()!];
  service.take();
  return { ...relay, gateway, service, app };
}
const envelope = (source: string, payload: string): string =>
  `{"targets":["Moraine"],"source":"${source}","payload":${payload}}`;

test("the relay service first learns who asks, then both programs' frames; what it sends reaches those it names", () => {
  const { to, connect } = start();
  const [gateway, service] = [to("ws://gateway").open(), to("ws://relay").open()];
  const app = connect()!;
  expect(service.take()).toEqual([
    '{"tconnectIds":["aaa"],"authToken":"secret","securityPolicy":"unrestricted","locale":"PL","appVersion":"1"}',
  ]);
  gateway.say('5:::{"order": 1}');
  app.say('5:::{"ok":1}', false);
  gateway.say("2:::");
  app.say("2:::");
  expect(app.take()).toEqual(['<5:::{"order": 1}>']);
  expect(gateway.take()).toEqual(['5:::{"ok":1}', "<2:::>"]);
  expect(service.take()).toEqual([envelope("Takeaway", '{"order":1}'), envelope("TConnect", '{"ok":1}')]);

  service.say('{"source":"Moraine","targets":["TConnect","Takeaway","Moraine","TConnect"],"payload":{"a":1}}', false);
  expect([app.take(), gateway.take()]).toEqual([['<5:::{"a":1}>', '<5:::{"a":1}>'], ['<5:::{"a":1}>']]);
  expect(lines.join()).not.toContain("secret");
});

test("what can't be read is reported to the relay service, and still reaches the other program", () => {
  const { gateway, service, app } = startWhole();
  const log = (source: string, message: string): string =>
    envelope(source, JSON.stringify({ name: "Ventarro log", args: [{ message }] }));
  gateway.say("?");
  service.say("pong", false);
  expect(app.take()).toEqual(["<?>"]);
  expect(service.take()).toEqual([
    log("Takeaway", '[Takeaway] Failed to parse message: (TypeMismatch "JSON"). Msg: ?'),
    log("Moraine", '[Moraine] Failed to parse received message: (TypeMismatch "JSON")'),
  ]);
});

test("a frame waits up to 75 seconds for the terminal app, then it is dropped and the console says so", async () => {
  const { clock, connect, to } = start();
  const gateway = to("ws://gateway").open();
  to("ws://relay").open();
  gateway.say("5:::1");
  await clock.pass(10_000);
  const app = connect()!;
  await clock.pass(4_999);
  expect(app.take()).toEqual([]);
  await clock.pass(1);
  expect(app.take()).toEqual(["<5:::1>"]);

  app.end();
  gateway.say("5:::2");
  const told = "error [Takeaway] Failed to send msg to T-Connect: No connection available";
  await clock.pass(74_999);
  expect(lines).not.toContain(told);
  await clock.pass(1);
  expect(lines.filter((line) => line === told)).toHaveLength(1);
});

test.each(["service", "gateway", "app"] as const)("a silent %s is given up at the fifth tick", async (name) => {
  const relay = startWhole();
  const others = [relay.service, relay.gateway, relay.app].filter((socket) => socket !== relay[name]);
  const pass = async (seconds: number): Promise<void> => {
    for (let i = 0; i < seconds; i += 10) {
      for (const socket of others) socket.say("2:::");
      await relay.clock.pass(10_000);
    }
  };
  await pass(70);
  relay[name].say("2:::");
  await pass(80);
  expect(relay[name].ending).toBeUndefined();
  await pass(10);
  expect(relay[name].ending).toBe(name === "gateway" ? "1000 " : "terminated");
  expect(others.map(({ ending }) => ending)).toEqual([undefined, undefined]);
});

test.each([
  ...[1000, 1003, 1007, 1014, 3000, 4999].map((code) => [code, "1012 bye"] as const),
  ...[1004, 1005, 1006, 1015, 2999, 5000].map((code) => [code, "terminated"] as const),
])("the gateway's end with code %i ends the terminal app's connection: %s", (code, ending) => {
  const { gateway, app } = startWhole();
  gateway.end(code, "bye");
  expect(app.ending).toBe(ending);
});

test("a close event that comes late ends its own socket's tick, and leaves the newer socket alone", async () => {
  const { clock, gateway, service, to, connect, app, shown } = startWhole();
  const whole = clock.pending();
  const newer = connect()!;
  expect(app.ending).toBe("terminated");
  app.end();
  Object.assign(service, { state: 3 }); // closed, but the event is still on its way
  await clock.pass(5000);
  const next = to("ws://relay").open();
  expect(next).not.toBe(service);
  service.end();
  expect([shown(), clock.pending()]).toEqual(["Disconnected Healthy Healthy", whole]); // found before the reconnection
  await clock.pass(5000);
  expect(shown()).toBe("Healthy Healthy Healthy");
  newer.say("5:::1");
  expect(gateway.take()).toEqual(["<5:::1>"]);

  // Let go of by the relay, which holds none until the next check.
  next.state = 7;
  await clock.pass(5000);
  expect(next.ending).toBe("1000 ");
  to("ws://relay").open();
  next.end();
  expect(clock.pending()).toBe(whole);
});

const faults = ["cut", "silent", "rubbish", "restart"] as const;
const parties = ["ws://relay", "ws://gateway", "T-Connect"] as const;
const groups = [1, 2, 3, 4, 5, 6, 7].map((bits) => parties.filter((_, i) => bits & (1 << i)));
test.each(faults.flatMap((fault) => groups.map((group) => [fault, group] as const)))(
  "after a fault (%s) of %j the relay stands again, and nothing of before is left",
  async (fault, group) => {
    const { clock, sockets, connect, shown, end } = start();
    const isStruck = ({ url }: MemorySocket): boolean => group.some((one) => one === url);
    const closing = new Map<MemorySocket, number>();
    let present: (typeof faults)[number] | undefined;
    const faultOf = (socket: MemorySocket) => (isStruck(socket) ? present : undefined);
    /** What the others do in a second. */
    function live(second: number): void {
      for (const socket of sockets) {
        const isSilent = faultOf(socket) === "silent";
        if (socket.state === 0) {
          if (faultOf(socket) === "restart") socket.end();
          else socket.open();
        } else if (socket.state === 1) {
          if (faultOf(socket) === "rubbish") socket.say("\u0000{", false);
          if (second % 30 === 0 && !isSilent) socket.say("2:::");
        } else if (socket.state === 2) {
          // Who is silent confirms no end, and the system gives up after half a minute.
          const since = closing.get(socket) ?? second;
          closing.set(socket, since);
          if (!isSilent || socket.ending === "terminated") socket.end(1000);
          else if (second - since > 30) socket.end(1006);
        }
      }
      const hasApp = sockets.some(({ url, state }) => url === "T-Connect" && state < 3);
      if (!hasApp && !(present === "restart" && group.includes("T-Connect"))) connect();
    }
    let second = 0;
    async function pass(seconds: number): Promise<void> {
      for (const last = second + seconds; second < last; second++) {
        live(second);
        clock.advance(1000);
        await Promise.resolve();
      }
    }
    await pass(10);
    expect(shown()).toBe("Healthy Healthy Healthy");
    const whole = clock.pending();

    present = fault;
    if (fault === "cut" || fault === "restart") for (const one of sockets.filter(isStruck)) one.end();
    await pass(fault === "silent" ? 100 : 20);
    present = undefined;
    await pass(fault === "silent" ? 40 : 10);
    expect(shown()).toBe("Healthy Healthy Healthy");

    await pass(80);
    expect(shown()).toBe("Healthy Healthy Healthy");
    const open = sockets.filter(({ state }) => state < 3);
    expect(open.map(({ url }) => url).sort()).toEqual([...parties].sort());
    expect(clock.pending()).toBe(whole);
    const [app, gateway, service] = [...parties].sort().map((url) => open.find((one) => one.url === url)!);
    for (const socket of open) socket.take();
    gateway!.say("5:::1");
    expect([app!.take(), service!.take()]).toEqual([["<5:::1>"], [envelope("Takeaway", "1")]]);

    end();
    await pass(80);
    expect([clock.pending(), sockets.filter(({ state }) => state < 3)]).toEqual([0, []]);
  },
);

test("changed settings count at once; a mistyped address says so, keeps nothing open, and can be corrected", async () => {
  const { clock, settings, status, servers, sockets, shown, to } = start();
  settings.write({ ...usual, moraineAddress: "relay:8442" });
  expect([status.failure.read(), shown(), servers.size]).toEqual(["Invalid URL: relay:8442", undefined, 0]);
  for (const socket of sockets) expect(socket.ending).toBe("1000 ");
  expect(lines).toContain("error Error: Invalid URL: relay:8442");
  settings.write({ ...usual, moraineAddress: "ws://other", tconnectPort: 5 });
  expect([status.failure.read(), shown()]).toEqual([undefined, "Connecting Connecting Disconnected"]);
  expect([to("ws://other").state, ...Array.from(servers, ({ address }) => address)]).toEqual([0, "127.0.0.1:5"]);
  settings.write(undefined);
  expect([shown(), servers.size]).toEqual([undefined, 0]);
  for (const socket of sockets) socket.end();
  expect(clock.pending()).toBe(1); // the next check
});

test("a restart and new restaurants make the relay anew; the terminal app then finds the new server", async () => {
  const { clock, forceReconnect, tconnectIds, gateway, app, to, connect } = startWhole();
  forceReconnect.modify((count) => count + 1);
  expect([gateway.ending, app.ending]).toEqual(["1000 ", undefined]);
  gateway.end(1000);
  expect(app.ending).toBe("1012 ");
  const next = connect()!;
  to("ws://gateway").end(); // it can't be reached
  expect(next.ending).toBe("terminated");
  const last = connect()!;
  tconnectIds.write(["bbb"]);
  expect(last.ending).toBe("1012 "); // no gateway whose end could end it
  const service = to("ws://relay").open();
  expect(service.take()[0]).toContain('"tconnectIds":["bbb"]');
  for (const socket of [app, next, last]) socket.end();
  await clock.pass(0);
});
