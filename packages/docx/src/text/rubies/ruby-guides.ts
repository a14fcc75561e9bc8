// The small text over a ruby's base, cut into the units that are drawn one by one: its
// graphemes, so that they can be spread over the base. Letters that join stay together.
// Pens count from the start of the guide.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import type { RubyText, RubyUnit } from "../segments/segment-records.ts";
import { routeCanvasFont } from "../shaping/font-routes.ts";
import type { LayoutServices } from "../shaping/layout-services.ts";
import { fontSlots, rubyGuideShapeRequest, slotFontFamily } from "../shaping/shape-request.ts";
import type {
  ShapedCluster,
  ShapedSpan,
  ShapeRequest,
  TextLayoutService,
} from "../shaping/shaping-records.ts";
import { isArabicOnlyText } from "../shaping/text-classes.ts";
import { visualOrderWithRubyGroups } from "./visual-order.ts";

/**
 * What computeRubyCell needs of a guide: the advance is measured against the base, the spans give
 * the height of the box, and the units are handed on for drawing.
 */
export interface RubyGuide {
  readonly advancePt: number;
  readonly spans: readonly ShapedSpan[];
  /** Units stand in the order in which they are seen. */
  readonly units: readonly RubyUnit[];
}

interface GuidePiece {
  /**
   * Offset of the piece in the whole text of the guide, in UTF-16 units. Pieces are stored in
   * typed order, so this still tells where a piece belongs after reordering.
   */
  readonly start: number;
  readonly request: ShapeRequest;
  readonly rtl: boolean;
  /** Neighbours of one look are shaped as one text. */
  readonly look: string;
}

/**
 * Cuts the guide into pieces of one look, shapes them in visual order and turns each span into
 * units. Ranges of units are shifted to count in the whole guide text, and pens to count from its
 * start.
 */
export function shapeRubyGuide(
  base: ShapeRequest,
  ruby: RubyText,
  services: LayoutServices,
  { baseRtl, isVertical }: { readonly baseRtl: boolean; readonly isVertical: boolean },
): RubyGuide {
  const pieces = guidePieces(base, ruby);
  const items = pieces.map(({ request, rtl }) => ({ text: request.text, rtl }));
  // Down the page the base direction is ignored, so pieces are ordered as on a line from left to
  // right.
  const { order } = visualOrderWithRubyGroups(items, baseRtl && !isVertical, "line-level");
  const unitsOf = isVertical ? verticalUnits : horizontalUnits;
  const spans: ShapedSpan[] = [];
  const units: RubyUnit[] = [];
  let advancePt = 0;
  // Pens follow the visual order while ranges keep the typed one. If a piece that starts at 2 is
  // seen first, its units begin at pen 0 but still at offset 2.
  for (const index of order) {
    const { start, request } = pieces[index]!;
    const shape = services.text.shape(request);
    for (const span of shape.spans) {
      const own = unitsOf(span, request, services);
      for (const unit of own) {
        units.push({
          ...unit,
          start: start + unit.start,
          end: start + unit.end,
          penPt: advancePt + unit.penPt,
        });
      }
      // In vertical text the span's own advance is a width along a horizontal line, so the room
      // comes from the units instead. The next span starts behind that sum.
      advancePt += isVertical ? own.reduce((sum, unit) => sum + unit.advancePt, 0) : span.advancePt;
    }
    spans.push(...shape.spans);
  }
  return { advancePt, spans, units };
}

function guidePieces(base: ShapeRequest, ruby: RubyText): GuidePiece[] {
  // A guide without runs counts as one run without fonts, which then takes those of the base.
  const { text, fontSizePt, guideRuns = [{ text }] } = ruby;
  const pieces: GuidePiece[] = [];
  let start = 0;
  for (const run of guideRuns) {
    const request = { ...guideRequest(base, run), fontSizePt };
    const { weight, style, complexScript, fontHint } = request;
    const families = fontSlots.map((slot) => slotFontFamily(request, slot));
    // Holds all that may keep two runs apart, with the resolved family of each slot. Anything new
    // that guideRequest varies by run must go in here, or runs that differ in it would be joined.
    const look = [run.rtl, weight, style, complexScript, fontHint, ...families].join("|");
    const last = pieces.at(-1);
    // Letters can only join across the edge of two runs if both are shaped together. The joined
    // piece keeps its first start: "ab" and "cd" become "abcd" at 0, and the next run starts at 4.
    if (last?.look === look) {
      const joined = { ...request, text: last.request.text + run.text };
      pieces[pieces.length - 1] = { ...last, request: joined };
    } else {
      pieces.push({ start, request, rtl: run.rtl === true, look });
    }
    start += run.text.length;
  }
  return pieces;
}

type GuideRun = NonNullable<RubyText["guideRuns"]>[number];

