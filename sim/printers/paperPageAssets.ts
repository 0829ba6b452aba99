/**
 * Holds the paper page's stylesheet and browser script as texts. The script fetches the page again
 * whenever the event stream opens, reopens or sends a message, and after a click has posted its
 * command. It drops rows whose id is gone, skips those with an unchanged version and replaces the
 * others, keeping them unfolded if they were. New rows are prepended from the oldest on, which
 * leaves the newest on top. Class names and ids must match the HTML built elsewhere, since the
 * script finds lists, notes and buttons by them.
 */
export const paperStyle = `
:root { color-scheme: light dark; --quiet: light-dark(#5c6270, #a3a8b5); }
* { box-sizing: border-box; }
body { margin: 0; font: 15px/1.4 system-ui, sans-serif; background: light-dark(#e4e6ec, #17181d); }
header { display: flex; flex-wrap: wrap; align-items: baseline; gap: 0 12px; padding: 12px 20px 0; }
h1 { font-size: 20px; margin: 0; }
h2 { font-size: 16px; margin: 0; }
h3 { font-size: 13px; font-weight: 500; margin: 0 0 4px; }
header p, .note, time { margin: 0; color: var(--quiet); }
.note, time { font-size: 13px; }
a { color: inherit; }
main { display: flex; gap: 28px; align-items: flex-start; padding: 12px 20px 40px; overflow-x: auto; }
section { flex: none; }
ul { list-style: none; margin: 8px 0 0; padding: 0; min-width: 220px; }
ul:empty::after { content: "Nothing yet"; color: var(--quiet); }
li { margin-bottom: 18px; }
summary { list-style: none; cursor: pointer; }
summary::-webkit-details-marker { display: none; }
.paper { width: calc(var(--width) + 28px); padding: 14px 14px 18px; background: #fffef8; color: #1d1d1f; font: 13px/1.35 "DejaVu Sans Mono", "Liberation Mono", Consolas, Menlo, monospace; box-shadow: 0 1px 5px #0003; }
.cut { --tooth: 8px; padding-bottom: 24px; mask: conic-gradient(from -45deg at 50% calc(100% - var(--tooth)), #0000, #000 1deg 89deg, #0000 90deg) 50% 100% / calc(2 * var(--tooth)) 100%; mask: linear-gradient(#000 0 0) top / 100% calc(100% - var(--tooth)) no-repeat, conic-gradient(from 135deg at 50% 0, #0000, #000 1deg 89deg, #0000 90deg) bottom / calc(2 * var(--tooth)) var(--tooth) repeat-x; }
.paper p { margin: 0; min-height: 1.35em; white-space: pre; }
.paper .row { display: flex; justify-content: space-between; gap: 1ch; white-space: pre-wrap; overflow-wrap: anywhere; }
.row span + span { flex: none; }
.isVoid { text-decoration: line-through; color: #8a8a8a; }
.buttons { display: flex; flex-wrap: wrap; gap: 4px; width: calc(var(--width) + 28px); margin-top: 6px; font-family: "DejaVu Sans Mono", "Liberation Mono", Consolas, Menlo, monospace; font-size: 13px; }
.buttons button { font: 13px/1.4 system-ui, sans-serif; padding: 3px 9px; border: 1px solid #8884; border-radius: 6px; background: light-dark(#fff, #2a2c34); color: inherit; cursor: pointer; }
.buttons button[aria-pressed=true] { background: #c01c1c; border-color: #c01c1c; color: #fff; }
.buttons button:disabled { opacity: 0.5; cursor: default; }
.left { text-align: left; }
.center { text-align: center; }
.right { text-align: right; }
.isBold { font-weight: 700; }
.isUnderlined { text-decoration: underline; }
.isDouble { font-size: 2em; line-height: 1.2; }
.isFault { color: #c01c1c; font-weight: 700; white-space: normal; }
.qr { margin: 6px 0; }
.qr svg { width: 130px; height: 130px; }
.qr small { display: block; overflow-wrap: anywhere; }
details pre { width: calc(var(--width) + 28px); max-height: 300px; overflow: auto; margin: 6px 0 0; font-size: 12px; }
details .frames { white-space: pre-wrap; word-break: break-all; }
iframe { width: 80mm; height: 60px; border: 0; background: #fff; box-shadow: 0 1px 5px #0003; }
`;

/** Takes over what is new and leaves alone what somebody has unfolded. */
export const paperScript = `
const fit = (frame) => {
  const measure = () => { frame.style.height = frame.contentDocument.documentElement.scrollHeight + "px"; };
  frame.addEventListener("load", measure);
  if (frame.contentDocument.readyState === "complete") measure();
};
document.querySelectorAll("iframe").forEach(fit);
const refresh = async () => {
  const fresh = new DOMParser().parseFromString(await (await fetch(location.href)).text(), "text/html");
  for (const list of document.querySelectorAll("ul")) {
    const rows = [...fresh.getElementById(list.id).children];
    for (const row of [...list.children]) if (!fresh.getElementById(row.id)) row.remove();
    for (const row of rows.reverse()) {
      const old = document.getElementById(row.id);
      if (old?.dataset.version === row.dataset.version) continue;
      if (old?.querySelector("[open]")) row.querySelector("details").open = true;
      if (old) old.replaceWith(row);
      else list.prepend(row);
      row.querySelectorAll("iframe").forEach(fit);
    }
  }
  for (const note of document.querySelectorAll(".note")) note.textContent = fresh.getElementById(note.id).textContent;
  for (const button of document.querySelectorAll("button")) {
    const now = fresh.getElementById(button.id);
    for (const { name, value } of now.attributes) button.setAttribute(name, value);
    button.disabled = now.disabled;
  }
};
document.addEventListener("click", async ({ target }) => {
  const { command, values } = target.dataset;
  if (!command) return;
  await fetch("/simulator/" + command, { method: "POST", body: values });
  refresh();
});
const events = new EventSource("/simulator/paper/events");
events.addEventListener("message", refresh);
events.addEventListener("open", refresh);
`;
