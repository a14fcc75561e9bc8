// Paints a whole shape: fill, line and arrowheads, turned and mirrored with its frame.

import { multiply, rotation, translation } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { parseColor } from "./colours.ts";
import type { ImageFill, Line, Rect } from "./drawing-records.ts";
import { type LayerPainter, paintAsOne, paintInside, paintMasked } from "./effect-layer.ts";
import { opsEnclosureBox } from "./enclosure-box.ts";
import { type FillPlace, fillBrush } from "./fill-brush.ts";
import { type LineTip, lineEndBrush, paintLineEnd } from "./line-end-painter.ts";
import { strokePath } from "./long-strokes.ts";
import { isRectOrShapeRadialGradient } from "./path-gradient.ts";
import { pathFillShade } from "./preset-geometry.ts";
import { contextEnclosureBox, enclosureRecordingContext } from "./recording-context.ts";
import { grownRect } from "./rect-bounds.ts";
import { acquireRetainedGeometry } from "./retained-geometry.ts";
import { type PathSink, replayRetainedPath } from "./retained-path.ts";
import {
  type DrawingmlShape,
  MOST_SHAPE_WORK,
  type ResolvedArrow,
  type ResolvedShapeGeometry,
  type ResolvedShapePath,
  resolveShapeGeometry,
  type ShapeTransform,
  shapeTransform,
} from "./shape-geometry.ts";
import { applyResolvedStroke, lineColor, type ResolvedStroke } from "./stroke.ts";
import { strokeInside, strokeSideBySide } from "./stroke-side-by-side.ts";

/** Paints a picture over a box of a shape that is turned so. It may reach beyond the box. */
export type PicturePainter = (context: Context2d, box: Rect, turn: ShapeTransform) => void;

export interface ShapePainting {
  /** Shapes and lines can be filled with a picture. This paints it, unless it cannot be shown. */
  readonly pictureOf?: ((fill: ImageFill) => PicturePainter | undefined) | undefined;
  /**
   * Called once, after the first fill and before any line. `paintFilled` leaves something wherever
   * the shape is filled: pictures may be cut out.
   */
  readonly onFilled?: ((context: Context2d, paintFilled: LayerPainter) => void) | undefined;
}

/** `scale` turns points, in which lines are measured, into the units that the context draws in. */
export function drawShape(
  context: Context2d,
  shape: DrawingmlShape,
  scale: number,
  painting?: ShapePainting,
): void {
  applyShapeTransform(context, shape, () => drawUprightShape(context, shape, scale, painting));
}

/** The context is turned and mirrored as the shape is. */
export function drawUprightShape(
  context: Context2d,
  shape: DrawingmlShape,
  scale: number,
  painting: ShapePainting = {},
): void {
  // The context has to be chosen before anything is traced, because a brush that follows the
  // outline later asks this same context how far the path reached.
  const target = contextForLine(context, shape.stroke);
  const painter = new ShapePainter(target, shape, scale, painting);
  painter.paintPaths();
  // The ends come last, over all fills and strokes.
  painter.paintLineEnds();
}

/**
 * Paints one shape once, in the frame that the caller has already turned. Its paths are painted
 * before its line ends, and both use the same geometry, shift and line picture, all settled in the
 * constructor.
 */
class ShapePainter {
  readonly #context: Context2d;
  readonly #shape: DrawingmlShape;
  readonly #scale: number;
  readonly #painting: ShapePainting;
  readonly #geometry: ResolvedShapeGeometry;
  /** How far the shape has moved since its geometry was resolved. */
  readonly #dx: number;
  readonly #dy: number;
  readonly #linePicture: PicturePainter | undefined;

  constructor(context: Context2d, shape: DrawingmlShape, scale: number, painting: ShapePainting) {
    this.#context = context;
    this.#shape = shape;
    this.#scale = scale;
    this.#painting = painting;
    this.#geometry = geometryOf(shape, scale);
    // Geometry resolved at x = 10 for a shape that is now at x = 30 is replayed 20 further right,
    // with no need to resolve it again.
    this.#dx = shape.rect.x - this.#geometry.originX;
    this.#dy = shape.rect.y - this.#geometry.originY;
    const fill = shape.stroke?.fill;
    // Asked for once, so that the outline and the arrowheads show the same picture. It stays
    // undefined for other fills and when the picture cannot be shown.
    this.#linePicture = fill?.fillType === "image" ? painting.pictureOf?.(fill) : undefined;
  }

