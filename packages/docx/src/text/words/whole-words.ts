// Whether a segment is one word that no line may end in.

import type { BreakRequest } from "../lines/line-records.ts";
import { visibleLength } from "../lines/line-widths.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { breakableEastAsianText } from "../shaping/text-classes.ts";

/**
 * Accepts a text segment only when it passes the tests below in turn: its kind and direction, what
 * is joined to it, and the places inside it where a line may end. A single failed test is enough
 * for false, and a true result narrows the type for the caller.
 */
export function isWholeWordSegment(
  segment: MeasuredSegment,
  next: MeasuredSegment | undefined,
  { baseRtl, characterGrid }: Pick<BreakRequest, "baseRtl" | "characterGrid">,
): segment is TextSegment {
  if (segment.kind !== "text" || characterGrid?.type === "snapToChars") return false;
  const { text, style, explicitBreaks } = segment;
  if (Boolean(style.rtl) !== baseRtl || text === "" || /^\s/u.test(text)) return false;
  // A next segment that is joined to this one carries the word on, so this one is not the whole of
  // it.
  if (next?.kind === "text" && next.joinPrev) return false;
  const isOwnKind =
    segment.fitText || segment.rubyGroup || style.tateChuYoko || segment.hardJoinPrev;
  const hasBreaks =
    segment.noBreakRanges?.length ||
    segment.seaBreaks ||
    segment.optionalHyphen ||
    segment.optionalHyphenBreaks?.length;
  if (isOwnKind || hasBreaks || breakableEastAsianText(text)) return false;
  const end = visibleLength(text);
  // Only breaks before the visible end count: with an end of 4, an offset of 4 or 5 leaves the
  // word whole, and an offset of 2 does not.
  return !explicitBreaks?.some((offset) => offset < end);
}
