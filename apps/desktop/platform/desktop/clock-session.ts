/** What happens to the person's session as a whole. */
export interface SessionEvents {
  /** True as the machine falls asleep, false once it is awake again. */
  onSleep(tell: (isAsleep: boolean) => void): void;
  onLock(tell: (isLocked: boolean) => void): void;
}

const TICK = 10_000;

/** Where nobody tells of sleep, a tick that comes much too late does. */
export const clockSession: SessionEvents = {
  onSleep(tell) {
    let last = Date.now();
    setInterval(() => {
      const now = Date.now();
      if (now - last > 3 * TICK) tell(false);
      last = now;
    }, TICK).unref();
  },
  onLock: () => undefined,
};
