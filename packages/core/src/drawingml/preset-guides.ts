// The preset shapes as the standard defines them: adjust values with defaults, guides
// computed from them one after the other, and paths whose points are guides. Angles
// are 60,000ths of a degree. The table holds each list as text; a shape is read when
// it is first asked for.

import { once } from "../once.ts";
import type { PathFill, PresetGeometry } from "./drawing-records.ts";
import presetShapes from "./preset-shapes.json" with { type: "json" };

export interface PresetPath {
  /** The space that the path's coordinates are in; missing: the shape's own size. */
  readonly w?: number;
  readonly h?: number;
  readonly fill: PathFill;
  readonly stroke: boolean;
  /** Letter and operands: m, l, C (cubic), Q (quadratic), a (arc), z (close). */
  readonly cmds: readonly (readonly [letter: string, ...operands: string[]])[];
}

export interface PresetDefinition {
  readonly adj: readonly { readonly name: string; readonly value: number }[];
  readonly gd: readonly { readonly name: string; readonly formula: readonly string[] }[];
  readonly paths: readonly PresetPath[];
  /** Left, top, right and bottom of the text. */
  readonly textRect: readonly string[];
}

export type Adjustments = PresetGeometry["adjustments"];

interface PresetSource {
  readonly adjust: string;
  readonly guides: string;
  readonly text: string;
  readonly paths: readonly {
    readonly w?: number;
    readonly h?: number;
    readonly fill: string;
    readonly stroke: boolean;
    readonly commands: string;
  }[];
}

const sources = once(
  (): ReadonlyMap<string, PresetSource> =>
    new Map(Object.entries(presetShapes).map(([name, source]) => [name.toLowerCase(), source])),
);
const definitions = new Map<string, PresetDefinition>();

/** Names are compared in lower case. */
export function isKnownPreset(name: string): boolean {
  return sources().has(name);
}

export function presetDefinition(name: string): PresetDefinition | undefined {
  const known = definitions.get(name);
  if (known) return known;
  const source = sources().get(name);
  if (!source) return undefined;
  const definition = readDefinition(source);
  definitions.set(name, definition);
  return definition;
}

function readDefinition({ adjust, guides, text, paths }: PresetSource): PresetDefinition {
  return {
    adj: listOf(adjust).map(([name = "", value]) => ({ name, value: Number(value) })),
    gd: listOf(guides).map(([name = "", ...formula]) => ({ name, formula })),
    textRect: text.split(" "),
    paths: paths.map(({ fill, commands, ...path }) => ({
      ...path,
      fill: fill as PathFill,
      cmds: listOf(commands).map(([letter = "", ...operands]) => [letter, ...operands]),
    })),
  };
}

function listOf(text: string): string[][] {
  return text ? text.split(",").map((entry) => entry.split(" ")) : [];
}

export interface ResolvedPreset {
  readonly definition: PresetDefinition;
  readonly adjustValues: readonly number[];
}

/** The name is in lower case. Values beyond the shape's own list are ignored. */
export function resolvePresetAdjustments(
  name: string,
  adjustments: Adjustments = [],
): ResolvedPreset | undefined {
  const definition = presetDefinition(name);
  if (!definition) return undefined;
  const adjustValues = definition.adj.map(({ value }, index) => adjustments[index] ?? value);
  return { definition, adjustValues };
}

export interface GuideEvaluator {
  /** Gives the value of a guide, by its name, or of a number that is written as text. */
  resolve(operand: string): number;
}

const FULL_TURN = 21_600_000;

export function toRadians(angle: number): number {
  return (angle / FULL_TURN) * 2 * Math.PI;
}

function toAngle(radians: number): number {
  return (radians / (2 * Math.PI)) * FULL_TURN;
}

export function presetGuideEvaluator(
  { definition, adjustValues }: ResolvedPreset,
  w: number,
  h: number,
): GuideEvaluator {
  const guides = builtInGuides(w, h);
  const resolve = (operand: string): number => guides.get(operand) ?? Number(operand);
  for (const [index, { name }] of definition.adj.entries()) {
    guides.set(name, adjustValues[index] ?? 0);
  }
  // Some shapes give a name twice; from there on the later value counts.
  for (const { name, formula } of definition.gd) {
    const [operator = "", ...operands] = formula;
    guides.set(name, evaluate(operator, operands.map(resolve)));
  }
  return { resolve };
}

function builtInGuides(w: number, h: number): Map<string, number> {
  const short = Math.min(w, h);
  const guides = new Map([
    ["l", 0],
    ["t", 0],
    ["r", w],
    ["b", h],
    ["w", w],
    ["h", h],
    ["hc", w / 2],
    ["vc", h / 2],
    ["ss", short],
    ["ls", Math.max(w, h)],
    ["cd8", FULL_TURN / 8],
    ["cd4", FULL_TURN / 4],
    ["cd2", FULL_TURN / 2],
    ["3cd8", (FULL_TURN * 3) / 8],
    ["3cd4", (FULL_TURN * 3) / 4],
    ["5cd8", (FULL_TURN * 5) / 8],
    ["7cd8", (FULL_TURN * 7) / 8],
  ]);
  for (const part of [2, 3, 4, 5, 6, 8, 10, 12, 16, 32]) {
    guides.set(`wd${part}`, w / part);
    guides.set(`hd${part}`, h / part);
    guides.set(`ssd${part}`, short / part);
  }
  return guides;
}

/** A shape without width or height divides by nothing; its guides collapse with it. */
function divide(value: number, by: number): number {
  return by === 0 ? 0 : value / by;
}

function evaluate(operator: string, [x = 0, y = 0, z = 0]: readonly number[]): number {
  switch (operator) {
    case "val":
      return x;
    case "*/":
      return divide(x * y, z);
    case "+-":
      return x + y - z;
    case "+/":
      return divide(x + y, z);
    case "?:":
      return x > 0 ? y : z;
    case "abs":
      return Math.abs(x);
    case "min":
      return Math.min(x, y);
    case "max":
      return Math.max(x, y);
    case "pin":
      return y < x ? x : y > z ? z : y;
    case "mod":
      return Math.hypot(x, y, z);
    case "sqrt":
      return Math.sqrt(Math.max(0, x));
    case "sin":
      return x * Math.sin(toRadians(y));
    case "cos":
      return x * Math.cos(toRadians(y));
    case "tan":
      return x * Math.tan(toRadians(y));
    case "at2":
      return toAngle(Math.atan2(y, x));
    case "cat2":
      return x * Math.cos(Math.atan2(z, y));
    case "sat2":
      return x * Math.sin(Math.atan2(z, y));
    default:
      // Only a shape that a file defines itself can have such a formula.
      return Number.NaN;
  }
}
