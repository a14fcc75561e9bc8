// Outlines of shapes. A preset goes by its name and adjust values. A geometry of the
// file's own is evaluated here, in the same language of guides that the presets are
// written in: what remains are lines and curves across the unit square.

import type { PathCommand, Subpath, SubpathPaint } from "@orvane/core/drawingml/drawing-records";
import { emitPresetPath } from "@orvane/core/drawingml/preset-geometry";
import {
  type PresetDefinition,
  type PresetPath,
  presetGuideEvaluator,
  resolvePresetAdjustments,
} from "@orvane/core/drawingml/preset-guides";
import type { PathSink } from "@orvane/core/drawingml/retained-path";
import type { TextRect } from "@orvane/core/models/word-drawings";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { oneOf } from "./measures.ts";

export interface PresetGeometry {
  readonly name: string;
  /** All of the preset's values in its own order; empty when the file sets none. */
  readonly adjustments: readonly number[];
}

/** Reads an `a:prstGeom` or `a:prstTxWarp`. */
export function readPreset(element: XmlElement): PresetGeometry {
  const name = attribute(element, "prst") ?? "rect";
  // A formula such as "val 30000" has its number in second place. If a name occurs twice, the
  // later guide wins.
  const values = new Map(
    readGuides(child(element, "a:avLst")).map(({ name, formula }) => [name, Number(formula[1])]),
  );
  if (values.size === 0) return { name, adjustments: [] };
  // The lookup is in lower case, but the result keeps the name as the file spells it.
  const definition = resolvePresetAdjustments(name.toLowerCase())?.definition;
  // For a known preset the order is that of its definition, and values the file omits take the
  // preset's defaults: setting only adj2 of rightArrow to 30000 gives 50000, 30000. Names that the
  // preset lacks are ignored. An unknown preset keeps the file's order. A value that is no number
  // becomes 0, not the default.
  return {
    name,
    adjustments: definition
      ? definition.adj.map(({ name, value }) => finite(values.get(name) ?? value))
      : [...values.values()].map(finite),
  };
}

/**
 * Also catches divisions by a width or height of 0, which would give NaN or infinity.
 */
function finite(value: number): number {
  return Number.isFinite(value) ? value : 0;
}

/**
 * Splits each formula into operator and operands. A missing one yields a single empty word, so
 * whoever reads its operand as a number gets NaN.
 */
function readGuides(list: XmlElement | undefined): { name: string; formula: string[] }[] {
  return childrenOf(list, "a:gd").map((guide) => ({
    name: attribute(guide, "name") ?? "",
    formula: (attribute(guide, "fmla") ?? "").trim().split(/\s+/),
  }));
}

export interface CustomGeometry {
  /**
   * Runs parallel to custGeomPaint: the same index in both is the same path.
   */
  readonly custGeom: readonly Subpath[];
  readonly custGeomPaint: readonly SubpathPaint[];
  /** Nothing when text takes the whole frame. */
  readonly textRect?: TextRect;
}

/** Reads an `a:custGeom`. The size is the shape's own, before any group stretches it. */
export function readCustomGeometry(
  element: XmlElement,
  width: number,
  height: number,
): CustomGeometry {
  // Brings the file's geometry into the form of a preset definition, so that the evaluator for
  // presets can work it out. A side of the text rectangle that is not stated falls back to the
  // guide of the same name, which is the shape's own edge.
  const definition: PresetDefinition = {
    adj: readGuides(child(element, "a:avLst")).map(({ name, formula }) => ({
      name,
      value: Number(formula[1]),
    })),
    gd: readGuides(child(element, "a:gdLst")),
    paths: childrenOf(child(element, "a:pathLst"), "a:path").map(readPath),
    textRect: ["l", "t", "r", "b"].map((side) => attribute(child(element, "a:rect"), side) ?? side),
  };
  const adjustValues = definition.adj.map(({ value }) => value);
  const evaluator = presetGuideEvaluator({ definition, adjustValues }, width, height);
  const across = (x: number) => finite(x / width);
  const down = (y: number) => finite(y / height);
  const custGeom = definition.paths.map((path) => {
    const commands: PathCommand[] = [];
    // Commands arrive in the shape's units and are divided by its size on their way into the list.
    emitPresetPath(unitSink(commands, across, down), path, evaluator, 0, 0, width, height);
    return commands;
  });
  const [l = 0, t = 0, r = width, b = height] = definition.textRect.map(evaluator.resolve);
  const textRect = { l: across(l), t: down(t), r: across(r), b: down(b) };
  // A rectangle over the whole frame is left out. So is one of a shape without width or height,
  // whose shares would all have collapsed to 0.
  const isWhole = textRect.l === 0 && textRect.t === 0 && textRect.r === 1 && textRect.b === 1;
  return {
    custGeom,
    custGeomPaint: definition.paths.map(({ fill, stroke }) => ({
      ...(fill !== "norm" && { fill }),
      ...(!stroke && { stroke }),
      // What an outline runs around twice is a hole, whichever way it runs.
      fillRule: "evenodd",
    })),
    ...(!isWhole && width > 0 && height > 0 && { textRect }),
  };
}

