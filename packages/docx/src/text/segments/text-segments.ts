// The text of one run as segments: words with the space behind them, each in one font.
// Where a line may end between two of them is settled once the paragraph is cut.

import { familyOfSigns } from "@orvane/core/fonts/stand-in-fonts";
import { hasShiftedSigns } from "@orvane/core/fonts/symbol-font";
import { needsLineBreakAlgorithm } from "@orvane/core/text/line-breaks";
import { capitalized, capitalPieces } from "../runs/capitals.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { segmentAverageWidth } from "../shaping/route-line-metrics.ts";
import {
  inFamily,
  scriptGroup,
  sliceShapeRequest,
  slotFontFamily,
  slotLanguage,
} from "../shaping/shape-request.ts";
import type { ShapeRequest, TextLayoutService } from "../shaping/shaping-records.ts";
import {
  breakableEastAsianText,
  digitsAsArabicNumbers,
  hasEastAsianCharacter,
} from "../shaping/text-classes.ts";
import { compressesSpaces } from "./auto-space.ts";
import { hasSymbolFont, isComplexScriptRun, type RunFormat, runFormat } from "./run-format.ts";
import type { MergedTextRun } from "./run-merging.ts";
import { standsInOnePiece } from "./segment-advance.ts";
import { segmentFace } from "./segment-faces.ts";
import type { TextSegment } from "./segment-records.ts";
import { endsWithSpace, endsWord, wholePieces, wordPieces } from "./word-pieces.ts";

export interface CutRun extends MergedTextRun {
  readonly environment: SegmentEnvironment;
  readonly format: RunFormat;
}

type Span = ReturnType<TextLayoutService["spans"]>[number];

interface FontPiece extends RunFormat {
  readonly span: Span;
}

export function startRun(merged: MergedTextRun, environment: SegmentEnvironment): CutRun {
  const format = runFormat(merged.run, isComplexScriptRun(merged.run), environment);
  return { ...merged, environment, format };
}

/** The text is the run's, or what the run shows in place of it; it begins at the offset. */
export function cutRunText(cut: CutRun, text: string, offset = 0): TextSegment[] {
  const { run, runIndex, sources, environment } = cut;
  const cutsNumbers =
    isComplexScriptRun(run) &&
    !cut.isBesideHebrew &&
    digitsAsArabicNumbers(run.langBidi, run.rtl === true);
  const { useFeLayout, balanceSingleByteDoubleByteWidth: cutsWideSpaces } = environment.compat;
  const metricEastAsian = (useFeLayout && environment.lineGridActive) || undefined;
  const segments: TextSegment[] = [];
  let before = "";
  let sourceTextOffset = offset;
  const isOnePiece = standsInOnePiece(cut.format);
  const capitals = isOnePiece
    ? [{ text: capitalized(text, run), isReduced: false }]
    : capitalPieces(text, run);
  for (const { text: piece, isReduced } of capitals) {
    const first = segments.length;
    for (const { span, style, request } of fontPieces(cut, piece)) {
      const face = segmentFace(span, request, environment);
      const spaceRatios = isReduced ? undefined : spaceWidthRatios(cut, span);
      const cutsLatin = span.script === "eastAsia";
      let start = 0;
      let last: string | undefined;
      const words = isOnePiece
        ? wholePieces(span.text)
        : wordPieces(span.text, { cutsNumbers, cutsWideSpaces, cutsLatin });
      for (const word of words) {
        const end = start + word.length;
        // Every member that a line writes to has its place from the start: a record that grows
        // later takes more time and memory.
        segments.push({
          kind: "text",
          text: word,
          script: span.script,
          style,
          face,
          textShapeRequest: sliceShapeRequest(request, start, end),
          measuredWidth: 0,
          sourceRunIndex: runIndex,
          sourceTextSequence: sources,
          sourceTextOffset: sources && sourceTextOffset,
          metricEastAsian,
          smallCaps: isReduced || undefined,
          digitsAsAN: cutsNumbers || undefined,
          latinSpaceAverageWidthRatio: spaceRatios?.latin,
          mixedSpaceAverageWidthRatio: spaceRatios?.mixed,
          joinPrev: (last !== undefined && isOneWord(last, word)) || undefined,
          fitText: undefined,
          src: undefined,
          leadingWordBoundaryPt: undefined,
          selectedFaceFontBox: undefined,
          selectedFaceInkBounds: undefined,
        });
        last = word;
        start = end;
        sourceTextOffset += word.length;
      }
    }
    // A word of small capitals changes its size, and is one word all the same.
    const next = segments[first];
    if (next && before !== "" && !endsWithSpace(before)) next.joinPrev = true;
    before = piece;
  }
  return segments;
}

