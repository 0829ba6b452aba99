import { enumeration, optional, record, sum, text } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

/** The public registers that the backend can ask. */
export const CompanyRegistry = enumeration(["GUS", "KRS", "CEIDG"]);
export type CompanyRegistry = TypeOf<typeof CompanyRegistry>;

export const LegalForm = enumeration([
  "SoleProprietorship",
  "CivilLawPartnership",
  "LimitedLiabilityCompany",
  "JointStockCompany",
  "OtherCompany",
]);
export type LegalForm = TypeOf<typeof LegalForm>;

const fetchCompanyDataRequest = record({
  krsNumber: optional(text),
  registry: optional(CompanyRegistry),
  vatId: optional(text),
});
export interface FetchCompanyDataRequest extends TypeOf<typeof fetchCompanyDataRequest> {}
export const FetchCompanyDataRequest: Schema<FetchCompanyDataRequest> = fetchCompanyDataRequest;

const fetchCompanyDataResponse = record({
  apartmentNumber: optional(text),
  city: optional(text),
  krsCourt: optional(text),
  krsNumber: optional(text),
  legalForm: optional(LegalForm),
  name: optional(text),
  nip: optional(text),
  postcode: optional(text),
  regon: optional(text),
  street: optional(text),
  streetNumber: optional(text),
  voivodeship: optional(text),
});
export interface FetchCompanyDataResponse extends TypeOf<typeof fetchCompanyDataResponse> {}
export const FetchCompanyDataResponse: Schema<FetchCompanyDataResponse> = fetchCompanyDataResponse;

const companyRegistryError = sum({
  InvalidRequest: { error: text },
  CompanyNotFoundIn: { registry: CompanyRegistry },
  CompanyRegistryError: { message: text, registry: CompanyRegistry },
  InconsistentDataInCompanyRegistries: [],
});
/** The details of a failed look-up. */
export type CompanyRegistryError = SumOf<typeof companyRegistryError>;
export const CompanyRegistryError: Schema<CompanyRegistryError> = companyRegistryError;
