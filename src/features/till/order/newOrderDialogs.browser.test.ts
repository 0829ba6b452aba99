import { expect, test } from "vitest";
import { newRef } from "../../../fennic/ref.ts";
import { build, dialogOpened, pressId, texts } from "../../../ui/testPage.fixture.ts";
import { diagnosticsFor, orderKey, simpleDiagnostic } from "../diagnostics.ts";
import type { Diagnostics } from "../diagnostics.ts";
import { diagnosticsDialog } from "./newOrderDialogs.ts";

test("a warning that settles itself while staff read it stays to be read, and they go on", async () => {
  const diagnostics = newRef<Diagnostics>(diagnosticsFor(orderKey, [simpleDiagnostic("Warning", "Coupon")]));
  const done: string[] = [];
  const steps = { goOn: () => done.push("on"), goBack: () => done.push("back") };
  build(() => diagnosticsDialog(diagnostics.dynamic, steps))();
  await dialogOpened();
  diagnostics.write(new Map());
  expect(texts("[role=dialog] .mdc-list-item__text, [role=dialog] li").join()).toContain("Coupon");
  pressId("DiagnosticsDialog.submit");
  expect(done).toEqual(["on"]);
});
