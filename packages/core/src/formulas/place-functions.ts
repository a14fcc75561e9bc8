// Functions that tell of places, or lead to others, whatever stands there.

import { entryOf } from "../entry-of.ts";
import { type Call, gridOf, isLarge, single, withValues } from "./calls.ts";
import { columnName } from "./column-names.ts";
import {
  BrokenFormula,
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
  LAST_COLUMN,
  LAST_ROW,
  readFormula,
} from "./formula-tree.ts";
import { quotedSheet } from "./sheet-names.ts";
import {
  cellError,
  Failed,
  numberFrom,
  type Reckoner,
  textFrom,
  truthOf,
  type Value,
  widthOf,
  wrongValue,
} from "./values.ts";

type Side = "row" | "column";

/**
 * Ranges that are found here are already settled for the asking cell, and both marks say so of a
 * corner.
 */
const isFixed = { isRowFixed: true, isColumnFixed: true };

/** The cells that a part of a formula names, or finds out by itself. */
export function rangeOf(node: FormulaNode | null | undefined, sheet: Reckoner): FormulaRange {
  if (node?.kind === "range") {
    // Whatever else the range carries, such as its sheet, stays with it; its corners are replaced
    // by those that hold for the asking cell.
    const { from, to, ...rest } = sheet.rangeAt(node);
    return { ...rest, from: { ...from, ...isFixed }, to: { ...to, ...isFixed } };
  }
  // The tree behind a name goes through the same steps again, so a name may stand for another name
  // or for a call that finds a range.
  if (node?.kind === "name") return sheet.named(node.name, (tree) => rangeOf(tree, sheet));
  const find = node?.kind === "call" && entryOf(rangeFinders, node.name);
  if (!find) throw new FormulaTrouble("this is known of cells only");
  const range = find(node.given, sheet);
  // A range that was worked out may lie on a sheet that nobody could foresee from the formula. If
  // the reckoner can't tell whether it has those cells, that counts as not having them.
  if (range.sheet !== undefined && !sheet.hasAllCellsOf?.(range.sheet))
    throw new FormulaTrouble("the cells of that sheet are not at hand");
  return range;
}

/** INDEX may pick from a list that is no range. */
const namesCells = (node: FormulaNode): boolean =>
  node.kind === "range" || (node.kind === "call" && /^(?:OFFSET|INDIRECT|:)$/.test(node.name));

/** The place of the range that is named, or of the formula's own cell. */
const placeNumber =
  (side: Side): Call =>
  ([range], sheet) => {
    if (!range) return sheet.place[side];
    const { from, to } = rangeOf(range, sheet);
    const count = to[side] - from[side] + 1;
    // A single place is a plain number and not a list of one.
    if (count === 1) return from[side];
    // Whole columns have more places than anybody asks for.
    sheet.spend(count);
    // Rows are listed downwards and columns sideways: for B2:C4, ROW gives [[2], [3], [4]] and
    // COLUMN gives [[2, 3]].
    const places = Array.from({ length: count }, (_, at) => from[side] + at);
    return side === "row" ? places.map((place) => [place]) : [places];
  };

const extent =
  (side: Side): Call =>
  ([range], sheet) => {
    const extentOf = (node: FormulaNode): number => {
      // A name is followed to its tree first, so that a named range is measured by its corners as
      // well.
      if (node.kind === "name") return sheet.named(node.name, extentOf);
      if (namesCells(node)) {
        const { from, to } = rangeOf(node, sheet);
        return to[side] - from[side] + 1;
      }
      // Anything else has to be computed before its rows or columns can be counted.
      const grid = gridOf(sheet.resultOf(node));
      return side === "row" ? grid.length : widthOf(grid);
    };
    return range ? extentOf(range) : 1;
  };

/** What says where a range lies. Several ranges at once, one for each value, aren't known. */
function alone(node: FormulaNode, sheet: Reckoner): Value {
  const result = sheet.resultOf(node);
  if (isLarge(result)) throw new FormulaTrouble("it reaches several ranges at once");
  return single(result);
}

