import { expect, test } from "vitest";
import { escapeHtml } from "./escapeHtml.ts";

test("markup in a text is escaped", () => {
  expect(escapeHtml(`<a title="x" id='y'>&amp;`)).toBe("&lt;a title=&quot;x&quot; id=&#39;y&#39;&gt;&amp;amp;");
});
