/*
 * Turns receipts and small orders into Novitus XML and offers them as a receipt device and as a
 * driver. A receipt is built as one list of elements and sent as a single packet, whose one reply
 * brings the number. Before that, `refuseAhead` has to find no open transaction and a printer that
 * can print, because a failure after sending leaves it unclear whether paper came out. Drawer,
 * beep, cancelling and daily report are sent without waiting for an answer. Nothing is remembered
 * between calls; the link is passed in each time.
 */
import type { Day } from "../../core/day.ts";
import { additiveAbs, Money } from "../../core/money.ts";
import { number } from "../../core/schema.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalReceipt, ReceiptItem, ReceiptPaymentKind } from "../../model/fiscal/fiscalReceipt.ts";
import { firstCharacters } from "../bytes.ts";
import { runDeviceTask } from "../deviceTask.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { newDriver } from "../driver.ts";
import type { ReceiptDevice } from "../driver.ts";
import { deviceFailure, genericFailure, Refusal } from "../outcome.ts";
import { element } from "./novitusPacket.ts";
import type { XmlElement } from "./novitusPacket.ts";
import {
  novitusCheckStatus,
  novitusNonFiscalPrintout,
  novitusQuery,
  novitusSend,
  printNonFiscalOnNovitus,
} from "./novitusPrinter.ts";

/**
 * The mapped type demands an entry for each kind of payment, so a new kind doesn't compile until
 * it has one. "Bon" and "Voucher" are crossed: "Bon" goes out as `voucher` and "Voucher" as `bon`,
 * which the tests hold fast.
 */
const paymentTypes: { readonly [K in ReceiptPaymentKind]: string } = {
  Cash: "gotowka",
  Card: "karta",
  Check: "czek",
  Bon: "voucher",
  Voucher: "bon",
  Credit: "kredyt",
  Other: "konto_klienta",
  WireTransfer: "przelew",
};
/**
 * The sign decides: 250 is a "rabat", -250 a "narzut". Zero counts as a "narzut".
 */
const discountAction = (value: Money): string => (value > 0 ? "rabat" : "narzut");

/**
 * Name and description are cut to 40 characters; the name is asked for with that limit and cut
 * again in case it comes back longer. The rate is the last letter of `vat`, so "VatB" becomes "B".
 */
function itemElement({ productName, vat, quantity, price, total, description, discount }: ReceiptItem): XmlElement {
  const sale = {
    nazwa: firstCharacters(40, productName(40)),
    ilosc: number.show(quantity),
    jednostka: "szt",
    stawka: vat.slice(-1),
    cena: Money.show(price),
    kwota: Money.show(total),
    opis: firstCharacters(40, description ?? ""),
    akcja: "sprzedaz",
  };
  if (discount === undefined) return element("pozycja", sale);
  const { name, value } = discount;
  // The value keeps its sign here, so a surcharge of 2.50 is written as -2.50, unlike in a
  // discount on the whole receipt.
  const change = { wartosc: Money.show(value), nazwa: name, akcja: discountAction(value) };
  return element("pozycja", sale, [element("rabat", change)]);
}

const footerElement = (identyfikator: string, wartosc: string): XmlElement =>
  element("linia_niefiskalna", { typ: "linia", identyfikator, wartosc });

/**
 * The order matters: the opening comes first, then items, payments and discounts on the whole,
 * then the closing with the total. The question about the last transaction must stay at the end,
 * because `novitusQuery` looks in the reply for the element that was sent last.
 */
function receiptElements(receipt: FiscalReceipt): readonly XmlElement[] {
  const { items, paymentMethod, discounts, vatId, footerExtra } = receipt;
  const { orderNumber, info } = footerExtra;
  const end = { akcja: "zamknij", kwota: Money.show(receipt.total), nip: vatId };
  return [
    element("paragon", { akcja: "poczatek", tryb: "online", apteczny: "nie" }),
    ...items.map(itemElement),
    ...paymentMethod.map(({ id, amount }) =>
      element("platnosc", { typ: paymentTypes[id], akcja: "dodaj", wartosc: Money.show(amount), tryb: "platnosc" }),
    ),
    ...discounts.map(({ name, value }) => {
      // The sign is dropped since `akcja` carries it: -250 becomes 2.50 with "narzut".
      const wartosc = Money.show(additiveAbs(value));
      return element("rabat", { wartosc, nazwa: name, typ: "podsuma", akcja: discountAction(value) });
    }),
    element("paragon", end, [
      ...(orderNumber === undefined ? [] : [footerElement("13", orderNumber)]),
      ...info.map((line) => footerElement("17", line)),
    ]),
    element("informacja", { akcja: "ostatnia_transakcja" }),
  ];
}

