import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { services } from "../../backend/methods.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { array } from "../../core/schema.ts";
import { newRef } from "../../fennic/ref.ts";
import { ExternalCourier } from "../../model/delivery/externalCourier.ts";
import type {
  ExternalCourierInfo,
  ExternalCourierJob,
  UpdateExternalCourier,
} from "../../model/delivery/externalCourier.ts";
import { DeliveryJobId, OrderId, RestaurantId } from "../../model/ids.ts";
import { build, byId, dialogOpened, find, pressId, texts } from "../../ui/testPage.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import { courierMarketDialog } from "./courierMarketDialog.ts";
import { noon, testDeliveryStore } from "./deliveries.fixture.ts";

const offer = (providerName: string, eta: number | undefined, price?: number): ExternalCourierInfo => ({
  cancellable: "Cancellable",
  currency: "PLN",
  eta,
  etaUTC: undefined,
  externalId: undefined,
  price: price === undefined ? undefined : moneyFromNumber(price),
  providerName,
  state: { tag: "Estimate", validUntil: undefined },
});
const glovo = (price: number): ExternalCourier => ({
  tag: "GlovoOnDemand",
  info: offer("Glovo", 75, price),
  quoteId: undefined,
});
const stava: ExternalCourier = { tag: "Unknown", info: offer("Stava", undefined) };
const order = { id: OrderId(77), restaurantId: RestaurantId(1) };

function openPage() {
  type Answer = readonly [status: number, body: string];
  const answers: (Answer | Promise<Answer>)[] = [];
  const booked: UpdateExternalCourier[] = [];
  const messages: string[] = [];
  const job = newRef<ExternalCourierJob | undefined>(undefined);
  const synced = vi.fn<() => Promise<void>>(async () => {});
  const deliveryStore = { ...testDeliveryStore(), syncNow: synced };
  const fetch: Backend["fetch"] = async (address, { body }) => {
    const isBooking = address.endsWith(services.updateExternalCourier.name);
    if (isBooking) booked.push(JSON.parse(body as string) as UpdateExternalCourier);
    const [status, text] = await answers.shift()!;
    return new Response(text, { status });
  };
  const backend = { fetch, url: "", requestHeaders: [] };
  const open = build(() =>
    courierMarketDialog(testSession({ backend, deliveryStore, showMessage: (text) => messages.push(text) })),
  );
  return {
    job,
    booked,
    messages,
    synced,
    offers: (...couriers: readonly ExternalCourier[]) =>
      answers.push([200, JSON.stringify(array(ExternalCourier).encode(couriers))]),
    answer: (status: number, body: unknown) => answers.push([status, JSON.stringify(body)]),
    /** The next call waits until the returned function lets it fail. */
    hold(): (message: string) => void {
      let fail: (message: string) => void = () => {};
      answers.push(new Promise((resolve) => (fail = (message) => resolve([422, JSON.stringify({ message })]))));
      return fail;
    },
    async open() {
      open({ order, deliveryJobId: DeliveryJobId(5), mExternalCourierJobD: job.dynamic });
      await dialogOpened();
    },
  };
}
const accept = (): HTMLElement => byId("CourierMarketDialog.accept");
const rows = (): readonly string[] => texts("[role='dialog'] li").map((row) => row.trim().replaceAll(/\s*\n\s*/g, " "));
const choose = (row: number): void => find(`#external-couriers-${row}`).click();
const error = (): readonly string[] => texts(".courier-market__error");

test("staff choose an offer, which stays chosen when its price changes, and hear why it is refused", async () => {
  const page = openPage();
  page.offers(glovo(21.5), stava);
  await page.open();
  await expect.poll(rows).toEqual(["Glovo 21,50 zł (1 h 15 min)", "Stava"]);
  expect(accept()).toBeDisabled();
  pressId("CourierMarketDialog.close");
  await expect.poll(() => texts("[role='dialog']")).toEqual([]);

  page.offers(glovo(23), stava);
  await page.open();
  choose(0); // of the answer before
  await expect.poll(() => rows()[0]).toBe("Glovo 23,00 zł (1 h 15 min)");
  expect(texts("[role='dialog'] li:has(:checked)")).toHaveLength(1);
  page.answer(422, { error: "CourierCannotHandlePaymentError", details: { message: "No cash" }, message: "" });
  accept().click();
  await expect.poll(error).toEqual(["No cash"]);
  const details = { courierProviderName: "Glovo", error: { tag: "ProviderError", message: "Too far" } };
  page.answer(422, { error: "UpdateExternalCourierClientError", details, message: "" });
  accept().click();
  await expect.poll(error).toEqual(["Error: Glovo - Too far"]);
  page.answer(200, 600);
  accept().click();
  accept().click();
  await expect.poll(() => texts("[role='dialog']")).toEqual([]);
  const request = { deliveryJobId: 5, orderId: 77, provider: "GlovoOnDemand", restaurantId: 1 };
  expect([page.booked, page.messages]).toEqual([[request, request, request], []]);
  expect(page.synced).toHaveBeenCalledTimes(3);
});

