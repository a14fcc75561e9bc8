// One item of a line in its place: text with its lines, marks and ground, a tab with its
// leader, an object.

import type { SegmentStretch } from "@orvane/core/text/justification-gaps";
import type { PointPt, RectPt } from "../rects.ts";
import type { FontBox } from "../shaping/shaping-records.ts";
import { mirrorUnderlines } from "./decoration-joins.ts";
import { planDecorationLines } from "./decoration-lines.ts";
import { planEmphasisGlyphs } from "./emphasis-glyphs.ts";
import { splitForJustification } from "./justified-text.ts";
import type {
  DecorationLine,
  PositionedGlyph,
  RetainedCluster,
  RetainedPlacement,
  RetainedRuby,
  RetainedSegment,
  RetainedTabSegment,
  RetainedTextSegment,
  RetainedTypography,
  TabPlacement,
  TextPaintOp,
  TextPlacement,
} from "./placement-records.ts";
import type { LinePlacementRequest, LineToPlace } from "./placement-request.ts";
import { ownColorOf } from "./text-colors.ts";
import { advanceFrom } from "./trailing-spaces.ts";
import { bidiLevelsOf, visualOrderFromLevels } from "./visual-positions.ts";
import { isWordUnderline, underlineWords } from "./word-underlines.ts";

/**
 * Turns one measured segment and the pen's position into a finished record with its bounds,
 * decorations, ground and glyph positions. Text is split for justification first, and the
 * resulting clusters then feed the origin, the paint order and the emphasis marks, so they must
 * agree with the advance. Decorations and grounds start at the pen, while the glyphs of
 * right-to-left text start further right, past the blanks on their left. Tabs share the decoration
 * and ground helpers with text but take no stretch, and objects are set by their offset from the
 * baseline. Input segments are copied, not changed.
 */
interface TextPlace {
  readonly xPt: number;
  readonly stretch?: SegmentStretch;
  readonly isRtl: boolean;
}

export function placeText(
  segment: RetainedTextSegment,
  { xPt, stretch, isRtl }: TextPlace,
  { line, exactLineSpacing, underlineOverSide }: LinePlacementRequest,
): TextPlacement {
  const { measuredWidthPt, baselineShiftPt, selectedFaceFontBox, retainedGeometry } = segment;
  const gapPt = stretch?.trailingDelta ?? 0;
  // A space is as wide as its gap, and behind right-to-left text is to the left of it.
  const ownsGap = isRtl || segment.text === " ";
  // The gap is counted once, either in the text's advance or as slack behind it. For a width of 40
  // and a gap of 3, a left-to-right word advances 40 with 3 behind it, and right-to-left text
  // advances 43 with none; both own 43.
  const trailingPt = ownsGap ? 0 : gapPt;
  const { paintOps, ...split } = splitForJustification(segment, stretch);
  // The last cluster takes the gap as well, so that the clusters still add up to the advance.
  const clusters = ownsGap ? widenLast(split.clusters, gapPt) : split.clusters;
  const advancePt = measuredWidthPt + (stretch?.internalStretch ?? 0) + (ownsGap ? gapPt : 0);
  // This must equal the pen's step in the line, or decorations and grounds would leave holes or
  // overlap the next item.
  const ownedPt = advancePt + trailingPt;
  // Needs the widened clusters, since a gap behind trailing spaces is read from the last of them.
  const hiddenPt = isRtl ? blankBefore(segment, clusters, gapPt) : 0;
  const origin = { xPt: xPt + hiddenPt, yPt: line.baselinePt };
  // Only the lines and the highlight follow the baseline shift here; the origin of the text stays
  // on the line's baseline.
  const decorationOrigin = { xPt, yPt: origin.yPt + baselineShiftPt };
  const fontBox = selectedFaceFontBox ?? retainedGeometry?.base;
  const lineBox = { xPt, yPt: line.topPt, widthPt: ownedPt, heightPt: line.advancePt };
  // The highlight is as high as the font's box where one is known, and otherwise as high as the
  // line.
  const highlightBounds = fontBox ? boxAbout(decorationOrigin, ownedPt, fontBox) : lineBox;
  // Member by member: there are as many as a document has words, and a record that grows
  // behind a spread takes more memory.
  return {
    kind: "text",
    range: segment.range,
    text: segment.text,
    role: segment.role,
    sourceRunIndex: segment.sourceRunIndex,
    sourceRuns: segment.sourceRuns,
    noteReference: segment.noteReference,
    hyperlink: segment.hyperlink,
    change: segment.change,
    fontRoute: segment.fontRoute,
    fontSizePt: segment.fontSizePt,
    fontWeight: segment.fontWeight,
    fontStyle: segment.fontStyle,
    color: segment.color,
    letterEdge: segment.letterEdge,
    highlight: segment.highlight,
    background: segment.background,
    runBorder: segment.runBorder,
    clusters,
    ruby: segment.ruby && moveRuby(segment.ruby, { xPt, yPt: line.baselinePt }),
    rubyBasePiece: segment.rubyBasePiece,
    tateChuYoko: segment.tateChuYoko,
    optionalHyphenGlyph: segment.optionalHyphenGlyph,
    trailingSpaceCompressionPt: segment.trailingSpaceCompressionPt,
    origin,
    bounds: { ...lineBox, widthPt: advancePt },
    highlightBounds,
    advancePt,
    direction: isRtl ? "rtl" : "ltr",
    paintOps: isRtl ? turnRtl(paintOps, clusters, segment.text) : paintOps,
    decorations: retainedGeometry
      ? decorationsOf(retainedGeometry, decorationOrigin, ownedPt, {
          color: ownColorOf(segment.color),
          isMirrored: underlineOverSide,
        }).flatMap((line) =>
          isWordUnderline(line)
            ? underlineWords(line, { text: segment.text, clusters: split.clusters, isRtl })
            : line,
        )
      : [],
    emphasisGlyphs:
      retainedGeometry?.emphasis &&
      planEmphasisGlyphs(
        retainedGeometry.emphasis,
        { xPt: origin.xPt, yPt: decorationOrigin.yPt },
        clusters,
        paintOps.some((op) => op.glyphOrientation === "upright") ? origin.yPt : undefined,
      ),
    highlightFragments: groundBehind(
      segment,
      highlightBounds,
      exactLineSpacing ? lineBox : undefined,
    ),
    ownedTrailingSlackPt: trailingPt || undefined,
  };
}

