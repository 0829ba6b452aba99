/*
 * Holds a quantity and draws it as a number input between a button for fewer and one for more.
 * Buttons and typing change the same Ref, and the input follows it, so changes made elsewhere show
 * as well. The limits belong to the Ref from newQuantity, not to the widget.
 */
import { el } from "../../../fennic/dom/builder.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { attr, attrs, onDomClickRun, onDomEvent, withClass } from "../../../fennic/dom/props.ts";
import { forEachDyn } from "../../../fennic/dynamic.ts";
import { newRef, Ref } from "../../../fennic/ref.ts";
import { replacedByTyping } from "../../../form/replacedByTyping.ts";
import { translateText } from "../../../i18n/texts.ts";
import { ariaLabel } from "../../../ui/attributes.ts";
import { iconMarkup } from "../../../ui/icon.ts";
import { iconAdd, iconRemove } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";

const most = 9999;
/** How many of a dish; whatever is written to it stays within what a line may have. */
export function newQuantity(initial: number): Ref<number> {
  // The initial value is taken as it is; the limits apply to later changes.
  const held = newRef(initial);
  // The result of f is limited, not its input: one less than 0 stays 0, and 12000 becomes 9999.
  return new Ref(held.dynamic, (f) => held.modify((now) => Math.min(Math.max(f(now), 0), most)));
}

/** Takes whole numbers while they are typed. Anything else leaves the quantity, which shows again afterwards. */
const typedQuantity =
  (quantity: Ref<number>): Prop =>
  (element) => {
    const input = element as HTMLInputElement;
    onDomEvent("input", () => {
      // An empty input gives NaN and 1.5 isn't whole, so neither reaches the quantity.
      if (Number.isInteger(input.valueAsNumber)) quantity.write(input.valueAsNumber);
    })(input);
    onDomEvent("blur", () => (input.value = String(quantity.read())))(input);
    onDomEvent("wheel", () => input.blur())(input); // else it would count while staff scroll past it
    forEachDyn((now) => {
      // Writing only on a difference leaves the typed text alone: after "007" the quantity is 7
      // and the input already reads as 7. NaN differs from every number, so an empty input is
      // filled.
      if (input.valueAsNumber !== now) input.value = String(now);
    }, quantity.dynamic);
  };

interface QuantityStepper {
  readonly quantity: Ref<number>;
  /** Where the arrow keys stop. */
  readonly min: number;
  readonly props?: readonly Prop[];
  readonly inputProps?: readonly Prop[];
}
export function quantityStepper({ quantity, min, props = [], inputProps = [] }: QuantityStepper): void {
  const button = (kind: string, shown: Icon, name: string, step: number): void => {
    const look = `input-quantity__btn input-quantity__btn--${kind} material-icons mdc-ripple-surface`;
    // The minimum isn't looked at here: the buttons stop where the Ref does.
    const change = onDomClickRun(() => quantity.modify((now) => now + step));
    el("button", [withClass(look), attr("type", "button"), ariaLabel(name), change], () => iconMarkup(shown));
  };
  const name = ariaLabel(translateText("views.newOrder.itemCreator.quantity"));
  el("div", [withClass("input-quantity"), attr("role", "group"), name, ...props], () => {
    button("remove", iconRemove, translateText("generic.remove"), -1);
    const input = attrs({ type: "number", min: `${min}`, step: "1", inputmode: "numeric" });
    const own = [withClass("input-quantity__input"), input, name, typedQuantity(quantity), replacedByTyping];
    el("input", [...own, ...inputProps]);
    button("add", iconAdd, translateText("generic.add"), 1);
  });
}
