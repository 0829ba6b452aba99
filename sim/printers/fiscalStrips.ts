/*
 * Draws a fiscal device's column on the paper page as HTML, together with its status note and the
 * buttons that switch faults on and off. It reads three places in the world: the device's memory
 * for an unfinished receipt, its strip of paper for what was printed, and the running device for
 * its port and faults. Rows of text become paragraphs on a paper, and each printout folds out to
 * the frames that were exchanged for it. Nothing here changes the world; a button merely carries
 * the command and values that the page's script posts on a click.
 */
import { escapeHtml } from "../../src/core/escapeHtml.ts";
import type { World } from "../world.ts";
import { faultTexts } from "./device.ts";
import type { Faults } from "./device.ts";
import { fiscalDevices } from "./fiscalMemory.ts";
import type { FiscalDeviceName, FiscalPrintout } from "./fiscalMemory.ts";
import { dailyReportRows, receiptRows } from "./fiscalRows.ts";
import type { Row } from "./fiscalRows.ts";
import type { Strip } from "./strip.ts";

/**
 * The lists of posnet, elzab and novitus start with these, while fiscalRegister has switches of
 * its own. Button ids count positions in the list, so one added here shifts the ids of those after
 * it.
 */
const common = [
  ["Off", { off: true }],
  ["No paper", { noPaper: true }],
  ["Receipt left open", { receiptOpen: true }],
] as const;
/** What a click makes go wrong; `printerFault` can do more. */
const faultButtons: {
  /**
   * Keyed by device name, so a new fiscal device doesn't compile until it has its list.
   */
  readonly [N in FiscalDeviceName]: readonly (readonly [label: string, faults: Partial<Faults>])[];
} = {
  posnet: [
    ...common,
    ["No drawer", { noDrawer: true }],
    ["Refuse a line", { refuse: { command: "trline", code: 2000 }, times: 1 }],
    ["Print, don't reply", { silent: "trftrend", times: 1 }],
  ],
  elzab: [
    ...common,
    ["Refuse a line", { refuse: { command: "LIT", code: 435 }, times: 1 }],
    ["Print, don't reply", { silent: "LCL", times: 1 }],
  ],
  novitus: [
    ...common,
    ["No drawer", { noDrawer: true }],
    ["Refuse a receipt", { refuse: { command: "paragon", code: 1 }, times: 1 }],
    ["Print, don't reply", { silent: "paragon", times: 1 }],
  ],
  fiscalRegister: [
    ["Off", { off: true }],
    ["Not online", { offline: true }],
    ["Status 500", { status: 500 }],
    ["Cancel the next receipt", { cancelled: true, times: 1 }],
    ["Nothing to print", { withoutPieces: true }],
    ["Report not taken", { reportRefused: true }],
  ],
};

/**
 * Leaving out `isPressed` makes a plain action button; `false` makes a switch that is off, which
 * still gets its `aria-pressed`.
 */
interface Button {
  readonly id: string;
  readonly label: string;
  readonly command: string;
  readonly values: object;
  readonly isPressed?: boolean;
  readonly isDisabled?: boolean;
}
/**
 * The values travel as JSON inside a quoted attribute, so they are escaped: a bare quote from the
 * JSON would end the attribute early. The browser undoes the escaping, and the script posts the
 * JSON as it was.
 */
const buttonHtml = ({ id, label, command, values, isPressed, isDisabled = false }: Button): string =>
  `<button id="${id}" data-command="${command}" data-values="${escapeHtml(JSON.stringify(values))}"${
    isPressed === undefined ? "" : ` aria-pressed="${isPressed}"`
  }${isDisabled ? " disabled" : ""}>${escapeHtml(label)}</button>`;

const rowHtml = ([left, right]: Row): string =>
  `<p class="row"><span>${escapeHtml(left)}</span>${right === undefined ? "" : `<span>${escapeHtml(right)}</span>`}</p>`;
/**
 * `isVoid` strikes the paper through, for cancelled receipts and for one still open.
 */
const paperHtml = (rows: readonly Row[], isVoid: boolean): string =>
  `<div class="paper${isVoid ? " isVoid" : ""}">${rows.map(rowHtml).join("")}</div>`;

/**
 * Each tag returns its own HTML without a default, so with strict checks a new kind of printout
 * fails to compile until it is drawn here.
 */
