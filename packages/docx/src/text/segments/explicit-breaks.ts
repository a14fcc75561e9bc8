// Places inside words where a line may end: behind the hyphens of compounds, and in the
// paths of web addresses. They are sought in the text of neighbouring segments as a
// whole, since a word may change its looks anywhere.

import { isLowSurrogate } from "@orvane/core/text/text-measures";
import { lineBreakClassOf } from "@orvane/core/text/unicode/character-properties";
import { capitalized } from "../runs/capitals.ts";
import type { ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { MergedRun } from "./run-merging.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";

/** Neighbouring segments of text, and where in the text each begins. */
interface Stretch {
  readonly segments: TextSegment[];
  readonly starts: number[];
  text: string;
}

/**
 * Protection comes first, since both later passes learn through protectedOffsets what
 * protectRanges left on the segments. The two checks for a hyphen or an external link only spare
 * most paragraphs the work of building stretches.
 */
export function findExplicitBreaks(
  runs: readonly MergedRun[],
  segments: readonly MeasuredSegment[],
): void {
  for (const { run, runIndex } of runs) {
    if (run.type === "text" && run.noBreakRanges?.length) protectRanges(run, runIndex, segments);
  }
  if (segments.some((segment) => segment.kind === "text" && segment.text.includes("-"))) {
    // A false would count as a key in stretchesOf, which leaves out only undefined.
    for (const stretch of stretchesOf(segments, (segment) => isPlain(segment) || undefined)) {
      breakAtHyphens(stretch);
    }
  }
  if (segments.some((segment) => segment.kind === "text" && addressOf(segment) !== undefined)) {
    for (const stretch of stretchesOf(segments, addressOf)) breakAddresses(stretch);
  }
}

/** Hyphens that hold their word together. */
function protectRanges(
  run: ParagraphTextRun,
  runIndex: number,
  segments: readonly MeasuredSegment[],
): void {
  // Ranges count the characters of the run as written, while segments hold its capitals, which may
  // be longer. Were "ß" shown as "SS", the offset behind "Maß" would move from 3 to 4.
  const toShown = (offset: number) => capitalized(run.text.slice(0, offset), run).length;
  const ranges = (run.noBreakRanges ?? []).map((range) => ({
    start: toShown(range.start),
    end: toShown(range.end),
  }));
  // Where the next segment begins in the shown text of the run. This holds only while the run's
  // segments come in order; one that is not text counts as a single character.
  let start = 0;
  for (const segment of segments) {
    if (segment.sourceRunIndex !== runIndex) continue;
    if (segment.kind !== "text") {
      start += 1;
      continue;
    }
    const from = start;
    const to = from + segment.text.length;
    // A range that touches the cut between two segments has to hold them together. With the range
    // 4 to 5 in "well-known", cut into "well-" and "known", the second begins at 5 and is joined.
    // At 0 there is nothing of this run to join to.
    if (from > 0 && ranges.some((range) => range.start === from || range.end === from)) {
      segment.joinPrev = true;
      segment.hardJoinPrev = true;
    }
    // Ranges that lie wholly in this segment are kept, counted from its own start.
    const own = ranges.filter((range) => range.start >= from && range.end <= to);
    if (own.length > 0) {
      segment.noBreakRanges = own.map((range) => ({
        start: range.start - from,
        end: range.end - from,
      }));
    }
    start = to;
  }
}

/**
 * Fit text, text with ruby and tate-chu-yoko get no breaks at hyphens, and they part the stretches
 * on either side of them.
 */
function isPlain({ style, fitText, rubyGroup }: TextSegment): boolean {
  return !addressOf({ style }) && !fitText && !rubyGroup && !style.tateChuYoko;
}

function addressOf({ style: { hyperlink } }: Pick<TextSegment, "style">): string | undefined {
  return hyperlink?.kind === "external" ? hyperlink.url : undefined;
}

/** Neighbours with one key; segments without a key belong to none. */
function stretchesOf(
  segments: readonly MeasuredSegment[],
  keyOf: (segment: TextSegment) => string | true | undefined,
): Stretch[] {
  const stretches: Stretch[] = [];
  let lastKey: string | true | undefined;
  for (const segment of segments) {
    const key = segment.kind === "text" ? keyOf(segment) : undefined;
    if (segment.kind === "text" && key !== undefined) {
      // A segment without a key resets lastKey, so text behind a tab starts anew even under the
      // same key.
      if (key !== lastKey) stretches.push({ segments: [], starts: [], text: "" });
      const stretch = stretches.at(-1)!;
      stretch.segments.push(segment);
      stretch.starts.push(stretch.text.length);
      stretch.text += segment.text;
    }
    lastKey = key;
  }
  return stretches;
}

/**
 * Offsets in the stretch where no line may end: the starts of hard-joined segments and both ends
 * of each protected range.
 */
function protectedOffsets({ segments, starts }: Stretch): Set<number> {
  const offsets = new Set<number>();
  for (const [index, { hardJoinPrev, noBreakRanges = [] }] of segments.entries()) {
    const from = starts[index]!;
    if (hardJoinPrev) offsets.add(from);
    for (const { start, end } of noBreakRanges) offsets.add(from + start).add(from + end);
  }
  return offsets;
}

/**
 * Sorts the place behind each hyphen into breaks or joins. A join matters only where a segment
 * happens to start there.
 */
function breakAtHyphens(stretch: Stretch): void {
  const { text, segments, starts } = stretch;
  const joined = new Set<number>();
  const breaks = new Set<number>();
  const kept = protectedOffsets(stretch);
  for (let at = text.indexOf("-"); at >= 0; at = text.indexOf("-", at + 1)) {
    let end = at + 1;
    while (end < text.length && isMark(text.codePointAt(end)!)) end += 1;
    if (end === text.length) break;
    // Marks may follow the hyphen, so a range that ends right behind it ends before the place of
    // the break. Both offsets are looked up.
    const isBreak = !kept.has(at + 1) && !kept.has(end) && isCompound(text, at, end);
    (isBreak ? breaks : joined).add(end);
  }
  distributeBreaks(stretch, breaks);
  for (const [index, start] of starts.entries()) {
    if (joined.has(start)) segments[index]!.joinPrev = true;
  }
}

/**
 * Nothing below U+0300 counts, although Unicode gives some control characters the class CM too.
 */
function isMark(codePoint: number): boolean {
  if (codePoint < 0x300) return false;
  const lineBreakClass = lineBreakClassOf(codePoint);
  return lineBreakClass === "CM" || lineBreakClass === "ZWJ";
}

const wordClasses: ReadonlySet<string> = new Set(["AL", "HL", "NU"]);

/** A hyphen between letters or digits, as in "well-known"; none before a number or an end. */
function isCompound(text: string, hyphen: number, end: number): boolean {
  // Steps back over marks and low surrogates to the start of the letter before the hyphen, so that
  // codePointAt reads a whole character.
  let last = hyphen - 1;
  while (last > 0 && (isMark(text.charCodeAt(last)) || isLowSurrogate(text.charCodeAt(last))))
    last -= 1;
  // A hyphen that opens the stretch has no word before it, and a zero-width joiner forbids a break
  // behind it.
  if (last < 0 || text[end - 1] === "\u200d") return false;
  const before = lineBreakClassOf(text.codePointAt(last)!);
  const after = lineBreakClassOf(text.codePointAt(end)!);
  // Hebrew writes the hyphen before words that cannot stand alone.
  if (before === "HL") return after === "HL";
  // A digit may follow: "A-4" gets a break, but " -4" gets none, as a space is no word class.
  return wordClasses.has(before) && wordClasses.has(after);
}

/**
 * The first group is the scheme and site, the second what follows from the first slash, question
 * mark or number sign. An address without the second does not match and gets no breaks.
 */
const address = /(?<!\S)([a-z][a-z\d+.-]*:\/\/[^\s/?#]*)([/?#]\S*)/gi;

function breakAddresses(stretch: Stretch): void {
  const kept = protectedOffsets(stretch);
  const breaks = new Set<number>();
  for (const { 1: site = "", 2: path = "", index } of stretch.text.matchAll(address)) {
    // The path's first slash stays with what follows, and no break is put at its very end. Behind
    // a site of 15 characters at offset 0, "/a-b/c" may break at 18 and 20.
    for (const { index: at } of path.matchAll(/(?<!^)\/(?!$)|[-?&](?!$)/g)) {
      const end = index + site.length + at + 1;
      if (!kept.has(end) && !isMark(stretch.text.codePointAt(end)!)) breaks.add(end);
    }
  }
  distributeBreaks(stretch, breaks);
}

/** The breaks are in the order of the text. */
function distributeBreaks({ segments, starts }: Stretch, breaks: ReadonlySet<number>): void {
  if (breaks.size === 0) return;
  // A set keeps the order of insertion, and both callers add offsets from left to right. The
  // cursor below only moves forward and would miss any that came out of order.
  const offsets = [...breaks];
  let next = 0;
  for (const [index, segment] of segments.entries()) {
    const start = starts[index]!;
    while (offsets[next]! < start) next += 1;
    const isBefore = offsets[next] === start;
    // A break on the seam undoes a soft join. Hard joins are not met here, as their offsets were
    // left out before.
    if (isBefore) {
      segment.joinPrev = undefined;
      segment.explicitBreakBefore = true;
    }
    const first = isBefore ? next + 1 : next;
    let end = first;
    while (offsets[end]! < start + segment.text.length) end += 1;
    // With "well-" and "known-to" the breaks are 5 and 11. The first goes before the second
    // segment, the other becomes 11 - 5 = 6 inside it.
    if (end > first)
      segment.explicitBreaks = offsets.slice(first, end).map((offset) => offset - start);
  }
}
