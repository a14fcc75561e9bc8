// What the shell and a service start the core with.

import { LocalCore } from "./core.ts";
import type { CoreConfig } from "./core-base.ts";
import { isDamage } from "./store/store.ts";

export { initLogging, writeLog } from "./log.ts";

export async function createCore(config: CoreConfig): Promise<LocalCore> {
  const core = openCore(config);
  // The thread ends, and the core that takes this one's place repairs the store.
  core.store.onDamage = (error) => {
    setImmediate(() => {
      throw error;
    });
  };
  return core;
}

function openCore(config: CoreConfig): LocalCore {
  try {
    return new LocalCore(config);
  } catch (error) {
    if (!isDamage(error)) throw error;
    // It is noted by now, and repaired before the store opens again.
    return new LocalCore(config);
  }
}
