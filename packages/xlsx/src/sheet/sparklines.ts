// The small charts of a sheet: which one a cell has, and the numbers that it shows.

import { getOrMake } from "@orvane/core/get-or-make";
import type { SparklineCell, SparklineGroup, Worksheet } from "@orvane/core/models/workbook";
import { placeKey } from "./row-cells.ts";
import type { SheetFormulas } from "./sheet-formulas.ts";

/**
 * The ends of the axis needn't be among the values: a group can state them as numbers or share
 * them between its charts.
 */
export interface Sparkline {
  readonly group: SparklineGroup;
  /** Undefined for an empty cell. */
  readonly values: readonly (number | undefined)[];
  readonly least: number;
  readonly most: number;
}

/**
 * So many points are kept for the charts in sight, and so many are read to measure the axes
 * that groups share. Charts beyond that count for their own axis alone.
 */
const MOST_POINTS = 1_000_000;

interface Place {
  readonly group: SparklineGroup;
  readonly cell: SparklineCell;
}

/**
 * Places are gathered at once, but the numbers of a chart are read only when its cell is first
 * asked for. Charts that share an axis then have their group measured, too.
 */
export class Sparklines {
  readonly #formulas: SheetFormulas;
  readonly #places = new Map<number, Place>();
  /**
   * The least and the most number of a group, or nothing if no numbers were found. Kept even when
   * the charts are forgotten.
   */
  readonly #ranges = new Map<SparklineGroup, readonly number[]>();
  /**
   * One supply for all groups together, which is never filled up again.
   */
  #pointsToMeasure = MOST_POINTS;
  #pointsKept = 0;
  readonly #known = new Map<SparklineCell, Sparkline | undefined>();

  constructor({ sparklines = [] }: Worksheet, formulas: SheetFormulas) {
    this.#formulas = formulas;
    for (const group of sparklines) {
      for (const cell of group.cells)
        this.#places.set(placeKey(cell.row, cell.col), { group, cell });
    }
  }

  at(row: number, column: number): Sparkline | undefined {
    const place = this.#places.size > 0 ? this.#places.get(placeKey(row, column)) : undefined;
    if (!place) return undefined;
    const { cell, group } = place;
    // Charts without numbers are remembered as undefined, so has() must be asked: get() alone
    // would have them read again each time.
    if (this.#known.has(cell)) return this.#known.get(cell);
    const found = this.#read(group, cell);
    this.#pointsKept += found?.values.length ?? 0;
    // Beyond the limit all charts are forgotten, and the count starts again with the one just
    // read, which is stored below.
    if (this.#pointsKept > MOST_POINTS) {
      this.#known.clear();
      this.#pointsKept = found?.values.length ?? 0;
    }
    this.#known.set(cell, found);
    return found;
  }

  #read(group: SparklineGroup, cell: SparklineCell): Sparkline | undefined {
    const values = this.#valuesOf(group, cell);
    const own = shownNumbers(group, values);
    if (own.length === 0) return undefined;
    const isShared = group.least === "group" || group.most === "group";
    // The chart's own numbers are added because measuring the group may have stopped before it.
    // Otherwise they could lie outside the axis.
    const all = isShared ? [...this.#rangeOf(group), ...own] : own;
    // A number stated by the group counts as it is. "group" takes the shared numbers, and whatever
    // else the chart's own.
    const end = (chosen: SparklineGroup["least"], way: "min" | "max") =>
      typeof chosen === "number" ? chosen : extreme(chosen === "group" ? all : own, way);
    return { group, values, least: end(group.least, "min"), most: end(group.most, "max") };
  }

  /**
   * The place of the chart goes along, as its formula may have relative references. Texts and
   * other values that aren't numbers count as empty.
   */
  #valuesOf(group: SparklineGroup, cell: SparklineCell): readonly (number | undefined)[] {
    const place = { row: cell.row, column: cell.col };
    const found = this.#formulas.valuesIn(cell.formula, place, group.showsHidden ?? false);
    return found.map((value) => (typeof value === "number" ? value : undefined));
  }

  /** The least and the most of all its charts. */
  #rangeOf(group: SparklineGroup): readonly number[] {
    return getOrMake(this.#ranges, group, () => {
      const ends: number[] = [];
      for (const cell of group.cells) {
        if (this.#pointsToMeasure <= 0) break;
        const values = this.#valuesOf(group, cell);
        // A chart without any values costs a point, too, so that the supply also limits how many
        // formulas are worked out. The last chart may go beyond it.
        this.#pointsToMeasure -= Math.max(1, values.length);
        const numbers = shownNumbers(group, values);
        if (numbers.length > 0) ends.push(extreme(numbers, "min"), extreme(numbers, "max"));
      }
      return ends.length > 0 ? [extreme(ends, "min"), extreme(ends, "max")] : [];
    });
  }
}

/** Among numbers, empty cells may count as zeros. */
function shownNumbers(
  { emptyCells }: SparklineGroup,
  values: readonly (number | undefined)[],
): readonly number[] {
  const numbers = values.filter((value) => value !== undefined);
  // For 50, empty, 60 this gives 50, 60, 0. One zero is enough, as only the least and the most are
  // taken from the list. Without any number none is added, so that an empty chart stays empty.
  const hasZeros = emptyCells === "zero" && numbers.length > 0 && numbers.length < values.length;
  return hasZeros ? [...numbers, 0] : numbers;
}

/**
 * Needs at least one number, since reduce has no value to start from; the callers see to that.
 * Long lists are no trouble, as they aren't spread into arguments.
 */
const extreme = (numbers: readonly number[], way: "min" | "max") =>
  numbers.reduce((best, number) => Math[way](best, number));
