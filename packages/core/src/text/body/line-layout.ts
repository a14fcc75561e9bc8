// Breaks a paragraph of a text body into lines. The caller says how wide texts are, in
// a unit of its own; what comes back is the content and the width of each line, not
// where it stands.

import { defaultKinsokuRules, kinsokuBreakAdjust } from "../kinsoku.ts";
import { findBreakOpportunities } from "./break-opportunities.ts";
import { NonMonotoneFitting } from "./non-monotone-fitting.ts";
import { cutIntoGroups, type Piece, type PieceGroup, type TextBodyRun } from "./pieces.ts";
import { type LineSegment, type MeasureOptions, PieceMeasure } from "./segment-measure.ts";
import { nextTextBodyTabStop, type TabStop } from "./tab-stops.ts";

export interface LineLayoutOptions<Style> {
  /** Not finite: lines end at hard breaks only. */
  readonly maxWidth: number;
  readonly firstLineIndent?: number | undefined;
  readonly measureText: (text: string, style: Style) => number;
  /** Whether two styles may share a segment; identity when absent. */
  readonly sameStyle?: ((left: Style, right: Style) => boolean) | undefined;
  readonly boundaryAdvance?: ((before: Style, after: Style) => number) | undefined;
  readonly tabStops?: readonly TabStop[] | undefined;
  readonly defaultTabSize?: number | undefined;
  readonly zeroAdvanceForUnstoppedTab?: boolean | undefined;
  readonly tabStartPen?: ((lineIndex: number) => number) | undefined;
  /** A line that holds nothing but a tab to a left stop ends there. */
  readonly loneTabAtLeftStop?: boolean | undefined;
  /** Text may become narrower as it grows, as with negative letter spacing. */
  readonly nonMonotoneMeasure?: boolean | undefined;
  readonly eastAsianLineBreak?: boolean | undefined;
  /** Spaces of such a style stay at the end of the text, where others are left out. */
  readonly showsSpaces?: ((style: Style) => boolean) | undefined;
  /** A word that is too long for its line is not broken. */
  readonly keepsWords?: boolean | undefined;
  /** Whether the line rules of East Asian text see two pieces of different runs as one text. */
  readonly kinsokuAcrossRuns?:
    | ((styleA: Style, styleB: Style, textA: string, textB: string) => boolean)
    | undefined;
}

export interface TextBodyLine<Style, Payload> {
  readonly segments: LineSegment<Style, Payload>[];
  readonly width: number;
  endsWithBreak?: boolean;
  /** Spaces between this line and the next are left out. */
  endsAtSpace?: boolean;
  /** Only an empty line has it: the run whose line feed began the line. */
  lineFeedRun?: number;
  endBreakRun?: number;
  /** Text runs of which nothing is to be seen, on the line where they would stand. */
  hiddenRuns?: number[];
}

export function layoutTextLines<Style, Payload = never>(
  runs: readonly TextBodyRun<Style, Payload>[],
  options: LineLayoutOptions<Style>,
): TextBodyLine<Style, Payload>[] {
  const { firstLineIndent = 0, tabStartPen } = options;
  const measure: MeasureOptions<Style> = {
    measureText: options.measureText,
    sameStyle: options.sameStyle ?? Object.is,
    boundaryAdvance: options.boundaryAdvance,
    tabStops: options.tabStops,
    defaultTabSize: options.defaultTabSize ?? 0,
    zeroAdvanceForUnstoppedTab: options.zeroAdvanceForUnstoppedTab ?? false,
    startPen: tabStartPen ?? ((lineIndex) => (lineIndex === 0 ? firstLineIndent : 0)),
  };
  const groups = cutIntoGroups(runs);
  const lines: TextBodyLine<Style, Payload>[] = [];
  const laidOut: LaidOutGroup<Style, Payload>[] = [];
  const shownRuns = new Set<number>();
  groups.forEach((group, index) => {
    const isLast = index === groups.length - 1;
    const { pieces } = group;
    while (isLast && isSpace(pieces.at(-1)) && !showsPiece(pieces.at(-1)!, options)) pieces.pop();
    const starts: number[] = [];
    laidOut.push({ group, firstLine: lines.length, starts });
    if (pieces.length === 0) {
      const { lineFeedRun } = group;
      lines.push({ segments: [], width: 0, ...(lineFeedRun !== undefined && { lineFeedRun }) });
    } else {
      const fitting = new GroupFitting(pieces, options, measure);
      for (let start = 0; start < pieces.length; ) {
        const end = fitting.lineEnd(start, lines.length);
        lines.push(fitting.measure.build(start, end, lines.length));
        for (let at = start; at < end; at++) shownRuns.add(pieces[at]!.run);
        starts.push(start);
        start = end;
        if (isSpace(pieces[start])) lines.at(-1)!.endsAtSpace = true;
        while (isSpace(pieces[start])) start += 1;
      }
    }
    const lastLine = lines.at(-1)!;
    if (!isLast) lastLine.endsWithBreak = true;
    if (group.endBreakRun !== undefined) lastLine.endBreakRun = group.endBreakRun;
  });
  noteHiddenRuns(laidOut, shownRuns, lines);
  return lines;
}

