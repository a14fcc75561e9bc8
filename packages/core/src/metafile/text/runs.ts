// Cuts a metafile's text into runs, each drawn by one call, and gives them their places.
// Letters of cursive scripts must keep their joined forms although their neighbours
// are drawn apart: an invisible joiner stands in for each neighbour.

import { computeLevels, getMirror, hasRtlText } from "../../text/bidi/bidi-engine.ts";
import { REMOVED_LEVEL } from "../../text/bidi/bidi-levels.ts";
import { orderSegmentsByLevels } from "../../text/bidi/segment-order.ts";
import { withJoiners } from "../../text/joined-letters.ts";
import {
  joiningTypeOf,
  joinsToNext,
  joinsToPrevious,
} from "../../text/unicode/character-properties.ts";

/** One character of the file's string, ready to be drawn. */
export interface DrawnCharacter {
  readonly text: string;
  /** The CSS font. */
  readonly font: string;
  /** What the file's spacings add or, with `isFixed`, the whole advance; in pixels. */
  readonly advance: number;
  /** How much lower the next character stands. */
  readonly rise: number;
  /** Pixels of justification; undefined for pieces that are no justified blank. */
  readonly breakPx?: number | undefined;
}

export interface TextRun {
  text: string;
  readonly font: string;
  readonly level: number;
  /** Justified blanks stand alone. */
  readonly brk: boolean;
  extra: number;
  joinsPrevious: boolean;
  joinsNext: boolean;
  /** Letters of another font than the file's are made to reach those that they join. */
  stretch: number;
  /** Only the last letter of a word may reach beyond its room, away from the others. */
  shift: number;
  advance: number;
  /** The distance below the baseline of the first run. */
  rise: number;
  /** The distance from the start of the text, in visual order. */
  x: number;
}

export interface PlacedRuns {
  readonly runs: readonly TextRun[];
  /** Indices from left to right. */
  readonly order: readonly number[];
  readonly advance: number;
  readonly rise: number;
}

export interface RunRules {
  readonly isRtl: boolean;
  /** The file gives every character's advance. */
  readonly isFixed: boolean;
  /** The file sets characters apart, so that each cluster is placed by itself. */
  readonly isSpaced: boolean;
  readonly isJustified: boolean;
  /** So far a character may stand from where the file has it. */
  readonly unseenGapPx: number;
  /** Somebody needs the advance of the text. */
  readonly isMeasured: boolean;
  readonly measure: (text: string, font: string) => number;
}

/** All cursive scripts begin with Arabic. */
const mayJoin = /[\u0600-\uffff]/;
const LAM = 0x644;
const alefs = new Set([0x622, 0x623, 0x625, 0x627, 0x671]);

export function layoutRuns(pieces: readonly DrawnCharacter[], rules: RunRules): PlacedRuns {
  const runs = rules.isSpaced ? spacedRuns(pieces, rules) : measuredRuns(pieces, rules);
  const rise = pieces.reduce((sum, piece) => sum + piece.rise, 0);
  const placed = placeRuns(runs, rules.isRtl, rise);
  const runsForward = placed.order.every((run, index) => run === index);
  return rules.isSpaced && runsForward ? joinNaturalRuns(placed, rules) : placed;
}

/** Characters that stand where the font itself would put them are drawn by one call. */
function joinNaturalRuns(placed: PlacedRuns, { unseenGapPx, measure }: RunRules): PlacedRuns {
  const runs: TextRun[] = [];
  /** Where the next character would stand. */
  let end = 0;
  for (const run of placed.runs) {
    const last = runs.at(-1);
    const isNatural = Math.abs(run.x - end) < unseenGapPx && !run.joinsPrevious && !run.joinsNext;
    if (isNatural && last?.font === run.font && last.rise === run.rise && !last.joinsNext) {
      last.text += run.text;
      last.advance = run.x + run.advance - last.x;
    } else {
      runs.push({ ...run });
      end = run.x;
    }
    end += measure(run.text, run.font);
  }
  return { ...placed, runs, order: runs.map((_, index) => index) };
}

function spacedRuns(pieces: readonly DrawnCharacter[], rules: RunRules): TextRun[] {
  const runs: TextRun[] = [];
  let rise = 0;
  for (const cluster of groupJoinedClusters(pieces, runLevels(pieces, rules.isRtl))) {
    const run = newRun(cluster.text, cluster.font, cluster.level);
    run.rise = rise;
    for (const piece of cluster.pieces) {
      run.extra += piece.advance + (piece.breakPx ?? 0);
      rise += piece.rise;
    }
    runs.push(run);
  }
  joinCursiveRuns(runs);
  for (const run of runs) {
    run.advance = run.extra;
    if (rules.isFixed && !run.joinsPrevious && !run.joinsNext) continue;
    const width = rules.measure(withJoiners(run.text, run), run.font);
    if (!rules.isFixed) run.advance += width;
    else if (run.joinsNext || run.advance > width) {
      // Some files give all the room of several letters to one of them.
      run.stretch = Math.max(0, run.advance) / width || 1;
    } else if (run.level & 1) run.shift = run.advance - width;
  }
  return runs;
}

