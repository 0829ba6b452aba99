import { execFileSync } from "node:child_process";

/** Builds the program once for all end-to-end tests; in a process of its own, since vitest's counts as a test build. */
export default function build(): void {
  const vite = ["node_modules/vite/bin/vite.js", "build", "--outDir", "node_modules/.cache/e2e", "--logLevel", "error"];
  execFileSync(process.execPath, vite, { env: { ...process.env, NODE_ENV: "production" }, stdio: "inherit" });
}
