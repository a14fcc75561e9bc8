// Where the units of a stack lie, and which of them a viewport needs. Positions count
// the places of the stack from 0; lengths are CSS pixels from the top of the stack.

export interface UnitRange {
  /** The first and the last position to mount; nothing when `end` is below `start`. */
  readonly start: number;
  readonly end: number;
  /** The position at the top of the viewport. */
  readonly topIndex: number;
  /** Of the whole stack, with its insets. */
  readonly totalHeight: number;
}

export interface VerticalPadding {
  readonly leading: number;
  readonly trailing: number;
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
const scrollRounding = 1;

/** The range of units that all have the same height. */
export function uniformUnitRange(
  count: number,
  unitHeight: number,
  gap: number,
  scrollTop: number,
  viewportHeight: number,
  overscan: number,
  { leading, trailing }: VerticalPadding,
): UnitRange {
  const pitch = Math.max(unitHeight + gap, 1);
  const indexAt = (offset: number) =>
    Math.max(0, Math.min(Math.floor((offset - leading) / pitch), count - 1));
  const content = count > 0 ? count * (unitHeight + gap) - gap : 0;
  return rangeOf(count, indexAt, scrollTop, viewportHeight, overscan, leading + content + trailing);
}

/** Units of different heights, one below the other. */
export interface ScrollGeometry {
  readonly offsets: readonly number[];
  readonly totalHeight: number;
}

export function computeScrollGeometry(
  heights: readonly number[],
  gap: number,
  { leading, trailing }: VerticalPadding,
): ScrollGeometry {
  const offsets: number[] = [];
  let next = leading;
  for (const height of heights) {
    offsets.push(next);
    next += height + gap;
  }
  return { offsets, totalHeight: next - (heights.length > 0 ? gap : 0) + trailing };
}

/** The last position whose top is not below the offset; 0 when there is none. */
export function positionAt({ offsets }: ScrollGeometry, offset: number): number {
  let low = 0;
  let high = offsets.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (offsets[middle]! <= offset) low = middle;
    else high = middle - 1;
  }
  return low;
}

export function visibleRangeOf(
  geometry: ScrollGeometry,
  scrollTop: number,
  viewportHeight: number,
  overscan: number,
): UnitRange {
  const indexAt = (offset: number) => positionAt(geometry, offset);
  const { offsets, totalHeight } = geometry;
  return rangeOf(offsets.length, indexAt, scrollTop, viewportHeight, overscan, totalHeight);
}

function rangeOf(
  count: number,
  indexAt: (offset: number) => number,
  scrollTop: number,
  viewportHeight: number,
  overscan: number,
  totalHeight: number,
): UnitRange {
  return {
    start: Math.max(0, indexAt(scrollTop) - overscan),
    end: Math.min(count - 1, indexAt(scrollTop + viewportHeight) + overscan),
    topIndex: indexAt(scrollTop + scrollRounding),
    totalHeight,
  };
}
