/*
 * Lists the staff accounts for an admin, who can switch one between shared and personal, or see
 * and change the PIN of a personal one. staffAuthorizationSection loads the list and makes a
 * single dialog for all rows; pressing a row opens it with that row's account. A successful switch
 * closes the dialog and loads the list again, so the rows take their new text from the backend and
 * not from a local change. Both buttons that change something ask first.
 */
import type { Backend } from "../../backend/backend.ts";
import { naturalCompare } from "../../core/naturalSort.ts";
import type { AccountId } from "../../core/uuid.ts";
import { newCall } from "../../fennic/call.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { holdLastJustDyn } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import type { StaffAuthorizationInfo, StaffAuthorizationType } from "../../model/staff/sessionRequests.ts";
import { withFieldId } from "../../ui/action.ts";
import { mdcTextButton } from "../../ui/buttons.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, makeDialog } from "../../ui/dialog.ts";
import { plainDiv, plainSpan } from "../../ui/elements.ts";
import { loadPageData, whenLoaded } from "../../ui/loading.ts";
import { confirmDialog } from "../../ui/messageBox.ts";
import { pinDisplayState } from "../../ui/pinEditionDialog.ts";
import { settingsNavigationItem, settingsSection } from "../../ui/settingsItems.ts";
import type { Session } from "../session.ts";
import "./settings.css";

type UsedCalls = "generateStaffPIN" | "getStaffList" | "getStaffPIN" | "setStaffType";
export interface StaffAuthorizationEnv extends Pick<Session, "networkError"> {
  readonly backend: Pick<Backend, UsedCalls>;
  /**
   * Sent along with each of the four backend calls.
   */
  readonly accountId: AccountId;
}

interface Question {
  readonly testId: string;
  readonly header: string;
  /**
   * Left out where the header says enough, as when an account is converted.
   */
  readonly content?: string;
}
/** A button that acts once its question has been answered with yes. */
function buttonWithQuestion({ testId, header, content }: Question, action: () => void): void {
  const yesOrNo = { accept: translateText("generic.yes"), cancel: translateText("generic.no") };
  // One dialog per button, made while drawing; each press hands it the texts and the action.
  const ask = confirmDialog();
  // The button and its dialog share testId; the yes button is then found under testId followed by
  // ".accept".
  const press = withFieldId(testId, () => ask({ header, content, ...yesOrNo, testId, yes: action }));
  mdcTextButton(press, [], () => text(header));
}

const lineWithButton = (content: () => void, button: () => void): void =>
  plainDiv([withClass("staff-authorization__line")], () => {
    plainSpan(content);
    button();
  });

/** The PIN with which this person's colleagues authorise what they do at a shared terminal. */
function staffPin({ backend, accountId }: StaffAuthorizationEnv, { id: staffId }: StaffAuthorizationInfo): void {
  const request = { accountId, staffId };
  // pinDisplayState does the loading and regenerating, and the code below just draws the state it
  // reports. The signals are passed on so that a call can be aborted.
  const { pin, regeneratePin } = pinDisplayState(
    (signal) => backend.getStaffPIN(request, signal),
    (signal) => backend.generateStaffPIN(request, signal),
  );
  const changeQuestion = {
    testId: "Settings.changePin",
    header: translateText("views.pinEditionDialog.changePIN"),
    content: translateText("generic.sureAboutChanging"),
  };
  // Drawn again for each new state. The button that changes the PIN comes with a shown PIN alone,
  // so there is nothing to press while loading or after a failure.
  dynWidgetWith(pin, (shown) => {
    switch (shown.tag) {
      case "Loading":
        return text(translateText("views.settings.authorization.gettingPinCode"));
      case "Failed":
        return text(shown.message);
      case "Shown":
        return lineWithButton(
          () => {
            text(`${translateText("views.settings.authorization.pinCode")} `);
            el("strong", [withClass("m-code")], () => text(shown.pin));
          },
          () => buttonWithQuestion(changeQuestion, regeneratePin),
        );
    }
  });
}

interface AccountKind {
  readonly description: string;
  readonly other: StaffAuthorizationType;
  readonly convert: Question;
}
/**
 * Whatever isn't SharedStaff is treated as personal. The question goes with the type in other and
 * not with the description: a shared account is described as shared and offers to become personal.
 */
const accountKind = (type: StaffAuthorizationType): AccountKind =>
  type === "SharedStaff"
    ? {
        description: translateText("views.settings.authorization.sharedAccount"),
        other: "PersonalStaff",
        convert: {
          testId: "Settings.convertToPersonal",
          header: translateText("views.settings.authorization.convertToPersonalAccount"),
        },
      }
    : {
        description: translateText("views.settings.authorization.personalAccount"),
        other: "SharedStaff",
        convert: {
          testId: "Settings.convertToSharedAccount",
          header: translateText("views.settings.authorization.convertToSharedAccount"),
        },
      };

/** Made with the section; the returned function shows an account. */
const accountDialog = (env: StaffAuthorizationEnv, reload: () => void): ((account: StaffAuthorizationInfo) => void) =>
  makeDialog((account, close) => {
    const { description, other, convert } = accountKind(account.authorizationType);
    const { backend, accountId, networkError } = env;
    // Fixed when the dialog opens. A personal account asks for SharedStaff however often the
    // button is used, so a second try after a failure repeats the request and doesn't switch back.
    const request = { staffId: account.id, accountId, authorizationType: other };
    // A failure goes to networkError and leaves the dialog open for another try; success closes it
    // and loads the list again.
    const change = newCall((_: void, signal) => backend.setStaffType(request, signal), {
      tell: networkError,
      done: close,
      follow: reload,
    });
    dialogSurface(() => {
      dialogTitle(() => text(account.name));
      dialogContent(() => {
        lineWithButton(
          () => text(`${description} `),
          () => buttonWithQuestion(convert, () => change.run()),
        );
        // For a shared account pinDisplayState isn't even set up, so no PIN is asked for.
        if (account.authorizationType === "PersonalStaff") staffPin(env, account);
      });
      dialogClose(withFieldId("StaffAuthorization.close", close));
    });
  });

/**
 * Numbers inside names compare by value, so Till 9 comes before Till 10.
 */
const byName = (a: StaffAuthorizationInfo, b: StaffAuthorizationInfo): number => naturalCompare(a.name, b.name);

/** Everybody's account: whether several people use it, and else the PIN. */
export function staffAuthorizationSection(env: StaffAuthorizationEnv): void {
  const { backend, accountId } = env;
  // loadAgain serves twice: for trying again when the list couldn't be loaded, and for refreshing
  // it after an account was converted.
  const { answer, loadAgain } = loadPageData((signal) => backend.getStaffList({ accountId }, signal));
  // Made once beside the list, not inside a row, because the rows are drawn anew with each loaded
  // list.
  const open = accountDialog(env, loadAgain);
  // The rows are sorted in a copy, since sort works in place and would reorder the loaded answer
  // itself.
  settingsSection(translateText("views.settings.authorization.authorization"), () =>
    // A changed account comes back in its place, and nothing below it moves meanwhile.
    whenLoaded(
      { answer: holdLastJustDyn(answer), loadAgain },
      ({ accounts }) =>
        [...accounts].sort(byName).forEach((account) =>
          settingsNavigationItem({
            id: "staffAuthorization",
            title: account.name,
            secondary: accountKind(account.authorizationType).description,
            run: () => open(account),
          }),
        ),
      (waiting) => plainDiv([withClass("staff-authorization__waiting")], waiting),
    ),
  );
}
