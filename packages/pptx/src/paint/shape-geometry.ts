// Fill, line and arrowheads of a shape. Connectors and callouts stop where their
// arrowheads begin, and straight lines may be several lines side by side.

import type { Point } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import {
  type LineEndTrims,
  lineEndTrims,
  restrokeTrimmedOutline,
} from "@orvane/core/drawingml/connector-restroke";
import { customLineEnds, customOutlines } from "@orvane/core/drawingml/custom-geometry";
import { contextForLine } from "@orvane/core/drawingml/draw-shape";
import type { Line, LineEnd, Rect } from "@orvane/core/drawingml/drawing-records";
import { fillBrush } from "@orvane/core/drawingml/fill-brush";
import { drawLineEnds } from "@orvane/core/drawingml/line-end-painter";
import { lineEndInset } from "@orvane/core/drawingml/line-ends";
import {
  type LineLikeShape,
  lookupPresetShape,
  type PresetEnd,
} from "@orvane/core/drawingml/preset-geometry";
import {
  drawOutlines,
  drawPresetGeometry,
  type PresetPassOptions,
} from "@orvane/core/drawingml/preset-pass";
import { replayRetainedPath } from "@orvane/core/drawingml/retained-path";
import type { ShapeElement } from "@orvane/core/models/slide";
import { emuPerPoint } from "../text/text-setting.ts";
import { paintImageFill } from "./box-fill.ts";
import { addSilhouette, type ElementOutline } from "./element-outline.ts";
import { applyStroke, strokeStraightLine } from "./line-stroke.ts";
import { paintInside } from "./paint-inside.ts";
import type { SlidePainting } from "./slide-painting.ts";
import { shownImage } from "./slide-pictures.ts";

/** `onFilled` is told once, after the first fill and before any line. */
export function paintShapeGeometry(
  target: Context2d,
  shape: ShapeElement,
  outline: ElementOutline,
  frame: Rect,
  painting: SlidePainting,
  onFilled?: (context: Context2d) => void,
): void {
  const { fill, stroke: line, rotation } = shape;
  const { scale } = painting;
  const { x, y, w, h } = frame;
  // All drawing below goes through this context and not through the target that was passed in.
  const context = contextForLine(target, line);
  const patternScale = emuPerPoint * scale;
  const brush = fillBrush(
    fill,
    context,
    x,
    y,
    w,
    h,
    rotation,
    patternScale,
    undefined,
    (sink, left, top, width, height) =>
      addSilhouette(sink, outline, { x: left, y: top, w: width, h: height }),
  );
  // Runs when the outline is the current path. It does nothing for a shape without a line, so the
  // drawing passes can be given it in any case.
  const stroke = () => {
    if (!line) return;
    applyStroke(context, line, scale, frame, rotation);
    context.stroke();
  };
  const filled = () => onFilled?.(context);
  const options: PresetPassOptions = {};
  // A picture that could not be decoded leaves paintFill unset, and the brush is then all that the
  // fill has.
  if (fill?.fillType === "image" && shownImage(painting.pictures, fill)) {
    options.paintFill = (_, path, fillRule) => {
      // The picture is painted over the frame and kept to the path of this pass; the fill rule
      // goes along so that holes in the path stay open.
      paintInside(
        context,
        frame,
        (sink) => replayRetainedPath(sink, path),
        (layer) => paintImageFill(layer, fill, shape, frame, painting),
        fillRule,
      );
      return true;
    };
  }

  if (outline.kind === "custom") {
    const { subpaths, paint } = outline;
    // The order matters: the ends decide the trims, the trims shorten the outlines, and the
    // arrowheads are drawn last, over the shortened line.
    const ends = line ? customLineEnds(subpaths, frame) : {};
    const insetOf = (end: LineEnd | undefined) =>
      line && end ? lineEndInset(end, line, scale, emuPerPoint) : 0;
    // The head belongs to the start of the path and the tail to its end. A side without an open
    // end or an arrowhead is trimmed by 0.
    const headTrim = ends.start ? insetOf(line?.headEnd) : 0;
    const tailTrim = ends.end ? insetOf(line?.tailEnd) : 0;
    const outlines = customOutlines(subpaths, paint, frame, headTrim, tailTrim);
    drawOutlines(context, outlines, brush, stroke, filled, options);
    if (line) drawLineEnds(context, ends, line, scale, emuPerPoint, frame, rotation, patternScale);
    return;
  }

  const { name, adjustments } = outline;
  const isBundle = isStraightBundle(name, line);
  const trims = lineEndTrims(name, line, scale, emuPerPoint, isBundle);
  // When the line has to be drawn again in a shorter form, the preset must leave out its last
  // stroke, or the full line would show beneath the arrowheads.
  const skipTrailingStroke = trims?.restroke !== undefined;
  drawPresetGeometry(context, name, x, y, w, h, adjustments, brush, stroke, filled, {
    ...options,
    skipTrailingStroke,
  });
  // Without trims there are no ends to look up, and the preset pass above has already drawn all
  // there is.
  const ends = trims && lookupPresetShape(name, x, y, w, h, adjustments);
  if (!line || !ends) return;
  if (isBundle) {
    // Only sets the style; strokeStraightLine draws the lines of the bundle itself, so the stroke
    // helper is not used here.
    applyStroke(context, line, scale, frame, rotation);
    strokeBetweenEnds(context, ends, trims, line);
  } else if (skipTrailingStroke) {
    context.beginPath();
    // The path is stroked only if the restroke reports that it added one.
    if (restrokeTrimmedOutline(context, trims, name, ends, x, y, w, h, adjustments)) stroke();
  }
  drawLineEnds(context, ends, line, scale, emuPerPoint, frame, rotation, patternScale);
}

function isStraightBundle(name: string, line: Line | null | undefined): boolean {
  // A missing line or a missing cmpd counts as single. The names are compared in lower case, so a
  // name must come in that form to match.
  return (name === "line" || name === "straightconnector1") && (line?.cmpd ?? "sng") !== "sng";
}

function strokeBetweenEnds(
  context: Context2d,
  { start, end }: LineLikeShape,
  { headTrim, tailTrim }: LineEndTrims,
  line: Line,
): void {
  // Arrowheads that meet or overlap leave nothing between them: a length of 10 with trims of 6 and
  // 5 draws no line. Without this the shortened line would run backwards.
  if (Math.hypot(end.x - start.x, end.y - start.y) <= headTrim + tailTrim) return;
  strokeStraightLine(context, pulledBack(start, headTrim), pulledBack(end, tailTrim), line);
}

function pulledBack({ x, y, angle }: PresetEnd, distance: number): Point {
  // The angle has to point out of the line for this to shorten it. An end at x = 100 with angle 0
  // and distance 5 moves to 95; a start at x = 0 with angle pi moves to 5.
  return { x: x - distance * Math.cos(angle), y: y - distance * Math.sin(angle) };
}
