import "./reports.css";
import { addDays, Day } from "../../core/day.ts";
import { businessDate, formatDateTimeDMY, formatTimeHM, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { LocalDateTime } from "../../core/localDateTime.ts";
import { noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { startInBackground } from "../../core/task.ts";
import { turnsOver } from "../../core/turns.ts";
import { asyncRequestEach, requestSuccess } from "../../fennic/asyncRequest.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { attr, withClass, withClassWhen } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Ref } from "../../fennic/ref.ts";
import { choicesFromList } from "../../form/fieldOperations.ts";
import { mdcSelect } from "../../form/mdcSelect.ts";
import { formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import { RestaurantId } from "../../model/ids.ts";
import { formatWeekdayDate } from "../../model/orders/orderTexts.ts";
import { defaultFontSettings, emptyLine, sideBySideText } from "../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import { container, loadingIndicator, mainContent } from "../../ui/elements.ts";
import { iconPrint } from "../../ui/icons.ts";
import { newPageChoice } from "../../ui/pageChoice.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { toolbarIconButton } from "../../ui/toolbar.ts";
import type { Report } from "../printing/printService.ts";
import type { Session } from "../session.ts";
import { reportFields } from "./reportPeriod.ts";

type OfSession =
  | "deliveryStore"
  | "globalInfo"
  | "logAnalytics"
  | "now"
  | "print"
  | "restaurants"
  | "startOfDayOffset"
  | "tz";
export interface ReportEnv extends Pick<Session, OfSession> {}

// What a report covers. A change opens it anew and keeps the rest as the address has it, so that an address without a day goes
// on to mean today.

/** Only these have sales of their own. */
export const withTill = (restaurants: readonly RestaurantInfo[]): readonly RestaurantInfo[] =>
  restaurants.filter(({ posEnabled }) => posEnabled);

export const currentDay = ({ now, startOfDayOffset, tz }: ReportEnv): Day => businessDate(tz, startOfDayOffset, now());

/** Somebody with only one restaurant has no choice. */
export function restaurantField(
  { restaurants }: ReportEnv,
  chosen: Ref<RestaurantId>,
  offered: readonly RestaurantInfo[],
): void {
  if (restaurants.length < 2) return;
  const field = choicesFromList(chosen, constDyn(offered), RestaurantId);
  mdcSelect({ field, label: translateText("order.attributes.restaurant"), outlined: true });
}

/** What the address says of a report of one day. */
export interface DayReportRoute {
  readonly day: Day | undefined;
  readonly restaurantId: RestaurantId | undefined;
}
export interface DayReportEnv extends ReportEnv {
  /** Opens the report of another day or restaurant in place of this one. */
  readonly changeDate: (route: DayReportRoute) => void;
}
interface ReportRestaurants {
  readonly restaurant: RestaurantInfo;
  readonly offered: readonly RestaurantInfo[];
}

/** The day of such a report, and the fields for both. */
export function dayReportChoice(env: DayReportEnv, route: DayReportRoute, { restaurant, offered }: ReportRestaurants) {
  const { changeDate } = env;
  const today = currentDay(env);
  const { day = today } = route;
  const chosenDay = newPageChoice(day, (chosen) => changeDate({ day: chosen, restaurantId: route.restaurantId }));
  const chosenRestaurant = newPageChoice(restaurant.id, (id) => changeDate({ day: route.day, restaurantId: id }));
  const lastDays = Array.from({ length: 8 }, (_, ago) => {
    const date = addDays(-ago, today);
    return { id: date, name: formatWeekdayDate({ date, time: 0 }) };
  });
  function fields(): void {
    restaurantField(env, chosenRestaurant, offered);
    const field = choicesFromList(chosenDay, constDyn(lastDays), Day);
    mdcSelect({ field, label: translateText("views.delivery.reports.changeDate"), outlined: true });
  }
  return { day, fields };
}

// The page

interface Printout<T> extends Pick<Report, "kind" | "restaurants"> {
  readonly testId: string;
  /** What analytics call it. */
  readonly event: string;
  readonly document: (answer: T, localToday: LocalDateTime) => Report["document"];
}
interface ReportParts<T> {
  readonly load: (signal: AbortSignal) => Promise<Result<T, string>>;
  readonly title: (answer: T | undefined) => string;
  readonly fields: () => void;
  readonly content: (answer: T) => void;
  /** On paper it shows what the page does, whatever has been chosen since. */
  readonly printout?: Printout<T>;
}

/** A page for one answer of the backend. */
export function reportPage<T extends {}>(env: ReportEnv, parts: ReportParts<T>): PageLayout {
  const { load, title, fields, content, printout } = parts;
  async function loadAll(signal: AbortSignal): Promise<Result<T, string>> {
    await turnsOver(env.deliveryStore, signal); // a payment that is still being sent counts
    return load(signal);
  }
  const answer = asyncRequestEach(constDyn(loadAll)).map(requestSuccess);
  function printButton(present: T | undefined): void {
    if (printout === undefined || present === undefined) return;
    const { testId, event, kind, restaurants } = printout;
    toolbarIconButton({
      title: translateText("generic.print"),
      icon: iconPrint,
      testId,
      action() {
        env.logAnalytics(event);
        const document = printout.document(present, utcToLocalDateTime(env.now(), env.tz));
        const report = { kind, title: title(present), restaurants, document };
        startInBackground((signal) => env.print.printReport(report, signal));
      },
    });
  }
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(env.globalInfo),
      title: answer.map(title),
      extraButtons: () => dynWidgetWith(answer, printButton),
    },
    body: () =>
      mainContent([withClass("background")], () =>
        container(() => {
          reportFields(fields); // they wait for no answer: another day is chosen while the first one still loads
          dynWidgetWith(answer, (present) => (present === undefined ? loadingIndicator("") : content(present)));
        }),
      ),
  });
}

// Amounts

/** Under the names of their columns; the last one is the sum. */
export type NamedAmounts = readonly (readonly [name: string, amount: Money])[];

/** Where the table has no room for columns, each amount shows its name. */
export const amountCells = (currency: Currency, amounts: NamedAmounts): void =>
  amounts.forEach(([name, amount], i) => {
    const isSum = withClassWhen(i === amounts.length - 1, "report-table__total");
    const isNone = withClassWhen(amount === noMoney, "report-table__none");
    el("td", [withClass("u-text-nowrap"), isSum, isNone, attr("data-label", name)], () =>
      text(formatMoney(currency, amount)),
    );
  });
export const headRow = (names: readonly string[]): void =>
  el("tr", [], () => names.forEach((name) => el(name.trim() === "" ? "td" : "th", [], () => text(name))));

/** Above every report. */
export const printoutHead = (localToday: LocalDateTime): readonly PrintCommand[] => [
  ...sideBySideText(defaultFontSettings, formatDateTimeDMY(localToday), formatTimeHM(localToday)),
  ...emptyLine,
];
