// A shape resolved into the paths that paint it: outlines to fill and stroke, ends of
// lines, and the silhouette of what is filled. It is done once, while a page is laid
// out; the result travels with the shape and stays plain data, since others rebuild it.

import { type Affine, multiply, rotation, scaling, translation } from "../canvas/affine.ts";
import { WorkBudgetError } from "../errors/coded-errors.ts";
import { radians } from "../radians.ts";
import { lineEndTrims, restrokeTrimmedOutline } from "./connector-restroke.ts";
import { customLineEnds, customOutlines, emitCustomSubpaths } from "./custom-geometry.ts";
import type {
  CustomGeometry,
  Fill,
  Line,
  LineEnd,
  PathFill,
  PresetGeometry,
  Rect,
} from "./drawing-records.ts";
import { type LineEndGeometry, lineEndGeometry, lineEndInset } from "./line-ends.ts";
import {
  addPresetSilhouette,
  evaluatePresetGeometry,
  lookupPresetShape,
  type PresetEnd,
  presetPathOrRect,
} from "./preset-geometry.ts";
import { type PathSink, type RetainedPath, RetainedPathRecorder } from "./retained-path.ts";
import { type ResolvedStroke, resolveStroke } from "./stroke.ts";
import { WorkMeter } from "./work-meter.ts";

export interface ShapeTransform {
  /** Clockwise, about the centre of the shape's frame. */
  readonly rotationDeg: number;
  readonly flipH: boolean;
  readonly flipV: boolean;
}

/** All lengths in one unit; word processing uses points. */
export interface DrawingmlShape {
  readonly rect: Rect;
  readonly transform: ShapeTransform;
  readonly geometry: PresetGeometry | CustomGeometry;
  readonly stroke?: Line | undefined;
  readonly fill?: Fill | undefined;
  readonly resolvedGeometry?: ResolvedShapeGeometry | undefined;
}

/**
 * One shape may take so much work. A map of a whole country stays below it; what doesn't is
 * made to hang.
 */
export const MOST_SHAPE_WORK = 2 ** 22;

export type FillRule = "nonzero" | "evenodd";

export interface ResolvedShapePath {
  readonly path: RetainedPath;
  /** Absent means a normal fill. */
  readonly fill: PathFill | undefined;
  /**
   * Undefined where the path is not stroked.
   */
  readonly stroke: ResolvedStroke | undefined;
  readonly fillRule: FillRule;
}

export interface ResolvedArrow {
  readonly tipX: number;
  readonly tipY: number;
  /** Where it points, in radians. */
  readonly angle: number;
  readonly end: LineEnd;
  readonly geometry: LineEndGeometry;
}

/** Paths lie where the shape was when it was resolved; it may have moved since. */
export interface ResolvedShapeGeometry {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
  readonly originX: number;
  readonly originY: number;
  /** What the geometry was made from. */
  readonly sourceKey: string;
  readonly paths: readonly ResolvedShapePath[];
  readonly arrows: readonly ResolvedArrow[];
  readonly fillSilhouette: RetainedPath;
  readonly workUnits: number;
}

/** `scale` turns the line's width into the units that the shape is painted in. */
export function resolveShapeGeometry(
  shape: DrawingmlShape,
  scale: number,
  budget = Infinity,
): ResolvedShapeGeometry {
  // Infinity is no safe integer and has to be let through by name, since it is the default and
  // means no limit.
  if (budget !== Infinity && !(Number.isSafeInteger(budget) && budget >= 1)) {
    throw new WorkBudgetError("Invalid DrawingML geometry budget");
  }
  const { rect, geometry } = shape;
  if (!isUsableFrame(shape, scale)) throw new RangeError("Invalid DrawingML geometry frame");
  const meter = new WorkMeter(budget, "DrawingML geometry work budget exceeded");
  const builder = new GeometryBuilder(shape, scale, meter);
  if (geometry.kind === "preset") builder.addPreset(geometry);
  else builder.addCustom(geometry);
  // Put together last, once the meter has counted all paths and arrowheads. The lists are the
  // builder's own and are frozen in place, so it can't add to them afterwards.
  return Object.freeze({
    width: rect.w,
    height: rect.h,
    scale,
    originX: rect.x,
    originY: rect.y,
    sourceKey: sourceKeyOf(shape),
    paths: Object.freeze(builder.paths),
    arrows: Object.freeze(builder.arrows),
    fillSilhouette: Object.freeze(builder.silhouette.commands),
    workUnits: meter.done,
  });
}