const bookedJob: ExternalCourierJob = {
  courier: stava,
  id: 600,
  isAccepted: true,
  orderId: order.id,
  restaurantId: order.restaurantId,
  scheduledTime: noon,
};

test("a booked courier can only stay or be given up", async () => {
  const page = openPage();
  page.job.write(bookedJob);
  page.offers(glovo(21.5));
  await page.open();
  await expect.poll(accept).toBeDisabled();
  expect([rows(), texts("[role='dialog'] li:has(:checked)").length]).toEqual([["None", "Stava"], 1]);
  choose(0);
  page.answer(200, 600);
  accept().click();
  await expect.poll(() => page.booked).toMatchObject([{ provider: null }]);
});

test("a courier who has refused isn't asked again unless staff choose him", async () => {
  const page = openPage();
  const refused: ExternalCourier = { ...stava, info: { ...stava.info, state: { tag: "Rejected" } } };
  page.job.write({ ...bookedJob, courier: refused, isAccepted: false });
  page.offers(glovo(21.5), stava);
  await page.open();
  await expect.poll(rows).toHaveLength(2);
  expect(accept()).toBeDisabled();
  choose(1);
  expect(accept()).toBeEnabled();
});

test("a courier who has failed and is booked again in vain hasn't been booked", async () => {
  const page = openPage();
  page.job.write({ ...bookedJob, courier: { ...stava, info: { ...stava.info, state: { tag: "Failed" } } } });
  page.offers(stava);
  await page.open();
  await expect.poll(rows).toEqual(["Stava"]);
  choose(0);
  page.answer(422, { message: "Closed" });
  accept().click();
  await expect.poll(error).toEqual(["Closed"]);
});

test("couriers of two providers under one name are two", async () => {
  const page = openPage();
  page.offers(glovo(21.5), { tag: "Unknown", info: offer("Glovo", 10) });
  await page.open();
  await expect.poll(rows).toEqual(["Glovo 21,50 zł (1 h 15 min)", "Glovo (10 min)"]);
  choose(1);
  expect(texts("[role='dialog'] li:has(:checked)")).toHaveLength(1);
  page.answer(200, 600);
  accept().click();
  await expect.poll(() => page.booked).toMatchObject([{ provider: "Unknown" }]);
});

test("without offers there is nothing to assign, and the reason is told", async () => {
  const page = openPage();
  page.answer(422, { message: "Closed" });
  await page.open();
  await expect.poll(error).toEqual(["Closed"]);
  expect(texts("[role='dialog'] button")).toEqual(["Close"]);
  expect(texts("[role='dialog'] p")).toEqual(["No available couriers found.", "Closed"]);
});

test("who has been booked on another terminal meanwhile isn't replaced or given up unawares", async () => {
  const page = openPage();
  page.offers(glovo(21.5), stava);
  await page.open();
  await expect.poll(rows).toHaveLength(2);
  choose(0);
  expect(accept()).toBeEnabled();
  page.job.write(bookedJob);
  expect([rows(), texts("[role='dialog'] li:has(:checked)")]).toEqual([["None", "Stava"], ["Stava"]]);
  expect(accept()).toBeDisabled();
  page.job.write({ ...bookedJob, courier: { ...stava, info: { ...stava.info, state: { tag: "PickupStarted" } } } });
  expect(accept()).toBeDisabled();
  expect(texts("[role='dialog'] li:has(:checked)")).toEqual(["Stava"]);
});

test("an answer that comes after the dialog has asked again doesn't count", async () => {
  const page = openPage();
  const failFirst = page.hold();
  await page.open();
  pressId("CourierMarketDialog.close");
  await expect.poll(() => texts("[role='dialog']")).toEqual([]);
  page.offers(stava);
  await page.open();
  await expect.poll(rows).toEqual(["Stava"]);
  failFirst("Closed");
  await new Promise((resolve) => void setTimeout(resolve, 50));
  expect([rows(), error()]).toEqual([["Stava"], []]);
});
