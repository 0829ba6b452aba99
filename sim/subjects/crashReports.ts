import { isObject } from "../../src/core/schema.ts";
import type { Json, JsonObject } from "../../src/core/schema.ts";
import { plainText } from "../plainText.ts";
import type { Subject } from "../subject.ts";
import { report } from "../world.ts";

interface Item {
  readonly header: JsonObject;
  readonly content: Buffer;
}
const parsed = (bytes: Buffer): JsonObject => {
  const json = JSON.parse(bytes.toString()) as Json;
  return isObject(json) ? json : {};
};

/** An envelope is lines of JSON: its header, then a header before each item, whose length may be given. */
function itemsOf(envelope: Buffer): readonly Item[] {
  const items: Item[] = [];
  const lineEnd = (from: number): number => {
    const at = envelope.indexOf("\n", from);
    return at < 0 ? envelope.length : at;
  };
  let at = lineEnd(0) + 1;
  while (at < envelope.length) {
    const headerEnd = lineEnd(at);
    const header = parsed(envelope.subarray(at, headerEnd));
    const start = headerEnd + 1;
    const length = header["length"];
    const end = typeof length === "number" ? start + length : lineEnd(start);
    items.push({ header, content: envelope.subarray(start, end) });
    at = end + 1;
  }
  return items;
}

function messageOf(event: JsonObject): string {
  const { message, exception } = event;
  if (typeof message === "string") return message;
  const errors = isObject(exception) && Array.isArray(exception["values"]) ? (exception["values"] as Json[]) : [];
  return errors
    .map((error) => (isObject(error) ? `${plainText(error["type"])}: ${plainText(error["value"])}` : ""))
    .join("\n");
}

/** Takes what the crash-report SDK sends; open the terminal with `?environment=staging`, else it sends nothing. */
export const crashReports: Subject = {
  pageScript: () =>
    'window.configOverride.crashReportsDsn ??= location.origin.replace("//", "//simulator@") + "/simulator/1";',
  routes: {
    "/simulator/api/": ({ body }, world) => {
      const items = itemsOf(body);
      const event = items.find(({ header }) => header["type"] === "event");
      if (event) {
        const content = parsed(event.content);
        const tags = Object.entries(isObject(content["tags"]) ? content["tags"] : {});
        const files = items.filter(({ header }) => header["type"] === "attachment");
        const texts = [
          messageOf(content),
          ...tags.map(([name, value]) => `${name}: ${plainText(value)}`),
          ...files.map((file) => `\n${plainText(file.header["filename"])}:\n${file.content.toString()}`),
        ];
        report(world, "Crash report", texts.join("\n"));
      }
      return { json: {} };
    },
  },
};
