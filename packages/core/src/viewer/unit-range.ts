// Where the units of a stack lie, and which of them a viewport needs. Positions count
// the places of the stack from 0; lengths are CSS pixels from the top of the stack.

import type { ViewerLayoutMetrics } from "./layout-metrics.ts";
import type { ContentSize } from "./zoom-steps.ts";

export interface UnitRange {
  /** The first and the last position to mount; nothing when `end` is below `start`. */
  readonly start: number;
  readonly end: number;
  /** The position at the top of the viewport. */
  readonly topIndex: number;
}

/** What zooming and navigation ask about the stack. */
export interface UnitStack {
  count(): number;
  offset(position: number): number;
  height(position: number): number;
  /** The position at an offset; the nearest one outside the stack. */
  indexAt(offset: number): number;
  totalHeight(): number;
}

/** How much of a unit, from 0 to 1, lies above an offset in the stack. */
export function shareAbove(stack: UnitStack, position: number, offset: number): number {
  const height = stack.height(position);
  const share = height > 0 ? (offset - stack.offset(position)) / height : 0;
  return Math.min(Math.max(share, 0), 1);
}

/** Scrolled to a unit's top, browsers may stop a fraction of a pixel above it. */
const SCROLL_ROUNDING = 1;

export interface UnitColumnHooks {
  readonly metrics: Pick<ViewerLayoutMetrics, "gap" | "verticalPadding" | "dpr">;
  scale(): number;
}

/**
 * Units one below the other, each in its own size. Every length is a whole number of device
 * pixels: a canvas that is stretched by a part of one is blurred.
 */
export class UnitColumn implements UnitStack {
  readonly #hooks: UnitColumnHooks;
  #sizes: readonly ContentSize[] = [];
  /** The heights of all units before each one, and at the end of all, at zoom 1. */
  #above: readonly number[] = [0];
  #widest: ContentSize | undefined;

  constructor(hooks: UnitColumnHooks) {
    this.#hooks = hooks;
  }

  /** Sizes hold at zoom 1. */
  setSizes(sizes: readonly ContentSize[]): void {
    const above = [0];
    let widest: ContentSize | undefined;
    for (const size of sizes) {
      above.push(above.at(-1)! + size.contentHeight);
      if (!widest || size.contentWidth > widest.contentWidth) widest = size;
    }
    this.#sizes = sizes;
    this.#above = above;
    this.#widest = widest;
  }

  /** The size at zoom 1. */
  get first(): ContentSize | undefined {
    return this.#sizes[0];
  }

  /** The size at zoom 1. */
  get widest(): ContentSize | undefined {
    return this.#widest;
  }

  /** The size of the unit at an offset, at zoom 1. */
  sizeAt(offset: number): ContentSize | undefined {
    return this.#sizes[this.indexAt(offset)];
  }

  readonly count = (): number => this.#sizes.length;
  readonly width = (position: number): number =>
    this.#shown(this.#sizes[position]?.contentWidth ?? 0);
  readonly height = (position: number): number =>
    this.#shown(this.#sizes[position]?.contentHeight ?? 0);

  readonly offset = (position: number): number => {
    const { metrics, scale } = this.#hooks;
    const above = this.#above[Math.min(position, this.count())] ?? 0;
    const { leading } = metrics.verticalPadding();
    return this.#onDevicePixel(leading + position * metrics.gap() + above * scale());
  };

  readonly totalHeight = (): number => {
    const { metrics } = this.#hooks;
    const { leading, trailing } = metrics.verticalPadding();
    if (this.count() === 0) return leading + trailing;
    return this.offset(this.count()) - metrics.gap() + trailing;
  };

  /** The last position whose top is not below the offset; 0 when there is none. */
  readonly indexAt = (offset: number): number => {
    let low = 0;
    let high = Math.max(0, this.count() - 1);
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (this.offset(middle) <= offset) low = middle;
      else high = middle - 1;
    }
    return low;
  };

  rangeAt(scrollTop: number, viewportHeight: number, overscan: number): UnitRange {
    return {
      start: Math.max(0, this.indexAt(scrollTop) - overscan),
      end: Math.min(this.count() - 1, this.indexAt(scrollTop + viewportHeight) + overscan),
      topIndex: this.indexAt(scrollTop + SCROLL_ROUNDING),
    };
  }

  #shown(length: number): number {
    return this.#onDevicePixel(length * this.#hooks.scale());
  }

  #onDevicePixel(length: number): number {
    const dpr = this.#hooks.metrics.dpr();
    return Math.round(length * dpr) / dpr;
  }
}