  /**
   * Takes the paths in order and strokes each right after its own fill, so a later path covers the
   * lines of earlier ones. A path is filled only if it allows it and there is a brush or a
   * picture.
   */
  paintPaths(): void {
    const { fill, rect, transform } = this.#shape;
    const { pictureOf, onFilled } = this.#painting;
    const context = this.#context;
    const drawOutline = (sink: PathSink) =>
      replayRetainedPath(sink, this.#geometry.fillSilhouette, this.#dx, this.#dy);
    const brush = fillBrush(fill, context, { ...this.#fillPlace(), drawOutline });
    const picture = fill?.fillType === "image" ? pictureOf?.(fill) : undefined;
    const paintPicture = (layer: Context2d) => picture?.(layer, rect, transform);
    // Covers the whole silhouette and not just the current path, so `onFilled` gets the complete
    // shape although it is called after the first path. With a picture, the picture itself is
    // painted, so that its clear parts stay clear.
    const paintFilled = (layer: Context2d) => {
      const rule = silhouetteRule(this.#shape.geometry);
      if (picture) paintInside(layer, rect, drawOutline, paintPicture, rule);
      else {
        layer.beginPath();
        drawOutline(layer);
        layer.fill(rule);
      }
    };
    let isFilled = false;
    for (const outline of this.#geometry.paths) {
      const { path, fill: pathFill, fillRule } = outline;
      const trace = (sink: PathSink) => replayRetainedPath(sink, path, this.#dx, this.#dy);
      const isFilling = pathFill !== "none" && (brush ?? picture) !== undefined;
      // Painted before the path is begun below: the shade and the stroke need the context to hold
      // this path, whatever was traced for the picture.
      if (isFilling && picture) paintInside(context, rect, trace, paintPicture, fillRule);
      context.beginPath();
      trace(context);
      if (isFilling) {
        // The shade goes over the brush with the same path, which makes a side of a cube lighter
        // or darker. A picture has no brush, so only the shade is filled over it.
        for (const style of [brush, pathFillShade(pathFill)]) {
          if (!style) continue;
          context.fillStyle = style;
          context.fill(fillRule);
        }
        // Runs between the first fill and that path's stroke, so what it adds lies beneath the
        // lines.
        if (!isFilled) onFilled?.(context, paintFilled);
        isFilled = true;
      }
      this.#strokePath(outline);
    }
  }

  paintLineEnds(): void {
    const { stroke: line } = this.#shape;
    if (!line) return;
    const scale = this.#scale;
    for (const arrow of this.#geometry.arrows) {
      const { end, geometry } = arrow;
      const tip = this.#tipOf(arrow);
      // Each end gets its own box, as its picture is masked separately from the outline's.
      this.#withLinePicture(endBox(tip, geometry), (context) => {
        const brush = lineEndBrush(context, { line, end, tip, scale }, this.#fillPlace());
        paintLineEnd(context, tip, geometry, brush);
      });
    }
  }

  #fillPlace(): FillPlace {
    const { rect, transform } = this.#shape;
    return { rect, rotation: transform.rotationDeg, patternScale: this.#scale };
  }

  /** The context has the path. */
  #strokePath({ path, fill, fillRule, stroke }: ResolvedShapePath): void {
    const { stroke: line } = this.#shape;
    if (!line || !stroke) return;
    const [dx, dy] = [this.#dx, this.#dy];
    const trace = (sink: PathSink) => replayRetainedPath(sink, path, dx, dy);
    const prepare = (pen: Context2d) => applyShapeStrokeStyle(pen, line, stroke, this.#fillPlace());
    const box = () => opsEnclosureBox(path, translation(dx, dy), stroke);
    const isOpen = fill === "none";
    const draw = (context: Context2d) => {
      // Only the shape's own context already holds the path. A layer is another context and would
      // otherwise have nothing to stroke.
      if (context !== this.#context) {
        context.beginPath();
        trace(context);
      }
      const { cmpd: lines = "sng", align } = line;
      const pen = { path, dx, dy, stroke, fillRule, isOpen, prepare };
      // Several lines side by side are tried first, then a line inside the shape. Either may
      // decline by returning false, and the plain centred stroke takes over. An open path has no
      // inside, so its alignment is ignored.
      if (lines !== "sng" && strokeSideBySide(context, { ...pen, lines })) return;
      if (align === "in" && !isOpen && strokeInside(context, pen)) return;
      prepare(context);
      strokePath(context, path, dx, dy);
    };
    if (!this.#strokeUpToEnds(line, box, draw)) this.#withLinePicture(box, draw);
  }

  /** A line must not show through its own ends. False for one that has none, or cannot be seen. */
  #strokeUpToEnds(
    line: Line,
    boxOf: () => Rect | undefined,
    draw: (context: Context2d) => void,
  ): boolean {
    const { arrows } = this.#geometry;
    // The box is worked out only for a see-through line with arrowheads, since an opaque end hides
    // the line beneath it anyway.
    const box = arrows.length > 0 && isSeeThrough(line) ? boxOf() : undefined;
    if (!box) return false;
    return paintAsOne(this.#context, box, (layer) => {
      // The layer needs a recording context of its own, because the line's brush measures the path
      // traced on the context it paints on.
      this.#withLinePicture(boxOf, draw, contextForLine(layer, line));
      // From here on, painting erases. Solid black removes the line wholly under each end, and
      // `paintLineEnds` later fills the gap with the end's own colour. Without it, a half-clear
      // end over a half-clear line would cover about three quarters.
      layer.globalCompositeOperation = "destination-out";
      for (const arrow of arrows) paintLineEnd(layer, this.#tipOf(arrow), arrow.geometry, "#000");
    });
  }

  #tipOf({ tipX, tipY, angle }: ResolvedArrow): LineTip {
    return { x: this.#dx + tipX, y: this.#dy + tipY, angle };
  }

  /** What is drawn in one go shows the picture that the line is made of, if it is. */
  #withLinePicture(
    boxOf: () => Rect | undefined,
    draw: (context: Context2d) => void,
    context = this.#context,
  ): void {
    const picture = this.#linePicture;
    const box = picture && boxOf();
    // Without a picture or a box there is nothing to mask, and the line is drawn straight onto the
    // context.
    if (!picture || !box) {
      draw(context);
      return;
    }
    const { rect, stroke, transform } = this.#shape;
    // A centred line reaches half its width beyond the frame, so the picture is stretched to cover
    // that too: a width of 12 at scale 1 adds 6 on each side. A line inside the shape adds
    // nothing.
    const reach = stroke?.align === "in" ? 0 : ((stroke?.width ?? 0) * this.#scale) / 2;
    paintMasked(context, box, draw, (layer) => picture(layer, grownRect(rect, reach), transform));
  }
}

/**
 * One stop or one ink that is not opaque is enough. For a picture only the fill's own alpha
 * counts, not what the picture contains.
 */
function isSeeThrough({ color = "", fill }: Line): boolean {
  switch (fill?.fillType) {
    case "gradient":
      return fill.stops.some((stop) => parseColor(stop.color).alpha < 1);
    case "pattern":
      return [fill.fg, fill.bg].some((ink) => parseColor(ink).alpha < 1);
    case "image":
      return (fill.alpha ?? 1) < 1;
    default:
      return parseColor(fill?.fillType === "solid" ? fill.color : color).alpha < 1;
  }
}

function endBox({ x, y, angle }: LineTip, { path, stroke }: ResolvedArrow["geometry"]) {
  // Returned as a function so that the box is only computed if a picture needs it. The end is
  // turned about its own origin first and then moved to the tip; the other order would swing it
  // around the canvas origin.
  return () => opsEnclosureBox(path, multiply(translation(x, y), rotation(angle)), stroke);
}

/** Outlines inside one another are holes, but parts that overlap are not. */
export function silhouetteRule(geometry: DrawingmlShape["geometry"]): CanvasFillRule {
  // With a single subpath, all outlines are in one path, and even-odd cuts the inner ones out.
  // Several subpaths are separate parts, where even-odd would punch holes into their overlaps.
  return geometry.kind === "custom" && geometry.subpaths.length === 1 ? "evenodd" : "nonzero";
}

/**
 * A shape that brings resolved geometry uses the retained one, which may have been resolved at
 * another place. Otherwise it is resolved now, within the limit on work.
 */
function geometryOf(shape: DrawingmlShape, scale: number): ResolvedShapeGeometry {
  return shape.resolvedGeometry
    ? acquireRetainedGeometry(shape, scale)
    : resolveShapeGeometry(shape, scale, MOST_SHAPE_WORK);
}

export function applyShapeTransform(
  context: Context2d,
  shape: Pick<DrawingmlShape, "rect" | "transform">,
  paint: () => void,
): void {
  const { a, b, c, d, e, f } = shapeTransform(shape);
  context.save();
  try {
    // Multiplies onto the transform in place, so a shape within a turned parent is turned with it.
    context.transform(a, b, c, d, e, f);
    paint();
  } finally {
    // Restores even if painting throws, or whatever is drawn next would be turned as well.
    context.restore();
  }
}

/** A line whose colours follow its outline has to know how far it reaches. */
function contextForLine(context: Context2d, line: Line | null | undefined): Context2d {
  // Only these gradients need the recording; other lines use the context as it is.
  return line?.fill && isRectOrShapeRadialGradient(line.fill)
    ? enclosureRecordingContext(context)
    : context;
}

/** The line is the context's path, which comes from `contextForLine`. */
export function applyShapeStrokeStyle(
  context: Context2d,
  line: Line,
  stroke: ResolvedStroke,
  place: FillPlace,
): void {
  // The plain colour is set first and stays if the line's fill yields no brush.
  context.strokeStyle = lineColor(line);
  applyResolvedStroke(context, stroke);
  if (!line.fill) return;
  // Reads the extent of the path traced so far, so the path must be complete before this is
  // called.
  const enclosure = contextEnclosureBox(context);
  const brush = fillBrush(line.fill, context, { ...place, enclosure });
  if (brush) context.strokeStyle = brush;
}
