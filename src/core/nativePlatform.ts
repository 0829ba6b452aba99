/** Whether the page runs in one of the phone apps; false when its configuration can't be read. */
export function isNativeMobilePlatform(): boolean {
  const { config } = globalThis as { readonly config?: { readonly platform?: unknown } | null };
  return config?.platform === "Android" || config?.platform === "IOS";
}
