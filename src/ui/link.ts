import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attr, attrs, combineProps, onDomClick } from "../fennic/dom/props.ts";

/** What a link does: the attributes and listeners that make it do so. */
export type LinkTarget = Prop;

export const actionWithEventLink = (run: (event: MouseEvent) => void): LinkTarget =>
  combineProps(
    attr("href", "javascript:"), // leads nowhere, but lets the keyboard reach the link
    onDomClick((event) => {
      event.preventDefault();
      run(event);
    }),
  );
export const actionLink = (run: () => void): LinkTarget => actionWithEventLink(() => run());
/** Opens a screen of ours, by the text that its route has in the address. */
export const routeLink = (route: string): LinkTarget => attr("href", `#${route}`);
export const newTabLink = (address: string): LinkTarget => attrs({ href: address, target: "_blank" });
export const telLink = (phoneNumber: string): LinkTarget => attr("href", telAddress(phoneNumber));

/** A comma makes the phone wait before it dials the extension. */
const telAddress = (phoneNumber: string): string => `tel:${phoneNumber.replace("ext.", ",")}`;
export const dialPhoneNumber = (phoneNumber: string): void => window.location.assign(telAddress(phoneNumber));

export function linkElement<T = undefined>(target: LinkTarget, body: () => T): T;
export function linkElement<T = undefined>(target: LinkTarget, props: readonly Prop[], body: () => T): T;
export function linkElement<T>(target: LinkTarget, first: readonly Prop[] | (() => T), second?: () => T): T {
  return typeof first === "function" ? el("a", [target], first) : el("a", [target, ...first], second);
}
