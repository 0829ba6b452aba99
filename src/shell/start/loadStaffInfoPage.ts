/*
 * Turns one backend request into a page. The logic half holds the latest answer and derives two
 * things from it: a status for the view and, on success, the result that ends the page. The view
 * draws its main part by that status, and its links lead back into the logic, either to load again
 * or to leave the page without staff info.
 */
import type { Backend } from "../../backend/backend.ts";
import type { JsonRpcCallError } from "../../backend/jsonRpc.ts";
import type { Result } from "../../core/result.ts";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn, dynChanges } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { filterMapEvent, leftmost, newRootEvent } from "../../fennic/event.ts";
import { translateText } from "../../i18n/texts.ts";
import type { DeviceInfo } from "../../model/staff/sessionRequests.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import {
  contentGutter,
  contentWrapper,
  layoutRoot,
  layoutRootContent,
  loadingIndicator,
  mainContent,
  paragraph,
} from "../../ui/elements.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import { actionLink, linkElement } from "../../ui/link.ts";
import { loadPageData } from "../../ui/loading.ts";
import { composePage } from "../../ui/pageFlow.ts";
import type { Page, PageLogic } from "../../ui/pageFlow.ts";
import { defaultToolbar } from "../../ui/pageLayout.ts";
import { appToolbar } from "../../ui/toolbar.ts";

type LoadStaffInfoStatus = "StaffInfoLoading" | "StaffInfoFailed" | "StaffInfoLoaded" | "StaffInfoUnauthorized";
interface LoadStaffInfoViewState {
  readonly retry: () => void;
  /**
   * Ends the page with undefined as its result, whereas retry stays on the page and asks again.
   */
  readonly retryLogin: () => void;
  readonly status: Dynamic<LoadStaffInfoStatus>;
}

/**
 * No answer yet counts as loading. Among the errors just an unexpected status of 401 asks for a
 * new login; a status of 500, or an error with another tag, gives "StaffInfoFailed", where the
 * same request may be tried again.
 */
function statusOf(answer: Result<StaffInfo, JsonRpcCallError> | undefined): LoadStaffInfoStatus {
  if (!answer) return "StaffInfoLoading";
  if (answer.ok) return "StaffInfoLoaded";
  const { error } = answer;
  return error.tag === "UnexpectedStatus" && error.contents === 401 ? "StaffInfoUnauthorized" : "StaffInfoFailed";
}

function loadStaffInfo(
  backend: Pick<Backend, "getStaffInfo">,
  deviceInfo: DeviceInfo,
): PageLogic<LoadStaffInfoViewState, StaffInfo | undefined> {
  const retryLogin = newRootEvent<void>();
  const { answer, loadAgain } = loadPageData((signal) => backend.getStaffInfo({ deviceInfo }, signal));
  // A failed answer maps to undefined, which filterMapEvent drops, so the page stays open and
  // shows the problem. The undefined of retryLogin is mapped outside that filter and therefore
  // does get through as a result.
  return {
    view: { retry: loadAgain, retryLogin: retryLogin.fire, status: answer.map(statusOf) },
    finish: leftmost<StaffInfo | undefined>([
      filterMapEvent((loaded) => (loaded?.ok ? loaded.value : undefined), dynChanges(answer)),
      retryLogin.event.map(() => undefined),
    ]),
  };
}

/**
 * Both kinds of failure look alike; they differ in their texts and in what the link runs.
 */
const problem = (message: string, wayOn: string, act: () => void): void =>
  contentGutter([withClass("u-text-center start-problem")], () => {
    paragraph([withClass("mdc-typography--body1 u-color-danger")], () => text(message));
    paragraph(() => linkElement(actionLink(act), [withClass("touch-link")], () => text(wayOn)));
  });

function statusView(status: LoadStaffInfoStatus, { retry, retryLogin }: LoadStaffInfoViewState): void {
  switch (status) {
    case "StaffInfoLoading":
      return loadingIndicator(translateText("views.loadStaffInfo.progressText"));
    case "StaffInfoFailed":
      return problem(translateText("generic.loadingFailed"), translateText("generic.tryAgain"), retry);
    case "StaffInfoUnauthorized":
      return problem(
        translateText("views.loadStaffInfo.unauthorized"),
        translateText("views.loadStaffInfo.logInAgain"),
        retryLogin,
      );
    // Nothing to draw: the answer that leads to this status also ends the page.
    case "StaffInfoLoaded":
      return;
  }
}

const loadStaffInfoView = (state: LoadStaffInfoViewState): void =>
  layoutRoot(() =>
    layoutRootContent(() =>
      contentWrapper(() => {
        // No staff info is known at this point, hence the empty global info, and the button is
        // fixed to none.
        appToolbar({ ...defaultToolbar(emptyGlobalInfo), button: constDyn(undefined) });
        // The toolbar lies outside the dynamic part, so a change of status replaces just the main
        // content.
        mainContent(() => dynWidgetWith(state.status, (status) => statusView(status, state)));
      }),
    ),
  );

/** Asks the backend who is logged in. Its result is nothing when the person wants to log in again. */
export const loadStaffInfoPage = (
  backend: Pick<Backend, "getStaffInfo">,
  deviceInfo: DeviceInfo,
): Page<StaffInfo | undefined> => composePage(() => loadStaffInfo(backend, deviceInfo), loadStaffInfoView);
