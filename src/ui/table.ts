import { el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { scrollable } from "./attributes.ts";

interface TableParts {
  readonly head: () => void;
  readonly body: () => void;
  /** Such as a line of totals. */
  readonly foot?: () => void;
}

/** A table with every second row marked; each part builds its own rows. */
export const stripedTable = ({ head, body, foot }: TableParts): void =>
  el("div", [withClass("table table--striped"), scrollable], () =>
    el("table", [], () => {
      el("thead", [], head);
      el("tbody", [], body);
      if (foot) el("tfoot", [], foot);
    }),
  );

export type PlainTableRow = readonly [label: string, value: () => void];

/** Rows of a label and its value. */
export const plainTable = (rows: readonly PlainTableRow[]): void =>
  el("div", [withClass("table"), scrollable], () =>
    el("table", [], () =>
      el("tbody", [], () =>
        rows.forEach(([label, value]) =>
          el("tr", [], () => {
            el("th", [(header) => header.setAttribute("scope", "row")], () => text(label));
            el("td", [], value);
          }),
        ),
      ),
    ),
  );
