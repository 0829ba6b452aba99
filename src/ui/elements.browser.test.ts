/*
 * Checks in a real DOM what the makers of elements, links, icons and footers promise their
 * callers. Each test builds a few widgets, looks at the resulting elements, in some cases again
 * after a ref has changed or a click, and ends the builder so that nothing of it lives on.
 */
import { expect, test } from "vitest";
import { runBuilder, text } from "../fennic/dom/builder.ts";
import { mountAt } from "../fennic/dom/mount.ts";
import { attr, withClass } from "../fennic/dom/props.ts";
import { newRef } from "../fennic/ref.ts";
import { checkboxInput } from "../form/fieldOperations.ts";
import { card, mainContent } from "./elements.ts";
import { alwaysTrue, fixedFooter } from "./fixedFooter.ts";
import { icon } from "./icon.ts";
import { codePointIcon, iconAdd, iconLocalShippingOutline, iconPercent } from "./icons.ts";
import type { Icon } from "./icons.ts";
import { actionLink, linkElement, newTabLink, routeLink, telLink } from "./link.ts";
import { listCheckbox, listItemButton, listItemLink } from "./listItems.ts";

/**
 * The page stays outside the document, which is enough for reading attributes and text. The caller
 * has to call `end`.
 */
const built = (widget: () => void): [page: HTMLElement, end: () => void] => {
  const page = document.createElement("div");
  return [page, runBuilder(page, widget)[1]];
};

test("a caller's attributes replace the maker's, its classes join them", () => {
  const [page, end] = built(() => {
    mainContent([withClass("background"), attr("id", "other")], () => text("x"));
    card(() => text("y"));
    listItemButton(
      () => {},
      [attr("type", "submit")],
      () => text("z"),
    );
  });
  const [main, plain, button] = page.children as unknown as HTMLElement[];
  expect([main!.className, main!.id, plain!.className]).toEqual([
    "content-wrapper__main background",
    "other",
    "mdc-card card",
  ]);
  // The caller gave only `type`, so the field id shows that the maker's other attributes survive.
  expect([button!.getAttribute("type"), button!.dataset["fieldId"]]).toEqual(["submit", ""]);
  end();
});

test("the checkbox of a row that is a link ticks without following it", () => {
  const [ticked, followed] = [newRef(false), newRef(0)];
  // In the document itself, unlike the other tests, as the clicks have to go through real nesting
  // of box and link.
  const [, end] = runBuilder(document.body, () =>
    mountAt(document.body, () =>
      listItemLink(
        actionLink(() => followed.modify((count) => count + 1)),
        () => listCheckbox(checkboxInput(ticked), { name: "Order 7" }),
      ),
    ),
  );
  const box = document.querySelector("input")!;
  expect(box.getAttribute("aria-label")).toBe("Order 7");
  // The click passes from the box up through the link around it, yet the count must stay 0.
  box.click();
  expect([ticked.read(), followed.read()]).toEqual([true, 0]);
  document.querySelector("a")!.click();
  expect([ticked.read(), followed.read()]).toEqual([true, 1]);
  end();
});

test("links lead where their target says", () => {
  const [page, end] = built(() => {
    for (const target of [
      routeLink("Trips?mode=MyTrips"),
      newTabLink("https://a.example/"),
      telLink("12 ext. 3 ext. 4"),
    ]) {
      linkElement(target, () => text("go"));
    }
  });
  // `target` reads as an empty string where a link has no such attribute.
  const found = [...page.querySelectorAll("a")].map((link) => [link.getAttribute("href"), link.target]);
  expect(found).toEqual([
    ["#Trips?mode=MyTrips", ""],
    ["https://a.example/", "_blank"],
    ["tel:12 , 3 ext. 4", ""],
  ]);
  end();
});

test("an icon follows its dynamic, and only our own drawings are markup", () => {
  const shown = newRef<Icon>(iconAdd);
  const [page, end] = built(() => icon(shown.dynamic));
  // The last number counts the elements inside the icon: 0 means that its content is mere text.
  const now = (): unknown => [
    page.firstElementChild!.className,
    page.textContent,
    page.querySelectorAll("*").length - 1,
  ];
  expect(now()).toEqual(["material-icons", "\ue145", 0]);
  shown.write(iconPercent);
  expect(now()).toEqual(["u-material-icon-text", "%", 0]);
  // Looks like markup, but has to arrive as characters. Parsed, it would add an `img` and the
  // count would be 1.
  shown.write(codePointIcon("<img src=x>"));
  expect(now()).toEqual(["material-icons", "<img src=x>", 0]);
  shown.write(iconLocalShippingOutline);
  expect(page.querySelector("svg path")).not.toBeNull();
  end();
});

test("a hidden footer stays in the page", () => {
  const visible = newRef(true);
  const [page, end] = built(() => {
    fixedFooter(visible.dynamic, "AlignEnd", () => text("Save"));
    fixedFooter(alwaysTrue, "SpaceBetween", () => text("Back"));
  });
  // Null means no `style` attribute at all, so showing a footer again has to remove it rather than
  // empty it.
  const styles = (): unknown => [...page.querySelectorAll("footer")].map((footer) => footer.getAttribute("style"));
  visible.write(false);
  // `textContent` includes hidden text, so "SaveBack" proves that the first footer was only
  // hidden.
  expect([styles(), page.textContent]).toEqual([["display: none", null], "SaveBack"]);
  visible.write(true);
  expect(styles()).toEqual([null, null]);
  end();
});
