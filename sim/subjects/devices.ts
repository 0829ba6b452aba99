import { optional, record, string } from "../../src/core/schema.ts";
import { decodeJsonText } from "../../src/core/jsonText.ts";
import { deviceChecks } from "../../src/device/mobileDevice.ts";
import { command, optionField, switchField } from "../command.ts";
import { changeHosts, serveHostPage, tellPages } from "../hosts/hostPages.ts";
import { hostScript } from "../hosts/hostScript.ts";
import { callFaults, phoneButtons } from "../hosts/hostState.ts";
import { serveTunnel } from "../hosts/tcpTunnel.ts";
import { isOwnOrigin } from "../ownOrigin.ts";
import type { Reply, Subject, Visit } from "../subject.ts";

const hostRequest = record({ url: string, method: string, body: optional(string) });

/** The request that a host makes for its page, outside the page's restrictions. */
async function fetchForPage({ headers, body }: Visit): Promise<Reply> {
  if (!isOwnOrigin(headers)) return { status: 403, json: { message: "Only for pages of this server" } };
  const request = decodeJsonText(hostRequest, String(body));
  if (!request.ok) return { status: 400, json: { message: request.error } };
  const { url, method, body: sent } = request.value;
  try {
    const answer = await fetch(url, { method: method.toUpperCase(), ...(sent !== undefined && { body: sent }) });
    return { json: { status: answer.status, text: await answer.text() } };
  } catch (error) {
    const { cause, message } = error as Error;
    return { json: { error: cause instanceof Error && cause.message ? cause.message : message } };
  }
}

const bluetoothCalls = ["enable", "list", "discoverUnpaired", "connect", "disconnect", "isConnected", "write"] as const;
const updates = ["works", "download fails", "installation fails"] as const;
const pagesText = (count: number): string => (count === 1 ? "one page" : `${count} pages`);

/** The phones and desktop shells around the program's pages. */
export const devices: Subject = {
  pageScript: hostScript,
  sockets: { "/simulator/host": serveHostPage, "/simulator/tcp": serveTunnel },
  routes: { "/simulator/fetch": fetchForPage },

  answers: {
    getUpgradeAvailable: (_, { world }) => (world.hostState.isUpgradeReady ? "UpgradeAvailable" : "AlreadyUpToDate"),
  },

  commands: {
    pressButton: command(
      "Somebody uses the phone: back, away, back in front",
      { button: optionField("backbutton", phoneButtons) },
      (world, { button = "backbutton" }) => {
        const count = tellPages(world, { tag: "Button", button }, ({ host }) => host === "android" || host === "ios");
        return `${button} on ${pagesText(count)}`;
      },
    ),
    clickNotification: command("Somebody touches the phone's last notification", {}, (world) => {
      const count = tellPages(world, { tag: "ClickNotification" }, ({ host }) => host === "android" || host === "ios");
      return `On ${pagesText(count)}`;
    }),
    changePhoneSetting: command(
      "A phone's setting goes wrong, or right again",
      {
        problem: optionField("isNotificationPermissionDenied", deviceChecks),
        on: switchField(true),
      },
      (world, { problem = "isNotificationPermissionDenied", on }) => {
        const others = world.hostState.problems.filter((other) => other !== problem);
        changeHosts(world, { problems: on ? [...others, problem] : others });
        return `Wrong on every phone: ${world.hostState.problems.join(", ") || "nothing"}`;
      },
    ),
    bluetoothFault: command(
      "Calls of the phone's Bluetooth misbehave",
      {
        call: optionField("connect", bluetoothCalls),
        fault: optionField("all calls work again", callFaults),
      },
      (world, { call = "connect", fault }) => {
        changeHosts(world, { bluetooth: fault ? { ...world.hostState.bluetooth, [call]: fault } : {} });
        const faults = Object.entries(world.hostState.bluetooth).map(([name, what]) => `${name} ${what}`);
        return faults.join(", ") || "Bluetooth works";
      },
    ),
    publishUpgrade: command(
      "A newer version of the terminal is there",
      { on: switchField(true), onPhones: optionField("works", updates) },
      (world, { on, onPhones = "works" }) => {
        changeHosts(world, { isUpgradeReady: on, packageUpdate: onPhones });
        return on ? "Terminals ask when they start, and every four hours" : "All terminals are up to date";
      },
    ),
  },
};
