// Runs the tests in the machine's own Chromium; a Debian machine without one gets it first.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const run = (command, args, env = {}) =>
  spawnSync(command, args, { stdio: "inherit", env: { ...process.env, ...env } }).status;
const onPath = (name) => process.env.PATH?.split(delimiter).map((folder) => join(folder, name)) ?? [];
const places = [
  process.env.CHROMIUM,
  ...["chromium", "chromium-browser", "google-chrome", "chrome.exe"].flatMap(onPath),
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "C:/Program Files/Google/Chrome/Application/chrome.exe",
];
const findBrowser = () => places.find((place) => place && existsSync(place));

if (!findBrowser() && process.getuid?.() === 0 && existsSync("/usr/bin/apt-get")) {
  run("apt-get", ["update", "-q"]);
  run("apt-get", ["install", "-qy", "chromium"], { DEBIAN_FRONTEND: "noninteractive" });
}
const browser = findBrowser();
const some = browser ? [] : ["--project", "unit"];
const status = run(process.execPath, ["node_modules/vitest/vitest.mjs", "run", ...some, ...process.argv.slice(2)], {
  CHROMIUM: browser,
});
if (!browser) console.error("Only the tests without a browser ran: install Chromium, or set CHROMIUM to its path.");
process.exitCode = browser ? status : 1;
