// What tables and conditional formats make of a sheet's cells. What a rule has to know of all its
// cells, such as their average, is found out once, and only where it has to.

import { parseColor } from "@orvane/core/drawingml/colours";
import type { CellPlace } from "@orvane/core/formulas/formula-tree";
import { compareValues, isError, type Value } from "@orvane/core/formulas/values";
import { getOrMake } from "@orvane/core/get-or-make";
import { firstPlace } from "@orvane/core/models/cell-ranges";
import type {
  CellChange,
  CellRange,
  CellTest,
  ConditionalFormat,
  ConditionIcon,
  ScalePoint,
  SheetCell,
  Worksheet,
} from "@orvane/core/models/workbook";
import type { CellBook, CellLook } from "./cell-book.ts";
import { type DataBar, dataBar } from "./data-bars.ts";
import { rangedCells } from "./ranged-cells.ts";
import { placeKey } from "./row-cells.ts";
import { RulesOfCells } from "./rules-of-cells.ts";
import type { SheetFormulas } from "./sheet-formulas.ts";
import { TableLooks } from "./table-looks.ts";

/**
 * The look of a cell as it is drawn: its own look with tables and rules laid over it, and the
 * marks that only rules can add.
 */
export interface ShownLook extends CellLook {
  /** The bar lies behind the text, and is as long as the value is large. */
  readonly bar?: DataBar;
  /** The icon stands before the text. */
  readonly icon?: ConditionIcon;
  /** The bar or the icon stands for it. */
  readonly hidesValue?: boolean;
}
/**
 * What one rule adds to a cell. A part that is missing stays open for later rules and, after them,
 * for the usual look.
 */
type Change = CellChange & Pick<ShownLook, "bar" | "icon" | "hidesValue">;
/**
 * A rule made ready: the costly facts about its ranges are already worked out, and undefined means
 * that it does not touch this value.
 */
type Answer = (value: Value, place: CellPlace) => Change | undefined;

/** Places in sight are few; what was seen long ago is found out again. */
const MOST_LOOKS = 100_000;

/**
 * Answers what a cell looks like at a place. lookAt takes the table's look, then asks each rule
 * that covers the place, in order, and merges what they add. Three levels are kept for reuse:
 * number lists by range, prepared rules, and finished looks by place. None of them is ever
 * recalculated, so the worksheet must stay the same for the life of an instance. Whatever was
 * built while formulas skipped an answer is not kept, and so gets another chance.
 */
export class ConditionalLooks {
  readonly #worksheet: Worksheet;
  readonly #cells: CellBook;
  readonly #formulas: SheetFormulas;
  readonly #tables: TableLooks;
  readonly #rules: RulesOfCells;
  readonly #answers = new Map<ConditionalFormat, Answer>();
  readonly #numbers = new Map<string, Float64Array>();
  /** What formulas say of where scales begin and end. */
  readonly #points = new Map<string, Value>();
  readonly #looks = new Map<number, ShownLook>();
  readonly #changedLooks = new WeakMap<CellLook, WeakMap<Change, ShownLook>>();
  #changeNumbers: boolean | undefined;

  constructor(worksheet: Worksheet, cells: CellBook, formulas: SheetFormulas) {
    this.#worksheet = worksheet;
    this.#cells = cells;
    this.#formulas = formulas;
    this.#tables = new TableLooks(worksheet, cells);
    this.#rules = new RulesOfCells(worksheet.conditionalFormats);
  }

