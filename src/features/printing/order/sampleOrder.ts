import { moneyFromHundredths, scaleMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { earliestUTCTime, UTCTime } from "../../../core/utcTime.ts";
import { UUID } from "../../../core/uuid.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { deployment } from "../../../model/deployment.ts";
import { OrderId, OrderUUID, RestaurantId, VatId } from "../../../model/ids.ts";
import type {
  DiscountInfo,
  ItemDescription,
  ItemInfo,
  ModifierDescription,
  ModifierItemDescription,
  ParameterDescription,
  ProductPartDescription,
} from "../../../model/orders/item.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { DeliveryAddress } from "../../../model/places.ts";

// The order that shows what a layout looks like on paper. Its texts are in the language in which the program was loaded.

type WithoutPrefix<K> = K extends `views.settings.printing.testPrintout.${infer Rest}` ? Rest : never;
const sampleText = (key: WithoutPrefix<PlainKey>): string =>
  translateText(`views.settings.printing.testPrintout.${key}`);
const amount = (units: number): Money => moneyFromHundredths(Math.round(units * 100));

const sampleDeliveryAddress: DeliveryAddress = {
  apartmentNumber: "397",
  city: sampleText("testAddress.testCity"),
  coordinates: { lat: 52, lon: 21 },
  country: "PL",
  extra: undefined,
  floor: "15",
  formattedAddress: undefined,
  postCode: "01-345",
  street: sampleText("testAddress.testStreet"),
  streetNumber: sampleText("testAddress.testStreetNumber"),
};

const choice = (parameter: string, chosen: string): ParameterDescription => ({ parameter, choice: chosen });
const sampleChoices: readonly ParameterDescription[] = [
  choice(sampleText("testParameters.size"), sampleText("testParameters.largePizzaSize")),
  choice(sampleText("testParameters.dough"), sampleText("testParameters.thinPizzaDough")),
];

const one = (modifierItem: string): readonly ModifierItemDescription[] => [
  { modifierItem, quantity: 1, value: amount(1) },
];
const sauce: ModifierDescription = {
  addedItems: one(sampleText("testModifiers.tomatoSauceFlavor")),
  includedItems: [],
  modifier: sampleText("testModifiers.sauce"),
  removedItems: [],
  value: amount(1),
  vatRate: { tag: "IncludedInProduct" },
};
const ingredients: ModifierDescription = {
  addedItems: one(sampleText("testModifiers.mushrooms")),
  includedItems: one(sampleText("testModifiers.mozarella")),
  modifier: sampleText("testModifiers.ingredients"),
  removedItems: one(sampleText("testModifiers.salami")),
  value: amount(1),
  vatRate: { tag: "IncludedInProduct" },
};

const part = (product: string, hotness: string): ProductPartDescription => ({
  category: sampleText("pizzaCategory"),
  modifiers: [ingredients],
  parameters: [
    choice(sampleText("testParameters.hotness"), hotness),
    choice(sampleText("testParameters.cheese"), sampleText("testParameters.thinCheese")),
  ],
  product,
  value: amount(20),
  vatRate: undefined,
});
const product = (...productParts: readonly ProductPartDescription[]): ItemDescription => ({
  tag: "ProductDescription",
  modifiers: [sauce],
  parameters: sampleChoices,
  productParts,
  vatRate: undefined,
});

const sampleItemLine = ({
  total,
  ...line
}: Pick<ItemInfo, "role" | "name" | "description" | "quantity" | "note" | "total">): ItemInfo => ({
  ...line,
  discounts: [],
  itemInfoId: undefined,
  itemLifecycle: undefined,
  subtotal: total,
  total,
  totalDiscount: amount(0),
  unitPrice: scaleMoney(1 / line.quantity, total),
});
const discount = (name: string, value: Money): DiscountInfo => ({ description: "", name, value });
const discounted = (name: string, description: ItemDescription, unitPrice: Money): ItemInfo => ({
  ...sampleItemLine({ role: "Main", name, description, quantity: 1, note: undefined, total: amount(14) }),
  discounts: [discount(sampleText("testDiscount1Name"), amount(6))],
  subtotal: amount(20),
  totalDiscount: amount(6),
  unitPrice,
});

const sampleItems: readonly ItemInfo[] = [
  sampleItemLine({
    role: "Freebie",
    name: sampleText("testItemCola.name"),
    description: { tag: "FreebieDescription", freebie: "Pepsi", vatRate: undefined },
    quantity: 1,
    note: sampleText("testItemCola.note"),
    total: amount(1),
  }),
  sampleItemLine({
    role: "Main",
    name: sampleText("testItemPizza.name"),
    description: {
      tag: "TextDescription",
      description: sampleText("testItemPizza.description"),
      vatRate: undefined,
    },
    quantity: 1,
    note: undefined,
    total: amount(34),
  }),
  discounted(
    "MenuV2 produkt",
    product(part(sampleText("pizzaPart1"), sampleText("testParameters.highHotness"))),
    amount(14),
  ),
  discounted(
    "MenuV2 produkt - split",
    product(
      part("Margherita", sampleText("testParameters.highHotness")),
      part("Capriciosa", sampleText("testParameters.lowHotness")),
    ),
    amount(20),
  ),
];

export const sampleOrder: OrderInfo = {
  archivization: undefined,
  canBeInvalidated: false,
  canBeInvalidatedFromVentarro: false,
  canBeRejected: true,
  confirmation: {
    confirmedAt: UTCTime("2018-08-01T12:31:00Z"),
    message: undefined,
    source: { tag: "Unknown" },
    status: { tag: "Accepted", deliveryTime: UTCTime("2018-08-01T12:45:00Z") },
  },
  correctedTotal: undefined,
  crmContent: {
    actionUrl: deployment.sampleSiteUrl,
    text:
      `Thank you for your order! We encourage you to visit ${deployment.sampleSiteUrl} ` +
      "to conveniently place your next order at lower price. See you there!",
  },
  currency: "PLN",
  customer: {
    email: undefined,
    name: sampleText("testCustomerName"),
    originalPhone: undefined,
    phone: "+48225550123",
  },
  customerCompletedOrders: 7,
  deletedItems: undefined,
  discounts: [discount(sampleText("testDiscount2Name"), amount(10))],
  editable: false,
  externalConfirmationStatus: undefined,
  externalId: undefined,
  externalSourceName: undefined,
  fulfillmentMethod: {
    tag: "Delivery",
    deliveryAddress: sampleDeliveryAddress,
    deliveryCost: amount(8),
    deliveryZoneName: sampleText("testDelivery.testDeliveryZoneName"),
    distanceFromRestaurant: 2700,
  },
  generatedCoupons: [{ code: "HAL5000", expiresOn: undefined, promotionName: sampleText("testPromotionName") }],
  hasOrderDraft: false,
  hasPortalParseWarning: false,
  id: OrderId(839210),
  incomplete: false,
  invalidation: undefined,
  invoiceInfo: undefined,
  isDispatched: true,
  isWaitingForConfirmation: true,
  items: sampleItems.map((item) => [item]),
  lifecycle: "Current",
  locale: "PL",
  orderedAt: UTCTime("2018-08-01T12:30:00Z"),
  originV2: { tag: "Online" },
  paymentMethod: "Cash",
  previousReview: {
    content: sampleText("testUserReview"),
    rating: 3,
    restaurantRating: 5,
    reviewedAt: UTCTime("2018-09-03T13:16:01Z"),
  },
  receiptInfo: undefined,
  requestedFulfillmentTime: undefined,
  restaurantId: RestaurantId(1),
  restaurantName: "Venezia",
  shortId: "R-1337",
  splitPaymentInfo: undefined,
  state: "Placed",
  tip: undefined,
  total: amount(68.91),
  updatedAt: earliestUTCTime,
  userBadge: undefined,
  userId: undefined,
  userNote: sampleText("testUserNote"),
  uuid: OrderUUID(UUID("00000000-0000-0000-0000-000000000000")),
  vatId: VatId("1234567890"),
  waiterName: sampleText("waiterName"),
};
