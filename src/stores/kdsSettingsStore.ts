import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { defaultDisplaySettings } from "../model/kitchen/displayConfig.ts";
import type { DisplayConfig } from "../model/kitchen/displayConfig.ts";
import { KdsSettingsUpdate } from "../model/liveData.ts";
import { liveStore } from "./liveStore.ts";
import type { LiveSource, LiveStore } from "./liveStore.ts";

export interface KdsSettingsStore extends LiveStore {
  /** What the kitchen display shows. */
  readonly displayConfigD: Dynamic<DisplayConfig>;
  /** Whether the backend has told its settings. Before that, `displayConfigD` must not be saved: it chooses no dishes. */
  readonly initialized: Dynamic<boolean>;
}

const noConfig: DisplayConfig = {
  additionalProducts: undefined,
  displaySettings: undefined,
  includedCategories: undefined,
  includedProducts: undefined,
  otherProducts: [],
  products: [],
};
const startConfig: DisplayConfig = { ...noConfig, displaySettings: defaultDisplaySettings };

/** For staff without a kitchen display. */
export const defaultKdsSettingsStore: KdsSettingsStore = {
  displayConfigD: constDyn(noConfig),
  initialized: constDyn(false),
  syncNow: async () => {},
  mErrorD: constDyn(undefined),
};

export function newKdsSettingsStore(source: LiveSource): KdsSettingsStore {
  const settings = newRootDynamic({ config: startConfig, initialized: false });
  const live = liveStore({
    ...source,
    kind: "KdsSettings",
    value: KdsSettingsUpdate,
    take: ({ kdsSettings }) => settings.modify(({ config }) => ({ config: kdsSettings ?? config, initialized: true })),
  });
  return {
    ...live,
    displayConfigD: settings.dynamic.map(({ config }) => config),
    initialized: settings.dynamic.map(({ initialized }) => initialized),
  };
}
