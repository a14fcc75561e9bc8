// Whether somebody has set the clock meanwhile: the computer also counts the time since its own
// start, whatever the clock says.

import { uptime } from "node:os";

export interface ClockMark {
  readonly shownMs: number;
  readonly sinceStartMs: number;
}

export const clockMark = (): ClockMark => ({
  shownMs: Date.now(),
  sinceStartMs: uptime() * 1000,
});

/**
 * By how much the clock was ahead at that mark, judged by the present one. It may have been more
 * where the computer was started anew since.
 */
export const wasAheadBy = (then: ClockMark, now = clockMark()): number =>
  then.shownMs + Math.max(0, now.sinceStartMs - then.sinceStartMs) - now.shownMs;
