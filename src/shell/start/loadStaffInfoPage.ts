import type { Backend } from "../../backend/backend.ts";
import type { JsonRpcCallError } from "../../backend/jsonRpc.ts";
import type { Result } from "../../core/result.ts";
import { requestOnEvents, requestSuccess } from "../../fennic/asyncRequest.ts";
import type { RequestState } from "../../fennic/asyncRequest.ts";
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
import { composePage } from "../../ui/pageFlow.ts";
import type { Page, PageLogic } from "../../ui/pageFlow.ts";
import { defaultToolbar } from "../../ui/pageLayout.ts";
import { appToolbar } from "../../ui/toolbar.ts";

type LoadStaffInfoStatus = "StaffInfoLoading" | "StaffInfoFailed" | "StaffInfoLoaded" | "StaffInfoUnauthorized";
interface LoadStaffInfoViewState {
  readonly retry: () => void;
  readonly retryLogin: () => void;
  readonly status: Dynamic<LoadStaffInfoStatus>;
}

function statusOf(request: RequestState<Result<StaffInfo, JsonRpcCallError>>): LoadStaffInfoStatus {
  if (request.tag !== "RequestDone") return "StaffInfoLoading";
  if (request.contents.ok) return "StaffInfoLoaded";
  const { error } = request.contents;
  return error.tag === "UnexpectedStatus" && error.contents === 401 ? "StaffInfoUnauthorized" : "StaffInfoFailed";
}

function loadStaffInfo(
  backend: Pick<Backend, "getStaffInfo">,
  deviceInfo: DeviceInfo,
): PageLogic<LoadStaffInfoViewState, StaffInfo | undefined> {
  const retry = newRootEvent<void>();
  const retryLogin = newRootEvent<void>();
  const request = requestOnEvents(retry.event, constDyn({ deviceInfo }), backend.getStaffInfo);
  return {
    view: { retry: retry.fire, retryLogin: retryLogin.fire, status: request.map(statusOf) },
    finish: leftmost<StaffInfo | undefined>([
      filterMapEvent(requestSuccess, dynChanges(request)),
      retryLogin.event.map(() => undefined),
    ]),
  };
}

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
    case "StaffInfoLoaded":
      return;
  }
}

const loadStaffInfoView = (state: LoadStaffInfoViewState): void =>
  layoutRoot(() =>
    layoutRootContent(() =>
      contentWrapper(() => {
        appToolbar({ ...defaultToolbar(emptyGlobalInfo), button: constDyn(undefined) });
        mainContent(() => dynWidgetWith(state.status, (status) => statusView(status, state)));
      }),
    ),
  );

/** Asks the backend who is logged in. Its result is nothing when the person wants to log in again. */
export const loadStaffInfoPage = (
  backend: Pick<Backend, "getStaffInfo">,
  deviceInfo: DeviceInfo,
): Page<StaffInfo | undefined> => composePage(() => loadStaffInfo(backend, deviceInfo), loadStaffInfoView);
