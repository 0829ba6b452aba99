/** The page's own sheet, which the browser asks for only once: where that failed, everything would stand there bare. */
export const loadPageSheet = (): Promise<void> =>
  new Promise((resolve, reject) => {
    const isThere = getComputedStyle(document.documentElement).getPropertyValue("--touch") !== "";
    const link = document.querySelector("link[rel=stylesheet]");
    if (isThere || !link) return resolve();
    const next = link.cloneNode() as HTMLLinkElement;
    next.addEventListener("load", () => resolve());
    next.addEventListener("error", () => reject(new Error(`No sheet from ${next.href}`)));
    link.replaceWith(next);
  });
