import type { HostLink } from "./link.ts";

/** The phone's native side around the page: whether the app is in front, and the sound it plays. */
export interface PhoneApp {
  readonly toBackground: () => void;
  readonly toForeground: () => void;
  readonly play: (soundName: string, isLooped: boolean) => Promise<unknown>;
  readonly silence: () => void;
  readonly fetch: (url: unknown, options: unknown) => Promise<unknown>;
}

/** The page may begin to listen when the bridge has long been ready, and hears of it all the same. */
function announceReady(): void {
  let isReady = false;
  const listen = document.addEventListener.bind(document);
  document.addEventListener = (...args: Parameters<typeof document.addEventListener>) => {
    const [type, listener] = args;
    listen(...args);
    if (type !== "deviceready" || !isReady) return;
    setTimeout(() => {
      const event = new Event(type);
      if (typeof listener === "function") listener.call(document, event);
      else listener.handleEvent(event);
    });
  };
  window.addEventListener("load", () => {
    setTimeout(() => {
      isReady = true;
      document.dispatchEvent(new Event("deviceready"));
    }, 100);
  });
}

export function startPhoneApp(link: HostLink, ask: (path: string, body: unknown) => Promise<unknown>): PhoneApp {
  let isInFront = true;
  let sound: HTMLAudioElement | undefined;
  const turn = (toFront: boolean): void => {
    if (toFront === isInFront) return;
    isInFront = toFront;
    document.dispatchEvent(new Event(toFront ? "resume" : "pause"));
    link.report("Phone", `The app is ${toFront ? "in front again" : "in the background"}`);
  };
  announceReady();
  link.on("Button", ({ button }) => {
    if (button === "backbutton") document.dispatchEvent(new Event(button));
    else turn(button === "resume");
  });
  const silence = (): void => {
    sound?.pause();
    sound = undefined;
  };
  return {
    toBackground: () => turn(false),
    toForeground: () => turn(true),
    play(soundName, isLooped) {
      silence();
      const mine = (sound = new Audio(`dist/${soundName}.wav`));
      mine.loop = isLooped;
      return mine.play().catch((error: unknown) => {
        if (sound === mine) throw error; // the real plugin minds no stop while the sound is loading
      });
    },
    silence,
    fetch: (url, options) => ask("fetch", { url, ...(options as object) }),
  };
}
