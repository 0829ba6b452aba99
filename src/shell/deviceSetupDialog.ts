import { allConfigurationIssues, configurationIssues, sameIssues } from "../device/configurationIssues.ts";
import type { ConfigurationIssue } from "../device/configurationIssues.ts";
import type { DeviceSetup } from "../device/deviceSetup.ts";
import { text } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { keyedList } from "../fennic/dom/keyedList.ts";
import type { KeyedItem } from "../fennic/dom/keyedList.ts";
import { withClass } from "../fennic/dom/props.ts";
import { forEachDyn, uniqDynBy } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { translateText } from "../i18n/texts.ts";
import { withFieldId } from "../ui/action.ts";
import { dialogButton, mdcTextButton } from "../ui/buttons.ts";
import { dialogActions, dialogContent, dialogSurface, dialogTitle, standingDialog } from "../ui/dialog.ts";
import { listCol, listItemText, paragraph, listColMain } from "../ui/elements.ts";
import { iconWith } from "../ui/icon.ts";
import { iconBlock } from "../ui/icons.ts";

type DeviceSetupPage =
  | { readonly tag: "IssueList" }
  /** What people must agree to before the fix runs. */
  | {
      readonly tag: "Disclosure";
      readonly issue: ConfigurationIssue;
      readonly disclosure: string;
      readonly accept: () => void;
    };

interface DeviceSetupDialogState {
  readonly route: Dynamic<DeviceSetupPage>;
  readonly currentIssues: Dynamic<ReadonlySet<ConfigurationIssue>>;
  /** What the issue's button does; absent where the device can't mend it. */
  readonly fixIssue: (issue: ConfigurationIssue) => (() => void) | undefined;
  readonly goToMain: () => void;
}

const issueDisclosure = (issue: ConfigurationIssue): string | undefined =>
  issue === "LocationPermissionDenied" ? translateText("deviceSetup.disclosure.locationPermission") : undefined;

export function deviceSetupDialogState({
  currentIssues,
  fixIssue,
}: Pick<DeviceSetup, "currentIssues" | "fixIssue">): DeviceSetupDialogState {
  const route = newRef<DeviceSetupPage>({ tag: "IssueList" });
  const goToMain = (): void => route.write({ tag: "IssueList" });
  return {
    route: route.dynamic,
    currentIssues: currentIssues.dynamic,
    goToMain,
    fixIssue(issue) {
      const fix = fixIssue(issue);
      const disclosure = issueDisclosure(issue);
      if (!fix || disclosure === undefined) return fix;
      const accept = (): void => {
        fix();
        goToMain();
      };
      return () => route.write({ tag: "Disclosure", issue, disclosure, accept });
    },
  };
}

const button = (fieldId: string, label: string, action: () => void): void =>
  dialogButton(withFieldId(`DeviceSetup.${fieldId}`, action), [], () => text(label));

const issueRow = (issue: ConfigurationIssue, fix: (() => void) | undefined): KeyedItem => ({
  tag: "li",
  props: [withClass("mdc-list-item list__item")],
  body() {
    listCol(() => iconWith([withClass("u-color-error")], iconBlock));
    listColMain(() =>
      listItemText([withClass("u-white-space-normal")], () => text(translateText(configurationIssues[issue].text))),
    );
    if (!fix) return;
    listCol(() =>
      mdcTextButton(withFieldId(`DeviceSetup.fix.${issue}`, fix), [], () => text(translateText("deviceSetup.fix"))),
    );
  },
});

function issueList({ currentIssues, fixIssue }: DeviceSetupDialogState, close: () => void): void {
  dialogContent(() => {
    paragraph(() => text(translateText("deviceSetup.introduction")));
    keyedList({
      tag: "ul",
      props: [withClass("mdc-list list")],
      items: currentIssues.map((issues) => allConfigurationIssues.filter((issue) => issues.has(issue))),
      keyOf: (issue) => issue,
      render: (_, issue) => issueRow(issue, fixIssue(issue)),
    });
  });
  dialogActions(() => button("remindLater", translateText("deviceSetup.button.remindLater"), close));
}

/** Opens by itself when something is wrong with the device's settings, and closes when all is well again. */
export function deviceSetupDialog(state: DeviceSetupDialogState): void {
  const { route, currentIssues, goToMain } = state;
  const content = (hide: () => void): void =>
    dialogSurface(() => {
      dialogTitle(() => text(translateText("deviceSetup.title")));
      dynWidgetWith(route, (page) => {
        if (page.tag === "IssueList") return issueList(state, hide);
        dialogContent(() => paragraph(() => text(page.disclosure)));
        dialogActions(() => {
          button("reject", translateText("deviceSetup.disclosure.reject"), goToMain);
          button("accept", translateText("deviceSetup.disclosure.accept"), page.accept);
        });
      });
    });
  const { open, close } = standingDialog("device-setup-dialog", content, goToMain);
  let isKnown = false; // nothing to close before something was wrong
  forEachDyn(
    (issues) => {
      if (issues.size > 0) open();
      else if (isKnown) close();
      isKnown = issues.size > 0;
      const page = route.read();
      if (page.tag === "Disclosure" && !issues.has(page.issue)) goToMain();
    },
    uniqDynBy(sameIssues, currentIssues),
  );
}
