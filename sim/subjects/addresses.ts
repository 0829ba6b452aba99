import { moneyFromNumber } from "../../src/core/money.ts";
import { equal } from "../../src/core/schema.ts";
import type { DeliveryInfo } from "../../src/model/checkout/checkoutCalls.ts";
import { DeliveryAddress } from "../../src/model/places.ts";
import type { Coordinates } from "../../src/model/places.ts";
import type { RestaurantInfo } from "../../src/model/staff/staffInfo.ts";
import { customers, deliveryZoneAt, deliveryZones, distanceBetween } from "../customers.ts";
import type { Subject } from "../subject.ts";

const [centre, near, far] = deliveryZones.map(({ name }) => name) as [string, string, string];
/** In złoty: what an order must come to, and from where on its delivery is free. */
const conditions: { readonly [zone: string]: { readonly least: number; readonly freeFrom?: number } } = {
  [centre]: { least: 20 },
  [near]: { least: 30, freeFrom: 100 },
  [far]: { least: 50 },
};

/** By street. The last ones lie outside all zones, and any other isn't found. */
const streets: ReadonlyMap<string, Coordinates | undefined> = new Map([
  ...customers.map(({ address }) => [address.street.toLowerCase(), address.coordinates] as const),
  ["kocmyrzowska", { lat: 50.0865, lon: 20.0652 }],
  ["zakopiańska", { lat: 49.9765, lon: 19.9107 }],
  ["rynek", { lat: 49.9747, lon: 19.8291 }],
]);

/** What delivery to a place costs; undefined outside all zones. */
export function deliveryInfoAt({ coordinates }: RestaurantInfo, place: Coordinates): DeliveryInfo | undefined {
  const distance = distanceBetween(coordinates, place);
  const zone = deliveryZoneAt(distance);
  if (zone === undefined) return undefined;
  const { freeFrom, least } = conditions[zone.name]!;
  return {
    averageTime: 45,
    deliveryCost: moneyFromNumber(zone.cost),
    distance,
    freeDeliveryThreshold: freeFrom === undefined ? undefined : moneyFromNumber(freeFrom),
    minOrderValue: moneyFromNumber(least),
    zoneName: zone.name,
  };
}

const digits = (phone: string): string => phone.replaceAll(/\D/g, "").slice(-9);

/** Somebody who also orders to the office. */
const office: DeliveryAddress = {
  ...customers[1]!.address,
  street: "Karmelicka",
  streetNumber: "8",
  apartmentNumber: undefined,
  coordinates: customers[0]!.address.coordinates,
};

export const addresses: Subject = {
  answers: {
    getAddressInfo({ address, restaurantId }, { world }) {
      const restaurant = world.restaurants.get(restaurantId);
      const coordinates = streets.get(address.street.trim().toLowerCase());
      if (!restaurant || !coordinates) return { coordinates, deliveryInfo: undefined, distance: undefined };
      const distance = distanceBetween(restaurant.coordinates, coordinates);
      return { coordinates, deliveryInfo: deliveryInfoAt(restaurant, coordinates), distance };
    },
    findDeliveryAddressesByPhone({ phone }, { world }) {
      const wanted = digits(phone);
      const found = world.orders.all().flatMap(({ customer, fulfillmentMethod }) => {
        const isTheirs = wanted !== "" && digits(customer.phone ?? "") === wanted;
        return isTheirs && fulfillmentMethod.tag === "Delivery" ? fulfillmentMethod.deliveryAddress : [];
      });
      const all = wanted === digits(customers[1]!.phone) ? [...found, office] : found;
      return all.filter((one, i) => all.findIndex((other) => equal(DeliveryAddress, one, other)) === i);
    },
  },
};
