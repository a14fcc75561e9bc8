// What a formula comes to: money, a date, a share. That follows from the cells that it names,
// as a price times a number is a price wherever it stands.

import { type FormulaNode, readFormula } from "@orvane/core/formulas/formula-tree";
import type { Draft } from "./asked-cells.ts";
import type { ValueKind } from "./cell-values.ts";

export interface FoundKind {
  /**
   * Of a "count", everybody knows that it is a plain number. A "ratio" of two prices may be shown
   * as a share, too. Undefined where the formula says nothing.
   */
  readonly kind: ValueKind | "count" | "ratio" | undefined;
  readonly currency?: string | undefined;
  /** A price for a day, by mistake: times count in days, and prices of work in hours. */
  readonly isDaily?: boolean;
}

type Rows = readonly (readonly Draft[])[];

const nothing: FoundKind = { kind: undefined };
const count: FoundKind = { kind: "count" };
const share: FoundKind = { kind: "percent" };
const ratio: FoundKind = { kind: "ratio" };
const day: FoundKind = { kind: "date" };
const moment: FoundKind = { kind: "moment" };
const time: FoundKind = { kind: "time" };
const points: FoundKind = { kind: "points" };

/** Of a long range, these tell what it holds. */
const MOST_LOOKED_AT = 100;
/** Formulas that hang on each other from below. Those above are known already. */
const MOST_DEEP = 50;

export class FormulaKinds {
  readonly #rows: Rows;
  readonly #writtenKindAt: (column: number, draft: Draft) => FoundKind;
  readonly #currencyIn: (column: number) => string | undefined;
  readonly #known: (FoundKind | undefined)[][];
  #depth = 0;

  /**
   * What was written by itself is of the kind that the first function finds. The second knows the
   * currencies that columns are named after: "=B2*1.08" below "USD" has changed its own. Columns
   * count from 0.
   */
  constructor(
    rows: Rows,
    writtenKindAt: (column: number, draft: Draft) => FoundKind,
    currencyIn: (column: number) => string | undefined,
  ) {
    this.#rows = rows;
    this.#writtenKindAt = writtenKindAt;
    this.#currencyIn = currencyIn;
    this.#known = rows.map(() => []);
  }

  at(column: number, row: number): FoundKind {
    const draft = this.#rows[row]?.[column];
    if (!draft || typeof draft.value !== "number") return nothing;
    const known = this.#known[row]![column];
    if (known) return known;
    const formula = draft.formula ?? draft.filledBy;
    if (formula === undefined) return this.#writtenKindAt(column, draft);
    if (this.#depth > MOST_DEEP) return nothing;
    // Formulas may lead back to themselves.
    this.#known[row]![column] = nothing;
    this.#depth += 1;
    const result = this.#resultOf(formula, draft.value);
    const currency = result.kind === "money" ? this.#currencyIn(column) : undefined;
    const found = currency === undefined ? result : { ...result, currency };
    this.#depth -= 1;
    this.#known[row]![column] = found;
    return found;
  }

  #resultOf(formula: string, value: number): FoundKind {
    try {
      const tree = readFormula(formula);
      return new FormulaReading(this).resultOf(tree, value);
    } catch {
      // What can't be understood has no result either, and its trouble is told where it is computed.
      return nothing;
    }
  }

  /** The sum that a single cell holds, as the total below a column. */
  sumAt(node: FormulaNode): FormulaNode | undefined {
    if (node.kind !== "range" || !isSame(node, { ...node, to: node.from })) return undefined;
    const { formula = "" } = this.#rows[node.from.row - 2]?.[node.from.column - 1] ?? {};
    return plainSum.test(formula) ? readFormula(formula) : undefined;
  }

