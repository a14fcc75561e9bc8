// Preset shapes as paths: by name, size and adjust values. Names count in any letter
// case. Older vector markup has names of its own, which only some callers may use.

import type { Point } from "../canvas/affine.ts";
import type { PathFill, Rect } from "./drawing-records.ts";
import {
  type Ellipse,
  ellipsePoint,
  visualToEllipseAngle,
  visualToEllipseSweep,
} from "./ellipse-arc.ts";
import {
  type Adjustments,
  type GuideEvaluator,
  type PresetPath,
  presetGuideEvaluator,
  resolvePresetAdjustments,
  toRadians,
} from "./preset-guides.ts";
import {
  type Charge,
  type PathSink,
  type RetainedPath,
  RetainedPathRecorder,
} from "./retained-path.ts";

export { type Adjustments, isKnownPreset } from "./preset-guides.ts";

export interface EvaluatedPresetPath {
  readonly path: RetainedPath;
  readonly fill: PathFill;
  readonly stroke: boolean;
}

/** Places that were reckoned in two ways may differ by this much. */
const SAME_PLACE = 1e-9;

const vmlNames: ReadonlyMap<string, string> = new Map([
  ["oval", "ellipse"],
  ["rtriangle", "rttriangle"],
  ["roundrectangle", "roundrect"],
  ["star", "star5"],
  ["nosmokingsign", "nosmoking"],
  ["document", "foldedcorner"],
  ["flowchartmanuallabel", "flowchartonlinestorage"],
  ["flowchartpuncheddisk", "flowchartonlinestorage"],
  ["flowchartsumingjunction", "flowchartsummingjunction"],
]);

/** Nothing for names that are not known. */
export function evaluatePresetGeometry(
  name: string,
  w: number,
  h: number,
  adjustments: Adjustments,
  charge: Charge = () => {},
  originX = 0,
  originY = 0,
): readonly EvaluatedPresetPath[] | undefined {
  const preset = resolvePresetAdjustments(name.toLowerCase(), adjustments);
  if (!preset) return undefined;
  const { definition } = preset;
  charge(definition.adj.length + definition.gd.length);
  const evaluator = presetGuideEvaluator(preset, w, h);
  return Object.freeze(
    definition.paths.map((path) => {
      const recorder = new RetainedPathRecorder(charge);
      emitPresetPath(recorder.sink, path, evaluator, originX, originY, w, h);
      const { fill, stroke } = path;
      return Object.freeze({ path: Object.freeze(recorder.commands), fill, stroke });
    }),
  );
}

/** How much larger a path is drawn than its own space. */
function pathScale(path: PresetPath, w: number, h: number): Point {
  return { x: path.w ? w / path.w : 1, y: path.h ? h / path.h : 1 };
}

export function emitPresetPath(
  sink: PathSink,
  path: PresetPath,
  { resolve }: GuideEvaluator,
  originX: number,
  originY: number,
  w: number,
  h: number,
): void {
  const scale = pathScale(path, w, h);
  let pen: Point = { x: originX, y: originY };
  let start = pen;
  for (const [letter, ...operands] of path.cmds) {
    const values = operands.map(resolve);
    const at = (index: number): Point => ({
      x: originX + scale.x * (values[index] ?? 0),
      y: originY + scale.y * (values[index + 1] ?? 0),
    });
    switch (letter) {
      case "m":
        pen = at(0);
        start = pen;
        sink.moveTo(pen.x, pen.y);
        break;
      case "l":
        pen = at(0);
        sink.lineTo(pen.x, pen.y);
        break;
      case "Q": {
        const control = at(0);
        pen = at(2);
        sink.quadraticCurveTo(control.x, control.y, pen.x, pen.y);
        break;
      }
      case "C": {
        const [first, second] = [at(0), at(2)];
        pen = at(4);
        sink.bezierCurveTo(first.x, first.y, second.x, second.y, pen.x, pen.y);
        break;
      }
      case "a":
        pen = emitArc(sink, pen, scale, values);
        break;
      case "z":
        pen = start;
        sink.closePath();
        break;
    }
  }
}

function emitArc(sink: PathSink, pen: Point, scale: Point, values: readonly number[]): Point {
  const { ellipse, start, end } = arcFrom(pen, scale, values);
  const { x, y, radiusX, radiusY } = ellipse;
  sink.ellipse(x, y, Math.abs(radiusX), Math.abs(radiusY), 0, start, end, end < start);
  return ellipsePoint(ellipse, end);
}

/** The table gives angles as they are seen from the centre, a context takes the ellipse's own. */
function arcFrom(
  pen: Point,
  scale: Point,
  [width = 0, height = 0, startAngle = 0, sweepAngle = 0]: readonly number[],
): { readonly ellipse: Ellipse; readonly start: number; readonly end: number } {
  const [visualStart, visualSweep] = [toRadians(startAngle), toRadians(sweepAngle)];
  const start = visualToEllipseAngle(visualStart, width, height);
  const end = start + visualToEllipseSweep(visualStart, visualSweep, width, height);
  const [radiusX, radiusY] = [width * scale.x, height * scale.y];
  const x = pen.x - radiusX * Math.cos(start);
  const y = pen.y - radiusY * Math.sin(start);
  return { ellipse: { x, y, radiusX, radiusY, rotation: 0 }, start, end };
}

