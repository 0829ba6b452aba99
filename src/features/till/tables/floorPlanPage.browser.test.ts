import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { unsafeDecode } from "../../../core/schema.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { OrderId, RestaurantId } from "../../../model/ids.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { ServingArea } from "../../../model/orders/servingArea.ts";
import { wholeOrder } from "../../../model/orders/wholeOrder.fixture.ts";
import { emptyGlobalInfo } from "../../../ui/globalInfo.ts";
import type { GlobalInfo } from "../../../ui/globalInfo.ts";
import { buildPage, byId, dialogOpened, find, texts } from "../../../ui/testPage.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import { area, circle, rectangle } from "./floorPlan.fixture.ts";
import { servingLocationsPage } from "./floorPlanPage.ts";
import type { ServingLocationsMode } from "./servingLocationsMode.ts";

const room = area("Room", [rectangle("1", 40, 40), circle("2", 240, 40, 60)], { id: 21 });
const terrace = area("Terrace", [rectangle("T1", 0, 0), rectangle("T2", 100, 0)], { id: 22 });
const preview: ServingLocationsMode = { tag: "Preview", mServingAreaId: undefined };

const orderAt = (id: number, pointName: string, fields: object = {}): OrderInfo =>
  unsafeDecode(OrderInfo, {
    ...wholeOrder,
    id,
    fulfillmentMethod: {
      tag: "DineIn",
      location: { tag: "ServingLocation", areaId: 22, areaName: "Terrace", pointName },
    },
    ...fields,
  });

function open({
  mode = preview,
  areas = [room, terrace],
  orders = [] as readonly OrderInfo[],
  storage = memoryStorage(),
  globalInfo = {} as Partial<GlobalInfo>,
} = {}) {
  const byRestaurant = (shown: readonly ServingArea[]) => new SortedMap(RestaurantId, [[RestaurantId(2), shown]]);
  const servingLocations = newRef(byRestaurant(areas));
  const currentOrders = newRef(orders);
  const done: string[] = [];
  const session = testSession({
    globalInfo,
    orderStore: { currentOrders: currentOrders.dynamic },
    servingLocationsStore: { servingLocations: servingLocations.dynamic },
    userStorage: storage,
  });
  const leave = buildPage(() =>
    servingLocationsPage({
      ...session,
      mode,
      newDineInOrder: ({ dineInLocation }) =>
        void done.push(`new at ${dineInLocation.tag === "ServingLocation" ? dineInLocation.pointName : ""}`),
      viewOrder: ({ id }) => void done.push(`order ${id}`),
    }),
  );
  return {
    done,
    leave,
    storage,
    currentOrders,
    setAreas: (shown: readonly ServingArea[]) => servingLocations.write(byRestaurant(shown)),
  };
}
const table = (name: string): HTMLElement => byId(`ServingPoint.${name}`);
const tables = (): readonly string[] => texts(".serving-area__serving-point__name");
const tab = (name: string): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>("[role=tab]")].find(({ innerText }) => innerText === name)!;
const press = (id: string): void => find(`[data-testid=${id}]`).click();
const zoomOf = (name: string, width: number): number => table(name).offsetWidth / width;

test("a free table starts an order, a taken one shows its receipts", async () => {
  const [reserved, ...issued] = [orderAt(8, "T2"), orderAt(7, "T2"), orderAt(6, "T1")];
  const orders = [{ ...reserved!, receiptInfo: { ...reserved!.receiptInfo!, preparedOnly: true } }, ...issued];
  const { currentOrders, done } = open({ orders });
  table("1").click();
  tab("Terrace").click();
  expect(tables()).toEqual(["T1", "T2"]);
  const icons = () =>
    ["T1", "T2"].map((name) => table(name).querySelectorAll(".serving-area__serving-point__icons").length);
  expect(icons()).toEqual([1, 0]);
  table("T2").click();
  const dialog = await dialogOpened();
  expect(texts("[role=dialog] .list__item")).toEqual([
    expect.stringMatching(/^Receipt\n+2x Half and half, /),
    expect.stringMatching(/\u00a0Receipt\n+2x Half and half, /),
  ]);
  currentOrders.write(orders.slice(1));
  expect(icons()).toEqual([1, 1]);
  dialog.querySelector<HTMLElement>(".list__item")!.click();
  find("[data-field-id$='.addNew']").click();
  expect(done).toEqual(["new at 1", "order 7", "new at T2"]);
});

test("whoever chooses a table gets a taken one too; a single area needs no tabs", () => {
  const mode: ServingLocationsMode = { tag: "Change", orderId: OrderId(7), restaurantId: RestaurantId(2) };
  const { done } = open({ mode, areas: [terrace], orders: [orderAt(7, "T2")] });
  table("T2").click();
  expect([done, document.querySelectorAll("[role=tab]").length]).toEqual([["new at T2"], 0]);
});

test("the keyboard reaches and uses the tables", async () => {
  const { done } = open();
  table("1").focus();
  await userEvent.keyboard("{Enter}{Tab} ");
  expect(done).toEqual(["new at 1", "new at 2"]);
});