function isSpace<Style, Payload>(piece: Piece<Style, Payload> | undefined): boolean {
  return piece?.kind === "text" && piece.isSpace;
}

function showsPiece<Style, Payload>(
  piece: Piece<Style, Payload>,
  { showsSpaces }: LineLayoutOptions<Style>,
): boolean {
  return piece.kind === "text" && (showsSpaces?.(piece.style) ?? false);
}

/** Finds the ends of a group's lines. What it needs of the whole group it makes once. */
class GroupFitting<Style, Payload> {
  readonly measure: PieceMeasure<Style, Payload>;
  readonly #eastAsianLineBreak: boolean;
  /** The last tab, when nothing follows it but one word. */
  readonly #wordTab: number;
  #opportunities: boolean[] | undefined;
  #nonMonotone: NonMonotoneFitting<Style, Payload> | undefined;
  #characters: { readonly list: string[]; readonly starts: number[] } | undefined;

  readonly #pieces: readonly Piece<Style, Payload>[];
  readonly #options: LineLayoutOptions<Style>;
  readonly #measureOptions: MeasureOptions<Style>;

  constructor(
    pieces: readonly Piece<Style, Payload>[],
    options: LineLayoutOptions<Style>,
    measureOptions: MeasureOptions<Style>,
  ) {
    this.#pieces = pieces;
    this.#options = options;
    this.#measureOptions = measureOptions;
    this.measure = new PieceMeasure(pieces, measureOptions);
    this.#eastAsianLineBreak = options.eastAsianLineBreak !== false;
    this.#wordTab = options.tabStops ? findWordTab(pieces) : -1;
  }

