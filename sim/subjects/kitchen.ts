import type { Subject } from "../subject.ts";

export const kitchen: Subject = {
  answers: {
    setKdsSettings({ displayConfig }, { world }) {
      world.kdsSettings.set(world.accountId, displayConfig);
    },
  },

  live: {
    KdsSettings({ world }, since) {
      const [changed] = world.kdsSettings.since(since);
      return since === undefined || changed ? { kdsSettings: changed } : undefined;
    },
  },
};
