// What conditional formats make of a sheet's cells. What a rule has to know of all its
// cells, such as their average, is found out once, and only where it has to.

import { parseColor } from "@orvane/core/drawingml/colours";
import type {
  CellChange,
  CellRange,
  CellTest,
  ConditionalFormat,
  ScalePoint,
  SheetCell,
  Worksheet,
} from "@orvane/core/models/workbook";
import type { CellBook, CellLook } from "./cell-book.ts";
import { covers } from "./cell-ranges.ts";

export interface ShownLook extends CellLook {
  /** Behind the text, as long as the value is large. */
  readonly bar?: DataBar;
  /** Before the text. */
  readonly icon?: ConditionIcon;
  /** The bar or the icon stands for it. */
  readonly hidesValue?: boolean;
}
interface ConditionIcon {
  readonly set: string;
  /** In its set, from the lowest value on. */
  readonly place: number;
}
interface DataBar {
  readonly share: number;
  readonly color: string;
}

type Change = CellChange & Pick<ShownLook, "bar" | "icon" | "hidesValue">;
type Answer = (value: number | string) => Change | undefined;

export class ConditionalLooks {
  readonly #worksheet: Worksheet;
  readonly #cells: CellBook;
  readonly #answers = new Map<ConditionalFormat, Answer>();
  readonly #numbers = new Map<string, Float64Array>();
  readonly #looks = new WeakMap<SheetCell, ShownLook>();

  constructor(worksheet: Worksheet, cells: CellBook) {
    this.#worksheet = worksheet;
    this.#cells = cells;
  }

  lookOf(cell: SheetCell, own: CellLook): ShownLook {
    if (this.#worksheet.conditionalFormats.length === 0) return own;
    const known = this.#looks.get(cell);
    if (known) return known;
    const { font, fill, ...marks } = this.#changeOf(cell);
    const look = {
      ...own,
      ...(font && { font: { ...own.font, ...font } }),
      ...(fill && { fill }),
      ...marks,
    };
    this.#looks.set(cell, look);
    return look;
  }

  /** Where several rules hold, each adds what those before it have left open. */
  #changeOf(cell: SheetCell): Change {
    let change: Change = {};
    for (const format of this.#worksheet.conditionalFormats) {
      if (!format.ranges.some((range) => covers(range, cell.row, cell.col))) continue;
      const value = this.#valueOf(cell);
      const added = value === undefined ? undefined : this.#answerOf(format)(value);
      if (added) change = { ...added, ...change, font: { ...added.font, ...change.font } };
      if (added && format.stopsIfTrue) break;
    }
    return change;
  }

