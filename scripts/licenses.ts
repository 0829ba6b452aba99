import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";
import { escapeHtml } from "../src/core/escapeHtml.ts";

interface LockFile {
  readonly packages: { readonly [path: string]: { readonly dev?: boolean; readonly license?: string } };
}
interface PackageFile {
  readonly name: string;
  readonly version: string;
}
const readJson = <T>(path: string): T => JSON.parse(readFileSync(path, "utf8")) as T;

function ownLicenseText(folder: string): string {
  const files = readdirSync(folder).filter((name) => /^(licen[cs]e|copying|notice)/i.test(name));
  const texts = files.map((name) => readFileSync(join(folder, name), "utf8").replaceAll("\r\n", "\n").trim());
  return [...new Set(texts)].join("\n\n");
}

/** A document with the licences of all packages that the program uses; those with the same text share it. */
function licensesDocument(root: string): string {
  const { packages } = readJson<LockFile>(join(root, "package-lock.json"));
  const used = Object.entries(packages)
    .map(([path, { dev = false, license = "" }]) => ({ path, dev, license, folder: join(root, path) }))
    .filter(({ path, dev, folder }) => path !== "" && !dev && existsSync(folder))
    .map(({ license, folder }) => {
      const { name, version } = readJson<PackageFile>(join(folder, "package.json"));
      return { title: `${name} ${version} (${license})`, license, text: ownLicenseText(folder) };
    });
  // It names no holder, and some packages leave it out.
  const apache = used.find(({ license, text }) => license === "Apache-2.0" && text !== "")?.text ?? "";
  const owners = new Map<string, Set<string>>();
  for (const { title, license, text } of used) {
    const shown = text || (license === "Apache-2.0" && apache) || license;
    owners.set(shown, (owners.get(shown) ?? new Set()).add(title));
  }
  const sections = [...owners].map(
    ([text, names]) => `<h2>${escapeHtml([...names].join(", "))}</h2>\n<pre>${escapeHtml(text)}</pre>`,
  );
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>License notes</title>
<style>
  body { margin: 16px; font: 16px/1.5 Roboto, "Segoe UI", "Helvetica Neue", Arial, sans-serif; color: #1d2129 }
  h2 { margin: 32px 0 8px; font-size: 16px; font-weight: 500; overflow-wrap: anywhere }
  pre { margin: 0; font-size: 13px; white-space: pre-wrap; overflow-wrap: anywhere }
</style>
<p>This program contains the following libraries.</p>
${sections.join("\n")}
</html>
`;
}

const fileName = "dist/license.html";
/** Puts that document beside the program. */
export function licenses(): Plugin {
  let root = "";
  return {
    name: "licenses",
    configResolved: (config) => void (root = config.root),
    configureServer({ middlewares }) {
      middlewares.use(`/${fileName}`, (_, response) => {
        response.setHeader("Content-Type", "text/html; charset=utf-8");
        response.end(licensesDocument(root));
      });
    },
    generateBundle() {
      this.emitFile({ type: "asset", fileName, source: licensesDocument(root) });
    },
  };
}