  /** The cells of a range that hold numbers, as far as they have to be looked at. */
  *numbersIn({ from, to }: FormulaNode & { kind: "range" }): Generator<{
    readonly value: number;
    readonly kind: FoundKind;
  }> {
    let left = MOST_LOOKED_AT;
    for (
      let row = Math.max(0, from.row - 2);
      row < Math.min(to.row - 1, this.#rows.length);
      row += 1
    )
      for (
        let column = from.column - 1;
        column < Math.min(to.column, this.#rows[row]!.length);
        column += 1
      ) {
        const { value } = this.#rows[row]![column]!;
        if (typeof value !== "number") continue;
        yield { value, kind: this.at(column, row) };
        left -= 1;
        if (left === 0) return;
      }
  }
}

/** One formula. Parts with a name of their own stand in several places, and are read once. */
class FormulaReading {
  readonly #cells: FormulaKinds;
  readonly #read = new Map<FormulaNode, FoundKind>();

  constructor(cells: FormulaKinds) {
    this.#cells = cells;
  }

  /** What finds a cell hands on what that is, as the day that a lookup finds is a day. */
  resultOf(node: FormulaNode, value: number): FoundKind {
    if (node.kind !== "call") return this.#kindOf(node);
    const { name, given } = node;
    const choices = chosen[name]?.(given);
    // The 1 in "IF(B2>9,1,0)" is no price, though one may be as high. Nothing is of any kind.
    if (choices?.some((part) => value !== 0 && isNumber(part, value))) return count;
    if (choices) return this.#choice(choices, (part) => this.resultOf(part, value));
    if (!finding.has(name)) return this.#kindOf(node);
    for (const range of rangesIn(given))
      for (const cell of this.#cells.numbersIn(range))
        if (cell.value === value && cell.kind.kind) return cell.kind;
    return this.#kindOf(node);
  }

  #kindOf(node: FormulaNode): FoundKind {
    const known = this.#read.get(node);
    if (known) return known;
    const found = this.#find(node);
    this.#read.set(node, found);
    return found;
  }

  #find(node: FormulaNode): FoundKind {
    switch (node.kind) {
      case "range":
        return this.#kindIn(node);
      case "operation":
        return this.#ofOperation(node);
      case "call":
        return this.#ofCall(node.name, node.given);
      case "value":
      case "list":
      case "name":
        return nothing;
    }
  }

  /** Sums and averages of prices are prices, be there a plain number among them or not. */
  #kindIn(range: FormulaNode & { kind: "range" }): FoundKind {
    let found = nothing;
    for (const { kind } of this.#cells.numbersIn(range)) {
      if (kind.kind === undefined) continue;
      if (found.kind !== undefined && found.kind !== kind.kind) return nothing;
      found = found.kind === undefined ? kind : found;
    }
    return found;
  }