  #valueOf({ value }: SheetCell): number | string | undefined {
    if (value.type === "number") return value.number;
    return this.#cells.textOf(value, { numberFormat: "" })?.text;
  }

  #answerOf(format: ConditionalFormat): Answer {
    const known = this.#answers.get(format) ?? this.#prepare(format);
    this.#answers.set(format, known);
    return known;
  }

  #prepare({ ranges, rule }: ConditionalFormat): Answer {
    if (rule.kind === "scale") {
      const numbers = this.#numbersIn(ranges);
      const stops = rule.stops.map((stop) => ({ ...stop, at: pointOf(stop, numbers) }));
      return (value) => {
        if (typeof value !== "number") return undefined;
        const next = stops.findIndex(({ at }) => value <= at);
        const end = stops[next < 0 ? stops.length - 1 : next]!;
        const start = stops[Math.max(0, (next < 0 ? stops.length : next) - 1)]!;
        const share = end.at > start.at ? Math.min(1, (value - start.at) / (end.at - start.at)) : 1;
        const fgColor = mixed(start.color, end.color, share);
        return { fill: { patternType: "solid", fgColor, bgColor: null } };
      };
    }
    if (rule.kind === "bar") {
      const numbers = this.#numbersIn(ranges);
      const [from, to] = [pointOf(rule.from, numbers), pointOf(rule.to, numbers)];
      return (value) => {
        if (typeof value !== "number" || to <= from) return undefined;
        // Even the smallest value has a bar that can be seen.
        const share = 0.1 + 0.8 * Math.min(1, Math.max(0, (value - from) / (to - from)));
        return { bar: { share, color: rule.color }, ...(rule.hidesValue && { hidesValue: true }) };
      };
    }
    if (rule.kind === "icons") {
      const { set, isReversed, hidesValue } = rule;
      const numbers = this.#numbersIn(ranges);
      const points = rule.points.map((point) => ({ ...point, at: pointOf(point, numbers) }));
      return (value) => {
        if (typeof value !== "number") return undefined;
        const reached = points.findLastIndex(({ at, isBeyond }) =>
          isBeyond ? value > at : value >= at,
        );
        const place = Math.max(0, reached);
        const icon = { set, place: isReversed ? points.length - 1 - place : place };
        return { icon, ...(hidesValue && { hidesValue }) };
      };
    }
    const holds = this.#testOf(rule, ranges);
    const change = this.#cells.changeOf(rule.dxfId);
    return (value) => (holds(value) ? change : undefined);
  }

  #testOf(test: CellTest, ranges: readonly CellRange[]): (value: number | string) => boolean {
    switch (test.kind) {
      case "compare":
        return (value) => compares(value, test.operator, test.operands);
      case "text": {
        const wanted = test.text.toLowerCase();
        return (value) => {
          const text = String(value).toLowerCase();
          if (test.operator === "beginsWith") return text.startsWith(wanted);
          if (test.operator === "endsWith") return text.endsWith(wanted);
          return text.includes(wanted) === (test.operator === "containsText");
        };
      }
      case "top": {
        const numbers = this.#numbersIn(ranges);
        const count = test.percent ? Math.floor((numbers.length * test.rank) / 100) : test.rank;
        const taken = Math.max(1, Math.min(count, numbers.length));
        const limit = (test.bottom ? numbers[taken - 1] : numbers.at(-taken)) ?? 0;
        return (value) =>
          typeof value === "number" && (test.bottom ? value <= limit : value >= limit);
      }
      case "average": {
        const numbers = this.#numbersIn(ranges);
        const average = numbers.reduce((sum, number) => sum + number, 0) / numbers.length;
        return (value) =>
          typeof value === "number" &&
          (value === average ? test.equal : value > average === test.above);
      }
      case "duplicates": {
        const counts = new Map<number | string, number>();
        for (const cell of this.#cellsIn(ranges)) {
          const value = this.#valueOf(cell);
          if (value !== undefined) counts.set(value, (counts.get(value) ?? 0) + 1);
        }
        return (value) => (counts.get(value) ?? 0) > 1 !== test.unique;
      }
    }
  }

  /** Ascending. Rules over the same cells share them. */
  #numbersIn(ranges: readonly CellRange[]): Float64Array {
    const key = JSON.stringify(ranges);
    const known = this.#numbers.get(key);
    if (known) return known;
    const numbers: number[] = [];
    for (const { value } of this.#cellsIn(ranges)) {
      if (value.type === "number") numbers.push(value.number);
    }
    const ascending = Float64Array.from(numbers).sort();
    this.#numbers.set(key, ascending);
    return ascending;
  }

  *#cellsIn(ranges: readonly CellRange[]): Generator<SheetCell> {
    for (const { index, cells } of this.#worksheet.rows) {
      const own = ranges.filter(({ startRow, endRow }) => startRow <= index && index <= endRow);
      if (own.length === 0) continue;
      for (const cell of cells) {
        if (own.some(({ startCol, endCol }) => startCol <= cell.col && cell.col <= endCol)) {
          yield cell;
        }
      }
    }
  }
}

/** The numbers ascend. */
function pointOf({ type, value }: ScalePoint, numbers: Float64Array): number {
  const [least = 0, most = least] = [numbers[0], numbers.at(-1)];
  switch (type) {
    case "min":
      return least;
    case "max":
      return most;
    case "num":
      return value;
    case "percent":
      return least + ((most - least) * value) / 100;
    case "percentile":
      return numbers[Math.round(((numbers.length - 1) * value) / 100)] ?? 0;
  }
}

function compares(
  value: number | string,
  operator: string,
  [first = "", second = first]: readonly (number | string)[],
): boolean {
  // Texts of any case are equal, and no number is ever a text.
  const [own, one, other] = [value, first, second].map((operand) =>
    typeof operand === "string" ? operand.toLowerCase() : operand,
  ) as [number | string, number | string, number | string];
  if (operator === "equal") return own === one;
  if (operator === "notEqual") return own !== one;
  if (typeof own !== typeof one) return false;
  switch (operator) {
    case "greaterThan":
      return own > one;
    case "greaterThanOrEqual":
      return own >= one;
    case "lessThan":
      return own < one;
    case "lessThanOrEqual":
      return own <= one;
    case "between":
      return own >= one && own <= other;
    case "notBetween":
      return own < one || own > other;
    default:
      return false;
  }
}

function mixed(from: string, to: string, share: number): string {
  const [one, other] = [parseColor(from), parseColor(to)];
  return (["r", "g", "b"] as const)
    .map((channel) => Math.round(one[channel] + (other[channel] - one[channel]) * share))
    .map((value) => value.toString(16).padStart(2, "0"))
    .join("");
}
