import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { memoryStorage } from "../../../core/storage.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { DeliveryJobId } from "../../../model/ids.ts";
import { deliveryDraftItems } from "../../../model/storedItems.ts";
import { buildPage, byId, inputOf, lines, pressId, soon, texts } from "../../../ui/testPage.fixture.ts";
import type { CreateDeliveryJobRequest } from "../../../model/delivery/deliveryRequests.ts";
import { changed, noon, testJob } from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, lost, succeeded } from "../deliveryPages.fixture.ts";
import { deliveryDraft, discardDraft } from "./deliveryDraft.ts";
import { newDeliveryPage } from "./newDeliveryPage.ts";

const coordinates = { lat: 50, lon: 19.94 };
const inZone = { ok: true, value: { coordinates, deliveryInfo: { zoneName: "Centrum" }, distance: 1234 } };
const created = succeeded({ result: DeliveryJobId(30), stateUpdate: changed() });

/** The form, whose calls get what stands here under their names. */
function open(answers: { getAddressInfo?: unknown; createDeliveryJob?: unknown } = {}, userStorage = memoryStorage()) {
  vi.spyOn(console, "log").mockReturnValue();
  const session = deliverySession(dispatcher);
  const { heard, hears, test: world } = session;
  const given: { [name: string]: unknown } = { getAddressInfo: inZone, createDeliveryJob: created, ...answers };
  world.answer = () => given[heard.at(-1)![0] as string];
  const leave = buildPage(() =>
    newDeliveryPage({
      ...session,
      currentTime: constDyn(noon),
      embedMapApiKey: "",
      exit: hears("exit"),
      openDeliveryJob(id) {
        hears("openDeliveryJob")(id);
        leave();
      },
      userStorage,
    }),
  );
  const draftName = () => JSON.parse(userStorage.items.get("delivery") ?? "{}").name;
  const heardOf = (name: string) => heard.filter(([what]) => what === name);
  return { ...session, given, draftName, heardOf, leave, userStorage };
}
/** Sends Anna's delivery and leaves before the answer, which the returned function gives. */
async function leaveWhileSending() {
  let answer: (given: unknown) => void = () => {};
  const page = open({ createDeliveryJob: new Promise((resolve) => (answer = resolve)) });
  await userEvent.fill(field("name"), "Anna");
  add();
  expect(page.heardOf("createDeliveryJob")).toHaveLength(1);
  page.leave();
  expect(page.draftName()).toBeUndefined();
  return { ...page, answer };
}
const field = (id: string): HTMLInputElement => inputOf(`NewDelivery.${id}`);
const add = (): void => pressId("NewDelivery.submit");
const place = (): string => lines(".new-delivery__place")[0]!;

test("a delivery is sent once, and leaves neither its draft nor the form behind", async () => {
  const { draftName, heard, heardOf } = open();
  expect(texts("[data-field-id='NewDelivery.restaurantChoices']")).toEqual([]);
  add();
  expect([document.activeElement, texts(".mdc-text-field-helper-text")]).toEqual([field("name"), ["Fill in"]]);
  await userEvent.fill(field("name"), "Anna");
  expect(draftName()).toBe('"Anna"');
  add();
  add();
  await expect.poll(() => heardOf("exit")).toHaveLength(1);
  expect(heard.slice(-2)).toEqual([["openDeliveryJob", 30], ["exit"]]);
  expect(heardOf("createDeliveryJob")).toHaveLength(1);
  expect(draftName()).toBeUndefined();
});

