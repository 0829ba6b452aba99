import "../../src/ui/styles.css";
import { el, text } from "../../src/fennic/dom/builder.ts";
import { renderInBody } from "../../src/fennic/dom/mount.ts";
import { attr, withClass } from "../../src/fennic/dom/props.ts";

/** A subject of the page: whatever file of this folder exports `demos`, each with its title. */
export interface Demos {
  readonly [title: string]: () => void;
}
const files = import.meta.glob<{ readonly demos: Demos }>(["./*.ts", "!./page.ts"], { eager: true });
const subjects = Object.entries(files).map(([path, { demos }]) => [path.replace(/^\.\/|\.ts$/g, ""), demos] as const);

// The address can name one subject, as in kit.html#lists.
const wanted = window.location.hash.slice(1);
window.addEventListener("hashchange", () => window.location.reload());

renderInBody(() => {
  el("nav", [withClass("content-gutter")], () =>
    ["", ...subjects.map(([name]) => name)].forEach((name) => {
      el("a", [attr("href", `#${name}`), withClass("mdc-button")], () => text(name === "" ? "all" : name));
    }),
  );
  el("main", [], () => {
    for (const [name, demos] of subjects) {
      if (wanted !== "" && wanted !== name) continue;
      el("div", [withClass("container"), attr("data-subject", name)], () => {
        el("h1", [withClass("headline-primary")], () => text(name));
        for (const [title, demo] of Object.entries(demos)) {
          el("h2", [withClass("section-header")], () => text(title));
          demo();
        }
      });
    }
  });
});
