// Text that fills a shape, as watermarks do: shaped once, at any size, and stretched when
// it is painted.

import type { SolidFill } from "@orvane/core/drawingml/drawing-records";
import type { TextWarp } from "@orvane/core/drawingml/text-warp";
import { textWarpOf } from "@orvane/core/drawingml/text-warp-presets";
import type { ShapeRun } from "@orvane/core/models/word-drawings";
import type { TextRun } from "@orvane/core/models/word-text";
import type { RectPt } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import { inFamily } from "../text/shaping/shape-request.ts";
import type { TextLayoutService } from "../text/shaping/shaping-records.ts";
import type { WatermarkTextCommand } from "./drawing-command.ts";
import { shapeLine } from "./shape-line.ts";
import { type ShapePlace, shadowPasses, turnOfShape } from "./shape-place.ts";
import { textPathWarp } from "./text-path-warp.ts";

/**
 * Plans the paint commands for text that is stretched or bent to a shape: shadows first, then
 * fill, then outline, all sharing the same shaped spans. A shape with a text path of its own goes
 * straight to planTextPath. Text in a box goes through bentTextOf, which accepts or refuses it,
 * and then planBentText, which rewrites it as a shape with a text path and hands that on. Nothing
 * is kept between calls.
 */
const STRETCHED_SIZE_PT = 36;

/** A shape may carry a text path that is switched off; then it is drawn itself. */
export function showsTextPath({ textPath }: Pick<ShapeRun, "textPath">): boolean {
  // A missing flag counts as on; an explicit false is needed to switch the path off.
  return textPath !== undefined && textPath.on !== false && textPath.textPathOk !== false;
}

export interface BentText {
  /** Its first run decides how all of it looks. */
  readonly runs: readonly TextRun[];
  readonly warp: TextWarp;
  /** Where the text stands along its path. */
  readonly alignment: WatermarkTextCommand["alignment"];
}

/**
 * Left, justified and unset alignment have no entry here and end up as "l".
 */
const alignments: ReadonlyMap<string, BentText["alignment"]> = new Map([
  ["center", "ctr"],
  ["right", "r"],
]);

/** A single paragraph that its shape bends; more of them stay as they are. */
export function bentTextOf({
  textWarp,
  textBoxContent = [],
}: Pick<ShapeRun, "textWarp" | "textBoxContent">): BentText | undefined {
  const warp = textWarp && textWarpOf(textWarp.preset, textWarp.adjust);
  // Empty paragraphs are dropped before counting, so a line of text followed by one still bends.
  // Blocks of other kinds stay in and lead to a refusal below.
  const [only, ...others] = textBoxContent.filter(
    (block) => block.type !== "paragraph" || block.runs.length > 0,
  );
  if (!warp || only?.type !== "paragraph" || others.length > 0) return undefined;
  const runs = only.runs.filter((run) => run.type === "text");
  const hasText = runs.some(({ text }) => text.trim() !== "");
  // The runs are later joined into one string, where anything but text would be lost, so a single
  // other run refuses the whole paragraph.
  if (!hasText || runs.length < only.runs.length) return undefined;
  return { runs, warp, alignment: alignments.get(only.alignment ?? "") ?? "l" };
}

