import { text } from "../fennic/dom/builder.ts";
import { withClass, withClassWhen } from "../fennic/dom/props.ts";
import { constDyn, forEachDyn, mapUniqDyn, onceJustDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { neverEvent, subscribeEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { newRef, Ref } from "../fennic/ref.ts";
import { translateText } from "../i18n/texts.ts";
import { withFieldId } from "./action.ts";
import { autofocus, testIdAttr } from "./attributes.ts";
import { dialogButton } from "./buttons.ts";
import { dialogActions, dialogContent, dialogSurface, dialogTitle, dialogWhileJust, makeDialog } from "./dialog.ts";
import { staysUntilSeen } from "./dialogStack.ts";
import { multilineText } from "./textLines.ts";

interface Question {
  readonly header: string;
  /** Without it the header is the question itself. */
  readonly content?: string | undefined;
  readonly accept?: string;
  readonly cancel?: string;
  readonly testId: string;
  /** Whether there is still something to ask: once there isn't, the dialog goes. */
  readonly isOpen?: Dynamic<boolean>;
  readonly yes: () => void;
  /** Leaving the dialog in another way is no answer. */
  readonly no?: () => void;
}
/** Made with the screen; the returned function asks a question that is answered with yes or no. */
export const confirmDialog = (id?: string): ((question: Question) => void) =>
  makeDialog(({ header, content, testId, isOpen = constDyn(true), yes, no, ...labels }, close) => {
    const { accept = translateText("generic.confirm"), cancel = translateText("generic.cancel") } = labels;
    const closeThen = (answer?: () => void) => (): void => {
      close();
      answer?.();
    };
    forEachDyn((open) => {
      if (!open) close();
    }, isOpen);
    dialogSurface(() => {
      if (content !== undefined) dialogTitle(() => text(header));
      dialogContent([withClassWhen(content === undefined, "dialog-question")], () => text(content ?? header));
      dialogActions(() => {
        const cancelAction = withFieldId(`${testId}.cancel`, closeThen(no));
        dialogButton(cancelAction, [testIdAttr("Dialog/cancel")], () => text(cancel));
        const acceptAction = withFieldId(`${testId}.accept`, closeThen(yes));
        const acceptProps = [withClass("mdc-button--raised"), testIdAttr("Dialog/accept"), autofocus];
        dialogButton(acceptAction, acceptProps, () => text(accept));
      });
    });
  }, id);

export interface Message {
  readonly title: string | undefined;
  readonly message: string;
  readonly closeLabel: string;
  /** Runs however the box is closed, unless by the second button. */
  readonly closed?: (() => void) | undefined;
  /** A second button; it also closes the box. */
  readonly mAction: { readonly label: string; readonly action: () => void } | undefined;
  /** Whether there is still something to tell: once there isn't, the box goes, and nobody has answered. */
  readonly isOpen?: Dynamic<boolean>;
  /** Joins the unread one that does so too: nobody may be there while one thing after the other fails. */
  readonly joins?: boolean;
}
export const simpleMessage = ({ title, message }: Pick<Message, "title" | "message">): Message => ({
  title,
  message,
  closeLabel: translateText("generic.close"),
  mAction: undefined,
});

/**
 * Made once for the page: what staff must read outlives a session that starts anew. The returned function shows a message, once
 * those before it have been read.
 */
export function messageBox(sessionEnded: Event<void> = neverEvent): (message: Message) => void {
  const waiting = newRef<readonly Message[]>([]);
  const first = mapUniqDyn(([message]) => message, waiting.dynamic);
  let answered: Message | undefined;
  const shown = new Ref(first, () => {
    const [read] = waiting.read();
    waiting.modify((all) => all.slice(1));
    if (read !== answered) read?.closed?.();
  });
  dialogWhileJust(shown, (told, close) =>
    dialogSurface([withClass("message-box"), staysUntilSeen], () => {
      const { title, message, closeLabel, mAction } = told;
      if (title !== undefined) dialogTitle(() => text(title));
      dialogContent(() => multilineText(message));
      dialogActions(() => {
        const closeAction = withFieldId("MessageBox.close", close);
        dialogButton(closeAction, [testIdAttr("Dialog/close"), autofocus], () => text(closeLabel));
        if (!mAction) return;
        const { label, action } = mAction;
        const actThenClose = (): void => {
          action();
          answered = told;
          close();
        };
        const ownAction = withFieldId("MessageBox.action", actThenClose);
        dialogButton(ownAction, [testIdAttr("Dialog/action")], () => text(label));
      });
    }),
  );
  let earlier: readonly Message[] = []; // of sessions that have ended: the next one may have the same to say
  subscribeEvent(() => {
    // What their buttons do belongs to the session that has ended.
    waiting.modify((all) =>
      all.map((one) => (one.mAction || one.closed ? { ...one, closed: undefined, mAction: undefined } : one)),
    );
    earlier = waiting.read();
  }, sessionEnded);
  function add(message: Message): void {
    waiting.modify((all) => {
      const unread = message.joins ? all.find(({ joins }) => joins) : undefined;
      const isToldAgain = (one: Message): boolean =>
        earlier.includes(one) && one.title === message.title && one.message === message.message;
      if (!unread) return [...all.filter((one) => !isToldAgain(one)), message];
      return all.map((one) => (one === unread ? { ...one, message: `${one.message}\n${message.message}` } : one));
    });
  }
  return (given) => {
    const message = { ...given }; // others may come twice
    add(message);
    const isOver = message.isOpen?.map((open) => !open || undefined);
    if (isOver) onceJustDyn(() => waiting.modify((all) => all.filter((one) => one !== message)), isOver);
  };
}