test("an area is fitted to the screen until somebody zooms it", async () => {
  const { storage } = open();
  await expect.poll(() => storage.getRawItem("servingLocationsZoom")).toBeDefined();
  const scene = find("#zoomable-scene");
  const fitted = scene.offsetWidth / 261;
  expect(zoomOf("1", 80)).toBeCloseTo(fitted, 1);
  expect(scene.scrollWidth).toBe(scene.clientWidth);
  press("resetZoom");
  press("zoomIn");
  expect(table("1").style.width).toBe("88px");
  for (let i = 0; i < 30; i++) press("zoomIn");
  expect(table("1").style.width).toBe("240px");
  for (let i = 0; i < 30; i++) press("zoomOut");
  expect(table("1").style.width).toBe("32px");
  press("autoZoom");
  expect(zoomOf("1", 80)).toBeCloseTo(fitted, 1);
  press("resetZoom");
  expect(storage.getRawItem("servingLocationsZoom")).toBe('{"21":1}');
});

test("banners, which will go again, make no table smaller", async () => {
  document.body.classList.add("content-wrapper");
  onTestFinished(() => document.body.classList.remove("content-wrapper"));
  const tall = area("Hall", [rectangle("1", 0, 0), rectangle("2", 0, 400)], { id: 23 });
  async function openWith(upgradeAvailable: boolean) {
    const upgradeStore = { ...emptyGlobalInfo.upgradeStore, upgradeAvailable: constDyn(upgradeAvailable) };
    const { leave, storage } = open({ areas: [tall], globalInfo: { upgradeStore } });
    await expect.poll(() => storage.getRawItem("servingLocationsZoom")).toBeDefined();
    const seen = { banners: document.querySelectorAll(".banner").length, width: table("1").offsetWidth };
    leave();
    return seen;
  }
  const { width } = await openWith(false);
  expect(await openWith(true)).toEqual({ banners: 1, width });
});

test("two fingers zoom, one doesn't; web views may tell of the gesture themselves", () => {
  open({ storage: withZoom({ 21: 1 }) });
  const scene = find("#zoomable-scene");
  const touch = (type: string, ...places: readonly number[]): boolean => {
    const touches = places.map((pageX, identifier) => new Touch({ identifier, target: scene, pageX, pageY: 300 }));
    return table("1").dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  const gesture = (type: string, scale: number) => scene.dispatchEvent(Object.assign(new Event(type), { scale }));
  const width = (): string => table("1").style.width;
  touch("touchstart", 100);
  touch("touchmove", 180);
  touch("touchstart", 100, 100);
  touch("touchmove", 100, 100);
  expect(width()).toBe("80px");
  touch("touchmove", 100, 200);
  expect(touch("touchmove", 50, 250)).toBe(true);
  expect(width()).toBe("160px");
  touch("touchstart", 100, 200);
  touch("touchmove", 100, 200);
  touch("touchmove", 100, 150);
  expect(width()).toBe("80px");
  gesture("gesturestart", 1);
  gesture("gesturechange", 0.2);
  expect(width()).toBe("32px");
});
const withZoom = (zooms: object) => {
  const storage = memoryStorage();
  storage.setRawItem("servingLocationsZoom", JSON.stringify(zooms));
  return storage;
};

test("the chosen area is there again, also when the plan comes later than the page", () => {
  const first = open({ mode: { tag: "Preview", mServingAreaId: terrace.id } });
  expect(tables()).toEqual(["T1", "T2"]);
  tab("Room").click();
  find("main").remove();
  const { setAreas } = open({
    storage: first.storage,
    areas: [],
    mode: { tag: "Preview", mServingAreaId: terrace.id },
  });
  expect(document.querySelectorAll(".serving-area")).toHaveLength(0);
  setAreas([terrace, room]);
  expect(tables()).toEqual(["1", "2"]);
  setAreas([structuredClone(terrace), structuredClone(room)]);
  expect(tables()).toEqual(["1", "2"]);
});

test("of more rooms than fit the chosen one's tab is in sight when staff come back", async () => {
  const others = ["Winter garden", "Wine cellar", "Gallery"].map((name, i) => area(name, room.points, { id: 23 + i }));
  const areas = [room, terrace, ...others];
  const { storage } = open({ areas });
  tab("Gallery").click();
  find("main").remove();
  open({ areas, storage });
  await Promise.resolve();
  const { left, right } = tab("Gallery").getBoundingClientRect();
  expect([left >= 0, right < window.innerWidth + 1]).toEqual([true, true]);
});

test("a table that is taken off the plan while its receipts are shown keeps them, but gets no new order", async () => {
  const { done, setAreas } = open({ orders: [orderAt(7, "T2")] });
  tab("Terrace").click();
  table("T2").click();
  const dialog = await dialogOpened();
  const addNew = find("[data-field-id$='.addNew']");
  setAreas([{ ...room, name: "Room A" }, terrace]);
  expect(addNew).toHaveProperty("disabled", false);
  setAreas([room, { ...terrace, points: terrace.points.slice(0, 1) }]);
  expect(tables()).toEqual(["1", "2"]);
  addNew.click();
  dialog.querySelector<HTMLElement>(".list__item")!.click();
  expect(done).toEqual(["order 7"]);
});
