// Where the text behind a tab goes. Lengths are in the caller's unit, from the start of
// the text.

export interface TabStop {
  readonly pos: number;
  readonly algn: "l" | "ctr" | "r" | "dec";
}

/** The nearest stop behind the pen, else the next line of the default grid. */
export function nextTextBodyTabStop(
  tabStops: readonly TabStop[],
  pen: number,
  defaultTabSize: number,
): TabStop | undefined {
  let next: TabStop | undefined;
  for (const stop of tabStops) {
    if (stop.pos > pen && (!next || stop.pos < next.pos)) next = stop;
  }
  if (next) return next;
  if (!(defaultTabSize > 0)) return undefined;
  return { pos: (Math.floor(pen / defaultTabSize) + 1) * defaultTabSize, algn: "l" };
}

/** How much of the text behind a tab stands before its stop. Decimal stops align its end. */
export function alignmentFactor({ algn }: TabStop): number {
  if (algn === "ctr") return 0.5;
  return algn === "l" ? 0 : 1;
}

export interface MeasuredSegment {
  readonly isTab: boolean;
  readonly width: number;
}

/** The widths, with each tab's replaced by how far it takes the pen. */
export function resolveTabAdvances(
  segments: readonly MeasuredSegment[],
  tabStops: readonly TabStop[],
  startPen: number,
  rightLimit: number,
  unstoppedAdvance: number,
  defaultTabSize: number,
): number[] {
  let pen = startPen;
  return segments.map(({ isTab, width }, index) => {
    let advance = width;
    if (isTab) {
      const stop = nextTextBodyTabStop(tabStops, pen, defaultTabSize);
      const following = stop ? widthUpToTab(segments, index + 1) : 0;
      advance = stop ? tabAdvance(stop, pen, following, rightLimit) : unstoppedAdvance;
    }
    pen += advance;
    return advance;
  });
}

export function tabAdvance(
  stop: TabStop,
  pen: number,
  following: number,
  rightLimit = Number.POSITIVE_INFINITY,
): number {
  const aligned = stop.pos - following * alignmentFactor(stop);
  return Math.max(pen, Math.min(aligned, rightLimit - following)) - pen;
}

function widthUpToTab(segments: readonly MeasuredSegment[], from: number): number {
  let width = 0;
  for (let index = from; index < segments.length && !segments[index]!.isTab; index++) {
    width += segments[index]!.width;
  }
  return width;
}
