import type { Backend } from "../backend/backend.ts";
import { startTask } from "../core/task.ts";
import { dynText, el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { BuyerDetails } from "../features/invoices/buyerDetails.ts";
import { gusCompanyData } from "../features/invoices/companyData.ts";
import { mdcProgressBar } from "../form/mdcProgress.ts";
import type { VatId } from "../model/ids.ts";
import type { GlobalInfo } from "../ui/globalInfo.ts";
import { withFieldId } from "../ui/action.ts";
import { iconOnlyButton } from "../ui/buttons.ts";
import {
  container,
  lineBreak,
  listCol,
  listGroup,
  listGroupSubheader,
  listItem,
  listItemDiv,
  listItemMeta,
  listItemSecondaryText,
  listItemText,
  listRow,
  mainContent,
  mdcList,
  mdcListDiv,
  section,
  listColMain,
} from "../ui/elements.ts";
import { iconAdd, iconList, iconRemove } from "../ui/icons.ts";
import { actionLink } from "../ui/link.ts";
import { listItemLink } from "../ui/listItems.ts";
import { defaultToolbar, pageWithToolbar } from "../ui/pageLayout.ts";
import type { PageLayout } from "../ui/pageLayout.ts";
import { staticStatusWithText } from "../ui/status.ts";
import { toolbarIconButton } from "../ui/toolbar.ts";
import { allSandboxPages } from "./routes/route.ts";
import type { SandboxPage } from "./routes/route.ts";

interface SandboxEnv {
  readonly globalInfo: GlobalInfo;
  readonly backend: Backend;
  /** Without a page, the list of all. */
  readonly changeScreen: (page: SandboxPage | undefined) => void;
}

function simpleItems(): void {
  listItem(() => text("Simple item 1"));
  listItem(() => text("Simple item 2"));
}
function itemWithColumns(): void {
  listItem([withClass("list__item--cols")], () => {
    listRow([withClass("list__row--header")], () => {
      listColMain(() => {
        listItemText(() => text("Item text"));
        listItemSecondaryText(() => text("Secondary text"));
      });
      listCol(() => listItemMeta(() => text("Meta col")));
    });
    listRow([withClass("list__row--footer")], () => listColMain(() => text("Row footer")));
  });
}
function listDemo(): void {
  const sample = (title: string, list: () => void): void => {
    listGroupSubheader(() => text(title));
    section(list);
  };
  const [still, bordered] = [withClass("mdc-list--non-interactive"), withClass("list-bordered")];
  listGroup(() => {
    sample("Non-interactive list", () => mdcList([still], simpleItems));
    sample("Bordered list", () => mdcList([still, bordered], simpleItems));
    sample("List with rows and columns", () =>
      mdcList([still, bordered], () => {
        for (let i = 0; i < 4; i++) itemWithColumns();
      }),
    );
    sample("Interactive list", () =>
      mdcListDiv(() => {
        listItemLink(
          actionLink(() => {}),
          () => text("Click me"),
        );
        listItemDiv(() => text("Noop"));
      }),
    );
  });
}

function errorHandlingDemo(): void {
  startTask(async () => {
    try {
      await Promise.reject(new Error("caught error"));
    } catch (error) {
      console.log(String(error));
    }
  });
  startTask(() => Promise.reject(new Error("uncaught error")));
  text(
    "Two async errors have been thrown and should be in browser dev tools console as well as in the Ventarro persistent log : 1) an error that was caught and logged explicitly, 2) an error that was not caught.",
  );
}

function progressDemo(): void {
  const done = newRef(0.35);
  dynText(done.dynamic.map((part) => `${Math.round(part * 100)}%`));
  mdcProgressBar(done.dynamic);
  lineBreak();
  const increment = (): void => done.modify((part) => Math.min(1, part + 0.05));
  const decrement = (): void => done.modify((part) => Math.max(0, part - 0.04));
  iconOnlyButton(withFieldId("ProgressBar.increment", increment), iconAdd, "More");
  iconOnlyButton(withFieldId("ProgressBar.decrement", decrement), iconRemove, "Less");
}

const padded = (content: () => void) => (): void => el("div", [withClass("u-base-padding")], content);
const companyDemo = ({ backend }: SandboxEnv): void =>
  void gusCompanyData({
    nipField: newRef<VatId | undefined>(undefined),
    gusDataField: newRef<BuyerDetails | undefined>(undefined),
    backend,
    readOnly: constDyn(false),
    editMode: false,
  });
const demos: { readonly [Page in SandboxPage]: (env: SandboxEnv) => void } = {
  ListDemo: listDemo,
  StatusDemo: padded(() => {
    staticStatusWithText("StatusMuted", "ABC xyz");
    lineBreak();
    staticStatusWithText("StatusSuccess", "ABC xyz");
  }),
  GUSCompanyDataDemo: companyDemo,
  AffAsyncErrorHandling: padded(errorHandlingDemo),
  ProgressBar: padded(progressDemo),
};

const demoList = (changeScreen: SandboxEnv["changeScreen"]): void =>
  section(() =>
    mdcListDiv(() =>
      allSandboxPages.forEach((page) =>
        listItemLink(
          actionLink(() => changeScreen(page)),
          () => text(page),
        ),
      ),
    ),
  );

/** Some parts of the kit and the handling of errors, each by itself, for developers. */
export function sandboxPage(env: SandboxEnv, page: SandboxPage | undefined): PageLayout {
  const { globalInfo, changeScreen } = env;
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(page ?? "Sandbox"),
      extraButtons: () =>
        toolbarIconButton({
          title: "Back to sandbox list",
          icon: iconList,
          testId: "",
          action: () => changeScreen(undefined),
        }),
    },
    body: () => mainContent(() => container(() => (page ? demos[page](env) : demoList(changeScreen)))),
  });
}
