import { defineConfig } from "vite";

// The push service worker is one classic script with a fixed name beside the page.
const lib = {
  entry: "src/device/pushWorker.ts",
  formats: ["iife" as const],
  name: "push",
  fileName: () => "push-worker.js",
};
export default defineConfig({ publicDir: false, build: { target: "es2022", emptyOutDir: false, lib } });
