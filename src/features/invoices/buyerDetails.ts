import type { FetchCompanyDataResponse } from "../../model/invoices/companyRegistry.ts";
import type { CompanyData } from "../../model/invoices/invoice.ts";
import type { VatId } from "../../model/ids.ts";

/** Name and address of the company that an invoice is for, as texts that staff can edit. */
export interface BuyerDetails {
  readonly name: string;
  readonly street: string;
  readonly streetNumber: string;
  readonly apartmentNumber: string;
  readonly postcode: string;
  readonly city: string;
}

export const isFilled = (text: string): boolean => text.trim() !== "";

export const isCompanyDataComplete = ({ name, street, streetNumber, postcode, city }: BuyerDetails): boolean =>
  [name, street, streetNumber, postcode, city].every(isFilled);

/** What the register knows of a company; the rest is left empty. */
export const detailsFromRegister = (company: Partial<FetchCompanyDataResponse>): BuyerDetails => ({
  name: company.name ?? "",
  street: company.street ?? "",
  streetNumber: company.streetNumber ?? "",
  apartmentNumber: company.apartmentNumber ?? "",
  postcode: company.postcode ?? "",
  city: company.city ?? "",
});

export const detailsFromInvoice = ({ postCode, apartmentNumber = "", ...buyer }: CompanyData): BuyerDetails => ({
  name: buyer.name,
  street: buyer.street,
  streetNumber: buyer.streetNumber,
  apartmentNumber,
  postcode: postCode,
  city: buyer.city,
});

/** The buyer as an invoice has it; undefined while something is missing. */
export function buyerFromCompanyData(details: BuyerDetails, vatId: VatId): CompanyData | undefined {
  if (!isCompanyDataComplete(details)) return undefined;
  const { postcode: postCode, apartmentNumber, ...others } = details;
  return {
    ...others,
    postCode,
    apartmentNumber: isFilled(apartmentNumber) ? apartmentNumber : undefined,
    nip: vatId,
    bdo: undefined,
  };
}
