// Takes a picture of a screen, in a restaurant of its own: node scripts/takePicture.js PERSON ROUTE WIDTH FILE [TEXT …]
// Each TEXT is touched before, one after the other, which opens an order, a menu or a dialog. The README's pictures:
//   manager Dashboard 1280 docs/orders.png "For acceptance"
//   manager "NewOrder?fulfillmentMethod=Takeaway&mRestaurantId=101" 1280 docs/till.png Capricciosa Diavola Add
//   cook Kitchen 1280 docs/kitchen.png
//   dispatcher "DeliveryJobs?mode=AssignedJobs" 1100 docs/dispatch.png
import { chromium } from "playwright";
import { createServer } from "vite";
import { findChromium } from "./findChromium.js";

function giveUp(reason) {
  console.error(reason);
  process.exit(1);
}
process.on("uncaughtException", ({ message }) => giveUp(message));
setTimeout(() => giveUp("No picture after a minute"), 60_000);

const [name, route, width, path, ...touches] = process.argv.slice(2);
if (!path) giveUp("Say who, which route, how many pixels wide, and the picture's file");

// Nobody's edits matter while a picture is taken, and many watchers would be more than a machine has.
const server = await createServer({ server: { port: 0, watch: null, hmr: false }, logLevel: "error" });
await server.listen();
const { createWorld } = await server.ssrLoadModule("/sim/seed.ts");
const staff = createWorld().staff.all();
const person = staff.find((member) => member.name === name);
if (!person) giveUp(`There is no ${name}, only ${staff.map((member) => member.name).join(", ")}`);

const browser = await chromium.launch({ executablePath: findChromium() });
const viewport = { width: Number(width), height: width < 600 ? 740 : 800 };
const page = await browser.newPage({ viewport, locale: "en-GB" });
page.on("pageerror", (error) => console.error(error));
await page.goto(`${server.resolvedUrls.local[0]}#Login?authCode=${person.loginCode}`);
await page.locator(".mdc-drawer").waitFor({ state: "attached" }); // the pages before the login have none
await page.evaluate((hash) => (window.location.hash = hash), route);
const loaded = () => page.locator(".loading-progress").waitFor({ state: "detached" });
const dismissNotices = () =>
  page.evaluate(() => {
    const buttons = document.querySelectorAll("[data-field-id$='.dismiss'], [data-field-id$='.handleLater']");
    buttons.forEach((button) => button.click());
  });
await page.waitForTimeout(500); // notices have come
await dismissNotices();
await loaded();
for (const text of touches) {
  await page.getByText(text, { exact: true }).filter({ visible: true }).first().click();
  await loaded();
}
await dismissNotices(); // some have come meanwhile
await page.mouse.move(0, 0);
await page.waitForTimeout(2000); // nothing moves any more, and a map has been drawn
await page.screenshot({ path });
await browser.close();
process.exit(); // the server would wait for the simulator
