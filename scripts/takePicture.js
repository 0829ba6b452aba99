// Takes the README's picture of the waiting orders. Run it again when they look different:
// CHROMIUM=/usr/bin/chromium node scripts/takePicture.js
import { chromium } from "playwright";
import { createServer } from "vite";

const server = await createServer({ server: { port: 0 } });
await server.listen();
const address = server.resolvedUrls.local[0];
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM });
const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, locale: "en-GB" });

await page.goto(`${address}#Login?authCode=1001`);
await page.locator("nav").getByText("For acceptance").click();
await page.locator("[data-field-id='ExternallyInvalidatedOrdersBanner.dismiss']").click();
const known = await page.locator(".order-row").count();
await fetch(`${address}simulator/placeOrder`, { method: "POST", body: JSON.stringify({ fulfillment: "Delivery" }) });
await page.locator(".order-row").nth(known).waitFor();
await page.mouse.move(0, 0);
await page.waitForTimeout(500); // nothing moves any more
await page.screenshot({ path: "docs/orders.png" });

await browser.close();
await server.close();
process.exit(); // the simulated printers keep their ports open
