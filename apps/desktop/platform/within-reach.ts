import type { Rect } from "./host.ts";

/** So much of a window must be on a display for a person to get hold of it. */
const LEAST_WIDTH = 120;
const LEAST_HEIGHT = 80;

export function isWithinReach(window: Rect, display: Rect): boolean {
  const shared = (start: number, size: number, otherStart: number, otherSize: number) =>
    Math.min(start + size, otherStart + otherSize) - Math.max(start, otherStart);
  return (
    shared(window.x, window.width, display.x, display.width) >= LEAST_WIDTH &&
    shared(window.y, window.height, display.y, display.height) >= LEAST_HEIGHT
  );
}