  #choice(
    parts: readonly FormulaNode[],
    read = (part: FormulaNode) => this.#kindOf(part),
  ): FoundKind {
    for (const part of parts) {
      const found = read(part);
      if (found.kind !== undefined) return found;
    }
    return nothing;
  }

  #ofOperation({ sign, left, right }: FormulaNode & { kind: "operation" }): FoundKind {
    if (sign === "-" && isNumber(left, 0)) return this.#kindOf(right);
    // A change is written as "C2/B2-1" and "(C2-B2)/B2". "(C2-B2)/7" may be weeks.
    if (sign === "-" && isNumber(right, 1) && isQuotient(left)) return share;
    if (sign === "/" && left.kind === "operation" && left.sign === "-")
      if (isSame(right, left.left) || isSame(right, left.right)) return share;
    if (sign === "/" && isPartOf(left, this.#cells.sumAt(right) ?? right)) return share;
    const [one, other] = [this.#kindOf(left), this.#kindOf(right)];
    if (sign === "+") return added(one, other);
    if (sign === "-" && one.kind === "ratio" && isNumber(right, 1)) return share;
    if (sign === "-") return subtracted(one, other);
    if (sign === "*") return multiplied(one, other, numberIn(left) ?? numberIn(right));
    if (sign === "/") return divided(one, other, numberIn(right));
    return sign === "^" ? (one.kind === "ratio" ? ratio : nothing) : nothing;
  }

  #ofCall(name: string, given: readonly (FormulaNode | null)[]): FoundKind {
    if (makers[name]) return makers[name];
    const choices = chosen[name];
    if (choices) return this.#choice(choices(given));
    const parts = given.filter((part) => part !== null);
    if (name === "SUMPRODUCT" || name === "PRODUCT" || name === "MMULT")
      return parts
        .map((part) => this.#kindOf(part))
        .reduce((one, other) => multiplied(one, other, undefined));
    if (name === "SUBTOTAL" || name === "AGGREGATE") {
      const way = numberIn(parts[0]) ?? 9;
      return way % 100 === 2 || way % 100 === 3 ? count : this.#choice(parts.slice(1));
    }
    // Where no range is named to be summed up, it is the one that is searched.
    if (name === "SUMIF" || name === "AVERAGEIF")
      return this.#choice(parts.slice(parts.length > 2 ? 2 : 0).slice(0, 1));
    if (ofFirst.has(name)) return this.#choice(parts.slice(0, 1));
    if (ofAny.has(name) || finding.has(name)) return this.#choice(parts);
    if (ofMoney.has(name)) {
      const money = parts.map((part) => this.#kindOf(part)).find(({ kind }) => kind === "money");
      return money ?? nothing;
    }
    return name === ":" || name === "INDIRECT" ? nothing : count;
  }
}

const isDay = ({ kind }: FoundKind) => kind === "date" || kind === "moment";

function added(one: FoundKind, other: FoundKind): FoundKind {
  if (isDay(one) || isDay(other))
    return one.kind === "time" || other.kind === "time" ? moment : isDay(one) ? one : other;
  return common(one, other);
}

/** Between two days lie days, and between two moments hours. */
function subtracted(one: FoundKind, other: FoundKind): FoundKind {
  if (isDay(one) && isDay(other))
    return one.kind === "moment" && other.kind === "moment" ? time : count;
  if (isDay(one)) return other.kind === "time" ? moment : one;
  return common(one, other);
}

function common(one: FoundKind, other: FoundKind): FoundKind {
  const [first, second] = [one, other].filter(({ kind }) => kind !== undefined);
  if (!first || !second || first.kind === second.kind) return first ?? nothing;
  return [first, second].find(({ kind }) => kind === "money") ?? nothing;
}

const HOURS = new Set([24, 1440, 86_400]);

/** A price times a number is a price. */
function multiplied(one: FoundKind, other: FoundKind, by: number | undefined): FoundKind {
  const money = [one, other].find(({ kind }) => kind === "money");
  const hasTime = one.kind === "time" || other.kind === "time";
  if (by !== undefined && HOURS.has(by)) {
    if (hasTime) return count;
    if (money?.isDaily) return { ...money, isDaily: false };
  }
  if (money) return hasTime ? { ...money, isDaily: true } : money;
  if (hasTime) return one.kind !== undefined && other.kind !== undefined ? nothing : time;
  const isShare = one.kind === "percent" || other.kind === "percent";
  const isCounted = one.kind === "count" || other.kind === "count";
  if (isShare && by === 100) return points;
  // A twelfth of 5 % is a share; 5 % of 360 is a number.
  if (isShare && by !== undefined) return share;
  if (one.kind === "percent" && other.kind === "percent") return share;
  return isCounted || by === 100 ? count : nothing;
}

function divided(one: FoundKind, other: FoundKind, by: number | undefined): FoundKind {
  if (one.kind === undefined) return nothing;
  if (one.kind === "ratio" || one.kind === other.kind) return ratio;
  if (one.kind === "points" && by === 100) return share;
  if (one.kind === "money") return other.kind === "time" ? { ...one, isDaily: true } : one;
  if (one.kind === "time" && by !== undefined && HOURS.has(1 / by)) return count;
  return one.kind === "count" && other.kind === "count" ? ratio : isDay(one) ? nothing : one;
}

const numberIn = (node: FormulaNode | undefined): number | undefined =>
  node?.kind === "value" && typeof node.value === "number" ? node.value : undefined;
const plainSum = /^SUM\(\$?[A-Z]{1,3}\$?\d+:\$?[A-Z]{1,3}\$?\d+\)$/i;
const isNumber = (node: FormulaNode, value: number) => numberIn(node) === value;
const isQuotient = (node: FormulaNode) => node.kind === "operation" && node.sign === "/";

const isSame = (one: FormulaNode, other: FormulaNode): boolean =>
  one.kind === "range" &&
  other.kind === "range" &&
  one.from.row === other.from.row &&
  one.from.column === other.from.column &&
  one.to.row === other.to.row &&
  one.to.column === other.to.column;

/** "B2/SUM(B2:B9)". */
const isPartOf = (part: FormulaNode, whole: FormulaNode): boolean =>
  part.kind === "range" &&
  whole.kind === "call" &&
  whole.name === "SUM" &&
  [...rangesIn(whole.given)].some(
    ({ from, to }) =>
      from.row <= part.from.row &&
      to.row >= part.to.row &&
      from.column <= part.from.column &&
      to.column >= part.to.column,
  );

function* rangesIn(
  parts: readonly (FormulaNode | null)[],
): Generator<FormulaNode & { kind: "range" }> {
  for (const part of parts) {
    if (part?.kind === "range") yield part;
    if (part?.kind === "call") yield* rangesIn(part.given);
  }
}

type Parts = readonly (FormulaNode | null)[];

const only = (parts: Parts, isOne: (at: number) => boolean): readonly FormulaNode[] =>
  parts.filter((part, at): part is FormulaNode => part !== null && isOne(at));

/** The arguments of which one is the result. */
const chosen: Readonly<Record<string, ((parts: Parts) => readonly FormulaNode[]) | undefined>> = {
  IF: (parts) => only(parts, (at) => at > 0),
  IFS: (parts) => only(parts, (at) => at % 2 === 1),
  IFERROR: (parts) => only(parts, () => true),
  IFNA: (parts) => only(parts, () => true),
  CHOOSE: (parts) => only(parts, (at) => at > 0),
  SWITCH: (parts) =>
    only(parts, (at) => at > 0 && (at % 2 === 0 || (at === parts.length - 1 && at % 2 === 1))),
};

const makers: Readonly<Record<string, FoundKind | undefined>> = {
  ...kinds(day, "TODAY", "DATE", "EDATE", "EOMONTH", "WORKDAY", "WORKDAY.INTL", "DATEVALUE"),
  ...kinds(moment, "NOW"),
  ...kinds(time, "TIME", "TIMEVALUE"),
  ...kinds(share, "IRR", "XIRR", "MIRR", "RATE", "RRI", "EFFECT", "NOMINAL"),
  ...kinds(share, "PERCENTRANK", "PERCENTRANK.INC", "PERCENTRANK.EXC"),
};

function kinds(kind: FoundKind, ...names: readonly string[]): Readonly<Record<string, FoundKind>> {
  return Object.fromEntries(names.map((name) => [name, kind]));
}

/** Functions that return one of the cells that they are given. */
const finding = new Set(
  "VLOOKUP HLOOKUP XLOOKUP LOOKUP INDEX OFFSET FILTER SORT SORTBY UNIQUE TAKE DROP TRANSPOSE CHOOSECOLS CHOOSEROWS VSTACK HSTACK TOCOL TOROW WRAPCOLS WRAPROWS MIN MAX MEDIAN ANCHORARRAY".split(
    " ",
  ),
);

/** Their first argument says what they come to. */
const ofFirst = new Set(
  "SUMIFS AVERAGEIFS MINIFS MAXIFS LARGE SMALL PERCENTILE PERCENTILE.INC PERCENTILE.EXC QUARTILE QUARTILE.INC QUARTILE.EXC TRIMMEAN ROUND ROUNDUP ROUNDDOWN MROUND CEILING CEILING.MATH FLOOR FLOOR.MATH TRUNC INT ABS MOD EVEN ODD N".split(
    " ",
  ),
);

const ofAny = new Set(
  "SUM AVERAGE AVERAGEA MINA MAXA MODE MODE.SNGL STDEV STDEV.S STDEV.P STDEVP GEOMEAN HARMEAN AVEDEV".split(
    " ",
  ),
);

const ofMoney = new Set(
  "PMT IPMT PPMT PV FV NPV XNPV CUMIPMT CUMPRINC SLN DB DDB SYD FORECAST FORECAST.LINEAR TREND GROWTH".split(
    " ",
  ),
);
