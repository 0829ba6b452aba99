/**
 * Styles the control page and gives it its behaviour, both as strings to be put into the HTML. The
 * script posts a form's values as JSON, shows the answer's message and then fetches the page
 * again, as it also does every 1.5 seconds while the tab is visible. Empty inputs become
 * undefined, which JSON.stringify drops, so the command's own default applies. A refresh matches
 * rows by id, keeps unchanged elements and carries over what was unfolded. Choices are renewed
 * only in forms whose fields are hidden, because new options would reset a selection being made.
 */
export const pageStyle = `
:root { color-scheme: light dark; --line: light-dark(#dfe2ea, #3a3d47); --card: light-dark(#fff, #22242b); --quiet: light-dark(#5c6270, #a3a8b5); --accent: light-dark(#1b1543, #b9b0ff); }
* { box-sizing: border-box; }
body { margin: 0; font: 15px/1.4 system-ui, sans-serif; background: light-dark(#f6f7f9, #17181d); }
header a { color: var(--accent); }
h2 label { display: inline; }
h2 select { width: auto; }
header, main { max-width: 1280px; margin: auto; padding: 12px 16px; }
header { display: flex; flex-wrap: wrap; align-items: baseline; gap: 0 12px; padding-bottom: 0; }
h1 { font-size: 20px; margin: 0; }
h2 { font-size: 15px; margin: 0 0 8px; }
ul + h2 { margin-top: 20px; }
p { margin: 0; color: var(--quiet); }
main { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 340px), 1fr)); gap: 20px; align-items: start; }
section { min-width: 0; }
ul { list-style: none; margin: 0; padding: 0; border: 1px solid var(--line); border-radius: 8px; background: var(--card); overflow: hidden; }
li { padding: 7px 12px; overflow-wrap: anywhere; }
li + li { border-top: 1px solid var(--line); }
.people li { position: relative; }
.people li:hover { background: light-dark(#eef0f6, #2b2e37); }
.people a { font-weight: 600; color: var(--accent); text-decoration: none; }
.people a::after { content: ""; position: absolute; inset: 0; }
.people span, small { display: block; }
small, time, .empty { color: var(--quiet); }
form { margin-bottom: 6px; }
.row { display: flex; gap: 6px; }
button { font: inherit; padding: 7px 12px; border: 1px solid var(--line); border-radius: 8px; background: var(--card); color: inherit; cursor: pointer; }
button:hover { border-color: var(--accent); }
.row button:first-child { flex: 1; text-align: left; }
.more { width: 44px; }
.fields { padding: 8px 12px; }
label { display: grid; grid-template-columns: 110px 1fr; align-items: center; gap: 8px; margin-bottom: 6px; }
input, select { font: inherit; min-width: 0; width: 100%; padding: 5px 8px; border: 1px solid var(--line); border-radius: 6px; background: var(--card); color: inherit; }
input[type=checkbox] { width: 18px; height: 18px; }
output { display: block; padding: 3px 12px 0; color: light-dark(#17663a, #7fd6a2); }
output:empty { display: none; }
.failed { color: light-dark(#b3261e, #ff9d95); }
.fine { color: light-dark(#17663a, #7fd6a2); }
summary { cursor: pointer; }
pre { margin: 6px 0 0; max-height: 300px; overflow: auto; white-space: pre-wrap; font-size: 12px; }
#rules button { float: right; margin-left: 8px; padding: 1px 10px; }
`;

/** Sends the forms as JSON, and keeps the lists up to date without closing what has been opened. */
export const pageScript = `
const run = async (name, values) => {
  const answer = await fetch("/simulator/" + name, { method: "POST", body: JSON.stringify(values) });
  const { message } = await answer.json();
  refresh();
  return { message, isFine: answer.ok };
};
const parsed = (text) => { try { return JSON.parse(text); } catch { return text; } };
const valueOf = (field) => {
  if (field.type === "checkbox") return field.checked;
  if (field.value === "") return undefined;
  return field.type === "number" || field.tagName === "SELECT" || "json" in field.dataset ? parsed(field.value) : field.value;
};
const host = document.getElementById("host");
const nameHost = () => {
  for (const link of document.querySelectorAll(".people a")) {
    const address = new URL(link.href);
    address.search = host.value === "desktop" ? "" : "?host=" + host.value;
    link.href = address.href;
  }
};
host.addEventListener("change", nameHost);
nameHost(); // the browser may have kept the choice
for (const form of document.forms) {
  const fields = form.querySelector(".fields");
  form.querySelector(".more")?.addEventListener("click", ({ currentTarget }) => {
    fields.hidden = !fields.hidden;
    currentTarget.setAttribute("aria-expanded", String(!fields.hidden));
  });
  form.addEventListener("submit", async (event) => {
    event.preventDefault();
    const controls = [...form.querySelectorAll("[name]")];
    const { message, isFine } = await run(form.dataset.command, Object.fromEntries(controls.map((one) => [one.name, valueOf(one)])));
    const output = form.querySelector("output");
    output.textContent = message;
    output.className = isFine ? "" : "failed";
  });
}
document.addEventListener("click", ({ target }) => {
  if (target.dataset.rule) run("removeRule", { number: Number(target.dataset.rule) });
});
const refresh = async () => {
  const text = await (await fetch(location.href)).text();
  const fresh = new DOMParser().parseFromString(text, "text/html");
  for (const list of document.querySelectorAll("[data-live]")) {
    const rows = [...fresh.getElementById(list.id).children].map((row) => {
      const old = document.getElementById(row.id);
      if (old?.querySelector("[open]")) row.querySelector("details").open = true;
      return old?.outerHTML === row.outerHTML ? old : row;
    });
    if (rows.length !== list.children.length || rows.some((row, i) => row !== list.children[i])) list.replaceChildren(...rows);
  }
  for (const form of document.querySelectorAll("form:has(.fields[hidden])")) {
    for (const select of form.querySelectorAll("select")) {
      select.innerHTML = fresh.querySelector("[data-command=" + form.dataset.command + "] [name=" + select.name + "]").innerHTML;
    }
  }
};
setInterval(() => { if (!document.hidden) refresh().catch(() => undefined); }, 1500);
`;
