/*
 * Builds the simulator's paper page and tells open pages when to look again. Each printer becomes
 * a strip with a title, a note, perhaps buttons, and its printouts; the strips are then turned
 * into HTML by one common function, whatever kind of printer they come from. Kitchen, bar and
 * bluetooth tickets and the desktop's pages are drawn here, fiscal paper elsewhere. The event
 * stream carries no content: a page that hears of a change fetches the whole page anew and
 * compares rows by id and version.
 */
import type { ServerResponse } from "node:http";
import { renderSVG } from "uqr";
import { escapeHtml } from "../../src/core/escapeHtml.ts";
import { simulatorPage, timeElement } from "../simulatorPage.ts";
import type { Reply } from "../subject.ts";
import { haveSamePerson } from "../tokens.ts";
import type { World } from "../world.ts";
import { faultTexts } from "./device.ts";
import { escPosPrinters } from "./escPosPrinters.ts";
import type { EscPosPrinter } from "./escPosPrinters.ts";
import type { Piece, Run, Ticket } from "./escPosReader.ts";
import { fiscalStrip } from "./fiscalStrips.ts";
import type { Printed, SystemPrintout } from "./paper.ts";
import { paperScript, paperStyle } from "./paperPageAssets.ts";
import type { Strip } from "./strip.ts";

/**
 * The names of the flags that are on become CSS classes, so a flag of a `Run` needs a rule of the
 * same name in `paperStyle`. Plain text gets no span.
 */
function runHtml({ text, ...look }: Run): string {
  const classes = Object.entries(look).flatMap(([name, on]) => (on ? [name] : []));
  return classes.length > 0 ? `<span class="${classes.join(" ")}">${escapeHtml(text)}</span>` : escapeHtml(text);
}
function pieceHtml(piece: Piece): string {
  if (piece.tag === "Line") return `<p class="${piece.alignment}">${piece.runs.map(runHtml).join("")}</p>`;
  const image = renderSVG(piece.text, { ecc: "M", border: 0 });
  return `<div class="qr ${piece.alignment}">${image}<small>${escapeHtml(piece.text)}</small></div>`;
}
/**
 * Sixteen bytes a line, two digits each: 10 is written as `0a`, and the byte at index 15 ends the
 * first line.
 */
const hexDump = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte, i) => byte.toString(16).padStart(2, "0") + (i % 16 === 15 ? "\n" : " ")).join("");

/**
 * The drawn ticket is the summary, so a click on the paper unfolds the bytes it was read from.
 */
const ticketHtml = ({ pieces, isCut, bytes }: Ticket): string => `<details>
  <summary class="paper${isCut ? " cut" : ""}">${pieces.map(pieceHtml).join("")}${
    isCut ? "" : '<p><span class="isFault">The connection ended before the cut</span></p>'
  }</summary>
  <pre>${hexDump(bytes)}</pre>
</details>`;
/**
 * The sandbox keeps scripts in the printed page from running, while `allow-same-origin` lets the
 * paper page's own script reach into the frame and measure its height.
 */
const pageHtml = ({ printerName, html, copies }: SystemPrintout): string =>
  `<h3>${escapeHtml(printerName)}${copies === 1 ? "" : `, ${copies} copies`}</h3>
<iframe sandbox="allow-same-origin" title="Printed page" srcdoc="${escapeHtml(html)}"></iframe>`;

const stripOf = <T>(
  head: Omit<Strip, "printouts">,
  printouts: readonly Printed<T>[],
  draw: (printout: T) => string,
): Strip => ({
  ...head,
  printouts: printouts.map((printout) => {
    const { number, time } = printout;
    return { id: `${number}-${time}`, time, html: draw(printout) };
  }),
});

