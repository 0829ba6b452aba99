/** What went wrong, as a text for people and logs, whatever was thrown. Hosts also fail with texts and plain data. */
export function errorText(error: unknown): string {
  if (typeof error === "string") return error;
  if (error instanceof Error) return error.message || error.name; // a full disk has a name, but no message
  return String(JSON.stringify(error));
}
