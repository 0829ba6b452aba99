import { expect, test } from "vitest";
import type { OrderOrigin } from "../../model/orders/origin.ts";
import { orderOriginIcon, orderOriginName } from "./orderOrigin.ts";

const external = "dist/external_integration_icons/";
const uber = { tag: "ExternalIntegration", externalOrderOrigin: "Uber", integratorName: "Hub" } as const;
const origins: readonly (readonly [OrderOrigin, string | undefined, string])[] = [
  [{ tag: "Pyszne" }, "Portal 1", `${external}Takeaway.svg`],
  [uber, "Uber Eats", `${external}Uber Eats.svg`],
  [{ tag: "Quillmar" }, undefined, `${external}Quillmar.svg`],
  [{ tag: "PizzaPortal" }, undefined, "dist/internal_sources_icons/Korvane.svg"],
  [{ tag: "Custom", contents: "Instagram" }, undefined, "dist/internal_sources_icons/Korvane Ventarro.svg"],
];
test.each(origins)("an order of %j is from %s", (originV2, name, icon) => {
  expect([orderOriginName({ originV2 }), orderOriginIcon({ originV2 })]).toEqual([name, icon]);
});
