import type { Rule } from "../../form/field.ts";
import { leadingTenDigits } from "../../form/validations.ts";
import { mapValidatedDyn } from "../../form/value.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { VatId } from "../ids.ts";

export const normalizeVatId = (text: string): VatId => VatId(text.replaceAll("-", ""));

/** The buyer's VAT id as receipts and invoices have it: without what people put before a Polish one and between its digits. */
export const buyerVatId = (typed = ""): VatId | undefined =>
  VatId(typed.replace(/[\s-]/g, "").replace(/^PL(?=\d{10}$)/i, "")) || undefined;

const rule =
  (problem: (vatId: VatId) => PlainKey | undefined): Rule<VatId> =>
  (value) =>
    mapValidatedDyn((vatId) => {
      const key = problem(vatId);
      return key === undefined ? [] : [translateText(key)];
    }, value);

function lengthProblem(vatId: VatId): PlainKey | undefined {
  if (/^[0-9]{10}$/.test(vatId)) return undefined;
  if (/^[0-9]{1,9}$/.test(vatId)) return "_common.validations.invalid_vat_id.too_short";
  if (/^[0-9]{11,}$/.test(vatId)) return "_common.validations.invalid_vat_id.too_long";
  return "_common.validations.invalid_vat_id.empty"; // also for letters and blanks: it asks for ten digits
}
export const validateVatIdLength: Rule<VatId> = rule(lengthProblem);

const weights = [6, 5, 7, 2, 3, 4, 5, 6, 7];
function hasRightCheckDigit(vatId: VatId): boolean {
  const digits = leadingTenDigits(vatId);
  return digits !== undefined && weights.reduce((sum, weight, i) => sum + weight * digits[i]!, 0) % 11 === digits[9];
}
const checkDigitProblem = (vatId: VatId): PlainKey | undefined =>
  hasRightCheckDigit(vatId) ? undefined : "_common.validations.invalid_vat_id.format";
export const validateVatIdChecksum: Rule<VatId> = rule(checkDigitProblem);

/** Why there can be no invoice for it. */
export const vatIdProblem = (vatId: VatId): PlainKey | undefined => lengthProblem(vatId) ?? checkDigitProblem(vatId);
