import { expect, test } from "vitest";
import { onTerminal } from "./terminal.ts";

test("the simulator's page makes things happen and shows what has happened", () =>
  onTerminal("/simulator", async ({ world, page }) => {
    const before = world.orders.all().length;
    await page.getByTitle("Choices for: An online order comes in").click();
    await page.getByLabel("origin").selectOption("Wolt");
    await page.getByLabel("note").fill("<b>Ring</b> twice");
    await page.getByRole("button", { name: "An online order comes in", exact: true }).click();
    await page.getByText(/^Order \d+ for/).waitFor();
    expect(world.orders.all()).toHaveLength(before + 1);
    expect(world.orders.all().at(-1)).toMatchObject({
      originV2: { externalOrderOrigin: "Wolt" },
      userNote: "<b>Ring</b> twice",
    });

    // The call's parameters come from outside: they show as they are.
    const params = { phoneNumber: "<img src=x>500100101" };
    await page.evaluate(
      (body) => fetch("/api/v1/vek_unauth/rpc", { method: "POST", body }),
      JSON.stringify({ method: "LoginWithPhoneNumberRequest", params }),
    );
    await page.getByText("your login code is 1001").waitFor();
    await page.getByText("loginWithPhoneNumber").click();
    await page.getByText("<img src=x>500100101").last().waitFor();
    expect(await page.locator("img").count()).toBe(0);
  }));
