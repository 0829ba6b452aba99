import { moneyFromNumber } from "../../src/core/money.ts";
import type { Coordinates } from "../../src/model/places.ts";
import { customers, deliveryZoneAt, distanceBetween } from "../customers.ts";
import type { Subject } from "../subject.ts";

/** Streets beyond all zones. */
const farAway = new Map<string, Coordinates>([
  ["zakopiańska", { lat: 49.9765, lon: 19.9107 }],
  ["rynek", { lat: 49.9747, lon: 19.8291 }],
]);
/** The streets of the customers are known, and those above; no other. */
function locate(street: string): Coordinates | undefined {
  const wanted = street.trim().toLowerCase();
  const customer = customers.find(({ address }) => address.street.toLowerCase() === wanted);
  return customer?.address.coordinates ?? farAway.get(wanted);
}

export const addresses: Subject = {
  answers: {
    getAddressInfo({ address, restaurantId }, { world }) {
      const coordinates = locate(address.street);
      const restaurant = world.restaurants.get(restaurantId);
      const distance = coordinates && restaurant && distanceBetween(coordinates, restaurant.coordinates);
      const zone = distance === undefined ? undefined : deliveryZoneAt(distance);
      return {
        coordinates,
        distance,
        deliveryInfo:
          distance !== undefined && zone
            ? {
                averageTime: 30 + Math.round(distance / 200),
                deliveryCost: moneyFromNumber(zone.cost),
                distance,
                freeDeliveryThreshold: zone.cost > 0 ? moneyFromNumber(120) : undefined,
                minOrderValue: moneyFromNumber(30),
                zoneName: zone.name,
              }
            : undefined,
      };
    },
  },
};
