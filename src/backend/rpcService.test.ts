import { expect, onTestFinished, test, vi } from "vitest";
import { DeliveryJobId, OrderId, RestaurantId } from "../model/ids.ts";
import { backendErrorText } from "./backendErrorText.ts";
import { fetchCollection } from "./cms.ts";
import type { Filter } from "./cms.ts";
import { string } from "../core/schema.ts";
import type { Fetch } from "./http.ts";
import { services } from "./methods.ts";
import { callRpcService } from "./rpcService.ts";

const { signal } = new AbortController();
const answering = (body: string, status = 200) => vi.fn<Fetch>(async () => new Response(body, { status }));
const order = { orderId: OrderId(7), restaurantId: RestaurantId(3) };
const company = { krsNumber: undefined, registry: undefined, vatId: "1234563218" };

test("a service has an address of its own and gets the bare request", async () => {
  const fetch = answering("12");
  const endpoint = { fetch, url: "https://a", requestHeaders: [["X-App-Version", "1"]] as const };
  const request = { ...order, deliveryJobId: DeliveryJobId(5), provider: undefined };
  expect(await callRpcService(services.updateExternalCourier, endpoint, request, signal)).toEqual({
    ok: true,
    value: 12,
  });
  const [address, { body }] = fetch.mock.calls[0]!;
  expect(address).toBe("https://a/api/v1/vek/rpc/UpdateExternalCourier");
  expect(body).toBe('{"restaurantId":3,"provider":null,"orderId":7,"deliveryJobId":5}');
});

const known = '{"error":"GetExternalCouriersClientError","details":';
const details = { courierProviderName: "A", error: { tag: "ProviderError", message: "Closed" } };
const foreign = '{"error":"CourierCannotHandlePaymentError","message":"No cards","details":{"message":"x"}}';
test.for<[status: number, body: string, tag: string, contents: unknown]>([
  [500, `${known}${JSON.stringify(details)}}`, "GetExternalCouriersClientError", details],
  [500, `${known}{}}`, "UnknownError", `${known}{}}`],
  [500, foreign, "GenericError", "No cards"],
  [503, "", "UnknownError", ""],
  [500, "null", "UnknownError", "null"],
  [401, foreign, "Unauthorized", "unauthorized"],
  [200, "", "DecodingError", "Invalid JSON: Unexpected end of JSON input"],
  [200, "[1]", "DecodingError", "at [0]: Expected Object"],
])("status %i with %s", async ([status, body, tag, contents]) => {
  const endpoint = { fetch: answering(body, status), url: "", requestHeaders: [] };
  const result = await callRpcService(services.getExternalCouriers, endpoint, order, signal);
  expect(result).toEqual({ ok: false, error: { tag, contents } });
});

type Endpoint = Parameters<typeof callRpcService>[1];
test.each([
  ["courier", (endpoint: Endpoint) => callRpcService(services.getExternalCouriers, endpoint, order, signal)],
  ["company registry", (endpoint: Endpoint) => callRpcService(services.fetchCompanyData, endpoint, company, signal)],
])("a %s that doesn't answer keeps nobody waiting for minutes", async (_, call) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const endpoint = { fetch: () => new Promise<Response>(() => {}), url: "", requestHeaders: [] };
  const result = call(endpoint);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await result).toEqual({ ok: false, error: { tag: "NetworkError", contents: "No answer" } });
});

test("screens show a text for every error", () => {
  expect(backendErrorText({ tag: "GenericError", contents: "No cards" })).toBe("No cards");
  expect(backendErrorText({ tag: "NetworkError", contents: "refused" })).toBe("Network error");
  expect(backendErrorText({ tag: "CompanyRegistryError" })).toMatch(/^Sorry/);
});

test("a collection of the content server is read with its filters", async () => {
  const fetch = answering('{"data":["a","b"]}');
  const filters: readonly Filter[] = [
    { tag: "FieldFilter", field: "kind", operator: "$eq", value: "x" },
    { tag: "NestedFieldFilter", field: "app", subfield: "name", operator: "$ne", value: "y" },
    { tag: "FieldValuesFilter", field: "id", operator: "$in", values: ["4", "7"] },
  ];
  const request = { fetch, config: { url: "https://cms", locale: "en_gb" }, collection: "notices", entry: string };
  expect(await fetchCollection({ ...request, filters }, signal)).toEqual({ ok: true, value: ["a", "b"] });
  expect(fetch.mock.calls[0]![0]).toBe(
    "https://cms/api/notices?locale=en_gb&pLevel=5" +
      "&filters[kind][$eq]=x&filters[app][name][$ne]=y&filters[id][$in][0]=4&filters[id][$in][1]=7",
  );
  const failing = async (body: string, status: number) =>
    fetchCollection({ ...request, fetch: answering(body, status) }, signal);
  expect(await failing("", 404)).toEqual({ ok: false, error: "(StatusCode 404)" });
  expect(await failing("{}", 200)).toEqual({ ok: false, error: '"at .data: Expected Array"' });
});