function inOneFont(pieces: FontPiece[]): FontPiece[] {
  if (pieces.length < 2) return pieces;
  const main = pieces.find(({ span }) => span.script === "eastAsia") ?? pieces[0]!;
  const { span, request, style } = main;
  const text = pieces.map((piece) => piece.span.text).join("");
  const family = slotFontFamily(request, span.script);
  return [{ span: { ...span, text }, request: { ...request, ...inFamily(family), text }, style }];
}

/** Words that are too long for one segment, and numbers in words. */
function isOneWord(before: string, after: string): boolean {
  if (endsWord(before)) return false;
  const both = before.slice(-2) + after.slice(0, 2);
  return !breakableEastAsianText(both) && !needsLineBreakAlgorithm(both);
}

/** How far spaces may be narrowed goes by the average width of the font's characters. */
function spaceWidthRatios({ run, environment }: CutRun, { script, font, text }: Span) {
  const { characterSpacingControl, compat, layoutServices, verticalCJK } = environment;
  const isPlain = !run.vertAlign && !run.charSpacing && (run.charScale ?? 1) === 1;
  if (!isPlain || verticalCJK || scriptGroup(script) !== "latin") return undefined;
  const { latinInterwordXavgFloor: floor } = compat;
  const narrowsLatin =
    characterSpacingControl === "compressPunctuation" &&
    (floor === "always" || (floor === "without-explicit-kerning" && run.kerning === undefined));
  const narrowsMixed = compressesSpaces(environment);
  if (!narrowsLatin && !narrowsMixed) return undefined;
  const width = segmentAverageWidth(layoutServices.text.fontMetrics, font, text) || undefined;
  return { latin: narrowsLatin ? width : undefined, mixed: narrowsMixed ? width : undefined };
}

function fontPieces(cut: CutRun, text: string): FontPiece[] {
  const request = { ...cut.format.request, text };
  if (standsInOnePiece(cut.format)) return inOneFont(spanPieces(cut, request));
  if (!hasSymbolFont(cut.run) && !hasShiftedSigns(text)) return spanPieces(cut, request);
  const symbols = symbolPieces(request, cut.environment.layoutServices.text);
  return symbols.flatMap((piece) => spanPieces(cut, piece));
}

/** The text as it is drawn where its symbol fonts are missing. */
export function symbolPieces(
  request: ShapeRequest,
  service: TextLayoutService,
): readonly ShapeRequest[] {
  return service.symbolText(request).map(({ text, mapped }) => {
    // What a symbol was replaced by needs an ordinary font.
    const signFont = mapped ? inFamily(familyOfSigns(text)) : undefined;
    return { ...request, ...signFont, text };
  });
}

function spanPieces(cut: CutRun, request: ShapeRequest): FontPiece[] {
  const spans = cut.environment.layoutServices.text.spans(request);
  return spans.flatMap((span) => {
    if (request.complexScript && span.script !== "complexScript") {
      // East Asian signs in a run of a complex script: they have the other size and weight.
      const format = runFormat(cut.run, false, cut.environment);
      const { fonts, themeFonts, themeFontPresence } = request;
      const own = { ...format.request, fonts, themeFonts, themeFontPresence, text: span.text };
      return spanPieces({ ...cut, format }, own);
    }
    return [{ span, style: cut.format.style, request: spanRequest(request, span) }];
  });
}

/** Whatever part of the span is shaped later is drawn as the whole would be. */
function spanRequest(request: ShapeRequest, { text, script, font, fontRoute }: Span): ShapeRequest {
  return {
    ...request,
    text,
    faceText: hasEastAsianCharacter(text) ? text : undefined,
    canvasLanguagePin: slotLanguage(request, script)
      ? { group: scriptGroup(script), route: font.route.fingerprint, lang: fontRoute.lang ?? null }
      : undefined,
  };
}