/**
 * Zero sizes are allowed, as a level connector has no height. The finite test is needed besides
 * the comparisons, which Infinity would pass.
 */
export function isUsableFrame({ rect, transform }: DrawingmlShape, scale: number): boolean {
  const { x, y, w, h } = rect;
  return (
    [scale, x, y, w, h, transform.rotationDeg].every(Number.isFinite) &&
    scale >= 0 &&
    w >= 0 &&
    h >= 0
  );
}

/** Turns and mirrors the shape about the centre of its frame. */
export function shapeTransform({
  rect,
  transform,
}: Pick<DrawingmlShape, "rect" | "transform">): Affine {
  const { rotationDeg, flipH, flipV } = transform;
  const [x, y] = [rect.x + rect.w / 2, rect.y + rect.h / 2];
  // The right-hand factors apply first: centre to the origin, mirror, turn, move back. For a frame
  // at (110, 20), 100 by 50, and a quarter turn, the centre is (160, 45); the corner (110, 20)
  // goes from (-50, -25) to (25, -50) and ends at (185, -5).
  return multiply(
    multiply(translation(x, y), rotation(radians(rotationDeg))),
    multiply(scaling(flipH ? -1 : 1, flipV ? -1 : 1), translation(-x, -y)),
  );
}

interface KnownKey extends Pick<DrawingmlShape, "stroke" | "fill"> {
  readonly key: string;
}

/** The key asked for last, by geometry: writing down a large freeform takes milliseconds. */
const knownKeys = new WeakMap<DrawingmlShape["geometry"], KnownKey>();

/**
 * Leaves out position, size and transform, so a shape that moves or turns keeps its key.
 */
export function sourceKeyOf({ geometry, stroke, fill }: DrawingmlShape): string {
  const known = knownKeys.get(geometry);
  // Stroke and fill are compared by identity, as the map does with the geometry. Changing any of
  // them in place would bring back the old key, so a changed shape needs new objects. An equal
  // copy merely costs another stringify.
  if (known && known.stroke === stroke && known.fill === fill) return known.key;
  const key = JSON.stringify({ geometry, stroke, fill });
  // There is one entry per geometry: shapes that share it but differ in fill displace each
  // other's.
  knownKeys.set(geometry, { stroke, fill, key });
  return key;
}

/**
 * Gathers the parts of one result. The constructor resolves the stroke, then a single call of
 * addPreset or addCustom fills paths, arrows and silhouette, which the caller reads afterwards.
 * The recorders all charge one meter, so the budget holds for the shape as a whole.
 */
class GeometryBuilder {
  readonly paths: ResolvedShapePath[] = [];
  readonly arrows: ResolvedArrow[] = [];
  readonly silhouette: RetainedPathRecorder;
  readonly #shape: DrawingmlShape;
  readonly #scale: number;
  readonly #meter: WorkMeter;
  readonly #stroke: ResolvedStroke | undefined;

  constructor(shape: DrawingmlShape, scale: number, meter: WorkMeter) {
    const { stroke } = shape;
    this.#shape = shape;
    this.#scale = scale;
    this.#meter = meter;
    meter.charge(1 + (stroke?.customDash?.length ?? 0));
    this.#stroke = stroke && resolveStroke(stroke, scale);
    // The charge function is handed on by itself, here and in the methods below, so it must work
    // without the meter as its receiver.
    this.silhouette = new RetainedPathRecorder(meter.charge);
  }

