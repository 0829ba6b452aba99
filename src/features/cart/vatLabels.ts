/*
 * Gives each VAT rate a Polish label and lists them as options of a select, in the order written
 * here.
 */
import type { SelectEntry } from "../../fennic/dom/select.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";

/**
 * The mapped type makes a rate without a label a compile error.
 */
const labels: { readonly [R in VatRate]: string } = {
  VatA: "A – 23%",
  VatB: "B – 8%",
  VatC: "C – 5%",
  VatD: "D – 0%",
  VatE: "E – zwolniony",
  VatF: "F",
  VatG: "G",
};

export const vatRateOptions: readonly SelectEntry<VatRate>[] = Object.entries(labels).map(([rate, label]) => ({
  tag: "Option",
  key: rate as VatRate,
  label,
  disabled: false,
}));
