// Says when Node is too old, and installs the packages when they are missing or differ from the lock file. Needs none itself.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";

const oldest = JSON.parse(readFileSync("package.json", "utf8")).engines.node.replace(">=", "");
if (process.versions.node.localeCompare(oldest, "en", { numeric: true }) < 0) {
  console.error(`This needs Node ${oldest} or newer. Here it is ${process.versions.node}.`);
  process.exit(1);
}

const packages = (lock) => (existsSync(lock) ? Object.entries(JSON.parse(readFileSync(lock, "utf8")).packages) : []);
const installed = new Map(packages("node_modules/.package-lock.json"));
const missing = packages("package-lock.json").some(
  ([path, { version, optional }]) => path !== "" && !optional && installed.get(path)?.version !== version,
);
if (missing) process.exitCode = spawnSync("npm ci --no-audit --no-fund", { shell: true, stdio: "inherit" }).status ?? 1;
