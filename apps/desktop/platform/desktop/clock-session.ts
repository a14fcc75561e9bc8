import type { Off } from "../host.ts";

/** What happens to the person's session as a whole. */
export interface SessionEvents {
  onSuspend(callback: () => void): Off;
  onResume(callback: () => void): Off;
  onLock(callback: () => void): Off;
  onUnlock(callback: () => void): Off;
}

const TICK = 10_000;

/** Where nobody tells of sleep, a tick that comes much too late does. */
export function clockSession(): SessionEvents {
  const never = () => () => undefined;
  return {
    onSuspend: never,
    onLock: never,
    onUnlock: never,
    onResume(callback) {
      let last = Date.now();
      const timer = setInterval(() => {
        const now = Date.now();
        if (now - last > 3 * TICK) callback();
        last = now;
      }, TICK).unref();
      return () => clearInterval(timer);
    },
  };
}
