/*
 * Renders the simulator's control page as one HTML string from the current state of the world.
 * Commands become forms whose field labels are the names sent in the POST, while messages, rules
 * and calls become lists that the page script compares with a newly fetched copy. That script
 * finds its way by ids and data attributes, so the ids of rows have to stay the same from one
 * rendering to the next. Text from the world goes through escapeHtml or attributes before it
 * enters the markup.
 */
import { escapeHtml } from "../src/core/escapeHtml.ts";
import type { Command, Field } from "./command.ts";
import { pageScript, pageStyle } from "./controlPageAssets.ts";
import { hosts } from "./hosts/hostState.ts";
import type { Host } from "./hosts/hostState.ts";
import { ruleText } from "./rules.ts";
import { simulatorPage, timeElement } from "./simulatorPage.ts";
import type { Reply, Visit } from "./subject.ts";
import { subjects } from "./subjects.ts";
import type { Call, Message, StaffMember, World } from "./world.ts";

/**
 * False leaves an attribute out, true writes the bare name, and anything else becomes an escaped
 * quoted value. Each one starts with a space, so the result can follow a tag name directly: {
 * name: "a", checked: false } gives ' name="a"'.
 */
const attributes = (values: { readonly [name: string]: string | boolean }): string =>
  Object.entries(values)
    .filter(([, value]) => value !== false)
    .map(([name, value]) => (value === true ? ` ${name}` : ` ${name}="${escapeHtml(String(value))}"`))
    .join("");

/** Where somebody logs in. Each name below localhost keeps its own session, so several people fit into one browser. */
export function loginAddress({ name, loginCode }: StaffMember, { protocol, hostname, port }: URL): string {
  // Matches localhost, names below it, addresses starting with 127. and the IPv6 loopback. Any
  // other host is kept as it is, since a name put in front of it need not resolve; there, all
  // people share one session per browser.
  const isLocal = /(^|\.)localhost$|^127\.|^\[::1\]$/.test(hostname);
  const host = isLocal ? `${name}.localhost` : hostname;
  // URL.port is empty for a protocol's default port, and then the colon is left out too.
  return `${protocol}//${host}${port && `:${port}`}/#Login?authCode=${loginCode}`;
}

/**
 * The link's target is the member's name, so a second click reuses that person's tab. The phone
 * loses its first three characters, which turns +48512100201 into 512100201.
 */
const person = (member: StaffMember, page: URL): string => `<li>
  <a${attributes({ href: loginAddress(member, page), target: member.name })}>${escapeHtml(member.info.fullName)}</a>
  <span>${escapeHtml(member.job)}</span>
  <small>${escapeHtml(`${member.name} · phone ${member.info.phone?.slice(3) ?? ""} · code ${member.loginCode}`)}</small>
</li>`;

/** Labels are the names that scripts send: "inMinutes" reads "in minutes". */
const labelText = (label: string): string => label.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

/**
 * Draws the input for one field; its name attribute is the key under which the page script sends
 * the value.
 */
function control(world: World, label: string, { input }: Field<unknown>): string {
  switch (input.kind) {
    case "switch":
      return `<input type="checkbox"${attributes({ name: label, checked: input.value })}>`;
    case "choice": {
      // Values are written as JSON so that the script can restore their type: the number 5 becomes
      // 5, while the word "5" keeps its quotes.
      const options = input.options(world).map(([value, text]) => {
        return `<option${attributes({ value: JSON.stringify(value) })}>${escapeHtml(text)}</option>`;
      });
      // The script sends nothing for the empty value of the first option, so the command reads
      // undefined, which is what the blank text describes.
      return `<select${attributes({ name: label })}><option value="">${escapeHtml(input.blank)}</option>${options.join("")}</select>`;
    }
    case "number":
      // Without step="any" the browser would refuse fractions when the form is submitted.
      return `<input type="number" step="any"${attributes({ name: label, value: input.value })}>`;
    case "text":
      return `<input${attributes({ name: label, value: input.value })}>`;
    case "json":
      // The script looks for data-json to tell this input from plain text, and parses what was
      // typed. Text that isn't valid JSON is sent as a string.
      return `<input data-json${attributes({ name: label, value: input.value, placeholder: "JSON" })}>`;
  }
}

