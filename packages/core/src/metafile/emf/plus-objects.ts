// What EMF+ records draw with, as it is stored in the objects of a file: brushes, pens,
// paths, regions, fonts and the setting of texts.

import { type Affine, identity, type Point } from "../../canvas/affine.ts";
import type { LogicalBox } from "../bitmaps.ts";
import type { RecordCursor } from "../record-cursor.ts";

/** Its colours are CSS. */
export type PlusBrush =
  | { readonly kind: "solid"; readonly color: string }
  | {
      readonly kind: "hatch";
      readonly style: number;
      readonly front: string;
      readonly back: string;
    }
  | {
      readonly kind: "gradient";
      /** The colours run from the left to the right of this box, before it is transformed. */
      readonly box: PlusRect;
      readonly transform: Affine;
      readonly stops: readonly GradientStop[];
    }
  | {
      readonly kind: "centre";
      readonly centre: Point;
      readonly outline: readonly Point[];
      readonly stops: readonly GradientStop[];
    };

export interface GradientStop {
  readonly position: number;
  readonly color: string;
}

export interface PlusPen {
  readonly width: number;
  readonly unit: number;
  readonly cap: CanvasLineCap;
  /** Its lines end in arrows, dots or the like. */
  readonly hasHeads: boolean;
  readonly join: CanvasLineJoin;
  /** Lines and gaps, in widths of the pen. */
  readonly dashes: readonly number[];
  readonly brush: PlusBrush;
}

export interface PlusPath {
  /** x and y in turn. */
  readonly points: readonly number[];
  /** For each point what leads to it, and whether it closes its figure. */
  readonly types: readonly number[];
}

export type PlusRegion =
  | { readonly kind: "rect"; readonly rect: PlusRect }
  | { readonly kind: "path"; readonly path: PlusPath }
  | { readonly kind: "empty" | "everything" }
  | {
      readonly kind: "both";
      readonly mode: number;
      readonly one: PlusRegion;
      readonly other: PlusRegion;
    };

export interface PlusFont {
  readonly size: number;
  readonly unit: number;
  readonly style: number;
  readonly family: string;
}

export interface PlusFormat {
  readonly flags: number;
  /** 0 begins, 1 is centred, 2 ends. */
  readonly across: number;
  readonly down: number;
  /** In parts of the em, beside the text. */
  readonly margin: number;
}

export type PlusRect = LogicalBox;

/**
 * A type keeps its kind in the low three bits and the closing mark in a bit of its own, so it has
 * to be masked before it is compared: 0x83 & 0x07 is 3, a curve, and 0x83 & 0x80 says that it
 * closes its figure.
 */
export const pointFlags = { start: 0, line: 1, curve: 3, kind: 0x07, closes: 0x80 } as const;

/**
 * How deep regions nest is up to the data, and they are read by recursion. This bound ends it with
 * a RangeError.
 */
const MOST_REGION_DEPTH = 1000;
const VERSION_BYTES = 4;

/**
 * Moves alpha from the front to the back, where CSS has it: 0x80ff0000 becomes #ff000080. The
 * padding keeps eight digits when alpha is below 0x10, so that `mixed` finds each channel at its
 * fixed place.
 */
export function argbColor(argb: number): string {
  const digits = (argb >>> 0).toString(16).padStart(8, "0");
  return `#${digits.slice(2)}${digits.slice(0, 2)}`;
}

export function readRect(record: RecordCursor, isShort = false): PlusRect {
  // Each call moves the cursor, and an object literal is evaluated from left to right, so the
  // order of the properties below is the order of the data.
  const read = () => (isShort ? record.i16() : record.f32());
  return { x: read(), y: read(), width: read(), height: read() };
}

const brushFlags = {
  path: 0x01,
  transform: 0x02,
  presetColors: 0x04,
  blendAcross: 0x08,
  blendDown: 0x10,
} as const;

