import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { equal, unsafeDecode } from "../core/schema.ts";
import { moneyFromHundredths } from "../core/money.ts";
import { currencyUnit, formatMoney, formatMoneyWithCode } from "./currency.ts";
import type { Currency } from "./currency.ts";
import {
  currentLocale,
  currentLocaleCode,
  Locale,
  parseLocaleCode,
  setGlobalLocale,
  setLocaleFromLanguages,
} from "./locale.ts";
import {
  loadTexts,
  setServiceContacts,
  translateMarkup,
  translateText,
  translateTextIn,
  translateWith,
  translateWithIn,
} from "./texts.ts";

let codeBefore: string;
beforeAll(() => loadTexts("pl"));
beforeEach(() => {
  codeBefore = currentLocaleCode();
  setGlobalLocale("EN");
});
afterEach(() => setLocaleFromLanguages([codeBefore]));

describe("texts", () => {
  test("follow the current locale, or the one asked for", () => {
    expect(translateText("order.rejectReason.tooManyOrders")).toBe("Too many orders");
    expect(translateTextIn("PL", "order.rejectReason.tooManyOrders")).toBe("Zbyt dużo zamówień");
    setGlobalLocale("PL");
    expect(translateText("_common.form.errors.required")).toBe("Wymagane");
    expect(translateWith("order.attributes.tableNumber", { number: "12" })).toBe("Stolik 12");
    expect(translateWithIn("EN", "order.attributes.tableNumber", { number: "12" })).toBe("Table 12");
  });

  test("are English where the language has none", () => {
    expect(translateTextIn("RU", "generic.save")).toBe("Save");
    setLocaleFromLanguages(["fr"]);
    expect(translateText("generic.save")).toBe("Save");
  });

  test("are English until their language has come, which is tried again", async () => {
    vi.resetModules();
    const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
    vi.doMock("./tables/pl.ts", () => Promise.reject(new Error("Offline")));
    const anew = await import("./texts.ts");
    const reason = () => anew.translateTextIn("PL", "order.rejectReason.tooManyOrders");
    await anew.loadTexts("pl");
    expect([reason(), log.mock.calls.length]).toEqual(["Too many orders", 1]);
    vi.doUnmock("./tables/pl.ts");
    await anew.loadTexts("pl");
    expect(reason()).toBe("Zbyt dużo zamówień");
    log.mockRestore();
  });

  test("a key that no table has shows as it is", () => {
    // @ts-expect-error no such text
    expect(translateText("generic.saveAll")).toBe("generic.saveAll");
  });

  test("show values as typed, also those that look like markers", () => {
    const reason = "$& %{id} $1 {{servicePhone}}";
    expect(translateWith("order.status.rejectedByStaffWithReason", { reason })).toBe(`Rejected: by staff. ${reason}`);
    const values = { integrationName: "%{reason}", reason: "late" };
    expect(translateWith("order.invalidation.invalidatedByIntegrationWithReason", values)).toBe(
      "Cancelled: by %{reason} integration: late",
    );
  });

  test("don't compile without their values", () => {
    // @ts-expect-error a text with a placeholder needs its value
    expect(translateText("delivery.trips.name")).toBe("Trip %{id}");
    // @ts-expect-error the price is missing
    translateWith("views.newOrder.deliveryCostInfoWithFreeDelivery", { freeDeliveryThreshold: "50" });
    // @ts-expect-error the placeholder has another name
    translateWith("delivery.trips.name", { number: "5" });
    // @ts-expect-error values in markup must be escaped
    translateWith("help.supportAdminInfoHtml", { fullName: "", phone: "", email: "" });
  });

  test("markup shows its values as they are", () => {
    const html = translateMarkup("help.supportAdminInfoHtml", { fullName: "<b>Jan", phone: "1 & 2", email: 'a"b@c' });
    expect(html).toContain("<b>&lt;b&gt;Jan</b>");
    expect(html).toContain("Mobile: 1 &amp; 2<br>");
    expect(html).toContain('<a href="mailto:a&quot;b@c">a&quot;b@c</a>');
  });

  test("name the deployment's customer service", () => {
    setServiceContacts({ phone: "+48 22 <1>", email: "help@example.com" });
    expect(translateText("views.login.help.contentHtml")).toContain(
      '<a href="tel:+48 22 &lt;1&gt;">+48 22 &lt;1&gt;</a>',
    );
    expect(translateMarkup("help.supportOfficeInfoHtml", {})).toContain('"mailto:help@example.com">help@example.com<');
  });
});

describe("locales", () => {
  test("are written as codes, kept as names", () => {
    expect(unsafeDecode(Locale, "pt-BR")).toBe("PT_BR");
    expect(Locale.encode("EN_GB")).toBe("en-GB");
    expect(() => unsafeDecode(Locale, "fr")).toThrow('Unrecognized locale: "fr"');
    expect(() => unsafeDecode(Locale, 5)).toThrow("Expected String");
    expect(["en-gb", "EN", "EN_GB", "pt_BR", ""].map(parseLocaleCode)).toEqual(Array(5).fill(undefined));
  });

  test("compare in their own order", () => {
    const locales: Locale[] = ["PT_BR", "RO", "EN_GB", "PL", "EN"];
    expect(locales.sort(Locale.compare)).toEqual(["PL", "EN", "EN_GB", "RO", "PT_BR"]);
    expect(equal(Locale, "PL", "PL")).toBe(true);
  });

  test.each<[readonly string[], string]>([
    [["pl-PL", "en-US"], "pl"],
    [["fr-CH", "en-GB", "de"], "en-GB"],
    [["pt-BR"], "pt-BR"],
    [["fr-CH", "fr"], "fr-CH"],
    [[], "en"],
  ])("of a browser that prefers %j: %s", (languages, code) => {
    setLocaleFromLanguages(languages);
    expect(currentLocaleCode()).toBe(code);
  });

  test("an unknown one is reported at each read, and counts as English", () => {
    const log = vi.spyOn(console, "log").mockImplementation(() => undefined);
    setLocaleFromLanguages(["fr"]);
    expect([currentLocale(), currentLocale()]).toEqual(["EN", "EN"]);
    expect(log.mock.calls).toEqual(Array(2).fill(['WARNING: Invalid global locale: "fr". Defaulting to EN']));
    log.mockRestore();
  });
});

describe("amounts", () => {
  test.each<[Currency, number, string]>([
    ["PLN", 123456, "1 234,56 zł"],
    ["PLN", 5, "0,05 zł"],
    ["PLN", 0, "0,00 zł"],
    ["PLN", -600, "-6,00 zł"],
    ["GBP", 123456789, "£1,234,567.89"],
    ["GBP", -600, "-£6.00"],
    ["USD", 123456, "$1234.56"],
    ["EUR", 123456, "1234,56 EUR"],
    ["CZK", 123456, "1234,56 Kč"],
    ["BRL", 123456, "R$1234.56"],
    ["RUB", 123456, "1 234,56 руб."],
    ["HRK", 100, "1,00 kn"],
  ])("in %s: %i is %s", (currency, hundredths, text) => {
    expect(formatMoney(currency, moneyFromHundredths(hundredths))).toBe(text);
  });

  test("can carry the currency's code", () => {
    expect(formatMoneyWithCode("PLN", moneyFromHundredths(1250))).toBe("PLN 12,50");
    expect(formatMoneyWithCode("GBP", moneyFromHundredths(123456))).toBe("GBP 1,234.56");
    expect([currencyUnit("EUR"), currencyUnit("PLN")]).toEqual(["EUR", "zł"]);
  });
});
