// Runs the tests in the machine's own Chromium. A Debian machine gets the one without windows first: it does half the work.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { findChromium } from "./findChromium.js";

const run = (command, args, env = {}) =>
  spawnSync(command, args, { stdio: "inherit", env: { ...process.env, ...env } }).status;
const isChosen = process.env.CHROMIUM || findChromium()?.endsWith("headless-shell");
if (!isChosen && process.getuid?.() === 0 && existsSync("/usr/bin/apt-get")) {
  run("apt-get", ["update", "-q"]);
  run("apt-get", ["install", "-qy", "chromium-headless-shell"], { DEBIAN_FRONTEND: "noninteractive" });
}
const browser = findChromium();
const some = browser ? [] : ["--project", "unit*"];
const status = run(process.execPath, ["node_modules/vitest/vitest.mjs", "run", ...some, ...process.argv.slice(2)], {
  CHROMIUM: browser,
});
if (!browser) console.error("Only the tests without a browser ran: install Chromium, or set CHROMIUM to its path.");
process.exitCode = browser ? status : 1;
