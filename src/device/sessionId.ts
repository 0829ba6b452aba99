import { generateUUID } from "../core/uuid.ts";

const key = "_sessionId";

/** The identifier kept by this tab before a reload. It is removed at once, or a copied tab would take it over. */
function takeKept(): string | undefined {
  try {
    const kept = sessionStorage.getItem(key) ?? undefined;
    sessionStorage.removeItem(key);
    return kept;
  } catch {
    return undefined; // the browser blocks the page's storage
  }
}

/** Ties together the console log, crash reports and backend requests of a tab, also across reloads. */
export const sessionId: string = takeKept() ?? generateUUID();

(globalThis as { sessionId?: string }).sessionId = sessionId;
if (typeof window !== "undefined") {
  window.addEventListener("beforeunload", () => {
    try {
      sessionStorage.setItem(key, sessionId);
    } catch {
      // Blocked or full: the reloaded page gets an identifier of its own.
    }
  });
}