  /** The piece before which the line that begins at `start` ends. */
  lineEnd(start: number, lineIndex: number): number {
    const pieces = this.#pieces;
    const fit = this.#fitEnd(start, lineIndex);
    if (fit === pieces.length) return fit;
    if (this.#endsAfterLoneTab(start, fit, lineIndex)) return start + 1;

    let end = this.#lastOpportunity(start, fit);
    // A tab and its word stay together, even where the line becomes too long.
    if (this.#wordTab >= 0 && (end === this.#wordTab || start === this.#wordTab)) {
      return pieces.length;
    }
    if (end === undefined) {
      const isTabTooLong = pieces[start]!.kind === "tab" && fit <= start + 1;
      if (isTabTooLong) end = this.#endBehindTab(start);
      else if (this.#options.keepsWords) end = this.#endOfWord(start + 1);
      else end = Math.max(fit, start + 1);
    }
    return this.#adjustForKinsoku(start, end);
  }

  /** The largest end whose pieces fit; `start` when not even one does. */
  #fitEnd(start: number, lineIndex: number): number {
    const { maxWidth, firstLineIndent = 0, nonMonotoneMeasure } = this.#options;
    const { length } = this.#pieces;
    const width = lineIndex === 0 ? maxWidth - firstLineIndent : maxWidth;
    if (!Number.isFinite(width)) return length;
    if (nonMonotoneMeasure) {
      this.#nonMonotone ??= new NonMonotoneFitting(this.#pieces, this.#measureOptions);
      return this.#nonMonotone.fit(start, width, lineIndex);
    }
    const fits = (end: number) => this.measure.build(start, end, lineIndex).width <= width;
    let fit = start;
    let tooLong = length + 1;
    for (let step = 1; fit < length && tooLong > length; step *= 2) {
      const end = Math.min(start + step, length);
      if (fits(end)) fit = end;
      else tooLong = end;
    }
    while (tooLong - fit > 1) {
      const middle = Math.ceil((fit + tooLong - 1) / 2);
      if (fits(middle)) fit = middle;
      else tooLong = middle;
    }
    return fit;
  }

  #endsAfterLoneTab(start: number, fit: number, lineIndex: number): boolean {
    if (!this.#options.loneTabAtLeftStop || fit !== start + 1) return false;
    if (this.#pieces[start]!.kind !== "tab" || this.#pieces[fit]?.kind !== "text") return false;
    const { tabStops = [], defaultTabSize, startPen } = this.#measureOptions;
    return nextTextBodyTabStop(tabStops, startPen(lineIndex), defaultTabSize)?.algn === "l";
  }

  #isOpportunity(at: number): boolean {
    this.#opportunities ??= findBreakOpportunities(this.#pieces, this.#eastAsianLineBreak);
    return this.#opportunities[at] ?? false;
  }

  #lastOpportunity(start: number, fit: number): number | undefined {
    for (let at = fit; at > start; at--) if (this.#isOpportunity(at)) return at;
    return undefined;
  }

  #endBehindTab(start: number): number {
    const end = start + 1;
    if (this.#pieces[end]?.kind !== "text") return end;
    return this.#endOfWord(end + 1);
  }

  #endOfWord(from: number): number {
    let end = from;
    while (end < this.#pieces.length && !this.#isOpportunity(end)) end += 1;
    return end;
  }

  /** Moves a break in East Asian text to where the line rules allow it. */
  #adjustForKinsoku(start: number, end: number): number {
    const before = this.#pieces[end - 1];
    const after = this.#pieces[end];
    if (!this.#eastAsianLineBreak || before?.kind !== "text" || after?.kind !== "text") return end;
    if ((!before.isWide && !after.isWide) || !this.#isOneStretch(end)) return end;

    this.#characters ??= listCharacters(this.#pieces);
    const { list, starts } = this.#characters;
    const breakAt = starts[end]!;
    if (breakAt - starts[start]! <= 1 || breakAt >= list.length) return end;
    const isInsideRun = before.run === after.run;
    let stretchStart = end - 1;
    while (stretchStart > start + 1 && this.#isOneStretch(stretchStart)) stretchStart -= 1;
    const lowest = isInsideRun ? starts[start]! + 1 : starts[Math.max(stretchStart, start + 1)]!;
    const adjusted = kinsokuBreakAdjust(list, breakAt, defaultKinsokuRules, lowest);
    if (adjusted >= breakAt) return end;
    if (isInsideRun) {
      const moved = end - (breakAt - adjusted);
      return moved > start ? moved : end;
    }
    let moved = start + 1;
    while (starts[moved]! < adjusted) moved += 1;
    return moved;
  }

  /** Whether the texts around a position count as one for the line rules. */
  #isOneStretch(at: number): boolean {
    const before = this.#pieces[at - 1];
    const after = this.#pieces[at];
    if (before?.kind !== "text" || after?.kind !== "text") return false;
    if (before.run === after.run) return true;
    const { kinsokuAcrossRuns } = this.#options;
    return kinsokuAcrossRuns?.(before.style, after.style, before.text, after.text) ?? false;
  }
}

function listCharacters<Style, Payload>(
  pieces: readonly Piece<Style, Payload>[],
): { list: string[]; starts: number[] } {
  const list: string[] = [];
  const starts = pieces.map((piece) => {
    const start = list.length;
    if (piece.kind === "text") list.push(...piece.text);
    return start;
  });
  return { list, starts: [...starts, list.length] };
}

const latinOrNumber = /^[\p{Script_Extensions=Latin}\p{N}]$/u;

function findWordTab<Style, Payload>(pieces: readonly Piece<Style, Payload>[]): number {
  const tab = pieces.findLastIndex(
    (piece) => piece.kind !== "text" || piece.isSpace || piece.isWide,
  );
  const next = pieces[tab + 1];
  const isWord = next?.kind === "text" && latinOrNumber.test(next.text);
  return pieces[tab]?.kind === "tab" && isWord ? tab : -1;
}

/** Where the lines of a group are, and which piece each begins with. */
interface LaidOutGroup<Style, Payload> {
  readonly group: PieceGroup<Style, Payload>;
  readonly firstLine: number;
  readonly starts: readonly number[];
}

/** A run that left nothing goes with the piece before its place. */
function noteHiddenRuns<Style, Payload>(
  laidOut: readonly LaidOutGroup<Style, Payload>[],
  shownRuns: ReadonlySet<number>,
  lines: readonly TextBodyLine<Style, Payload>[],
): void {
  for (const { group, firstLine, starts } of laidOut) {
    let index = 0;
    for (const { run, at } of group.textRuns) {
      while (index + 1 < starts.length && starts[index + 1]! < at) index++;
      if (shownRuns.has(run)) continue;
      const line = lines[firstLine + index]!;
      line.hiddenRuns ??= [];
      line.hiddenRuns.push(run);
    }
  }
}