/** Other terminals' tickets lie in the printer's queue until the terminal is open that it stands at. */
function waitingTickets({ printers, printJobs, staff }: World, port: number): readonly string[] {
  // Not all printers have a port, hence the check before comparing. Without a match the terminal
  // is undefined too, and the function reports nothing waiting.
  const printer = printers.all().find(({ info }) => "port" in info && info.port === port);
  const jobs = printJobs.all().filter(({ printerId }) => printerId === printer?.id);
  const terminal = printer?.terminalId;
  if (jobs.length === 0 || terminal === undefined) return [];
  const operator = staff.all().find(({ info }) => haveSamePerson(info.terminalId, terminal));
  return [`${jobs.length} waiting until ${operator?.name} has a terminal open`];
}

function ticketStrip(world: World, name: EscPosPrinter): Strip {
  const { title, width } = escPosPrinters[name];
  const device = world.hardware.devices.get(name);
  // A running device knows the port it really has; the configured one is shown while it is off.
  const port = device?.port ?? escPosPrinters[name].port;
  const parts = [
    name === "bluetooth" ? "phones find it by themselves" : `127.0.0.1:${port}`,
    `${width} characters`,
    ...(device ? faultTexts(device.faults) : ["off"]),
    ...waitingTickets(world, port),
  ];
  return stripOf({ name, title, width, note: parts.join(" · ") }, world.paper[name], ticketHtml);
}

/** Whoever adds a printer adds its strip here. */
function strips(world: World): readonly Strip[] {
  const names = world.hostState.systemPrinters.map(({ displayName }) => displayName).join(", ");
  return [
    ticketStrip(world, "kitchen"),
    ticketStrip(world, "bar"),
    ticketStrip(world, "bluetooth"),
    fiscalStrip(world, "posnet"),
    fiscalStrip(world, "elzab"),
    fiscalStrip(world, "novitus"),
    fiscalStrip(world, "fiscalRegister"),
    stripOf(
      { name: "system", title: "Desktop's printers", width: 48, note: names || "none" },
      world.paper.system,
      pageHtml,
    ),
  ];
}

/**
 * Ids start with the strip's name because numbering starts anew in each strip. Printouts without a
 * version get 0, so a row once shown is never replaced by the script.
 */
function stripHtml(world: World, { name, title, width, note, buttons = "", printouts }: Strip): string {
  const rows = printouts.map(
    ({ id, time, html, version = 0 }) =>
      `<li id="${name}-${id}" data-version="${version}">${time === undefined ? "" : timeElement(world, time)}${html}</li>`,
  );
  // Strips keep the oldest printout first, so the rows are reversed to put the newest on top.
  // `--width` sets the paper's width in characters for the stylesheet.
  return `<section style="--width: ${width}ch">
  <h2>${escapeHtml(title)}</h2><p class="note" id="${name}-note">${escapeHtml(note)}</p>${buttons && `<div class="buttons">${buttons}</div>`}
  <ul id="${name}">${rows.reverse().join("")}</ul>
</section>`;
}

/** What the printers have printed, as paper. */
export const paperPage = (world: World): Reply =>
  simulatorPage({
    title: "Paper",
    style: paperStyle,
    script: paperScript,
    body: `<header><h1>Paper</h1><p>What the printers have put out, the newest on top. <a href="/simulator">Simulator</a></p></header>
<main>${strips(world)
      .map((strip) => stripHtml(world, strip))
      .join("")}</main>`,
  });

/** Tells a page of each new printout. */
export function followPaper({ hardware: { paperReaders } }: World, response: ServerResponse): void {
  // The response is never ended here: it is an event stream that stays open for as long as the
  // page does.
  response.writeHead(200, { "Content-Type": "text/event-stream", "Cache-Control": "no-store" });
  // The empty line ends the event; without it the browser would go on waiting for more of it.
  const tell = (): void => void response.write("data: new\n\n");
  // A line that starts with a colon is a comment to the browser. Writing it sends the headers at
  // once, so the page's `open` event needn't wait for the first printout.
  response.write(": follows\n\n");
  paperReaders.add(tell);
  // Without this, closed pages would stay among the readers and be written to at each change.
  response.on("close", () => paperReaders.delete(tell));
}
