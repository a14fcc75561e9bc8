// Functions that tell of places, or lead to others, whatever stands there.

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
import {
  cellError,
  numberFrom,
  type Reckoner,
  type Result,
  textFrom,
  truthOf,
  type Value,
  widthOf,
  wrongValue,
} from "./values.ts";

type Side = "row" | "column";

/** The place of the range that is named, or of the formula's own cell. */
const placeNumber =
  (side: Side): Call =>
  ([range], sheet) => {
    if (!range) return sheet.place[side];
    if (range.kind !== "range") throw new FormulaTrouble("this is known of cells only");
    const { from, to } = sheet.rangeAt(range);
    const count = to[side] - from[side] + 1;
    if (count === 1) return from[side];
    // Whole columns have more places than anybody asks for.
    sheet.spend(count);
    const places = Array.from({ length: count }, (_, at) => from[side] + at);
    return side === "row" ? places.map((place) => [place]) : [places];
  };

const extent =
  (side: Side): Call =>
  ([range], sheet) => {
    if (range?.kind === "range") {
      const { from, to } = sheet.rangeAt(range);
      return to[side] - from[side] + 1;
    }
    const grid = gridOf(range ? sheet.resultOf(range) : null);
    return side === "row" ? grid.length : widthOf(grid);
  };

/** What says where a range lies. Several ranges at once, one for each value, aren't known. */
function alone(node: FormulaNode, sheet: Reckoner): Value {
  const result = sheet.resultOf(node);
  if (isLarge(result)) throw new FormulaTrouble("it reaches several ranges at once");
  return single(result);
}

/** Begins so many rows and columns further on, and may have another size. */
const movedAway: Call = ([range, down, along, height, width], sheet) => {
  if (range?.kind !== "range") throw new FormulaTrouble("OFFSET is known of cells only");
  const numberOf = (node: FormulaNode | null | undefined, otherwise: number) =>
    node ? Math.trunc(numberFrom(alone(node, sheet))) : otherwise;
  const { from, to } = sheet.rangeAt(range);
  const side = (name: Side, step: FormulaNode | null | undefined, size: typeof step) => {
    const first = from[name] + numberOf(step, 0);
    const count = numberOf(size, to[name] - from[name] + 1);
    return count < 0 ? [first + count + 1, first] : [first, first + count - 1];
  };
  const [top = 0, bottom = 0] = side("row", down, height);
  const [left = 0, right = 0] = side("column", along, width);
  if (top < 1 || left < 1 || bottom < top || right < left) return cellError("#REF!");
  if (bottom > LAST_ROW || right > LAST_COLUMN) return cellError("#REF!");
  const corners = { from: { row: top, column: left }, to: { row: bottom, column: right } };
  return reached({ ...range, ...corners }, sheet);
};

type Reached = Pick<FormulaRange, "sheet"> & { readonly from: CellPlace; readonly to: CellPlace };

/** The cells of a range that the formula has found out by itself. */
function reached({ from, to, sheet: name }: Reached, sheet: Reckoner): Result {
  if (name !== undefined && !sheet.hasAllCellsOf?.(name))
    throw new FormulaTrouble("the cells of that sheet are not at hand");
  const isFixed = { isRowFixed: true, isColumnFixed: true };
  return sheet.cellsOf({
    kind: "range",
    from: { ...from, ...isFixed },
    to: { ...to, ...isFixed },
    ...(name !== undefined && { sheet: name }),
  });
}

/** The text names a range, or what the workbook calls one. */
const named: Call = ([text, isUsual], sheet) => {
  if (isUsual && !truthOf(single(sheet.resultOf(isUsual))))
    throw new FormulaTrouble("places are known by their letters only");
  const written = text ? textFrom(alone(text, sheet)) : "";
  let node: FormulaNode;
  try {
    node = readFormula(written, { isInWorkbook: true });
  } catch (trouble) {
    if (trouble instanceof BrokenFormula) return cellError("#REF!");
    throw trouble;
  }
  if (node.kind === "name") return sheet.named(node.name);
  return node.kind === "range" ? reached(node, sheet) : cellError("#REF!");
};

const address = withValues((row = null, column = null, kind = 1, isUsual = true, sheet = null) => {
  const [down, along] = [Math.trunc(numberFrom(row)), Math.trunc(numberFrom(column))];
  const way = Math.trunc(numberFrom(kind ?? 1));
  const isInside = down >= 1 && down <= LAST_ROW && along >= 1 && along <= LAST_COLUMN;
  if (!isInside || way < 1 || way > 4) return wrongValue;
  if (!truthOf(isUsual)) throw new FormulaTrouble("places are known by their letters only");
  const name = textFrom(sheet);
  const isPlain = /^[\p{L}_][\p{L}\p{N}_]*$/u.test(name);
  const before = name === "" ? "" : `${isPlain ? name : `'${name.replaceAll("'", "''")}'`}!`;
  const signs = [way === 1 || way === 3 ? "$" : "", way < 3 ? "$" : ""];
  return `${before}${signs[0]}${columnName(along)}${signs[1]}${down}`;
});

export const placeFunctions: Readonly<Record<string, Call>> = {
  ROW: placeNumber("row"),
  COLUMN: placeNumber("column"),
  ROWS: extent("row"),
  COLUMNS: extent("column"),
  OFFSET: movedAway,
  INDIRECT: named,
  ADDRESS: address,
  HYPERLINK: withValues((target = null, words = target) => words ?? 0),
};
