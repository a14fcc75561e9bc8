// How the heights of a variable font change with its weight and slant. The font lists regions
// of its design space, and for each height what every region adds; between their edges that
// grows and shrinks evenly. Coordinates run from -1 over 0, the default, to 1.

import type { SfntMetrics } from "./sfnt-metrics.ts";
import { readTag, type SfntTable, type SfntTables } from "./sfnt-tables.ts";

interface Axis {
  readonly tag: string;
  readonly min: number;
  readonly default: number;
  readonly max: number;
}

type Pair = readonly [from: number, to: number];
type Edges = readonly [start: number, peak: number, end: number];

interface Change {
  readonly regions: readonly number[];
  readonly deltas: readonly number[];
}

/**
 * Everything here is matched by position: `bends` and the edges inside a region follow the order
 * of `axes`, and the numbers in a change's `regions` index the `regions` list.
 */
export interface MetricVariations {
  readonly axes: readonly Axis[];
  /** How each axis is bent. Fewer than three pairs bend nothing. */
  readonly bends: readonly (readonly Pair[] | undefined)[];
  /** Each with its edges on every axis. */
  readonly regions: readonly (readonly Edges[])[];
  readonly changes: ReadonlyMap<string, Change>;
}

/** The Windows ascent and descent: those that lines of text documents take from a font. */
const heights = ["hcla", "hcld"] as const;

