import type { Backend } from "../../backend/backend.ts";
import { sortWithStable } from "../../core/arrays.ts";
import { weekdayOf } from "../../core/day.ts";
import type { Day } from "../../core/day.ts";
import { formatDateDMY, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { TZLabel } from "../../core/localDateTime.ts";
import type { Result } from "../../core/result.ts";
import { enumeration } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";
import { subStorage } from "../../core/storage.ts";
import { newTimeTrace } from "../../core/timeTrace.ts";
import { asyncRequest, requestResult } from "../../fennic/asyncRequest.ts";
import { newChoiceRef } from "../../fennic/choiceRef.ts";
import type { ChoiceRef } from "../../fennic/choiceRef.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { attrs, withClass } from "../../fennic/dom/props.ts";
import { combine, constDyn, dynChanges, holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { persistentChoiceRef } from "../../fennic/persistent.ts";
import { formField } from "../../form/field.ts";
import type { FormField } from "../../form/field.ts";
import { choiceFieldWithLabels, liveInput, textInput } from "../../form/fieldOperations.ts";
import { makeForm, queryValidated } from "../../form/form.ts";
import { mdcChipTabs, mdcTabBarRadio } from "../../form/mdcTabs.ts";
import { formInput } from "../../form/widgets.ts";
import { translateText } from "../../i18n/texts.ts";
import { fieldTextCodecVatId, VatId } from "../../model/ids.ts";
import { normalizeVatId, validateVatIdLength } from "../../model/invoices/vatIdRules.ts";
import { allMenuFulfillmentMethods } from "../../model/menu/vocabulary.ts";
import type { MenuFulfillmentMethod } from "../../model/menu/vocabulary.ts";
import { menuFulfillmentMethodOf } from "../../model/orders/menuClasses.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { fulfillmentMethodLabel } from "../../model/orders/orderTexts.ts";
import { orderListItems, userItems } from "../../model/storedItems.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import { ariaLabel, autofocus, dataFieldId } from "../../ui/attributes.ts";
import { emptyMessageWithIcon, emptyState } from "../../ui/emptyState.ts";
import { iconClose, iconSearch } from "../../ui/icons.ts";
import { illustrationAllHandled } from "../../ui/illustrations.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { toolbarIconButton } from "../../ui/toolbar.ts";
import type { Session } from "../session.ts";
import { noOrders, orderListContent } from "./listParts.ts";
import { orderListRow } from "./orderListRow.ts";
import { orderRows } from "./orderRows.ts";
import type { OrderRowEntry } from "./orderRows.ts";

export type OrderListMode =
  | { readonly tag: "CurrentOrdersMode" }
  | { readonly tag: "PlannedOrdersMode" }
  | { readonly tag: "ArchivedOrdersMode" }
  /** Accepted, and cancelled from outside afterwards. */
  | { readonly tag: "CancelledOrdersMode" }
  | { readonly tag: "SearchOrdersMode"; readonly vatId: string | undefined };

const ArchiveTab = enumeration(["Today", "Yesterday"]);
type ArchiveTab = TypeOf<typeof ArchiveTab>;

type OfSession =
  | "addNewOrder"
  | "currentTime"
  | "externalCourierJobsStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "isTablet"
  | "trackEvent"
  | "tz"
  | "userStorage";
type OrderLists =
  | "archiveTodayOrders"
  | "archiveYesterdayOrders"
  | "currentOrders"
  | "externallyInvalidatedOrders"
  | "initialized"
  | "plannedOrders";
export interface OrderListEnv extends Pick<Session, OfSession> {
  readonly mode: OrderListMode;
  readonly staffInfo: Pick<Session["staffInfo"], "restaurants">;
  readonly orderStore: Pick<OrderStore, OrderLists>;
  readonly backend: Pick<Backend, "searchOrdersByVatId">;
  readonly viewOrder: (order: OrderInfo) => void;
  readonly enterSearchMode: (vatId: string | undefined) => void;
  readonly exitSearchMode: () => void;
}

/** What there is to list, or why there is nothing. */
type Orders = Dynamic<Result<readonly OrderInfo[], string>>;
const found = (orders: readonly OrderInfo[]): Result<readonly OrderInfo[], string> => ({ ok: true, value: orders });

// What the page holds

/** One choice for all lists, kept for the user. */
const filterItem = orderListItems.fulfillmentMethodFilter;
const storedFilter = ({ userStorage }: OrderListEnv): ChoiceRef<MenuFulfillmentMethod | undefined> =>
  persistentChoiceRef(
    constDyn([undefined, ...allMenuFulfillmentMethods]),
    filterItem,
    subStorage(userItems.orderArchiveData, userStorage),
  );

/** Holds the number of this search. A whole other one starts the next. */
function searchField({ mode, enterSearchMode }: OrderListEnv) {
  const given = mode.tag === "SearchOrdersMode" ? mode.vatId : undefined;
  const field = makeForm(["vatId"], formField(VatId), {
    normalize: constDyn(normalizeVatId),
    validations: [validateVatIdLength],
    ...(given !== undefined && { initial: VatId(given) }),
  });
  const vatId = holdUniqDyn(queryValidated(field).map((state) => (state.ok ? state.value : undefined)));
  subscribeEvent((entered) => {
    if (entered?.length === 10) enterSearchMode(entered);
  }, dynChanges(vatId));
  return { field, vatId };
}

function foundOrders(
  vatId: string | undefined,
  entered: Dynamic<VatId | undefined>,
  { backend }: OrderListEnv,
): Orders {
  if (vatId === undefined) return constDyn(found([]));
  const search = asyncRequest(
    constDyn((signal: AbortSignal) => backend.searchOrdersByVatId({ vatId: VatId(vatId) }, signal)),
  );
  return combine(search, entered, (state, present) => {
    const answer = requestResult(state);
    if (!answer || present === undefined) return found([]);
    return answer.ok ? found(answer.value.orders) : answer;
  });
}

function ordersOf(env: OrderListEnv, tab: Dynamic<ArchiveTab>, entered: Dynamic<VatId | undefined>): Orders {
  const { mode, orderStore } = env;
  switch (mode.tag) {
    case "SearchOrdersMode":
      return foundOrders(mode.vatId, entered, env);
    case "ArchivedOrdersMode":
      return tab
        .bind((day) => (day === "Today" ? orderStore.archiveTodayOrders : orderStore.archiveYesterdayOrders))
        .map(found);
    case "CancelledOrdersMode":
      return orderStore.externallyInvalidatedOrders.map(found);
    case "CurrentOrdersMode":
      return orderStore.currentOrders.map(found);
    case "PlannedOrdersMode":
      return orderStore.plannedOrders.map(found);
  }
}

const filtered = (orders: Orders, filter: Dynamic<MenuFulfillmentMethod | undefined>): Orders =>
  combine(orders, filter, (source, method) => {
    if (!source.ok || method === undefined) return source;
    return found(source.value.filter((order) => menuFulfillmentMethodOf(order.fulfillmentMethod) === method));
  });

// What it shows

const titles = {
  CurrentOrdersMode: "views.archive.currentTitle",
  PlannedOrdersMode: "views.archive.plannedTitle",
  ArchivedOrdersMode: "views.archive.title",
  CancelledOrdersMode: "order.invalidation.invalidatedShort",
} as const;
const titleOf = ({ tag }: OrderListMode): string => (tag === "SearchOrdersMode" ? "" : translateText(titles[tag]));

function searchInput(field: FormField<VatId>): void {
  const hint = translateText("views.archive.searchByVatIdHint");
  el("h1", [withClass("u-screen-reader-only")], () => text(hint));
  el("span", [withClass("mdc-toolbar__title u-full-width"), dataFieldId("Order.searchByNip")], () =>
    formInput(liveInput(textInput(field, fieldTextCodecVatId)), [
      withClass("u-full-width"),
      attrs({
        id: "vat-id-search-input",
        type: "tel",
        pattern: "^[+]?[0-9]*$",
        minlength: "10",
        maxlength: "10",
        placeholder: hint,
        style: "all: unset",
      }),
      ariaLabel(hint),
      autofocus,
    ]),
  );
}

function searchButton({ mode, enterSearchMode, exitSearchMode }: OrderListEnv): void {
  const testId = "Order/search";
  if (mode.tag === "ArchivedOrdersMode") {
    const search = (): void => enterSearchMode(undefined);
    toolbarIconButton({ title: translateText("generic.search"), icon: iconSearch, testId, action: search });
  } else if (mode.tag === "SearchOrdersMode") {
    toolbarIconButton({ title: translateText("generic.cancel"), icon: iconClose, testId, action: exitSearchMode });
  }
}

const archiveTabs = (tab: ChoiceRef<ArchiveTab>): void =>
  mdcTabBarRadio({
    field: tab,
    keys: ArchiveTab,
    display: (day) =>
      text(translateText(day === "Today" ? "views.archive.tabs.today" : "views.archive.tabs.yesterday")),
  });

const filterChips = (filter: ChoiceRef<MenuFulfillmentMethod | undefined>): void =>
  mdcChipTabs({
    field: choiceFieldWithLabels(
      filter,
      (method) =>
        method === undefined ? translateText("views.newOrder.menu.all") : fulfillmentMethodLabel({ tag: method }),
      filterItem.schema,
    ),
  });

const weekdays = ["monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday"] as const;
function weekdayShortName(date: Day): string {
  const name = translateText(`date.day.abbr_names.${weekdays[weekdayOf(date)]!}`);
  return name.charAt(0).toUpperCase() + name.slice(1);
}

/** The orders in the order in which they are due, below the dates and how many are due on each. */
function plannedEntries(orders: readonly OrderInfo[], tz: TZLabel): readonly OrderRowEntry[] {
  const byDate = new Map<Day, OrderInfo[]>();
  for (const order of sortWithStable(({ requestedFulfillmentTime: time }) => time, orders)) {
    if (order.requestedFulfillmentTime === undefined) continue;
    const { date } = utcToLocalDateTime(order.requestedFulfillmentTime, tz);
    const sameDate = byDate.get(date);
    if (sameDate) sameDate.push(order);
    else byDate.set(date, [order]);
  }
  return [...byDate].flatMap(([date, due]) => [
    `${weekdayShortName(date)}, ${formatDateDMY(date)} (${due.length})`,
    ...due,
  ]);
}

const datesInRows = {
  CancelledOrdersMode: "OtherDays",
  CurrentOrdersMode: "OtherDays",
  PlannedOrdersMode: "None",
  ArchivedOrdersMode: "None",
  SearchOrdersMode: "All",
} as const;

interface WithoutFilter {
  readonly count: Dynamic<number>;
  readonly show: () => void;
}
/** Others wait behind the filter, which may have been set days ago: nobody may read that all is done. */
const onlyHiddenOrders = (count: number, show: () => void): void =>
  emptyState({ text: `${translateText("views.newOrder.menu.all")} (${count})`, action: show }, () =>
    text(translateText("views.incomingOrders.noOrders")),
  );

function orderList(orders: Orders, all: WithoutFilter, env: OrderListEnv): void {
  const { mode, tz, staffInfo, viewOrder } = env;
  const withKdsIndicators = staffInfo.restaurants.some(({ vekKdsEnabled }) => vekKdsEnabled);
  const dates = datesInRows[mode.tag];
  const entries = orders.map((now) => {
    if (!now.ok) return [];
    return mode.tag === "PlannedOrdersMode" ? plannedEntries(now.value, tz) : now.value;
  });
  const state = holdUniqDyn(orders.map((now) => (now.ok ? now.value.length > 0 : now.error)));
  dynWidgetWith(state, (hasOrders) => {
    if (typeof hasOrders === "string") return emptyState(undefined, () => text(hasOrders));
    if (hasOrders) {
      const row = (order: OrderInfo): void => orderListRow({ ...env, order, dates, withKdsIndicators });
      return orderRows({ entries, viewOrder, row });
    }
    dynWidgetWith(all.count, (count) => {
      if (count > 0) return onlyHiddenOrders(count, all.show);
      if (mode.tag !== "CurrentOrdersMode") return noOrders(env);
      emptyMessageWithIcon({
        icon: illustrationAllHandled,
        primaryText: translateText("order.allHandled"),
        secondaryText: translateText("generic.goodJob"),
      });
    });
  });
}

/** The orders that are under way, planned or archived, or those of one VAT id. */
export function orderListPage(env: OrderListEnv): PageLayout {
  const { mode, globalInfo, trackEvent, addNewOrder, orderStore } = env;
  const trace = newTimeTrace(trackEvent, "current_orders");
  if (mode.tag === "CurrentOrdersMode") trace.start();
  const tab = newChoiceRef<ArchiveTab>(ArchiveTab, constDyn(["Today", "Yesterday"]), "Today");
  const { field, vatId } = searchField(env);
  const filter = storedFilter(env);
  const all = ordersOf(env, tab.currentChoice.dynamic, vatId);
  const hasFilter = mode.tag !== "CancelledOrdersMode"; // a notice leads there: nothing may hide what it tells of
  const orders = hasFilter ? filtered(all, filter.currentChoice.dynamic) : all;
  const withoutFilter: WithoutFilter = {
    count: holdUniqDyn(all.map((now) => (now.ok ? now.value.length : 0))),
    show: () => filter.currentChoice.write(undefined),
  };
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(titleOf(mode)),
      extraWidget() {
        if (mode.tag === "SearchOrdersMode") searchInput(field);
      },
      extraButtons: () => searchButton(env),
    },
    body() {
      orderListContent({
        isKnown: mode.tag === "SearchOrdersMode" ? constDyn(true) : orderStore.initialized, // a search asks the backend
        list() {
          if (mode.tag === "ArchivedOrdersMode") archiveTabs(tab);
          if (hasFilter) el("div", [withClass("order-filter")], () => filterChips(filter));
          orderList(orders, withoutFilter, env);
        },
        fieldId: "order/new",
        addNewOrder,
      });
      trace.finish();
    },
  });
}
