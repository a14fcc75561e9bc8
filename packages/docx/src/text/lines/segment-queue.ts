// The segments that wait for their line. What does not fit is cut and put back in front;
// a cursor taken before stays good, so that a line can be begun again from it.

import type {
  MeasuredSegment,
  RubyGroup,
  SourceBoundary,
  TextSegment,
} from "../segments/segment-records.ts";
import { sliceSegment } from "../segments/slice-segment.ts";

/** A place in the queue. It stays good while the queue moves on. */
export interface QueueCursor {
  readonly index: number;
  readonly front?: QueuedSegment;
}
interface QueuedSegment {
  readonly segment: MeasuredSegment;
  readonly next?: QueuedSegment;
}

export class SegmentQueue implements Iterable<MeasuredSegment> {
  cursor: QueueCursor = { index: 0 };
  readonly #segments: readonly MeasuredSegment[];

  constructor(segments: readonly MeasuredSegment[]) {
    this.#segments = segments;
  }

  get isEmpty(): boolean {
    return !this.cursor.front && this.cursor.index >= this.#segments.length;
  }

  peek(): MeasuredSegment | undefined {
    return this.cursor.front?.segment ?? this.#segments[this.cursor.index];
  }

  shift(): MeasuredSegment | undefined {
    const { index, front } = this.cursor;
    const segment = this.peek();
    if (front) this.cursor = { index, front: front.next };
    else if (segment) this.cursor = { index: index + 1 };
    return segment;
  }

  unshift(segment: MeasuredSegment): void {
    this.cursor = this.cursorWith(segment);
  }

  /** The cursor that there would be if the segment were put back in front. */
  cursorWith(segment: MeasuredSegment): QueueCursor {
    const { index, front } = this.cursor;
    return { index, front: { segment, next: front } };
  }

  *[Symbol.iterator](): Iterator<MeasuredSegment> {
    const { index, front } = this.cursor;
    for (let node = front; node; node = node.next) yield node.segment;
    for (let at = index; at < this.#segments.length; at++) yield this.#segments[at]!;
  }
}

/**
 * Readies the segments from the boundary on. They are written to: what an earlier pass
 * left on them must be gone.
 */
export function seedSegmentQueue(
  segments: readonly MeasuredSegment[],
  boundary: SourceBoundary | undefined,
): readonly MeasuredSegment[] {
  segments.forEach((segment, segIndex) => {
    segment.src = { segIndex, charOffset: 0 };
  });
  const rest = boundary ? segmentsFrom(segments, boundary) : segments;
  markFinalIdeographicSpaces(rest);
  if (rest.some((segment) => segment.kind === "text" && segment.rubyGroup)) groupPlacedUnits(rest);
  return rest;
}

function segmentsFrom(
  segments: readonly MeasuredSegment[],
  { segIndex, charOffset }: SourceBoundary,
): readonly MeasuredSegment[] {
  if (charOffset === 0) return segments.slice(segIndex);
  const first = segments[segIndex];
  const after = segments.slice(segIndex + 1);
  // A field may have become shorter than it was on the page before.
  if (first?.kind !== "text" || charOffset >= first.text.length) return after;
  return [sliceSegment(first, charOffset, first.text.length), ...after];
}

/** Ideographic spaces at the end of a paragraph do not hang like those before them. */
function markFinalIdeographicSpaces(segments: readonly MeasuredSegment[]): void {
  const marked: TextSegment[] = [];
  let toEnd = 0;
  for (let at = segments.length - 1; at >= 0; at--) {
    const segment = segments[at]!;
    if (segment.kind !== "text" || !segment.text) break;
    if (segment.fitText || segment.style.tateChuYoko || segment.rubyGroup) {
      // A run keeps all of its spaces or none.
      while (marked.length > 0 && marked.at(-1)!.sourceRunIndex === segment.sourceRunIndex) {
        marked.pop()!.finalIdeographicSpaces = undefined;
      }
      break;
    }
    const own = segment.text.length - segment.text.replace(/\u3000+$/, "").length;
    if (own === 0) break;
    toEnd += own;
    segment.finalIdeographicSpaces = { own, toEnd, isStart: false };
    marked.push(segment);
    if (own < segment.text.length) break;
  }
  const first = marked.at(-1);
  if (first?.finalIdeographicSpaces) {
    first.finalIdeographicSpaces = { ...first.finalIdeographicSpaces, isStart: true };
  }
}

/** A text and its guide stand on one line, and so does all that a fitted region adds to it. */
function groupPlacedUnits(segments: readonly MeasuredSegment[]): void {
  const groups = new Map<RubyGroup, RubyGroup>();
  let unit: TextSegment[] = [];
  const closeUnit = () => {
    if (unit.some((member) => member.rubyGroup)) {
      const members = unit;
      members.forEach((member, index) => {
        member.placedUnit = members;
        member.placedUnitIndex = index;
      });
    }
    unit = [];
  };
  for (const segment of segments) {
    if (segment.kind !== "text") {
      closeUnit();
      continue;
    }
    segment.placedUnit = undefined;
    segment.placedUnitIndex = undefined;
    if (segment.rubyGroup) joinRubyGroup(segment, segment.rubyGroup, groups);
    const isJoined = unit.some(
      (member) =>
        (segment.rubyGroup && member.rubyGroup === segment.rubyGroup) ||
        (segment.fitText && member.fitText?.regionIndex === segment.fitText.regionIndex),
    );
    if (!isJoined) closeUnit();
    if (segment.rubyGroup || segment.fitText) unit.push(segment);
  }
  closeUnit();
}

/** A group holds the pieces of this pass, and their measures. */
function joinRubyGroup(
  segment: TextSegment,
  earlier: RubyGroup,
  groups: Map<RubyGroup, RubyGroup>,
): void {
  let group = groups.get(earlier);
  if (!group) {
    group = { ruby: earlier.ruby, pieces: [], baseRtl: earlier.baseRtl };
    groups.set(earlier, group);
  }
  segment.rubyGroup = group;
  segment.rubyPieceIndex = group.pieces.push(segment) - 1;
}
