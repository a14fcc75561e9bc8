// What a formula comes to, by the cells that it is made of: a price times a number is a price.

import { type FormulaNode, hasOwnName, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { columnName } from "./sheet.ts";

/**
 * "days" lie between two dates. A "count" is a plain number for sure, and a "ratio" of two prices
 * may be a share as well. Undefined is any other number.
 */
export type Kind =
  | `money:${string}`
  | "percent"
  | "date"
  | "time"
  | "days"
  | "count"
  | "ratio"
  | "unclear"
  | undefined;

export type Range = FormulaNode & { kind: "range" };
type Operation = FormulaNode & { kind: "operation" };
type Call = FormulaNode & { kind: "call" };
type Parts = readonly (FormulaNode | null)[];

/**
 * What the reading asks of the sheet. Rows here start below the header, so sheet row 2 is row 0,
 * as #checkNight reckons it.
 */
interface Cells {
  /** Columns and rows count from 0. */
  valueAt(column: number, row: number): unknown;
  /**
   * A range that stands by itself is asked for with isSummed false, one among the arguments of a
   * summing function with true.
   */
  kindsIn(range: Range, isSummed: boolean): ReadonlySet<Kind>;
}

export interface Formula {
  /**
   * Consulted where a difference of times may go below zero: a result of 0 or more settles the
   * matter if the formula minds nights.
   */
  readonly value: number;
  /** Somebody said that it comes to a time. */
  readonly isTime: boolean;
  tell(trouble: string): void;
}

/** By these, parts of a day become hours, minutes or seconds. */
const HOURS = new Set<number | undefined>([24, 1440, 86_400]);
/** Of a longer list of shifts, these are looked at. */
const MOST_SHIFTS = 2000;

export const inHours =
  "times are parts of a day: multiply them by 24 to reckon with hours, or say the format time";

/**
 * The currency follows the colon and may be empty: "money:" is a price whose currency isn't known.
 */
export const isMoney = (kind: Kind): kind is `money:${string}` =>
  kind?.startsWith("money:") === true;

/**
 * "days" and "percent" are left out on purpose, as sums and quotients treat them apart from mere
 * numbers.
 */
const isPlain = (kind: Kind) => kind === undefined || kind === "count" || kind === "ratio";

/**
 * Finds the kind of each part from the kinds of the parts below it, down to the cells, and tells
 * troubles on the way. An instance serves one formula, since it keeps what was read and whether
 * nights are minded.
 */
export class FormulaReading {
  readonly #cells: Cells;
  readonly #formula: Formula;
  /** Parts with a name of their own stand in several places, and are read once. */
  readonly #read = new Map<FormulaNode, Kind>();
  /** What is read stands where somebody minds that the next day begins at midnight. */
  #mindsNights = false;

  constructor(cells: Cells, formula: Formula) {
    this.#cells = cells;
    this.#formula = formula;
  }

  kindOf(node: FormulaNode | null | undefined): Kind {
    if (!node) return undefined;
    // Asks with has, because undefined is a proper answer. With get alone, plain numbers would be
    // read again and their troubles told twice.
    if (this.#read.has(node)) return this.#read.get(node);
    const found = this.#find(node);
    this.#read.set(node, found);
    return found;
  }

  #find(node: FormulaNode): Kind {
    if (node.kind === "range") return alike(this.#cells.kindsIn(node, false));
    if (node.kind === "call") return this.#ofCall(node);
    if (node.kind !== "operation") return undefined;
    const { sign } = node;
    if (sign === "+" || sign === "-") return this.#ofSum(node);
    if (sign === "*") return this.#ofProduct(node);
    if (sign === "/") return this.#ofQuotient(node);
    return undefined;
  }

  #ofSum({ sign, left, right }: Operation): Kind {
    // A minus sign in front is a subtraction from 0, so "-C2" keeps the kind of C2.
    if (sign === "-" && numberIn(left) === 0) return this.kindOf(right);
    // "C2+1-B2" and "C2-B2+(C2<B2)" end on the next day.
    const isNextDay = [left, right].some((part) => numberIn(part) === 1 || isTruth(part));
    // The flag has to be set before the operands are read: in "C2-B2+1", the inner difference is
    // checked for nights while it is being read.
    const kinds = this.#minding(isNextDay, () => [this.kindOf(left), this.kindOf(right)] as const);
    const [one, other] = kinds;
    const known = numberIn(left) !== undefined || isTruth(left) ? other : one;
    const isByNumber = [left, right].some((part) => numberIn(part) !== undefined);
    // A date plus 7 is still a date, and a time plus 1 a time on the next day. A time plus 2 goes
    // on to #added, which tells that days were added.
    if (isNextDay || (isByNumber && known !== "time")) return known;
    if (sign === "-" && one === "date" && other === "date") return "days";
    if (sign === "-" && one === "time" && other === "time") this.#checkNight(left, right);
    return this.#added(one, other);
  }

  #added(one: Kind, other: Kind): Kind {
    const kinds = [one, other];
    if (one === other) return one;
    if (kinds.includes("unclear")) return "unclear";
    if (isPlain(one) && isPlain(other)) return undefined;
    if (kinds.includes("time")) {
      if (kinds.includes("date")) return "date";
      if (!kinds.includes("days"))
        this.#formula.tell('it adds days to a time: write hours like "0:30", or divide them by 24');
      return "time";
    }
    // The operand that says less gives way: "money:" and "money:USD" come to "money:USD". Two
    // named currencies aren't clear, so that is told, and the first one is kept.
    const known = isPlain(one) || one === "money:" ? other : one;
    const isClear = kinds.some(isPlain) || kinds.includes("money:") || kinds.includes("days");
    if (!isClear) this.#formula.tell(`it adds ${kinds.join(" to ").replaceAll("money:", "")}`);
    return known === "days" ? undefined : known;
  }

  /** Of "C2*24*D2" as of "SUMPRODUCT(C2:C9,D2:D9)*24", hours are paid. */
  #ofProduct(node: FormulaNode): Kind {
    const factors = factorsIn(node);
    const numbers = new Set(factors.map(numberIn));
    const kinds = factors
      .filter((part) => numberIn(part) === undefined && !isTruth(part))
      .map((part) => this.kindOf(part));
    // Times 24, a time is a plain number of hours. For "C2*24*D2" with a wage in D2, the kinds
    // "time" and "money:USD" become "count" and "money:USD", which multiply to money without any
    // trouble told.
    const hours = kinds.findIndex((kind) => kind === "time" || kind === "days");
    if (hours >= 0 && [...numbers].some((number) => HOURS.has(number))) kinds[hours] = "count";
    // The shift runs before reduce walks the array, so the first kind is the start and isn't
    // counted twice. Without any kinds, the start is undefined, and so is the result.
    const known = kinds.reduce((one, other) => this.#multiplied(one, other), kinds.shift());
    // A factor such as 5 scales the result, while 24, 1440 and 86400 only change the unit. A
    // scaled price stays a price, but a scaled share or count is just a number.
    const isScaled = [...numbers].some((number) => number !== undefined && !HOURS.has(number));
    if (!isScaled) return known;
    if (known === "time" && !this.#formula.isTime) this.#formula.tell(inHours);
    if (known === "date") return "unclear";
    return isMoney(known) || known === "time" || known === "unclear" ? known : undefined;
  }

  #multiplied(one: Kind, other: Kind): Kind {
    const kinds = [one, other];
    if (kinds.includes("unclear") || kinds.includes("date")) return "unclear";
    if (kinds.includes("time")) {
      // Five laps take five times as long, but hours cost their wage.
      const isPaid = kinds.some((kind) => kind === undefined || isMoney(kind));
      if (isPaid && !this.#formula.isTime) this.#formula.tell(inHours);
      return "time";
    }
    const [money, another] = kinds.filter(isMoney);
    // A price times a price is no price, whatever the currencies.
    if (money) return another ? undefined : money;
    return one === "percent" && other === "percent" ? "percent" : undefined;
  }

  #ofQuotient({ left, right }: Operation): Kind {
    const by = numberIn(right);
    const [one, other] = [this.kindOf(left), this.kindOf(right)];
    // The factors are searched, so that "B2*C2/100" is noticed as well as "C2/100" when C2 holds a
    // share.
    if (by === 100 && factorsIn(left).some((part) => this.kindOf(part) === "percent"))
      this.#formula.tell('formulas read "12%" as 0.12: leave out the 100');
    if (one === "unclear" || other === "unclear" || one === "date") return "unclear";
    // "8/24" is 8 hours as a part of a day. As "days", it can be added to a time without trouble.
    if (HOURS.has(by) && isPlain(one)) return "days";
    if (HOURS.has(by) && one === "time") this.#formula.tell(inHours);
    // A price, a share or a time divided by a fixed number remains what it was: a yearly price by
    // 12 is a price.
    if (by !== undefined) return isPlain(one) || one === "days" ? undefined : one;
    if (isPlain(one) && isPlain(other)) return undefined;
    // Plain numbers have left above, so this is a price by a price, a time by a time and the like.
    // Prices needn't share a currency.
    if (one === other || (isMoney(one) && isMoney(other))) return "ratio";
    if (other === "time") this.#formula.tell(inHours);
    return isMoney(one) || one === "time" ? one : undefined;
  }

  #ofCall(node: Call): Kind {
    const { name, given } = node;
    // Comes first, so that the arguments aren't read: YEAR of a date is a count, and nothing
    // inside is told.
    if (counting.has(name)) return "count";
    if (makingDates.has(name)) return "date";
    if (name === "TIME" || name === "TIMEVALUE") return "time";
    if (isProduct(node)) return this.#ofProduct(node);
    if (name === "SUBTOTAL" || name === "AGGREGATE") {
      // 102 and 103 count just as 2 and 3 do, hence the remainder. With any other way, the
      // arguments after the first decide.
      const way = (numberIn(given[0] ?? null) ?? 0) % 100;
      return way === 2 || way === 3 ? "count" : this.#summed(given.slice(1));
    }
    if (summing.has(name)) return this.#summed(given);
    // Where no range is named to be summed up, it is the one that is searched.
    if (name === "SUMIF" || name === "AVERAGEIF")
      return this.#summed([given[2] ?? given[0] ?? null]);
    const result = ofOne.get(name);
    // Compared with undefined, since 0 is the index of a first argument. MOD minds nights because
    // MOD(C2-B2,1) brings a negative difference back into the day.
    if (result !== undefined)
      return this.#minding(name === "MOD", () => this.kindOf(given[result]));
    const isChoice = choosing.has(name);
    // The condition of an IF and fixed values say nothing of the kind: "IF(B2>9,C2,0)" is whatever
    // C2 is. A choice minds nights, as one of its branches may deal with them.
    const kinds = this.#minding(isChoice, () =>
      given
        .slice(name === "IF" ? 1 : 0)
        .filter((part) => part && part.kind !== "value" && !isTruth(part))
        .map((part) => this.kindOf(part)),
    );
    if (isChoice) return alike(new Set(kinds));
    // Of a function that isn't listed, a result made from dates or times could be anything, so it
    // is "unclear" and not a plain number.
    const hasDays = kinds.some((kind) => kind === "date" || kind === "time" || kind === "unclear");
    return hasDays ? "unclear" : undefined;
  }

  #summed(parts: Parts): Kind {
    const kinds = parts.flatMap((part) => {
      if (part?.kind === "range") {
        // A range that runs to the last row stands for a whole column and may include the header.
        if (part.from.row === 1 && part.to.row < LAST_ROW)
          this.#formula.tell("row 1 is the header: the first row that you give is row 2");
        return [...this.#cells.kindsIn(part, true)];
      }
      // Fixed numbers are dropped, or a 0 among times would count as days added to them.
      return part === null || part.kind === "value" ? [] : [this.kindOf(part)];
    });
    // Adds the kinds up in turn, so a column with two currencies is told just as "B2+C2" would be.
    return kinds.reduce((one, other) => this.#added(one, other), kinds.shift());
  }

  /**
   * Turns the flag on for what lies inside and never off, so a MOD further out still holds.
   * Afterwards the old state returns, and neighbouring parts aren't affected.
   */
  #minding<Result>(minds: boolean, read: () => Result): Result {
    const before = this.#mindsNights;
    this.#mindsNights ||= minds;
    const result = read();
    this.#mindsNights = before;
    return result;
  }

  /** From 22:00 to 6:00, the end is the smaller number. */
  #checkNight(end: FormulaNode, start: FormulaNode): void {
    if (end.kind !== "range" || start.kind !== "range") return;
    // The value belongs to the whole formula. If it is below zero in spite of a MOD or an IF, the
    // shifts are looked at after all.
    if (this.#mindsNights && this.#formula.value >= 0) return;
    const shifts = Math.min(end.to.row - end.from.row + 1, MOST_SHIFTS);
    for (let row = 0; row < shifts; row += 1) {
      const [until, since] = [end, start].map(({ from }) =>
        this.#cells.valueAt(from.column - 1, from.row - 2 + row),
      );
      // From 22:00 to 6:00, 0.25 is less than 0.917, and the row is told. Empty cells and texts
      // are passed over.
      if (typeof until !== "number" || typeof since !== "number" || until >= since) continue;
      const [later, earlier] = [nameOf(end), nameOf(start)];
      this.#formula.tell(
        `below zero. If the end is on the next day, write MOD(${later}-${earlier},1) in every row; if not, -(${earlier}-${later})*24, as a number`,
      );
      return;
    }
  }
}