/** Undefined for brushes that paint with a picture. */
export function readBrush(record: RecordCursor): PlusBrush | undefined {
  record.skip(VERSION_BYTES);
  switch (record.u32()) {
    case 0:
      return { kind: "solid", color: argbColor(record.u32()) };
    case 1: {
      const style = record.u32();
      const front = argbColor(record.u32());
      return { kind: "hatch", style, front, back: argbColor(record.u32()) };
    }
    case 3:
      return readCentreGradient(record);
    case 4: {
      const flags = record.u32();
      record.skip(4);
      const box = readRect(record);
      const ends = [argbColor(record.u32()), argbColor(record.u32())] as const;
      record.skip(8);
      // The matrix is there only when its flag is set, and it lies before the stops. Reading it
      // out of turn would make `readStops` start at the wrong bytes.
      const transform = flags & brushFlags.transform ? record.transform() : identity;
      return { kind: "gradient", box, transform, stops: readStops(record, flags, ...ends) };
    }
    // The cursor stays right behind the type here, so nothing that follows the brush can be read
    // after an undefined result.
    default:
      return undefined;
  }
}

function readCentreGradient(record: RecordCursor): PlusBrush {
  const flags = record.u32();
  record.skip(4);
  const middle = argbColor(record.u32());
  const centre = { x: record.f32(), y: record.f32() };
  const edges = readList(record, () => argbColor(record.u32()));
  const outline = flags & brushFlags.path ? outlineOf(record) : readPoints(record);
  if (flags & brushFlags.transform) record.transform();
  // Position 0 is the edge and 1 the centre, for stops made from these two colours. Just the first
  // edge colour counts; without any, both ends get the middle colour and the brush is even.
  const stops = readStops(record, flags, edges[0] ?? middle, middle);
  return { kind: "centre", centre, outline, stops };
}

function outlineOf(record: RecordCursor): Point[] {
  record.skip(4);
  const { points } = readPath(record);
  // Pairs the flat list up: 1, 2, 3, 4 becomes (1, 2) and (3, 4). The types of the path are left
  // out.
  return points.flatMap((x, at) => (at % 2 === 0 ? { x, y: points[at + 1]! } : []));
}

function readPoints(record: RecordCursor): Point[] {
  return readList(record, () => ({ x: record.f32(), y: record.f32() }), 8);
}

/** The colours at the places that a brush names, or at its two ends. */
function readStops(
  record: RecordCursor,
  flags: number,
  from: string,
  to: string,
): readonly GradientStop[] {
  // Preset colours win over a blend when both are flagged. In either case one count serves two
  // runs: all positions come first, then a value for each, so the positions must be read to their
  // end before the map starts.
  if (flags & brushFlags.presetColors) {
    const positions = readList(record, () => record.f32());
    return positions.map((position) => ({ position, color: argbColor(record.u32()) }));
  }
  if (flags & (brushFlags.blendAcross | brushFlags.blendDown)) {
    const positions = readList(record, () => record.f32());
    return positions.map((position) => ({ position, color: mixed(from, to, record.f32()) }));
  }
  return [
    { position: 0, color: from },
    { position: 1, color: to },
  ];
}

/**
 * Works on the eight-digit colours of `argbColor`, alpha included. A share of 0 gives `from` and 1
 * gives `to`, and others are clamped to that range. From #000000ff to #ff0000ff with 0.25, red is
 * 63.75, rounded to 64, which gives #400000ff.
 */
function mixed(from: string, to: string, share: number): string {
  const channel = (at: number) => {
    const [one, other] = [from, to].map((color) => Number.parseInt(color.slice(at, at + 2), 16));
    const value = one! + (other! - one!) * Math.min(Math.max(share, 0), 1);
    return Math.round(value).toString(16).padStart(2, "0");
  };
  return `#${[1, 3, 5, 7].map(channel).join("")}`;
}