/** A run without a word about its fonts is set in those of the base. */
function guideRequest(base: ShapeRequest, run: GuideRun): ShapeRequest {
  // The bold, italic and hint settings of a run count only if it names fonts too; otherwise this
  // plain request is returned as it is.
  const plain = rubyGuideShapeRequest(base, run.text);
  const { fonts } = run;
  if (!fonts) return plain;
  const complexScript = run.rtl || run.cs || false;
  // Complex script has its own pair of settings: a run from right to left with bold set but not
  // boldCs gets weight 400.
  const [bold, italic] = complexScript ? [run.boldCs, run.italicCs] : [run.bold, run.italic];
  const familyOf = (slot: (typeof fontSlots)[number]) => fonts[slot] ?? slotFontFamily(base, slot);
  // The families are already resolved here, so the theme fonts are cleared along with them. A slot
  // that the run leaves out takes the family of the base.
  return {
    ...plain,
    fonts: {
      ascii: familyOf("ascii"),
      highAnsi: familyOf("highAnsi"),
      eastAsia: familyOf("eastAsia"),
      complexScript: familyOf("complexScript"),
    },
    themeFonts: undefined,
    themeFontPresence: undefined,
    weight: bold ? 700 : 400,
    style: italic ? "italic" : "normal",
    complexScript,
    fontHint: run.fontHint,
  };
}

const joiningDownwards = /[\p{Script=Mongolian}\p{Script=Phags_Pa}]/u;

/** Text from right to left stays in one piece, since most of its letters join. */
function holdsTogether(text: string): boolean {
  return hasRtlText(text) || joiningDownwards.test(text);
}

/**
 * Makes one unit of each cluster, but merges neighbours that both hold together. The clusters "a",
 * alef, bet, "b" give three units, with alef and bet in one. Pens count from the start of the
 * span.
 */
function horizontalUnits(
  span: ShapedSpan,
  request: ShapeRequest,
  { text: service }: LayoutServices,
): RubyUnit[] {
  const face = faceOf(span);
  // In a span of Arabic alone each cluster counts as joining, so the whole span ends up as one
  // unit.
  const kerning = isArabicOnlyText(span.text) ? "normal" : "none";
  const { ascentPt, descentPt } = span;
  const units: RubyUnit[] = [];
  let joins = false;
  for (const { range, offsetPt, advancePt } of spanClusters(span, request, service)) {
    const text = request.text.slice(range.start, range.end);
    const joinsBefore = joins;
    joins = kerning === "normal" || holdsTogether(text);
    const last = units.at(-1);
    if (last && joins && joinsBefore) {
      const joined = { text: last.text + text, end: range.end };
      units[units.length - 1] = { ...last, ...joined, advancePt: last.advancePt + advancePt };
    } else {
      const faceBoxPt = { ascentPt, descentPt };
      units.push({ ...face, ...range, text, penPt: offsetPt, advancePt, kerning, faceBoxPt });
    }
  }
  return units;
}

/** Places count from the span's start along the line. */
function spanClusters(
  { start, end }: ShapedSpan,
  request: ShapeRequest,
  service: TextLayoutService,
): ShapedCluster[] {
  // The service measures the whole request, so only clusters that lie fully inside this span are
  // kept. Offsets of 30 and 36 then become 0 and 6.
  const clusters = service
    .clusters(request)
    .filter(({ range }) => range.start >= start && range.end <= end);
  const originPt = clusters[0]?.offsetPt ?? 0;
  return clusters.map((cluster) => ({ ...cluster, offsetPt: cluster.offsetPt - originPt }));
}

function faceOf({ font, fontRoute }: ShapedSpan) {
  return { fontRoute, fontWeight: font.weight, fontStyle: font.style };
}

/**
 * Plans the span as cells down the page. A cell stays one unit unless it lies sideways and its
 * letters don't hold together; then each letter becomes a unit.
 */
function verticalUnits(
  span: ShapedSpan,
  request: ShapeRequest,
  { text: service, verticalGlyphMeasurement }: LayoutServices,
): RubyUnit[] {
  const { font, fontRoute } = span;
  const cells = verticalGlyphMeasurement.planRun({
    text: span.text,
    font: routeCanvasFont(fontRoute, request.fontSizePt, font.weight, font.style),
    fontKerning: "none",
    fontSizePt: request.fontSizePt,
    letterSpacingPt: 0,
    charScale: 1,
  });
  const clusters = spanClusters(span, request, service);
  let cellStartPt = 0;
  return cells.flatMap((cell) => {
    const { range, orientation, originPt, advancePt, drawOffsetPt } = cell;
    const startPt = cellStartPt;
    cellStartPt += advancePt;
    // Cell ranges count within the span's text. Adding the span's start makes them comparable with
    // cluster ranges, which count in the request's text.
    const unit: RubyUnit = {
      ...faceOf(span),
      start: span.start + range.start,
      end: span.start + range.end,
      text: cell.text,
      penPt: originPt,
      advancePt,
      kerning: "none",
      orientation,
      verticalFeature: cell.verticalFeature,
      drawOffsetPt,
    };
    if (orientation !== "sideways" || holdsTogether(unit.text)) return [unit];
    const letters = clusters.filter(
      (it) => it.range.start >= unit.start && it.range.end <= unit.end,
    );
    // Letters keep the cell's orientation and drawing offset, but get their own pens. If earlier
    // cells take 12 and two letters lie at 6 and 9 along the line, their pens are 12 and 15.
    return letters.map((letter) => ({
      ...unit,
      ...letter.range,
      text: request.text.slice(letter.range.start, letter.range.end),
      penPt: startPt + letter.offsetPt - letters[0]!.offsetPt,
      advancePt: letter.advancePt,
    }));
  });
}
