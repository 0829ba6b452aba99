import { text, rawHtml } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { translateMarkup, translateText } from "../../i18n/texts.ts";
import { deployment } from "../../model/deployment.ts";
import {
  listCol,
  listItemText,
  mdcListDiv,
  plainDiv,
  section,
  sectionHeader,
  listColMain,
  pageColumn,
} from "../../ui/elements.ts";
import { icon } from "../../ui/icon.ts";
import { iconChevronRight, iconDescription, iconFeedback, iconPolicy } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { actionLink, newTabLink } from "../../ui/link.ts";
import type { LinkTarget } from "../../ui/link.ts";
import { listItemLink } from "../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { twoColumns } from "../../ui/twoColumns.ts";
import type { Session } from "../session.ts";

interface HelpEnv extends Pick<Session, "globalInfo" | "supportAdmin"> {
  readonly goLicenses: () => void;
  readonly goReportError: () => void;
}

/** There is only a Polish one. */
const privacyPolicyAddress = `${deployment.makerSiteUrl}/pl/ventarro-privacy-policy/`;

const helpLinkItem = (label: string, shown: Icon, target: LinkTarget): void =>
  listItemLink(target, () => {
    listCol(() => icon(shown));
    listColMain(() => listItemText(() => text(label)));
    listCol(() => icon(iconChevronRight));
  });

const markupBlock = (markup: string): void => plainDiv([withClass("s-content u-base-padding")], () => rawHtml(markup));

/** Whom to ask, and where to read more. */
export const helpPage = ({ supportAdmin, globalInfo, goLicenses, goReportError }: HelpEnv): PageLayout =>
  pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(translateText("views.help.title")) },
    body: () =>
      pageColumn(() => {
        sectionHeader(() => {});
        section(() =>
          mdcListDiv([withClass("list-multiline")], () => {
            helpLinkItem(translateText("help.reportError"), iconFeedback, actionLink(goReportError));
            helpLinkItem(translateText("help.licenseNotes"), iconDescription, actionLink(goLicenses));
            helpLinkItem(translateText("help.privacyPolicy"), iconPolicy, newTabLink(privacyPolicyAddress));
          }),
        );
        twoColumns(
          { first: 6, swap: true },
          () => {
            markupBlock(translateMarkup("help.supportAdminInfoHtml", supportAdmin));
            markupBlock(translateMarkup("help.supportOfficeInfoHtml", {}));
          },
          () => markupBlock(translateMarkup("help.turnOffOrdersHtml", {})),
        );
      }),
  });
