import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const onPath = (name) => process.env.PATH?.split(delimiter).map((folder) => join(folder, name)) ?? [];
const places = [
  process.env.CHROMIUM,
  ...["chromium-headless-shell", "chromium", "chromium-browser", "google-chrome", "chrome.exe"].flatMap(onPath),
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "C:/Program Files/Google/Chrome/Application/chrome.exe",
];

/** The machine's own Chromium, if it has one. */
export const findChromium = () => places.find((place) => place && existsSync(place));
