import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";

/**
 * Builds the program once for all end-to-end tests, into a folder of this run alone, while the other tests run; in a process of its
 * own, since vitest's counts as a test build. `whenBuilt.ts` waits for the file that tells how it has ended.
 */
export default function build(): () => Promise<void> {
  mkdirSync("node_modules/.cache", { recursive: true });
  const folder = mkdtempSync("node_modules/.cache/e2e-");
  process.env["BUILT_PROGRAM"] = folder; // the tests' processes inherit it
  const vite = ["node_modules/vite/bin/vite.js", "build", "--outDir", folder, "--logLevel", "error"];
  const env = { ...process.env, NODE_ENV: "production" };
  const building = spawn(process.execPath, vite, { env, stdio: "inherit" });
  const end = new Promise<void>((resolve) => {
    building.once("exit", (code) => {
      writeFileSync(`${folder}/end`, `${code}`);
      resolve();
    });
  });
  return async () => {
    building.kill();
    await end;
    rmSync(folder, { recursive: true, force: true });
  };
}
