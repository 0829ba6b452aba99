/** How tests start the machine's own Chromium, which `npm test` finds; the flags keep it from calling outside hosts. */
export const launchOptions = {
  executablePath: process.env["CHROMIUM"]!,
  args: ["--disable-quic", "--disable-background-networking", "--disable-component-update", "--disable-sync"],
};
