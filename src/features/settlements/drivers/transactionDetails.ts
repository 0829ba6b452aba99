/*
 * Fills the dialog about one entry of a driver's account. A table opens with rows that depend on
 * the kind of entry, made by `ownRows`, and closes with those common to all kinds: the amount, the
 * note if there is one, and the time of creation. Calculated earnings are broken down by
 * `earningsRows` into one line for each rate that the formula sets. Nothing is loaded or changed
 * here; all of it comes from the entry passed in.
 */
import "../settlements.css";
import { formatDateTimeDMYHM, utcToLocalDateTime } from "../../../core/localDateTime.ts";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { scale, scaleMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { number } from "../../../core/schema.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { AccountTransaction, EarningsInput, LinearFormula } from "../../../model/delivery/driverAccount.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle } from "../../../ui/dialog.ts";
import { plainDiv, plainSpan } from "../../../ui/elements.ts";
import { plainTable } from "../../../ui/table.ts";
import type { PlainTableRow } from "../../../ui/table.ts";
import { transactionTripText, transactionTypeText } from "./transactionTexts.ts";

/**
 * Driver accounts are shown in this one currency, whatever the restaurant's own settings are.
 */
const zloty = (amount: Money): string => formatMoney("PLN", amount);

/** What a driver earned by one of his rates. */
interface EarningsRow {
  readonly label: string;
  /** "12.5 km × 1,30 zł =" */
  readonly calculation: string;
  /**
   * Kept as money and not as text, so that `sumRow` formats it like any other amount.
   */
  readonly product: Money;
}
/**
 * A rate that the formula leaves undefined gives no row, while a rate of zero still gives one. The
 * rows keep the order of the list below, and an empty formula yields an empty array.
 */
export function earningsRows(input: EarningsInput, formula: LinearFormula): readonly EarningsRow[] {
  // For quantities that may be fractions. With 12.5 km at 1,30 zł the product is 16,25 zł.
  const measured = (label: string, quantity: number, unit: string, rate: Money | undefined): readonly EarningsRow[] =>
    rate === undefined
      ? []
      : [
          {
            label,
            calculation: `${number.show(quantity)} ${unit} × ${zloty(rate)} =`,
            product: scaleMoney(quantity, rate),
          },
        ];
  // For whole counts, which have no unit: 8 trips at 5,00 zł give 40,00 zł.
  const counted = (label: string, count: number, rate: Money | undefined): readonly EarningsRow[] =>
    rate === undefined ? [] : [{ label, calculation: `${count} × ${zloty(rate)} =`, product: scale(count, rate) }];
  // Working times come in seconds but are paid by the hour, hence the division: 27000 s / 3600 =
  // 7.5 h. The text and the product both use the converted number, so they agree.
  return [
    ...measured("Dystans", input.totalDistance, "km", formula.distanceRate),
    ...measured("Czas pracy", input.totalTimeWorkday / 3600, "h", formula.workdayHourRate),
    ...measured("Czas pracy (weekendy)", input.totalTimeHoliday / 3600, "h", formula.holidayHourRate),
    ...counted("Kursy", input.totalTrips, formula.tripRate),
    ...counted("Dostawy", input.totalDeliveryJobs, formula.deliveryJobRate),
  ];
}

/**
 * A row whose value is an amount, with the calculation before it where there is one. The final
 * amount of the dialog passes none and so shows the money alone.
 */
const sumRow = (label: string, amount: Money, calculation = ""): PlainTableRow => [
  label,
  () =>
    plainDiv([withClass("transaction-details__sum")], () => {
      if (calculation !== "") plainSpan(() => text(calculation));
      plainSpan(() => text(zloty(amount)));
    }),
];

/**
 * The rows that only some kinds of entry have. Trip payments and calculated earnings have their
 * own; the other kinds return an empty array and show just the common rows.
 */
function ownRows(entry: AccountTransaction, timeText: (time: UTCTime) => string): readonly PlainTableRow[] {
  const { transactionType: type } = entry;
  if (type.tag === "TripTransaction") {
    const trip: PlainTableRow = ["Dotyczy", () => text(transactionTripText(entry) ?? "")];
    // Without partial amounts the payments row is left out, so that no label stands beside an
    // empty cell.
    if (type.amountsList.length === 0) return [trip];
    // One line for each partial amount, led by its time where that is known and by nothing
    // otherwise.
    const payments = (): void =>
      type.amountsList.forEach(({ subamount, timestamp }) =>
        plainDiv(() => text(`${timestamp === undefined ? "" : `${timeText(timestamp)}: `}${zloty(subamount)}`)),
      );
    return [trip, ["Płatności", payments]];
  }
  if (type.tag !== "CalculatedEarnings") return [];
  const { formula, formulaName, input, period } = type;
  return [
    ["Okres", () => text(`${timeText(period.from)} – ${timeText(period.to)}`)],
    ["Parametry", () => text(formulaName)],
    ...earningsRows(input, formula).map(({ label, calculation, product }) => sumRow(label, product, calculation)),
  ];
}

/** The body of a dialog with all that is known of an entry. */
export function transactionDetailsDialog(timezone: TZLabel, entry: AccountTransaction, close: () => void): void {
  const { amount, createdAt, note } = entry;
  // Times are stored in UTC and shown in the timezone passed in. `ownRows` is given this same
  // function, so the whole dialog uses one timezone.
  const timeText = (time: UTCTime): string => formatDateTimeDMYHM(utcToLocalDateTime(time, timezone));
  dialogSurface(() => {
    dialogTitle(() => text(transactionTypeText(entry)));
    dialogContent([withClass("transaction-details")], () =>
      plainTable([
        ...ownRows(entry, timeText),
        sumRow(translateText("delivery.settlements.transactionDetails.amount"), amount),
        ...(note === undefined
          ? []
          : [[translateText("delivery.settlements.transactionDetails.note"), () => text(note)] as const]),
        [translateText("delivery.settlements.transactionDetails.createdAt"), () => text(timeText(createdAt))],
      ]),
    );
    dialogClose(withFieldId("TransactionDetails.close", close));
  });
}
