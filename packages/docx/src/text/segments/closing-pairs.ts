// Japanese text sets a closing mark in half its cell where another mark follows at once,
// as in "」。". Word processors do so in the fonts that came with them, which are thus
// the only ones where lines can be told to come out the same.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { LineGrid, SegmentEnvironment, TextEnvironment } from "../runs/text-environment.ts";
import { standaloneShapeRequest } from "../shaping/shape-request.ts";
import type { TextLayoutService } from "../shaping/shaping-records.ts";
import { compressesPunctuation } from "./auto-space.ts";
import { closingPairFollowers, closingPunctuation } from "./punctuation-sets.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";

export interface ClosingPairContext {
  readonly hasEastAsianText: boolean;
  readonly hasRuby: boolean;
  readonly baseRtl: boolean;
  readonly grid: LineGrid;
}

/** Plain paragraphs of the body; the answer is a part of their segments' environment. */
export function isClosingPairAdvanceAdmitted(
  { alignment, framePr }: Pick<Paragraph, "alignment" | "framePr">,
  { hasEastAsianText, hasRuby, baseRtl, grid }: ClosingPairContext,
  { closingPairRootSource, pageWritingMode, verticalPageFrame }: TextEnvironment,
): boolean {
  // A character pitch rules the paragraph out, except on a linesAndChars grid whose charSpacePt is
  // 0 or not given.
  const hasOwnCells =
    grid.characterPitchPt !== undefined && (grid.type !== "linesAndChars" || !!grid.charSpacePt);
  return (
    (alignment === undefined || alignment === "left" || alignment === "start") &&
    closingPairRootSource === true &&
    pageWritingMode === "horizontal-tb" &&
    !verticalPageFrame &&
    !framePr &&
    hasEastAsianText &&
    !hasRuby &&
    !baseRtl &&
    !hasOwnCells
  );
}

/**
 * Adds entries to punctuationCompressions and changes nothing else on the segments. Both the
 * admission of the paragraph and the compat setting are needed.
 */
export function narrowClosingPairs(
  segments: readonly MeasuredSegment[],
  environment: SegmentEnvironment,
): void {
  const { closingPairAdvanceAdmitted, compat, layoutServices } = environment;
  if (!closingPairAdvanceAdmitted || !compat.firstOwnerClosingPairAdvance) return;
  const keepsCells = environment.characterSpacingKeepsPunctuationCells;
  // Where punctuation is to keep its cells, a document that asks for compressed punctuation gets
  // no narrowing here.
  if (keepsCells && compressesPunctuation(environment)) return;

  for (const [index, segment] of segments.entries()) {
    if (segment.kind !== "text" || !isCandidate(segment)) continue;
    const next = segments[index + 1];
    // A pair may span two segments if the next one stands directly behind and is a candidate too.
    // Otherwise the last mark has no follower.
    const follower = next?.kind === "text" && isCandidate(next) ? next.text.charAt(0) : "";
    narrowMarks(segment, follower, layoutServices.text);
  }
}

function isCandidate({ text, script, style, face, fitText, textShapeRequest }: TextSegment) {
  // A request without a language counts as Japanese.
  const { eastAsiaLanguage = "ja-JP" } = textShapeRequest;
  // Raised, moved, spaced, scaled or fitted text is out, on either side of a pair.
  return (
    text !== "" &&
    script === "eastAsia" &&
    face.fontSource === "local" &&
    face.authoredReferenceMetricAllowed &&
    eastAsiaLanguage.toLowerCase() === "ja-jp" &&
    !fitText &&
    !style.vertAlign &&
    style.position === 0 &&
    style.charSpacing === 0 &&
    style.charScale === 1
  );
}

function narrowMarks(segment: TextSegment, follower: string, service: TextLayoutService): void {
  const { text, punctuationCompressions: compressions = [] } = segment;
  const added = [];
  // The end counts up to and including the mark, which is thus at end - 1. In "「東」、京。" the end 3
  // means "」" with "、" behind it. The follower steps in only when end reaches the length of the
  // text.
  for (let end = 1; end <= text.length; end++) {
    const pair = text.charAt(end - 1) + (text.charAt(end) || follower);
    if (!closingPunctuation.has(pair.charAt(0)) || !closingPairFollowers.has(pair.charAt(1))) {
      continue;
    }
    // A mark that is already narrowed is not narrowed again.
    if (compressions.some((compression) => compression.end === end)) continue;
    const cellPt = wholeCell(segment, pair, service);
    // A cell of 10 pt gives -5. Without a whole cell there is no entry.
    if (cellPt) added.push({ end, adjustmentPt: -cellPt / 2, isSettled: true as const });
  }
  if (added.length === 0) return;
  // A new list in the order of end replaces the old one, which itself stays as it was.
  segment.punctuationCompressions = [...compressions, ...added].sort((a, b) => a.end - b.end);
}

const SAME_PT = 1e-9;

/** Nothing if the font narrows the mark itself, or leaves it to another font. */
function wholeCell(
  { textShapeRequest: request, face: { fontRoute } }: TextSegment,
  pair: string,
  service: TextLayoutService,
): number | undefined {
  const { weight, style } = request;
  // The ideograph is tested along with the pair because it is the yardstick below: widths from
  // different fonts could not be compared.
  if (!service.namedFamiliesDraw({ text: `${pair}一`, fontRoute, weight, style })) return undefined;
  const widthOf = (text: string) => service.shape(standaloneShapeRequest(request, text)).advancePt;
  const cellPt = widthOf("一");
  const markPt = widthOf(pair.charAt(0));
  const besidePt = widthOf(pair) - widthOf(pair.charAt(1));
  // Alone and beside its follower the mark must fill the cell. If the font sets two marks of 10 pt
  // in 15, besidePt is 5: the font has done the narrowing, and a second one would halve the mark
  // again.
  const isWhole = Math.abs(markPt - cellPt) < SAME_PT && Math.abs(besidePt - markPt) < SAME_PT;
  return isWhole ? cellPt : undefined;
}