const pathLetters: ReadonlyMap<string, string> = new Map([
  ["a:moveTo", "m"],
  ["a:lnTo", "l"],
  ["a:quadBezTo", "Q"],
  ["a:cubicBezTo", "C"],
  ["a:arcTo", "a"],
  ["a:close", "z"],
]);

const pathFills = ["none", "lighten", "lightenLess", "darken", "darkenLess"] as const;

/**
 * The size stays undefined when the path states none; its points then count in the shape's own
 * units.
 */
function readPath(path: XmlElement): PresetPath {
  return {
    w: numberAttribute(path, "w"),
    h: numberAttribute(path, "h"),
    fill: oneOf(attribute(path, "fill"), pathFills) ?? "norm",
    stroke: booleanAttribute(path, "stroke") ?? true,
    cmds: path.children.flatMap((command): [string, ...string[]][] => {
      // Children that are no path commands are skipped.
      const letter = pathLetters.get(command.name);
      if (letter === undefined) return [];
      const value = (element: XmlElement, name: string) => attribute(element, name) ?? "0";
      // An arc carries its operands as attributes, the other commands in their points. They stay
      // strings, since each may be the name of a guide instead of a number.
      const operands =
        letter === "a"
          ? ["wR", "hR", "stAng", "swAng"].map((name) => value(command, name))
          : childrenOf(command, "a:pt").flatMap((point) => [value(point, "x"), value(point, "y")]);
      // Wrapped twice because flatMap removes one level.
      return [[letter, ...operands]];
    }),
  };
}

function unitSink(
  commands: PathCommand[],
  across: (x: number) => number,
  down: (y: number) => number,
): PathSink {
  const curveTo: PathSink["bezierCurveTo"] = (x1, y1, x2, y2, x, y) =>
    commands.push({
      cmd: "cubicTo",
      x1: across(x1),
      y1: down(y1),
      x2: across(x2),
      y2: down(y2),
      x: across(x),
      y: down(y),
    });
  // Fails loudly, so that an outline is never silently short of a piece.
  const refuse = () => {
    throw new Error("A path of a shape has points, curves and arcs only");
  };
  return {
    moveTo: (x, y) => commands.push({ cmd: "moveTo", x: across(x), y: down(y) }),
    lineTo: (x, y) => commands.push({ cmd: "lineTo", x: across(x), y: down(y) }),
    quadraticCurveTo: (x1, y1, x, y) =>
      commands.push({ cmd: "quadTo", x1: across(x1), y1: down(y1), x: across(x), y: down(y) }),
    bezierCurveTo: curveTo,
    closePath: () => commands.push({ cmd: "close" }),
    // Arcs become curves while still in the shape's units, and curveTo scales the results. The
    // rotation is not used.
    ellipse: (x, y, radiusX, radiusY, _rotation, start, end) =>
      emitQuarters(curveTo, { x, y, radiusX, radiusY }, start, end),
    rect: refuse,
    roundRect: refuse,
    arc: refuse,
  };
}

/** An elliptical arc as cubic curves of at most a quarter turn each; angles are radians. */
export function emitQuarters(
  curveTo: PathSink["bezierCurveTo"],
  ellipse: { x: number; y: number; radiusX: number; radiusY: number },
  start: number,
  end: number,
): void {
  const fullTurn = 2 * Math.PI;
  // At most one full turn either way; an angle that is no number leaves no arc at all.
  const sweep = Math.min(fullTurn, Math.max(-fullTurn, finite(end - start)));
  // The tiny subtraction keeps rounding from adding a curve: a half turn that comes out a hair
  // above two quarters still gives 2. A sweep of 0 gives a count of 0, so the loop never runs and
  // the division by it does no harm.
  const count = Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9);
  const step = sweep / count;
  // Length of the handles as a share of the radius, about 0.5523 for a quarter turn. It takes the
  // sign of the step, so arcs that run backwards need no case of their own.
  const reach = (4 / 3) * Math.tan(step / 4);
  const { x, y, radiusX, radiusY } = ellipse;
  for (let index = 0; index < count; index++) {
    const from = start + index * step;
    const to = from + step;
    // The handles follow the tangents, forwards from the start of the piece and backwards from its
    // end. The starting point itself is not emitted: the path must already stand there.
    curveTo(
      x + radiusX * (Math.cos(from) - reach * Math.sin(from)),
      y + radiusY * (Math.sin(from) + reach * Math.cos(from)),
      x + radiusX * (Math.cos(to) + reach * Math.sin(to)),
      y + radiusY * (Math.sin(to) - reach * Math.cos(to)),
      x + radiusX * Math.cos(to),
      y + radiusY * Math.sin(to),
    );
  }
}