function measuredRuns(pieces: readonly DrawnCharacter[], rules: RunRules): TextRun[] {
  const hasOneFont = pieces.every(({ font }) => font === pieces[0]?.font);
  const levels = rules.isJustified || !hasOneFont ? runLevels(pieces, rules.isRtl) : undefined;
  const runs: TextRun[] = [];
  pieces.forEach(({ text, font, breakPx }, index) => {
    const level = levels?.[index] ?? 0;
    const last = runs.at(-1);
    if (breakPx !== undefined) {
      runs.push({ ...newRun(text, font, level), brk: true, extra: breakPx });
    } else if (last && !last.brk && last.font === font && last.level === level) {
      last.text += text;
    } else {
      runs.push(newRun(text, font, level));
    }
  });
  joinCursiveRuns(runs);
  if (runs.length > 1 || rules.isRtl || rules.isMeasured) {
    for (const run of runs) {
      run.advance = rules.measure(withJoiners(run.text, run), run.font) + run.extra;
    }
  }
  return runs;
}

function newRun(text: string, font: string, level: number): TextRun {
  const joins = { joinsPrevious: false, joinsNext: false };
  return {
    text,
    font,
    level,
    brk: false,
    extra: 0,
    ...joins,
    stretch: 1,
    shift: 0,
    advance: 0,
    rise: 0,
    x: 0,
  };
}

/** Each piece has the level of its first character. */
function runLevels(pieces: readonly DrawnCharacter[], isRtl: boolean): number[] {
  const text = pieces.map((piece) => piece.text).join("");
  if (!isRtl && !hasRtlText(text)) return pieces.map(() => 0);
  const { levels, paragraphLevel } = computeLevels(text, isRtl ? "rtl" : "ltr");
  let start = 0;
  return pieces.map((piece) => {
    const level = levels[start] ?? REMOVED_LEVEL;
    start += piece.text.length;
    return level === REMOVED_LEVEL ? paragraphLevel : level;
  });
}

interface Cluster {
  text: string;
  readonly font: string;
  readonly level: number;
  readonly pieces: DrawnCharacter[];
  /** The number of its pieces that are no marks. */
  letters: number;
}

/** Scripts of India and around it whose letters form syllables, which are no row of letters. */
const beginsSyllables = /^[\u0900-\u0dff\u1000-\u109f\u1780-\u17ff]/;

/** Marks stay with their letter, and lam with the alef that it forms one sign with. */
function groupJoinedClusters(
  pieces: readonly DrawnCharacter[],
  levels: readonly number[],
): Cluster[] {
  const clusters: Cluster[] = [];
  pieces.forEach((piece, index) => {
    const { text, font } = piece;
    const level = levels[index]!;
    const isMark = isTransparent(text);
    const last = clusters.at(-1);
    const isLigature = () =>
      last?.letters === 1 &&
      last.pieces[0]?.text.codePointAt(0) === LAM &&
      alefs.has(text.codePointAt(0) ?? 0);
    const isSyllabic = () =>
      last !== undefined && beginsSyllables.test(last.text) && beginsSyllables.test(text);
    const belongs = last?.font === font && last.level === level && text !== "";
    if (last && belongs && (isMark || isLigature() || isSyllabic())) {
      last.text += text;
      last.pieces.push(piece);
      if (!isMark) last.letters += 1;
    } else {
      clusters.push({ text, font, level, pieces: [piece], letters: isMark ? 0 : 1 });
    }
  });
  return clusters;
}

function isTransparent(text: string): boolean {
  return Array.from(text).every((character) => joiningTypeOf(character.codePointAt(0)!) === "T");
}

/** Sets the joiners of neighbours that would join if they were drawn together. */
function joinCursiveRuns(runs: readonly TextRun[]): void {
  if (!runs.some(({ text }) => mayJoin.test(text))) return;
  /** The last run with letters, unless another font or a justified blank came since. */
  let reached: { readonly index: number; readonly lastLetter: number } | undefined;
  runs.forEach((run, index) => {
    if (run.brk || (reached && runs[reached.index]!.font !== run.font)) reached = undefined;
    if (run.brk) return;
    const letters = Array.from(run.text, (character) => character.codePointAt(0)!).filter(
      (character) => joiningTypeOf(character) !== "T",
    );
    const [first] = letters;
    const last = letters.at(-1);
    if (first === undefined || last === undefined) return;
    if (reached && joinsToNext(reached.lastLetter) && joinsToPrevious(first)) {
      for (let at = reached.index; at < index; at++) {
        runs[at]!.joinsNext = true;
        runs[at + 1]!.joinsPrevious = true;
      }
    }
    reached = { index, lastLetter: last };
  });
}

function placeRuns(runs: TextRun[], isRtl: boolean, rise: number): PlacedRuns {
  const text = runs.map((run) => run.text).join("");
  let order = runs.map((_, index) => index);
  let placed = runs;
  if (runs.length > 1 && (isRtl || hasRtlText(text))) {
    const { levels, paragraphLevel } = computeLevels(text, isRtl ? "rtl" : "ltr");
    let offset = 0;
    const starts = runs.map((run) => {
      offset += run.text.length;
      return offset - run.text.length;
    });
    const visual = orderSegmentsByLevels(levels, paragraphLevel, starts);
    order = visual.order;
    placed = runs.map((run, index) => {
      const level = visual.segLevels[index]!;
      return { ...run, level, text: level & 1 ? mirrored(run.text) : run.text };
    });
  }
  let x = 0;
  for (const index of order) {
    placed[index]!.x = x;
    x += placed[index]!.advance;
  }
  return { runs: placed, order, advance: x, rise };
}

/** A single bracket has no neighbours from which the canvas could tell its direction. */
function mirrored(text: string): string {
  const codePoint = text.codePointAt(0) ?? 0;
  if (String.fromCodePoint(codePoint) !== text) return text;
  const mirror = getMirror(codePoint);
  return mirror === undefined ? text : String.fromCodePoint(mirror);
}