  addPreset({ name, adjustments }: PresetGeometry): void {
    // Null and undefined adjustments pass; NaN and infinities are stopped before they can reach
    // the coordinates.
    if (adjustments.some((value) => value != null && !Number.isFinite(value))) {
      throw new RangeError("Non-finite DrawingML adjustment");
    }
    const { charge } = this.#meter;
    charge(adjustments.length);
    const { x, y, w, h } = this.#shape.rect;
    const outlines = evaluatePresetGeometry(name, w, h, adjustments, charge, x, y);
    // Without outlines, one drawing serves as path and silhouette alike. It has a normal fill,
    // takes at most four adjustments and, because of the early return, gets no arrowheads.
    if (!outlines) {
      const [adj1, adj2, adj3, adj4] = adjustments;
      const addOutline = (sink: PathSink) =>
        presetPathOrRect(sink, name, x, y, w, h, adj1, adj2, adj3, adj4);
      this.#addPath(this.#record(addOutline), undefined, this.#stroke);
      addOutline(this.silhouette.sink);
      return;
    }
    const line = this.#shape.stroke;
    const trims = lineEndTrims(name, line, this.#scale, 1);
    for (const [index, { path, fill, stroke }] of outlines.entries()) {
      // The last outline loses its stroke because a trimmed version is added further down; with
      // both, the line would run on under the arrowhead. Having no fill either, it is then dropped
      // by #addPath. A connector from 10 to 110 whose arrowhead takes 5 thus leaves a single path
      // from 10 to 105.
      const isReplaced = trims?.restroke && index === outlines.length - 1 && fill === "none";
      this.#addPath(path, fill, stroke && !isReplaced ? this.#stroke : undefined);
    }
    addPresetSilhouette(this.silhouette.sink, name, x, y, w, h, adjustments);
    const ends = trims && lookupPresetShape(name, x, y, w, h, adjustments);
    if (!ends) return;
    const shortened = new RetainedPathRecorder(charge);
    if (restrokeTrimmedOutline(shortened.sink, trims, name, ends, x, y, w, h, adjustments)) {
      this.#addPath(shortened.commands, "none", this.#stroke);
    }
    // The tail comes before the head here, while custom geometry adds the head first.
    this.#addArrow(line?.tailEnd, ends.end);
    this.#addArrow(line?.headEnd, ends.start);
  }

  addCustom({ subpaths, paint }: CustomGeometry): void {
    for (const subpath of subpaths) this.#meter.charge(1 + subpath.length);
    const { rect, stroke: line } = this.#shape;
    const { start, end } = line ? customLineEnds(subpaths, rect) : {};
    // Nothing is trimmed where there is no free end, so a closed outline keeps its full length
    // whatever arrowheads the line asks for.
    const headTrim = start ? this.#insetOf(line?.headEnd) : 0;
    const tailTrim = end ? this.#insetOf(line?.tailEnd) : 0;
    const { charge } = this.#meter;
    for (const outline of customOutlines(subpaths, paint, rect, headTrim, tailTrim, charge)) {
      const { path, fill, stroke, fillRule } = outline;
      this.#addPath(path, fill, stroke ? this.#stroke : undefined, fillRule);
    }
    // Paint that doesn't match the subpaths in number is ignored here, and each of them then
    // counts as filled.
    const paints = paint?.length === subpaths.length ? paint : [];
    const filled = subpaths.filter((_, index) => paints[index]?.fill !== "none");
    const { x, y, w, h } = rect;
    // The subpaths go in untrimmed: arrowheads shorten the stroke, not the silhouette.
    emitCustomSubpaths(this.silhouette.sink, filled, x, y, w, h);
    if (start) this.#addArrow(line?.headEnd, start);
    if (end) this.#addArrow(line?.tailEnd, end);
  }

  #record(draw: (sink: PathSink) => void): RetainedPath {
    const recorder = new RetainedPathRecorder(this.#meter.charge);
    draw(recorder.sink);
    return recorder.commands;
  }

  #insetOf(end: LineEnd | undefined): number {
    const line = this.#shape.stroke;
    return line && end ? lineEndInset(end, line, this.#scale, 1) : 0;
  }

  #addPath(
    path: RetainedPath,
    fill: PathFill | undefined,
    stroke: ResolvedStroke | undefined,
    fillRule: FillRule = "nonzero",
  ): void {
    // An undefined fill is a normal one, so a path without a stroke is dropped only if its fill is
    // "none".
    if (fill === "none" && !stroke) return;
    this.paths.push(Object.freeze({ path: Object.freeze(path), fill, stroke, fillRule }));
  }

  #addArrow(end: LineEnd | undefined, { x, y, angle }: PresetEnd): void {
    const line = this.#shape.stroke;
    const geometry = line && end && lineEndGeometry(end, line, this.#scale, 1, this.#meter.charge);
    // Ends that yield no geometry are passed over before the frame is checked, so a bad position
    // throws only where an arrowhead would be made.
    if (!geometry) return;
    if (![x, y, angle].every(Number.isFinite)) {
      throw new RangeError("Invalid resolved DrawingML arrow frame");
    }
    // The end is copied, since freezing it directly would freeze the caller's line end too.
    this.arrows.push(
      Object.freeze({ tipX: x, tipY: y, angle, end: Object.freeze({ ...end }), geometry }),
    );
  }
}
