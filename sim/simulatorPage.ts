import { formatTimeHM, utcToLocalDateTime } from "../src/core/localDateTime.ts";
import type { UTCTime } from "../src/core/utcTime.ts";
import type { Reply } from "./subject.ts";
import type { World } from "./world.ts";

interface SimulatorPage {
  readonly title: string;
  readonly style: string;
  readonly script: string;
  /** Markup. */
  readonly body: string;
}
/** One of the simulator's own pages. */
export const simulatorPage = ({ title, style, script, body }: SimulatorPage): Reply => ({
  type: "text/html; charset=utf-8",
  body: `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="data:,">
<title>${title}</title>
<style>${style}</style>
${body}
<script>${script}</script>
</html>`,
});

/** Markup for the time of day in the restaurants. */
export function timeElement(world: World, time: UTCTime): string {
  const zone = world.restaurants.all()[0]!.timezone;
  return `<time>${formatTimeHM(utcToLocalDateTime(time, zone))}</time>`;
}
