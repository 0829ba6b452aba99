import { text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import type { TextInput } from "../form/fieldOperations.ts";
import { groupFieldTight, groupFieldWide } from "../form/formLayout.ts";
import { groupTextField, requiredSignClass } from "../form/mdcTextField.ts";
import type { PlainKey } from "../i18n/keys.ts";
import { translateText } from "../i18n/texts.ts";
import type { DeliveryAddress } from "../model/places.ts";
import { unaided } from "./attributes.ts";
import { plainSpan } from "./elements.ts";
import { iconWith } from "./icon.ts";
import { iconLocationOn } from "./icons.ts";

type AddressPart = keyof Pick<DeliveryAddress, "apartmentNumber" | "city" | "floor" | "street" | "streetNumber">;

/** What staff enter of an address, for a group of a form. Without a street, a house and a town nobody finds it. */
export function addressFields(inputOf: (part: AddressPart) => TextInput, isRequired = false): void {
  const field = (part: AddressPart, label: PlainKey, props = isRequired ? [requiredSignClass] : []): void =>
    groupTextField(
      { field: inputOf(part), label: translateText(label), inputProps: [unaided], props },
      part === "street" ? groupFieldWide : groupFieldTight,
    );
  field("street", "deliveryAddress.street");
  field("streetNumber", "deliveryAddress.streetNumber");
  field("apartmentNumber", "deliveryAddress.apartmentNumber", []);
  field("floor", "deliveryAddress.floor", []);
  field("city", "deliveryAddress.city");
}

/** The delivery zone in which an address lies. */
export const zoneLabel = (name: string): void =>
  plainSpan(() => {
    iconWith([withClass("md-18 u-va-middle")], iconLocationOn);
    text(` ${name}`);
  });
