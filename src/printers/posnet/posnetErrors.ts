/*
 * Gives the Polish text for whatever the printer answered instead of obeying. Device errors come
 * from a JSON table, protocol errors from the list below, and a malformed reply brings its own
 * message. An unknown code still gives a text that names the number.
 */
import table from "./posnetErrors.json";
import type { PosnetError } from "./posnetFrame.ts";

// In Polish, as the printers' manuals have them.

const protocolErrors: { readonly [code: number]: string } = {
  1: "Nierozpoznana komenda",
  2: "Brak obowiązkowego pola",
  3: "Błąd konwersji pola (np.: przesłana została wartość z przecinkiem w polu którego wartość przesyła się w częściach setnych np.: 12,34 zamiast 1234, lub przekroczony zakres danych)",
  4: "Błędny token",
  5: "Zła suma kontrolna",
  6: "Błąd budowy ramki, brak mnemonika parametru",
  10: "Niewłaściwa długość pola danych",
  11: "Zapełniony bufor odbiorczy",
  12: "Nie można wykonać rozkazu w trybie natychmiastowym",
  13: "Nie znaleziono rozkazu o podanym tokenie",
  14: "Zapełniona kolejka wejściowa",
  15: "Błąd budowy ramki, brak sumy kontrolnej",
};
/**
 * Built once on loading, so that a lookup needs no search. If a code stood twice in the table, the
 * later entry would win.
 */
const deviceErrors = new Map(table.map(([code, label, message]) => [code, `${label}: ${message}`]));

export function posnetErrorText(error: PosnetError): string {
  switch (error.tag) {
    case "DeviceErrorReply":
      return deviceErrors.get(error.errorCode) ?? `ERR_UNKNOWN_CODE: Nieznany kod błędu: ${error.errorCode}`;
    case "ProtocolErrorReply":
      return protocolErrors[error.errorCode] ?? `Nieznany kod błędu protokołu: ${error.errorCode}`;
    case "MalformedReply":
      return error.message;
  }
}
