import { hostGlobals } from "./hostGlobals.ts";
import { callNative, vekNative } from "./nativePlugin.ts";

type VibrationMode =
  | { readonly tag: "NoVibration" }
  /** Buzzes at once, and once more after the delay in milliseconds. */
  | { readonly tag: "RepeatWithDelay"; readonly delay: number }
  | { readonly tag: "VibrateImmediately" };
interface Sound {
  readonly soundName: string;
  readonly isLooped: boolean;
  readonly vibration: VibrationMode;
}

/** Plays one sound at a time until it ends, is stopped or the screen is touched. Neither operation ever fails. */
export interface SoundPlayer {
  readonly start: (sound: Sound) => void;
  /** Without a name it stops whatever plays. */
  readonly stop: (soundName?: string) => void;
}

const untilTouched = (soundName: string): Sound => ({
  soundName,
  isLooped: true,
  vibration: { tag: "RepeatWithDelay", delay: 1741 },
});
const incomingOrder = untilTouched("vek_bell");
const alert = untilTouched("vek_alert");
const kdsOrder: Sound = { soundName: "vek_kds_bell", isLooped: false, vibration: { tag: "NoVibration" } };

export const playIncomingOrderBell = (player: SoundPlayer): void => player.start(incomingOrder);
export const playAlertSound = (player: SoundPlayer): void => player.start(alert);
export const playKdsBell = (player: SoundPlayer): void => player.start(kdsOrder);
export const stopIncomingOrderBell = (player: SoundPlayer): void => player.stop(incomingOrder.soundName);
export const stopAllSounds = (player: SoundPlayer): void => player.stop();

/** The device's operations for these sounds. */
export const soundOperations = (player: SoundPlayer) => ({
  playAlert: () => playAlertSound(player),
  playIncomingOrder: () => playIncomingOrderBell(player),
  playKdsNewOrder: () => playKdsBell(player),
  stopNoise: () => stopAllSounds(player),
  stopIncomingOrder: () => stopIncomingOrderBell(player),
});

interface Vibrator {
  readonly vibrate: (mode: VibrationMode) => void;
  readonly stopVibrate: () => void;
}
function newVibrator(): Vibrator {
  if (typeof navigator.vibrate !== "function") {
    console.log("Vibration not supported in this browser");
    return { vibrate: () => {}, stopVibrate: () => {} };
  }
  const buzz = (): void => void navigator.vibrate(1000);
  return {
    vibrate(mode) {
      if (mode.tag === "NoVibration") return;
      buzz();
      if (mode.tag === "RepeatWithDelay") setTimeout(buzz, mode.delay); // also after a stop
    },
    stopVibrate: () => void navigator.vibrate([]),
  };
}

const tag = "[AudioNotification]";
const logStart = (name: string): void => console.log(`${tag} Starting web audio playback for sound ${name}`);
const logStop = (name: string | undefined): string => {
  const which = name === undefined ? "all sounds" : `sound ${name}`;
  console.log(`${tag} Stopping web audio playback for ${which}`);
  return which;
};

/** The phone app plays the sound; the page vibrates. */
function phonePlayer({ vibrate, stopVibrate }: Vibrator): SoundPlayer {
  /** What plays until it is stopped. A short sound meanwhile doesn't take its place, as it ends by itself. */
  let looped: { readonly name: string } | undefined;
  const play = async ({ soundName, isLooped }: Sound): Promise<unknown> =>
    vekNative()?.["playNotification"]?.({ soundName, isLooped }) ??
    callNative("VEK", "playNotification", [soundName, isLooped]);
  const silence = async (): Promise<unknown> =>
    vekNative()?.["stopNotification"]?.() ?? callNative("VEK", "stopNotification", []);
  return {
    start(sound) {
      const { soundName, isLooped, vibration } = sound;
      if (isLooped) looped = { name: soundName };
      vibrate(vibration);
      logStart(soundName);
      play(sound).then(
        () => console.log(`${tag} Succeeded starting web audio playback for sound ${soundName}`),
        (error: unknown) => console.error(`${tag} Failed starting web audio playback for sound ${soundName}`, error),
      );
    },
    stop(name) {
      if (name !== undefined && name !== looped?.name) return;
      const stopped = looped;
      const which = logStop(name);
      silence().then(
        () => {
          console.log(`${tag} Succeeded stopping web audio playback for ${which}`);
          if (looped !== stopped) return; // a new sound has started meanwhile
          looped = undefined;
          stopVibrate();
        },
        (error: unknown) => console.error(`${tag} Failed stopping web audio playback for ${which}`, error),
      );
    },
  };
}

/** One audio element at a time: while it is current, further sounds are dropped. Only a looped one takes the place of a short one. */
function browserPlayer({ vibrate, stopVibrate }: Vibrator): SoundPlayer {
  let current: { readonly audio: HTMLAudioElement; readonly name: string } | undefined;
  const forget = (audio: HTMLAudioElement): void => {
    stopVibrate();
    audio.currentTime = 0;
    current = undefined;
  };
  return {
    start({ soundName, isLooped, vibration }) {
      logStart(soundName);
      if (current !== undefined && (current.audio.loop || !isLooped)) return;
      current?.audio.pause();
      const audio = new Audio(`dist/${soundName}.wav`);
      audio.loop = isLooped;
      const mine = (current = { audio, name: soundName });
      audio.addEventListener("ended", () => {
        if (current !== mine) return;
        console.log(`${tag} Web audio playback has ended for sound ${soundName}`);
        forget(audio);
      });
      const play = (): void => {
        audio.play().catch((error: unknown) => {
          if (current !== mine) return; // a stop while the sound is loading is no error
          console.error(`${tag} Web audio playback has ended with error for sound ${soundName}`, error);
          // A refused one waits for the touch that allows it. One that couldn't be fetched would silence all others.
          if (error instanceof DOMException && error.name === "NotAllowedError") return;
          setTimeout(() => {
            if (current !== mine) return;
            audio.load();
            play();
          }, 2000);
        });
      };
      play();
      vibrate(vibration);
    },
    stop(name) {
      if (current === undefined || (name !== undefined && name !== current.name)) return;
      logStop(name);
      const { audio } = current;
      audio.pause();
      forget(audio);
    },
  };
}

/** The bell rings in each of the device's windows, and staff touch the one that they see. Returns what tells the others. */
function stopWithOtherWindows(player: SoundPlayer): () => void {
  try {
    const touches = new BroadcastChannel("touches");
    touches.addEventListener("message", () => {
      if (!document.hidden) return; // somebody else may be looking at this one
      for (const { soundName } of [incomingOrder, alert]) player.stop(soundName);
    });
    return () => touches.postMessage(undefined);
  } catch {
    return () => {}; // a browser that gives the page no storage may refuse this, too
  }
}

/** The page's one player. */
export function newSoundPlayer(): SoundPlayer {
  const isPhone = hostGlobals.phoneBridge !== undefined;
  const player = (isPhone ? phonePlayer : browserPlayer)(newVibrator());
  const tellOthers = isPhone ? undefined : stopWithOtherWindows(player);
  function stop(): void {
    player.stop();
    tellOthers?.();
  }
  // In the capturing phase: a button that starts a sound is touched first and heard afterwards.
  for (const touch of ["touchstart", "click"]) document.addEventListener(touch, stop, { capture: true });
  return player;
}