function commandForm(world: World, [name, { title, fields }]: readonly [string, Command]): string {
  const controls = Object.entries(fields).map(
    ([label, field]) => `<label><span>${labelText(label)}</span>${control(world, label, field)}</label>`,
  );
  // With type="button" a click only unfolds the fields; a button without a type would submit the
  // form.
  const more = `<button type="button" class="more" aria-expanded="false"${attributes({ title: `Choices for: ${title}` })}>⋯</button>`;
  return `<form${attributes({ "data-command": name })}>
  <div class="row"><button>${escapeHtml(title)}</button>${controls.length > 0 ? more : ""}</div>
  <div class="fields" hidden>${controls.join("")}<small>POST /simulator/${name}</small></div>
  <output></output>
</form>`;
}

/**
 * The index in the id is the position in world.messages, taken before the list is reversed.
 * Messages added at the end therefore leave older ids alone, and an opened row stays open on
 * refresh.
 */
function messageRow(world: World, { time, kind, text }: Message, i: number): string {
  // Only the first line shows at once. "Code\n1234" gives a row headed "Code" that unfolds to
  // "1234", and a text of one line gets no details element.
  const [first = "", ...rest] = text.split("\n");
  const head = `${timeElement(world, time)} <b>${escapeHtml(kind)}</b> ${escapeHtml(first)}`;
  const more = `<details><summary>${head}</summary><pre>${escapeHtml(rest.join("\n"))}</pre></details>`;
  return `<li id="message-${time}-${i}">${rest.length > 0 ? more : head}</li>`;
}

/**
 * A call without an outcome shows "…" and counts as fine, so it doesn't look failed while it
 * waits. Params that are already a string are shown as they are, others as indented JSON.
 */
function callRow(world: World, { number, time, staff = "–", name, params, outcome = "…" }: Call): string {
  const isFine = outcome === "ok" || outcome === "…";
  return `<li id="call-${number}"><details><summary>${timeElement(world, time)} <b>${escapeHtml(name)}</b> ${escapeHtml(staff)}
  <span${attributes({ class: isFine ? "fine" : "failed" })}>${escapeHtml(outcome)}</span></summary>
  <pre>${escapeHtml(typeof params === "string" ? params : JSON.stringify(params, null, 2))}</pre></details></li>`;
}

/**
 * The mapped type demands a name for each Host, so a new host without one fails to compile.
 */
const hostNames: { readonly [H in Host]: string } = {
  desktop: "the desktop shell",
  browser: "a browser",
  android: "an Android phone",
  ios: "an iPhone",
};
const hostOptions = hosts.map((host) => `<option value="${host}">${hostNames[host]}</option>`).join("");

/**
 * data-live marks the list for refreshing. The placeholder has an id of its own, so the script can
 * compare and replace it like any other row.
 */
const list = (id: string, empty: string, rows: readonly string[]): string =>
  `<ul id="${id}" data-live>${rows.length > 0 ? rows.join("") : `<li id="${id}-empty" class="empty">${empty}</li>`}</ul>`;

/** The simulator's own page: who can log in, what can be made to happen, and what has happened. */
export function controlPage(world: World, { url }: Visit): Reply {
  const people = world.staff.all().map((member) => person(member, url));
  const forms = subjects.flatMap((subject) =>
    Object.entries(subject.commands ?? {}).map((one) => commandForm(world, one)),
  );
  // The button carries the rule's number in data-rule, which a click handler on the whole document
  // turns into a removeRule command. Rows that are replaced later thus need no handlers of their
  // own.
  const rules = world.rules.map(
    (rule) =>
      `<li id="rule-${rule.number}"><button data-rule="${rule.number}">End</button>${escapeHtml(ruleText(rule))}</li>`,
  );
  // map and the spread both make new arrays, so reverse leaves the world's own lists in their
  // order. Of 250 calls, the page shows number 250 of the list first and number 151 last.
  const body = `<header><h1>Simulator</h1><p>The restaurants' world behind this terminal. Nothing here is real.</p>
<a href="/simulator/paper" target="paper">What the printers print</a></header>
<main>
<section><h2><label for="host">Open the terminal in</label> <select id="host">${hostOptions}</select></h2><ul class="people">${people.join("")}</ul></section>
<section><h2>Make something happen</h2>${forms.join("")}</section>
<section><h2>Sent out</h2>${list("messages", "Login codes and mails appear here.", world.messages.map((message, i) => messageRow(world, message, i)).reverse())}
<h2>Rules for calls</h2>${list("rules", "All calls are answered at once.", rules)}
<h2>Calls</h2>${list(
    "calls",
    "No terminal has called yet.",
    [...world.calls]
      .slice(-100)
      .reverse()
      .map((call) => callRow(world, call)),
  )}</section>
</main>`;
  return simulatorPage({ title: "Simulator", style: pageStyle, script: pageScript, body });
}
