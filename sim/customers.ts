/*
 * Holds the made-up customers who order, and works out how far away they are and what delivery
 * costs. Compact rows are expanded once, at load, into full customers with addresses. Their
 * coordinates fit distanceBetween, whose result in metres is the unit that deliveryZoneAt expects.
 */
import type { Badge } from "../src/model/orders/sideRecords.ts";
import type { Coordinates, DeliveryAddress } from "../src/model/places.ts";

/** Somebody who orders. */
export interface Customer {
  readonly name: string;
  readonly phone: string;
  /**
   * Undefined for rows marked noMail.
   */
  readonly email: string | undefined;
  readonly address: DeliveryAddress;
  readonly badge: Badge | undefined;
}

/**
 * The optional last element gathers what few rows need, so the others can end at their
 * coordinates.
 */
type Row = readonly [
  name: string,
  phone: string,
  street: string,
  streetNumber: string,
  apartmentNumber: string | undefined,
  postCode: string,
  at: readonly [lat: number, lon: number],
  more?: { readonly badge?: Badge; readonly floor?: string; readonly noMail?: true },
];
const rows: readonly Row[] = [
  ["Katarzyna Wiśniewska", "+48512100201", "Karmelicka", "34", "7", "31-128", [50.0661, 19.9286], { floor: "2" }],
  ["Paweł Kaczmarek", "+48512100202", "Królewska", "51", "18", "30-081", [50.0722, 19.9121], { badge: "Dollar" }],
  ["Magdalena Pietrzak", "+48512100203", "Krowoderska", "12", undefined, "31-142", [50.0695, 19.9362]],
  ["Michał Grabowski", "+48512100204", "Juliusza Lea", "114", "3", "30-133", [50.0731, 19.9009], { noMail: true }],
  ["Joanna Król", "+48512100205", "Czarnowiejska", "73", "21", "30-049", [50.0688, 19.9163], { floor: "4" }],
  ["Łukasz Żółkiewski-Brzęczyszczykiewicz", "+48512100206", "św. Filipa", "23", "5", "31-150", [50.0692, 19.9421]],
  ["Agnieszka Jabłońska", "+48512100207", "Długa", "60", "11", "31-146", [50.0712, 19.9371], { badge: "Hash" }],
  ["Robert Stępień", "+48512100208", "Dietla", "47", "2", "31-054", [50.0517, 19.9436], { badge: "Bang" }],
  ["Monika Adamczyk", "+48512100209", "Starowiślna", "88", "14", "31-052", [50.0504, 19.9489], { floor: "3" }],
  ["Olek", "+48512100210", "Rakowicka", "27", undefined, "31-510", [50.0709, 19.9523], { noMail: true }],
  ["Natalia Górska", "+48512100211", "Mogilska", "80", "45", "31-546", [50.0655, 19.9702], { badge: "Percent" }],
  ["Emily Carter", "+447700900123", "Józefa", "9", "1", "31-056", [50.0509, 19.9462]],
];

export const customers: readonly Customer[] = rows.map(
  ([name, phone, street, streetNumber, apartmentNumber, postCode, [lat, lon], more = {}]): Customer => ({
    name,
    phone,
    email: more.noMail ? undefined : `${phone.slice(-3)}@example.com`,
    badge: more.badge,
    address: {
      street,
      streetNumber,
      apartmentNumber,
      postCode,
      city: "Kraków",
      country: "PL",
      coordinates: { lat, lon },
      extra: undefined,
      floor: more.floor,
      formattedAddress: undefined,
    },
  }),
);

/** In metres. */
export function distanceBetween(a: Coordinates, b: Coordinates): number {
  const radians = (degrees: number): number => (degrees * Math.PI) / 180;
  const [dLat, dLon] = [radians(b.lat - a.lat), radians(b.lon - a.lon)];
  // This is the haversine formula, which treats the earth as a sphere with a radius of 6,371 km.
  // It needs radians, hence the conversion of each difference and latitude.
  const half = Math.sin(dLat / 2) ** 2 + Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * Math.sin(dLon / 2) ** 2;
  // One degree of latitude comes out as 111195. Rounding to whole metres happens before zones are
  // compared, so 1500.4 metres still counts as 1500.
  return Math.round(2 * 6_371_000 * Math.asin(Math.sqrt(half)));
}

interface DeliveryZone {
  readonly name: string;
  /**
   * The largest distance in metres that still belongs to the zone.
   */
  readonly upTo: number;
  /** In złoty. */
  readonly cost: number;
}
/**
 * Has to stay sorted by rising upTo, because the lookup takes the first zone that reaches far
 * enough.
 */
export const deliveryZones: readonly DeliveryZone[] = [
  { name: "Centrum", upTo: 1500, cost: 0 },
  { name: "Krowodrza i Kazimierz", upTo: 3000, cost: 6.99 },
  { name: "Dalej niż 3 km", upTo: 8000, cost: 11.99 },
];
/**
 * Limits are inclusive: 1500 is in the first zone, 1501 in the second, and 8001 in none, which
 * gives undefined.
 */
export const deliveryZoneAt = (distance: number): DeliveryZone | undefined =>
  deliveryZones.find(({ upTo }) => distance <= upTo);
