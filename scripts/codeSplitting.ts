import { fileURLToPath } from "node:url";
import type { Rolldown } from "vite";

type CodeSplitting = Exclude<Rolldown.OutputOptions["codeSplitting"], boolean | undefined>;
type NameFunction = Exclude<NonNullable<CodeSplitting["groups"]>[number]["name"], string>;
type Context = Parameters<NameFunction>[1];

const moduleOf = (path: string): string => fileURLToPath(new URL(`../${path}`, import.meta.url));

/** The module with all that it can't run without. */
function withImports(context: Context, entry: string): ReadonlySet<string> {
  const found = new Set([entry]);
  for (const id of found) for (const imported of context.getModuleInfo(id)?.importedIds ?? []) found.add(imported);
  return found;
}

let start: ReadonlySet<string> | undefined;
let program: ReadonlySet<string> | undefined;
function partOfProgram(id: string, context: Context): string | undefined {
  start ??= withImports(context, moduleOf("index.html"));
  program ??= withImports(context, moduleOf("src/shell/programEntry.ts"));
  if (start.has(id)) return "start";
  return program.has(id) ? "program" : undefined;
}

/** What is loaded by itself has a file of its own: a ticket's layout comes also where no screen does. */
const partOfScreens: NameFunction = (id, context) =>
  context.getModuleInfo(id)?.dynamicImporters.length === 0 ? "screenParts" : undefined;

/**
 * One file for the script that starts the program, one for the program, and one for what several groups of screens need: each
 * module in a file by itself would cost a slow network a round trip.
 */
export const codeSplitting: CodeSplitting = {
  includeDependenciesRecursively: false,
  groups: [
    { debugName: "program", name: partOfProgram },
    { debugName: "screenParts", name: partOfScreens, test: /\/src\//, minShareCount: 2 },
  ],
};
