import "./driverReports.css";
import { text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { plainDiv, plainSpan } from "../../../ui/elements.ts";
import type { MoneyByCurrency } from "../payments.ts";

/** "124,50 zł, 20,00 EUR", which may break between the currencies alone. */
export const amounts = (sums: MoneyByCurrency, label = ""): void =>
  plainDiv([withClass("driver-report__amounts")], () => {
    text(label);
    [...sums].forEach(([currency, amount], i) => {
      if (i > 0) text(", ");
      plainSpan([withClass("u-text-nowrap")], () => text(formatMoney(currency, amount)));
    });
  });
