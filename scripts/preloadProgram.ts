import type { HtmlTagDescriptor, Plugin } from "vite";

/** Has the browser fetch the program beside the small script that starts it, not after it. */
export function preloadProgram(): Plugin {
  return {
    name: "preload-program",
    apply: "build",
    transformIndexHtml: {
      order: "post",
      handler(html, { bundle = {} }) {
        const chunks = Object.values(bundle).filter((file) => file.type === "chunk");
        const program = chunks.find(({ moduleIds }) =>
          moduleIds.some((id) => id.endsWith("/src/shell/programEntry.ts")),
        )!;
        const link = (href: string, attrs: HtmlTagDescriptor["attrs"]): HtmlTagDescriptor => ({
          tag: "link",
          attrs: { ...attrs, crossorigin: true, href: `./${href}` },
          injectTo: "head",
        });
        const scripts = [program.fileName, ...program.imports].filter((fileName) => !html.includes(fileName));
        const sheets = [...(program.viteMetadata?.importedCss ?? [])];
        return [
          ...scripts.map((fileName) => link(fileName, { rel: "modulepreload" })),
          ...sheets.map((fileName) => link(fileName, { rel: "preload", as: "style" })),
        ];
      },
    },
  };
}
