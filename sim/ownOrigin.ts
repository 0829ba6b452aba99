import type { IncomingHttpHeaders } from "node:http";
import { isIP } from "node:net";

const isOwnName = (hostname: string): boolean =>
  /(^|\.)localhost$/.test(hostname) || isIP(hostname.replace(/^\[|\]$/g, "")) > 0;

/**
 * Whether a page of this server asks. Other sites could use its connections into the local network, also under a name
 * of theirs that leads here: only "localhost" and plain addresses count.
 */
export function isOwnOrigin({ origin, host }: IncomingHttpHeaders): boolean {
  if (origin === undefined || !URL.canParse(origin)) return false;
  const page = new URL(origin);
  return page.host === host && isOwnName(page.hostname);
}