  /** Numbers may be written otherwise than their own cells say. */
  get changeNumbers(): boolean {
    // Found out once, on first use. Scales, bars and icons have no number format, so only rules
    // with a change of their own or one from the styles are looked at.
    this.#changeNumbers ??= this.#worksheet.conditionalFormats.some(({ rule }) => {
      if (!("dxfId" in rule || "change" in rule)) return false;
      return (rule.change ?? this.#cells.changeOf(rule.dxfId)).numberFormat !== undefined;
    });
    return this.#changeNumbers;
  }

  /** Looks for which there was no time yet: who saw one of them has to ask again. */
  get skippedAnswers(): number {
    return this.#formulas.skippedAnswers;
  }

  /** For once, rules may hold the page up for so long. */
  grantTime(ms: number): void {
    this.#formulas.grantTime(ms);
  }

  /** Places without a cell can have one, too: rules may ask for the row alone. */
  lookAt(row: number, column: number, cell: SheetCell | undefined, own: CellLook): ShownLook {
    // Without rules and tables the caller's own object comes back at once, with nothing stored for
    // the place.
    if (this.#worksheet.conditionalFormats.length === 0 && this.#tables.isEmpty) return own;
    // The place alone is the key: callers must pass the same cell and own look for it each time,
    // as a later call gets the stored answer whatever it passes.
    const key = placeKey(row, column);
    const known = this.#looks.get(key);
    if (known) return known;
    const usual = this.#tables.lookAt(row, column, own);
    const value = cell ? this.#cells.valueOf(cell.value) : null;
    // The counter is read before the rules run. If it has risen afterwards, some answer was
    // missing, and storing the look would freeze a cell without its colour.
    const skipped = this.#formulas.skippedAnswers;
    const change = this.#changeOf({ row, column }, value);
    const look = change ? this.#changed(usual, change) : usual;
    if (this.#formulas.skippedAnswers > skipped) return look;
    // All looks go at once when the limit is reached; they are only a store, so the cost is
    // working them out again.
    if (this.#looks.size >= MOST_LOOKS) this.#looks.clear();
    this.#looks.set(key, look);
    return look;
  }

  /** Cells that a rule changes in the same way share their look. */
  #changed(usual: CellLook, change: Change): ShownLook {
    // Both keys go by identity. A rule with a fixed change hands out the same object for each cell
    // and so shares looks; scales, bars, icons and merged changes make a new object each time.
    // Weak keys let looks go along with them.
    const looks = getOrMake(this.#changedLooks, usual, () => new WeakMap());
    return getOrMake(looks, change, () => {
      const { font, fill, borders, ...marks } = change;
      // Fonts and borders are merged part by part, so a rule that only sets bold keeps the cell's
      // font size. A fill and all else replace the usual one whole.
      return {
        ...usual,
        ...(font && { font: { ...usual.font, ...font } }),
        ...(fill && { fill }),
        ...(borders && { borders: { ...usual.borders, ...borders } }),
        ...marks,
      };
    });
  }

  /** Where several rules hold, each adds what those before it have left open. */
  #changeOf(place: CellPlace, value: Value): Change | undefined {
    let change: Change | undefined;
    // The order in which rules come is their rank, as earlier ones win. A rule that holds without
    // a look must still answer with an object, not undefined, or its stopsIfTrue would never be
    // reached.
    for (const format of this.#rules.at(place.row, place.column)) {
      const added = this.#answerOf(format)(value, place);
      if (!added) continue;
      change = change ? together(change, added) : added;
      if (format.stopsIfTrue) break;
    }
    return change;
  }

  /**
   * Prepares a rule on first use, so rules whose cells are never asked for cost nothing. An answer
   * prepared with gaps serves this one call and is built anew at the next.
   */
  #answerOf(format: ConditionalFormat): Answer {
    const known = this.#answers.get(format);
    if (known) return known;
    const skipped = this.#formulas.skippedAnswers;
    const answer = this.#prepare(format);
    // Otherwise the ends of its scale are still to be found.
    if (this.#formulas.skippedAnswers === skipped) this.#answers.set(format, answer);
    return answer;
  }

  /**
   * All that depends on the whole range is done here, once; the function returned runs for each
   * cell and should stay cheap. Scales, bars and icons only answer for numbers.
   */
  #prepare({ ranges, rule }: ConditionalFormat): Answer {
    if (rule.kind === "scale") {
      const numbers = this.#numbersIn(ranges);
      const stops = rule.stops.map((stop) => ({ ...stop, at: this.#pointOf(stop, numbers) }));
      return (value) => {
        if (typeof value !== "number") return undefined;
        // The first stop not below the value ends its stretch, and the stop before begins it. With
        // stops at 10, 20 and 40, the value 30 gives next = 2, start 20 and share 0.5. Outside the
        // stops, start and end are the same one, so the share is 1 and its colour is used unmixed.
        // A stop at NaN is never found here.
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
      const [from, to] = [this.#pointOf(rule.from, numbers), this.#pointOf(rule.to, numbers)];
      const { isRightToLeft: isFromRight = false } = this.#worksheet;
      // The rule is spread last, so a direction of its own wins over that of the sheet.
      const directed = { isFromRight, ...rule };
      return (value) => {
        if (typeof value !== "number") return undefined;
        const bar = dataBar(directed, from, to, value);
        // The author has hidden the number, however short the bar is.
        if (!bar && !rule.hidesValue) return undefined;
        return { ...(bar && { bar }), ...(rule.hidesValue && { hidesValue: true }) };
      };
    }
    if (rule.kind === "icons") {
      const { set, isReversed, hidesValue, chosen } = rule;
      const numbers = this.#numbersIn(ranges);
      const points = rule.points.map((point) => ({ ...point, at: this.#pointOf(point, numbers) }));
      return (value) => {
        if (typeof value !== "number") return undefined;
        // The last point reached decides, even if one before it was not. Points at NaN are never
        // reached, and a value below all points gets -1, which becomes the first icon.
        const reached = points.findLastIndex(({ at, isBeyond }) =>
          isBeyond ? value > at : value >= at,
        );
        const place = Math.max(0, reached);
        const shown = isReversed ? points.length - 1 - place : place;
        // An icon chosen one by one is taken by its place after reversing. Where that place has
        // none, no icon is shown, but hidesValue still holds.
        const icon = chosen ? chosen[shown] : { set, place: shown };
        return { ...(icon && { icon }), ...(hidesValue && { hidesValue }) };
      };
    }
    const holds = this.#testOf(rule, ranges);
    const change = rule.change ?? this.#cells.changeOf(rule.dxfId);
    return (value, place) => (holds(value, place) ? change : undefined);
  }

  #testOf(
    test: CellTest,
    ranges: readonly CellRange[],
  ): (value: Value, place: CellPlace) => boolean {
    switch (test.kind) {
      case "compare": {
        // Formulas are written for the first place of the ranges and opened once; each call then
        // moves them to the place asked for. An operand that is undefined has no answer yet, and
        // the rule does not hold until all have one.
        const operands = test.operands.map((formula) =>
          this.#formulas.open(formula, firstPlace(ranges)),
        );
        return (value, place) => {
          const others = operands.map((operand) => operand(place));
          const known = others.filter((other) => other !== undefined);
          return known.length === others.length && compares(value, test.operator, known);
        };
      }
      case "formula": {
        const formula = this.#formulas.open(test.formula, firstPlace(ranges));
        return (_value, place) => {
          const result = formula(place);
          // A text is no answer.
          return typeof result === "number" ? result !== 0 : result === true;
        };
      }
      case "top": {
        const numbers = this.#numbersIn(ranges);
        // 40 percent of five numbers gives 2, and at least one is always taken. The limit is a
        // value and not a count, so ties all match: the top 1 of 10, 20, 30, 40, 40 marks both
        // 40s.
        const count = test.percent ? Math.floor((numbers.length * test.rank) / 100) : test.rank;
        const taken = Math.max(1, Math.min(count, numbers.length));
        const limit = (test.bottom ? numbers[taken - 1] : numbers.at(-taken)) ?? 0;
        return (value) =>
          typeof value === "number" && (test.bottom ? value <= limit : value >= limit);
      }
      case "average": {
        const numbers = this.#numbersIn(ranges);
        const { above, equal, deviations = 0 } = test;
        // For 10, 20, 30, 40, 40 the average is 28 and the squares add up to 680. Divided by n - 1
        // = 4, the root is about 13.04, so one deviation above puts the limit near 41.04. A value
        // right at the limit counts only if the rule says equal.
        const average = numbers.reduce((sum, number) => sum + number, 0) / numbers.length;
        const spread = numbers.reduce((sum, number) => sum + (number - average) ** 2, 0);
        const away = deviations * Math.sqrt(spread / Math.max(1, numbers.length - 1));
        const limit = above ? average + away : average - away;
        return (value) =>
          typeof value === "number" && (value === limit ? equal : value > limit === above);
      }
      case "duplicates": {
        const counts = new Map<number | string, number>();
        for (const cell of rangedCells(this.#worksheet.rows, ranges)) {
          const key = sameKey(this.#cells.valueOf(cell.value));
          if (key !== undefined) counts.set(key, (counts.get(key) ?? 0) + 1);
        }
        return (value) => {
          const count = counts.get(sameKey(value) ?? "") ?? 0;
          // The comparison of count > 1 comes first, then it is set against unique: a count of 1
          // holds for unique rules, 2 or more for duplicate ones. Empty cells were never counted
          // and match neither.
          return count > 0 && count > 1 !== test.unique;
        };
      }
    }
  }

  /** Not a number where it can't be known. */
  #pointOf({ formula, ...point }: ScalePoint, numbers: Float64Array): number {
    if (formula === undefined) return pointOf(point, numbers);
    // Ends of scales are the same for all cells, so their formulas are worked out at A1 and kept
    // by their text. An undefined answer is not kept. A result that is no number gives NaN, which
    // no comparison reaches.
    const corner = { row: 1, column: 1 };
    const value = this.#points.get(formula) ?? this.#formulas.open(formula, corner)(corner);
    if (value !== undefined) this.#points.set(formula, value);
    return typeof value === "number" ? pointOf({ ...point, value }, numbers) : Number.NaN;
  }

  /** Ascending. Rules over the same cells share them. */
  #numbersIn(ranges: readonly CellRange[]): Float64Array {
    const key = JSON.stringify(ranges);
    return getOrMake(this.#numbers, key, () => {
      const numbers: number[] = [];
      for (const { value } of rangedCells(this.#worksheet.rows, ranges)) {
        if (value.type === "number") numbers.push(value.number);
      }
      // A typed array sorts by number, where a plain one would sort as text and put 100 before 20.
      // The result is shared between rules, so nobody may change it.
      return Float64Array.from(numbers).sort();
    });
  }
}

/** What one rule leaves open, the next one may fill. */
function together(first: Change, added: Change): Change {
  // The earlier change is spread last and wins, also within fonts and borders: red, then blue and
  // bold, gives red and bold.
  const font = (added.font || first.font) && { ...added.font, ...first.font };
  const borders = (added.borders || first.borders) && { ...added.borders, ...first.borders };
  return { ...added, ...first, ...(font && { font }), ...(borders && { borders }) };
}

/** Values that are duplicates of each other have the same key. Empty cells have none. */
function sameKey(value: Value): number | string | undefined {
  // Text ignores case. Its leading quote keeps the text "true" apart from the logical value, whose
  // JSON is the bare word.
  if (value === null || typeof value === "number") return value ?? undefined;
  return typeof value === "string" ? `"${value.toLowerCase()}` : JSON.stringify(value);
}

/** The numbers ascend. */
function pointOf({ type, value }: ScalePoint, numbers: Float64Array): number {
  // Without numbers both ends are 0; with a single one, both are that number.
  const [least = 0, most = least] = [numbers[0], numbers.at(-1)];
  switch (type) {
    case "min":
      return least;
    case "max":
      return most;
    case "autoMin":
      return Math.min(0, least);
    case "autoMax":
      return Math.max(0, most);
    case "num":
      return value;
    case "percent":
      return least + ((most - least) * value) / 100;
    case "percentile": {
      // The place may fall between two numbers: 37.5 among five gives 1.5, so 20 + (30 - 20) * 0.5
      // = 25. At the very last number there is none behind, and it stands for both.
      const place = (Math.max(0, numbers.length - 1) * Math.min(100, Math.max(0, value))) / 100;
      const [before = 0, behind = before] = numbers.slice(Math.floor(place), Math.floor(place) + 2);
      return before + (behind - before) * (place % 1);
    }
  }
}

function compares(own: Value, operator: string, operands: readonly Value[]): boolean {
  const [first = null, second = first] = operands;
  // An error on either side makes every comparison fail, notEqual included.
  if ([own, first, second].some(isError)) return false;
  const [one, other] = [compareValues(own, first), compareValues(own, second)];
  switch (operator) {
    case "equal":
      return one === 0;
    case "notEqual":
      return one !== 0;
    case "greaterThan":
      return one > 0;
    case "greaterThanOrEqual":
      return one >= 0;
    case "lessThan":
      return one < 0;
    case "lessThanOrEqual":
      return one <= 0;
    case "between":
      return one >= 0 && other <= 0;
    case "notBetween":
      return one < 0 || other > 0;
    default:
      return false;
  }
}

/**
 * Mixes each channel on its own and returns six lower-case hex digits without a "#". Padding keeps
 * small values such as 0 two digits long.
 */
function mixed(from: string, to: string, share: number): string {
  const [one, other] = [parseColor(from), parseColor(to)];
  return (["r", "g", "b"] as const)
    .map((channel) => Math.round(one[channel] + (other[channel] - one[channel]) * share))
    .map((value) => value.toString(16).padStart(2, "0"))
    .join("");
}
