import { encodeFormQuery } from "../../core/formQuery.ts";
import { compareValues } from "../../core/schema.ts";
import type { Schema } from "../../core/schema.ts";
import { Route, routes } from "./route.ts";
import type { RouteParam } from "./routeParam.ts";

/** An address taken apart: "Trips?mode=MyTrips" has the path "Trips" and one parameter. */
interface ExpandedURL {
  readonly path: string;
  readonly params: ReadonlyMap<string, string>;
}

const decodeFormText = (text: string): string => decodeURIComponent(text.replaceAll("+", " "));

/** The parameters of a query. A query with one bad piece has none. */
function readQuery(query: string): ReadonlyMap<string, string> {
  const pieces = query.split("&").map((piece) => piece.split("="));
  if (pieces.some((piece) => piece.length > 2)) return new Map();
  try {
    return new Map(pieces.map(([name = "", value = ""]) => [decodeFormText(name), decodeFormText(value)]));
  } catch {
    return new Map();
  }
}

export function splitUrlPathParams(address: string): ExpandedURL {
  const end = address.indexOf("?");
  if (end < 0) return { path: address, params: new Map() };
  return { path: address.slice(0, end), params: readQuery(address.slice(end + 1)) };
}

function joinUrlPathParams({ path, params }: ExpandedURL): string {
  if (params.size === 0) return path;
  return `${path}?${encodeFormQuery([...params].sort(([a], [b]) => compareValues(a, b)))}`;
}

/**
 * Reads the page's hash, which browsers hand over still encoded. Some programs encode an address once more before they open
 * it: when nothing can be made of the hash as it stands, the decoded one is tried.
 */
export function readHash<T>(read: (address: string) => T | undefined): T | undefined {
  const hash = window.location.hash.slice(1);
  const result = read(hash);
  if (result !== undefined) return result;
  try {
    return read(decodeURIComponent(hash));
  } catch {
    return undefined;
  }
}

/** What a router needs to know of the screens it leads to. Addresses have no "#". */
export interface RouteCodec<R> {
  readonly schema: Schema<R>;
  readonly toURL: (route: R) => string;
  readonly fromURL: (address: string) => R | undefined;
}

interface Field {
  readonly label: string;
  /** In the address. */
  readonly name: string;
  readonly param: RouteParam<unknown>;
}
type Shape = readonly RouteParam<unknown>[] | { readonly [label: string]: RouteParam<unknown> };
const isList = (shape: Shape): shape is readonly RouteParam<unknown>[] => Array.isArray(shape);
const fieldsOf = (shape: Shape): readonly Field[] =>
  isList(shape)
    ? shape.map((param) => ({ label: "contents", name: "_", param }))
    : Object.entries(shape).map(([label, param]) => ({ label, name: label, param }));
const fields = new Map(Object.entries(routes).map(([name, shape]) => [name, fieldsOf(shape)]));

/** The address of a route, without the "#". */
export function toURL(route: Route): string {
  const values: { readonly [label: string]: unknown } = route;
  const params = fields.get(route.tag)!.flatMap(({ label, name, param }) => {
    const text = param.toParam(values[label]);
    return text === undefined ? [] : [[name, text] as const];
  });
  return joinUrlPathParams({ path: route.tag, params: new Map(params) });
}

/** The route of an address without the "#"; nothing when the address names none, or lacks a parameter. */
export function fromURL(address: string): Route | undefined {
  const { path, params } = splitUrlPathParams(address);
  const read = fields.get(path)?.map(({ label, name, param }) => {
    const result = param.fromParam(params.get(name));
    return result && ([label, result.value] as const);
  });
  if (!read?.every((entry) => entry !== undefined)) return undefined;
  return { tag: path, ...Object.fromEntries(read) } as Route;
}

export const routeUrlCodec: RouteCodec<Route> = { schema: Route, toURL, fromURL };