/** As many as the number before them says, if the record holds them. */
function readList<Item>(record: RecordCursor, read: () => Item, itemBytes = 4): Item[] {
  const count = record.u32();
  // Checked before the array is made, so that a false count can't ask for a huge one: a count of
  // 1000 needs 4000 bytes at 4 each, and throws if 100 remain.
  if (count * itemBytes > record.remaining) throw new RangeError("Truncated EMF+ object");
  return Array.from({ length: count }, read);
}

const penFlags = {
  transform: 0x0001,
  startCap: 0x0002,
  endCap: 0x0004,
  join: 0x0008,
  miterLimit: 0x0010,
  lineStyle: 0x0020,
  dashCap: 0x0040,
  dashOffset: 0x0080,
  dashes: 0x0100,
  alignment: 0x0200,
  compound: 0x0400,
  customStart: 0x0800,
  customEnd: 0x1000,
} as const;
/**
 * The stored number is the index. One beyond the table, such as 3, makes `hasHeads` true, and at
 * the start of a line it falls back to butt. A missing cap counts as 0.
 */
const caps: readonly CanvasLineCap[] = ["butt", "square", "round"];
const joins: readonly CanvasLineJoin[] = ["miter", "bevel", "round", "miter"];
/**
 * Picked by the line style when the pen brings no dashes of its own. Style 3 gives a line of 3
 * widths, a gap, a dot and a gap; an unknown style gives an unbroken line.
 */
const dashesByStyle: readonly (readonly number[])[] = [
  [],
  [3, 1],
  [1, 1],
  [3, 1, 1, 1],
  [3, 1, 1, 1, 1, 1],
];

export function readPen(record: RecordCursor): PlusPen | undefined {
  record.skip(VERSION_BYTES + 4);
  const flags = record.u32();
  const unit = record.u32();
  const width = record.f32();
  // Fields that are present follow each other without gaps, so the calls below must keep their
  // order. Those with an unused result still have to be read, to bring the cursor to the next
  // field and at last to the brush.
  const optional = <Value>(flag: number, read: () => Value) => (flags & flag ? read() : undefined);
  const number = () => record.u32();
  optional(penFlags.transform, () => record.transform());
  const cap = optional(penFlags.startCap, number);
  const endCap = optional(penFlags.endCap, number);
  const join = optional(penFlags.join, number);
  optional(penFlags.miterLimit, number);
  const style = optional(penFlags.lineStyle, number);
  optional(penFlags.dashCap, number);
  optional(penFlags.dashOffset, number);
  const own = optional(penFlags.dashes, () => readList(record, () => record.f32()));
  optional(penFlags.alignment, number);
  optional(penFlags.compound, () => readList(record, () => record.f32()));
  const skipSized = () => record.skip(record.u32());
  optional(penFlags.customStart, skipSized);
  optional(penFlags.customEnd, skipSized);
  const brush = readBrush(record);
  return (
    brush && {
      width,
      unit,
      cap: caps[cap ?? 0] ?? "butt",
      hasHeads: [cap, endCap].some((end = 0) => !caps[end]),
      join: joins[join ?? 0] ?? "miter",
      dashes: own ?? dashesByStyle[style ?? 0] ?? [],
      brush,
    }
  );
}

const COMPRESSED = 0x4000;
const RUNS_OF_TYPES = 0x1000;
const RELATIVE = 0x0800;

export function readPath(record: RecordCursor): PlusPath {
  record.skip(VERSION_BYTES);
  const count = record.u32();
  const flags = record.u32();
  const points = readCoordinates(record, count, flags);
  const types: number[] = [];
  while (types.length < count) {
    const [first, second] = record.bytes(flags & RUNS_OF_TYPES ? 2 : 1);
    // With runs, the low six bits of the first byte are the length and the second byte is the
    // type: 0x03, 0x01 stands for three types of 1. Without them the single byte is the type
    // itself. A run that goes past the count is cut.
    const run = second === undefined ? 1 : Math.min(first! & 0x3f, count - types.length);
    if (run === 0) throw new RangeError("Invalid EMF+ path");
    for (let at = 0; at < run; at++) types.push(second ?? first!);
  }
  return { points, types };
}