/** Which way an arc leads at this place. */
function arcDirection({ radiusX, radiusY }: Ellipse, angle: number, isBackwards: boolean): Point {
  const [x, y] = [-radiusX * Math.sin(angle), radiusY * Math.cos(angle)];
  return isBackwards ? { x: -x, y: -y } : { x, y };
}

export interface PresetEnd extends Point {
  /** Radians; points out of the path. */
  readonly angle: number;
}

export interface LineLikeShape {
  readonly start: PresetEnd;
  readonly end: PresetEnd;
  readonly vertices: readonly Point[];
}

function isApart(one: Point, other: Point): boolean {
  return Math.hypot(one.x - other.x, one.y - other.y) > SAME_PLACE;
}

/** Ends and corners of the shape's last path, which in line-like shapes is the line. */
export function lookupPresetShape(
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  adjustments: Adjustments,
): LineLikeShape | undefined {
  const preset = resolvePresetAdjustments(name.toLowerCase(), adjustments);
  const path = preset?.definition.paths.at(-1);
  if (!preset || !path) return undefined;
  const { resolve } = presetGuideEvaluator(preset, w, h);
  const scale = pathScale(path, w, h);
  const vertices: Point[] = [];
  let start: Point = { x, y };
  let pen = start;
  let first: Point | undefined;
  let last: Point = { x: 0, y: 0 };
  for (const [letter, ...operands] of path.cmds) {
    if (letter === "a") {
      const { ellipse, start: from, end: to } = arcFrom(pen, scale, operands.map(resolve));
      first ??= arcDirection(ellipse, from, to < from);
      last = arcDirection(ellipse, to, to < from);
      pen = ellipsePoint(ellipse, to);
      vertices.push(pen);
      continue;
    }
    const points: Point[] = [];
    for (let at = 0; at + 1 < operands.length; at += 2) {
      points.push({
        x: x + scale.x * resolve(operands[at]!),
        y: y + scale.y * resolve(operands[at + 1]!),
      });
    }
    const end = points.at(-1);
    if (!end || !["m", "l", "C"].includes(letter)) continue;
    if (letter === "m") {
      start = end;
    } else {
      // An elbow that was moved to an end of its line leaves a piece without length there.
      const from = pen;
      const next = points.find((point) => isApart(point, from));
      const before = [from, ...points].findLast((point) => isApart(point, end));
      if (next) first ??= { x: next.x - from.x, y: next.y - from.y };
      if (before) last = { x: end.x - before.x, y: end.y - before.y };
    }
    pen = end;
    vertices.push(end);
  }
  return {
    start: { ...start, angle: (first ? Math.atan2(first.y, first.x) : 0) + Math.PI },
    end: { ...pen, angle: Math.atan2(last.y, last.x) },
    vertices,
  };
}

/**
 * Every line of the shape in one path, to be stroked; a fill or a clip wants the
 * silhouette. False when the name is not known.
 */
export function addPresetOutline(
  sink: PathSink,
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  adjustments: Adjustments,
): boolean {
  return emitPaths(sink, name, { x, y, w, h }, adjustments, () => true);
}

/** The paths that are filled, in one; false when the name is not known. */
export function addPresetSilhouette(
  sink: PathSink,
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  adjustments: Adjustments,
): boolean {
  return emitPaths(sink, name, { x, y, w, h }, adjustments, ({ fill }) => fill !== "none");
}

function emitPaths(
  sink: PathSink,
  name: string,
  { x, y, w, h }: Rect,
  adjustments: Adjustments,
  counts: (path: PresetPath) => boolean,
): boolean {
  const preset = resolvePresetAdjustments(name.toLowerCase(), adjustments);
  if (!preset) return false;
  const evaluator = presetGuideEvaluator(preset, w, h);
  for (const path of preset.definition.paths.filter(counts)) {
    emitPresetPath(sink, path, evaluator, x, y, w, h);
  }
  return true;
}

/** Takes the names of older vector markup too; what nobody knows is a rectangle. */
export function presetPathOrRect(
  sink: PathSink,
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  adj1?: number | null,
  adj2?: number | null,
  adj3?: number | null,
  adj4?: number | null,
): void {
  const preset = vmlNames.get(name.toLowerCase()) ?? name;
  if (!addPresetOutline(sink, preset, x, y, w, h, [adj1, adj2, adj3, adj4])) sink.rect(x, y, w, h);
}

/** Where the shape's text goes. */
export function presetTextRect(
  name: string,
  { x, y, w, h }: Rect,
  adjustments: Adjustments,
): Rect | undefined {
  const preset = resolvePresetAdjustments(name.toLowerCase(), adjustments);
  if (!preset) return undefined;
  const { resolve } = presetGuideEvaluator(preset, w, h);
  const [left = 0, top = 0, right = w, bottom = h] = preset.definition.textRect.map(resolve);
  return { x: x + left, y: y + top, w: right - left, h: bottom - top };
}

const shades: ReadonlyMap<PathFill, string> = new Map([
  ["lighten", `rgba(255, 255, 255, ${102 / 255})`],
  ["lightenLess", `rgba(255, 255, 255, ${50 / 255})`],
  ["darken", `rgba(0, 0, 0, ${102 / 255})`],
  ["darkenLess", `rgba(0, 0, 0, ${50 / 255})`],
]);

/** What to paint over a path once it has the shape's fill. */
export function pathFillShade(fill: PathFill | undefined): string | undefined {
  return fill && shades.get(fill);
}
