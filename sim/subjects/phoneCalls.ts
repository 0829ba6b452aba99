import { orderLines } from "../../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import type { OrderFulfillmentMethod, OrderSummary, RestaurantPhoneCall } from "../../src/model/orders/phoneCall.ts";
import type { RestaurantId } from "../../src/model/ids.ts";
import { command, refuse, textField } from "../command.ts";
import { customers } from "../customers.ts";
import { pushSync } from "../hosts/hostPages.ts";
import type { Subject } from "../subject.ts";
import { RpcRefusal } from "../subject.ts";
import type { World } from "../world.ts";
import { itemAttributesOf } from "../itemAttributes.ts";
import { restaurantField } from "./placeOrder.ts";

const keyOf = (restaurantId: RestaurantId, phone: string): string => `${restaurantId} ${phone}`;

function summaryOf(world: World, order: OrderInfo): OrderSummary {
  const { fulfillmentMethod: method, restaurantId } = order;
  const fulfillmentMethod: OrderFulfillmentMethod =
    method.tag === "Delivery" ? { ...method, deliveryCostForRestaurant: undefined } : method;
  return {
    fulfillmentMethod,
    items: orderLines(order).map((line) => ({
      attributes: itemAttributesOf(world.menus.get(restaurantId), line),
      name: line.name,
      note: line.note,
      quantity: line.quantity,
    })),
  };
}

/** Somebody calls: known customers bring their last order. */
export function ring(world: World, phone: string, restaurantId: RestaurantId): RestaurantPhoneCall {
  const earlier = world.orders.all().filter((order) => order.customer.phone === phone);
  const last = earlier.filter((order) => order.restaurantId === restaurantId).at(-1);
  const call: RestaurantPhoneCall = {
    isActive: true,
    lastOrder: last && summaryOf(world, last),
    phoneNumber: phone,
    recentlyOrderedItems: [...new Set(earlier.flatMap(orderLines).map(({ name }) => name))].slice(0, 5),
    restaurantId,
    userBadge: last?.userBadge,
    userFullname: last?.customer.name,
    userOrdersCount: earlier.length,
  };
  world.phoneCalls.set(keyOf(restaurantId, phone), call);
  pushSync(world, ["PhoneCalls"], () => true);
  return call;
}

export const phoneCalls: Subject = {
  answers: {
    getUnclaimedRestaurantsPhoneCalls: ({ restaurantIds }, { world }) =>
      world.phoneCalls.all().filter((call) => restaurantIds.includes(call.restaurantId)),
    claimPhoneCall({ restaurantId, phoneNumber }, { world }) {
      const key = keyOf(restaurantId, phoneNumber);
      if (world.phoneCalls.get(key) === undefined) throw new RpcRefusal(4, "Somebody else has taken the call");
      world.phoneCalls.delete(key);
    },
  },

  commands: {
    ring: command(
      "A customer calls",
      { phone: textField(customers[0]!.phone), restaurant: restaurantField },
      (world, { phone, restaurant }) => {
        const called = restaurant ?? world.restaurants.all().find(({ vekCallerEnabled }) => vekCallerEnabled)?.id;
        if (called === undefined) refuse("No restaurant takes calls");
        const { userFullname } = ring(world, phone, called);
        return `${userFullname ?? "A stranger"} calls from ${phone}`;
      },
    ),
  },
};
