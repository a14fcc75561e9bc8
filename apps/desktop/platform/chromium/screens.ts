// The displays, as far as windows are concerned. Only a window can ask for them.

import type { Rect } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";

/** Some window managers put a window's title bar above the place that it is given. */
const TITLE_BAR = 40;

/** Their frames reach below a window, too. */
const LOWER_EDGE = 8;

/** Under Wayland nobody is told how much of a screen goes to panels, and to the frames of windows. */
const UNTOLD = 96;

/** So much of a window below shows its title. */
const STEP = 32;

/** So much of a window must be on a display for a person to get hold of it. */
const LEAST_WIDTH = 120;
const LEAST_HEIGHT = 80;

export type Size = Pick<Rect, "width" | "height">;

export class Screens {
  workAreas: readonly Rect[] | undefined;
  /** Where the window is that had the focus last. Others come up on the same screen. */
  lastInUse: () => Rect | undefined = () => undefined;
  #pixelRatio = 1;

  /** A browser without a display makes one up, which is small. */
  readonly #headless: boolean;

  constructor(headless: boolean) {
    this.#headless = headless;
  }

  async ask(session: DevToolsSession): Promise<void> {
    if (this.#headless) return;
    const answer = await session.call("Emulation.getScreenInfos").catch(() => undefined);
    this.#pixelRatio = answer?.screenInfos[0]?.devicePixelRatio ?? 1;
    this.workAreas = answer?.screenInfos.map((screen) => ({
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight - (process.env.WAYLAND_DISPLAY ? UNTOLD : 0),
    }));
  }

  /** Another program's window counts as well, of which the desktop tells in pixels. */
  usedAt({ x, y, width, height }: Rect): void {
    const ratio = this.#pixelRatio;
    const place = { x: x / ratio, y: y / ratio, width: width / ratio, height: height / ratio };
    this.lastInUse = () => place;
  }

  holds(window: Rect): boolean {
    return this.workAreas === undefined || this.#areaOf(window) !== undefined;
  }

  /** A window keeps its place unless it is too large, or no person could get hold of it there. */
  fitted(window: Rect): Rect {
    const areas = this.workAreas ?? [];
    if (areas.length === 0) return window;
    const area = this.#areaOf(window);
    const [top, bottom] = spanOf(areas.map(({ y, height }) => [y, height]));
    const [left, right] = spanOf(areas.map(({ x, width }) => [x, width]));
    const isTooLarge = window.width > right - left || window.height > bottom - top;
    return area && !isTooLarge && window.y > top - TITLE_BAR ? window : this.centered(window, area);
  }

  centered(window: Rect, area = this.#areaInUse()): Rect {
    const size = roomFor(window, area);
    if (!area) return { x: 0, y: 0, ...size };
    return {
      x: area.x + Math.round((area.width - size.width) / 2),
      y: area.y + Math.max(TITLE_BAR, Math.round((area.height - size.height) / 2)),
      ...size,
    };
  }

  /**
   * Wayland tells nobody where a new window stands: it may have been centred by the height that it
   * had at first, and grows downwards from there.
   */
  grown(window: Rect, firstHeight = window.height): Rect {
    const area = this.#areaInUse();
    if (!process.env.WAYLAND_DISPLAY || !area || window.height <= firstHeight) return window;
    return { ...window, height: Math.min(window.height, (area.height + firstHeight) >> 1) };
  }

  /** Exactly over another one a window would hide it: it steps aside while there is room. */
  beside(window: Rect, others: readonly Rect[]): Rect {
    let place = window;
    // Window managers may put a window a little beside the place that it is given.
    const isHidden = (other: Rect) =>
      (["x", "y", "width", "height"] as const).every(
        (at) => Math.abs(other[at] - place[at]) < STEP,
      );
    while (others.some(isHidden)) place = { ...place, x: place.x + STEP, y: place.y + STEP };
    const area = this.#areaOf(window) ?? window;
    const fits =
      place.x + place.width <= area.x + area.width &&
      place.y + place.height <= area.y + area.height;
    return fits ? place : window;
  }

  /** A window need not be larger than the screen that it is on. */
  least(size: Size, window: Rect): Size {
    return roomFor(size, this.#areaOf(window));
  }

  #areaInUse(): Rect | undefined {
    const last = this.lastInUse();
    return (last && this.#areaOf(last)) ?? this.workAreas?.[0];
  }

  /** The one with most of it, if a person could get hold of it there. */
  #areaOf(window: Rect): Rect | undefined {
    return this.workAreas
      ?.map((area) => ({ area, ...partOn(area, window) }))
      .filter(({ width, height }) => width >= LEAST_WIDTH && height >= LEAST_HEIGHT)
      .sort((one, other) => other.width * other.height - one.width * one.height)[0]?.area;
  }
}

function partOn(display: Rect, window: Rect): Size {
  const shared = (start: number, size: number, otherStart: number, otherSize: number) =>
    Math.min(start + size, otherStart + otherSize) - Math.max(start, otherStart);
  return {
    width: shared(window.x, window.width, display.x, display.width),
    height: shared(window.y, window.height, display.y, display.height),
  };
}

function roomFor({ width, height }: Size, area: Rect | undefined): Size {
  if (!area) return { width, height };
  const frame = process.env.WAYLAND_DISPLAY ? 0 : TITLE_BAR + LOWER_EDGE;
  const room = area.height - frame;
  return { width: Math.min(width, area.width), height: Math.min(height, room) };
}

function spanOf(ranges: readonly (readonly [start: number, size: number])[]) {
  const starts = ranges.map(([start]) => start);
  return [Math.min(...starts), Math.max(...ranges.map(([start, size]) => start + size))] as const;
}