/** Gives the receipt's number. The one reply comes when it has been printed. */
async function novitusPrintReceipt(link: DeviceLink, receipt: FiscalReceipt): Promise<string> {
  // The limit is eight times the default, as the reply has to wait for the paper.
  const reply = await novitusQuery(link, receiptElements(receipt), 120_000);
  // A reply without the number throws an `UnclearOutcome`, not a plain refusal: the receipt may
  // well be printed.
  return reply.required("numer");
}

/**
 * Anything but "tak" means no transaction, but a reply that lacks the attribute throws instead of
 * passing for a no.
 */
async function novitusInTransaction(link: DeviceLink): Promise<boolean> {
  const reply = await novitusQuery(link, [element("enq_pl")]);
  return reply.required("tryb_transakcji") === "tak";
}

export const novitusOpenCashDrawer = (link: DeviceLink): Promise<void> =>
  novitusSend(link, element("sterowanie", { akcja: "szuflada" }));
const novitusBeep = (link: DeviceLink): Promise<void> => novitusSend(link, element("sterowanie", { akcja: "dzwiek" }));
/**
 * Sent without asking whether a receipt is open; `cancelOpen` asks first.
 */
export const novitusCancelReceipt = (link: DeviceLink): Promise<void> =>
  novitusSend(link, element("paragon", { akcja: "anuluj" }));
export const novitusDailyReport = (link: DeviceLink, day: Day): Promise<void> =>
  novitusSend(link, element("raport", { typ: "dobowy", data: day }));

/** Beeps, and says which device it is when the device does. */
export async function novitusDeviceInfo(
  link: DeviceLink,
): Promise<{ readonly model: string; readonly version: string } | undefined> {
  link.updateStatus(translateText("print.audibleSignal"));
  await novitusBeep(link);
  link.updateStatus(translateText("print.progress.downloadingData"));
  // The attributes are read without `required`, so a missing name or version gives `undefined`,
  // whereas a reply that can't be read at all still throws.
  const { attributes } = await novitusQuery(link, [element("info_urzadzenie", { akcja: "ogolne" })]);
  const [model, version] = [attributes.get("nazwa_urzadzenia"), attributes.get("wersja")];
  return model === undefined || version === undefined ? undefined : { model, version };
}

export const novitusReceiptDevice: ReceiptDevice<DeviceLink> = {
  printerType: "Novitus",
  discounts: "KeepReceiptDiscounts",
  async refuseAhead(link) {
    if (await novitusInTransaction(link)) throw new Refusal(deviceFailure("Printer not ready"));
    await novitusCheckStatus(link); // a receipt that fails later may still come out
  },
  async cancelOpen(link) {
    if (await novitusInTransaction(link)) await novitusCancelReceipt(link);
  },
  async print(link, receipt, { closing, issued }) {
    // The packet already contains the closing element, so there is no later moment between the
    // items and the closing at which to announce it.
    await closing(); // all of it goes at once
    const printed = { number: await novitusPrintReceipt(link, receipt) };
    // Reached only with a number in hand; when the query throws, `issued` is never called.
    await issued(printed);
    return printed;
  },
  openDrawer: novitusOpenCashDrawer,
  reserveFailed: genericFailure,
};

export const novitusDriver = newDriver({
  run: runDeviceTask,
  // One object can serve every call because it holds no state.
  receiptDevice: () => novitusReceiptDevice,
  printDocument: (link, document) =>
    printNonFiscalOnNovitus(document, (lines) => novitusNonFiscalPrintout(link, lines)),
  openCashDrawer: novitusOpenCashDrawer,
  dailyReport: novitusDailyReport,
  testConnection: novitusDeviceInfo,
  cancelReceipt: novitusCancelReceipt,
});
