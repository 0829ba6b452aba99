import { existsSync, readFileSync } from "node:fs";
import { setTimeout } from "node:timers/promises";
import { builtProgram } from "./terminal.ts";

// Before a file's first test, whose time isn't for waiting.

const end = `${builtProgram()}/end`;
while (!existsSync(end)) await setTimeout(100);
if (readFileSync(end, "utf8") !== "0") throw new Error("The program can't be built");