/** Lines of an exact height are coloured as a whole, but for what is highlighted. */
function groundBehind(
  { highlight, background }: Pick<RetainedTabSegment, "highlight" | "background">,
  textBox: RectPt,
  exactLineBox: RectPt | undefined,
): TextPlacement["highlightFragments"] {
  // A highlight wins over a background and keeps to the text box even on a line of exact height.
  if (highlight) return [{ rect: textBox, color: highlight }];
  return background ? [{ rect: exactLineBox ?? textBox, color: background }] : undefined;
}

/**
 * The ruby's origins are relative to the left edge of its base text and to the baseline. Moving
 * copies keeps the segment's own ruby fit for another placement.
 */
function moveRuby({ text, paintOps }: RetainedRuby, { xPt, yPt }: PointPt): RetainedRuby {
  const moved = paintOps.map((op) => ({
    ...op,
    origin: { xPt: op.origin.xPt + xPt, yPt: op.origin.yPt + yPt },
  }));
  return { text, paintOps: moved };
}

function boxAbout(
  { xPt, yPt }: PointPt,
  widthPt: number,
  { ascentPt, descentPt }: FontBox,
): RectPt {
  // As y grows downwards, the ascent is taken off: a baseline at 100 with an ascent of 9 and a
  // descent of 3 gives a box from 91 to 103.
  return { xPt, yPt: yPt - ascentPt, widthPt, heightPt: ascentPt + descentPt };
}

function widenLast(clusters: readonly RetainedCluster[], byPt: number) {
  const last = clusters.at(-1);
  // With no clusters or no gap the same list is handed back, which spares a copy for unstretched
  // text.
  if (!last || byPt === 0) return clusters;
  return clusters.with(-1, { ...last, advancePt: last.advancePt + byPt });
}

/** Spaces at the end of right-to-left text, and the gap behind it, stand to its left. */
function blankBefore(
  { text, fitText }: RetainedTextSegment,
  clusters: readonly RetainedCluster[],
  gapPt: number,
): number {
  const visible = text.trimEnd().length;
  // Text of nothing but spaces has no letters to move, so its origin stays at the pen.
  if (visible === 0) return 0;
  // Behind trailing spaces the gap already sits in the last cluster, so adding it would count it
  // twice. A space of 4 with a gap of 3 gives 7; without a space the gap alone gives 3.
  const blankPt = visible === text.length ? gapPt : advanceFrom(clusters, visible);
  return blankPt + (fitText?.trailingPadPt ?? 0);
}

/** Several calls for one text are put in the order in which they are seen. */
function turnRtl(
  paintOps: readonly TextPaintOp[],
  clusters: readonly RetainedCluster[],
  text: string,
): readonly TextPaintOp[] {
  const turned = paintOps.map((op): TextPaintOp => {
    // Trailing spaces are left out because the origin already lies past them; a call of spaces
    // alone keeps its text.
    const visible = op.text.trimEnd() || op.text;
    return { ...op, text: visible, direction: "rtl" };
  });
  // A single call has nothing to be ordered against and keeps its offset.
  if (turned.length < 2) return turned;
  const visibleEnd = text.trimEnd().length;
  const levels = bidiLevelsOf(text, "rtl");
  // Calls that lie wholly in the trailing spaces are dropped, as their width is part of the blank
  // before the origin.
  const shown = turned.filter(({ range }) => range.start < visibleEnd);
  // Each width is the difference of two sums that run to the text's end. With clusters of 5, 6 and
  // 7, a call over the first two is 18 - 7 = 11 wide. A call that reaches into the trailing spaces
  // is measured only up to them.
  const positions = visualOrderFromLevels(
    shown.map(({ range, offset }) => ({
      xPt: offset.xPt,
      level: levels[range.start]!,
      advancePt:
        advanceFrom(clusters, range.start) - advanceFrom(clusters, Math.min(range.end, visibleEnd)),
    })),
  );
  return shown.map((op, index) => ({ ...op, offset: { ...op.offset, xPt: positions[index]! } }));
}

