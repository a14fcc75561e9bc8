// Word processors cut a sentence into many runs that look alike. Those are joined before
// anything is shaped, so that a word is one piece of text and kerned as such. Offsets
// count UTF-16 units of the text as it is shown.

import { isDeletion } from "@orvane/core/models/deleted-revision";
import { mayShareGrapheme, wholeCharacters } from "@orvane/core/text/grapheme-clusters";
import { capitalized } from "../runs/capitals.ts";
import { fieldDisplayText } from "../runs/field-text.ts";
import type { ParagraphFieldRun, ParagraphRun, ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { normalizeLanguageTag } from "../shaping/language-tags.ts";
import { hasSymbolFont, isComplexScriptRun, trackChangesMarkup } from "./run-format.ts";
import type { RunSpan, SourcePiece } from "./segment-records.ts";

/** Fields have become the text that they show. */
type SettledRun = Exclude<ParagraphRun, ParagraphFieldRun>;

export interface MergedRun {
  readonly run: SettledRun;
  /** The index of the run, or of the first of several. */
  readonly runIndex: number;
  /** Absent for a whole run that stands alone. */
  readonly sources?: readonly SourcePiece[];
  /** Where its text begins in them, when the first one is cut. */
  readonly offset?: number;
  readonly optionalHyphens?: readonly HyphenRun[];
}

export interface MergedTextRun extends MergedRun {
  readonly run: ParagraphTextRun;
  /** The letters nearest to its numbers are Hebrew ones. */
  readonly isBesideHebrew?: boolean | undefined;
}

export interface HyphenRun {
  readonly offset: number;
  readonly runIndex: number;
}

interface OpenRun {
  readonly runIndex: number;
  readonly run: ParagraphTextRun;
  readonly offset: number | undefined;
  text: string;
  length: number;
  readonly sources: SourcePiece[];
  readonly optionalHyphens: HyphenRun[];
}

/** Runs that hidden revisions took away are left out. */
export function mergeRuns(
  runs: readonly ParagraphRun[],
  environment: SegmentEnvironment,
  span: RunSpan,
): MergedRun[] {
  const endRun = span.endRun + (span.endOffset ? 1 : 0);
  const merged: MergedRun[] = [];
  let open: OpenRun | undefined;
  const close = () => {
    if (open) merged.push(closeRun(open));
    open = undefined;
  };

  for (let runIndex = span.firstRun; runIndex < endRun; runIndex += 1) {
    const cut = cutRun(runs, runIndex, span);
    if (isHiddenRevision(cut.run, environment)) continue;
    const isPageNumber = cut.run.type === "field" && cut.run.fieldType === "page";
    let run = settleField(cut.run, environment);
    let { offset } = cut;
    if (open && run.type === "text" && run.optionalHyphen) {
      const { length } = open;
      open.optionalHyphens.push({ offset: length, runIndex });
      open.sources.push({ runIndex, start: length, end: length });
    } else if (isPageNumber || !isMergeable(run)) {
      // The next page goes on from a place in the text: a longer number may not shift it.
      close();
      merged.push(standsAlone(run, runIndex, offset));
    } else {
      if (open && !isContinued(open, run, environment)) {
        const continued = continuedCharacter(open.text, run.text);
        if (continued !== "") {
          const { length } = open;
          const end = length + capitalized(continued, run).length;
          open.sources.push({ runIndex, start: length, end });
          open.text += continued;
          open.length = end;
          if (continued === run.text) continue;
          offset = (offset ?? 0) + end - length;
          run = { ...run, text: run.text.slice(continued.length) };
        }
        close();
      }
      open ??= openRun(run, runIndex, offset);
      const end = open.length + capitalized(run.text, run).length;
      // What comes before a cut run counts as its own.
      const start = open.sources.length === 0 ? 0 : open.length;
      open.sources.push({ runIndex, start, end });
      open.text += run.text;
      open.length = end;
    }
  }
  close();
  return merged;
}

/** More marks never belong to one letter. */
const MOST_MARKS = 16;

/** The rest of a character that begins in the text before, and has the looks of that. */
function continuedCharacter(before: string, text: string): string {
  if (!mayShareGrapheme(before, text)) return "";
  const head = text.slice(0, MOST_MARKS);
  const [, own = ""] = wholeCharacters([before.slice(-MOST_MARKS), head]);
  return text.slice(0, head.length - own.length);
}

function openRun(run: ParagraphTextRun, runIndex: number, offset: number | undefined): OpenRun {
  const length = offset ?? 0;
  return { runIndex, run, offset, text: "", length, sources: [], optionalHyphens: [] };
}

function standsAlone(run: SettledRun, runIndex: number, offset: number | undefined): MergedRun {
  if (offset === undefined || run.type !== "text") return { run, runIndex };
  const end = offset + capitalized(run.text, run).length;
  return { run, runIndex, offset, sources: [{ runIndex, start: 0, end }] };
}

function closeRun({ run, runIndex, offset, text, ...others }: OpenRun): MergedRun {
  const { sources, optionalHyphens } = others;
  if (sources.length === 1 && offset === undefined) return { run, runIndex };
  return { run: { ...run, text }, runIndex, sources, optionalHyphens, ...(offset && { offset }) };
}

/** The part of a run that belongs to the span, and where it begins; no offset for a whole one. */
function cutRun(
  runs: readonly ParagraphRun[],
  runIndex: number,
  { firstRun, endRun, firstOffset = 0, endOffset }: RunSpan,
): { readonly run: ParagraphRun; readonly offset?: number } {
  const run = runs[runIndex]!;
  const from = runIndex === firstRun ? firstOffset : 0;
  const isEndCut = runIndex === endRun;
  if (run.type !== "text" || (from === 0 && !isEndCut)) return { run };
  const to = (isEndCut && endOffset) || run.text.length;
  const noBreakRanges = run.noBreakRanges
    ?.filter(({ start, end }) => start >= from && end <= to)
    .map(({ start, end }) => ({ start: start - from, end: end - from }));
  const part = { ...run, text: run.text.slice(from, to), noBreakRanges };
  return { run: part, offset: capitalized(run.text.slice(0, from), run).length };
}

export function isHiddenRevision(
  run: ParagraphRun,
  { showTrackedChanges }: Pick<SegmentEnvironment, "showTrackedChanges">,
): boolean {
  return !showTrackedChanges && run.type !== "anchorHost" && isDeletion(run.revision);
}

function settleField(run: ParagraphRun, environment: SegmentEnvironment): SettledRun {
  if (run.type !== "field") return run;
  const { fieldType, instruction, fallbackText, repeatedStyle, ...format } = run;
  return { ...format, type: "text", text: fieldDisplayText(run, environment) };
}

function isMergeable(run: SettledRun): run is ParagraphTextRun {
  return (
    run.type === "text" &&
    !run.optionalHyphen &&
    !run.ruby &&
    !run.rubyBaseContinuation &&
    !run.noteRef &&
    !run.noteSeparatorMarker &&
    !run.fitTextVal &&
    !run.noBreakRanges?.length &&
    (!run.eastAsianVert || run.eastAsianVertId !== undefined) &&
    !hasSymbolFont(run)
  );
}

function isContinued(open: OpenRun, run: ParagraphTextRun, environment: SegmentEnvironment) {
  return (
    sameTypography(open.run, run, environment) &&
    // Spelling checkers guess a language for each word, and sometimes for half of one.
    (hasSameLanguages(open.run, run) || isInsideWord(open.text.slice(-2), run.text))
  );
}

const letterBefore = /[\p{L}\p{M}]$/u;
const letterAfter = /^[\p{L}\p{M}]/u;
const eastAsianLetter =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Bopomofo}]/u;