/**
 * Fractions are cut off towards zero, so -1.5 moves by -1. The last parameter stands in for an
 * argument that is left out.
 */
const numberOf = (node: FormulaNode | null | undefined, sheet: Reckoner, otherwise: number) =>
  node ? Math.trunc(numberFrom(alone(node, sheet))) : otherwise;

/** A range that leaves the sheet is none. */
function rangeWithin(range: FormulaRange): FormulaRange {
  // The order of the corners is checked too, which is how a height or width of 0 from OFFSET ends
  // as #REF!.
  const { from, to } = range;
  const isInside = from.row >= 1 && from.column >= 1 && to.row <= LAST_ROW;
  if (!isInside || to.column > LAST_COLUMN || to.row < from.row || to.column < from.column)
    throw new Failed(cellError("#REF!"));
  return range;
}

/**
 * Finders tell where a range lies and leave its cells unread, though they may compute their other
 * arguments.
 */
type RangeFinder = (given: readonly (FormulaNode | null)[], sheet: Reckoner) => FormulaRange;

/** Begins so many rows and columns further on, and may have another size. */
const movedAway: RangeFinder = ([start, down, along, height, width], sheet) => {
  const range = rangeOf(start, sheet);
  const side = (name: Side, step: FormulaNode | null | undefined, size: typeof step) => {
    const first = range.from[name] + numberOf(step, sheet, 0);
    // Without a size of its own, the new range is as large as the one it starts from.
    const count = numberOf(size, sheet, range.to[name] - range.from[name] + 1);
    // A negative size reaches backwards: from row 5, a height of -3 gives rows 3 to 5. A height of
    // 3 gives 5 to 7, and 0 gives 5 to 4, which rangeWithin refuses.
    return count < 0 ? [first + count + 1, first] : [first, first + count - 1];
  };
  const [top = 0, bottom = 0] = side("row", down, height);
  const [left = 0, right = 0] = side("column", along, width);
  return rangeWithin({
    ...range,
    from: { row: top, column: left, ...isFixed },
    to: { row: bottom, column: right, ...isFixed },
  });
};

/** The text names a range, or what the workbook calls one. */
const named: RangeFinder = ([text, isUsual], sheet) => {
  if (isUsual && !truthOf(single(sheet.resultOf(isUsual))))
    throw new FormulaTrouble("places are known by their letters only");
  const written = text ? textFrom(alone(text, sheet)) : "";
  let node: FormulaNode;
  try {
    // The text is read as if it stood in A1, whichever cell asks.
    node = readFormula(written, { isInWorkbook: true, place: { row: 1, column: 1 } });
  } catch (trouble) {
    // A text that can't be read is an error in the cell; other trouble is passed on unchanged.
    if (trouble instanceof BrokenFormula) throw new Failed(cellError("#REF!"));
    throw trouble;
  }
  // A text that holds a call or a reckoning is refused, even if a range would come of it.
  if (node.kind !== "range" && node.kind !== "name") throw new Failed(cellError("#REF!"));
  return rangeOf(node, sheet);
};

/** One cell of a range, or a whole row or column of it. */
const chosen: RangeFinder = ([start, row, column], sheet) => {
  const range = rangeOf(start, sheet);
  const { from, to } = range;
  // In a range of one row, a single number counts columns: INDEX(A1:D1, 3) is C1. With a column
  // given as well, even an empty one, both keep their usual meaning.
  const isRow = from.row === to.row && column === undefined;
  const [down, along] = isRow ? [undefined, row] : [row, column];
  const side = (name: Side, step: FormulaNode | null | undefined) => {
    const place = numberOf(step, sheet, 0);
    const one = from[name] + place - 1;
    // Places count from 1, so the lower end needs no check beyond the sign.
    if (place < 0 || one > to[name]) throw new Failed(cellError("#REF!"));
    // A place of 0, or none at all, keeps the full extent on this side.
    return place === 0 ? [from[name], to[name]] : [one, one];
  };
  const [top = 0, bottom = 0] = side("row", down);
  const [left = 0, right = 0] = side("column", along);
  return {
    ...range,
    from: { row: top, column: left, ...isFixed },
    to: { row: bottom, column: right, ...isFixed },
  };
};