/** x and y in turn. The flags of paths and of records say in the same bits how they are stored. */
export function readCoordinates(record: RecordCursor, count: number, flags: number): number[] {
  const isRelative = (flags & RELATIVE) !== 0;
  // The least that a point can take: relative numbers have one or two bytes each, so two a point
  // is a lower bound. The relative flag goes before the compressed one, here and in the choice of
  // `read`.
  const leastBytes = isRelative ? 2 : flags & COMPRESSED ? 4 : 8;
  if (count * leastBytes > record.remaining) throw new RangeError("Truncated EMF+ points");
  const read = isRelative
    ? () => readShortNumber(record)
    : flags & COMPRESSED
      ? () => record.i16()
      : () => record.f32();
  const points = Array.from({ length: count * 2 }, read);
  // Each number is added to the one two places before it, which is the finished value on the same
  // axis, so the loop must run upwards: 10, 20, 5, -3 becomes 10, 20, 15, 17.
  if (isRelative) for (let at = 2; at < points.length; at++) points[at]! += points[at - 2]!;
  return points;
}

/** One byte with 7 bits, or two with 15, of which the first has the highest bit. */
function readShortNumber(record: RecordCursor): number {
  const [first] = record.bytes(1);
  // The shifts carry bit 6 up as the sign: 0x7f becomes -1 and 0x3f stays 63.
  if (first! < 0x80) return (first! << 25) >> 25;
  const [second] = record.bytes(1);
  // Shifting by 17 pushes out the mark in the highest bit and makes the next one the sign: 0x80,
  // 0x64 gives 100, and 0xff, 0x9c gives -100.
  return (((first! << 8) | second!) << 17) >> 17;
}

export function readRegion(record: RecordCursor): PlusRegion {
  record.skip(VERSION_BYTES + 4);
  return readRegionNode(record, 0);
}

function readRegionNode(record: RecordCursor, depth: number): PlusRegion {
  if (depth > MOST_REGION_DEPTH) throw new RangeError("Nested too deep");
  const type = record.u32();
  switch (type) {
    case 0x1000_0000:
      return { kind: "rect", rect: readRect(record) };
    case 0x1000_0001: {
      // The size is read first, so `position` is already behind it: a size of 20 read at 12 leaves
      // the cursor at 16 and gives an end of 36.
      const end = record.u32() + record.position;
      const path = readPath(record);
      // Passes whatever the path left of its stated size, so that the next node starts in the
      // right place. The cursor never goes back if the path took more.
      record.skip(Math.max(0, end - record.position));
      return { kind: "path", path };
    }
    case 0x1000_0002:
      return { kind: "empty" };
    case 0x1000_0003:
      return { kind: "everything" };
    // Any other number is taken as a way to combine and kept as it is in `mode`. Its two parts
    // follow one after the other, so `one` must be read in full before `other`.
    default: {
      const one = readRegionNode(record, depth + 1);
      return { kind: "both", mode: type, one, other: readRegionNode(record, depth + 1) };
    }
  }
}

export function readPlusFont(record: RecordCursor): PlusFont {
  record.skip(VERSION_BYTES);
  const size = record.f32();
  const [unit, style] = [record.u32(), record.u32()];
  record.skip(4);
  return { size, unit, style, family: record.text(record.u32()) };
}

export function readFormat(record: RecordCursor): PlusFormat {
  record.skip(VERSION_BYTES);
  const flags = record.u32();
  record.skip(4);
  const [across, down] = [record.u32(), record.u32()];
  record.skip(16);
  return { flags, across, down, margin: record.f32() };
}
