/*
 * Holds the logic of the login page: one entry for a phone number, one for a code, and a mode that
 * says which of them is shown. Submitting an entry sends its converted text as a request, and the
 * outcome comes back as a message under the same field. A phone number that is accepted switches
 * to the code entry; a code that is accepted ends the page with its token. A login link skips the
 * first step by filling in and submitting the code itself.
 */
import type { UnauthBackend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import type { Task } from "../../core/task.ts";
import type { AppConfig } from "../../device/appConfig.ts";
import type { MobileDevice } from "../../device/mobileDevice.ts";
import { asyncRequest, guardRequests, isRequestPending } from "../../fennic/asyncRequest.ts";
import type { RequestState } from "../../fennic/asyncRequest.ts";
import { dynChanges, holdDyn, sampleDynOnEvent } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { filterMapEvent, newRootEvent, subscribeEvent } from "../../fennic/event.ts";
import type { Event } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { nonEmptyTextConverter, phoneConverter } from "../../form/converters.ts";
import type { Converter } from "../../form/converters.ts";
import { newSimpleFormFieldConst } from "../../form/simpleField.ts";
import type { SimpleFormField } from "../../form/simpleField.ts";
import { translateText } from "../../i18n/texts.ts";
import type { LoginWithAuthCodeResponse, LoginWithPhoneNumberResponse } from "../../model/staff/sessionRequests.ts";
import { composePage } from "../../ui/pageFlow.ts";
import type { Page, PageLogic } from "../../ui/pageFlow.ts";
import { followLoginLinks, takeLoginCode } from "./loginCode.ts";
import { loginView } from "./loginView.ts";
import type { EntryView, LoginMode, LoginViewState } from "./loginView.ts";

type PageSettings =
  | "defaultBackendUrl"
  | "alternativeBackendUrls"
  | "currentBackendUrl"
  | "securityPolicy"
  | "appVersion";
interface LoginEnv extends Pick<AppConfig, PageSettings> {
  readonly backend: UnauthBackend;
  readonly device: Pick<MobileDevice, "getDeviceName" | "getDeviceInfo">;
}

/**
 * Switching by hand leaves the number undefined, so the code form doesn't claim that a code was
 * sent. Going back forgets a number that was there.
 */
const toggleLoginMode = (mode: LoginMode): LoginMode =>
  mode.tag === "PhoneNumberMode" ? { tag: "AuthCodeMode", phoneNumber: undefined } : { tag: "PhoneNumberMode" };

interface Entry<T> {
  readonly field: SimpleFormField<string>;
  readonly submit: () => void;
  /** The tasks that follow from submitting a valid entry. */
  readonly requests: Event<Task<T>>;
  /** Shows under the field what has become of the latest request, until the entry is edited. */
  readonly showOutcome: (request: Dynamic<RequestState<T>>, messageOf: (answer: T) => string | undefined) => EntryView;
}

/**
 * The wiring both entries share. It makes the requests but doesn't run them: the caller picks how
 * they run and passes the resulting state to showOutcome, which closes the circle back to the
 * field.
 */
function newEntry<T>(
  converter: Converter<string>,
  initial: string,
  request: (entered: string, signal: AbortSignal) => Promise<T>,
): Entry<T> {
  const submitted = newRootEvent<void>();
  const messages = newRef<readonly string[]>([]);
  // The field shows these messages beside its own errors. They aren't all errors: the phone entry
  // also reports its success this way.
  const remoteState = { submitOccured: submitted.event, remoteErrors: messages.dynamic };
  const field = newSimpleFormFieldConst(converter, remoteState, initial);
  // A message speaks of the text that was sent, so the first edit removes it.
  subscribeEvent(() => messages.write([]), dynChanges(field.editRef.dynamic));
  // The field's value is looked at when submit fires. An invalid one gives undefined and is
  // dropped, so the requests see converted text only.
  const accepted = filterMapEvent(
    (entry) => (entry.ok ? entry.value : undefined),
    sampleDynOnEvent(field.finalValue, submitted.event),
  );
  return {
    field,
    submit: submitted.fire,
    requests: accepted.map((entered) => (signal) => request(entered, signal)),
    // To be called once for an entry, as it subscribes anew with each call. Any state other than
    // "RequestDone" writes an empty list, so an old message goes when the next request starts.
    showOutcome(state, messageOf) {
      subscribeEvent((now) => {
        const message = now.tag === "RequestDone" ? messageOf(now.contents) : undefined;
        messages.write(message === undefined ? [] : [message]);
      }, dynChanges(state));
      return { field, submit: submitted.fire, inProgress: state.map(isRequestPending) };
    },
  };
}

type CodeAnswer = Result<LoginWithAuthCodeResponse, string>;
/**
 * A failed request and a refused code both give undefined; the guard and the login event below
 * rely on this.
 */
const tokenOf = (answer: CodeAnswer): string | undefined =>
  answer.ok && answer.value.tag === "LoginWithAuthCodeSuccess" ? answer.value.authToken : undefined;

function codeMessage(answer: CodeAnswer): string | undefined {
  if (!answer.ok) return translateText("generic.loadingFailed");
  return answer.value.tag === "LoginWithAuthCodeFailure" ? translateText("views.login.wrongCode") : undefined;
}

/**
 * Name and info of the device are read once, when the page is made, and go along with each code.
 */
function codeEntry({ backend, device }: LoginEnv, codeOfAddress: string | undefined) {
  const deviceName = device.getDeviceName();
  const deviceInfo = device.getDeviceInfo();
  const entry = newEntry(
    nonEmptyTextConverter(translateText("generic.errors.nonEmpty")),
    codeOfAddress ?? "",
    (entered, signal) =>
      backend.loginWithAuthCode({ code: entered.replaceAll(/\s/g, ""), deviceName, deviceInfo }, signal),
  );
  // The test tells guardRequests which answer settles the matter: one with a token. After that, or
  // while a request runs, further submits send nothing; after a wrong code the next one goes out.
  const request = guardRequests((answer) => tokenOf(answer) !== undefined, entry.requests);
  const view = entry.showOutcome(request, codeMessage);
  const loggedIn = filterMapEvent(
    (state) => (state.tag === "RequestDone" ? tokenOf(state.contents) : undefined),
    dynChanges(request),
  );
  // Must stay behind the wiring above, since a submit reaches just those who listen already. An
  // empty code from the address is submitted too, which makes the field ask for it.
  if (codeOfAddress !== undefined) entry.submit();
  return { view, loggedIn };
}

type PhoneAnswer = Result<LoginWithPhoneNumberResponse, string>;
function phoneMessage(answer: PhoneAnswer): string {
  if (!answer.ok) return translateText("generic.loadingFailed");
  switch (answer.value.tag) {
    case "LoginWithPhoneNumberSuccess":
      // loginView compares the message with this very text to show it without the mark of an
      // error, so both have to use the same key.
      return translateText("views.login.authCode.codeSent");
    case "LoginWithPhoneNumberInvalidPhoneNumber":
      return translateText("views.login.authCode.wrongPhoneNr");
    case "LoginWithPhoneNumberStaffNotFound":
      return translateText("views.login.authCode.phoneNrNotFound");
    case "LoginWithPhoneNumberAmbiguousPhoneNumber":
      return translateText("views.login.authCode.ambiguousPhoneNumber");
  }
}

function phoneEntry({ backend }: LoginEnv) {
  const entry = newEntry(phoneConverter(translateText("generic.errors.phone")), "", (phoneNumber, signal) =>
    backend.loginWithPhoneNumber({ phoneNumber }, signal),
  );
  // Starts with undefined, so nothing is asked before the first valid submit.
  const request = asyncRequest(holdDyn<Task<PhoneAnswer> | undefined>(undefined, entry.requests));
  const view = entry.showOutcome(request, phoneMessage);
  // Passes on the number as the backend wrote it in its answer, which may differ from what was
  // typed, for example by a country prefix.
  const codeSent = filterMapEvent((state) => {
    if (state.tag !== "RequestDone" || !state.contents.ok) return undefined;
    const { value } = state.contents;
    return value.tag === "LoginWithPhoneNumberSuccess" ? value.phoneNumber : undefined;
  }, dynChanges(request));
  return { view, codeSent };
}

function login(env: LoginEnv): PageLogic<LoginViewState, string> {
  // The call also removes the code from the address, so a second one would find nothing; the value
  // is kept for both the mode and the entry.
  const codeOfAddress = takeLoginCode();
  followLoginLinks();
  const mode = newRef<LoginMode>(
    codeOfAddress === undefined ? { tag: "PhoneNumberMode" } : { tag: "AuthCodeMode", phoneNumber: undefined },
  );
  const { view: authCode, loggedIn } = codeEntry(env, codeOfAddress);
  const { view: phone, codeSent } = phoneEntry(env);
  // This also holds if somebody has switched to the code form while the request was running: the
  // mode is written again, now with the number.
  subscribeEvent((phoneNumber) => mode.write({ tag: "AuthCodeMode", phoneNumber }), codeSent);
  const toggleMode = (): void => mode.modify(toggleLoginMode);
  // Both entries are made here and not in the view, so text and messages outlast a switch between
  // the forms.
  return { view: { ...env, mode: mode.dynamic, toggleMode, authCode, phone }, finish: loggedIn };
}

/** Gets a token for this device: by a code, which a phone number brings as a text message. */
export const loginPage = (env: LoginEnv): Page<string> => composePage(() => login(env), loginView);
