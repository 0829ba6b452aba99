/*
 * Builds small pieces of page in a real browser and reads back the markup, the order of steps and
 * what is left after the end. Each build goes into an element that is not in the document;
 * runBuilder returns the result of the build and a function that ends its scope. Tests write to a
 * ref before and after that end to see whether the page still follows it.
 */
import { expect, test } from "vitest";
import { onCleanup } from "../../core/environment.ts";
import { subscribeEventUnscoped } from "../event.ts";
import { newRef } from "../ref.ts";
import {
  addDomListener,
  domEvent,
  dynText,
  el,
  elDynAttrNS,
  elWithNode,
  rawHtml,
  runBuilder,
  text,
} from "./builder.ts";
import {
  attr,
  dynAttr,
  dynAttrs,
  dynAttrUnless,
  dynAttrWhen,
  dynClasses,
  dynClassUnless,
  dynClassWhen,
  dynProp,
  onDomClickPrevent,
  onDomClickRun,
  withClass,
  withClasses,
  withClassWhen,
} from "./props.ts";

const page = (): HTMLElement => document.createElement("div");

test("an element's body is built first, then its props act, then it enters its parent", () => {
  const parent = page();
  const steps: string[] = [];
  const [result, end] = runBuilder(parent, () => {
    text("before");
    const made = el(
      "section",
      [
        (element) =>
          void steps.push(`prop 1 with ${element.childNodes.length} child, in page: ${element.parentNode !== null}`),
        () => void steps.push("prop 2"),
        () => onCleanup(() => steps.push("end of prop")),
      ],
      () => {
        // This is the one child that the first prop finds, as the body is complete before any prop
        // acts.
        el("b", []);
        onCleanup(() => steps.push("end of body"));
        steps.push("body");
        return 7;
      },
    );
    onCleanup(() => steps.push("end of rest"));
    return made;
  });
  expect(result).toBe(7);
  expect(parent.innerHTML).toBe("before<section><b></b></section>");
  expect(steps).toEqual(["body", "prop 1 with 1 child, in page: false", "prop 2"]);
  end();
  // The first three steps belong to the build. The cleanups run in the order in which they were
  // registered, so the body's comes before the prop's.
  expect(steps.slice(3)).toEqual(["end of body", "end of prop", "end of rest"]);
});

test("texts and markup stand in their order; a text without a value leaves the page as it is", () => {
  const parent = page();
  const middle = newRef<string | undefined>(undefined);
  const [, end] = runBuilder(parent, () => {
    text("<a>");
    dynText(middle.dynamic);
    rawHtml("<i>1</i> and <i>2</i>");
  });
  // The five are the text, an empty text that keeps the place of the missing value, and the three
  // nodes of the markup: element, text, element.
  expect(parent.childNodes).toHaveLength(5);
  expect(parent.innerHTML).toBe("&lt;a&gt;<i>1</i> and <i>2</i>");
  // The second value, undefined, must not clear the text that the first has set.
  for (const value of ["new", undefined]) {
    middle.write(value);
    expect(parent.childNodes[1]!.textContent).toBe("new");
  }
  end();
  middle.write("late");
  expect(parent.childNodes[1]!.textContent).toBe("new");
  // The end has to let go of the dynamic too, or a ref that outlives the page would keep it.
  expect(middle.dynamic.node.references).toBe(0);
});

test("nothing can be built outside a build, in a subscription or in a listener that a build sets off", () => {
  const message = "Nothing is being built here";
  expect(() => text("x")).toThrow(message);
  const parent = page();
  let caught: unknown;
  runBuilder(parent, () => {
    const [button] = elWithNode("button", []);
    // An error thrown in a listener doesn't reach whoever calls click(), so it is caught here and
    // checked after the build.
    addDomListener("click", button, () => {
      try {
        text("x");
      } catch (error) {
        caught = error;
      }
    });
    // click() runs its listeners before it returns, thus in the middle of the build, and still
    // they can't build.
    button.click();
  });
  expect(String(caught)).toContain(message);
});

test("listeners of a scope end with it, those of an element stay with it", () => {
  const parent = page();
  const heard: string[] = [];
  const [button, end] = runBuilder(parent, () => {
    const [made] = elWithNode("button", [onDomClickRun(() => heard.push("element"))]);
    subscribeEventUnscoped(
      (type) => heard.push(type),
      domEvent(({ type }) => type, "click", made),
    );
    return made;
  });
  button.click();
  end();
  button.click();
  // The first click is heard by both, the second by the listener that came as a prop.
  expect(heard).toEqual(["element", "click", "element"]);
});

