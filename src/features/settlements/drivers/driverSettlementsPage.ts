import { sortWithStable } from "../../../core/arrays.ts";
import type { Day } from "../../../core/day.ts";
import { formatDateDMY, formatDateTimeDMY, utcToLocalDateTime } from "../../../core/localDateTime.ts";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { additiveAbs } from "../../../core/money.ts";
import { array, equal } from "../../../core/schema.ts";
import { turnsOver } from "../../../core/turns.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, dynWidgetWithUniq } from "../../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../../fennic/dom/keyedList.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { DriverAccountHistory } from "../../../model/delivery/deliveryRequests.ts";
import { AccountTransaction } from "../../../model/delivery/driverAccount.ts";
import type { StaffId } from "../../../model/ids.ts";
import { deliveryPart } from "../../../stores/deliveryStore.ts";
import { fixedFab } from "../../../ui/buttons.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import {
  card,
  cardBody,
  cardHeader,
  cardHeaderStatusIcon,
  cardTitle,
  loadingIndicator,
  mdcListDiv,
  paragraph,
  plainDiv,
  section,
  sectionHeader,
  pageColumn,
} from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconAdd, iconCheckCircle, iconWarning } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { inPortions } from "../../../ui/inPortions.ts";
import { listItemButton } from "../../../ui/listItems.ts";
import { loadPageData } from "../../../ui/loading.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import type { Session } from "../../session.ts";
import { missingPageData } from "../../delivery/emptyDeliveries.ts";
import { transactionLine } from "../transactionLine.ts";
import { newTransactionFlow } from "./newTransaction.ts";
import { transactionDetailsDialog } from "./transactionDetails.ts";
import { transactionTripText, transactionTypeIcon, transactionTypeText } from "./transactionTexts.ts";

type OfSession =
  | "backend"
  | "deliveryStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "isDeliveryBillingAgent"
  | "networkError"
  | "openMessageBox"
  | "timer"
  | "tz";
interface DriverSettlementsEnv extends Pick<Session, OfSession> {}

interface DayOfTransactions {
  readonly day: Day;
  readonly transactions: readonly AccountTransaction[];
}
/** Newest first, by the calendar of the time zone. */
export function transactionsByDay(
  tz: TZLabel,
  transactions: readonly AccountTransaction[],
): readonly DayOfTransactions[] {
  const byDay = new Map<Day, AccountTransaction[]>();
  for (const entry of [...sortWithStable(({ createdAt }) => createdAt, transactions)].reverse()) {
    const { date } = utcToLocalDateTime(entry.createdAt, tz);
    byDay.set(date, [...(byDay.get(date) ?? []), entry]);
  }
  return Array.from(byDay, ([day, ofDay]) => ({ day, transactions: ofDay }));
}

function balanceCard({ balance, lastEarningsCalculated: lastSalary }: DriverAccountHistory, tz: TZLabel): void {
  const isOwedToDriver = balance >= 0;
  const colour = withClass(isOwedToDriver ? "u-color-success" : "u-color-warning");
  const owes = isOwedToDriver ? "restaurantOwesTheDriver" : "driverOwesTheRestaurant";
  card([withClass("card--mobile-section u-base-margin-top")], () => {
    cardHeader(() => {
      cardTitle(() => text(translateText(`views.delivery.settlements.settlementStatus.${owes}`)));
      cardHeaderStatusIcon([colour], () => icon(isOwedToDriver ? iconCheckCircle : iconWarning));
    });
    cardBody(() => {
      plainDiv([withClass("mdc-typography--headline4"), colour], () => text(formatMoney("PLN", additiveAbs(balance))));
      if (lastSalary === undefined) return;
      const date = formatDateTimeDMY(utcToLocalDateTime(lastSalary, tz));
      paragraph(() => text(translateWith("views.delivery.settlements.lastEarningsCalculated", { date })));
    });
  });
}

const transactionRow = (entry: AccountTransaction, showDetails: (entry: AccountTransaction) => void): void =>
  listItemButton(
    () => showDetails(entry),
    () =>
      transactionLine({
        kind: transactionTypeIcon(entry),
        title: transactionTypeText(entry),
        details: [transactionTripText(entry), entry.note].filter((part) => part !== undefined).join(". ") || undefined,
        amount: formatMoney("PLN", entry.amount),
      }),
  );

type Transactions = readonly AccountTransaction[];
const sameTransactions = (a: Transactions, b: Transactions): boolean => equal(array(AccountTransaction), a, b);

/** The account once it has been loaded; from then on it follows what is entered here. */
function accountHistoryView(env: DriverSettlementsEnv, driverId: StaffId, loaded: DriverAccountHistory): void {
  const { tz } = env;
  const account = newRef(loaded);
  const add = newTransactionFlow({ ...env, driverId, account });
  const showDetails = makeDialog((entry: AccountTransaction, close) => transactionDetailsDialog(tz, entry, close));
  dynWidgetWith(account.dynamic, (shown) => balanceCard(shown, tz));
  const days = account.dynamic.map(({ transactions }) => transactionsByDay(tz, transactions));
  const transactionsOf = (day: Day) => days.map((all) => all.find((one) => one.day === day)?.transactions ?? []);
  keyedList({
    tag: "div",
    props: [],
    items: inPortions(days.map((all) => all.map(({ day }) => day))), // an account may hold years
    keyOf: (day) => day,
    render: (_, day) => ({
      tag: "div",
      props: [],
      body() {
        sectionHeader(() => text(formatDateDMY(day)));
        section(() =>
          dynWidgetWithUniq(sameTransactions, transactionsOf(day), (entries) =>
            mdcListDiv([withClass("list-auto-height")], () =>
              entries.forEach((entry) => transactionRow(entry, showDetails)),
            ),
          ),
        );
      },
    }),
  });
  fixedFab({
    fieldId: "DriverSettlements.add",
    classes: constDyn([]),
    title: constDyn(translateText("generic.add")),
    icon: constDyn(iconAdd),
    target: actionLink(add),
  });
}

/** What a driver and the restaurant owe each other, and what that comes from. */
export function driverSettlementsPage(env: DriverSettlementsEnv, driverId: StaffId): PageLayout {
  const { backend, deliveryStore, globalInfo, networkError } = env;
  const { answer: account, loadAgain } = loadPageData(async (signal) => {
    await turnsOver(deliveryStore, signal); // what is still being sent counts
    const answer = await backend.getDriverAccountHistory({ driverId }, signal);
    if (!answer.ok) networkError(answer.error);
    return answer;
  });
  const name = deliveryPart("drivers", deliveryStore).map((drivers) => drivers.get(driverId)?.name ?? "?");
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: uniqDyn(name) },
    body: () =>
      pageColumn(() =>
        dynWidgetWith(account, (loaded) => {
          if (!loaded) return loadingIndicator("");
          if (loaded.ok) accountHistoryView(env, driverId, loaded.value);
          else missingPageData(env, loadAgain);
        }),
      ),
  });
}
