import { unit } from "../../core/containers.ts";
import { array, enumeration, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { AccountId } from "../../core/uuid.ts";
import { DeviceId, secret, StaffId } from "../ids.ts";
import { AppEvent } from "./appEvent.ts";

const deviceInfo = record({
  manufacturer: optional(string),
  model: optional(string),
  platform: optional(string),
  platformVersion: optional(string),
  serialNo: optional(string),
});
/** The device's own description. */
export interface DeviceInfo extends TypeOf<typeof deviceInfo> {}
export const DeviceInfo: Schema<DeviceInfo> = deviceInfo;

const getStaffInfoRequest = record({ deviceInfo: optional(DeviceInfo) });
export interface GetStaffInfoRequest extends TypeOf<typeof getStaffInfoRequest> {}
export const GetStaffInfoRequest: Schema<GetStaffInfoRequest> = getStaffInfoRequest;

// Login

const loginWithAuthCodeRequest = record({
  code: secret(string),
  deviceInfo: optional(DeviceInfo),
  deviceName: string,
});
export interface LoginWithAuthCodeRequest extends TypeOf<typeof loginWithAuthCodeRequest> {}
export const LoginWithAuthCodeRequest: Schema<LoginWithAuthCodeRequest> = loginWithAuthCodeRequest;

const loginWithAuthCodeResponse = sum({
  LoginWithAuthCodeSuccess: { authToken: secret(string) },
  LoginWithAuthCodeFailure: [],
});
export type LoginWithAuthCodeResponse = SumOf<typeof loginWithAuthCodeResponse>;
export const LoginWithAuthCodeResponse: Schema<LoginWithAuthCodeResponse> = loginWithAuthCodeResponse;

const loginWithPhoneNumberRequest = record({ phoneNumber: string });
export interface LoginWithPhoneNumberRequest extends TypeOf<typeof loginWithPhoneNumberRequest> {}
export const LoginWithPhoneNumberRequest: Schema<LoginWithPhoneNumberRequest> = loginWithPhoneNumberRequest;

const loginWithPhoneNumberResponse = sum({
  LoginWithPhoneNumberSuccess: { phoneNumber: string },
  LoginWithPhoneNumberInvalidPhoneNumber: [],
  LoginWithPhoneNumberStaffNotFound: [],
  LoginWithPhoneNumberAmbiguousPhoneNumber: [],
});
export type LoginWithPhoneNumberResponse = SumOf<typeof loginWithPhoneNumberResponse>;
export const LoginWithPhoneNumberResponse: Schema<LoginWithPhoneNumberResponse> = loginWithPhoneNumberResponse;

export const LogoutRequest = unit;
export type LogoutRequest = TypeOf<typeof LogoutRequest>;

// Push messages, events and upgrades

const subscribeMultiRequest = record({ deviceId: optional(DeviceId), fcmToken: secret(optional(string)) });
export interface SubscribeMultiRequest extends TypeOf<typeof subscribeMultiRequest> {}
export const SubscribeMultiRequest: Schema<SubscribeMultiRequest> = subscribeMultiRequest;

export const UnsubscribeRequest = unit;
export type UnsubscribeRequest = TypeOf<typeof UnsubscribeRequest>;

const eventLogRequest = record({ deviceId: optional(DeviceId), events: array(AppEvent) });
export interface EventLogRequest extends TypeOf<typeof eventLogRequest> {}
export const EventLogRequest: Schema<EventLogRequest> = eventLogRequest;

export const GetUpgradeAvailable = unit;
export type GetUpgradeAvailable = TypeOf<typeof GetUpgradeAvailable>;

export const UpgradeAvailability = enumeration(["UpgradeAvailable", "AlreadyUpToDate"]);
export type UpgradeAvailability = TypeOf<typeof UpgradeAvailability>;

const reportConfigurationIssues = record({ accountId: AccountId, configurationIssues: array(string) });
export interface ReportConfigurationIssues extends TypeOf<typeof reportConfigurationIssues> {}
export const ReportConfigurationIssues: Schema<ReportConfigurationIssues> = reportConfigurationIssues;

// Staff and their PINs

export const GetMyPINRequest = unit;
export type GetMyPINRequest = TypeOf<typeof GetMyPINRequest>;

export const GenerateMyPINRequest = unit;
export type GenerateMyPINRequest = TypeOf<typeof GenerateMyPINRequest>;

const getStaffPINRequest = record({ accountId: AccountId, staffId: StaffId });
export interface GetStaffPINRequest extends TypeOf<typeof getStaffPINRequest> {}
export const GetStaffPINRequest: Schema<GetStaffPINRequest> = getStaffPINRequest;

const generateStaffPINRequest = record({ accountId: AccountId, staffId: StaffId });
export interface GenerateStaffPINRequest extends TypeOf<typeof generateStaffPINRequest> {}
export const GenerateStaffPINRequest: Schema<GenerateStaffPINRequest> = generateStaffPINRequest;

/** Whether several people use one login. */
export const StaffAuthorizationType = enumeration(["SharedStaff", "PersonalStaff"]);
export type StaffAuthorizationType = TypeOf<typeof StaffAuthorizationType>;

const staffAuthorizationInfo = record({ authorizationType: StaffAuthorizationType, id: StaffId, name: string });
export interface StaffAuthorizationInfo extends TypeOf<typeof staffAuthorizationInfo> {}
export const StaffAuthorizationInfo: Schema<StaffAuthorizationInfo> = staffAuthorizationInfo;

const getStaffList = record({ accountId: AccountId });
export interface GetStaffList extends TypeOf<typeof getStaffList> {}
export const GetStaffList: Schema<GetStaffList> = getStaffList;

const staffList = record({ accounts: array(StaffAuthorizationInfo) });
export interface StaffList extends TypeOf<typeof staffList> {}
export const StaffList: Schema<StaffList> = staffList;

const setStaffTypeRequest = record({
  accountId: AccountId,
  authorizationType: StaffAuthorizationType,
  staffId: StaffId,
});
export interface SetStaffTypeRequest extends TypeOf<typeof setStaffTypeRequest> {}
export const SetStaffTypeRequest: Schema<SetStaffTypeRequest> = setStaffTypeRequest;
