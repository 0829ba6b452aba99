/*
 * Gives driver account entries their words and icons. The first half serves entries typed in by
 * hand: the choice of types, their names and the usual reasons. The second half serves entries
 * already on the account, where `lookOf` picks a text key and an icon together, so that the two
 * can't drift apart. The tables are typed by the tags they cover, so a new tag without a row in
 * them doesn't compile.
 */
import { enumeration } from "../../../core/schema.ts";
import type { TypeOf } from "../../../core/schema.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { AccountTransaction, AccountTransactionType } from "../../../model/delivery/driverAccount.ts";
import {
  iconAccountBalance,
  iconAttachMoney,
  iconAutorenew,
  iconCreditCard,
  iconDone,
  iconLocalPizza,
  iconLocalShipping,
  iconShoppingCart,
} from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";

// What can be entered by hand

/** In the order of the choice. `NewEarnings` is offered there and leads nowhere yet. */
export const newTransactionTypes = [
  "NewEarnings",
  "Expense",
  "SettlementKind",
  "Deposit",
  "Loan",
  "SettlementCash",
] as const;
/**
 * Schema and type share a name and both derive from the list above, so a type is added there and
 * nowhere else.
 */
export const NewTransactionType = enumeration(newTransactionTypes);
export type NewTransactionType = TypeOf<typeof NewTransactionType>;
/**
 * What can really be recorded by hand: the choice without `NewEarnings`.
 */
export type EnteredType = Exclude<NewTransactionType, "NewEarnings">;

const newTypes: { readonly [T in NewTransactionType]: PlainKey } = {
  NewEarnings: "delivery.settlements.transactionType.calculatedEarnings",
  Expense: "delivery.settlements.transactionType.expense",
  SettlementKind: "delivery.settlements.transactionType.settlementKind",
  Deposit: "delivery.settlements.transactionType.deposit",
  Loan: "delivery.settlements.transactionType.loan",
  SettlementCash: "delivery.settlements.transactionType.settlementCash.generic",
};
export const newTransactionTypeText = (type: NewTransactionType): string => translateText(newTypes[type]);

/**
 * Types missing here, such as `Deposit`, get an empty list from `transactionReasons`.
 */
const reasons: { readonly [T in EnteredType]?: readonly string[] } = {
  Expense: ["Paliwo", "Zakupy", "Myjnia"],
  SettlementKind: ["Obiad", "Napój"],
};
/** What such an entry is usually for; empty where staff write it themselves. */
export const transactionReasons = (type: EnteredType): readonly string[] => reasons[type] ?? [];

// What stands on the account

type Look = readonly [PlainKey, Icon];
type TypeTag = AccountTransactionType["tag"];
/**
 * The two excluded tags can't be looked up by tag alone: one depends on the sign of the amount,
 * the other on the kind of trip payment.
 */
const looks: { readonly [T in Exclude<TypeTag, "SettlementCash" | "TripTransaction">]: Look } = {
  SettlementKind: ["delivery.settlements.transactionType.settlementKind", iconLocalPizza],
  Expense: ["delivery.settlements.transactionType.expense", iconShoppingCart],
  Deposit: ["delivery.settlements.transactionType.deposit", iconAttachMoney],
  Loan: ["delivery.settlements.transactionType.loan", iconAttachMoney],
  CalculatedEarnings: ["delivery.settlements.transactionType.calculatedEarnings", iconAccountBalance],
};
/**
 * `as const` keeps the keys as literals and the pairs as tuples, which is what lets them pass as a
 * `Look`.
 */
const tripLooks = {
  CashPayments: ["delivery.settlements.transactionType.tripTransaction.cash", iconLocalShipping],
  CardPayments: ["delivery.settlements.transactionType.tripTransaction.card", iconCreditCard],
  CardPaymentsConfirmation: ["delivery.settlements.transactionType.tripTransaction.cardConfirmation", iconDone],
} as const;

/**
 * Just the two fields that decide the look, so a text can be had without a complete entry.
 */
type TypeAndAmount = Pick<AccountTransaction, "amount" | "transactionType">;
/**
 * Trip payments and cash settlements are dealt with first; after that the type of the tag is
 * narrowed to exactly the keys of `looks`.
 */
function lookOf({ amount, transactionType: type }: TypeAndAmount): Look {
  if (type.tag === "TripTransaction") return tripLooks[type.tripTransactionType];
  if (type.tag !== "SettlementCash") return looks[type.tag];
  // Zero counts as negative: only an amount above zero takes the positive text. The icon is the
  // same for both.
  const direction = amount > 0 ? "positive" : "negative";
  return [`delivery.settlements.transactionType.settlementCash.${direction}`, iconAutorenew];
}
export const transactionTypeText = (entry: TypeAndAmount): string => translateText(lookOf(entry)[0]);
export const transactionTypeIcon = (entry: AccountTransaction): Icon => lookOf(entry)[1];

/** "Trip 7", of what was paid on one. */
export const transactionTripText = ({ transactionType: type }: AccountTransaction): string | undefined =>
  type.tag === "TripTransaction" ? translateWith("delivery.trips.name", { id: `${type.displayedId}` }) : undefined;