test("the place of the address stays in sight while the next is looked up, unless that takes long", async () => {
  const { clock, given, heardOf } = open();
  expect(place()).toBe("");
  await userEvent.fill(field("address.street"), "Długa");
  await expect.poll(place).toBe("1.2 km Centrum");
  given["getAddressInfo"] = new Promise(() => {});
  await userEvent.fill(field("address.streetNumber"), "5");
  clock.advance(900);
  expect(place()).toBe("1.2 km Centrum");
  clock.advance(200);
  expect(place()).toBe("No location data for given address");
  given["getAddressInfo"] = { ok: true, value: { coordinates, distance: 9000 } };
  await userEvent.fill(field("address.city"), "Skawina");
  await expect.poll(place).toBe("9 km Address is outside of delivery zone");
  expect(heardOf("getAddressInfo").at(-1)![1]).toMatchObject({ address: { city: "Skawina", streetNumber: "5" } });
});

test("what the backend has against it stands under the field, or is told; a lost look-up is made again", async () => {
  const { given, heardOf, leave, userStorage } = open({ getAddressInfo: lost });
  await userEvent.fill(field("name"), "Anna");
  given["getAddressInfo"] = inZone;
  add();
  await expect.poll(() => heardOf("networkError")).toEqual([["networkError", "offline"]]);
  const errors = [
    { path: ["destinationPhone"], message: "Blocked" },
    { path: ["destinationAddress", "postCode"], message: "Unknown post code" },
  ];
  given["createDeliveryJob"] = { ok: true, value: { ok: false, error: errors } };
  await soon(() => {
    add();
    expect(texts(".mdc-text-field-helper-text")).toEqual(["Blocked"]);
  });
  expect(heardOf("networkError").at(-1)).toEqual(["networkError", "Unknown post code"]);
  await expect.poll(() => document.querySelector("footer [role=progressbar]")).toBeNull();
  leave();
  open({}, userStorage);
  expect(byId("NewDelivery.submit")).toBeEnabled(); // nothing is on its way
});

test("what was being sent when the page was reloaded can be sent again once nothing has come of it", async () => {
  const late = new Promise((resolve) => onTestFinished(() => resolve(lost)));
  const { leave, userStorage } = open({ createDeliveryJob: late });
  await userEvent.fill(field("name"), "Anna");
  add();
  const draft = userStorage.getRawItem("delivery")!;
  leave();
  userStorage.setRawItem("delivery", draft); // a reload doesn't end the page first
  const { clock, heardOf } = open({}, userStorage);
  expect(byId("NewDelivery.submit")).toBeDisabled();
  clock.advance(5000);
  await expect.poll(() => byId("NewDelivery.submit")).toBeEnabled();
  add();
  await expect.poll(() => heardOf("exit")).toHaveLength(1);
});

test.each([
  ["goes once the delivery is there after all", false, undefined],
  ["stays when it is another one by then", true, '"Ewa"'],
])("whoever leaves while it is being sent gets the draft back after a failure; it %s", async (_, isReplaced, left) => {
  const { answer, deliveryStore, draftName, heardOf, userStorage } = await leaveWhileSending();
  answer(lost);
  await expect.poll(() => heardOf("networkError")).toHaveLength(1);
  expect(draftName()).toBe('"Anna"');
  if (isReplaced) deliveryDraft(userStorage).setRawItem(deliveryDraftItems.name.key, '"Ewa"');
  const [, request] = heardOf("createDeliveryJob")[0] as [string, CreateDeliveryJobRequest];
  const { deliveryRef, deliveryTime, paymentDue } = request;
  const destination = { ...testJob(30).deliveryJob.destination, name: "Anna" };
  deliveryStore.syncWith(
    changed({ deliveryJobInfos: [testJob(30, { deliveryRef, deliveryTime, destination, paymentDue })] }),
  );
  expect(draftName()).toBe(left);
});

test("what couldn't be sent comes back after the delivery that has been begun meanwhile", async () => {
  const { answer, draftName, heardOf, userStorage } = await leaveWhileSending();
  deliveryDraft(userStorage).setRawItem(deliveryDraftItems.name.key, '"Ewa"');
  answer(lost);
  await expect.poll(() => heardOf("networkError")).toHaveLength(1);
  expect(draftName()).toBe('"Ewa"');
  discardDraft(userStorage);
  expect(draftName()).toBe('"Anna"');
});
