import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import type { Action } from "./action.ts";
import { leadingIcon, mdcButton } from "./buttons.ts";
import { contentGutter, paragraph } from "./elements.ts";
import { iconArrowForward } from "./icons.ts";

const centred = withClass("u-text-center");
const headline = (size: number, content: () => void): void =>
  el("h2", [withClass(`mdc-typography--headline${size} u-text-muted`)], content);

interface EmptyStateButton {
  readonly text: string;
  readonly action: Action;
}
/** Stands in place of an empty list, with a way on where there is one. */
export const emptyState = (button: EmptyStateButton | undefined, content: () => void): void =>
  contentGutter([centred], () => {
    headline(3, content);
    if (!button) return;
    paragraph(() => mdcButton(button.action, { icons: leadingIcon(iconArrowForward) }, () => text(button.text)));
  });

interface EmptyMessage {
  readonly primaryText: string;
  readonly secondaryText: string;
}
const emptyMessage = (props: readonly Prop[], message: EmptyMessage, picture = (): void => {}): void =>
  contentGutter([centred, ...props], () => {
    picture();
    headline(4, () => text(message.primaryText));
    el("p", [withClass("mdc-typography--headline6 u-text-muted")], () => text(message.secondaryText));
  });

export const emptyMessageCentered = (message: EmptyMessage): void =>
  emptyMessage([withClass("empty-message__centered")], message);

interface EmptyMessageWithIcon extends EmptyMessage {
  readonly icon: () => void;
}
export const emptyMessageWithIcon = ({ icon, ...message }: EmptyMessageWithIcon): void =>
  emptyMessage([], message, () =>
    el("div", [withClass("empty-message__icon-halo")], () =>
      el("div", [withClass("empty-message__icon-container")], icon),
    ),
  );
