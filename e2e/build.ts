import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";

/**
 * Builds the program once for all end-to-end tests, into a folder of this run alone; in a process of its own, since vitest's
 * counts as a test build.
 */
export default function build(): () => void {
  mkdirSync("node_modules/.cache", { recursive: true });
  const folder = mkdtempSync("node_modules/.cache/e2e-");
  process.env["BUILT_PROGRAM"] = folder; // the tests' processes inherit it
  const vite = ["node_modules/vite/bin/vite.js", "build", "--outDir", folder, "--logLevel", "error"];
  execFileSync(process.execPath, vite, { env: { ...process.env, NODE_ENV: "production" }, stdio: "inherit" });
  return () => rmSync(folder, { recursive: true, force: true });
}
