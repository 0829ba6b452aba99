import { errorText } from "../../core/errorText.ts";
import type { Result } from "../../core/result.ts";
import { text } from "../../fennic/dom/builder.ts";
import { whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { newCall } from "../../fennic/call.ts";
import { combine, constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { liveInput, textInput } from "../../form/fieldOperations.ts";
import { mdcTextArea } from "../../form/mdcTextField.ts";
import { translateText } from "../../i18n/texts.ts";
import { withFieldId } from "../../ui/action.ts";
import { disabledWhen } from "../../ui/attributes.ts";
import { mdcTextButton } from "../../ui/buttons.ts";
import { paragraph, section, pageColumn } from "../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../ui/fixedFooter.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Session } from "../session.ts";

export interface ReportErrorEnv extends Pick<Session, "globalInfo" | "showMessage"> {
  /** Back to the page before. */
  readonly exit: () => void;
  readonly exportLogs: () => Promise<string>;
  /** Sends a message to the maker, with the log when there is one. */
  readonly report: (message: string, log: string | undefined, tags: { readonly [name: string]: string }) => void;
}

const isBlank = (note: string): boolean => note.trim() === "";
const cannotSend = (note: string, isRunning: boolean): boolean => isBlank(note) || isRunning;
/** The crash reports show only the first line of a message. */
const onOneLine = (note: string): string => note.split(/\r?\n/).join("|");

/** Sends the note, with the log where that can be read. */
async function sendReport({ exportLogs, report }: ReportErrorEnv, note: string): Promise<Result<undefined, string>> {
  const tags = { source: "Ventarro report error page" };
  let log: string;
  try {
    log = await exportLogs();
  } catch (error) {
    const reason = errorText(error);
    console.error(`[ReportError] Problem reading log - ${reason}`);
    console.error("[ReportError] The message goes without the log");
    report(onOneLine(`${note}\n<Problem reading log: ${reason}>`), undefined, tags);
    return { ok: false, error: translateText("errorReport.problemReadingLogs") };
  }
  report(onOneLine(note), log, tags);
  return { ok: true, value: undefined };
}

function reportForm(env: ReportErrorEnv): void {
  const { showMessage, exit, globalInfo } = env;
  const note = newRef("");
  const send = newCall(() => sendReport(env, note.read()), {
    follow: () => showMessage(translateText("errorReport.submitted")),
    done: exit,
    tell: showMessage,
  });
  pageColumn(() => {
    whenDyn(globalInfo.upgradeStore.upgradeAvailable, () =>
      paragraph(() => text(translateText("errorReport.notLatestVersionNotice"))),
    );
    section([withClass("section--no-header u-base-padding")], () =>
      mdcTextArea({ field: liveInput(textInput(note)), label: translateText("errorReport.note"), rows: 6 }),
    );
  });
  fixedFooter(alwaysTrue, "AlignEnd", () =>
    mdcTextButton(
      withFieldId("ReportError.send", send.run),
      [withClass("mdc-button--raised"), disabledWhen(combine(note.dynamic, send.isRunning, cannotSend))],
      () => text(translateText("errorReport.send")),
    ),
  );
}

/** Lets staff tell the maker what has gone wrong. */
export const reportErrorPage = (env: ReportErrorEnv): PageLayout =>
  pageWithToolbar({
    toolbar: { ...defaultToolbar(env.globalInfo), title: constDyn(translateText("help.reportError")) },
    body: () => reportForm(env),
  });
