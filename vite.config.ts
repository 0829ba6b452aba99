import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { launchOptions } from "./e2e/chromium.ts";
import { codeSplitting } from "./scripts/codeSplitting.ts";
import { iconFont } from "./scripts/iconFont.ts";
import { licenses } from "./scripts/licenses.ts";
import { page } from "./scripts/page.ts";
import { preloadProgram } from "./scripts/preloadProgram.ts";
import { simulator } from "./sim/vitePlugin.ts";

const provider = playwright({ launchOptions });
const instances = [{ browser: "chromium" as const }];
/** They close the program's windows in the middle of what those do; other tests would wait for its end. */
const closingWindows = ["sim/exactlyOnce.test.ts", "src/features/fiscal/receiptAction.test.ts"];
export default defineConfig(({ mode }) => {
  const kind = mode === "bench" ? "bench" : "test";
  const inBrowser = `src/**/*.browser.${kind}.ts`;
  return {
    base: "./",
    plugins: [page(), iconFont(), preloadProgram(), licenses(), process.env["VITEST"] ? undefined : simulator()],
    build: {
      target: "es2022",
      sourcemap: true,
      rolldownOptions: { output: { codeSplitting } },
    },
    test: {
      reporters: ["default", "./scripts/summary.js"],
      silent: kind === "test" && "passed-only", // the program's own log would bury a failure
      expect: { poll: { timeout: 4000 } }, // a poll ends with what it waits for, which a busy machine may bring late
      projects: [
        {
          extends: true,
          test: {
            name: "unit",
            include: [`{src,sim}/**/*.${kind}.ts`],
            exclude: [inBrowser, ...closingWindows],
            isolate: kind === "bench", // another file's objects would slow down what it measures
            setupFiles: ["scripts/spies.ts", "scripts/turns.ts"],
          },
        },
        {
          extends: true,
          test: { name: "unit, alone", include: kind === "test" ? closingWindows : [], setupFiles: "scripts/spies.ts" },
        },
        {
          extends: true,
          optimizeDeps: { entries: ["src/main.ts"] }, // found at the start: a late find reloads the page under a test
          test: {
            name: "browser",
            include: [inBrowser],
            isolate: false,
            setupFiles: ["scripts/spies.ts", "scripts/leftovers.ts", "scripts/turns.ts"],
            browser: { enabled: true, headless: true, screenshotFailures: false, provider, instances },
          },
        },
        {
          extends: true,
          test: {
            name: "e2e",
            sequence: { groupOrder: 1 }, // after the others: together they would starve each other's browsers
            include: [`e2e/**/*.${kind}.ts`],
            globalSetup: "e2e/build.ts",
            setupFiles: "e2e/whenBuilt.ts",
            isolate: false,
            maxWorkers: 4, // each has several browsers, which take more than a core together
            testTimeout: 30_000,
            hookTimeout: 30_000,
          },
        },
      ],
    },
  };
});
