// Where an ordinary formula needs one value but names a whole range, it means the cell of that
// range in its own row or column: "A1:A9*2" in row 3 doubles A3. Only array formulas reckon with
// each cell, and those functions that do so everywhere.

import { entryOf } from "../entry-of.ts";
import { type CellPlace, type FormulaNode, type FormulaRange, hasOwnName } from "./formula-tree.ts";
import { wrongValue } from "./values.ts";

export interface FormulaPlace {
  readonly place: CellPlace;
  /** What a range names there, if it moves along with the formula. */
  rangeAt(range: FormulaRange): FormulaRange;
  /** Undefined for a name that stands for anything else. */
  rangeNamed(name: string): FormulaRange | undefined;
}

/**
 * How functions take what they are given, one letter for each: one value, a range, each cell of
 * an array, the first cell, or as the function itself is taken. The part behind the dash is
 * repeated. All others want single values.
 */
const takings: Readonly<Record<string, string>> = Object.fromEntries(
  [
    "-r SUM PRODUCT SUMSQ AVERAGE AVERAGEA MEDIAN MIN MINA MAX MAXA GEOMEAN HARMEAN STDEV STDEV.S",
    "-r STDEVP STDEV.P STDEVA STDEVPA VARA VARPA VAR VAR.S VARP VAR.P DEVSQ AVEDEV SKEW KURT COUNT COUNTA COUNTBLANK",
    "-r : AND OR XOR CONCAT GCD LCM",
    "r-o LARGE SMALL PERCENTILE PERCENTILE.INC PERCENTILE.EXC QUARTILE QUARTILE.INC QUARTILE.EXC",
    "r-o PERCENTRANK PERCENTRANK.INC TRIMMEAN COUNTIF OFFSET",
    "ro-r SUMIF AVERAGEIF",
    "r-ro SUMIFS AVERAGEIFS MAXIFS MINIFS",
    "-ro COUNTIFS",
    "or-o VLOOKUP HLOOKUP MATCH RANK RANK.EQ RANK.AVG",
    "o-r SUBTOTAL NPV",
    "oo-r TEXTJOIN NETWORKDAYS WORKDAY",
    "ooo-r NETWORKDAYS.INTL WORKDAY.INTL",
    "-a SUMPRODUCT MMULT TRANSPOSE FREQUENCY MODE MODE.SNGL CORREL PEARSON RSQ COVAR COVARIANCE.P",
    "-a LINEST LOGEST STEYX SUMXMY2 FTEST F.TEST CHITEST CHISQ.TEST",
    "-a COVARIANCE.S SLOPE INTERCEPT TREND GROWTH ROWS COLUMNS XIRR XNPV FILTER SORT SORTBY UNIQUE",
    "-a TAKE DROP VSTACK HSTACK CHOOSEROWS CHOOSECOLS WRAPROWS WRAPCOLS TOROW TOCOL TEXTSPLIT",
    "a-o INDEX IRR MIRR ZTEST Z.TEST",
    "aa-o TTEST T.TEST",
    "o-a LOOKUP FORECAST FORECAST.LINEAR",
    "oo-a AGGREGATE",
    "oaa-o XLOOKUP",
    "oa-o XMATCH",
    "-f ROW COLUMN N T ISFORMULA",
    "o-s IF CHOOSE SWITCH",
    "-os IFS",
    "-s IFERROR IFNA",
  ].flatMap((line) => {
    const [taking = "", ...names] = line.split(" ");
    return names.map((name) => [name, taking]);
  }),
);

/** Of a list that these make, a single cell shows the first value. */
const listMakers: ReadonlySet<string> = new Set(
  (
    "LINEST LOGEST TREND GROWTH FREQUENCY MMULT FILTER SORT SORTBY UNIQUE SEQUENCE TAKE DROP " +
    "VSTACK HSTACK CHOOSEROWS CHOOSECOLS WRAPROWS WRAPCOLS TOROW TOCOL TEXTSPLIT"
  ).split(" "),
);
const first = { kind: "value", value: 1 } as const;

function takingAt(name: string, at: number): string {
  const [start = "", repeated = ""] = (entryOf(takings, name) ?? "-o").split("-");
  return start[at] ?? repeated[(at - start.length) % repeated.length] ?? "o";
}

/** The ordinary formula with a single cell wherever it means one. */
export function withSingleCells(tree: FormulaNode, formula: FormulaPlace): FormulaNode {
  const changed = (node: FormulaNode, taking: string): FormulaNode => {
    // Parts with names of their own came with programs that reckon with each cell.
    if (taking === "a" || hasOwnName(node)) return node;
    switch (node.kind) {
      case "range":
        if (taking === "f") return { ...node, to: node.from };
        return taking === "o" ? cellBeside(node, formula.rangeAt(node), formula.place) : node;
      case "name": {
        const range = taking === "o" ? formula.rangeNamed(node.name) : undefined;
        return range ? cellBeside(node, range, formula.place) : node;
      }
      case "operation":
        return { ...node, left: changed(node.left, "o"), right: changed(node.right, "o") };
      case "call": {
        const given = node.given.map((part, at) => {
          const own = takingAt(node.name, at);
          return part && changed(part, own === "s" ? taking : own);
        });
        const call = { ...node, given };
        if (taking !== "o" || !listMakers.has(node.name)) return call;
        return { kind: "call", name: "INDEX", given: [call, first, first] };
      }
      default:
        return node;
    }
  };
  return changed(tree, "o");
}

function cellBeside(node: FormulaNode, range: FormulaRange, place: CellPlace): FormulaNode {
  const { from, to } = range;
  const [isRow, isColumn] = [from.row === to.row, from.column === to.column];
  if (isRow && isColumn) return node;
  const row = isRow ? from.row : place.row;
  const column = isColumn ? from.column : place.column;
  const isInside = row >= from.row && row <= to.row && column >= from.column && column <= to.column;
  if (!isInside) return { kind: "value", value: wrongValue };
  const cell = { row, column, isRowFixed: true, isColumnFixed: true };
  return { ...range, from: cell, to: cell };
}
