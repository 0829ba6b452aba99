const allowed = new Set(["http:", "https:", "mailto:", "tel:"]);

/** Opens the address in a new window, or in this one when none opens. Addresses of other kinds do nothing. */
export function openUrl(address: string): void {
  if (!URL.canParse(address) || !allowed.has(new URL(address).protocol)) return;
  const opened = window.open(address);
  if (opened === null) window.location.href = address;
  else opened.opener = null;
}
