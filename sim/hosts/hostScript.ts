import { fileURLToPath } from "node:url";
import type { Rolldown } from "vite";
import type { World } from "../world.ts";

/** One file with the hosts' stand-ins, made anew for each page, so that an edit counts from the next load. */
async function bundle(): Promise<string> {
  const { build } = await import("vite"); // tests that open no page do without it
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: "error",
    build: {
      write: false,
      minify: false,
      target: "es2022",
      lib: {
        entry: fileURLToPath(new URL("page/main.ts", import.meta.url)),
        formats: ["iife"],
        name: "simulatedHostScript",
      },
    },
  });
  const [{ output }] = result as [Rolldown.RolldownOutput];
  return output[0].code;
}

/** Puts a host around the page: the one that `?host=` names, else the desktop shell. */
export const hostScript = async (world: World): Promise<string> =>
  `window.simulatedHost = ${JSON.stringify(world.hostState)};\n${await bundle()}`;
