import { hostTimer } from "../core/timer.ts";

/** The bundler asks for a screen's sheet only once: where the network was away then, the screen would stay without it. */
function askAgain({ target }: Event): void {
  if (!(target instanceof HTMLLinkElement) || target.rel !== "stylesheet") return;
  const tries = Number(target.dataset["tries"] ?? 0) + 1;
  const next = target.cloneNode() as HTMLLinkElement;
  next.dataset["tries"] = `${tries}`;
  hostTimer.setTimeout(Math.min(250 * 2 ** tries, 60_000), () => target.replaceWith(next));
}
// Such an event only passes here on its way down.
window.addEventListener("error", askAgain, true);
