import { additiveAbs, additiveNegate } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { optional, string } from "../../../core/schema.ts";
import { newCall } from "../../../fennic/call.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { nonNegativeMoneyConverter } from "../../../form/converters.ts";
import { fieldWithId, liveInput, selectChoices, selectOption, textInput } from "../../../form/fieldOperations.ts";
import { formGroup, formGroupField } from "../../../form/formLayout.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { groupTextField } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type {
  CreateNewDriverTransactionRequest,
  DriverAccountHistory,
} from "../../../model/delivery/deliveryRequests.ts";
import type { StaffId } from "../../../model/ids.ts";
import { makeDialog, makeSimpleDialog } from "../../../ui/dialog.ts";
import { paragraph } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { selectDialog } from "../../../ui/selectDialog.ts";
import type { Session } from "../../session.ts";
import { commandFailureText } from "../deliveryCommands.ts";
import type { CommandFailure } from "../deliveryCommands.ts";
import { entryBooking } from "./entryBooking.ts";
import {
  NewTransactionType,
  newTransactionTypes,
  newTransactionTypeText,
  transactionReasons,
} from "./transactionTexts.ts";
import type { EnteredType } from "./transactionTexts.ts";

type NewEntry = Omit<CreateNewDriverTransactionRequest, "driverId">;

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
  readonly balance: Money;
  readonly submit: (entry: NewEntry) => void;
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
  const reasons = transactionReasons(type);
  const reason = newRef(reasons[0]);
  const note = newRef("");
  function submitEntry(): void {
    const entered = amount.submit();
    if (!entered.ok) return;
    submit({
      transactionType: { tag: type },
      amount: signedTransactionAmount(type, entered.value, balance),
      note: reason.read() ?? (note.read() || undefined),
    });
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
    if (type === "SettlementCash") {
      const who = isPaidOut(balance) ? "Do wypłaty kierowcy" : "Kierowca ma wpłacić";
      paragraph(() => text(`${who} ${formatMoney("PLN", additiveAbs(balance))}`));
    }
    formGroup(() => {
      groupTextField({ field: amount.input, label: amountLabel(type, balance), inputMode: "decimal" });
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

interface NewTransactionEnv extends Pick<Session, "backend" | "isDeliveryBillingAgent" | "networkError"> {
  readonly driverId: StaffId;
  /** Gets the account as it is with each new entry. */
  readonly account: Ref<DriverAccountHistory>;
}
/** Made with the account's page; the returned function lets staff enter something. */
export function newTransactionFlow(env: NewTransactionEnv): () => void {
  const { account, backend, driverId, isDeliveryBillingAgent, networkError } = env;
  const tell = (failure: CommandFailure): void => networkError(commandFailureText(failure));
  const book = entryBooking(backend, tell);
  interface Submission {
    readonly entry: NewEntry;
    readonly close: () => void;
  }
  // Of the page, not of the dialog: whoever closes that one and opens another mustn't send a second entry meanwhile.
  const booking = newCall(
    async ({ entry, close }: Submission, signal) => {
      const booked = await book({ ...entry, driverId }, signal);
      return booked.ok ? { ok: true, value: { now: booked.value, close } } : booked;
    },
    {
      tell,
      done({ now, close }) {
        account.write(now);
        close();
      },
    },
  );
  const openForm = makeDialog(({ type }: { readonly type: EnteredType }, close) => {
    const submit = (entry: NewEntry): void => booking.run({ entry, close });
    const { balance } = account.read();
    newTransactionForm({ type, balance, submit, isRunning: booking.isRunning }, close);
  });
  const chooseType = makeSimpleDialog((close) =>
    chooseTransactionTypeDialog((type) => {
      if (type !== "NewEarnings") openForm({ type });
    }, close),
  );
  return isDeliveryBillingAgent ? chooseType : () => openForm({ type: "Expense" });
}
