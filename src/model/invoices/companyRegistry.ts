import { enumeration, optional, record, sum, string } from "../../core/schema.ts";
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
  krsNumber: optional(string),
  registry: optional(CompanyRegistry),
  vatId: optional(string),
});
export interface FetchCompanyDataRequest extends TypeOf<typeof fetchCompanyDataRequest> {}
export const FetchCompanyDataRequest: Schema<FetchCompanyDataRequest> = fetchCompanyDataRequest;

const fetchCompanyDataResponse = record({
  apartmentNumber: optional(string),
  city: optional(string),
  krsCourt: optional(string),
  krsNumber: optional(string),
  legalForm: optional(LegalForm),
  name: optional(string),
  nip: optional(string),
  postcode: optional(string),
  regon: optional(string),
  street: optional(string),
  streetNumber: optional(string),
  voivodeship: optional(string),
});
export interface FetchCompanyDataResponse extends TypeOf<typeof fetchCompanyDataResponse> {}
export const FetchCompanyDataResponse: Schema<FetchCompanyDataResponse> = fetchCompanyDataResponse;

const companyRegistryError = sum({
  InvalidRequest: { error: string },
  CompanyNotFoundIn: { registry: CompanyRegistry },
  CompanyRegistryError: { message: string, registry: CompanyRegistry },
  InconsistentDataInCompanyRegistries: [],
});
/** The details of a failed look-up. */
export type CompanyRegistryError = SumOf<typeof companyRegistryError>;
export const CompanyRegistryError: Schema<CompanyRegistryError> = companyRegistryError;
