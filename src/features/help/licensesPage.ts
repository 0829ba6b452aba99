import { el } from "../../fennic/dom/builder.ts";
import { attrs, withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { mainContent } from "../../ui/elements.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Session } from "../session.ts";
import "./help.css";

/** The libraries in this program with their licences, in a document that the build writes. */
export function licensesPage({ globalInfo }: Pick<Session, "globalInfo">): PageLayout {
  const title = translateText("help.licenseNotes");
  const document = attrs({
    type: "text/html",
    data: "dist/license.html",
    "aria-label": title,
  });
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(title) },
    body: () => mainContent([withClass("content-wrapper__main--tabs license-notes")], () => el("object", [document])),
  });
}