test("a link can be kept from being followed", () => {
  const parent = page();
  let clicks = 0;
  runBuilder(parent, () => el("a", [attr("href", "#elsewhere"), onDomClickPrevent(() => clicks++)]));
  // Unless the event is cancelable, preventDefault has no effect and defaultPrevented stays false.
  const click = new MouseEvent("click", { cancelable: true });
  parent.querySelector("a")!.dispatchEvent(click);
  expect([click.defaultPrevented, clicks]).toEqual([true, 1]);
});

test("attributes that follow a dynamic: only what differs is written, what is gone goes first", async () => {
  const parent = page();
  const attributes = newRef<Record<string, string> | undefined>(undefined);
  const [[element]] = runBuilder(parent, () => elDynAttrNS("http://www.w3.org/2000/svg", "svg", attributes.dynamic));
  expect([element.namespaceURI, element.attributes.length]).toEqual(["http://www.w3.org/2000/svg", 0]);
  const changes: string[] = [];
  // The callback has nothing to do: takeRecords empties the queue right after each write, before
  // the observer would be called.
  const observer = new MutationObserver(() => {});
  observer.observe(element, { attributes: true });
  for (const now of [{ href: "a", title: "t" }, { href: "a", title: "t" }, { id: "x", href: "b" }, {}]) {
    attributes.write(now);
    changes.push(
      observer
        .takeRecords()
        .map(({ attributeName }) => attributeName)
        .join(" "),
    );
  }
  // The second write is a new object with equal content and touches nothing. In the third, title
  // is gone and goes first, then id is added and href changes from a to b.
  expect(changes).toEqual(["href title", "", "title id href", "id href"]);
});

test("classes and attributes from several props", () => {
  const on = newRef(false);
  const names = newRef<readonly string[]>(["a b"]);
  const cases = [
    {
      props: [withClass("  one   two \n"), withClass(""), withClasses(["three", "one"])],
      off: 'class="one two three"',
    },
    { props: [withClassWhen(false, "no"), attr("title", "1"), attr("title", "2")], off: 'title="2"' },
    { props: [withClass("x"), dynClassWhen(on.dynamic, "y z")], off: 'class="x"', later: 'class="x y z"' },
    { props: [dynClassUnless(on.dynamic, "y")], off: 'class="y"', later: 'class=""' },
    { props: [dynAttrWhen(on.dynamic, "disabled", "true")], off: "", later: 'disabled="true"' },
    { props: [dynAttrUnless(on.dynamic, "hidden", "")], off: 'hidden=""', later: "" },
    {
      props: [attr("id", "i"), dynAttrs(on.dynamic.map((now) => (now ? {} : { name: "n" })))],
      off: 'id="i" name="n"',
      later: 'id="i"',
    },
    { props: [dynAttr("data-on", on.dynamic.map(String))], off: 'data-on="false"', later: 'data-on="true"' },
  ];
  // A case without a later state must look the same after the ref changes.
  for (const { props, off, later = off } of cases) {
    const parent = page();
    const [, end] = runBuilder(parent, () => el("p", props));
    // Dropping the space after the tag name lets one pattern fit an element with attributes and
    // one without.
    const shown = (wanted: string) => expect(parent.innerHTML.replace("<p ", "<p").trim()).toBe(`<p${wanted}></p>`);
    shown(off);
    on.write(true);
    shown(later);
    end();
    // Shows that the ended build no longer follows the ref, and sets the ref back for the next
    // case.
    on.write(false);
    shown(later);
  }
  const parent = page();
  runBuilder(parent, () =>
    el("input", [withClass("c d"), dynClasses(names.dynamic), dynProp("value", on.dynamic.map(String))]),
  );
  names.write(["b", " c "]);
  const input = parent.querySelector("input")!;
  // From "c d a b" the write takes a away. The c that both props name stays in its place and isn't
  // doubled.
  expect([[...input.classList], input.value]).toEqual([["c", "d", "b"], "false"]);
  names.write([]);
  // The c goes as well, although withClass gave it too: what the dynamic named last is removed,
  // whoever else set it.
  expect([...input.classList]).toEqual(["d"]);
});
