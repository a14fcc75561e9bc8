// A word may lie in several segments, which are joined to each other. Before its first
// one is placed, the rest is looked at: up to where the word may be cut for the first
// time, or to its end.

import { defaultKinsokuRules } from "@orvane/core/text/kinsoku";
import type { Breaker } from "../lines/breaker-records.ts";
import { rtlWithoutVisiblePrefix, visibleLength } from "../lines/line-widths.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { firstCharacterEnd } from "../segments/slice-segment.ts";
import { breakableEastAsianText } from "../shaping/text-classes.ts";

export interface JoinedWordRequest {
  /** The width of the first segment, when it is known. */
  readonly width?: number;
  readonly trailingSpace?: number;
  /** Segments of the queue that were looked at already. */
  readonly skip?: number;
  /** "whole-leader" takes the first segment whole, and of the others what must follow. */
  readonly mode?: "prefix" | "whole-word" | "whole-leader";
}

export interface JoinedWordMeasure {
  readonly width: number;
  /** How much of the width are spaces at the end. */
  readonly trailingSpace: number;
  /** What stands behind the word; the segment that it ends in, when it ends inside. */
  readonly next?: MeasuredSegment;
  readonly pieces: readonly WordPiece[];
}
export interface WordPiece {
  readonly segment: TextSegment;
  readonly text: string;
}

export function measureJoinedWord(
  breaker: Breaker,
  segment: TextSegment,
  request: JoinedWordRequest = {},
): JoinedWordMeasure {
  const { measurer, state } = breaker;
  const { mode = "prefix", skip = 0 } = request;
  const [firstBreak] = segment.explicitBreaks ?? [];
  if (mode === "prefix" && firstBreak !== undefined) {
    return {
      width: measurer.advance(segment, 0, firstBreak) + (segment.leadingWordBoundaryPt ?? 0),
      trailingSpace: 0,
      next: segment,
      pieces: [{ segment, text: segment.text.slice(0, firstBreak) }],
    };
  }

  const pieces: WordPiece[] = [{ segment, text: segment.text }];
  let width = request.width ?? measurer.advance(segment);
  let trailingSpace = segment.fitText ? 0 : (request.trailingSpace ?? 0);
  let skipped = 0;
  for (const next of state.queue) {
    if (skipped++ < skip) continue;
    if (width > widestWord(breaker)) return { width, trailingSpace, next, pieces };
    if (next.kind !== "text" || !isPartOfWord(next, mode)) {
      return { width, trailingSpace, next, pieces };
    }
    const isWhole = next.rubyGroup !== undefined || next.style.tateChuYoko === true;
    const end = isWhole ? next.text.length : firstCut(next, mode);
    const text = next.text.slice(0, end);
    const added = measurer.advance(next, 0, end);
    const visible = isWhole || rtlWithoutVisiblePrefix(breaker) ? end : visibleLength(text);
    const isBlank = visible === 0 && end > 0;
    const space = visible === end ? 0 : added - (isBlank ? 0 : measurer.advance(next, 0, visible));
    pieces.push({ segment: next, text });
    width += added + autoSpaceLeading(next);
    trailingSpace = isBlank ? trailingSpace + space : space;
    if (end < next.text.length) return { width, trailingSpace, next, pieces };
  }
  return { width, trailingSpace, pieces };
}

/** How much wider a word is that no line can hold, nobody asks. */
export function widestWord({ request, state }: Breaker): number {
  if (request.widthPolicy !== "bounded") return Number.POSITIVE_INFINITY;
  return 2 * Math.max(request.maxWidth, state.lineMaxWidth);
}

function isPartOfWord(segment: TextSegment, mode: JoinedWordRequest["mode"]): boolean {
  if (segment.joinPrev) return true;
  const isAddress = segment.style.hyperlink?.kind === "external";
  return mode === "whole-word" && segment.explicitBreakBefore === true && !isAddress;
}

function firstCut(segment: TextSegment, mode: JoinedWordRequest["mode"]): number {
  const { text } = segment;
  if (segment.hardJoinPrev) return firstCharacterEnd(segment);
  if (segment.seaBreaks) return segment.seaBreaks[0] ?? text.length;
  const [firstBreak] = segment.explicitBreaks ?? [];
  if (mode !== "whole-word" && firstBreak !== undefined) return firstBreak;
  if (!breakableEastAsianText(text)) return text.length;
  let end = 0;
  for (const character of text) {
    if (!defaultKinsokuRules.lineStartForbidden.has(character.codePointAt(0)!)) break;
    end += character.length;
  }
  return end;
}

/** A Latin word behind East Asian text goes to the next line before it is cut. */
export function defersWordAfterClassChange({ state }: Breaker, segment: TextSegment): boolean {
  const previous = state.currentLine.at(-1);
  if (previous?.kind !== "text" || segment.style.hyperlink?.kind === "external") return false;
  const end = previous.text.slice(-2);
  if (!breakableEastAsianText(end)) return false;
  const lastCharacter = Array.from(end).at(-1)!;
  return breakableEastAsianText(lastCharacter) && !breakableEastAsianText(segment.text);
}