/** Of what is found among several, only what all of them are is known. */
function alike(kinds: ReadonlySet<Kind>): Kind {
  // An empty set gives undefined, and a single kind itself. A date mixed with a price is
  // "unclear", while two currencies leave a mere number.
  const [first, ...others] = kinds;
  if (others.length === 0) return first;
  return kinds.has("date") || kinds.has("time") || kinds.has("unclear") ? "unclear" : undefined;
}

/** Also of "20%" and "24*60", but "8/24" are hours. */
function numberIn(node: FormulaNode | null): number | undefined {
  if (node?.kind === "value") return typeof node.value === "number" ? node.value : undefined;
  if (node?.kind !== "operation" || !/[*/]/.test(node.sign) || hasOwnName(node)) return undefined;
  const [one, other] = [numberIn(node.left), numberIn(node.right)];
  if (one === undefined || other === undefined) return undefined;
  // "20%" is 20/100 and gives 0.2; "24*60" gives 1440, which HOURS knows. Other divisions stay
  // unreckoned, so that #ofQuotient sees the 24 in "8/24".
  return node.sign === "*" ? one * other : other === 100 ? one / other : undefined;
}

const comparing = new Set(["=", "<>", "<", ">", "<=", ">="]);

/** "--(A2=3)" is 1 or 0. */
const isTruth = (node: FormulaNode | null): boolean =>
  node?.kind === "operation" &&
  (comparing.has(node.sign) ||
    (node.sign === "-" && numberIn(node.left) === 0 && isTruth(node.right)));