/** Both ends lie in it. */
const between: RangeFinder = ([one, other], sheet) => {
  // The smallest rectangle around both. Either end may be a range itself, so all corners are
  // compared: B2:C3 with A5 gives A2:C5.
  const [first, second] = [rangeOf(one, sheet), rangeOf(other, sheet)];
  const corner = (way: "min" | "max", ...ends: readonly CellPlace[]) => ({
    row: Math[way](...ends.map(({ row }) => row)),
    column: Math[way](...ends.map(({ column }) => column)),
    ...isFixed,
  });
  return {
    ...first,
    from: corner("min", first.from, second.from),
    to: corner("max", first.to, second.to),
  };
};

/**
 * rangeOf looks its finders up here, and they call rangeOf for their own arguments, so calls can
 * be nested, as in OFFSET(INDEX(A1:C9, 2, 2), 1, 0).
 */
const rangeFinders: Readonly<Record<string, RangeFinder>> = {
  OFFSET: movedAway,
  INDIRECT: named,
  INDEX: chosen,
  ":": between,
};

/**
 * The call is put together again and goes through rangeOf, so that its sheet is checked as it is
 * for nested calls.
 */
const cellsFoundBy =
  (name: string): Call =>
  (given, sheet) =>
    sheet.cellsOf(rangeOf({ kind: "call", name, given }, sheet));

const address = withValues((row = null, column = null, kind = 1, isUsual = true, sheet = null) => {
  const [down, along] = [Math.trunc(numberFrom(row)), Math.trunc(numberFrom(column))];
  // The default above covers an argument that is left out, and this one covers null.
  const way = Math.trunc(numberFrom(kind ?? 1));
  const isInside = down >= 1 && down <= LAST_ROW && along >= 1 && along <= LAST_COLUMN;
  if (!isInside || way < 1 || way > 4) return wrongValue;
  if (!truthOf(isUsual)) throw new FormulaTrouble("places are known by their letters only");
  const name = textFrom(sheet);
  // Names of letters, digits and underscores that don't begin with a digit go without quotes.
  const isPlain = /^[\p{L}_][\p{L}\p{N}_]*$/u.test(name);
  const before = name === "" ? "" : `${isPlain ? name : quotedSheet(name)}!`;
  // The first sign stands before the column and the second before the row. For row 2 and column 3,
  // the kinds 1 to 4 give $C$2, C$2, $C2 and C2.
  const signs = [way === 1 || way === 3 ? "$" : "", way < 3 ? "$" : ""];
  return `${before}${signs[0]}${columnName(along)}${signs[1]}${down}`;
});

export const placeFunctions: Readonly<Record<string, Call>> = {
  ROW: placeNumber("row"),
  COLUMN: placeNumber("column"),
  ROWS: extent("row"),
  COLUMNS: extent("column"),
  OFFSET: cellsFoundBy("OFFSET"),
  INDIRECT: cellsFoundBy("INDIRECT"),
  ":": cellsFoundBy(":"),
  ADDRESS: address,
  ISFORMULA: ([range], sheet) => {
    const answer = sheet.hasFormulaIn?.(rangeOf(range, sheet));
    // A reckoner without this method and one that answers undefined are treated alike: the formula
    // is in trouble, instead of claiming that there is no formula.
    if (answer === undefined) throw new FormulaTrouble("which cells have formulas is not known");
    return answer;
  },
  /** "F2#" in cells. */
  ANCHORARRAY: ([start], sheet) => {
    // The argument must lead to cells, as rangeOf throws for anything else.
    const array = sheet.arrayFrom?.(rangeOf(start, sheet));
    if (array === undefined) throw new FormulaTrouble("which cells have arrays is not known");
    return array;
  },
  HYPERLINK: withValues((target = null, words = target) => words ?? 0),
};
