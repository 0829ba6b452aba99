import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { Day } from "../core/day.ts";
import { string as textSchema } from "../core/schema.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { refLike, selectChoices, selectOption, textInput } from "../form/fieldOperations.ts";
import { formGroupField } from "../form/formLayout.ts";
import { mdcDateSelect, mdcSelect } from "../form/mdcSelect.ts";
import { mdcTextField } from "../form/mdcTextField.ts";
import { mdcTextButton } from "./buttons.ts";
import { cardHeader, cardHeaderStatusIcon, cardTitle } from "./elements.ts";
import { icon } from "./icon.ts";
import { iconWarning } from "./icons.ts";
import { stripedTable } from "./table.ts";
import { build, find } from "./testPage.fixture.ts";

const box = (selector: string): DOMRect => find(selector).getBoundingClientRect();
const middle = ({ top, bottom }: DOMRect): number => (top + bottom) / 2;

test("amounts in a table stand at the right where they are told to", () => {
  const amount = (): void => el("tr", [], () => el("td", [withClass("u-text-right")], () => text("85,00 zł")));
  build(() => stripedTable({ head: () => {}, body: amount }));
  expect(getComputedStyle(find("td")).textAlign).toBe("right");
});

test("a card's status icon stands level with its title", () => {
  build(() =>
    cardHeader(() => {
      cardTitle(() => text("Table 12"));
      cardHeaderStatusIcon(() => icon(iconWarning));
    }),
  );
  expect(middle(box(".material-icons"))).toBeCloseTo(middle(box(".card__title")), 0);
});

test("rows of two lines are as high as their texts", () => {
  const long = "Grodzka 12, second floor, behind the yard, Kraków. ".repeat(20);
  build(() =>
    el("ul", [withClass("mdc-list mdc-list--two-line")], () =>
      el("li", [withClass("mdc-list-item")], () =>
        el("span", [withClass("mdc-list-item__text")], () => {
          el("span", [withClass("mdc-list-item__primary-text")], () => text("Pizzeria"));
          el("span", [withClass("mdc-list-item__secondary-text")], () => text(long));
        }),
      ),
    ),
  );
  expect(box(".mdc-list-item__secondary-text").top).toBeGreaterThanOrEqual(box(".mdc-list-item__primary-text").bottom);
  expect(box("li").bottom).toBeGreaterThan(box(".mdc-list-item__secondary-text").bottom);
});

test("no label is smaller than the smallest text, and a gap in an outline is as wide as the label in it", async () => {
  const field = selectChoices(newRef("Bar"), textSchema, constDyn([selectOption("Bar", "Bar")]));
  const day = refLike(newRef("2024-03-05" as Day));
  build(() => {
    mdcTextField({ field: textInput(newRef("Anna")), label: "Customer's name" });
    for (const outlined of [false, true]) {
      formGroupField(() => mdcSelect({ field, label: "Restaurant's zone", outlined }));
      formGroupField(() => mdcDateSelect({ field: day, label: "Day of the report", outlined }));
    }
  });
  const labels = [...document.querySelectorAll<HTMLElement>(".mdc-floating-label")];
  const sizes = (): readonly number[] =>
    labels.map((label) => {
      const { fontSize, transform } = getComputedStyle(label);
      return parseFloat(fontSize) * new DOMMatrix(transform).a;
    });
  await expect.poll(sizes).toEqual([14, 14, 14, 14, 14]);
  const gaps = (): readonly number[] =>
    labels.slice(3).map((label) => {
      const gap = label.parentElement!.getBoundingClientRect();
      return gap.right - label.getBoundingClientRect().right;
    });
  await expect.poll(gaps).toEqual([4, 4]);
});

test("the ring of a filled button shows on its own colour", async () => {
  build(() =>
    mdcTextButton(
      () => {},
      [withClass("mdc-button--raised")],
      () => text("Accept"),
    ),
  );
  await userEvent.tab();
  const { outlineColor, outlineOffset, backgroundColor } = getComputedStyle(find("button"));
  expect([outlineColor, parseInt(outlineOffset) < -3]).toEqual(["rgb(255, 255, 255)", true]);
  expect(backgroundColor).toBe("rgb(58, 55, 150)");
});
