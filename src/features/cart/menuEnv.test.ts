/*
 * Checks that the menu's circumstances recompute when the clock or the order changes, and which
 * products can exist for a fulfilment method. The first test sets two root dynamics and reads the
 * derived environment before and after; the second works on the sample catalogue alone.
 */
import { expect, test } from "vitest";
import { drinks, pizzas, schedules } from "../../../sim/sampleIds.ts";
import { sampleCatalogue } from "../../../sim/sampleCatalogue.ts";
import { Day } from "../../core/day.ts";
import { constDyn, newRootDynamic } from "../../fennic/dynamic.ts";
import type { MenuFulfillmentMethod } from "../../model/menu/vocabulary.ts";
import { makeMenuEnv, menuEnvFulfillmentMethod, menuEnvPaymentMethod } from "./menuEnv.ts";
import { productAvailableForFulfillment } from "./menuLookup.ts";

test("the menu's circumstances follow the order and the clock", () => {
  // The time is in milliseconds since midnight: hour 13 becomes 46,800,000.
  const wednesdayAt = (hour: number) => ({ date: Day("2025-03-05"), time: hour * 3_600_000 });
  const time = newRootDynamic(wednesdayAt(13));
  const fulfillmentMethod = newRootDynamic<MenuFulfillmentMethod | undefined>(undefined);
  const origin = constDyn("Phone" as const);
  const env = makeMenuEnv(sampleCatalogue, "EN", {
    time: time.dynamic,
    origin,
    fulfillmentMethod: fulfillmentMethod.dynamic,
  });
  // Reads the dynamic afresh on each call, so the same helper shows the state before and after the
  // changes.
  const known = () => [...env.read().params.values()].map(({ contents }) => contents);
  // The origin, then lunch open and evening closed at 13:00; the method that isn't chosen yet has
  // no entry.
  expect(known()).toEqual(["Phone", true, false]);
  time.set(wednesdayAt(18));
  fulfillmentMethod.set("DineIn");
  // The map sorts by parameter, so the method stands before the schedules although menuEnvAt lists
  // it after them.
  expect(known()).toEqual(["Phone", "DineIn", false, true]);
  expect([...env.read().schedules]).toEqual([
    [schedules.lunch, false],
    [schedules.evening, true],
  ]);
  expect([menuEnvFulfillmentMethod(env.read()), menuEnvPaymentMethod(env.read())]).toEqual(["DineIn", undefined]);
});

test("the till shows what can exist for the order's fulfilment method, whatever else it depends on", () => {
  const isShown = (method: MenuFulfillmentMethod) =>
    [drinks.beer, pizzas.salami].map((id) => productAvailableForFulfillment(method, sampleCatalogue.products.get(id)!));
  // Each row is beer, then salami: beer can't exist for delivery.
  expect([isShown("DineIn"), isShown("Delivery")]).toEqual([
    [true, true],
    [false, true],
  ]);
});
