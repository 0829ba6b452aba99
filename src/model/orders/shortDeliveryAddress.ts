import type { DeliveryAddress } from "../places.ts";

/** Street, number and city on one line, or the formatted address when there is no full street address. */
export function shortDeliveryAddress({ formattedAddress, street, streetNumber, city }: DeliveryAddress): string {
  if (formattedAddress !== undefined && (street === "" || streetNumber === "")) return formattedAddress;
  return `${street} ${streetNumber}, ${city}`;
}
