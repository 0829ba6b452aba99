/** A line for developers, on the console. */
export const debugLog = (text: string): void => console.log(`[DEBUG] ${text}`);
