// Takes a picture of a screen, in a restaurant of its own:
//   node scripts/takePicture.js PERSON ROUTE WIDTH[,WIDTH …] FILE [SETTING=JSON …] [TOUCH …]
// SETTING is a row of src/model/storedItems.ts. Each TOUCH is a visible text, a spoken name or a field's id, touched one
// after the other, which opens an order, a menu or a dialog. Several widths give FILE-360.png and so on:
//   cook Kitchen 768,1280 /tmp/kitchen.png 'orderSortBy={"tag":"SortByRequestedTime"}'
// The README's pictures:
//   manager Dashboard 1280 docs/orders.png "For acceptance"
//   manager "NewOrder?fulfillmentMethod=Takeaway&mRestaurantId=101" 1280 docs/till.png Diavola Add Hawajska Add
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

const [name, route, widths, path, ...more] = process.argv.slice(2);
if (!path) giveUp("Say who, which route, how many pixels wide, and the picture's file");

// Nobody's edits matter while a picture is taken, and many watchers would be more than a machine has.
const server = await createServer({ server: { port: 0, watch: null, hmr: false }, logLevel: "error" });
await server.listen();
const { createWorld } = await server.ssrLoadModule("/sim/seed.ts");
const staff = createWorld().staff.all();
const person = staff.find((member) => member.name === name);
if (!person) giveUp(`There is no ${name}, only ${staff.map((member) => member.name).join(", ")}`);

const { memoryStorage, readStorageItem, subStorage } = await server.ssrLoadModule("/src/core/storage.ts");
const { deviceItems, userItems, userStorageItem } = await server.ssrLoadModule("/src/model/storedItems.ts");
const deviceStorage = memoryStorage();
const userStorage = subStorage(userStorageItem(person.info.staffId), deviceStorage);
const touches = more.filter((argument) => {
  const [, key, value] = /^([^=]+)=(.*)$/s.exec(argument) ?? [];
  const item = userItems[key] ?? deviceItems[key];
  if (!item) return true;
  const storage = key in userItems ? userStorage : deviceStorage;
  storage.setRawItem(key, value);
  const read = item.schema && readStorageItem(item, storage);
  if (read?.ok === false) giveUp(read.error);
  return false;
});

const browser = await chromium.launch({ executablePath: findChromium() });
const sizes = widths.split(",").map((width) => ({ width: Number(width), height: width < 600 ? 740 : 800 }));
const page = await browser.newPage({ viewport: sizes[0], locale: "en-GB" });
page.on("pageerror", (error) => console.error(error));
await page.addInitScript((items) => items.forEach((item) => localStorage.setItem(...item)), [...deviceStorage.items]);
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
/** A text counts before a spoken name, and that before an id: several things may be called alike. */
async function find(touch) {
  const id = page.locator(`[data-field-id=${JSON.stringify(touch)}]`);
  const ways = [page.getByText(touch, { exact: true }), page.getByLabel(touch, { exact: true }), id];
  for (let tries = 0; tries < 50; tries++) {
    for (const way of ways) {
      const shown = way.filter({ visible: true }).first();
      if (await shown.isVisible()) return shown;
    }
    await page.waitForTimeout(100);
  }
  return giveUp(`Nothing with the text, spoken name or field id ${JSON.stringify(touch)} has shown within 5 s`);
}
for (const touch of touches) {
  await (await find(touch)).click({ timeout: 5000 });
  await loaded();
}
await dismissNotices(); // some have come meanwhile
await page.mouse.move(0, 0);
for (const size of sizes) {
  await page.setViewportSize(size);
  await page.waitForTimeout(2000); // nothing moves any more, and a map has been drawn
  await page.screenshot({ path: sizes.length === 1 ? path : path.replace(/(?=\.\w+$)/, `-${size.width}`) });
}
await browser.close();
process.exit(); // the server would wait for the simulator
