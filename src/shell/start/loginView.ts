/*
 * Draws the login page: a toolbar, a card with the form for the current mode beside a help text,
 * and a line with the version. Both forms go through one shared function and differ in labels,
 * input attributes and what stands above the field. The entries and the mode come from the page's
 * logic, and the buttons call back into it. The choice of backend bypasses that logic: it is
 * written to local storage and takes effect by a reload.
 */
import { string as textSchema } from "../../core/schema.ts";
import { localStorageBackend } from "../../core/storage.ts";
import { securityPolicyText } from "../../device/appConfig.ts";
import type { AppConfig } from "../../device/appConfig.ts";
import { el, rawHtml, text } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { attr, attrs, onDomClickRun, withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { liveInput, textInput } from "../../form/fieldOperations.ts";
import { onSubmitPrevent } from "../../form/formLayout.ts";
import { mdcTextField, requiredSignClass } from "../../form/mdcTextField.ts";
import type { SimpleFormField } from "../../form/simpleField.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateMarkup, translateText } from "../../i18n/texts.ts";
import { deviceItems } from "../../model/storedItems.ts";
import { autofocus, disabledWhen } from "../../ui/attributes.ts";
import { mdcTextButton, submitButton } from "../../ui/buttons.ts";
import { makeSimpleDialog } from "../../ui/dialog.ts";
import {
  card,
  cardBody,
  container,
  contentWrapper,
  headline5,
  headlinePrimary,
  layoutRoot,
  layoutRootContent,
  lineBreak,
  mainContent,
  paragraph,
  plainDiv,
} from "../../ui/elements.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import { defaultToolbar } from "../../ui/pageLayout.ts";
import { selectDialog } from "../../ui/selectDialog.ts";
import { appToolbar } from "../../ui/toolbar.ts";
import { twoColumns } from "../../ui/twoColumns.ts";

/**
 * The number is undefined when the form was reached by the switch or by a login link; then no line
 * about a sent code is drawn.
 */
export type LoginMode =
  | { readonly tag: "PhoneNumberMode" }
  /** With the number that a code was just sent to. */
  | { readonly tag: "AuthCodeMode"; readonly phoneNumber: string | undefined };

/** One field with what sends it. */
export interface EntryView {
  readonly field: SimpleFormField<string>;
  /**
   * Disables the submit button while a request runs; the field itself isn't disabled by it.
   */
  readonly inProgress: Dynamic<boolean>;
  readonly submit: () => void;
}
type Backends = Pick<AppConfig, "defaultBackendUrl" | "alternativeBackendUrls" | "currentBackendUrl">;
export interface LoginViewState extends Backends, Pick<AppConfig, "securityPolicy" | "appVersion"> {
  readonly mode: Dynamic<LoginMode>;
  readonly toggleMode: () => void;
  readonly authCode: EntryView;
  readonly phone: EntryView;
}

/**
 * The running page got its backend and addresses when it was made, so the stored choice needs a
 * fresh start to count. The address is written as it is, without an encoding step here.
 */
function selectBackendUrl(url: string): void {
  localStorageBackend().setRawItem(deviceItems.backendUrlOverride.key, url);
  window.location.reload();
}

/** For developers: which backend the program talks to. */
function backendSelector({ defaultBackendUrl, alternativeBackendUrls, currentBackendUrl }: Backends): () => void {
  const urls = [defaultBackendUrl, ...alternativeBackendUrls];
  return makeSimpleDialog((closeDialog) =>
    selectDialog({
      keys: textSchema,
      options: constDyn(urls),
      initialValue: currentBackendUrl,
      display: (url) => (url === defaultBackendUrl ? `${url} (default)` : url),
      // The current address may be in neither setting, for instance after an earlier choice that
      // is no longer offered; for such a one this is false.
      isValid: (url) => urls.includes(url),
      selected(url) {
        // A reload doesn't stop the running code, so the dialog is still closed after it.
        selectBackendUrl(url);
        closeDialog();
      },
      closeDialog,
      title: "Select backend",
      testId: "SelectBackend.SelectDialog",
    }),
  );
}

/**
 * The text is inserted as HTML, so it is meant for the results of translateMarkup, which both
 * callers pass; plain text belongs in text().
 */
const secondaryMarkup = (markup: string): void =>
  plainDiv([withClass("s-content u-text-secondary-color login__info")], () => rawHtml(markup));

interface EntryForm extends EntryView {
  readonly label: PlainKey;
  readonly inputProps: readonly Prop[];
  /** What the field may say without being marked as wrong. */
  readonly praise?: string;
  readonly testId: string;
  readonly submitLabel: PlainKey;
  readonly otherWay: { readonly label: PlainKey; readonly go: () => void };
}
/**
 * Draws heading-free: the caller puts its headline before the form, and aboveField adds what
 * belongs inside it, ahead of the input.
 */
function entryForm(entry: EntryForm, aboveField: () => void): void {
  const { field, inProgress, submit, label, inputProps, praise, testId, submitLabel, otherWay } = entry;
  const input = liveInput(textInput(field));
  // Without the browser's own checks: they refuse blanks and hyphens, which are fine.
  el("form", [withClass("login__form"), attr("novalidate", ""), onSubmitPrevent(submit)], () => {
    aboveField();
    // The field counts as valid if each shown message equals the praise. An empty list is
    // therefore valid, "Code sent" is too in the phone form, and "Invalid phone number" isn't. The
    // code form gives no praise, so there any message marks the field as wrong.
    mdcTextField({
      // Whoever looks at a text message in another window hasn't left the field.
      field: { ...input, onTouch: () => document.hasFocus() && input.onTouch() },
      label: translateText(label),
      props: [requiredSignClass],
      inputProps,
      valid: input.displayedErrors.map((messages) => messages.every((message) => message === praise)),
    });
    const wide = withClass("u-full-width");
    submitButton(testId, [withClass("mdc-button--raised"), wide, disabledWhen(inProgress)], () =>
      text(translateText(submitLabel)),
    );
    mdcTextButton(otherWay.go, [wide], () => text(translateText(otherWay.label)));
  });
}

function codeForm({ authCode, toggleMode }: LoginViewState, phoneNumber: string | undefined): void {
  headline5(() => text(translateText("views.login.authCode.enterAuthCode")));
  // The "one-time-code" hint lets a browser offer the code from a text message. The pattern
  // doesn't hold back a submit, because the form has novalidate: "123 456" passes, and the logic
  // takes the blank out before sending.
  entryForm(
    {
      ...authCode,
      label: "views.login.authCode.label",
      inputProps: [
        attrs({ pattern: "[0-9]*", autocomplete: "one-time-code", inputmode: "decimal", type: "tel" }),
        autofocus,
      ],
      testId: "Login.authCode",
      submitLabel: "views.login.loginButton.label",
      otherWay: { label: "views.login.authCode.dontHaveCode", go: toggleMode },
    },
    () => {
      // Without a number there is nothing true to say about where a code went.
      if (phoneNumber === undefined) return;
      paragraph(() => text(`${translateText("views.login.authCode.codeSentToNr")} ${phoneNumber}`));
    },
  );
}

function phoneForm({ phone, toggleMode }: LoginViewState): void {
  headline5(() => text(translateText("views.login.info.title")));
  secondaryMarkup(translateMarkup("views.login.info.phoneOrPrHtml", {}));
  // The praise is seen after a return from the code form, as a sent code switches there at once
  // while the message stays with the entry until it is edited. Neither pattern nor minlength
  // blocks a submit; the entry's own converter decides what is valid.
  entryForm(
    {
      ...phone,
      label: "generic.phone",
      inputProps: [attrs({ pattern: "^[+]?[0-9]*$", minlength: "9", type: "tel", autocomplete: "tel" })],
      praise: translateText("views.login.authCode.codeSent"),
      testId: "Login.phone",
      submitLabel: "views.login.phoneButton.label",
      otherWay: { label: "views.login.authCode.haveCode", go: toggleMode },
    },
    () => {},
  );
}

/**
 * Doesn't depend on the mode and is drawn beside the dynamic form, so it stays in place when the
 * forms change.
 */
const help = (): void =>
  plainDiv([withClass("login__help")], () => {
    headline5(() => text(translateText("views.login.help.title")));
    secondaryMarkup(translateMarkup("views.login.help.contentHtml", {}));
  });

/** Every fifth click on it opens the choice of backends. */
function versionLine({ appVersion, securityPolicy }: LoginViewState, openBackendSelector: () => void): void {
  // Counts for as long as this drawing of the page lives and isn't set back when the dialog opens:
  // clicks 5, 10 and 15 open it, with no limit on the time between them.
  let clicks = 0;
  const count = (): void => {
    clicks += 1;
    if (clicks % 5 === 0) openBackendSelector();
  };
  paragraph([withClass("login__version u-text-center u-text-muted"), onDomClickRun(count)], () => {
    text(translateText("views.settings.appVersion"));
    lineBreak();
    text(`${appVersion} (${securityPolicyText(securityPolicy)})`);
  });
}

export function loginView(state: LoginViewState): void {
  const { mode, toggleMode } = state;
  // Made once for the page; the version line gets just the function that opens the dialog.
  const openBackendSelector = backendSelector(state);
  // The phone form is the start of the page and shows the logo without a title. In the code form
  // the button says "Back", and toggleMode then leads to the phone form.
  const toolbar = {
    ...defaultToolbar(emptyGlobalInfo),
    title: mode.map(({ tag }) => (tag === "PhoneNumberMode" ? "" : translateText("views.login.title"))),
    button: mode.map(({ tag }) => (tag === "PhoneNumberMode" ? "Logo" : "Back")),
    navigationButtonClicked: toggleMode,
  };
  // Runs again when the mode changes and builds the form anew. What was typed survives, because
  // the fields live in the state and not in the form.
  const form = (shown: LoginMode): void =>
    shown.tag === "PhoneNumberMode" ? phoneForm(state) : codeForm(state, shown.phoneNumber);
  layoutRoot(() =>
    layoutRootContent(() =>
      contentWrapper(() => {
        appToolbar(toolbar);
        mainContent([withClass("background")], () =>
          container([withClass("container--limited-md-columns login-page")], () => {
            headlinePrimary(() => text(translateText("generic.vekTitle")));
            card([withClass("card--mobile-section login")], () =>
              cardBody(() => twoColumns({ first: 6 }, () => dynWidgetWith(mode, form), help)),
            );
            versionLine(state, openBackendSelector);
          }),
        );
      }),
    ),
  );
}
