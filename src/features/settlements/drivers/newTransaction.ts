import { additiveAbs, additiveNegate, noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { equal, optional, string } from "../../../core/schema.ts";
import { scopedTasks } from "../../../core/task.ts";
import { sendInTurn } from "../../../device/windowLocks.ts";
import { newCall } from "../../../fennic/call.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { constDyn, dynChanges, holdUniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { nonNegativeMoneyConverter } from "../../../form/converters.ts";
import { fieldWithId, liveInput, selectChoices, selectOption, textInput } from "../../../form/fieldOperations.ts";
import { formGroup, formGroupField } from "../../../form/formLayout.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { groupTextField } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { currencyUnit, formatMoney } from "../../../i18n/currency.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { DriverAccountHistory } from "../../../model/delivery/deliveryRequests.ts";
import type { StaffId } from "../../../model/ids.ts";
import { makeDialog, makeSimpleDialog } from "../../../ui/dialog.ts";
import { paragraph } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import { selectDialog } from "../../../ui/selectDialog.ts";
import type { Session } from "../../session.ts";
import { commandFailureText } from "../../delivery/deliveryCommands.ts";
import { entryBooking } from "./entryBooking.ts";
import type { BookingFailure, NewEntry } from "./entryBooking.ts";
import {
  NewTransactionType,
  newTransactionTypes,
  newTransactionTypeText,
  transactionReasons,
  transactionTypeText,
} from "./transactionTexts.ts";
import type { EnteredType } from "./transactionTexts.ts";

/** Who gets the money of a settlement: the driver while the restaurant owes him something. */
const isPaidOut = (balance: Money): boolean => balance > 0;

/** The account grows with what the restaurant owes the driver. */
export function signedTransactionAmount(type: EnteredType, amount: Money, balance: Money): Money {
  const isNegative = type === "SettlementCash" ? isPaidOut(balance) : type === "SettlementKind" || type === "Loan";
  return isNegative ? additiveNegate(amount) : amount;
}

function amountLabel(type: EnteredType, balance: Money): string {
  if (type === "SettlementCash") return isPaidOut(balance) ? "Wypłacono" : "Wpłacono";
  return type === "Deposit" || type === "Loan" ? "Kwota" : "Wartość";
}

interface NewTransactionForm {
  readonly type: EnteredType;
  readonly balance: Dynamic<Money>;
  readonly submit: (entry: NewEntry, owed: Money | undefined) => void;
  readonly isRunning: Dynamic<boolean>;
}
/** The body of a dialog for one entry of a kind. */
function newTransactionForm({ type, balance, submit, isRunning }: NewTransactionForm, close: () => void): void {
  const amount = newTextEntry({
    fieldId: "NewTransactionDialog.amount",
    converter: nonNegativeMoneyConverter({
      moneyError: translateText("generic.errors.moneyError"),
      nonNegativeMoneyError: translateText("generic.errors.nonNegative"),
    }),
  });
  const isSettlement = type === "SettlementCash";
  const owed = holdUniqDyn(isSettlement ? balance : constDyn(noMoney));
  subscribeEvent(() => amount.text.write(""), dynChanges(owed)); // it was meant for another sum
  const reasons = transactionReasons(type);
  const reason = newRef(reasons[0]);
  const note = newRef("");
  function submitEntry(): void {
    const entered = amount.submit();
    if (!entered.ok) return;
    const entry = {
      transactionType: { tag: type },
      amount: signedTransactionAmount(type, entered.value, owed.read()),
      note: reason.read() ?? (note.read().trim() || undefined),
    };
    submit(entry, isSettlement ? owed.read() : undefined);
  }
  const dialog = {
    title: newTransactionTypeText(type),
    submit: submitEntry,
    close,
    testId: "NewTransactionDialog",
    confirm: translateText("generic.add"),
    isRunning,
  };
  formDialog(dialog, () => {
    dynWidgetWith(owed, (sum) => {
      if (isSettlement) {
        const who = isPaidOut(sum) ? "Do wypłaty kierowcy" : "Kierowca ma wpłacić";
        paragraph(() => text(`${who} ${formatMoney("PLN", additiveAbs(sum))}`));
      }
      formGroup(() => {
        const unit = currencyUnit("PLN");
        groupTextField({ field: amount.input, label: amountLabel(type, sum), unit, inputMode: "decimal" });
        if (reasons.length === 0) return;
        const choices = [
          ...reasons.map((one) => selectOption<string | undefined>(one, one)),
          selectOption("Inne", undefined),
        ];
        const field = selectChoices(reason, optional(string), constDyn(choices));
        formGroupField(() =>
          mdcSelectField({ field: fieldWithId("NewTransactionDialog.reason", field), label: "Powód" }),
        );
      });
    });
    whenDyn(
      reason.dynamic.map((one) => one === undefined),
      () => {
        const field = fieldWithId("NewTransactionDialog.note", liveInput(textInput(note)));
        formGroup(() => groupTextField({ field, label: "Notatka" }));
      },
    );
  });
}

/** The body of a dialog that asks what is to be entered. */
const chooseTransactionTypeDialog = (selected: (type: NewTransactionType) => void, close: () => void): void =>
  selectDialog<NewTransactionType | undefined>({
    keys: optional(NewTransactionType),
    options: constDyn(newTransactionTypes),
    initialValue: undefined,
    display: (type) => (type ? newTransactionTypeText(type) : ""),
    isValid: (type) => type !== undefined,
    selected(type) {
      close();
      if (type) selected(type);
    },
    closeDialog: close,
    confirm: translateText("generic.next"),
    testId: "TransactionType.SelectDialog",
  });

type OfSession = "backend" | "deliveryStore" | "isDeliveryBillingAgent" | "networkError" | "openMessageBox" | "timer";
interface NewTransactionEnv extends Pick<Session, OfSession> {
  readonly driverId: StaffId;
  /** Gets the account as it is when something is entered. */
  readonly account: Ref<DriverAccountHistory>;
}
/** Made with the account's page; the returned function lets staff enter something. */
export function newTransactionFlow(env: NewTransactionEnv): () => void {
  const { account, backend, deliveryStore, driverId, isDeliveryBillingAgent, networkError, openMessageBox } = env;
  const book = entryBooking(env);
  function askToCheck(entry: NewEntry, times: number): void {
    const entries = `${times} × ${transactionTypeText(entry)} ${formatMoney("PLN", entry.amount)}`;
    const message = translateWith("views.delivery.settlements.checkEntries", { entries });
    openMessageBox(simpleMessage({ title: undefined, message }));
  }
  const tell = (failure: BookingFailure): void =>
    networkError(
      failure.tag === "BalanceChanged"
        ? translateText("views.delivery.settlements.balanceChanged")
        : commandFailureText(failure),
    );
  /** What the open form counts with. Its own entry doesn't change it: the dialog still fades then. */
  const balance = newRef(noMoney);
  function show(now: DriverAccountHistory): void {
    account.write(now);
    balance.write(now.balance);
  }
  interface Submission {
    readonly entry: NewEntry;
    readonly owed: Money | undefined;
    readonly close: () => void;
  }
  // Of the page, not of the dialog: whoever closes that one and opens another mustn't send a second entry meanwhile.
  const booking = newCall(
    async ({ entry, owed, close }: Submission, signal) => {
      // A trip that is still being finished counts, and whoever logs out meanwhile has this sent first.
      const booked = await sendInTurn(deliveryStore, (running) => book(entry, owed, running), signal);
      if (!booked.ok) return booked;
      const { account: now, timesToCheck } = booked.value;
      if (timesToCheck !== undefined) askToCheck(entry, timesToCheck);
      return { ok: true, value: { now, close } };
    },
    {
      tell,
      failed(failure) {
        tell(failure);
        if (failure.tag === "BalanceChanged") show(failure.account);
      },
      done({ now, close }) {
        close();
        account.write(now);
      },
    },
  );

  const openForm = makeDialog((type: EnteredType, close) => {
    const submit = (entry: NewEntry, owed: Money | undefined): void => booking.run({ entry, owed, close });
    newTransactionForm({ type, balance: balance.dynamic, submit, isRunning: booking.isRunning }, close);
  });
  function enter(type: EnteredType): void {
    balance.write(account.read().balance);
    openForm(type);
  }
  const chooseType = makeSimpleDialog((close) =>
    chooseTransactionTypeDialog((type) => {
      if (type !== "NewEarnings") enter(type);
    }, close),
  );

  const startScoped = scopedTasks();
  /** Trips end and others enter things while the page is open: nobody should settle what is no longer owed. */
  async function refresh(signal: AbortSignal): Promise<void> {
    const shown = account.read();
    const now = await backend.getDriverAccountHistory({ driverId }, signal);
    const isNewer = account.read() === shown && !booking.isRunning.read();
    if (!now.ok || !isNewer || equal(DriverAccountHistory, shown, now.value)) return;
    show(now.value);
  }
  return () => {
    if (isDeliveryBillingAgent) chooseType();
    else enter("Expense");
    startScoped(refresh);
  };
}