function isInsideWord(before: string, after: string): boolean {
  return (
    letterBefore.test(before) &&
    letterAfter.test(after) &&
    !eastAsianLetter.test(before + after.slice(0, 2))
  );
}

const typography = [
  "fontSize",
  "fontFamily",
  "fontFamilyHighAnsi",
  "fontFamilyEastAsia",
  "fontFamilyCs",
  "fontSlots",
  "fontSizeCs",
  "bold",
  "italic",
  "boldCs",
  "italicCs",
  "rtl",
  "cs",
  "vertAlign",
  "position",
  "charSpacing",
  "charScale",
  "kerning",
  "snapToGrid",
  "allCaps",
  "smallCaps",
  "underline",
  "underlineStyle",
  "underlineColor",
  "strikethrough",
  "doubleStrikethrough",
  "color",
  "colorAuto",
  "background",
  "highlight",
  "emphasisMark",
  "letterEdge",
  "border",
  "hyperlink",
  "hyperlinkAnchor",
  "textBoxLineFloor",
  "textBoxVertical",
  "eastAsianCombine",
  "eastAsianVert",
  "eastAsianVertId",
] as const satisfies readonly (keyof ParagraphTextRun)[];

function sameTypography(
  one: ParagraphTextRun,
  other: ParagraphTextRun,
  environment: SegmentEnvironment,
): boolean {
  for (const property of typography) if (!sameValue(one[property], other[property])) return false;
  return (
    // No other hint changes anything, and typed letters carry one that their neighbours lack.
    (one.fontHint === "eastAsia") === (other.fontHint === "eastAsia") &&
    one.typographyInput?.autoFillShading === other.typographyInput?.autoFillShading &&
    sameValue(trackChangesMarkup(one, environment), trackChangesMarkup(other, environment))
  );
}

/** What is absent and what is null are the same. */
function sameValue(one: unknown, other: unknown): boolean {
  if ((one ?? undefined) === (other ?? undefined)) return true;
  if (!isRecord(one) || !isRecord(other)) return false;
  for (const name in one) if (!sameValue(one[name], other[name])) return false;
  for (const name in other) if (!(name in one) && !sameValue(undefined, other[name])) return false;
  return true;
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null;
}

function hasSameLanguages(one: ParagraphTextRun, other: ParagraphTextRun): boolean {
  return (
    languages.every((name) => one[name] === other[name]) || languageKey(one) === languageKey(other)
  );
}

const languages = ["lang", "langEastAsia", "langBidi"] as const;

function languageKey(run: ParagraphTextRun): string {
  // Complex scripts are never drawn in the language of the Latin text.
  const latin = isComplexScriptRun(run) ? undefined : run.lang;
  return [latin, run.langEastAsia, run.langBidi].map(normalizeLanguageTag).join();
}
