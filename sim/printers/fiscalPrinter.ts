import type { World } from "../world.ts";
import type { Device } from "./device.ts";
import type { FiscalDeviceName } from "./fiscalMemory.ts";
import { FiscalWorks } from "./fiscalWorks.ts";
import { TcpDevice } from "./tcpDevice.ts";

/** One whole message of the terminal: its bytes, and the same as text, a character for each byte. */
export interface Frame {
  readonly bytes: Uint8Array;
  readonly text: string;
}
/** How a family of fiscal printers talks. Replies are ASCII. */
export interface FiscalLanguage {
  /** What each message ends with. */
  readonly end: string;
  /** The command's name, as faults name it. */
  readonly commandOf: (frame: Frame) => string;
  /** Obeys and answers, perhaps later, perhaps not at all. */
  readonly obey: (frame: Frame, works: FiscalWorks, device: Device) => string | undefined | Promise<string | undefined>;
  readonly refusal: (frame: Frame, code: number) => string;
  /** Makes a reply unreadable. */
  readonly garble: (reply: string) => string;
}

const polish = new TextDecoder("windows-1250");
const pause = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));

const controls: { readonly [character: string]: string } = {
  "\x02": "STX",
  "\x03": "ETX",
  "\t": "TAB",
  "\n": "LF",
  "\x1c": "FS",
  "\x1d": "GS",
  "\x1e": "RS",
  "\x1f": "US",
};
/** The text with its control characters written out. */
const visible = (text: string): string =>
  Array.from(text, (character) =>
    character < " " ? `[${controls[character] ?? character.charCodeAt(0).toString(16)}]` : character,
  ).join("");

/** A fiscal printer whose receipts appear in `world.paper`. Fails when the port is in use. */
export async function startFiscalPrinter(
  world: World,
  name: FiscalDeviceName,
  language: FiscalLanguage,
  port = 0,
): Promise<TcpDevice> {
  const works = new FiscalWorks(world, name);
  async function answer(frame: Frame): Promise<string | undefined> {
    const command = language.commandOf(frame);
    const { refuse, silent, garbled, slow } = device.faults;
    if (refuse?.command === command) return language.refusal(frame, device.strike("refuse")!.code);
    const reply = await language.obey(frame, works, device);
    if (silent === command) return void device.strike("silent");
    if (slow === command && device.strike("slow")) await pause(20_000);
    return reply !== undefined && garbled === command && device.strike("garbled") ? language.garble(reply) : reply;
  }
  const device: TcpDevice = new TcpDevice(port, (send) => {
    let unread: readonly number[] = [];
    let isOpen = true;
    let answered = Promise.resolve();
    works.beginConversation();
    /** In two pieces, as networks may deliver it. */
    async function reply(frame: Frame): Promise<void> {
      if (!isOpen) return;
      works.note("received", visible(frame.text));
      const text = await answer(frame);
      if (text === undefined) return;
      works.note("sent", visible(text));
      const bytes = Buffer.from(text, "latin1");
      const half = bytes.length >> 1;
      send(bytes.subarray(0, half));
      await pause(1);
      send(bytes.subarray(half));
    }
    return {
      receive(received) {
        unread = [...unread, ...received];
        for (;;) {
          const text = polish.decode(Uint8Array.from(unread));
          const start = text.indexOf(language.end);
          if (start < 0) return;
          const length = start + language.end.length;
          const frame = { bytes: Uint8Array.from(unread.slice(0, length)), text: text.slice(0, length) };
          unread = unread.slice(length);
          answered = answered.then(() => reply(frame));
        }
      },
      end: () => void (isOpen = false),
    };
  });
  await device.open();
  world.hardware.devices.set(name, device);
  return device;
}
