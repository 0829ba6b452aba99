/**
 * Keeps links to "#" from emptying the hash, which would lead to the initial screen. Installed once for the page.
 *
 * The link is looked for before any handler runs, because a handler may take it out of the page.
 */
export function guardDummyLinks(): void {
  const clicksOnDummies = new WeakSet<Event>();
  document.addEventListener(
    "click",
    (event) => {
      const link = event.target instanceof Element ? event.target.closest("a") : null;
      if (link?.getAttribute("href") === "#") clicksOnDummies.add(event);
    },
    { capture: true },
  );
  document.addEventListener("click", (event) => {
    if (!clicksOnDummies.has(event)) return;
    const target = event.target as Element;
    if (event.defaultPrevented) return console.debug("Router: click defaultPrevented", target);
    const place = `Current location: ${readable(window.location.hash)}, element: ${target.outerHTML}`;
    console.warn(`Router: Leftover href="#" link without preventDefault. ${place}`);
    event.preventDefault();
  });
}

function readable(hash: string): string {
  try {
    return decodeURIComponent(hash);
  } catch {
    return hash;
  }
}
