/*
 * Gathers what the menu's prices and conditions may depend on: the origin, the chosen methods and
 * which schedules are open. menuEnvAt computes this for one moment, and makeMenuEnv wraps it in a
 * dynamic that recomputes from its sources. Each of these facts becomes a parameter with its
 * choice in params, and the two readers at the end get the methods back out of there. A method
 * that isn't known has no entry, rather than some default choice.
 */
import type { LocalDateTime } from "../../core/localDateTime.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { combine, constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Locale } from "../../i18n/locale.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import { InternalParameterId } from "../../model/menu/parametric.ts";
import type { InternalParameterChoiceId } from "../../model/menu/parametric.ts";
import type { MenuFulfillmentMethod, MenuOrderOrigin, MenuPaymentMethod } from "../../model/menu/vocabulary.ts";
import { isAvailableAt } from "../../model/menu/weeklyAvailability.ts";

/** The circumstances of an order, as the menu's prices and conditions ask for them. */
export interface MenuEnv {
  readonly locale: Locale;
  /**
   * Sorted by parameter and looked up by value rather than identity, so a freshly built key finds
   * its entry.
   */
  readonly params: ReadonlyMap<InternalParameterId, InternalParameterChoiceId>;
  /** Whether each of the menu's availability schedules is open. */
  readonly schedules: ReadonlyMap<MenuEntityId, boolean>;
  readonly time: LocalDateTime;
}

/**
 * The plain input from which a MenuEnv is computed; either method may be left out or be undefined
 * while nothing is chosen.
 */
interface Circumstances {
  readonly locale: Locale;
  readonly time: LocalDateTime;
  readonly origin: MenuOrderOrigin;
  readonly fulfillmentMethod?: MenuFulfillmentMethod | undefined;
  readonly paymentMethod?: MenuPaymentMethod | undefined;
}

type Params = readonly (readonly [InternalParameterId, InternalParameterChoiceId])[];
/**
 * Makes each schedule a parameter, so that its being open can be asked for just as the origin is:
 * an open lunch gives a Schedule key with the choice true.
 */
export const scheduleParams = (schedules: MenuEnv["schedules"]): Params =>
  [...schedules].map(([contents, isOpen]) => [
    { tag: "Schedule", contents },
    { tag: "ScheduleChoice", contents: isOpen },
  ]);

export function menuEnvAt(catalogue: Catalogue, circumstances: Circumstances): MenuEnv {
  const { locale, time, origin, fulfillmentMethod, paymentMethod } = circumstances;
  // Computed once and used both for the schedules field and for params, so the two agree.
  const schedules = new SortedMap(
    MenuEntityId,
    [...catalogue.availabilitySchedules].map(([id, { availability }]) => [id, isAvailableAt(availability, time)]),
  );
  // The order of this list doesn't matter, as the SortedMap below sorts it. A phone order with two
  // schedules and no methods gives three entries.
  const params: Params = [
    [{ tag: "Origin" }, { tag: "OriginChoice", contents: origin }],
    ...scheduleParams(schedules),
    ...(fulfillmentMethod
      ? [[{ tag: "FulfillmentMethod" }, { tag: "FulfillmentMethodChoice", contents: fulfillmentMethod }] as const]
      : []),
    ...(paymentMethod
      ? [[{ tag: "PaymentMethod" }, { tag: "PaymentMethodChoice", contents: paymentMethod }] as const]
      : []),
  ];
  return { locale, params: new SortedMap(InternalParameterId, params), schedules, time };
}

/**
 * The mapping keeps the optional marks, so a caller may leave out a method's source as well as
 * pass one that yields undefined.
 */
type Changing<T> = { readonly [K in keyof T]: Dynamic<T[K]> };
/**
 * One constant source stands in for either method when a caller gives none.
 */
const unknown = constDyn(undefined);

/** Follows its sources. An order whose fulfilment or payment method isn't chosen yet leaves conditions on it open. */
export const makeMenuEnv = (
  catalogue: Catalogue,
  locale: Locale,
  { time, origin, fulfillmentMethod = unknown, paymentMethod = unknown }: Changing<Omit<Circumstances, "locale">>,
): Dynamic<MenuEnv> =>
  combine(time, origin, fulfillmentMethod, paymentMethod, (now, from, method, payment) =>
    menuEnvAt(catalogue, { locale, time: now, origin: from, fulfillmentMethod: method, paymentMethod: payment }),
  );

export function menuEnvFulfillmentMethod({ params }: MenuEnv): MenuFulfillmentMethod | undefined {
  const choice = params.get({ tag: "FulfillmentMethod" });
  // The map's type doesn't tie a choice to its parameter, so the tag check narrows it; an absent
  // entry gives undefined the same way.
  return choice?.tag === "FulfillmentMethodChoice" ? choice.contents : undefined;
}
export function menuEnvPaymentMethod({ params }: MenuEnv): MenuPaymentMethod | undefined {
  const choice = params.get({ tag: "PaymentMethod" });
  return choice?.tag === "PaymentMethodChoice" ? choice.contents : undefined;
}