const isProduct = (node: FormulaNode): boolean =>
  (node.kind === "operation" && node.sign === "*") ||
  (node.kind === "call" && (node.name === "SUMPRODUCT" || node.name === "PRODUCT"));

/**
 * Flattens nested products, so that the 24 is found wherever it stands: "C2*24*D2" gives C2, 24
 * and D2. Anything else is its own single factor.
 */
function factorsIn(node: FormulaNode): readonly FormulaNode[] {
  if (!isProduct(node)) return [node];
  const parts =
    node.kind === "call" ? node.given : node.kind === "operation" ? [node.left, node.right] : [];
  // A part with a name may double another one, which doubles the next.
  return parts.flatMap((part) => (part ? (hasOwnName(part) ? [part] : factorsIn(part)) : []));
}

function nameOf({ from, to }: Range): string {
  // Columns count from 1 in the tree and from 0 in columnName.
  const [first, last] = [from, to].map(({ column, row }) => `${columnName(column - 1)}${row}`);
  return first === last ? `${first}` : `${first}:${last}`;
}

const names = (text: string): ReadonlySet<string> => new Set(text.split(" "));

/**
 * Plain numbers whatever they are given, even dates.
 */
const counting = names(
  "COUNT COUNTA COUNTBLANK COUNTIF COUNTIFS ROW ROWS COLUMN COLUMNS MATCH XMATCH LEN FIND SEARCH RANK RANK.EQ RANK.AVG YEAR MONTH DAY HOUR MINUTE SECOND WEEKDAY WEEKNUM ISOWEEKNUM DAYS DAYS360 DATEDIF YEARFRAC NETWORKDAYS NETWORKDAYS.INTL",
);
const makingDates = names("TODAY NOW DATE DATEVALUE EDATE EOMONTH WORKDAY WORKDAY.INTL");
const summing = names("SUM AVERAGE MIN MAX MEDIAN MODE MODE.SNGL STDEV STDEV.S STDEV.P");
const choosing = names("IF IFS SWITCH CHOOSE IFERROR IFNA");
/** Which of their arguments says what they come to. */
const ofOne: ReadonlyMap<string, number> = new Map([
  ...[
    ...names(
      "SUMIFS AVERAGEIFS MINIFS MAXIFS LARGE SMALL ROUND ROUNDUP ROUNDDOWN MROUND CEILING FLOOR TRUNC INT ABS MOD INDEX OFFSET FILTER SORT SORTBY UNIQUE TAKE",
    ),
  ].map((name) => [name, 0] as const),
  ["VLOOKUP", 1],
  ["HLOOKUP", 1],
  ["XLOOKUP", 2],
]);