export function planBentText(
  shape: ParagraphShapeRun,
  { rect, turn = turnOfShape(shape, { rect }) }: ShapePlace,
  { runs: [first, ...others], warp, alignment }: BentText,
  service: TextLayoutService,
): readonly WatermarkTextCommand[] {
  if (!first) return [];
  const { textInsetL = 0, textInsetT = 0, textInsetR = 0, textInsetB = 0 } = shape;
  // Large insets could leave a negative side: a width of 10 with 7.2 on the left and right gives
  // -4.4, which becomes 1.
  const inner: RectPt = {
    xPt: rect.xPt + textInsetL,
    yPt: rect.yPt + textInsetT,
    widthPt: Math.max(1, rect.widthPt - textInsetL - textInsetR),
    heightPt: Math.max(1, rect.heightPt - textInsetT - textInsetB),
  };
  const color = first.color ?? shape.defaultTextColor ?? "000000";
  const edge = first.letterEdge?.kind === "outline" ? first.letterEdge : undefined;
  // Without an edge there is always a fill, so planTextPath has something to paint; a hollow edge
  // leaves just the outline. Bands stretch the text, while along a path it keeps the first run's
  // size.
  const letters: ParagraphShapeRun = {
    type: "shape",
    widthPt: inner.widthPt,
    heightPt: inner.heightPt,
    ...(!edge?.isHollow && { fill: solid(color) }),
    ...(edge && { stroke: edge.color ?? color, strokeWidth: edge.widthPt }),
    ...(edge?.dashStyle && { strokeDash: edge.dashStyle }),
    textPath: {
      string: [first, ...others].map(({ text }) => text).join(""),
      fitShape: warp.kind === "bands",
      trim: true,
      fontSizePt: first.fontSize,
      ...(first.fontFamily && { fontFamily: first.fontFamily }),
      bold: first.bold,
      italic: first.italic,
    },
  };
  // The warp has to be passed, as these letters carry no subpaths from which the default could
  // make one.
  const commands = planTextPath(letters, { rect: inner, turn }, service, warp);
  return commands.map((command) => ({ ...command, alignment }));
}

function solid(color: string): SolidFill {
  return { fillType: "solid", color };
}

export function planTextPath(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  service: TextLayoutService,
  warp = textPathWarp(shape),
): readonly WatermarkTextCommand[] {
  const { textPath, fill, fillOpacity = 1 } = shape;
  const line = shapeLine(shape);
  // A missing size is not zero: it passes here and becomes 36 below.
  if (!textPath?.string.trim() || textPath.fontSizePt === 0 || !(fill || line)) return [];
  const { string: text, fitShape = false, fontFamily: font, bold, italic, trim } = textPath;
  // The size of text that is stretched says nothing, and is often a single point.
  const fontSizePt = fitShape ? STRETCHED_SIZE_PT : (textPath.fontSizePt ?? STRETCHED_SIZE_PT);
  const { spans, inkBounds, advancePt, ascentPt, descentPt } = service.shape({
    text,
    fontSizePt,
    ...inFamily(font || undefined),
    weight: bold ? 700 : 400,
    style: italic ? "italic" : "normal",
  });
  const ink = (trim && inkBounds) || { xMinPt: 0, xMaxPt: advancePt, ascentPt, descentPt };
  // Measured from the baseline with y growing downwards, hence the minus: an ascent of 27 and a
  // descent of 9 give a top of -27 and a height of 36.
  const sourceBounds = {
    xPt: ink.xMinPt,
    yPt: -ink.ascentPt,
    widthPt: ink.xMaxPt - ink.xMinPt,
    heightPt: ink.ascentPt + ink.descentPt,
  };
  // Put as a negation so that NaN is turned away along with zero and negative sizes.
  if (!(sourceBounds.widthPt > 0 && sourceBounds.heightPt > 0)) return [];
  const letters: WatermarkTextCommand = {
    kind: "watermark-text",
    rect: place.rect,
    turn: turnOfShape(shape, place),
    opacity: 1,
    warp,
    ...(textPath.fitPath && { fitPath: true }),
    fitShape,
    fontSizePt,
    sourceBounds,
    spans: spans.map(({ text, advancePt, fontRoute, font: { weight, style } }) => ({
      text,
      advancePt,
      fontRoute,
      fontWeight: weight,
      fontStyle: style,
    })),
  };
  // A shadow holds fill and outline in one command, since both share its colour and opacity. The
  // line's own fill is cleared so that the shadow's colour stands alone.
  const shadows = shadowPasses(shape, place.rect).map(
    ({ rect, color, opacity, projection }): WatermarkTextCommand => ({
      ...letters,
      rect,
      ...(fill && { fill: solid(color) }),
      ...(line && { outline: { ...line, color, fill: undefined } }),
      opacity,
      projection,
    }),
  );
  return [
    ...shadows,
    ...(fill ? [{ ...letters, fill, opacity: fillOpacity }] : []),
    // Seen through or not, letters have a line that isn't.
    ...(line ? [{ ...letters, outline: line }] : []),
  ];
}