function decorationsOf(
  geometry: RetainedTypography,
  origin: PointPt,
  advancePt: number,
  { color, isMirrored }: { readonly color: string | undefined; readonly isMirrored: boolean },
): DecorationLine[] {
  const lines = planDecorationLines({ ...geometry, origin, advancePt, color });
  if (!isMirrored) return lines;
  const { ascentPt, descentPt } = geometry.base;
  // Underlines are mirrored about the middle of the font's box: for a baseline at 100, an ascent
  // of 9 and a descent of 3 that is 97.
  return mirrorUnderlines(lines, origin.yPt + (descentPt - ascentPt) / 2);
}

/**
 * A tab has no words, so underlines meant for words alone are filtered out, while its other lines
 * run over the full width.
 */
export function placeTab(
  segment: RetainedTabSegment,
  xPt: number,
  { line, exactLineSpacing, underlineOverSide }: LinePlacementRequest,
): TabPlacement {
  const { range, sourceRunIndex, measuredWidthPt, leader, leaderShape } = segment;
  const { baselineShiftPt, retainedGeometry } = segment;
  const bounds = { xPt, yPt: line.topPt, widthPt: measuredWidthPt, heightPt: line.advancePt };
  // No text colour is handed on for a tab's lines, unlike for those of text.
  const look = { color: undefined, isMirrored: underlineOverSide };
  const origin = { xPt, yPt: line.baselinePt + baselineShiftPt };
  return {
    kind: "tab",
    range,
    sourceRunIndex,
    bounds,
    advancePt: measuredWidthPt,
    leader,
    leaderGlyphs: leaderShape && planLeaderGlyphs(bounds, origin.yPt, leaderShape),
    decorations:
      retainedGeometry &&
      decorationsOf(retainedGeometry, origin, measuredWidthPt, look).filter(
        (line) => !isWordUnderline(line),
      ),
    highlightFragments:
      retainedGeometry &&
      groundBehind(
        segment,
        boxAbout(origin, measuredWidthPt, retainedGeometry.base),
        exactLineSpacing ? bounds : undefined,
      ),
    runBorder: segment.runBorder,
  };
}

/**
 * What is neither text nor tab; these kinds reach the default branch where the line's items are
 * placed.
 */
type ObjectSegment = Exclude<RetainedSegment, RetainedTextSegment | RetainedTabSegment>;

export function placeObject(
  segment: ObjectSegment,
  xPt: number,
  { topPt, baselinePt, advancePt }: LineToPlace,
): RetainedPlacement {
  // An anchor host has the line's height but no width, and its measured width is kept out of the
  // record.
  if (segment.kind === "anchor-host") {
    const { measuredWidthPt, ...host } = segment;
    return {
      ...host,
      bounds: { xPt, yPt: topPt, widthPt: 0, heightPt: advancePt },
      baselinePt,
    };
  }
  // The measures are taken out here so that the spread below doesn't carry them into the placement
  // beside the bounds made from them.
  const {
    measuredWidthPt,
    widthPt,
    heightPt,
    topOffsetPt,
    leftOffsetPt = 0,
    clipToLine,
    ...object
  } = segment;
  const yPt = baselinePt + topOffsetPt;
  // The clip is measured from the object's own top. For a line from 100 to 114 and an object at 91
  // it runs from 9 to 23. The advance is the measured width, which may differ from the drawn one.
  return {
    ...object,
    bounds: { xPt: xPt + leftOffsetPt, yPt, widthPt, heightPt },
    lineClip: clipToLine && { topPt: topPt - yPt, bottomPt: topPt + advancePt - yPt },
    advancePt: measuredWidthPt,
  };
}

/** They stand on one grid for the whole page: those of neighbouring lines lie below each other. */
function planLeaderGlyphs(
  interval: RectPt,
  baselinePt: number,
  { advancePt, text, ...look }: NonNullable<RetainedTabSegment["leaderShape"]>,
): PositionedGlyph[] {
  // Grid points are multiples of the advance from x = 0, and only whole cells within the tab are
  // filled. An advance of 3 in a tab from 100 to 120 gives cells 34 to 40: six repeats from 102.
  // The small tolerance keeps a cell that rounding would put just outside.
  const first = Math.ceil(interval.xPt / advancePt - 1e-6);
  const end = Math.floor((interval.xPt + interval.widthPt) / advancePt + 1e-6);
  // A tab too narrow for one cell gets no leader; this also keeps a negative count from the
  // repeat, which would throw.
  if (end <= first) return [];
  const origin = { xPt: first * advancePt, yPt: baselinePt };
  return [{ ...look, text: text.repeat(end - first), origin }];
}