/** Undefined for fonts that do not vary, or say so wrongly. */
export function readMetricVariations(
  view: DataView,
  tables: SfntTables,
): MetricVariations | undefined {
  try {
    return readVariations(view, tables);
  } catch (error) {
    // A table that ends too early; anything else is a fault of the reader.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

function readVariations(view: DataView, tables: SfntTables): MetricVariations | undefined {
  const fvar = tables.get("fvar");
  const axes = fvar && readAxes(view, fvar);
  if (!axes) return undefined;
  // A font without avar gets a list of undefined entries, not undefined itself, so the last line
  // gives up only for a table that is present but refused.
  const bends = readBends(view, tables.get("avar"), axes.length);
  const mvar = tables.get("MVAR");
  const none = { regions: [], changes: new Map<string, Change>() };
  const changes = mvar ? readChanges(view, mvar, axes.length) : none;
  return bends && changes && { axes, bends, ...changes };
}

/**
 * Records are stepped by the size the font states, so longer ones are read too; under 20 bytes the
 * fields would overlap the next record.
 */
function readAxes(view: DataView, { offset }: SfntTable): Axis[] | undefined {
  const start = offset + view.getUint16(offset + 4);
  const count = view.getUint16(offset + 8);
  const size = view.getUint16(offset + 10);
  if (count === 0 || size < 20) return undefined;
  const axes = Array.from({ length: count }, (_, index): Axis => {
    const at = start + index * size;
    // Signed fixed point with 16 fraction bits: 0x00018000 gives 1.5.
    const value = (place: number) => view.getInt32(at + place) / 0x10000;
    return { tag: readTag(view, at), min: value(4), default: value(8), max: value(12) };
  });
  // `normalize` relies on this order: it keeps both of its ranges from being negative.
  const isOrdered = axes.every((axis) => axis.min <= axis.default && axis.default <= axis.max);
  return isOrdered ? axes : undefined;
}

function readBends(
  view: DataView,
  avar: SfntTable | undefined,
  axisCount: number,
): (readonly Pair[] | undefined)[] | undefined {
  if (!avar) return Array.from({ length: axisCount }, () => undefined);
  if (view.getUint16(avar.offset) !== 1 || view.getUint16(avar.offset + 6) !== axisCount) {
    return undefined;
  }
  // Each axis has a list of its own length, so `at` can only be found by walking through the lists
  // in order. It moves on even when the pairs are dropped.
  let at = avar.offset + 8;
  return Array.from({ length: axisCount }, () => {
    const count = view.getUint16(at);
    const pairs = Array.from({ length: count }, (_, index): Pair => {
      const pair = at + 2 + index * 4;
      return [fraction(view, pair), fraction(view, pair + 2)];
    });
    at += 2 + count * 4;
    return count < 3 ? undefined : pairs;
  });
}

function readChanges(
  view: DataView,
  { offset }: SfntTable,
  axisCount: number,
): Pick<MetricVariations, "regions" | "changes"> | undefined {
  const size = view.getUint16(offset + 6);
  const count = view.getUint16(offset + 8);
  const store = offset + view.getUint16(offset + 10);
  const changes = new Map<string, Change>();
  // Tested before the store, since a table without records may leave the store's offset at 0,
  // which is refused below.
  if (count === 0) return { regions: [], changes };
  if (view.getUint16(offset) !== 1 || size < 8 || store === offset) return undefined;
  if (view.getUint16(store) !== 1) return undefined;
  const regions = readRegions(view, store + view.getUint32(store + 2), axisCount);
  if (!regions) return undefined;
  for (let at = offset + 12, end = at + count * size; at < end; at += size) {
    const tag = readTag(view, at);
    const [outer, inner] = [view.getUint16(at + 4), view.getUint16(at + 6)];
    // The pair 0xffff, 0xffff marks a height that has no deltas. Skipping it leaves the tag out of
    // the map, which `varyMetrics` counts as a change of 0.
    if (!heights.some((height) => height === tag) || (outer === 0xffff && inner === 0xffff)) {
      continue;
    }
    // Without this check, bytes after the list of offsets would be taken for an offset.
    if (outer >= view.getUint16(store + 6)) return undefined;
    const change = readChange(view, store + view.getUint32(store + 8 + outer * 4), inner);
    // Region numbers are checked here once, so that `varyMetrics` can index its shares without
    // asking again.
    if (!change || change.regions.some((region) => region >= regions.length)) return undefined;
    changes.set(tag, change);
  }
  return { regions, changes };
}

/**
 * Edges lie region by region, six bytes for each axis. With two axes, region 1 starts at 4 + (1 *
 * 2 + 0) * 6 = 16.
 */
function readRegions(view: DataView, at: number, axisCount: number): Edges[][] | undefined {
  if (view.getUint16(at) !== axisCount) return undefined;
  return Array.from({ length: view.getUint16(at + 2) }, (_, region) =>
    Array.from({ length: axisCount }, (_axis, axis): Edges => {
      const edges = at + 4 + (region * axisCount + axis) * 6;
      return [fraction(view, edges), fraction(view, edges + 2), fraction(view, edges + 4)];
    }),
  );
}

/** A row of numbers, the first of which are twice as long as the others. */
function readChange(view: DataView, at: number, row: number): Change | undefined {
  // The top bit doubles the width of all deltas; the lower 15 bits count the long columns, which
  // come first.
  const sizes = view.getUint16(at + 2);
  const count = view.getUint16(at + 4);
  const longCount = sizes & 0x7fff;
  const isWide = (sizes & 0x8000) !== 0;
  if (row >= view.getUint16(at) || longCount > count) return undefined;
  const regions = Array.from({ length: count }, (_, index) => view.getUint16(at + 6 + index * 2));
  const unit = isWide ? 2 : 1;
  // Long columns count twice in a row's length. With three columns, one of them long, and narrow
  // units, a row takes (3 + 1) * 1 = 4 bytes, so row 2 starts 8 bytes into the rows.
  let place = at + 6 + count * 2 + row * (count + longCount) * unit;
  const deltas = regions.map((_, index) => {
    const size = index < longCount ? unit * 2 : unit;
    const read = size === 4 ? view.getInt32 : size === 2 ? view.getInt16 : view.getInt8;
    place += size;
    // The getter was taken off the view and needs it back as `this`. `place` has already moved on,
    // hence the subtraction.
    return read.call(view, place - size);
  });
  return { regions, deltas };
}

/**
 * Signed, with 14 fraction bits: 0x4000 is 1 and 0xc000 is -1.
 */
function fraction(view: DataView, at: number): number {
  return view.getInt16(at) / 0x4000;
}

/**
 * The heights at these coordinates, by the tags of their axes. Undefined when they depend on
 * the size at which the font is drawn.
 */
export function varyMetrics(
  metrics: SfntMetrics,
  { axes, bends, regions, changes }: MetricVariations,
  coordinates: Readonly<Record<string, number>>,
): SfntMetrics | undefined {
  // Without such an axis this is -1, which finds no edges below, so nothing depends on size. A
  // peak of 0 or a delta of 0 does not count either.
  const sizeAxis = axes.findIndex(({ tag }) => tag === "opsz");
  const dependsOnSize = ({ regions: changed, deltas }: Change) =>
    changed.some((region, index) => deltas[index] !== 0 && regions[region]?.[sizeAxis]?.[1]);
  if ([...changes.values()].some(dependsOnSize)) return undefined;

  // An axis that is not named stays at its default, which becomes 0. Bending comes second, because
  // its pairs are in normalized coordinates.
  const place = axes.map((axis, index) =>
    bend(bends[index], normalize(axis, coordinates[axis.tag] ?? axis.default)),
  );
  // Shares multiply: 0.5 on two axes leaves 0.25 of the change, and 0 on one axis cancels the
  // region.
  const shares = regions.map((edges) =>
    edges.reduce((share, one, axis) => share * shareOf(one, place[axis]!), 1),
  );
  const change = (tag: (typeof heights)[number]) => {
    const { regions: changed = [], deltas = [] } = changes.get(tag) ?? {};
    return changed.reduce((sum, region, index) => sum + deltas[index]! * shares[region]!, 0);
  };
  const { winAscent, winDescent = 0 } = metrics;
  if (winAscent === undefined) return metrics;
  return {
    ...metrics,
    winAscent: winAscent + change("hcla"),
    winDescent: winDescent + change("hcld"),
  };
}

/**
 * Each side of the default has its own scale. For 100, 400, 900, a weight of 650 gives 250 / 500 =
 * 0.5, and 250 gives -150 / 300 = -0.5. Values outside are clamped first; a side without width
 * gives 0.
 */
function normalize({ min, default: usual, max }: Axis, coordinate: number): number {
  const distance = Math.min(max, Math.max(min, coordinate)) - usual;
  const range = distance < 0 ? usual - min : max - usual;
  return range === 0 ? 0 : distance / range;
}

/**
 * Interpolates between the two pairs around the value: with (0, 0) and (0.5, 0.8), 0.25 becomes
 * 0.4. Below the first pair its target holds; above the last the value stays as it is.
 */
function bend(pairs: readonly Pair[] | undefined, value: number): number {
  const next = pairs?.findIndex(([from]) => from >= value) ?? -1;
  if (!pairs || next < 0) return value;
  const [to, toValue] = pairs[next]!;
  const [from, fromValue] = pairs[next - 1] ?? [to, toValue];
  return to === from
    ? fromValue
    : fromValue + ((value - from) / (to - from)) * (toValue - fromValue);
}

/** How much of a region's change holds here, by one of its axes. */
function shareOf([start, peak, end]: Edges, value: number): number {
  // An axis with impossible edges is left out by a factor of 1, so the others still decide.
  const isInvalid = start > peak || peak > end || (start < 0 && end > 0 && peak !== 0);
  // The peak must be tested before the edges, since it can lie on one: for 0, 1, 1 the value 1 has
  // the full share, though it also reaches the end.
  if (isInvalid || peak === 0 || value === peak) return 1;
  if (value <= start || value >= end) return 0;
  return value < peak ? (value - start) / (peak - start) : (end - value) / (end - peak);
}
