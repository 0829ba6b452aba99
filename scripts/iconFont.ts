import { readFileSync } from "node:fs";
import subsetFont from "subset-font";
import { runnerImport } from "vite";
import type { Plugin } from "vite";

const wholeFont = "node_modules/material-icons/iconfont/material-icons.woff2";

/**
 * Puts the program's own icons into its sheet: the whole font is larger than all else that the first screen needs. The
 * browser still fetches it for a character that isn't among them, such as an alert may have.
 */
export function iconFont(): Plugin {
  return {
    name: "icon-font",
    apply: "build",
    enforce: "pre",
    transform: {
      filter: { id: /\/src\/ui\/styles\.css$/ },
      async handler(sheet) {
        const { module } = await runnerImport<typeof import("../src/ui/icons.ts")>("./src/ui/icons.ts");
        const characters = Object.values(module).flatMap((icon) =>
          typeof icon === "object" && icon.kind === "CodePoint" ? icon.value : [],
        );
        const font = await subsetFont(readFileSync(wholeFont), characters.join(""), { targetFormat: "woff2" });
        const range = characters.map((character) => `U+${character.codePointAt(0)!.toString(16)}`);
        return `${sheet}
@font-face {
  font-family: "Material Icons";
  src: url("data:font/woff2;base64,${font.toString("base64")}") format("woff2");
  unicode-range: ${range.join(", ")};
}`;
      },
    },
  };
}
