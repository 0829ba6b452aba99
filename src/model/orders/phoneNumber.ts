import { getCountryCallingCode, parsePhoneNumberWithError } from "libphonenumber-js";
import type { Country } from "../places.ts";

/** A number of the country in its national form, any other one in the international form. */
export function formatPhoneNumber(country: Country, phone: string): string {
  try {
    // Without extraction: words around a number would vanish from the screen.
    const number = parsePhoneNumberWithError(phone, { defaultCountry: country, extract: false });
    const national = number.formatNational();
    if (/^\d+$/.test(national)) return phone; // no such number is known, so whoever wrote it has grouped it better
    const isNational = number.countryCallingCode === getCountryCallingCode(country);
    return isNational ? national : number.formatInternational();
  } catch (error) {
    console.error(`Failed to format phone number ${JSON.stringify(phone)} of country ${country}:`, error);
    return phone;
  }
}