function printoutHtml(printout: FiscalPrintout): string {
  switch (printout.tag) {
    case "Receipt": {
      // A cancelled receipt is put on paper with an empty number, so a word stands in the number's
      // place.
      const { receiptNumber, isCancelled, recipient } = printout;
      const sent = recipient === undefined ? "" : `<h3>Sent to ${escapeHtml(recipient)}</h3>`;
      return sent + paperHtml(receiptRows(printout, isCancelled ? "anulowany" : receiptNumber), isCancelled);
    }
    case "Text":
      return paperHtml(
        printout.lines.map((line) => [line]),
        false,
      );
    case "DailyReport":
      return paperHtml(dailyReportRows(printout.receipts, printout.sums, printout.day), false);
    case "Drawer":
      return "<h3>Drawer opened</h3>";
    case "Beep":
      return "<h3>Beep</h3>";
  }
}
/**
 * Frames are escaped because some are XML themselves and would vanish into the page as tags.
 * `html` goes in as it is, so the caller must have escaped the texts in it.
 */
const unfolding = (html: string, frames: readonly string[]): string =>
  `<details><summary>${html}</summary><pre class="frames">${escapeHtml(frames.join("\n"))}</pre></details>`;

/** A fiscal device's paper, with an unfinished receipt on top, and the switches for what may go wrong. */
export function fiscalStrip(world: World, name: FiscalDeviceName): Strip {
  const { title, port } = fiscalDevices[name];
  const { receipt, lastNumber, frames } = world.fiscal[name];
  const device = world.hardware.devices.get(name);
  // Open either because the memory holds a receipt or because the fault pretends that one was
  // left; cancelling clears both.
  const isOpen = receipt !== undefined || device?.faults.receiptOpen === true;
  const parts = [
    `${name === "fiscalRegister" ? "localhost" : "127.0.0.1"}:${device?.port ?? port}`,
    isOpen ? "receipt open" : "no receipt open",
    name !== "fiscalRegister" && !device?.faults.noPaper && "has paper",
    lastNumber > 0 && `last receipt ${lastNumber}`,
    ...(device ? faultTexts(device.faults) : ["off"]),
  ];
  const buttons = faultButtons[name].map(([label, faults], i): Button => {
    // A switch counts as pressed when the device holds the same value for each of its keys.
    // Comparing as JSON lets `refuse`, an object, match by content. With `{ noPaper: true }` held,
    // "No paper" is pressed, while "Off" compares `true` with nothing and isn't.
    const isPressed = Object.keys(faults).every((key) => {
      const [wanted, held] = [faults[key as keyof Faults], device?.faults[key as keyof Faults]];
      return JSON.stringify(held) === JSON.stringify(wanted);
    });
    // Spreading `false` adds nothing, so a pressed switch posts the printer's name alone and one
    // not pressed adds its faults.
    const values = { printer: name, ...(!isPressed && faults) };
    return { id: `${name}-fault-${i}`, label, command: "printerFault", values, isPressed };
  });
  const cancel = {
    id: `${name}-cancel`,
    label: "Cancel open receipt",
    command: "cancelReceipt",
    values: { device: name },
  };
  // The id stays the same while the receipt grows, so the page's script keeps one row for it and
  // replaces that row when the number of frames has changed.
  const unfinished = receipt && {
    id: "open",
    time: undefined,
    version: frames.length,
    html: unfolding(paperHtml(receiptRows(receipt, "otwarty"), true), frames),
  };
  // A printout shares its array of frames with the device's memory, so frames noted after
  // printing, such as the reply, still join it until the next conversation starts a new array. The
  // growing length tells the page to draw the row again.
  const printouts = world.paper[name].map((printout) => ({
    id: `${printout.number}-${printout.time}`,
    time: printout.time,
    version: printout.frames.length,
    html: unfolding(printoutHtml(printout), printout.frames),
  }));
  // The unfinished receipt goes last because the page reverses the list, which puts it on top.
  return {
    name,
    title,
    width: 40,
    note: parts.filter(Boolean).join(" · "),
    buttons: [...buttons, { ...cancel, isDisabled: !isOpen }].map(buttonHtml).join(""),
    printouts: unfinished ? [...printouts, unfinished] : printouts,
  };
}
