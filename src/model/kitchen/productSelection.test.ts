import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import type { Any, JsonObject } from "../../core/schema.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import {
  AdditionalProductsInPrintedOrder,
  EveryOtherProduct,
  EveryPackagingContainer,
  ProductSelection,
} from "./productSelection.ts";

const id = "3d0f6a1e-0a55-4b6e-8f6e-6f1f6b1f0c11";
const side = { fulfillmentMethod: "DineIn", restaurant: 5 };

test.each<readonly [Any, JsonObject, readonly string[]]>([
  [ProductSelection, { tag: "EveryProductFromCategory", category: id, ...side }, ["fulfillmentMethod"]],
  [ProductSelection, { tag: "SingleProduct", product: id, ...side }, ["fulfillmentMethod"]],
  [EveryOtherProduct, { tag: "EveryOtherProduct", ...side }, []],
  [EveryPackagingContainer, { tag: "EveryPackagingContainer", ...side }, []],
  [AdditionalProductsInPrintedOrder, { tag: "AdditionalProductsInPrintedOrder", category: id, ...side }, []],
])("rule %#", (schema, json, optionals) => {
  expect(examineSchema(schema, json)).toEqual({ written: json, optionals, unnoticed: [] });
  expect(decodeJsonValue(schema, side)).toEqual({ ok: false, error: "Expected String" });
});
