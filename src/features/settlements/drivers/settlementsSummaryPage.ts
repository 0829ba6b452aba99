/*
 * Shows a page listing drivers by name, in which a tap on a row hands the driver's staff id to
 * `selected`. The list is drawn from the drivers part of the delivery store inside a dynamic
 * widget, so it follows the store and the page keeps no copy of its own. Leaving the page is up to
 * the caller, as nothing here knows where `selected` leads.
 */
import { sortWithStable } from "../../../core/arrays.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { StaffId } from "../../../model/ids.ts";
import { deliveryPart } from "../../../stores/deliveryStore.ts";
import { listCol, mdcListDiv, section, listColMain, pageColumn } from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import type { Session } from "../../session.ts";

interface SettlementsSummaryEnv extends Pick<Session, "deliveryStore" | "globalInfo"> {
  /** Opens a driver's account. */
  readonly selected: (driver: StaffId) => void;
}

/** The drivers who have an account with the restaurant. */
export const settlementsSummaryPage = ({ deliveryStore, globalInfo, selected }: SettlementsSummaryEnv): PageLayout =>
  pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(translateText("settlements.summary.title")) },
    // The drivers are spread into a new array before sorting, so that the store's own collection
    // keeps its order. With no drivers the list is simply empty.
    body: () =>
      pageColumn(() =>
        section([withClass("section--no-header")], () =>
          dynWidgetWith(deliveryPart("drivers", deliveryStore), (drivers) =>
            mdcListDiv(() =>
              sortWithStable(({ name }) => name, [...drivers.values()]).forEach(({ name, staffId }) =>
                listItemLink(
                  actionLink(() => selected(staffId)),
                  () => {
                    listColMain(() => text(name));
                    // Only a sign that the row leads on: the link spans the whole row, so the icon
                    // needs no action.
                    listCol(() => icon(iconChevronRight));
                  },
                ),
              ),
            ),
          ),
        ),
      ),
  });
